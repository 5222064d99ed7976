#include "pdf/crypt/standard_security_handler.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <vector>

#include "bse/system/hash.h"
#include "bse/system/random.h"
#include "bse/text/convert.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr int PaddedLength = 32;
constexpr int HashRounds = 50, CipherRounds = 20;  // from revision 3 on
constexpr size_t LongestPassword = 127;            // bytes, from revision 5 on

// From revision 5 on U and O hold a hash of the password, a salt for that hash and a salt for the key.
struct SPasswordEntry {
  static constexpr int SaltLength = 8, Length = Key256 + 2 * SaltLength;

  explicit SPasswordEntry(const CString& entry)
      : whole(entry.GetView().substr(0, Length)),
        hashSalt(whole.substr(Key256, SaltLength)),
        keySalt(whole.substr(Key256 + SaltLength)) {}

  std::string_view whole, hashSalt, keySalt;
};

// Fills up passwords that are shorter.
constexpr char Padding[] =
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE"
    "\x64\x53\x69\x7A";

std::string Pad(std::string_view password) {
  std::string padded(password.substr(0, PaddedLength));
  return padded.append(Padding, PaddedLength - padded.size());
}

void RC4(const unsigned char* key, int keyLength, int mask, unsigned char* data, int length) {
  unsigned char masked[Key128];
  for (int i = 0; i < keyLength; ++i) masked[i] = key[i] ^ static_cast<unsigned char>(mask);
  auto algorithm = CCryptAlgorithm::Create("V2");
  algorithm->SetDecryptKey(masked, keyLength);
  algorithm->DecryptUpdate(data, data, length);
}

// The method that a crypt filter of the Encrypt dictionary names.
std::unique_ptr<CCryptAlgorithm> GetAlgorithm(const CObjectPtr& encrypt, const char* entry) {
  CObjectPtr filters = encrypt["CF"];
  const char* name = encrypt[entry]->GetName();
  if (!filters->IsDictionary() || !name) return CCryptAlgorithm::Create("V2");
  CObjectPtr method = filters[name]["CFM"];
  return method->IsName() ? CCryptAlgorithm::Create(method->GetName()) : nullptr;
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
void Harden(unsigned char hash[Key256], std::string_view password, std::string_view userKey) {
  constexpr int Copies = 64, LeastRounds = 64;
  unsigned char key[64];
  int length = Key256;
  memcpy(key, hash, length);
  auto aes = CCryptAlgorithm::Create("AESV2");
  std::vector<unsigned char> data;
  for (int round = 0; round < LeastRounds || data.back() > round - 32; ++round) {
    std::string unit = std::string(password).append(reinterpret_cast<char*>(key), length).append(userKey);
    data.clear();
    for (int i = 0; i < Copies; ++i) data.insert(data.end(), unit.begin(), unit.end());
    aes->SetEncryptKey(key, AESBlockSize);
    aes->SetIV(key + AESBlockSize);
    aes->EncryptUpdate(data.data(), data.data(), data.size());
    length = HashByChoice(data, key);
  }
  memcpy(hash, key, Key256);
}

std::string ToMultiByte(const CTextString& password) {
  const char* text = password.GetUtf8();
  return text ? text : "";
}

std::string ToUtf8Password(const CTextString& password) {
  const BSE::WChar* unicode = password.GetUnicode();
  return unicode ? BSE::WideToUtf8({unicode, BSE::StrLen(unicode)}).GetData() : "";
}

}  // namespace

CStandardSecurityHandler::CStandardSecurityHandler(CFile* file) {
  const CObjectPtr& encrypt = file->GetEncrypt();
  m_id = file->GetStoredID();
  if (!encrypt->IsDictionary()) return;
  m_version = GetInteger(encrypt["V"]);
  const int length = m_version >= 2 ? GetInteger(encrypt["Length"], Key40) : Key40;
  m_keyLength = length <= Key128 ? length : length / 8;  // it should count bits, but some writers count bytes
  // The newer methods have keys of one size, whatever "Length" says.
  if (m_version == 4) m_statedKeyLength = std::clamp(std::exchange(m_keyLength, Key128), Key40, Key128);
  if (m_version == 5) m_keyLength = Key256;
  m_stringAlgorithm = m_version >= 4 ? GetAlgorithm(encrypt, "StrF") : CCryptAlgorithm::Create("V2");
  m_streamAlgorithm = m_version >= 4 ? GetAlgorithm(encrypt, "StmF") : CCryptAlgorithm::Create("V2");
  m_hasPlainStrings = !m_stringAlgorithm && EqualsName(encrypt["StrF"], "Identity");

  m_revision = GetInteger(encrypt["R"]);
  m_o = encrypt["O"]->GetStringValue();
  m_u = encrypt["U"]->GetStringValue();
  m_p = static_cast<int>(encrypt["P"]->GetIntegerValue());  // 32 bits, written with or without a sign
  m_permissions = m_p & AllPermissions;
  m_encryptsMetadata = m_revision < 4 || GetBoolean(encrypt["EncryptMetadata"], true);
  if (m_revision >= 5) {
    m_oe = encrypt["OE"]->GetStringValue();
    m_ue = encrypt["UE"]->GetStringValue();
    m_perms = encrypt["Perms"]->GetStringValue();
    m_perms.SetLength(AESBlockSize);
  }
}

bool CStandardSecurityHandler::HasSoundRevision() const {
  switch (m_version) {
    case 1:
    case 2:
      return m_revision == 2 || m_revision == 3;
    case 4:
      return m_revision == 4;
    default:
      return m_revision == 5 || m_revision == 6;
  }
}

bool CStandardSecurityHandler::HasSoundStrings() const {
  const int passwordLength = std::min(m_o.GetLength(), m_u.GetLength());
  if (m_revision < 5) return passwordLength >= PaddedLength;
  return passwordLength >= SPasswordEntry::Length && std::min(m_oe.GetLength(), m_ue.GetLength()) >= Key256;
}

bool CStandardSecurityHandler::IsValid() const {
  return CSecurityHandler::IsValid() && HasSoundRevision() && HasSoundStrings();
}

// Which bytes a password stands for was never settled, so all forms in use are tried.
bool CStandardSecurityHandler::Authenticate(const CTextString& password) {
  m_isAuthenticated = false;
  bool marked = password.HasByteOrderMark();
  std::string encoded(password.ToPdfDocEncoding().GetView()), given(password.GetView()), local = ToMultiByte(password);
  if (m_revision < 5) {
    m_isAuthenticated =
        TryPassword(encoded) || (marked && TryPassword(given)) || (!local.empty() && TryPassword(local));
  } else {
    m_isAuthenticated =
        TryPassword256(ToUtf8Password(password)) ||
        (m_revision == 5 && (TryPassword256(encoded) || (marked && TryPassword256(given)) || TryPassword256(local)));
  }
  if (m_isAuthenticated) m_password = password;
  return m_isAuthenticated;
}

// Revisions 2 to 4.

// Some writers of "V" 4 derive only as many bytes of the key as "Length" says, and fill up with zeros.
bool CStandardSecurityHandler::TryPassword(const std::string& password) {
  auto opens = [&](int length) { return TryUserPassword(password, length) || TryOwnerPassword(password, length); };
  return opens(m_keyLength) || (m_version == 4 && m_statedKeyLength < m_keyLength && opens(m_statedKeyLength));
}

void CStandardSecurityHandler::Stretch(unsigned char digest[Key128], int keyLength) const {
  for (int i = 0; m_revision >= 3 && i < HashRounds; ++i) BSE::CHashMD5().Compute(digest, keyLength, digest);
}

void CStandardSecurityHandler::ComputeFileKey(std::string_view password, int keyLength) {
  BSE::CHashMD5 md5;
  md5.Update(Pad(password).data(), PaddedLength);
  md5.Update(m_o.GetData(), PaddedLength);
  unsigned char permissions[4];
  for (int i = 0; i < 4; ++i) permissions[i] = static_cast<unsigned char>(m_p >> (8 * i));
  md5.Update(permissions, 4);
  md5.Update(m_id.GetData(), m_id.GetLength());
  if (m_revision >= 4 && !m_encryptsMetadata) md5.Update("\xFF\xFF\xFF\xFF", 4);
  unsigned char digest[Key128];
  md5.Final(digest);
  Stretch(digest, keyLength);
  memset(m_key, 0, sizeof m_key);
  memcpy(m_key, digest, keyLength);
}

CString CStandardSecurityHandler::ComputeU(int keyLength) const {
  CString u(std::string_view(Padding, PaddedLength));
  unsigned char* check = u.GetData();
  if (m_revision == 2) {
    RC4(m_key, keyLength, 0, check, PaddedLength);
  } else {
    BSE::CHashMD5 md5;
    md5.Update(Padding, PaddedLength);
    md5.Update(m_id.GetData(), m_id.GetLength());
    md5.Final(check);
    for (int i = 0; i < CipherRounds; ++i) RC4(m_key, keyLength, i, check, Key128);
    memcpy(check + Key128, Padding, PaddedLength - Key128);
  }
  return u;
}

bool CStandardSecurityHandler::TryUserPassword(std::string_view password, int keyLength) {
  ComputeFileKey(password, keyLength);
  return memcmp(ComputeU(keyLength).GetData(), m_u.GetData(), Key128) == 0;
}

void CStandardSecurityHandler::ComputeOwnerKey(std::string_view password, int keyLength,
                                               unsigned char key[Key128]) const {
  BSE::CHashMD5().Compute(Pad(password).data(), PaddedLength, key);
  Stretch(key, keyLength);
}

CString CStandardSecurityHandler::ComputeO(std::string_view owner, std::string_view user) const {
  unsigned char key[Key128];
  ComputeOwnerKey(owner, m_keyLength, key);
  CString o{std::string_view(Pad(user))};
  for (int i = 0; i < (m_revision == 2 ? 1 : CipherRounds); ++i) RC4(key, m_keyLength, i, o.GetData(), PaddedLength);
  return o;
}

// The owner's password opens the user's.
bool CStandardSecurityHandler::TryOwnerPassword(std::string_view password, int keyLength) {
  unsigned char key[Key128], user[PaddedLength];
  ComputeOwnerKey(password, keyLength, key);
  memcpy(user, m_o.GetData(), PaddedLength);
  for (int i = m_revision == 2 ? 1 : CipherRounds; i-- > 0;) RC4(key, keyLength, i, user, PaddedLength);
  return TryUserPassword({reinterpret_cast<char*>(user), PaddedLength}, keyLength);
}

// Revisions 5 and 6.

void CStandardSecurityHandler::Hash256(std::string_view password, std::string_view salt, std::string_view userKey,
                                       unsigned char hash[Key256]) const {
  BSE::CHashSHA256 sha;
  sha.Update(password.data(), password.size());
  sha.Update(salt.data(), salt.size());
  sha.Update(userKey.data(), userKey.size());
  sha.Final(hash);
  if (m_revision >= 6) Harden(hash, password, userKey);
}

bool CStandardSecurityHandler::TryPassword256(std::string password) {
  if (password.size() > LongestPassword) password.resize(LongestPassword);
  auto opens = [&](const SPasswordEntry& entry, std::string_view userKey, const CString& encryptedKey) {
    unsigned char hash[Key256];
    Hash256(password, entry.hashSalt, userKey, hash);
    if (memcmp(hash, entry.whole.data(), sizeof hash) != 0) return false;
    Hash256(password, entry.keySalt, userKey, hash);
    return TakeFileKey(hash, encryptedKey);
  };
  const SPasswordEntry user(m_u), owner(m_o);
  return opens(owner, user.whole, m_oe) || opens(user, {}, m_ue);
}

CString CStandardSecurityHandler::EncryptBlocks(const unsigned char key[Key256], const unsigned char* data,
                                                int length) {
  CString encrypted(data, length);
  const auto aes = CCryptAlgorithm::Create("AESV3");
  aes->SetEncryptKey(key, Key256);
  if (aes->EncryptUpdate(data, encrypted.GetData(), length) != size_t(length)) BSE::Throw(Code::UnknownAlgorithm);
  return encrypted;
}

void CStandardSecurityHandler::ComputePasswordEntry(const CTextString& password, std::string_view userKey,
                                                    CString& entry, CString& encryptedKey) const {
  const std::string bytes = ToUtf8Password(password).substr(0, LongestPassword);
  entry.SetLength(SPasswordEntry::Length);
  BSE::GetRandomBytes(entry.GetData(), SPasswordEntry::Length);
  const SPasswordEntry salts(entry);
  Hash256(bytes, salts.hashSalt, userKey, entry.GetData());
  unsigned char key[Key256];
  Hash256(bytes, salts.keySalt, userKey, key);
  encryptedKey = EncryptBlocks(key, m_key, Key256);
}

// The file key is right when it decrypts "Perms".
bool CStandardSecurityHandler::TakeFileKey(const unsigned char key[Key256], const CString& encrypted) {
  auto aes = CCryptAlgorithm::Create("AESV3");
  aes->SetDecryptKey(key, Key256);
  aes->DecryptUpdate(encrypted.GetData(), m_key, Key256);
  aes->SetDecryptKey(m_key, Key256);
  unsigned char permissions[AESBlockSize] = {};
  aes->DecryptUpdate(m_perms.GetData(), permissions, AESBlockSize);
  constexpr int MarkOffset = 9;
  return memcmp(permissions + MarkOffset, "adb", 3) == 0;
}

}  // namespace PDF
