/*
 * Compares digests with known values, written as upper-case hexadecimal. One object per algorithm
 * is used again for each message, which also checks that Init clears what the last one left
 * behind.
 */
#include "bse/system/hash.h"

#include <gtest/gtest.h>

#include <string>

#include "bse/containers/bit_vector.h"

namespace BSE {
namespace {

std::string Hex(const unsigned char* bytes, int count) { return CBitVector(bytes, count * 8).ToText(4).GetData(); }

TEST(Hash, PublishedDigestsInPiecesOfAnySize) {
  CHashMD5 md5;
  CHashSHA1 sha1;
  CHashSHA256 sha256;
  CHashSHA512 sha512;
  const struct {
    CHashFunction* hash;
    const char *empty, *million;  // of nothing, and of a million times "a"
  } cases[] = {
      {&md5, "D41D8CD98F00B204E9800998ECF8427E", "7707D6AE4E027C70EEA2A935C2296F21"},
      {&sha1, "DA39A3EE5E6B4B0D3255BFEF95601890AFD80709", "34AA973CD4C4DAA4F61EEB2BDBAD27316534016F"},
      {&sha256, "E3B0C44298FC1C149AFBF4C8996FB92427AE41E4649B934CA495991B7852B855",
       "CDC76E5C9914FB9281A1C7E284D73E67F1809A48A497200E046D39CCC7112CD0"},
      {&sha512, nullptr, nullptr},
  };
  const std::string text(1000000, 'a');
  for (const auto& c : cases) {
    unsigned char digest[64];
    // Null marks the SHA-512 case, which checks just the first 8 bytes of the digest of "abc".
    if (!c.empty) {
      c.hash->Compute("abc", 3, digest);
      EXPECT_EQ("DDAF35A193617ABA", Hex(digest, 8));
      continue;
    }
    c.hash->Compute("", 0, digest);
    EXPECT_EQ(c.empty, Hex(digest, c.hash->GetDigestSize()));
    // These sizes lie around the 64-byte block and the 55 bytes that still leave room for padding,
    // so partly filled blocks are continued at changing offsets. The last piece may be shorter.
    for (size_t piece : {55, 63, 64, 65, 1000000}) {
      c.hash->Init();
      for (size_t i = 0; i < text.size(); i += piece) c.hash->Update(text.data() + i, std::min(piece, text.size() - i));
      c.hash->Final(digest);
      EXPECT_EQ(c.million, Hex(digest, c.hash->GetDigestSize())) << piece;
    }
  }
  unsigned char digest[20];
  // At 80 bytes the key exceeds a block and is hashed first.
  HmacSha1(std::string(80, '\xAA').data(), 80, "Test Using Larger Than Block-Size Key - Hash Key First", 54, digest);
  EXPECT_EQ("AA4AE5E15272D00E95705637CE8A3B55ED402112", Hex(digest, 20));
}

}  // namespace
}  // namespace BSE
