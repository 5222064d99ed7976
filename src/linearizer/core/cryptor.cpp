/*
 * Encrypts and decrypts the data of one object with a key made from the file's key and the
 * object's number and generation. The key is made on demand: every operation first checks for one
 * and asks the PrepareKey hook if there is none. Trees of values are walked string by string, and
 * the strings are replaced in place.
 */
#include "linearizer/core/cryptor.h"

#include <cstring>

#include "linearizer/core/file.h"

// A key length of zero marks the key as missing, so the next operation asks PrepareKey again.
void PDCryptor::SetFile(PDFile* file) {
  m_file = file;
  m_keyLength = 0;
}

bool PDCryptor::ComputeObjectKey(int64_t number, int generation) {
  const unsigned char* fileKey = m_file ? m_file->GetEncryption() : nullptr;
  if (!fileKey) return false;
  const PDSecurity& security = m_file->GetSecurity();
  m_keyLength = PDF::ComputeObjectKey(fileKey, security.keys.keyLength, static_cast<int>(number), generation,
                                      security.usesAES, m_key);
  return true;
}

bool PDCryptor::HasKey() {
  if (!m_keyLength) PrepareKey();
  return m_keyLength > 0;
}

int64_t PDCryptor::Encrypt(char* bytes, int64_t length) {
  if (!HasKey()) return length;
  auto* data = reinterpret_cast<unsigned char*>(bytes);
  PDF::CCryptAlgorithm& cipher = m_file->GetCipher();
  // The cipher belongs to the file and is shared, so the key is set anew for each run.
  cipher.SetEncryptKey(m_key, m_keyLength);
  if (!m_file->GetSecurity().usesAES) return cipher.EncryptUpdate(data, data, length);
  unsigned char* blocks = data + PDF::AESBlockSize;
  // The output starts with the initialization vector, so the data first moves up by one block. The
  // areas overlap, hence memmove.
  memmove(blocks, data, length);
  cipher.GenerateIV(data);
  // Full blocks go through the update and the rest through the final step, which pads. 20 bytes
  // make 16 of vector, 16 of full block and 16 of padded rest, 48 in all.
  const int64_t whole = length - length % PDF::AESBlockSize;
  const size_t done = cipher.EncryptUpdate(blocks, blocks, whole);
  return PDF::AESBlockSize + done + cipher.EncryptFinal(blocks + whole, blocks + whole, length - whole);
}

int64_t PDCryptor::Decrypt(char* bytes, int64_t length) {
  if (!HasKey()) return length;
  auto* data = reinterpret_cast<unsigned char*>(bytes);
  PDF::CCryptAlgorithm& cipher = m_file->GetCipher();
  cipher.SetDecryptKey(m_key, m_keyLength);
  if (!m_file->GetSecurity().usesAES) return cipher.DecryptUpdate(data, data, length);
  // 48 bytes give (3 - 2) * 16 = 16. Below 32 bytes there is no room for a vector and a last
  // block, the result is negative, and nothing is decrypted.
  const int64_t leading =
      (length / PDF::AESBlockSize - 2) * PDF::AESBlockSize;  // between the vector and the last block
  if (leading < 0) return 0;
  unsigned char* blocks = data + PDF::AESBlockSize;
  cipher.SetIV(data);
  size_t done = cipher.DecryptUpdate(blocks, blocks, leading);
  done += cipher.DecryptFinal(blocks + leading, blocks + leading);
  memmove(data, blocks, done);
  return done;
}

bool PDCryptor::EncryptString(PDString& bytes) {
  if (!HasKey()) return true;
  // The old length is taken first, because GetBuffer changes it to the expected one.
  const int64_t length = bytes.GetLength(), expected = m_file->GetCipher().GetEncryptedLength(length);
  char* buffer = bytes.GetBuffer(expected);
  return buffer && Encrypt(buffer, length) == expected;
}

bool PDCryptor::DecryptString(PDString& bytes) {
  bytes.resize(Decrypt(bytes.data(), bytes.GetLength()));
  return true;
}

bool PDCryptor::CryptAttrValue(PDValue* value) {
  PDAttrCrypt(*this).Scan(value);
  return true;
}

bool PDCryptor::EncryptAttrValue(PDValue* value) {
  if (!value) return true;
  bool isDone = true;
  value->ForEachNode([&](PDValue& node) {
    if (!node.IsString()) return;
    // Encryption works on the decoded bytes, and the result is then escaped afresh. A failure is
    // remembered, but the walk goes on.
    PDString bytes = node.GetBytes();
    isDone &= EncryptString(bytes);
    node.SetNameOrString(PDValue::EncodeString(bytes));
  });
  return isDone;
}

bool PDCryptor::WriteRC4String(const char* bytes, int64_t length) {
  PDString text = length < 0 ? PDString(bytes) : PDString(bytes, length);
  if (HasKey()) {
    auto* data = reinterpret_cast<unsigned char*>(text.data());
    // RC4 keeps the length, so the text needs no extra room. A separate cipher is used because the
    // file's own may be AES.
    const auto cipher = PDF::CCryptAlgorithm::Create("V2");
    cipher->SetEncryptKey(m_key, m_keyLength);
    cipher->EncryptUpdate(data, data, text.size());
  }
  return m_file && m_file->WriteString(PDValue::EncodeString(text));
}

bool PDIsSignatureContents(const PDAttrDict& table, int slot, const PDValue& value) {
  // "/ByteRange" tells a signature from an annotation, whose "Contents" is ordinary text.
  return slot == PDSlot::Contents && value.IsString() && table.Lookup("/ByteRange");
}

// The answers of Visit are ignored, so unlike the base class this removes no entry, and iterating
// over the table directly is possible.
bool PDAttrCrypt::VisitDict(PDAttrDict& table, PDValue&) {
  for (const auto& [slot, value] : table)
    if (!PDIsSignatureContents(table, slot, *value)) Visit(slot, *value);
  return true;
}

bool PDAttrCrypt::Visit(int slot, PDValue& value) {
  if (!value.IsString()) return PDAttrScan::Visit(slot, value);
  PDString bytes = value.GetBytes();
  m_cryptor.DecryptString(bytes);
  // The form is read before the value is replaced, since only the old text shows it.
  const bool isHexadecimal = value.GetText().starts_with('<');
  value.SetNameOrString(
      PDValue::EncodeString(bytes, isHexadecimal ? PDStringForm::Hexadecimal : PDStringForm::Literal));
  return true;
}
