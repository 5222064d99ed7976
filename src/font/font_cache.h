// What a document keeps of its fonts: one object for each font dictionary, descriptor and embedded program.
#pragma once

#include <functional>
#include <list>
#include <string>
#include <unordered_map>

#include "bse/object.h"

namespace PDF {

class CDocument;
class CFont;
class CFontDescriptor;
class CFontFile;

class CFontCache : public BSE::CObject {
public:
  // The document's cache, made by the first call.
  static CFontCache* Get(CDocument* document);

  // Drops fonts that nobody else holds until at most `count` are left, those unused for longest first. Call it only
  // between pages: fonts are handed out without a reference of their own.
  void Trim(size_t count = 64);
  size_t GetFontCount() const { return m_Fonts.size(); }

  // For direct dictionaries, which have no place of their own to remember their object, the keys are their hashes.
  std::unordered_map<std::string, CFont*> fontsByHash;
  std::unordered_map<std::string, BSE::CObjectPtr<CFontDescriptor>> descriptors;
  std::unordered_map<std::string, BSE::CObjectPtr<CFontFile>> fontFiles;

  void Add(CFont* font);
  void ForEach(const std::function<void(CFont*)>& visit) const;

private:
  std::list<BSE::CObjectPtr<CFont>> m_Fonts;
};

}  // namespace PDF
