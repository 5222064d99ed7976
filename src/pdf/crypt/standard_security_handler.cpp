#include "pdf/crypt/standard_security_handler.h"

#include <algorithm>
#include <cstring>

#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// The method that a crypt filter of the Encrypt dictionary names.
std::unique_ptr<CCryptAlgorithm> GetAlgorithm(const CObjectPtr& encrypt, const char* entry) {
  CObjectPtr filters = encrypt["CF"];
  const char* name = encrypt[entry]->GetName();
  if (!filters->IsDictionary() || !name) return CCryptAlgorithm::Create("V2");
  CObjectPtr method = filters[name]["CFM"];
  return method->IsName() ? CCryptAlgorithm::Create(method->GetName()) : nullptr;
}

}  // namespace

CStandardSecurityHandler::CStandardSecurityHandler(CFile* file) {
  const CObjectPtr& encrypt = file->GetEncrypt();
  m_keys.id = file->GetStoredID().GetView();
  if (!encrypt->IsDictionary()) return;
  m_version = GetInteger(encrypt["V"]);
  const int length = m_version >= 2 ? GetInteger(encrypt["Length"], Key40) : Key40;
  m_keyLength = length <= Key128 ? length : length / 8;  // it should count bits, but some writers count bytes
  // The newer methods have keys of one size, whatever "Length" says.
  if (m_version == 4) m_keys.statedKeyLength = std::exchange(m_keyLength, Key128);
  if (m_version == 5) m_keyLength = Key256;
  m_stringAlgorithm = m_version >= 4 ? GetAlgorithm(encrypt, "StrF") : CCryptAlgorithm::Create("V2");
  m_streamAlgorithm = m_version >= 4 ? GetAlgorithm(encrypt, "StmF") : CCryptAlgorithm::Create("V2");
  m_hasPlainStrings = !m_stringAlgorithm && EqualsName(encrypt["StrF"], "Identity");

  auto getBytes = [&](const char* key) { return std::string(encrypt[key]->GetStringValue().GetView()); };
  m_keys.keyLength = m_keyLength;
  m_keys.revision = GetInteger(encrypt["R"]);
  m_keys.o = getBytes("O");
  m_keys.u = getBytes("U");
  m_keys.p = static_cast<int>(encrypt["P"]->GetIntegerValue());  // 32 bits, written with or without a sign
  m_permissions = m_keys.p & AllPermissions;
  m_encryptsMetadata = m_keys.encryptsMetadata = m_keys.revision < 4 || GetBoolean(encrypt["EncryptMetadata"], true);
  if (m_keys.revision >= 5) {
    m_keys.oe = getBytes("OE");
    m_keys.ue = getBytes("UE");
    m_keys.perms = getBytes("Perms");
  }
}

bool CStandardSecurityHandler::HasSoundRevision() const {
  switch (m_version) {
    case 1:
    case 2:
      return m_keys.revision == 2 || m_keys.revision == 3;
    case 4:
      return m_keys.revision == 4;
    default:
      return m_keys.revision == 5 || m_keys.revision == 6;
  }
}

bool CStandardSecurityHandler::IsValid() const {
  return CSecurityHandler::IsValid() && HasSoundRevision() && m_keys.HasSoundStrings();
}

bool CStandardSecurityHandler::Authenticate(const CTextString& password) {
  m_isAuthenticated = std::ranges::any_of(GetPasswordForms(password, m_keys.revision), [&](const std::string& form) {
    return m_keys.TryUserPassword(form) || m_keys.TryOwnerPassword(form);
  });
  if (!m_isAuthenticated) return false;
  m_password = password;
  memcpy(m_key, m_keys.key, Key256);
  return true;
}

}  // namespace PDF
