// A TrueType or OpenType font: its decoded tables, a directory of what belongs to the file, and reader, check and
// writer.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "font/truetype/cmap.h"
#include "font/truetype/glyf.h"
#include "font/truetype/offset_table.h"
#include "font/truetype/tables.h"

namespace TTF {

class CTTF {
public:
  CTTF();
  virtual ~CTTF() = default;
  CTTF(const CTTF&) = delete;
  CTTF& operator=(const CTTF&) = delete;

  // Reads a font, or a member of a collection: the one of that name (blanks do not count), or the first. TrueType fonts
  // are checked and repaired; false when nothing can be saved. With checkGlyphs set every glyph is looked at.
  bool Read(BSE::IStream* stream, const unsigned short* memberName, bool checkGlyphs);
  // The same from memory: tables refer to the block until they are changed.
  bool Read(const FONT::CFontData& file, const unsigned short* memberName, bool checkGlyphs);

  // Writes every table of the directory; false when the stream does not take all of it.
  bool Write(BSE::IStream* stream);
  // The same into memory; empty when the font exceeds 4 GiB.
  FONT::CFontData Build();

  // The table of a tag, or null.
  CTable* FindTable(uint32_t tag) const;
  // Puts a table into the directory, in place of one with that tag. It stays the caller's.
  void SetTable(uint32_t tag, CTable* table);
  // Takes a table out of the directory and frees its bytes.
  void RemoveTable(uint32_t tag);

  // Whether the outlines are no TrueType ones. Files are known to say the wrong version, so the tables decide.
  bool IsOpenTypeCFF() const { return !glyf.GetLength() && (sfntVersion == OpenTypeVersion || FindTable(Tag("CFF "))); }

  uint32_t sfntVersion = 0;
  CCMap cmap;
  CHead head;
  Chhea hhea;
  Chmtx hmtx;
  Cmaxp maxp;
  CName name;
  COS_2 OS_2;
  CPost post;
  CTTF_loca loca;
  CGlyf glyf;
  CTable cvt, prep, fpgm;
  Cvhea vhea;
  Cvmtx vmtx;
  uint64_t fontSize = 0;  // of the file read or written
  bool repaired = false;  // reading or checking changed or dropped something

  struct SEntry {
    uint32_t tag = 0, checksum = 0, offset = 0, length = 0;
    CTable* table = nullptr;
    std::unique_ptr<CTable> owned;  // raw tables made by the reader
  };
  static constexpr int MaxTables = 50;
  std::vector<SEntry> directory;

protected:
  struct SMember {
    uint32_t tag;
    CTable* table;
  };
  std::vector<SMember> m_members;  // which field decodes which table

private:
  void ReadTable(const FONT::CFontData& file, const COffsetTable::CRecord& record);
  void SerializeChangedTables();
  void WriteFile(unsigned char* file, int tableCount);
  bool Check(bool checkGlyphs);
};

}  // namespace TTF

namespace OTF {

// An OpenType font with CFF outlines.
class COTF : public TTF::CTTF {
public:
  COTF();

  TTF::CTable cff;  // the outlines: a CFF font program
};

}  // namespace OTF
