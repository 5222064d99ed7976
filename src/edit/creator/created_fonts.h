// The fonts that were made for new text of a document since they were last completed: each is made once, and those that
// are to be cut down wait here until their text is known.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "edit/creator/font_maker.h"
#include "pdf/document/document_part.h"

namespace PDF {

class CInstalledFont;

class CCreatedFonts final : public BSE::CObject, public IDocumentPart {
public:
  static CCreatedFonts& Of(CDocument& document);

  explicit CCreatedFonts(CDocument& document) : m_document(document) {}
  ~CCreatedFonts() override;
  bool PrepareSave(CDocument&) override { return CompletePending(); }

  // The font that was made for the same request, or a new one; null when there can be none.
  CFont* Get(BSE::IStream* data, const SFontRequest& request);
  CFont* Get(const CInstalledFont& installed, SFontRequest request);

  // Completes and writes the fonts that have waited, whether or not anything was shown with them, and forgets all:
  // they can show no further glyphs.
  bool CompletePending();

private:
  bool Complete(CFont& font);
  void Forget();
  SFontSource FindSource(BSE::IStream* stream) const;
  CFont* Get(const SFontSource& source, const SFontRequest& request);

  CDocument& m_document;
  std::unordered_map<std::string, CFont*> m_fonts;           // held by the document
  std::unordered_map<std::string, SFontSource> m_installed;  // so that each file is opened and hashed once
  CSharedDescriptors m_descriptors;
  std::vector<CFont*> m_pending;
};

}  // namespace PDF
