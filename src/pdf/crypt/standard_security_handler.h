// Encryption by password, as PDF itself defines it: revisions 2 to 4 (RC4, AES-128), 5 and 6 (AES-256).
#pragma once

#include <string>

#include "pdf/crypt/password_keys.h"
#include "pdf/crypt/security_handler.h"

namespace PDF {

class CStandardSecurityHandler final : public CSecurityHandler {
public:
  static constexpr int AllPermissions = 0xF3C;

  explicit CStandardSecurityHandler(CFile* file);  // reads the file's Encrypt dictionary
  // For a new file, which has its identifier; authenticated if it is valid. The methods are those of
  // CCryptAlgorithm::Create, and must agree; only RC4 takes its length from keyBits. Without an owner's password the
  // user's serves.
  CStandardSecurityHandler(CFile* file, const CTextString& userPassword, const CTextString& ownerPassword,
                           int permissions, int keyBits, const char* stringMethod, const char* streamMethod);

  CObjectPtr CreateEncryptDictionary(CFile* file) const override;
  bool Authenticate(const CTextString& password) override;
  bool IsValid() const override;

  int GetPermissions() const { return m_permissions; }
  std::pair<int, int> GetRequiredVersion() const;

  // From letters: p print, m modify, c copy, o annotate, f fill in forms, s support accessibility, a assemble, d print
  // in high quality. "0" withdraws those before it; any other letter, and no text, gives all: -1.
  static int ParsePermissions(const char* letters);

private:
  bool HasSoundRevision() const;

  CPasswordKeys m_keys;
  int m_permissions = -1;
};

}  // namespace PDF
