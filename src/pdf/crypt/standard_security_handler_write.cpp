// The standard handler of a file that is being made: it computes what a reader will check.
#include <cstring>

#include "bse/system/random.h"
#include "bse/system/trace.h"
#include "pdf/crypt/standard_security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

static bool IsMethod(const char* name, const char* method) { return name && strcmp(name, method) == 0; }

CStandardSecurityHandler::CStandardSecurityHandler(CFile* file, const CTextString& userPassword,
                                                   const CTextString& ownerPassword, int permissions, int keyBits,
                                                   const char* stringMethod, const char* streamMethod)
    : m_id(file->GetStoredID()), m_permissions(permissions) {
  m_password = userPassword;
  m_stringAlgorithm = CCryptAlgorithm::Create(stringMethod);
  m_streamAlgorithm = CCryptAlgorithm::Create(streamMethod);
  auto uses = [&](const char* method) { return IsMethod(stringMethod, method) || IsMethod(streamMethod, method); };
  m_version = uses("AESV3") ? 5 : uses("AESV2") ? 4 : keyBits > 8 * Key40 ? 2 : 1;
  m_revision = m_version == 5 ? 6 : m_version == 4 ? 4 : m_version + 1;
  m_keyLength = m_statedKeyLength = m_version == 5 ? Key256 : m_version == 4 ? Key128 : keyBits / 8;
  constexpr unsigned AlwaysClear = 3, AlwaysSet = 0xFFFFF0C0;
  m_p = static_cast<int>((permissions & ~AlwaysClear) | AlwaysSet);
  if (!CSecurityHandler::IsValid()) return;

  const CTextString& owner = ownerPassword.IsEmpty() ? userPassword : ownerPassword;
  if (m_revision >= 5) {
    ComputeEntries256(owner);
  } else {
    if (userPassword.HasByteOrderMark() || ownerPassword.HasByteOrderMark())
      BSE::Trace("D", "Encryption", "Encrypt using Unicode password and handler revision %d.", m_revision);
    ComputeEntries(owner);
  }
  m_isAuthenticated = true;
}

// Other readers expect PDFDocEncoding. A password that has no such form keeps its bytes: with a "?" for each of its
// letters, any other of that length would open the file.
CString CStandardSecurityHandler::GetPasswordBytes(const CTextString& password) {
  const CString encoded = password.ToPdfDocEncoding();
  return password == encoded ? encoded : CString(password);
}

void CStandardSecurityHandler::ComputeEntries(const CTextString& ownerPassword) {
  const CString user = GetPasswordBytes(m_password);
  m_o = ComputeO(GetPasswordBytes(ownerPassword).GetView(), user.GetView());
  ComputeFileKey(user.GetView(), m_keyLength);
  m_u = ComputeU(m_keyLength);
}

void CStandardSecurityHandler::ComputeEntries256(const CTextString& ownerPassword) {
  BSE::GetRandomBytes(m_key, Key256);
  ComputePasswordEntry(m_password, {}, m_u, m_ue);
  ComputePasswordEntry(ownerPassword, m_u.GetView(), m_o, m_oe);

  unsigned char block[AESBlockSize];
  BSE::GetRandomBytes(block, sizeof block);
  for (int i = 0; i < 4; ++i) block[i] = static_cast<unsigned char>(m_p >> (8 * i));
  memset(block + 4, 0xFF, 4);
  memcpy(block + 8, m_encryptsMetadata ? "Tadb" : "Fadb", 4);
  m_perms = EncryptBlocks(m_key, block, sizeof block);
}

CObjectPtr CStandardSecurityHandler::CreateEncryptDictionary(CFile* file) const {
  const CObjectPtr encrypt = AddEntries(file->CreateObject(), {{"Filter", MakeName("Standard")},
                                                               {"V", MakeInteger(m_version)},
                                                               {"Length", MakeInteger(8 * m_keyLength)},
                                                               {"R", MakeInteger(m_revision)},
                                                               {"O", MakeString(m_o)},
                                                               {"U", MakeString(m_u)},
                                                               {"P", MakeInteger(m_p)}});
  if (m_revision < 4) return encrypt;
  if (m_revision >= 5)
    AddEntries(encrypt, {{"OE", MakeString(m_oe)}, {"UE", MakeString(m_ue)}, {"Perms", MakeString(m_perms)}});
  if (!m_encryptsMetadata) encrypt->AddEntry("EncryptMetadata", MakeBoolean(false));

  auto makeFilter = [this](const char* method) {
    return MakeDictionary({{"Type", MakeName("CryptFilter")},
                           {"CFM", MakeName(*method ? method : "None")},
                           {"AuthEvent", MakeName("DocOpen")},
                           {"Length", MakeInteger(m_keyLength)}});
  };
  const bool isShared = *GetStringMethod() && IsMethod(GetStringMethod(), GetStreamMethod());
  const char *streamFilter = isShared ? "StdCF" : "StmCF", *stringFilter = isShared ? "StdCF" : "StrCF";
  const CObjectPtr filters =
      MakeDictionary({{streamFilter, makeFilter(GetStreamMethod())}, {stringFilter, makeFilter(GetStringMethod())}});
  return AddEntries(encrypt, {{"CF", filters}, {"StrF", MakeName(stringFilter)}, {"StmF", MakeName(streamFilter)}});
}

std::pair<int, int> CStandardSecurityHandler::GetRequiredVersion() const {
  if (m_version < 3) return {1, 2};
  if (m_version == 4) return {1, 6};
  if (m_version == 5) return {1, 7};
  BSE::Trace("E", "Encryption", "Unknown V value %d of security handler.", m_version);
  return {0, 0};
}

int CStandardSecurityHandler::ParsePermissions(const char* letters) {
  constexpr std::string_view Letters = "pmcofsad";
  constexpr int Bits[] = {4, 8, 16, 32, 256, 512, 1024, 2048};
  if (!letters || !*letters) return -1;
  int permissions = 0;
  for (; *letters; ++letters) {
    const size_t known = Letters.find(*letters);
    permissions = *letters == '0' ? 0 : known == Letters.npos ? -1 : permissions | Bits[known];
  }
  return permissions;
}

}  // namespace PDF
