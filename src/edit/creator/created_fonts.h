// The fonts that a creator has made since it last completed them: each is made once, and those that are to be cut down
// wait here until their text is known.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "edit/creator/font_maker.h"

namespace PDF {

class CCreator;
class CInstalledFont;

class CCreatedFonts {
public:
  explicit CCreatedFonts(CCreator& document) : m_document(document) {}
  ~CCreatedFonts();

  // The font that was made for the same request, or a new one; null when there can be none.
  CFont* Get(BSE::IStream* data, const SFontRequest& request);
  CFont* Get(const CInstalledFont& installed, SFontRequest request);

  // Completes and writes a font that has waited, whether or not anything was shown with it.
  bool Complete(CFont& font);
  bool CompletePending();
  void Forget();

private:
  SFontSource FindSource(BSE::IStream* stream) const;
  CFont* Get(const SFontSource& source, const SFontRequest& request);

  CCreator& m_document;
  std::unordered_map<std::string, CFont*> m_fonts;           // held by the document
  std::unordered_map<std::string, SFontSource> m_installed;  // so that each file is opened and hashed once
  CSharedDescriptors m_descriptors;
  std::vector<CFont*> m_pending;
};

}  // namespace PDF
