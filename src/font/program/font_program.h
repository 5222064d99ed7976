// A font program of any kind (Type 1, CFF, TrueType, OpenType) behind one interface: what PDF fonts, the renderer and
// the writers of documents ask of it.
//
// Glyphs are numbered from 0, the glyph for missing characters. Metrics are in 1/1000 em. What a getter returns by
// reference or pointer lives until the program is changed or dies. An operation that answers false has changed nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "bse/text/cstring.h"
#include "font/base/font_data.h"
#include "font/base/font_flags.h"

namespace CFF {
class CCFF;
}
namespace OTF {
class COTF;
}
namespace PFB {
class CPFB;
}
namespace TTF {
class CTTF;
}

namespace PDF {

class CFingerprint;
class CFont;
class CRangeArray;

inline constexpr uint16_t NoGlyph = 0xFFFF;
// The component that the traces about font programs name.
inline constexpr char FontProgramTrace[] = "PDF Font Program";

class CFontProgram {
public:
  enum EProgramType { Type1Program = 1, TrueTypeProgram = 2, CFFProgram = 3 };
  static constexpr int SimpleCodeCount = 256;
  // The kinds of PDF fonts that a program is cut down, cleaned or merged for.
  enum EUse : uint32_t {
    ForCIDFont = 1,       // glyphs are addressed by number
    ForUnicodeFont = 2,   // by name or character
    ForSymbolicFont = 4,  // by code
    ForOwnEncoding = 8    // only for merging: through the built-in encoding
  };
  enum EMergeResult { NotMerged = 0, Merged = 1, NothingToAdd = 2 };
  struct COutline;  // these three are in outline.h
  struct CPath;
  struct CCompound;

  virtual ~CFontProgram();
  CFontProgram(const CFontProgram&) = delete;
  CFontProgram& operator=(const CFontProgram&) = delete;

  // Opens a program of whatever kind its first bytes show; null when there is none or it can't be read. The face name
  // picks a member of a collection, null the first one. With `tolerant` an error thrown while reading gives null as
  // well, without it the error goes on to the caller.
  static std::unique_ptr<CFontProgram> Create(BSE::IStream* stream, const BSE::WChar* faceName, bool tolerant);
  static std::unique_ptr<CFontProgram> Create(const FONT::CFontData& data, const BSE::WChar* faceName, bool tolerant);

  // What the first bytes of a program show.
  static bool IsType1Stream(FONT::CBytes start);
  static bool IsCFFStream(FONT::CBytes start);
  static bool IsSFNTStream(FONT::CBytes start);      // TrueType outlines, or a collection
  static bool IsOpenTypeStream(FONT::CBytes start);  // CFF outlines in an sfnt file

  // An EProgramType: that of the outlines, and that of the file.
  virtual int GetProgramType() const = 0;
  virtual int GetFontFileType() const { return GetProgramType(); }
  // A name for the numbered files of this kind, with one %d.
  virtual const char* GetFileNamePattern() const = 0;
  // Glyphs are addressed by CID or number, not by name.
  virtual bool IsCIDKeyed() const = 0;

  // Replaces the program by what the data hold.
  virtual bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) = 0;
  // Writes it in its own file format.
  virtual bool Write(BSE::IStream* stream) = 0;
  // Writes a font file that can be installed and gives the codes of `font` their glyphs. The file name is not opened:
  // ".ttf", ".otf", ".pfb" or ".cff" in it chooses the kind, as far as the program has a choice. Font and name may be
  // null. `installable` asks for what a system needs beside the glyphs: a fitting character map, the OpenType tables,
  // PFB segments and a PFM file beside the stream. `byUnicode` gives each code a character of its own, in the file and
  // in the font's Unicode map. (font/export)
  virtual bool Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable, bool byUnicode) = 0;
  // The three builders fill an empty font. `font` may be null where it is a pointer. (font/export)
  // Builds a font with TrueType outlines for this program's PostScript ones.
  bool CreateTrueType(TTF::CTTF& target, CFont* font, bool byUnicode);
  // Builds a font around `outlines`, which has this program's glyphs.
  bool CreateOpenType(CFF::CCFF& outlines, OTF::COTF& target, CFont* font, bool byUnicode);
  // Builds one with the glyphs that the encoding of a simple font names, without hints. False for symbolic fonts and
  // for those without a program.
  static bool CreateType1(PFB::CPFB& target, const CFont& font);
  // Bytes in the file read or written last: of the clear text of a Type 1 program, of a whole TrueType program; else 0.
  virtual int64_t GetLength1() const { return 0; }
  // A file with the same glyph numbers that FreeType can open: the data as they were read unless they had to be
  // repaired or are of a kind that it numbers differently. Where these are a bare CID-keyed CFF program, FreeType takes
  // its CIDs for glyph numbers. Empty when the program can't be written.
  virtual FONT::CFontData GetRenderingData() = 0;

  virtual int GetGlyphCount() const = 0;
  // Codes that a PDF font with this program has: 256 for a simple one.
  virtual int GetCodeCount(bool simple) const = 0;
  // Where the codes of the program begin in the private area of Unicode.
  virtual int GetCodeOffset() const { return 0; }

  // One advance width for each glyph; may be empty.
  virtual const std::vector<double>& GetWidths() = 0;
  // One name for each glyph, or empty for programs that have none.
  virtual const std::vector<const char*>& GetGlyphNames() = 0;
  // The built-in encoding: 256 names, never null themselves, or null for programs that have none.
  virtual const char* const* GetEncoding() = 0;
  // One Unicode value for each glyph, 0 for none; may be empty.
  virtual const std::vector<BSE::WChar>& GetUnicodes() = 0;

  // The glyph of each code below `count`, NoGlyph for none; empty when the program can't tell. `names` are the glyph
  // names of the codes, or null; `symbolic` matters to TrueType programs, whose codes then go to the character map as
  // they are.
  virtual std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) = 0;
  // GetCodeToGlyphMap for showing text: a code that has no glyph by the rules gets the one that was most likely meant.
  // Whoever writes a font must not count on other readers guessing alike. `characterOf` is asked for the characters of
  // codes whose names mean nothing, and answers 0 when nobody has told them.
  using CCharacterOf = std::function<uint32_t(int code)>;
  virtual std::vector<uint16_t> GuessCodeToGlyphMap(int count, bool symbolic, const char* const* names,
                                                    const CCharacterOf& characterOf = nullptr) {
    return GetCodeToGlyphMap(count, symbolic, names);
  }
  // The glyph of each Unicode value, NoGlyph for none; empty when the program can't tell.
  virtual std::vector<uint16_t> GetGlyphMap(int count, const uint32_t* unicodes) { return {}; }
  // The CID or one-byte code of each glyph, 0xFFFF for none; empty for programs without.
  virtual std::vector<uint16_t> GetGlyphToCIDMap() { return {}; }
  // Ranges from characters to glyphs, and back from glyphs to characters. False for programs without a character map.
  virtual bool GetUnicodeRanges(CRangeArray& codes, CRangeArray& glyphs) { return false; }
  // Whether a TrueType program has a character map for platform 3, encoding 1.
  virtual bool HasWindowsUnicodeMap() const { return false; }
  // The code pages whose characters the font has, as in its OS/2 table.
  virtual bool GetCodePageRanges(uint32_t (&ranges)[2]);

  // The font's PostScript name; null for none.
  virtual const BSE::WChar* GetFontName() = 0;
  // Lowest and highest code of the built-in encoding.
  virtual int GetFirstChar() = 0;
  virtual int GetLastChar() = 0;
  virtual bool GetFontMatrix(double (&matrix)[6]) const = 0;
  // The font matrix that holds for a glyph, where glyphs may have their own.
  virtual bool GetGlyphMatrix(int glyph, double (&matrix)[6]) const { return GetFontMatrix(matrix); }
  virtual bool GetFontBBox(double (&box)[4]) const = 0;  // left, bottom, right, top
  virtual const char* GetStretch() const { return "Normal"; }
  virtual int GetWeight() const = 0;
  virtual uint32_t GetFlags() const = 0;  // of FontFlag
  virtual double GetItalicAngle() const = 0;
  virtual double GetAscent() const = 0;
  virtual double GetDescent() const = 0;
  virtual double GetLeading() const { return 0; }
  virtual double GetCapHeight() const { return 0; }
  virtual double GetXHeight() const { return 0; }
  virtual double GetStemV() const { return 0; }
  virtual double GetStemH() const { return 0; }
  double GetAverageWidth();
  double GetMaxWidth();

  // Values that the kind of program has no place for are taken without effect.
  virtual bool SetFontName(const BSE::WChar* name) = 0;
  virtual bool SetGlyphNames(const char* const* names) { return false; }  // one for each glyph
  bool ReplaceEncoding(const char* const* names);                         // 256; null stands for no glyph
  virtual bool SetStretch(const char* stretch) { return true; }
  virtual bool SetWeight(int weight) = 0;     // can only make it bold
  virtual bool SetFlags(uint32_t flags) = 0;  // can only add FixedPitch and ForceBold
  virtual bool SetItalicAngle(double degrees) = 0;
  // These four only widen what the program has.
  virtual bool AddFontBBox(const double (&box)[4]) = 0;
  virtual bool SetAscent(double ascent) = 0;
  virtual bool SetDescent(double descent) = 0;
  virtual bool SetLeading(double leading) { return true; }
  virtual bool SetCapHeight(double height) { return true; }
  virtual bool SetXHeight(double height) { return true; }
  virtual bool SetStemV(double width) { return true; }
  virtual bool SetStemH(double width) { return true; }
  // Drops what the PDF fonts of the uses (EUse) do not need.
  virtual bool Clean(uint32_t uses) { return true; }
  virtual bool RepairCharMap() { return true; }

  // False for a glyph of the rendering data on which FreeType would spend time out of all proportion.
  virtual bool IsSafeToDraw(int glyph) { return true; }
  // False for one that FreeType should load without its hints, as these could take seconds.
  virtual bool IsSafeToHint(int glyph) const { return true; }
  // False for the remains of a damaged program: a glyph that they lack may well have been there.
  virtual bool IsWhole() const { return true; }
  // Whether the glyph draws anything.
  virtual bool HasGlyphOutline(int glyph) = 0;
  // Whether its outline is lost, or a part of it: the file breaks off before it, or its program cannot be run to the
  // end.
  virtual bool IsGlyphDamaged(int glyph) { return !IsSafeToDraw(glyph); }
  // Null for a glyph that draws nothing. The first call for a glyph decides whether its outline has stems.
  const COutline* GetOutline(int glyph, bool withStems);

  // One flag for each glyph that a document uses, all 0 at first.
  std::vector<uint8_t>& GetGlyphUsage();
  // Six letters that depend on the used glyphs alone; null as long as nobody has asked for the flags.
  const BSE::WChar* MakeSubsetTag();
  bool HasGlyphUsage() const { return !m_usage.empty(); }
  bool IsGlyphUsed(int glyph) const { return size_t(glyph) < m_usage.size() && m_usage[glyph]; }
  // Whether it holds anything that reading its file again would not give.
  virtual bool IsChanged() const { return m_isChanged || HasGlyphUsage(); }

  // From here on: font/subset.
  // Flags glyph 0 and the parts of used glyphs too. False without flags.
  virtual bool CompleteGlyphUsage();
  // Removes the glyphs that are neither used nor needed by those. TrueType glyphs keep their numbers, and so do those
  // of OpenType files for CID fonts; the others keep their names or CIDs. ForCIDFont makes CIDs of the numbers of named
  // glyphs in a bare CFF program. False without flags, and when there is nothing to do.
  virtual bool Subset(uint32_t uses) = 0;
  // Appends a copy of a glyph, reached by the code (or CID) or the name, which may be null. Its number, 0 when refused.
  virtual int DuplicateGlyph(int glyph, int code, const char* name) = 0;
  // Takes over the glyphs that another subset of the same font has beyond this one, and its usage flags. Answers an
  // EMergeResult.
  int Merge(CFontProgram* other, uint32_t uses);
  // What must be equal in programs that are to be merged, and in their common glyphs. False when the stream fails.
  bool WriteFingerprint(BSE::IStream* stream);
  bool WriteGlyphFingerprint(BSE::IStream* stream, int glyph, bool withMetrics);

protected:
  static constexpr double Em = 1000;

  CFontProgram();
  virtual std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) = 0;
  virtual bool SetEncoding(const char* const* names) { return true; }
  virtual int MergeProgram(CFontProgram& other, uint32_t uses) = 0;
  virtual void AddFingerprint(CFingerprint& print) = 0;
  virtual void AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) = 0;
  // Flags the glyphs that the flagged ones are made of.
  virtual void MarkParts(std::vector<uint8_t>& usage) = 0;

  // The usage flags as CompleteGlyphUsage would leave them.
  std::vector<uint8_t> GetNeededGlyphs();
  // Before reading: forgets the usage flags too.
  void ClearCaches();
  // After glyphs, their names or their metrics have changed.
  void DropGlyphCaches();

  std::vector<double> m_widths;
  std::vector<const char*> m_glyphNames;
  std::vector<const char*> m_encoding;  // 256, or none yet
  std::vector<BSE::WChar> m_unicodes;
  std::vector<uint8_t> m_usage;
  bool m_isChanged = false;

private:
  friend class CFontProgramOpenType;  // is made of two others

  std::vector<std::unique_ptr<COutline>> m_outlines;
  std::vector<bool> m_outlineMade;
  BSE::WChar m_subsetTag[7] = {};
};

}  // namespace PDF
