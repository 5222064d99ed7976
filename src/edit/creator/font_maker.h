// Makes one font for new text of a document from a font file: decides on its kind, and writes its dictionaries.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "bse/text/string.h"
#include "edit/creator/cid_map.h"
#include "font/pdf/font_dictionaries.h"
#include "font/program/font_program.h"

namespace PDF {

class CDocument;

struct SFontSource {
  CStreamPtr stream;
  FONT::CFontData data;
  std::string digest;
};

// As CCreator::CreateFont describes it.
struct SFontRequest {
  const BSE::WChar* faceName;
  const char* encoding;
  bool subset, embed;
};

// Descriptors of fonts that are not embedded, by their program.
using CSharedDescriptors = std::unordered_map<std::string, CObjectPtr>;

CFontProgram::EUse GetProgramUse(bool isComposite, bool isSymbolic);

class CFontMaker {
public:
  CFontMaker(CDocument& document, const SFontSource& source, const SFontRequest& request,
             CSharedDescriptors& descriptors);
  ~CFontMaker();

  // The document holds the font. Its dictionary is locked when it still has to be completed. Null on failure.
  CFont* Make();

private:
  bool ReadProgram();
  void ChooseKind();
  CObjectPtr GetDescriptor();
  CObjectPtr WriteSimpleFont();
  void CutDownTo(const std::vector<uint16_t>& glyphs);
  CObjectPtr WriteCompositeFont(const SCIDMap& map);
  bool Finish(CFont& font);

  CDocument& m_document;
  const SFontSource& m_source;
  SFontRequest m_request;  // as it is carried out, which may differ from what was asked
  CSharedDescriptors& m_descriptors;
  CFontDictionaryWriter m_writer;

  std::unique_ptr<CFontProgram> m_program;
  BSE::CWString m_name;
  CRangeArray m_characters;                 // from Unicode to glyphs
  const SPredefinedCMap* m_cmap = nullptr;  // null for a simple font
  bool m_isIdentity = false, m_isTrueType = false, m_isSymbolic = false;
};

}  // namespace PDF
