/*
 * Turns the names in a content stream into objects, and gives names to objects that are added. A
 * lookup tries the dictionary itself, then those of the enclosing content, then the nodes above
 * the page; additions go to the first of these. The typed adding methods differ in category and
 * name prefix and share one path: search for the object, prepare the category for a change, pick a
 * free name. The names of generated graphics states and the index of positions belong to one
 * dictionary and are dropped when another is attached.
 */
#include "pdf/document/resources.h"

#include <cmath>
#include <cstdio>
#include <cstring>

#include "bse/system/hash.h"
#include "bse/system/trace.h"
#include "bse/text/convert.h"
#include "bse/text/digits.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/file/file.h"
#include "pdf/object/optional_entries.h"

namespace PDF {

// A form without its own dictionary works on that of the outer content directly, so that one is
// listed as an outer one only when the form has its own. The order of the list is the order of the
// search: nearest first.
CResources CResources::OfForm(const CObjectPtr& form, const CResources& outer) {
  const CObjectPtr own = form["Resources"];
  CResources resources(own ? own : outer.GetObject());
  if (own) resources.m_outer.push_back(outer.GetObject());
  resources.m_outer.insert(resources.m_outer.end(), outer.m_outer.begin(), outer.m_outer.end());
  resources.m_page = outer.m_page;
  return resources;
}

CResources CResources::OfPage(const CObjectPtr& page) {
  CResources resources(GetInheritedAttribute(page, "Resources"), page);
  resources.m_page = page;
  return resources;
}

// The maps hold names and positions that are valid in the old dictionary only. The base operator
// is named because a plain assignment would build a whole new CResources from the pointer.
void CResources::Attach(const CObjectPtr& dictionary) {
  m_fonts.clear();
  m_colorSpaces.clear();
  m_generatedNames.clear();
  m_indexes.clear();
  m_outer.clear();
  m_owner = m_page = nullptr;
  CObjectPtr::operator=(dictionary);
}

CObjectPtr CResources::Lookup(const char* category, const char* name) const {
  if (!name) name = "";
  if (CObjectPtr entry = Get(category)[name]) return entry;
  for (const CObjectPtr& outer : m_outer)
    if (CObjectPtr entry = outer[category][name]) return entry;
  // The page is set by OfPage and passed on by OfForm, so names in nested forms get this last
  // search too.
  return FindInAncestors(m_page, [&](const CObjectPtr& node) { return node["Resources"][category][name]; });
}

CObjectPtr CResources::GetXObject(const char* name) const {
  CObjectPtr object = Lookup("XObject", name);
  if (!object) BSE::Trace("E", "PDF Resources", "XObject resource not found %s", name ? name : "");
  return object;
}

const char* CResources::GetDefaultColorSpaceName(const char* device) {
  if (!device) return nullptr;
  if (strcmp(device, "DeviceGray") == 0) return "DefaultGray";
  if (strcmp(device, "DeviceRGB") == 0) return "DefaultRGB";
  if (strcmp(device, "DeviceCMYK") == 0) return "DefaultCMYK";
  return nullptr;
}

// Adding.

std::string CResources::AddFont(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "Font", "F", object);
}
std::string CResources::AddColorSpace(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "ColorSpace", "CS", object);
}
std::string CResources::AddPattern(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "Pattern", "P", object);
}
std::string CResources::AddShading(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "Shading", "Sh", object);
}
std::string CResources::AddXObject(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "XObject", "X", object);
}
std::string CResources::AddExtGState(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "ExtGState", "GS", object);
}
std::string CResources::AddProperties(CDocument* document, const CObjectPtr& object) {
  return AddResource(document, "Properties", "P", object);
}

// Each change has to go through here before an entry is added. A direct dictionary is put into the
// owner again, while an indirect one is reached by its reference.
CObjectPtr CResources::GetCategoryToChange(const char* category) {
  if (CDocument* document = GetDocument(m_owner)) document->SetModified();
  if (m_owner && !(*this)->IsIndirect()) m_owner->AddEntry("Resources", *this);  // it may have been read again since
  return ProvideDictionary(*this, category);
}

// Compares by identity, not by content. The index grows with the dictionary: with 5 entries
// covered and 2 appended since, only positions 5 and 6 are read. An object listed twice keeps its
// first position.
const char* CResources::FindResource(const char* category, const CObjectPtr& object) {
  const CObjectPtr entries = Get(category);
  if (!object || !entries->IsDictionary()) return nullptr;
  SIndex& index = m_indexes[category];
  for (; index.end < entries->GetEnd(); ++index.end)
    index.positions.emplace(entries->GetValue(index.end).Get(), index.end);
  const auto found = index.positions.find(object.Get());
  // Others may have changed the dictionary.
  return found != index.positions.end() && entries->GetValue(found->second) == object ? entries->GetKey(found->second)
                                                                                      : nullptr;
}

std::string CResources::AddResource(CDocument* document, const char* category, const char* prefix,
                                    const CObjectPtr& object) {
  if (!*this) return {};
  if (const char* known = FindResource(category, object)) return known;
  const CObjectPtr entries = GetCategoryToChange(category);

  char name[32];
  // Without a document the numbers start at the size of the category: with three fonts the first
  // try is F3, and if that is taken, F4.
  int number = document ? 0 : entries->GetSize();
  do {
    snprintf(name, sizeof name, "%s%d", prefix, document ? document->NextResourceNumber() : number++);
  } while (entries[name]);
  entries->AddEntry(name, object);
  return name;
}

// Looks at this dictionary only. A name that just an outer one has is added here, and from then on
// hides the outer entry.
void CResources::AddNamedResource(const char* category, const char* name, const CObjectPtr& object) {
  if (*this && !Get(category)[name]) GetCategoryToChange(category)->AddEntry(name, object);
}

std::string CResources::AddOverprintExtGState(CDocument* document, bool fill, bool stroke, int mode) {
  char key[64];
  snprintf(key, sizeof key, "op=%d;OP=%d;OPM=%d", fill, stroke, mode);
  auto found = m_generatedNames.find(key);
  if (found != m_generatedNames.end()) return found->second;
  // In PDF, "OP" alone sets overprinting for both fills and strokes, so "op" is needed only where
  // the two differ: fill 1 and stroke 0 write both, 1 and 1 write "OP" only.
  const CObjectPtr state = MakeDictionary({{"op", fill != stroke ? MakeBoolean(fill) : nullptr},
                                           {"OP", MakeBoolean(stroke)},
                                           {"OPM", Entry::Integer(mode, -1)}});
  return m_generatedNames[key] = AddExtGState(document, state);
}

std::string CResources::AddTransparencyExtGState(CDocument* document, const char* blendMode, bool alphaIsShape,
                                                 const CObjectPtr& softMask, double fillAlpha, double strokeAlpha,
                                                 bool setsMask) {
  // A direct soft mask has no object number to tell it from others. Its key would hold 0, the same
  // as for no mask, so such a state is neither looked up nor remembered.
  bool reusable = !setsMask || !softMask || softMask->IsIndirect();
  char numbers[128];
  // Alphas are compared in millionths: 0.5 becomes 500000, and values that round to the same
  // number share a state. For the mask, -1 means that the entry is left out.
  snprintf(numbers, sizeof numbers, "ca=%lld;CA=%lld;AIS=%d;SMask=%d;BM=", std::llround(fillAlpha * 1e6),
           std::llround(strokeAlpha * 1e6), alphaIsShape,
           !setsMask                ? -1
           : softMask->IsIndirect() ? softMask->GetObjNumber()
                                    : 0);
  std::string key = std::string(numbers) + (blendMode ? blendMode : "");
  auto found = reusable ? m_generatedNames.find(key) : m_generatedNames.end();
  if (found != m_generatedNames.end()) return found->second;
  const CObjectPtr state = MakeDictionary({{"ca", Entry::Real(fillAlpha, -1)},
                                           {"CA", Entry::Real(strokeAlpha, -1)},
                                           {"BM", Entry::Name(blendMode)},
                                           {"AIS", MakeBoolean(alphaIsShape)}});
  // A missing entry would leave the mask that is in force unchanged; "None" switches it off.
  if (setsMask) state->AddEntry("SMask", softMask ? softMask : MakeName("None"));
  const std::string name = AddExtGState(document, state);
  if (reusable) m_generatedNames[key] = name;
  return name;
}

// The replacement is the SHA-1 of the whole name as 40 hex digits. Equal names get equal
// replacements, so a definition and its uses still match when they are shortened separately. The
// result is untouched when this returns false.
bool ShortenName(const char* name, std::string& result) {
  constexpr size_t LongestName = 127;
  const size_t length = name ? strlen(name) : 0;
  if (!name || (length <= LongestName && BSE::Utf8ToUtf32(name, -1, nullptr, 0))) return false;
  unsigned char digest[20];
  BSE::CHashSHA1().Compute(name, length, digest);
  result = BSE::ToHex(digest, BSE::SmallHexDigits);
  return true;
}

}  // namespace PDF
