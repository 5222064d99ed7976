// Numbered objects and the data of streams.
#include "bse/scoped_value.h"
#include "bse/stream/copy_in_blocks.h"
#include "bse/stream/filter.h"
#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/stream_object.h"
#include "pdf/write/generator.h"

namespace PDF {

// Where the data of a stream goes. An encoder is made before the dictionary is written, since it may change that; what
// it says at once waits here until the target is known.
class CGenerator::CStreamData final : public BSE::CEncodeFilter {
public:
  // The target is not known yet; Open supplies it.
  CStreamData() : CEncodeFilter(nullptr, nullptr) {}

  // True without a target too, since bytes are accepted from the start.
  bool IsValid() const override { return true; }
  size_t GetBufferSize() override { return BSE::AnyBufferSize; }
  size_t Write(const unsigned char* buffer, size_t count) override {
    if (!m_stream)
      m_early.insert(m_early.end(), buffer, buffer + count);
    else if (!m_stream->WriteAll(buffer, count))
      return 0;
    // Early bytes are counted here as they come in, so Open does not count them again: 2 early and
    // 100 later ones make 102.
    m_position += count;
    return count;
  }

  // Call it once the output stands behind the "stream" line. The early bytes go first, which keeps
  // the data in order.
  bool Open(BSE::IStream* target) {
    m_stream = target;
    return m_stream->WriteAll(m_early.data(), m_early.size());
  }

private:
  std::vector<unsigned char> m_early;
};

bool CGenerator::WriteIndirectObject(const CObjectPtr& object) {
  if (!object->IsDirty() || object->IsLocked()) return true;
  // The encryption dictionary itself stays plain, since a reader takes from it how to decrypt the
  // rest.
  return WriteNumbered(object, m_file && m_file->GetSecurityHandler() && !object->Equals(m_file->GetEncrypt()));
}

bool CGenerator::WriteNumbered(const CObjectPtr& object, bool isEncrypted) {
  if (!m_output) return false;
  // The former value comes back on return. That matters because EndStream can write the length
  // object while the stream is still being written.
  const BSE::CScopedValue encrypted(m_encrypted, isEncrypted ? object.Get() : nullptr);
  return object->GetStreamObject() ? WriteStream(object) : EndObject(object, BeginObject(object));
}

// Up to the end of the value. Answers the object's position.
int64_t CGenerator::BeginObject(const CObjectPtr& object) {
  // Taken before the "obj" line, as cross references must point at the object's number.
  const int64_t position = GetPosition();
  if (!m_isBare) Printf("%d %d obj\n", object->GetObjNumber(), object->GetGenNumber());
  WriteObject(object->GetValueObject());
  WriteByte('\n');
  return position;
}

bool CGenerator::EndObject(const CObjectPtr& object, int64_t position) {
  // Asking also clears the mark, so the next object starts afresh. The object that failed gets no
  // new position.
  if (HadStrayReference()) return false;
  // An object in an object stream has no position of its own, so none is set.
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
  // The data may have been read before, so it has to be taken from its beginning.
  if (!BSE::IsValidStream(source.Get()) || !source->Rewind()) return FailOnData(object);
  const auto data = BSE::MakeObject<CStreamData>();
  const CStreamPtr encoder = object->GetStreamObject()->CreateEncodeFilter(data, object);
  // The encoded size is not known beforehand, so only plain data has its length announced.
  const std::optional<SOpenStream> stream = OpenStream(object, encoder ? -1 : source->GetLength());
  if (!stream) return false;
  // Data runs from the source through the encoder, if there is one, to `data` and on to the
  // target, which is the cipher or the output. Finish brings out what the encoder still holds,
  // before EndStream measures the length.
  BSE::IStream& first = encoder ? *encoder : *data;
  if (!data->Open(stream->target) || !BSE::CopyInBlocks(*source, first) || !first.Finish()) return FailOnData(object);
  return EndStream(*stream);
}

std::optional<CGenerator::SOpenStream> CGenerator::BeginStream(const CObjectPtr& object, int64_t length) {
  // Holds only until the dictionary is written; for the data, the encryption is already built into
  // the target that is returned.
  const BSE::CScopedValue encrypted(m_encrypted, m_file && m_file->GetSecurityHandler() ? object.Get() : nullptr);
  return OpenStream(object, length);
}

std::optional<CGenerator::SOpenStream> CGenerator::OpenStream(const CObjectPtr& object, int64_t length) {
  // m_encrypted is set only where the file has a security handler, so m_file needs no test here.
  CSecurityHandler* handler = m_encrypted ? m_file->GetSecurityHandler() : nullptr;
  // Only the data stays plain then; m_encrypted still stands while the dictionary is written.
  if (handler && !handler->EncryptsStream(object)) handler = nullptr;
  // Encryption can change the size, and the entry must tell the size in the file.
  const int64_t announced = length >= 0 && handler ? handler->GetEncryptedStreamLength(length) : length;
  CFile* file = object->GetFile();
  // An unknown length becomes a numbered object that EndStream fills in. Without a file there is
  // nowhere to make one, and the stream cannot be opened.
  const CObjectPtr lengthObject = announced >= 0 ? MakeInteger(announced) : file ? file->CreateObject() : nullptr;
  if (!lengthObject) return {};
  // Must precede BeginObject, which writes the dictionary.
  object->AddEntry("Length", lengthObject);
  const int64_t position = BeginObject(object);
  WriteText("stream\n");
  // Counts from the start of the output, unlike `position`, which counts from the header.
  const int64_t begin = m_output->Tell();
  const CStreamPtr cipher = handler ? handler->CreateEncryptFilter(m_output, object) : nullptr;
  return SOpenStream{cipher ? cipher : CStreamPtr(m_output), object, lengthObject, position, begin};
}

bool CGenerator::EndStream(const SOpenStream& stream) {
  const auto& [target, object, lengthObject, position, begin] = stream;
  // OpenStream gives the output itself as target unless there is a cipher, and a direct length
  // only when it was announced.
  const bool isEncrypted = target != m_output.Get(), isAnnounced = !lengthObject->IsIndirect();
  // The cipher may hold back its last bytes; they must be out before the length is taken.
  if (isEncrypted && !target->Finish()) return FailOnData(object);
  const int64_t length = m_output->Tell() - begin;
  WriteText("\nendstream\n");
  // The announced length is already in the file, so data of another size is a failure. Flush also
  // brings up write errors from before, and puts the bytes where they can be read back.
  if ((isAnnounced && length != lengthObject->GetIntegerValue()) || !Flush()) return FailOnData(object);

  if (m_file) object->SetStreamObject(CEmbeddedStreamObject::Create(object, begin, length, isEncrypted));
  if (!EndObject(object, position)) return false;
  // The length object follows its stream, and its value must be set before it is written.
  return isAnnounced || (lengthObject->SetValueObject(MakeInteger(length)) && WriteIndirectObject(lengthObject));
}

bool CGenerator::FlushUnwrittenObjects(CXRefTable& table) {
  // The list lets go of each object as it is handed over, so written objects are not kept alive
  // until the end.
  for (CObjectPtr& object : table.GetDirtyObjects())
    if (!m_file->WriteObject(std::exchange(object, nullptr), false)) return false;
  return true;
}

}  // namespace PDF
