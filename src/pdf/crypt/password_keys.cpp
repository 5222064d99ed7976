#include "pdf/crypt/password_keys.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>

#include "bse/error.h"
#include "bse/system/hash.h"
#include "bse/system/random.h"
#include "bse/text/convert.h"
#include "pdf/file/error_codes.h"
#include "pdf/object/string.h"

namespace PDF {

namespace {
namespace Keys {

constexpr int PaddedLength = 32;
constexpr int HashRounds = 50, CipherRounds = 20;  // from revision 3 on
constexpr size_t LongestPassword = 127;            // bytes, from revision 5 on
// From revision 5 on U and O hold a hash of the password, a salt for that hash and a salt for the key.
constexpr int SaltLength = 8, EntryLength = Key256 + 2 * SaltLength;
constexpr int MarkOffset = 9;  // of "adb" in Perms

// Fills up passwords that are shorter.
constexpr char Padding[] =
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE"
    "\x64\x53\x69\x7A";

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

std::string Pad(std::string_view password) {
  std::string padded(password.substr(0, PaddedLength));
  return padded.append(Padding, PaddedLength - padded.size());
}

std::string LowFirst(int value, int size) {
  std::string bytes;
  for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> (8 * i));
  return bytes;
}

std::string Random(int count) {
  std::string bytes(count, 0);
  BSE::GetRandomBytes(bytes.data(), count);
  return bytes;
}

// Each round adds a key stream, so the same rounds in any order undo them.
std::string RC4(const unsigned char* key, int keyLength, int revision, std::string data) {
  auto algorithm = CCryptAlgorithm::Create("V2");
  for (int round = 0; round < (revision >= 3 ? CipherRounds : 1); ++round) {
    unsigned char masked[Key128];
    for (int i = 0; i < keyLength; ++i) masked[i] = key[i] ^ static_cast<unsigned char>(round);
    algorithm->SetDecryptKey(masked, keyLength);
    algorithm->DecryptUpdate(Bytes(data), Bytes(data), data.size());
  }
  return data;
}

// Whole blocks, with a vector of zeros.
std::string AES256(const void* key, bool encrypt, std::string data) {
  auto aes = CCryptAlgorithm::Create("AESV3");
  if (encrypt) {
    aes->SetEncryptKey(static_cast<const unsigned char*>(key), Key256);
    if (aes->EncryptUpdate(Bytes(data), Bytes(data), data.size()) != data.size()) BSE::Throw(Code::UnknownAlgorithm);
  } else {
    aes->SetDecryptKey(static_cast<const unsigned char*>(key), Key256);
    aes->DecryptUpdate(Bytes(data), Bytes(data), data.size());
  }
  return data;
}

// The hash that the sum of the first block chooses. Returns its length.
int HashByChoice(const std::vector<unsigned char>& data, unsigned char hash[64]) {
  auto compute = [&](auto&& function) {
    function.Compute(data.data(), data.size(), hash);
    return function.GetDigestSize();
  };
  int choice = std::accumulate(data.begin(), data.begin() + AESBlockSize, 0) % 3;
  return choice == 0   ? compute(BSE::CHashSHA256())
         : choice == 1 ? compute(BSE::CHashSHA384())
                       : compute(BSE::CHashSHA512());
}

// The stronger hash of revision 6: 64 rounds or more of AES over ever new keys.
void Harden(unsigned char hash[Key256], std::string_view password, std::string_view userEntry) {
  constexpr int Copies = 64, LeastRounds = 64;
  unsigned char key[64];
  int length = Key256;
  memcpy(key, hash, length);
  auto aes = CCryptAlgorithm::Create("AESV2");
  std::vector<unsigned char> data;
  for (int round = 0; round < LeastRounds || data.back() > round - 32; ++round) {
    std::string unit = std::string(password).append(reinterpret_cast<char*>(key), length).append(userEntry);
    data.clear();
    for (int i = 0; i < Copies; ++i) data.insert(data.end(), unit.begin(), unit.end());
    aes->SetEncryptKey(key, AESBlockSize);
    aes->SetIV(key + AESBlockSize);
    aes->EncryptUpdate(data.data(), data.data(), data.size());
    length = HashByChoice(data, key);
  }
  memcpy(hash, key, Key256);
}

// Other readers expect PDFDocEncoding before revision 5. A password that has no such form keeps its bytes: with a "?"
// for each of its letters, any other of that length would open the file.
std::string GetWrittenForm(const CTextString& password, int revision) {
  if (revision < 5 && !(password == password.ToPdfDocEncoding())) return std::string(password.GetView());
  return GetPasswordForms(password, revision)[0];
}

}  // namespace Keys
}  // namespace

std::vector<std::string> GetPasswordForms(const CTextString& password, int revision) {
  std::vector<std::string> forms;
  auto add = [&](std::string_view form) {
    if (std::ranges::find(forms, form) == forms.end()) forms.emplace_back(form);
  };
  if (revision >= 5) {
    const BSE::WChar* unicode = password.GetUnicode();
    add(unicode ? BSE::WideToUtf8(unicode).GetData() : "");
    if (revision > 5) return forms;
  }
  add(password.ToPdfDocEncoding().GetView());
  if (password.HasByteOrderMark()) add(password.GetView());
  if (const char* local = password.GetUtf8()) add(local);
  return forms;
}

int ComputeObjectKey(const unsigned char* fileKey, int keyLength, int number, int generation, bool aes,
                     unsigned char objectKey[Key256]) {
  if (keyLength == Key256) {
    memcpy(objectKey, fileKey, Key256);
    return Key256;
  }
  const std::string salt = Keys::LowFirst(number, 3) + Keys::LowFirst(generation, 2) + (aes ? "sAlT" : "");
  BSE::CHashMD5 md5;
  md5.Update(fileKey, keyLength);
  md5.Update(salt.data(), salt.size());
  md5.Final(objectKey);
  return std::min(keyLength + 5, Key128);
}

bool CPasswordKeys::HasSoundStrings() const {
  const size_t entryLength = std::min(o.size(), u.size());
  if (revision < 5) return entryLength >= Keys::PaddedLength;
  return entryLength >= Keys::EntryLength && std::min(oe.size(), ue.size()) >= Key256;
}

bool CPasswordKeys::TryUserPassword(std::string_view password) {
  if (!HasSoundStrings() || !HasSoundKeyLength()) return false;
  if (revision >= 5) return Try256(password, u, {}, ue);
  return TryAtEitherLength(password, false);
}

bool CPasswordKeys::TryOwnerPassword(std::string_view password) {
  if (!HasSoundStrings() || !HasSoundKeyLength()) return false;
  if (revision >= 5) return Try256(password, o, std::string_view(u).substr(0, Keys::EntryLength), oe);
  return TryAtEitherLength(password, true);
}

void CPasswordKeys::Create(const CTextString& userPassword, const CTextString& ownerPassword) {
  const std::string user = Keys::GetWrittenForm(userPassword, revision);
  const std::string owner = ownerPassword.IsEmpty() ? user : Keys::GetWrittenForm(ownerPassword, revision);
  statedKeyLength = keyLength;
  if (revision >= 5) return Create256(user, owner);
  o = CryptWithOwner(owner, Keys::Pad(user));
  ComputeFileKey(user);
  u = ComputeUserEntry();
}

// Revisions 2 to 4.

bool CPasswordKeys::TryAtEitherLength(std::string_view password, bool isOwner) {
  if (Opens(password, isOwner)) {
    statedKeyLength = keyLength;
    return true;
  }
  if (statedKeyLength >= keyLength) return false;
  const int fullLength = std::exchange(keyLength, std::max(statedKeyLength, Key40));
  const bool opens = Opens(password, isOwner);
  keyLength = fullLength;
  return opens;
}

bool CPasswordKeys::Opens(std::string_view password, bool isOwner) {
  ComputeFileKey(isOwner ? CryptWithOwner(password, o.substr(0, Keys::PaddedLength)) : password);
  return memcmp(ComputeUserEntry().data(), u.data(), Key128) == 0;
}

void CPasswordKeys::Stretch(unsigned char digest[Key128]) const {
  for (int i = 0; revision >= 3 && i < Keys::HashRounds; ++i) BSE::CHashMD5().Compute(digest, keyLength, digest);
}

void CPasswordKeys::ComputeFileKey(std::string_view user) {
  std::string source = Keys::Pad(user) + o.substr(0, Keys::PaddedLength) + Keys::LowFirst(p, 4) + id;
  if (revision >= 4 && !encryptsMetadata) source += "\xFF\xFF\xFF\xFF";
  unsigned char digest[Key128];
  BSE::CHashMD5().Compute(source.data(), source.size(), digest);
  Stretch(digest);
  memset(key, 0, sizeof key);
  memcpy(key, digest, keyLength);
}

std::string CPasswordKeys::ComputeUserEntry() const {
  if (revision < 3) return Keys::RC4(key, keyLength, revision, Keys::Pad(""));
  const std::string source = Keys::Pad("") + id;
  std::string digest(Key128, 0);
  BSE::CHashMD5().Compute(source.data(), source.size(), Keys::Bytes(digest));
  return Keys::Pad(Keys::RC4(key, keyLength, revision, digest));
}

// The owner's password locks and opens the user's.
std::string CPasswordKeys::CryptWithOwner(std::string_view owner, std::string bytes) const {
  unsigned char digest[Key128];
  BSE::CHashMD5().Compute(Keys::Pad(owner).data(), Keys::PaddedLength, digest);
  Stretch(digest);
  return Keys::RC4(digest, keyLength, revision, std::move(bytes));
}

// Revisions 5 and 6.

std::string CPasswordKeys::Hash256(std::string_view password, std::string_view salt, std::string_view userEntry) const {
  password = password.substr(0, Keys::LongestPassword);
  const std::string source = std::string(password).append(salt).append(userEntry);
  std::string hash(Key256, 0);
  BSE::CHashSHA256().Compute(source.data(), source.size(), Keys::Bytes(hash));
  if (revision >= 6) Keys::Harden(Keys::Bytes(hash), password, userEntry);
  return hash;
}

// The file key is right when it decrypts "Perms".
bool CPasswordKeys::Try256(std::string_view password, std::string_view entry, std::string_view userEntry,
                           std::string_view locked) {
  if (!entry.starts_with(Hash256(password, entry.substr(Key256, Keys::SaltLength), userEntry))) return false;
  const std::string lock = Hash256(password, entry.substr(Key256 + Keys::SaltLength, Keys::SaltLength), userEntry);
  memcpy(key, Keys::AES256(lock.data(), false, std::string(locked.substr(0, Key256))).data(), Key256);
  std::string block = perms;
  block.resize(AESBlockSize);
  return Keys::AES256(key, false, block).substr(Keys::MarkOffset, 3) == "adb";
}

void CPasswordKeys::Lock256(std::string_view password, std::string_view userEntry, std::string& entry,
                            std::string& locked) const {
  const std::string hashSalt = Keys::Random(Keys::SaltLength), keySalt = Keys::Random(Keys::SaltLength);
  entry = Hash256(password, hashSalt, userEntry) + hashSalt + keySalt;
  locked = Keys::AES256(Hash256(password, keySalt, userEntry).data(), true, std::string(key, key + Key256));
}

void CPasswordKeys::Create256(std::string_view user, std::string_view owner) {
  BSE::GetRandomBytes(key, Key256);
  Lock256(user, {}, u, ue);
  Lock256(owner, u, o, oe);
  const char* mark = encryptsMetadata ? "Tadb" : "Fadb";
  perms = Keys::AES256(key, true, Keys::LowFirst(p, 4) + Keys::LowFirst(-1, 4) + mark + Keys::Random(4));
}

}  // namespace PDF
