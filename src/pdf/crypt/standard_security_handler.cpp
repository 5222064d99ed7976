#include "pdf/crypt/standard_security_handler.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <vector>

#include "bse/convert.h"
#include "bse/hash.h"
#include "pdf/file/file.h"

namespace PDF {

namespace {

constexpr int PermissionBits = 0xF3C;
constexpr int PaddedLength = 32;
constexpr int HashRounds = 50, CipherRounds = 20;  // from revision 3 on
constexpr size_t LongestPassword = 127;            // bytes, from revision 5 on

// Fills up passwords that are shorter.
constexpr char Padding[] =
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE"
    "\x64\x53\x69\x7A";

std::string Pad(std::string_view password) {
  std::string padded(password.substr(0, PaddedLength));
  return padded.append(Padding, PaddedLength - padded.size());
}

void RC4(const unsigned char* key, int keyLength, int mask, unsigned char* data, int length) {
  unsigned char masked[16];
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
void Harden(unsigned char hash[32], std::string_view password, std::string_view userKey) {
  constexpr int Copies = 64, LeastRounds = 64;
  unsigned char key[64];
  int length = 32;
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
  memcpy(hash, key, 32);
}

std::string ToMultiByte(const CTextString& password) {
  const char* text = password.GetUtf8();
  return text ? text : "";
}

}  // namespace

CStandardSecurityHandler::CStandardSecurityHandler(CFile* file) {
  const CObjectPtr& encrypt = file->GetEncrypt();
  m_id = file->GetStoredID();
  if (!encrypt->IsDictionary()) return;
  m_nV = static_cast<int>(encrypt["V"]->GetIntegerValue());
  CObjectPtr length = encrypt["Length"];
  m_nKeyLength = length && m_nV >= 2 ? static_cast<int>(length->GetIntegerValue() / 8) : 5;
  // The newer methods have keys of one size, whatever "Length" says.
  if (m_nV == 4) m_nStatedKeyLength = std::clamp(std::exchange(m_nKeyLength, 16), 5, 16);
  if (m_nV == 5) m_nKeyLength = 32;
  m_stringAlgorithm = m_nV >= 4 ? GetAlgorithm(encrypt, "StrF") : CCryptAlgorithm::Create("V2");
  m_streamAlgorithm = m_nV >= 4 ? GetAlgorithm(encrypt, "StmF") : CCryptAlgorithm::Create("V2");
  m_bPlainStrings = !m_stringAlgorithm && EqualsName(encrypt["StrF"], "Identity");

  m_nR = static_cast<int>(encrypt["R"]->GetIntegerValue());
  m_o = encrypt["O"]->GetStringValue();
  m_u = encrypt["U"]->GetStringValue();
  m_nP = static_cast<int>(encrypt["P"]->GetIntegerValue());
  m_nPermissions = m_nP & PermissionBits;
  if (CObjectPtr metadata = m_nR >= 4 ? encrypt["EncryptMetadata"] : CObjectPtr())
    m_bEncryptMetadata = metadata->GetBooleanValue();
  if (m_nR >= 5) {
    m_oe = encrypt["OE"]->GetStringValue();
    m_ue = encrypt["UE"]->GetStringValue();
    m_perms = encrypt["Perms"]->GetStringValue();
    m_perms.SetLength(AESBlockSize);
  }
}

bool CStandardSecurityHandler::IsValid() const {
  bool revision = m_nV <= 1   ? m_nR == 2 || m_nR == 3
                  : m_nV <= 3 ? m_nR == 3
                  : m_nV == 4 ? m_nR == 4
                              : m_nV != 5 || m_nR == 5 || m_nR == 6;
  bool strings =
      m_nR > 4 ? m_o.GetLength() >= 48 && m_u.GetLength() >= 48 && m_oe.GetLength() >= 32 && m_ue.GetLength() >= 32
               : m_o.GetLength() >= 32 && m_u.GetLength() >= 32;
  return revision && strings && CSecurityHandler::IsValid();
}

// Which bytes a password stands for was never settled, so all forms in use are tried.
bool CStandardSecurityHandler::Authenticate(const CTextString& password) {
  m_bAuthenticated = false;
  bool marked = password.HasByteOrderMark();
  std::string encoded(password.ToPdfDocEncoding().GetView()), given(password.GetView()), local = ToMultiByte(password);
  if (m_nR < 5) {
    m_bAuthenticated = TryPassword(encoded) || (marked && TryPassword(given)) || (!local.empty() && TryPassword(local));
  } else {
    const BSE::WChar* unicode = password.GetUnicode();
    m_bAuthenticated =
        TryPassword256(unicode ? BSE::WideToUtf8({unicode, BSE::StrLen(unicode)}).GetData() : "") ||
        (m_nR == 5 && (TryPassword256(encoded) || (marked && TryPassword256(given)) || TryPassword256(local)));
  }
  return m_bAuthenticated;
}

// Revisions 2 to 4.

// Some writers of "V" 4 derive only as many bytes of the key as "Length" says, and fill up with zeros.
bool CStandardSecurityHandler::TryPassword(const std::string& password) {
  auto opens = [&](int length) { return TryUserPassword(password, length) || TryOwnerPassword(password, length); };
  return opens(m_nKeyLength) || (m_nV == 4 && m_nStatedKeyLength < m_nKeyLength && opens(m_nStatedKeyLength));
}

void CStandardSecurityHandler::Stretch(unsigned char digest[16], int keyLength) const {
  for (int i = 0; m_nR >= 3 && i < HashRounds; ++i) BSE::CHashMD5().Compute(digest, keyLength, digest);
}

void CStandardSecurityHandler::ComputeFileKey(std::string_view password, int keyLength) {
  BSE::CHashMD5 md5;
  md5.Update(Pad(password).data(), PaddedLength);
  md5.Update(m_o.GetData(), PaddedLength);
  unsigned char permissions[4];
  for (int i = 0; i < 4; ++i) permissions[i] = static_cast<unsigned char>(m_nP >> (8 * i));
  md5.Update(permissions, 4);
  md5.Update(m_id.GetData(), m_id.GetLength());
  if (m_nR >= 4 && !m_bEncryptMetadata) md5.Update("\xFF\xFF\xFF\xFF", 4);
  unsigned char digest[16];
  md5.Final(digest);
  Stretch(digest, keyLength);
  memset(m_key, 0, sizeof m_key);
  memcpy(m_key, digest, keyLength);
}

bool CStandardSecurityHandler::TryUserPassword(std::string_view password, int keyLength) {
  ComputeFileKey(password, keyLength);
  unsigned char check[16];
  if (m_nR == 2) {
    memcpy(check, Padding, sizeof check);
  } else {
    BSE::CHashMD5 md5;
    md5.Update(Padding, PaddedLength);
    md5.Update(m_id.GetData(), m_id.GetLength());
    md5.Final(check);
  }
  for (int i = 0; i < (m_nR == 2 ? 1 : CipherRounds); ++i) RC4(m_key, keyLength, i, check, sizeof check);
  return memcmp(check, m_u.GetData(), sizeof check) == 0;
}

// The owner's password opens the user's.
bool CStandardSecurityHandler::TryOwnerPassword(std::string_view password, int keyLength) {
  unsigned char key[16], user[PaddedLength];
  BSE::CHashMD5().Compute(Pad(password).data(), PaddedLength, key);
  Stretch(key, keyLength);
  memcpy(user, m_o.GetData(), PaddedLength);
  for (int i = m_nR == 2 ? 1 : CipherRounds; i-- > 0;) RC4(key, keyLength, i, user, PaddedLength);
  return TryUserPassword({reinterpret_cast<char*>(user), PaddedLength}, keyLength);
}

// Revisions 5 and 6. U and O hold a hash of 32 bytes, a salt for it and a salt for the key, 8 bytes each.

void CStandardSecurityHandler::Hash256(std::string_view password, std::string_view salt, std::string_view userKey,
                                       unsigned char hash[32]) const {
  BSE::CHashSHA256 sha;
  sha.Update(password.data(), password.size());
  sha.Update(salt.data(), salt.size());
  sha.Update(userKey.data(), userKey.size());
  sha.Final(hash);
  if (m_nR >= 6) Harden(hash, password, userKey);
}

bool CStandardSecurityHandler::TryPassword256(std::string password) {
  if (password.size() > LongestPassword) password.resize(LongestPassword);
  std::string_view u = m_u.GetView().substr(0, 48), o = m_o.GetView().substr(0, 48);
  unsigned char hash[32];
  Hash256(password, o.substr(32, 8), u, hash);
  if (memcmp(hash, o.data(), 32) == 0) {
    Hash256(password, o.substr(40, 8), u, hash);
    if (TakeFileKey(hash, m_oe)) return true;
  }
  Hash256(password, u.substr(32, 8), {}, hash);
  if (memcmp(hash, u.data(), 32) != 0) return false;
  Hash256(password, u.substr(40, 8), {}, hash);
  return TakeFileKey(hash, m_ue);
}

// The file key is right when it decrypts "Perms".
bool CStandardSecurityHandler::TakeFileKey(const unsigned char key[32], const CString& encrypted) {
  auto aes = CCryptAlgorithm::Create("AESV3");
  aes->SetDecryptKey(key, 32);
  aes->DecryptUpdate(encrypted.GetData(), m_key, 32);
  aes->SetDecryptKey(m_key, 32);
  unsigned char permissions[16] = {};
  aes->DecryptUpdate(m_perms.GetData(), permissions, 16);
  return memcmp(permissions + 9, "adb", 3) == 0;
}

}  // namespace PDF
