// What the names in a content stream stand for.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CColorSpace;
class CDocument;
class CFont;

class CResources : public CObjectPtr {
public:
  CResources(const CObjectPtr& dictionary = nullptr) : CObjectPtr(dictionary) {}
  // For adding to those of an object that is in a file already: it has them as its "Resources", and is marked with each
  // change.
  CResources(const CObjectPtr& dictionary, const CObjectPtr& owner) : CObjectPtr(dictionary), m_owner(owner) {}
  // Those of a form: its own if it has any, and for names that these lack those of the content that paints it.
  static CResources OfForm(const CObjectPtr& form, const CResources& outer);
  // Those of a page, and for names that these lack those of the nodes above it: some writers spread them over both.
  // What is added goes to the page.
  static CResources OfPage(const CObjectPtr& page);
  virtual ~CResources() = default;
  void Attach(const CObjectPtr& dictionary);
  const CObjectPtr& GetObject() const { return *this; }

  // The entry of a category ("Font", "XObject" ...), or null.
  CObjectPtr Lookup(const char* category, const char* name) const;
  CObjectPtr GetPattern(const char* name) const { return Lookup("Pattern", name); }
  CObjectPtr GetShading(const char* name) const { return Lookup("Shading", name); }
  CObjectPtr GetXObject(const char* name) const;
  CObjectPtr GetExtGState(const char* name) const { return Lookup("ExtGState", name); }
  CObjectPtr GetProperties(const char* name) const { return Lookup("Properties", name); }

  // Made once for each name. The document owns the results; null when there is none.
  CFont* GetFont(CDocument* document, const char* name);
  CColorSpace* GetColorSpace(CDocument* document, const char* name);
  // "DefaultRGB" for "DeviceRGB" and so on; null for any other name.
  static const char* GetDefaultColorSpaceName(const char* device);

  // Adds an object under a new name, or finds the name it has already. The document numbers the names; it may be null.
  // The name is empty when there is no dictionary.
  std::string AddFont(CDocument* document, const CObjectPtr& object);
  std::string AddColorSpace(CDocument* document, const CObjectPtr& object);
  std::string AddPattern(CDocument* document, const CObjectPtr& object);
  std::string AddShading(CDocument* document, const CObjectPtr& object);
  std::string AddXObject(CDocument* document, const CObjectPtr& object);
  std::string AddExtGState(CDocument* document, const CObjectPtr& object);
  std::string AddProperties(CDocument* document, const CObjectPtr& object);
  // Graphics states with the same parameters are shared. mode -1, blendMode null and alphas of -1 leave the entry out.
  std::string AddOverprintExtGState(CDocument* document, bool fill, bool stroke, int mode);
  std::string AddTransparencyExtGState(CDocument* document, const char* blendMode, bool alphaIsShape,
                                       const CObjectPtr& softMask, double fillAlpha, double strokeAlpha,
                                       bool setsMask = true);
  void AddNamedResource(const char* category, const char* name, const CObjectPtr& object);  // keeps an existing entry

private:
  CObjectPtr GetCategoryToChange(const char* category);
  const char* FindResource(const char* category, const CObjectPtr& object);  // its name, or null
  std::string AddResource(CDocument* document, const char* category, const char* prefix, const CObjectPtr& object);

  template <class T>
  struct SHeld {
    T* object;
    BSE::CObjectPtr<BSE::IObject> reference;  // the document may forget it
  };
  struct SIndex {
    int end = 0;  // of the entries that it covers
    std::unordered_map<const CObject*, int> positions;
  };
  CObjectPtr m_owner;
  std::vector<CObjectPtr> m_outer;  // dictionaries for the names that this one lacks, the nearest first
  CObjectPtr m_page;                // and then those above it
  std::unordered_map<std::string, SHeld<CFont>> m_fonts;
  std::unordered_map<std::string, SHeld<CColorSpace>> m_colorSpaces;
  std::unordered_map<std::string, std::string> m_generatedNames;  // by the parameters they stand for
  std::unordered_map<std::string, SIndex> m_indexes;              // by category
};

// A short replacement for a name of 128 bytes or more, or one that is not UTF-8. False: the name is fine as it is.
bool ShortenName(const char* name, std::string& result);

}  // namespace PDF
