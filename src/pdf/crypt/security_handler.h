// Holds the key of an encrypted file, and decrypts or encrypts its strings and streams with it.
#pragma once

#include <cstdint>
#include <memory>

#include "pdf/crypt/crypt_algorithm.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

class CFile;

class CSecurityHandler {
public:
  virtual ~CSecurityHandler() = default;
  // The handler for a file's Encrypt dictionary; null, with a report, for one that is not supported.
  static std::unique_ptr<CSecurityHandler> Create(CFile* file);

  // A new object of the file that tells readers how to get at the key.
  virtual CObjectPtr CreateEncryptDictionary(CFile* file) const = 0;
  // Tries a password as the user's and as the owner's. Strings and streams are decrypted once it has been accepted.
  virtual bool Authenticate(const CTextString& password) = 0;
  virtual bool IsValid() const;
  bool IsAuthenticated() const { return m_isAuthenticated; }
  const CTextString& GetPassword() const { return m_password; }  // the one that was accepted; the user's of a new file

  // Strings and streams have a key for each object.
  void SetObject(int number, int generation);
  void SetObject(const CObject* object) { SetObject(object->GetObjNumber(), object->GetGenNumber()); }
  // A signature's "Contents" is the one string that is never encrypted: it is made when the file is complete.
  static bool IsSignature(const CObjectPtr& dictionary) { return dictionary->GetIndex("ByteRange") >= 0; }
  CString EncryptString(const CString& input);
  CString DecryptString(const CString& input);
  int64_t GetEncryptedStreamLength(int64_t length) const;
  int64_t GetEncryptedStringLength(int64_t length) const;
  // Not so cross references, metadata that the file leaves plain, and streams with the crypt filter "Identity".
  bool EncryptsStream(const CObjectPtr& dictionary) const;
  // The stream to read decrypted data from, or to write plain data into.
  CStreamPtr CreateDecryptFilter(BSE::IStream* source, int number, int generation);
  CStreamPtr CreateEncryptFilter(BSE::IStream* target, const CObject* streamObject);

  // The key of the current object for a cipher; returns its length.
  int GetObjectKey(bool aes, unsigned char key[Key256]) const;
  int GetKeyLength() const { return m_keyLength; }  // in bytes
  // "V2", "AESV2" or "AESV3"; empty where nothing is encrypted.
  const char* GetStringMethod() const { return m_stringAlgorithm ? m_stringAlgorithm->GetName() : ""; }
  const char* GetStreamMethod() const { return m_streamAlgorithm ? m_streamAlgorithm->GetName() : ""; }

protected:
  unsigned char m_key[Key256] = {};
  int m_keyLength = Key40;
  int m_version = 1;  // "V": which ciphers and lengths of keys there are
  std::unique_ptr<CCryptAlgorithm> m_stringAlgorithm, m_streamAlgorithm;
  bool m_hasPlainStrings = false;  // only streams are encrypted
  bool m_encryptsMetadata = true;
  bool m_isAuthenticated = false;
  CTextString m_password;

private:
  bool HasSoundKeyLength() const;

  int m_objNumber = 0, m_genNumber = 0;
};

}  // namespace PDF
