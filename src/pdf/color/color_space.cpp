#include "pdf/color/color_space.h"

#include <algorithm>
#include <cstring>

#include "bse/error.h"
#include "bse/hash.h"
#include "doc/fixed_text.h"
#include "pdf/color/calibrated_color_space.h"
#include "pdf/color/icc_based_color_space.h"
#include "pdf/color/indexed_color_space.h"
#include "pdf/color/nchannel_color_space.h"
#include "pdf/color/pattern_color_space.h"
#include "pdf/color/tint_color_space.h"
#include "pdf/document/document.h"
#include "pdf/object/direct_object.h"

namespace PDF {
namespace {

constexpr size_t kMaxKey = 255;
constexpr int kMaxDepth = 16;
constexpr int kMaxParts = 4096;

// Spaces stand on spaces. One that ends up below itself, and one whose parts share parts over and over, must end.
struct CConstruction {
  const CObject* objects[kMaxDepth];
  int depth = 0;
  int parts = 0;
};
thread_local CConstruction construction;

class CLevel {
public:
  explicit CLevel(const CObject* object) {
    CConstruction& c = construction;
    if (c.depth == 0) c.parts = 0;
    m_entered = c.depth < kMaxDepth && ++c.parts <= kMaxParts &&
                std::find(c.objects, c.objects + c.depth, object) == c.objects + c.depth;
    if (m_entered) c.objects[c.depth++] = object;
  }
  ~CLevel() { construction.depth -= m_entered; }
  explicit operator bool() const { return m_entered; }

private:
  bool m_entered;
};

void ReportInvalid(CDocument* document) { BSE::ReportError(document->GetErrorContext(), new BSE::CError(0x83410617)); }

std::string GetHexDigest(const void* data, size_t size) {
  unsigned char digest[16];
  BSE::CHashMD5 hash;
  hash.Compute(data, size, digest);
  std::string text;
  for (unsigned char byte : digest) text += "0123456789abcdef"[byte >> 4], text += "0123456789abcdef"[byte & 15];
  return text;
}

void AppendNumbers(std::string& key, const CObjectPtr& array, int count, double missing) {
  for (int i = 0; i < count; ++i) {
    CObjectPtr value = array[i];
    DOC::AppendFixed(key, value ? value->GetRealValue() : missing);
  }
}

bool AppendKey(const CObjectPtr& object, std::string& key, int depth);

bool AppendIndexedKey(const CObjectPtr& object, std::string& key, int depth) {
  key += "I_";
  if (!AppendKey(object[1], key, depth)) return false;
  key += '_' + std::to_string(object[2]->GetIntegerValue()) + '_';
  CObjectPtr lookup = object[3];
  if (lookup->IsIndirect()) {
    key += std::to_string(lookup->GetObjNumber());
  } else if (lookup->IsString()) {
    const CString& bytes = lookup->GetStringValue();
    key += GetHexDigest(bytes.GetData(), bytes.GetLength());
  } else {
    return false;
  }
  return true;
}

bool AppendDeviceNKey(const CObjectPtr& object, std::string& key, int depth) {
  CObjectPtr names = object[1], transform = object[3], attributes = object[4], colorants = attributes["Colorants"];
  if (!transform->IsIndirect() || names->GetSize() > DOC::CColor::kMaxComponents) return false;
  key += EqualsName(attributes["Subtype"], "NChannel") ? "NC_" : "DN_";
  if (!AppendKey(object[2], key, depth)) return false;
  std::string parts;
  for (int i = 0; i < names->GetSize(); ++i) {
    CObjectPtr name = names[i];
    if (!name->IsName()) return false;
    parts.append(name->GetName()).push_back(0);
    if (CObjectPtr colorant = colorants[name->GetName()]; colorant && !AppendKey(colorant, parts, depth)) return false;
    parts.push_back(0);
  }
  key += '_' + std::to_string(transform->GetObjNumber()) + '_' + GetHexDigest(parts.data(), parts.size());
  return true;
}

bool AppendArrayKey(const CObjectPtr& object, std::string& key, int depth) {
  const char* family = object[0]->GetName();
  if (!family) return false;
  std::string_view name = family;
  CObjectPtr parameters = object[1];
  if (name == "ICCBased") {
    key += "icc_" + std::to_string(parameters->GetObjNumber());
    return parameters->IsIndirect();
  }
  if (name == "Indexed" || name == "I") return AppendIndexedKey(object, key, depth);
  if (name == "DeviceN") return AppendDeviceNKey(object, key, depth);
  if (name == "Pattern") {
    key += "P_";
    return AppendKey(parameters, key, depth);
  }
  if (name == "Separation") {
    const char* colorant = parameters->GetName();
    key += std::string("S_") + (colorant ? colorant : "") + '_';
    CObjectPtr transform = object[3];
    if (!transform->IsIndirect() || !AppendKey(object[2], key, depth)) return false;
    key += '_' + std::to_string(transform->GetObjNumber());
    return true;
  }
  if (name == "CalGray" || name == "CalRGB" || name == "Lab") {
    key += name == "CalGray" ? "CG_" : name == "CalRGB" ? "CR_" : "L_";
    AppendNumbers(key, parameters["WhitePoint"], 3, 0.0);
    key += '_';
    AppendNumbers(key, parameters["BlackPoint"], 3, 0.0);
    key += '_';
    if (name == "CalGray") {
      CObjectPtr gamma = parameters["Gamma"];
      DOC::AppendFixed(key, gamma ? gamma->GetRealValue() : 1.0);
    } else if (name == "Lab") {
      key += parameters["Range"] ? "r" : "";
      AppendNumbers(key, parameters["Range"], 4, 0.0);
    } else {
      AppendNumbers(key, parameters["Gamma"], 3, 1.0);
      key += '_';
      CObjectPtr matrix = parameters["Matrix"];
      for (int i = 0; i < 9; ++i) {
        CObjectPtr value = matrix[i];
        DOC::AppendFixed(key, value ? value->GetRealValue() : i % 4 == 0);
      }
    }
    return true;
  }
  return false;
}

bool AppendKey(const CObjectPtr& object, std::string& key, int depth) {
  if (!object || depth >= kMaxDepth) return false;
  if (object->IsIndirect()) {
    key += "R_" + std::to_string(object->GetObjNumber());
    return true;
  }
  if (object->IsName()) {
    key += std::string("/") + object->GetName();
    return true;
  }
  if (!object->IsArray()) return false;
  if (object->GetSize() == 1) return AppendKey(object[0], key, depth + 1);
  return AppendArrayKey(object, key, depth + 1);
}

BSE::CObjectPtr<CColorSpace> CreateOfFamily(CDocument* document, const CObjectPtr& object, const char* name) {
  const std::string_view family = name;
  if (family == "CalGray") return new CCalGrayColorSpace(document, object);
  if (family == "CalRGB") return new CCalRGBColorSpace(document, object);
  if (family == "CalCMYK") return document->GetStandardColorSpace(DOC::kDeviceCMYK);
  if (family == "Lab") return new CLabColorSpace(document, object);
  if (family == "ICCBased") return new CICCBasedColorSpace(document, object);
  if (family == "Indexed" || family == "I") return new CIndexedColorSpace(document, object);
  if (family == "Pattern") return new CPatternColorSpace(document, object);
  if (family == "Separation") return new CSeparationColorSpace(document, object);
  if (EqualsName(object[4]["Subtype"], "NChannel")) return new CNChannelColorSpace(document, object);
  return new CDeviceNColorSpace(document, object);
}

bool IsFamily(const char* name) {
  for (const char* family :
       {"CalGray", "CalRGB", "CalCMYK", "Lab", "ICCBased", "Indexed", "I", "Pattern", "Separation", "DeviceN"})
    if (!std::strcmp(name, family)) return true;
  return false;
}

CColorSpace* CreateFromArray(CDocument* document, const CObjectPtr& object, const std::string& directKey) {
  const char* name = object[0]->GetName();
  if (!name) return nullptr;
  if (!IsFamily(name)) {
    CColorSpace* space = CColorSpace::GetDeviceColorSpace(document, name);
    if (space && object->GetSize() > 1) ReportInvalid(document);
    return space;
  }
  // Arrays that are objects of their own may still name the same profile as others.
  std::string key = directKey;
  if (key.empty() && !std::strcmp(name, "ICCBased")) CColorSpace::MakeKey(GetDirect(object), key);
  BSE::CObjectPtr<CColorSpace> space =
      key.empty() ? nullptr : document->FindCached<CColorSpace>(CDocument::CachedColorSpaces, key);
  if (!space) {
    space = CreateOfFamily(document, object, name);
    int components = space ? space->GetNumberOfComponents() : 0;
    // More components than a colour can hold, or none where there must be some.
    if (!space || components > DOC::CColor::kMaxComponents || (components < 1 && space->GetFamily() != DOC::kPattern))
      return nullptr;
    document->Hold(space);
    if (!key.empty()) document->Cache(CDocument::CachedColorSpaces, key, space);
  }
  if (object->IsIndirect()) object->SetSemanticObject(static_cast<DOC::CColorSpace*>(space.Get()));
  return space;
}

}  // namespace

CColorSpace::CColorSpace(CDocument* document, CObjectPtr object)
    : DOC::CColorSpace(document->GetColorManagement()), m_object(std::move(object)), m_document(document) {}

CColorSpace::~CColorSpace() {
  if (m_object->IsIndirect() && dynamic_cast<CColorSpace*>(m_object->GetSemanticObject()) == this)
    m_object->SetSemanticObject(nullptr);
}

void CColorSpace::Finalize() { m_object->Flush(true); }

CColorSpace* CColorSpace::GetDeviceColorSpace(CDocument* document, const char* name) {
  if (!name) return nullptr;
  const std::string_view text = name;
  int kind = text == "DeviceGray" || text == "G"      ? DOC::kDeviceGray
             : text == "DeviceRGB" || text == "RGB"   ? DOC::kDeviceRGB
             : text == "DeviceCMYK" || text == "CMYK" ? DOC::kDeviceCMYK
             : text == "Pattern"                      ? DOC::kPattern
                                                      : -1;
  return kind < 0 ? nullptr : document->GetStandardColorSpace(kind);
}

bool CColorSpace::MakeKey(const CObjectPtr& object, std::string& key) {
  key.clear();
  if (!AppendKey(object, key, 0)) {
    key.clear();
    return false;
  }
  if (key.size() > kMaxKey) key = "#" + GetHexDigest(key.data(), key.size());
  return true;
}

CColorSpace* CColorSpace::Create(CDocument* document, const CObjectPtr& object) {
  if (BSE::IsNull(object.Get())) return nullptr;
  std::string key;
  if (object->IsIndirect()) {
    if (auto space = dynamic_cast<CColorSpace*>(object->GetSemanticObject())) return space;
  } else if (!object->IsName() && MakeKey(object, key)) {
    if (auto space = document->FindCached<CColorSpace>(CDocument::CachedColorSpaces, key)) return space;
  }
  if (object->IsName()) return GetDeviceColorSpace(document, object->GetName());
  CLevel level(object.Get());
  if (!level) return nullptr;
  if (object->IsArray()) return CreateFromArray(document, object, key);
  if (!object->IsStream()) return nullptr;
  CObjectPtr array = new CArrayObject;
  array->Add(new CNameObject("ICCBased"));
  array->Add(object);
  CColorSpace* space = Create(document, array);
  if (space) ReportInvalid(document);
  return space;
}

CDeviceGrayColorSpace::CDeviceGrayColorSpace(CDocument* document)
    : DOC::CColorSpace(document->GetColorManagement()),
      CColorSpace(document, new CNameObject("DeviceGray")),
      DOC::CDeviceGrayColorSpace(document->GetColorManagement()) {}

CDeviceRGBColorSpace::CDeviceRGBColorSpace(CDocument* document)
    : DOC::CColorSpace(document->GetColorManagement()),
      CColorSpace(document, new CNameObject("DeviceRGB")),
      DOC::CDeviceRGBColorSpace(document->GetColorManagement()) {}

CDeviceCMYKColorSpace::CDeviceCMYKColorSpace(CDocument* document)
    : DOC::CColorSpace(document->GetColorManagement()),
      CColorSpace(document, new CNameObject("DeviceCMYK")),
      DOC::CDeviceCMYKColorSpace(document->GetColorManagement()) {}

}  // namespace PDF
