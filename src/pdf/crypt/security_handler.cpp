#include "pdf/crypt/security_handler.h"

#include <algorithm>
#include <cstring>

#include "bse/system/trace.h"
#include "pdf/crypt/crypt_filter.h"
#include "pdf/crypt/password_keys.h"
#include "pdf/crypt/standard_security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"

namespace PDF {

std::unique_ptr<CSecurityHandler> CSecurityHandler::Create(CFile* file) {
  const CObjectPtr& encrypt = file->GetEncrypt();
  if (!encrypt) return nullptr;
  unsigned problem = Code::ProprietaryHandler;
  if (EqualsName(encrypt["Filter"], "Standard")) {
    auto handler = std::make_unique<CStandardSecurityHandler>(file);
    if (handler->IsValid()) return handler;
  } else {
    for (const char* publicKey : {"adbe.pkcs7.s3", "adbe.pkcs7.s4", "adbe.pkcs7.s5"})
      if (EqualsName(encrypt["SubFilter"], publicKey)) problem = Code::UnknownAlgorithm;
  }
  file->Report(new CError(problem));
  return nullptr;
}

bool CSecurityHandler::HasSoundKeyLength() const {
  switch (m_version) {
    case 1:
      return m_keyLength == Key40;
    case 2:
      return m_keyLength >= Key40 && m_keyLength <= Key128;
    case 4:
      return m_keyLength == Key128;
    case 5:
      return m_keyLength == Key256;
    default:
      return false;
  }
}

bool CSecurityHandler::IsValid() const {
  if (!HasSoundKeyLength() || !m_streamAlgorithm) return false;
  return m_stringAlgorithm ? strcmp(m_stringAlgorithm->GetName(), m_streamAlgorithm->GetName()) == 0
                           : m_hasPlainStrings;
}

void CSecurityHandler::SetObject(int number, int generation) {
  m_objNumber = number;
  m_genNumber = generation;
}

int CSecurityHandler::GetObjectKey(bool aes, unsigned char key[Key256]) const {
  return ComputeObjectKey(m_key, m_keyLength, m_objNumber, m_genNumber, aes, key);
}

int64_t CSecurityHandler::GetEncryptedStreamLength(int64_t length) const {
  return m_streamAlgorithm ? m_streamAlgorithm->GetEncryptedLength(length) : length;
}

int64_t CSecurityHandler::GetEncryptedStringLength(int64_t length) const {
  return m_stringAlgorithm ? m_stringAlgorithm->GetEncryptedLength(length) : length;
}

CString CSecurityHandler::EncryptString(const CString& input) {
  if (!m_stringAlgorithm) return input;
  CString output;
  int block = m_stringAlgorithm->BeginEncrypt(*this);
  output.SetLength(static_cast<unsigned>(m_stringAlgorithm->GetEncryptedLength(input.GetLength())));
  if (output.IsEmpty()) return output;
  unsigned char* data = output.GetData();
  m_stringAlgorithm->GenerateIV(data);
  size_t done = m_stringAlgorithm->EncryptUpdate(input.GetData(), data + block, input.GetLength());
  if (block) m_stringAlgorithm->EncryptFinal(input.GetData() + done, data + block + done, input.GetLength() - done);
  return output;
}

CString CSecurityHandler::DecryptString(const CString& input) {
  if (!m_stringAlgorithm || input.IsEmpty()) return input;
  CString output;
  int block = m_stringAlgorithm->BeginDecrypt(*this);
  if (input.GetLength() < block) return output;
  output.SetLength(input.GetLength() - block);
  if (output.IsEmpty()) return output;
  m_stringAlgorithm->SetIV(input.GetData());
  size_t length = m_stringAlgorithm->DecryptUpdate(input.GetData() + block, output.GetData(), output.GetLength());
  if (block) {
    size_t padding = length ? output.GetData()[length - 1] : 0;
    if (padding > AESBlockSize) {
      BSE::Trace("E", "PDF Security Handler", "Error in AES decrypt of string");
      padding = AESBlockSize;
    }
    length -= padding;
  }
  output.SetLength(static_cast<unsigned>(length));
  return output;
}

bool CSecurityHandler::EncryptsStream(const CObjectPtr& dictionary) const {
  const CObjectPtr type = dictionary["Type"], filter = dictionary["Filter"];
  if (EqualsName(type, "XRef") || (!m_encryptsMetadata && EqualsName(type, "Metadata"))) return false;
  auto first = [](const CObjectPtr& entry) { return entry->IsArray() ? entry[0] : entry; };
  if (!EqualsName(first(filter), "Crypt")) return true;
  const CObjectPtr name = first(dictionary["DecodeParms"])["Name"];
  return name && !EqualsName(name, "Identity");
}

CStreamPtr CSecurityHandler::CreateDecryptFilter(BSE::IStream* source, int number, int generation) {
  if (!m_streamAlgorithm) return source;
  int oldNumber = m_objNumber, oldGeneration = m_genNumber;
  SetObject(number, generation);
  CStreamPtr filter(new CDecryptFilter(source, *m_streamAlgorithm, *this));
  SetObject(oldNumber, oldGeneration);
  return filter;
}

CStreamPtr CSecurityHandler::CreateEncryptFilter(BSE::IStream* target, const CObject* streamObject) {
  if (!m_streamAlgorithm) return target;
  int oldNumber = m_objNumber, oldGeneration = m_genNumber;
  SetObject(streamObject);
  CStreamPtr filter(new CEncryptFilter(target, *m_streamAlgorithm, *this));
  SetObject(oldNumber, oldGeneration);
  return filter;
}

}  // namespace PDF
