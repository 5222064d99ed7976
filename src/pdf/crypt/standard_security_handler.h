// Encryption by password, as PDF itself defines it: revisions 2 to 4 (RC4, AES-128), 5 and 6 (AES-256).
#pragma once

#include <string>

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
  bool HasSoundStrings() const;

  // Revisions 2 to 4.
  bool TryPassword(const std::string& password);
  bool TryUserPassword(std::string_view password, int keyLength);
  bool TryOwnerPassword(std::string_view password, int keyLength);
  void ComputeFileKey(std::string_view password, int keyLength);
  void Stretch(unsigned char digest[Key128], int keyLength) const;
  CString ComputeU(int keyLength) const;  // from the file key
  CString ComputeO(std::string_view owner, std::string_view user) const;
  void ComputeOwnerKey(std::string_view password, int keyLength, unsigned char key[Key128]) const;
  static CString GetPasswordBytes(const CTextString& password);
  void ComputeEntries(const CTextString& ownerPassword);
  // Revisions 5 and 6.
  bool TryPassword256(std::string password);
  void Hash256(std::string_view password, std::string_view salt, std::string_view userKey,
               unsigned char hash[Key256]) const;
  bool TakeFileKey(const unsigned char key[Key256], const CString& encrypted);
  static CString EncryptBlocks(const unsigned char key[Key256], const unsigned char* data, int length);
  void ComputePasswordEntry(const CTextString& password, std::string_view userKey, CString& entry,
                            CString& encryptedKey) const;
  void ComputeEntries256(const CTextString& ownerPassword);

  // The file's identifier, and the entries of the Encrypt dictionary under their own names.
  CString m_id, m_u, m_o, m_ue, m_oe, m_perms;
  int m_p = 0, m_revision = 0, m_permissions = -1;
  int m_statedKeyLength = 0;  // what "Length" says where the method has a length of its own
};

}  // namespace PDF
