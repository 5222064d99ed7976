// A font of a PDF file: how the codes of its texts become glyphs, widths and Unicode values.
//
// There is one object for each font dictionary and document. Whatever it is asked for is computed once and kept;
// missing and malformed entries fall back to defaults. Codes are bytes for simple fonts; for composite fonts the
// encoding turns the bytes of a text into CIDs, and everything else here takes the CID.
//
// Widths are in glyph space; GetGlyphScale (0.001 for all but Type 3 fonts) times the font size makes text space of
// them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "bse/geometry.h"
#include "bse/text/string.h"
#include "font/pdf/font_base.h"
#include "font/pdf/standard_fonts.h"

namespace PDF {

class CCompoundFont;
class CEncoding;
class CFontDescriptor;
class CFontProgram;
class CToUnicode;
class CToUnicodeGuesser;
class IToUnicode;

// Writing downwards: how far the next glyph is, and where the origin for this lies as seen from the usual one.
struct CVerticalMetrics {
  double w1y, vx, vy;
};

class CFont : public CFontBase {
public:
  // The font of a dictionary; null when that is none. It belongs to the document and lives at least until its font
  // cache is trimmed, which happens between pages; whoever needs it longer counts a reference.
  static CFont* Create(CDocument* document, const PDF::CObjectPtr& dictionary);
  ~CFont() override;

  virtual bool IsComposite() const { return false; }  // Type 0 fonts and their descendants
  virtual bool IsCIDFont() const { return false; }    // descendants only
  // How its glyphs are described. A Type 0 font answers for its descendant.
  enum EType { Type3 = -1, CIDType0, Type1, TrueType, CFF };
  virtual EType GetFontType() const { return Type1; }

  // /BaseFont, else /Name, else "Unknown". Belongs to the dictionary.
  virtual const char* GetName() const;
  // GetName as Unicode.
  const BSE::CWString& GetUnicodeName() const;
  // The Unicode name without the tag of a subset, as UTF-8.
  BSE::CString GetBaseName() const;
  // The part after the last "+" as a PDF name is written, without the slash.
  std::string GetPdfName() const;

  // The encoding; null for descendants only.
  const CEncoding* GetEncoding() const;
  // The font's Unicode map, else its encoding; null for descendants only.
  const IToUnicode* GetToUnicode() const;
  // The Unicode map itself, made when the font has none.
  CToUnicode* CreateToUnicode();
  // GetToUnicode, completed by all that can be guessed without comparing outlines.
  const IToUnicode* GetUnicodeMap() const;
  // Null when nothing can be guessed. (to_unicode_guesser.h)
  std::unique_ptr<CToUnicodeGuesser> GuessToUnicode(bool useInstalledFont, bool compareOutlines, bool useGlyphNames,
                                                    bool fillPrivateUse) const;

  virtual double GetGlyphScale() const { return 0.001; }
  virtual double GetWidth(uint32_t code) const { return 0; }
  virtual double GetSpaceWidth() const { return 0; }
  virtual double GetAverageWidth() const { return 0; }
  // A width for each code below GetCodeCount(); null when there are none.
  virtual const double* GetWidths() const { return nullptr; }
  // Vertical metrics are only for composite fonts.
  virtual double GetVerticalAdvance(uint32_t cid) const { return 0; }
  virtual CVerticalMetrics GetVerticalMetrics(uint32_t cid) const { return {}; }

  // Null when the font has none. (font/pdf/font_descriptor.h)
  CFontDescriptor* GetFontDescriptor() const;
  // The descriptor's flags; 0 without one.
  uint32_t GetDescriptorFlags() const;
  // The embedded program; null when there is none or it can't be read. (font/program/font_program.h)
  CFontProgram* GetFontProgram() const;
  // Whether codes go straight to the glyphs of the program, past all names.
  bool IsSymbolic() const;
  // The standard font that is most like this one, by its name or else by its descriptor.
  EStandardFont FindStandardFont() const;

  // For fonts with an embedded program the glyph of each code below GetCodeCount(), NoGlyph (0xFFFF) for none. Null
  // when there is no program; for composite fonts null also means that CIDs are glyph numbers.
  virtual const uint16_t* GetGlyphIndexTable() const;
  // GetGlyphIndexTable, with the codes themselves where there is no table.
  std::vector<uint16_t> GetGlyphsOfCodes() const;
  uint32_t GetCodeCount() const;
  // After glyphs were added to the program.
  virtual void SetCodeCount(uint32_t oldCount, uint32_t newCount);
  // A byte for each code, 0 until the code is used.
  std::vector<uint8_t>& GetUsageFlags();

  // Changing the embedded program: font_embedding.cpp.
  // Writes it as a font file of the kind that the stream's name asks for; see CFontProgram::Export.
  bool ExportFontProgram(BSE::IStream* stream, bool installable, bool byUnicode);
  // Gives the font, its descendant, its descriptor and its program the tag of the glyphs that are used.
  void UpdateSubsetName();
  // Merges the other font's program into this one's, which both use from then on. See CFontProgram::Merge. The caller
  // makes the other descriptor's dictionary refer to this one's stream.
  bool MergeFontPrograms(CFont& other, uint32_t uses);
  // After glyphs of the program have got other numbers or codes.
  virtual void ForgetGlyphTable();

  // The set of fonts for different code pages that this one belongs to, and its page; null and 0 for other fonts.
  CCompoundFont* GetCompoundFont() const { return m_compoundFont; }
  int GetCodePage() const { return m_codePage; }
  bool IsChanged() const override;

  // Type 3 fonts.
  virtual BSE::CMatrix GetFontMatrix() const { return {}; }
  virtual bool GetFontBBox(BSE::CRect& box) const { return false; }
  // The glyph procedure of a name, decoded and at its start; null for none.
  virtual CStreamPtr GetCharProc(const char* glyphName) const { return nullptr; }

  uint32_t flags = 0;
  static constexpr uint32_t ChangedToUnicode = 0x400;  // of the flags: the Unicode map must be written again
  static constexpr uint32_t CutDown = 0x800;  // of the flags: it is written, and has only the codes that were used

protected:
  CFont(CDocument* document, const PDF::CObjectPtr& dictionary);

  // What the functions above keep.
  virtual BSE::CWString ReadUnicodeName() const;
  virtual std::unique_ptr<CEncoding> ReadEncoding() const;
  virtual CFontDescriptor* ReadFontDescriptor() const;
  virtual std::vector<uint16_t> ReadGlyphTable() const { return {}; }
  virtual uint32_t CountCodes() const = 0;

  // A width for lack of anything better, in thousandths of an em.
  double GetUsualWidth() const;
  const std::vector<uint16_t>& GetGlyphTable() const;

private:
  friend class CCompoundFont;

  bool ReadSymbolic() const;
  bool IsTrueTypeSymbolic(uint32_t descriptorFlags) const;
  bool IsSymbolicByName() const;

  mutable std::optional<BSE::CObjectPtr<CFontDescriptor>> m_descriptor;
  mutable std::unique_ptr<CEncoding> m_encoding;
  mutable std::optional<std::unique_ptr<CToUnicode>> m_toUnicode;
  mutable std::optional<std::vector<uint16_t>> m_glyphTable;
  mutable std::optional<BSE::CWString> m_unicodeName;
  mutable std::optional<bool> m_symbolic;
  std::optional<uint32_t> m_givenCodeCount;
  std::vector<uint8_t> m_usageFlags;
  mutable std::optional<std::unique_ptr<CToUnicodeGuesser>> m_guesser;
  bool m_isToUnicodeHandedOut = false;
  BSE::CObjectPtr<CCompoundFont> m_compoundFont;
  int m_codePage = 0;
};

// The name of a font without the six letters and "+" that mark a subset.
BSE::CWString RemoveSubsetTag(const BSE::WChar* name);
BSE::CWString RemoveBlanks(const BSE::WChar* name);
// The name without the tag of a subset and without blanks.
BSE::CWString NormalizeFontName(const BSE::CWString& name);

}  // namespace PDF
