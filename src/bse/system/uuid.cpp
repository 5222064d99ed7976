/*
 * Builds UUIDs in a vector of 128 bits, from random bytes, a SHA-1 digest or given digits, and
 * writes them all through FormatBits.
 */
#include "bse/system/uuid.h"

#include "bse/containers/bit_vector.h"
#include "bse/system/hash.h"
#include "bse/system/random.h"

namespace BSE {
namespace {

std::string FormatBits(const CBitVector& bits) {
  std::string text = bits.ToText(4).GetData();
  // From back to front, so that an insertion doesn't shift the places still to come.
  for (size_t place : {20, 16, 12, 8}) text.insert(text.begin() + place, '-');
  return text;
}

// Marks 128 bits as a UUID of a version.
void SetVersion(CBitVector& bits, unsigned version) {
  // The top bits 10 make the first digit of the fourth group 8, 9, A or B.
  bits.SetBits(64, 2, 2);
  bits.SetBits(48, 4, version);
}

}  // namespace

std::string CreateUUID() {
  unsigned char bytes[16];
  GetRandomBytes(bytes, sizeof bytes);
  CBitVector bits(bytes, 128);
  SetVersion(bits, 4);
  return FormatBits(bits);
}

std::string CreateNameUUID(std::string_view namespaceUUID, std::string_view name) {
  CBitVector space;
  space.AppendHexDigits(std::string(namespaceUUID).c_str());
  CHashSHA1 hash;
  unsigned char digest[20];
  // The name space is hashed as its bytes, not as text.
  hash.Update(space.GetBytes(), space.GetSize() / 8);
  hash.Update(name.data(), name.size());
  hash.Final(digest);
  // Only the first 16 of the 20 digest bytes are used.
  CBitVector bits(digest, 128);
  SetVersion(bits, 5);
  return FormatBits(bits);
}

std::string FormatUUID(std::string_view text) {
  CBitVector bits;
  bits.AppendHexDigits(std::string(text).c_str());
  return bits.GetSize() == 128 ? FormatBits(bits) : "";
}

}  // namespace BSE
