// A TrueType or OpenType font: its decoded tables, a directory of what belongs to the file, and reader, check and
// writer.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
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
  bool Read(BSE::IStream* stream, const char16_t* memberName, bool checkGlyphs);
  // Reads the font from memory: tables refer to the block until they are changed.
  bool Read(const FONT::CFontData& file, const char16_t* memberName, bool checkGlyphs);

  // Writes every table of the directory; false when the stream does not take all of it.
  bool Write(BSE::IStream* stream);
  // The font file in memory; empty when it would exceed 4 GiB.
  FONT::CFontData Build();

  // The table of a tag, or null.
  CTable* FindTable(uint32_t tag) const;
  // Puts a table into the directory, in place of one with that tag. It stays the caller's.
  void SetTable(uint32_t tag, CTable* table);
  // Takes a table out of the directory and frees its bytes.
  void RemoveTable(uint32_t tag);

  // The data of a glyph; empty for one that the font lacks. Valid until the glyphs are changed.
  FONT::CBytes GetGlyph(int glyph) const;
  SComposite GetComposite(int glyph);  // empty for other glyphs
  SMetric GetMetric(int glyph) const { return size_t(glyph) < hmtx.metrics.size() ? hmtx.metrics[glyph] : SMetric(); }
  bool HasVerticalMetrics() const { return vhea.numOfLongVerMetrics; }

  // Changes that keep the tables in step, and mark them: ttf_edit.cpp.
  // Lays out glyf and loca anew. The data may be this font's own.
  void SetGlyphs(std::span<const FONT::CBytes> glyphs);
  // Changes the number of glyphs in maxp, the metrics and post. Tables that list glyphs and are not known here go.
  void SetGlyphCount(int count);
  // Replaces the subtables of cmap.
  void SetCharacterMaps(std::vector<CCMapSubTable> maps);
  // Replaces all names by the few that a system needs to install the font.
  void SetNames(const char16_t* fontName);
  void RemoveTables(std::initializer_list<uint32_t> tags);
  // Removes the tables for typesetting and for single devices, and the signature.
  void RemoveLayoutTables();
  // Writes changed fields into a table's bytes at once, for tables whose length tells whether the font has them.
  void Refresh(CTable& table);
  // Makes a font that Windows takes: one character map for it, fitting names and OS/2 values, no glyph names. The flags
  // are those of the PDF font. False for a font without glyphs. (embedding.cpp)
  bool PrepareForEmbedding(bool composite, bool symbolic);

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
  bool isCutOff = false;  // the file ends before its glyphs do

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

// The tables that only OpenType fonts have are kept as raw bytes.
class COTF_CFF final : public TTF::CTable {};
class COTF_VORG final : public TTF::CTable {};

// An OpenType font with CFF outlines.
class COTF : public TTF::CTTF {
public:
  COTF();

  COTF_CFF cff;    // the outlines: a CFF font program
  COTF_VORG vorg;  // the vertical origins, for whoever fills it: it is neither read nor written with the others
};

}  // namespace OTF
