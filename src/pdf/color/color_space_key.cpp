// The texts by which equal definitions of colour spaces find each other.
#include <bit>

#include "bse/system/hash.h"
#include "bse/text/digits.h"
#include "bse/work_limit.h"
#include "doc/fixed_text.h"
#include "pdf/color/color_space.h"
#include "pdf/object/string.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

constexpr size_t MaxKey = 255;  // longer ones are replaced by their digest
constexpr int MaxDepth = 16;

// Gives 32 digits for data of any size.
std::string GetHexDigest(const void* data, size_t size) {
  unsigned char digest[16];
  BSE::CHashMD5 hash;
  hash.Compute(data, size, digest);
  return BSE::ToHex(digest, BSE::SmallHexDigits);
}

void AppendNumbers(std::string& key, const CObjectPtr& array, std::initializer_list<double> defaults) {
  // Writes as many numbers as there are defaults, whatever the length of the array, so the parts
  // of a key stay in step.
  for (int i = 0; i < std::ssize(defaults); ++i) DOC::AppendFixed(key, GetReal(array[i], defaults.begin()[i]));
}

void AppendCalibratedKey(const CObjectPtr& parameters, bool gray, std::string& key) {
  // The prefix keeps a gray space apart from an RGB one with the same points.
  AppendNumbers(key += gray ? "CG_" : "CR_", parameters["WhitePoint"], {0, 0, 0});
  AppendNumbers(key += '_', parameters["BlackPoint"], {0, 0, 0});
  const CObjectPtr gamma = parameters["Gamma"];
  if (gray) return DOC::AppendFixed(key += '_', GetReal(gamma, 1));
  AppendNumbers(key += '_', gamma, {1, 1, 1});
  AppendNumbers(key += '_', parameters["Matrix"], {1, 0, 0, 0, 1, 0, 0, 0, 1});
}

// Needed here because the families below call it for the spaces they stand on. On false the key
// may hold a part already written, which the caller must discard.
bool AppendKey(const CObjectPtr& object, std::string& key, int depth);

bool AppendIndexedKey(const CObjectPtr& object, std::string& key, int depth) {
  key += "I_";
  if (!AppendKey(object[1], key, depth)) return false;
  key += '_' + std::to_string(object[2]->GetIntegerValue()) + '_';
  CObjectPtr lookup = object[3];
  // A table that is an object of its own is known by its number, without being read. One written
  // in place is known by its digest: [/Indexed/DeviceRGB 1<FF00000000FF>] gives I_/DeviceRGB_1_
  // and 32 digits.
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
  // A function written in place has no number to stand for it, so the definition is left to
  // AppendContents, as are those with a process space or too many names.
  if (!transform->IsIndirect() || names->GetSize() > DOC::CColor::MaxComponents || attributes["Process"]) return false;
  key += EqualsName(attributes["Subtype"], "NChannel") ? "NC_" : "DN_";
  if (!AppendKey(object[2], key, depth)) return false;
  std::string parts;
  for (int i = 0; i < names->GetSize(); ++i) {
    CObjectPtr name = names[i];
    if (!name->IsName()) return false;
    // The zero byte ends the name, so that /AB /C and /A /BC differ. A second one follows the
    // colorant's key, or the name directly when there is none.
    parts.append(name->GetName()).push_back(0);
    if (CObjectPtr colorant = colorants[name->GetName()]; colorant && !AppendKey(colorant, parts, depth)) return false;
    parts.push_back(0);
  }
  // The names and colorants go in as one digest, so their number doesn't lengthen the key.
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
    // The number of the profile stream is all that tells profiles apart, so a stream without one
    // gives no key.
    return parameters->GetObjNumber() > 0;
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
  // Lab has no short form and goes by its contents, like families that are not known here.
  if (name != "CalGray" && name != "CalRGB") return false;
  AppendCalibratedKey(parameters, name == "CalGray", key);
  return true;
}

bool AppendKey(const CObjectPtr& object, std::string& key, int depth) {
  if (!object || depth >= MaxDepth) return false;
  // Comes first, so that a reference is never followed and can't lead in a circle. The factory
  // passes the direct array, since otherwise two objects with the same contents would get
  // different keys.
  if (object->IsIndirect()) {
    key += "R_" + std::to_string(object->GetObjNumber());
    return object->GetObjNumber() > 0;
  }
  if (object->IsName()) {
    key += std::string("/") + object->GetName();
    return true;
  }
  if (!object->IsArray()) return false;
  // [/DeviceRGB] gets the same key as the plain name.
  if (object->GetSize() == 1) return AppendKey(object[0], key, depth + 1);
  return AppendArrayKey(object, key, depth + 1);
}

// For definitions that have no short key, such as those with a function written in place: everything in them.
bool AppendContents(const CObjectPtr& object, std::string& key, int depth) {
  // Neither kind leads AppendKey any deeper, so it can start at depth 0.
  if (object->IsIndirect() || object->IsName()) return AppendKey(object, key, 0);
  constexpr int ValueWork = 300;
  // When the nesting is too deep or the allowance for work is used up, there is no key, and the
  // space is made without being shared.
  if (depth >= MaxDepth || !BSE::CWorkLimit::Spend(ValueWork)) return false;
  // The type keeps values of different kinds apart, and the brackets keep the nesting: [[1] 2] and
  // [1 [2]] differ.
  key += '(' + std::to_string(object->GetType()) + ' ';
  if (object->IsArray()) {
    for (int i = 0; i < object->GetSize(); ++i)
      if (!AppendContents(object[i], key, depth + 1)) return false;
  } else if (object->IsDictionary()) {
    for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
      if (!AppendContents(object->GetValue(i), key.append("/").append(object->GetKey(i)), depth + 1)) return false;
  } else if (object->IsString()) {
    key += GetHexDigest(object->GetStringValue().GetData(), object->GetLength());
  } else {
    // The bits of the number, so nothing is lost to rounding: 1 is written as 4607182418800017408.
    key += std::to_string(std::bit_cast<uint64_t>(object->GetRealValue()));
  }
  key += ')';
  return true;
}

}  // namespace

bool CColorSpace::MakeKey(const CObjectPtr& object, std::string& key) {
  key.clear();
  if (!AppendKey(object, key, 0)) {
    // Drops what the failed attempt has left before the contents are written.
    key.clear();
    if (!object->IsArray() || !AppendContents(object, key, 0)) key.clear();
  }
  // A digest key has 33 characters. No other key begins with #, so the two sorts can't meet.
  if (key.size() > MaxKey) key = "#" + GetHexDigest(key.data(), key.size());
  return !key.empty();
}

}  // namespace PDF
