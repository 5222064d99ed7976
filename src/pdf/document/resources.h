// What the names in a content stream stand for.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "pdf/object/object.h"

namespace PDF {

class CColorSpace;
class CDocument;
class CFont;

class CResources : public CObjectPtr {
public:
  CResources(const CObjectPtr& dictionary = nullptr) : CObjectPtr(dictionary) {}
  // Those of a form: its own if it has any, and for names that these lack those of the content that paints it, which
  // must outlive the result.
  static CResources OfForm(const CObjectPtr& form, const CResources& outer);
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
  // The result lives as long as the entry.
  const char* AddFont(CDocument* document, const CObjectPtr& object);
  const char* AddColorSpace(CDocument* document, const CObjectPtr& object);
  const char* AddPattern(CDocument* document, const CObjectPtr& object);
  const char* AddShading(CDocument* document, const CObjectPtr& object);
  const char* AddXObject(CDocument* document, const CObjectPtr& object);
  const char* AddExtGState(CDocument* document, const CObjectPtr& object);
  const char* AddProperties(CDocument* document, const CObjectPtr& object);
  // Graphics states with the same parameters are shared. mode -1, blendMode null and alphas of -1 leave the entry out.
  const char* AddOverprintExtGState(CDocument* document, bool fill, bool stroke, int mode);
  const char* AddTransparencyExtGState(CDocument* document, const char* blendMode, bool alphaIsShape,
                                       const CObjectPtr& softMask, double fillAlpha, double strokeAlpha);
  void AddNamedResource(const char* category, const char* name, const CObjectPtr& object);  // keeps an existing entry

private:
  CObjectPtr GetOrCreateCategory(const char* category);
  const char* AddResource(CDocument* document, const char* category, const char* prefix, const CObjectPtr& object);

  struct SFont {
    CFont* font;
    BSE::CObjectPtr<BSE::IObject> held;
  };
  struct SColorSpace {
    CColorSpace* space;
    BSE::CObjectPtr<BSE::IObject> held;
  };
  const CResources* m_outer = nullptr;
  std::unordered_map<std::string, SFont> m_fonts;
  std::unordered_map<std::string, SColorSpace> m_colorSpaces;
  std::unordered_map<std::string, std::string> m_generatedNames;  // by the parameters they stand for
};

// A short replacement for a name of 128 bytes or more, or one that is not UTF-8. False: the name is fine as it is.
bool ShortenName(const char* name, std::string& result);

}  // namespace PDF
