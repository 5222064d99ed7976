// Numbered objects and the data of streams.
#include "bse/stream/copy_in_blocks.h"
#include "bse/stream/filter.h"
#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/stream_object.h"
#include "pdf/write/generator.h"

namespace PDF {

// While it lives, strings are encrypted as those of an object; with null they are not.
class CGenerator::CEncryptionScope {
public:
  CEncryptionScope(CGenerator& generator, const CObject* object)
      : m_generator(generator), m_outer(std::exchange(generator.m_encrypted, object)) {}
  ~CEncryptionScope() { m_generator.m_encrypted = m_outer; }

private:
  CGenerator& m_generator;
  const CObject* m_outer;
};

// Where the data of a stream goes. An encoder is made before the dictionary is written, since it may change that; what
// it says at once waits here until the target is known.
class CGenerator::CStreamData final : public BSE::CEncodeFilter {
public:
  CStreamData() : CEncodeFilter(nullptr, nullptr) {}

  bool IsValid() const override { return true; }
  size_t GetBufferSize() override { return BSE::AnyBufferSize; }
  size_t Write(const unsigned char* buffer, size_t count) override {
    if (!m_stream)
      m_early.insert(m_early.end(), buffer, buffer + count);
    else if (!m_stream->WriteAll(buffer, count))
      return 0;
    m_position += count;
    return count;
  }

  bool Open(BSE::IStream* target) {
    m_stream = target;
    return m_stream->WriteAll(m_early.data(), m_early.size());
  }

private:
  std::vector<unsigned char> m_early;
};

bool CGenerator::WriteIndirectObject(const CObjectPtr& object) {
  if (!object->IsDirty() || object->IsLocked()) return true;
  return WriteNumbered(object, m_file && m_file->GetSecurityHandler() && !object->Equals(m_file->GetEncrypt()));
}

bool CGenerator::WriteNumbered(const CObjectPtr& object, bool isEncrypted) {
  if (!m_output) return false;
  const CEncryptionScope scope(*this, isEncrypted ? object.Get() : nullptr);
  return object->GetStreamObject() ? WriteStream(object) : EndObject(object, BeginObject(object));
}

// Up to the end of the value. Answers the object's position.
int64_t CGenerator::BeginObject(const CObjectPtr& object) {
  const int64_t position = GetPosition();
  if (!m_isBare) Printf("%d %d obj\n", object->GetObjNumber(), object->GetGenNumber());
  WriteObject(object->GetValueObject());
  WriteByte('\n');
  return position;
}

bool CGenerator::EndObject(const CObjectPtr& object, int64_t position) {
  if (HadStrayReference()) return false;
  if (m_isBare) return true;
  WriteText("endobj\n");
  object->Seek(position);
  return true;
}

static bool FailOnData(const CObjectPtr& object) {
  BSE::Trace("E", "PDF Generator", "Failed to write the data of object %d.", object->GetObjNumber());
  return false;
}

bool CGenerator::WriteStream(const CObjectPtr& object) {
  const CStreamPtr source = object->GetDataStream();
  if (!BSE::IsValidStream(source.Get()) || !source->Rewind()) return FailOnData(object);
  CSecurityHandler* handler = m_encrypted ? m_file->GetSecurityHandler() : nullptr;
  if (handler && !handler->EncryptsStream(object)) handler = nullptr;
  const auto data = BSE::MakeObject<CStreamData>();
  const CStreamPtr encoder = object->GetStreamObject()->CreateEncodeFilter(data, object);

  int64_t announced = encoder ? -1 : source->GetLength();
  if (announced >= 0 && handler) announced = handler->GetEncryptedStreamLength(announced);
  CFile* file = object->GetFile();
  const CObjectPtr lengthObject = announced >= 0 ? MakeInteger(announced) : file ? file->CreateObject() : nullptr;
  if (!lengthObject) return false;
  object->AddEntry("Length", lengthObject);
  const int64_t position = BeginObject(object);
  WriteText("stream\n");

  const int64_t begin = m_output->Tell();
  const CStreamPtr cipher = handler ? handler->CreateEncryptFilter(m_output, object) : nullptr;
  BSE::IStream& first = encoder ? *encoder : *data;
  if (!data->Open(cipher ? cipher.Get() : m_output.Get()) || !BSE::CopyInBlocks(*source, first) || !first.Finish() ||
      (cipher && !cipher->Finish()))
    return FailOnData(object);
  const int64_t length = m_output->Tell() - begin;
  WriteText("\nendstream\n");
  if ((announced >= 0 && length != announced) || !Flush()) return FailOnData(object);

  if (m_file) object->SetStreamObject(CEmbeddedStreamObject::Create(object, begin, length, handler != nullptr));
  if (!EndObject(object, position)) return false;
  return announced >= 0 || (lengthObject->SetValueObject(MakeInteger(length)) && WriteIndirectObject(lengthObject));
}

bool CGenerator::FlushUnwrittenObjects(CXRefTable& table) {
  for (CObjectPtr& object : table.GetDirtyObjects())
    if (!m_file->WriteObject(std::exchange(object, nullptr), false)) return false;
  return true;
}

}  // namespace PDF
