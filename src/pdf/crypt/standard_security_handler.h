// Encryption by password, as PDF itself defines it: revisions 2 to 4 (RC4, AES-128), 5 and 6 (AES-256).
#pragma once

#include <string>

#include "pdf/crypt/security_handler.h"

namespace PDF {

class CStandardSecurityHandler final : public CSecurityHandler {
public:
  explicit CStandardSecurityHandler(CFile* file);  // reads the file's Encrypt dictionary

  bool Authenticate(const CTextString& password) override;
  bool IsValid() const override;

  int GetPermissions() const { return m_permissions; }

private:
  bool HasSoundRevision() const;
  bool HasSoundStrings() const;

  // Revisions 2 to 4.
  bool TryPassword(const std::string& password);
  bool TryUserPassword(std::string_view password, int keyLength);
  bool TryOwnerPassword(std::string_view password, int keyLength);
  void ComputeFileKey(std::string_view password, int keyLength);
  void Stretch(unsigned char digest[Key128], int keyLength) const;
  // Revisions 5 and 6.
  bool TryPassword256(std::string password);
  void Hash256(std::string_view password, std::string_view salt, std::string_view userKey,
               unsigned char hash[Key256]) const;
  bool TakeFileKey(const unsigned char key[Key256], const CString& encrypted);

  // The file's identifier, and the entries of the Encrypt dictionary under their own names.
  CString m_id, m_u, m_o, m_ue, m_oe, m_perms;
  int m_p = 0, m_revision = 0, m_permissions = -1;
  int m_statedKeyLength = 0;  // what "Length" says where the method has a length of its own
  bool m_encryptsMetadata = true;
};

}  // namespace PDF
