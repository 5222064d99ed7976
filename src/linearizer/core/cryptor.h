// Holds the key of one object of an encrypted file, and encrypts and decrypts with it. Where the file has no key, data
// passes unchanged.
#pragma once

#include "linearizer/core/attr_scan.h"
#include "pdf/crypt/crypt_algorithm.h"

class PDCryptor {
public:
  explicit PDCryptor(PDFile* file) : m_file(file) {}
  virtual ~PDCryptor() = default;

  PDFile* GetFile() const { return m_file; }
  bool ComputeObjectKey(int64_t number, int generation);  // false when the file has no key

  // In place; they answer the new length. AES needs 32 bytes of room behind the data that it encrypts, and makes less
  // or nothing of data that is damaged.
  int64_t Encrypt(char* bytes, int64_t length);
  int64_t Decrypt(char* bytes, int64_t length);
  bool EncryptString(PDString& bytes);
  bool DecryptString(PDString& bytes);

  // All strings of a tree.
  bool CryptAttrValue(PDValue* value);  // decrypts
  bool EncryptAttrValue(PDValue* value);

  // Writes the bytes to the file as one literal string, encrypted with RC4 whatever the file's method is. A negative
  // length stands for a terminated text.
  bool WriteRC4String(const char* bytes, int64_t length = -1);

protected:
  virtual void PrepareKey() {}  // asked when there is none yet
  void SetFile(PDFile* file);   // and forgets the key

private:
  bool HasKey();

  PDFile* m_file;
  unsigned char m_key[PDF::Key256] = {};
  int m_keyLength = 0;
};

// A signature's "Contents" is the one string that is never encrypted.
bool PDIsSignatureContents(const PDAttrDict& table, int slot, const PDValue& value);

// Decrypts the strings that it meets; each keeps its form.
class PDAttrCrypt final : public PDAttrScan {
public:
  explicit PDAttrCrypt(PDCryptor& cryptor) : m_cryptor(cryptor) {}
  bool Visit(int slot, PDValue& value) override;
  bool VisitDict(PDAttrDict& table, PDValue& value) override;

private:
  PDCryptor& m_cryptor;
};
