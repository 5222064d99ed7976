// The standard handler of a file that is being made: it computes what a reader will check.
#include <cstring>

#include "bse/system/trace.h"
#include "pdf/crypt/standard_security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

static bool IsMethod(const char* name, const char* method) { return name && strcmp(name, method) == 0; }

CStandardSecurityHandler::CStandardSecurityHandler(CFile* file, const CTextString& userPassword,
                                                   const CTextString& ownerPassword, int permissions, int keyBits,
                                                   const char* stringMethod, const char* streamMethod)
    : m_permissions(permissions) {
  m_password = userPassword;
  m_stringAlgorithm = CCryptAlgorithm::Create(stringMethod);
  m_streamAlgorithm = CCryptAlgorithm::Create(streamMethod);
  auto uses = [&](const char* method) { return IsMethod(stringMethod, method) || IsMethod(streamMethod, method); };
  m_version = uses("AESV3") ? 5 : uses("AESV2") ? 4 : keyBits > 8 * Key40 ? 2 : 1;
  m_keys.revision = m_version == 5 ? 6 : m_version == 4 ? 4 : m_version + 1;
  m_keyLength = m_version == 5 ? Key256 : m_version == 4 ? Key128 : keyBits / 8;
  constexpr unsigned AlwaysClear = 3, AlwaysSet = 0xFFFFF0C0;
  m_keys.p = static_cast<int>((permissions & ~AlwaysClear) | AlwaysSet);
  if (!CSecurityHandler::IsValid()) return;

  if (m_keys.revision < 5 && (userPassword.HasByteOrderMark() || ownerPassword.HasByteOrderMark()))
    BSE::Trace("D", "Encryption", "Encrypt using Unicode password and handler revision %d.", m_keys.revision);
  m_keys.id = file->GetStoredID().GetView();
  m_keys.keyLength = m_keyLength;
  m_keys.Create(userPassword, ownerPassword);
  memcpy(m_key, m_keys.key, Key256);
  m_isAuthenticated = true;
}

CObjectPtr CStandardSecurityHandler::CreateEncryptDictionary(CFile* file) const {
  const CObjectPtr encrypt = AddEntries(file->CreateObject(), {{"Filter", MakeName("Standard")},
                                                               {"V", MakeInteger(m_version)},
                                                               {"Length", MakeInteger(8 * m_keyLength)},
                                                               {"R", MakeInteger(m_keys.revision)},
                                                               {"O", MakeString(std::string_view(m_keys.o))},
                                                               {"U", MakeString(std::string_view(m_keys.u))},
                                                               {"P", MakeInteger(m_keys.p)}});
  if (m_keys.revision < 4) return encrypt;
  if (m_keys.revision >= 5)
    AddEntries(encrypt, {{"OE", MakeString(std::string_view(m_keys.oe))},
                         {"UE", MakeString(std::string_view(m_keys.ue))},
                         {"Perms", MakeString(std::string_view(m_keys.perms))}});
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
