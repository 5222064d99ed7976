// One font program as several PDF fonts, one for each Windows code page, so that new text in any script can be set in
// it. The members are made when they are first asked for and belong to the document; each of them keeps the set alive.
#pragma once

#include <map>
#include <memory>

#include "bse/text/string.h"
#include "font/cmap/range_array.h"
#include "pdf/file/conformance.h"
#include "pdf/object/object.h"

namespace PDF {

class CFont;
class CFontProgram;

// What a set needs of its document. One that is no such creator makes no further members.
class IFontCreator {
public:
  virtual CFont* CreateFont(BSE::IStream* data, const BSE::WChar* faceName, const char* encoding, bool subset,
                            bool embed) = 0;
  virtual bool CompleteSimpleFont(CFont* font) = 0;

protected:
  ~IFontCreator() = default;
};

class CCompoundFont : public BSE::CObject {
public:
  // The page of the member that has every glyph, under its number.
  static constexpr int IdentityCodePage = 0;

  // Makes `base` the first member. The program is that of `source`; one that is not owned outlives the set.
  CCompoundFont(CFont* base, int codePage, BSE::IStream* source, const BSE::WChar* faceName, CFontProgram* program,
                bool ownsProgram);
  ~CCompoundFont() override;

  // The page to set a character in: one of one byte, ShapesCodePage, an East Asian one that the program is made for
  // (not in PDF/A-1), or IdentityCodePage.
  int FindCodePage(BSE::WChar character) const;
  // The member for a page, the identity font for an unknown one. Null when it can't be made.
  CFont* GetFont(int codePage);
  // Completes and writes the members that wait for the end of the document.
  bool Finish();

  const CConformance& GetConformance() const { return m_conformance; }
  uint32_t GetCodePageBits() const { return m_codePageBits[0]; }
  // Ranges from the program's characters to its glyphs.
  const CRangeArray& GetUnicodeRanges() const { return m_characters; }

private:
  bool IsPdfA1() const { return m_conformance.GetPart() == 1; }
  IFontCreator* GetCreator() const;
  CFont* Add(int codePage, CFont* member);
  CFont* MakeSimpleMember(const char* const* names);
  CObjectPtr MakeWidths(const char* const* names) const;

  std::map<int, CFont*> m_members;
  CFont* m_base;
  BSE::CObjectPtr<BSE::IStream> m_source;
  BSE::CWString m_faceName;
  CFontProgram* m_program;
  std::unique_ptr<CFontProgram> m_ownedProgram;
  CRangeArray m_characters;
  CConformance m_conformance;
  uint32_t m_codePageBits[2] = {};
};

}  // namespace PDF
