#include "linearizer/core/obj.h"

#include <utility>

#include "bse/limits.h"
#include "linearizer/core/file.h"
#include "linearizer/core/parser.h"

PDObj::PDObj(PDObjKind kind, PDValuePtr value, PDFile* file)
    : PDCryptor(file), m_value(std::move(value)), m_kind(kind) {
  if (file) ResolveArrayReferences(m_value.get());
}

PDObjPtr PDObj::Create(PDValuePtr value) const {
  return std::make_unique<PDObj>(PDObjKind::Other, std::move(value), GetFile());
}

void PDObj::SetNumber(int64_t number, int generation) {
  m_number = number;
  m_generation = generation;
  SetFile(GetFile());
}

PDObjKind PDObj::GetKindOf(const PDValue& value) {
  const PDValue& type = value[PDSlot::Type];
  return type.Is("/Pages") ? PDObjKind::Pages : type.Is("/Page") ? PDObjKind::Page : PDObjKind::Other;
}

void PDObj::SetValue(PDValuePtr value) {
  m_value = std::move(value);
  m_dataOffset = 0;
}

PDKind PDObj::GetSlotNumber(int slot, int64_t& number) const {
  const PDValue& entry = Value()[slot];
  number = entry.GetKind() == PDKind::Token ? 0 : entry.GetInteger();
  return entry.GetKind();
}

void PDObj::AssignStream(PDString bytes, std::string_view filter) {
  m_dataOffset = 0;
  if (m_value) m_value->AssignStream(std::move(bytes), filter);
}

// Reading.

void PDObj::Adopt(PDFile& file, int64_t number, PDValuePtr value) {
  SetFile(&file);
  SetNumber(number);
  SetValue(std::move(value));
  m_kind = GetKindOf(Value());
  m_fileOffset = 0;
}

// Answers the number of the object that stands there; -1 when it is damaged.
int64_t PDObj::ReadAt(PDFile& file, int64_t offset) {
  PDFileInput input(file, offset);
  PDParser parser(input);
  const int64_t number = parser.ReadObject(true);
  Adopt(file, number, parser.TakeRoot());
  m_generation = parser.GetObjectGeneration();
  m_fileOffset = offset;
  m_endPosition = input.Tell();
  m_dataOffset = parser.GetDataOffset();
  m_dataLength = Value()[PDSlot::Length].GetInteger();
  return parser.HasError() ? -1 : number;
}

PDObj::ReadResult PDObj::Read(PDFile& file, int64_t number) {
  // An object may need its length, that its object stream, and that a length again.
  constexpr int MostNestedReads = 5;
  const BSE::CNesting level(file.m_nestedReads, MostNestedReads);
  if (!level) return NotRead;
  const int64_t offset = file.m_xref.GetOffset(number);
  if (!offset) return file.ReadFromObjectStream(number, *this) ? FromObjectStream : NotRead;
  if (const int64_t found = ReadAt(file, offset); found != number) {
    PDTrace::Printf("Read failed for id %ld\n", number);
    PDTrace::Printf("found %ld\n", m_number);
    // Some writers begin their table with the number 1.
    const bool mayBeShifted = number == file.GetRootNumber() && found == number - 1;
    if (!mayBeShifted || ReadAt(file, file.m_xref.GetOffset(number + 1)) != number) return NotRead;
    file.m_xref.ShiftDown();
  }
  DecryptContents();
  if (!file.SkipsStreamData() && !LoadStreamData()) return NotRead;
  if (file.m_nestedReads == 1) ResolveArrayReferences(m_value.get());
  return FromFile;
}

bool PDObj::LoadStreamData() {
  if (!m_dataOffset || !m_value) return true;
  PDString data = GetFile()->ReadAt(m_dataOffset, m_dataLength);
  if (data.GetLength() != m_dataLength) return false;
  m_dataOffset = 0;
  m_value->SetData(std::move(data));
  return DecryptStream();
}

void PDObj::ResolveArrayReferences(PDValue* value) {
  if (!value || !GetFile() || GetFile()->GetMode() != PDFile::Reading) return;
  if (value->IsDictionary())
    for (const auto& entry : *value->GetDict()) ResolveArrayReferences(entry.value.get());
  int surplus = 0;
  value->RemoveElementsIf([&](PDValue& element) {
    if (surplus) return surplus-- > 0;
    const PDValue& second = PDValue::OrNone(element.Next());
    if (!element.IsReference() || !second.IsInteger() || !PDValue::OrNone(second.Next()).Is("R")) return false;
    const BSE::CNesting level(GetFile()->m_nestedReads);
    if (PDObj target(GetFile()); target.Read(*GetFile(), element.GetReference()) && target.Value().IsInteger()) {
      element.InitNumber(target.Value().GetInteger(), PDKind::Reference);
      surplus = 2;
    }
    return false;
  });
}

// Encryption.

void PDObj::DecryptContents() {
  const PDFile& file = *GetFile();
  if (file.GetMode() != PDFile::Reading || !file.IsEncrypting() || m_number == file.GetEncryptNumber()) return;
  if (!file.GetSecurity().hasPlainStrings) CryptAttrValue(m_value.get());
  DecryptStream();
}

bool PDObj::DecryptStream() {
  if (!Value().HasData() || !GetFile() || !GetFile()->EncryptsStream(*m_value)) return true;
  PDString data = m_value->TakeData();
  DecryptString(data);
  m_value->SetData(std::move(data));
  return true;
}

bool PDObj::CryptString(PDString& bytes) {
  return GetFile() && GetFile()->GetMode() == PDFile::Reading ? DecryptString(bytes) : EncryptString(bytes);
}

// Writing.

bool PDObj::Write(PDFile& output, int section) {
  if (!m_number) m_number = output.NewObjectNumber();
  // To count the data of a stream its length is enough, unless decrypting changes that.
  const bool needsData = m_dataOffset && (!output.IsCountingOnly() || GetFile()->GetSecurity().usesAES);
  if (needsData && !LoadStreamData()) return output.Fail(PDFile::InputUnreadable);
  if (!output.BeginObject(m_number, section)) return false;
  if (m_value && IsStream()) return WriteStream(output, section);
  return output.WriteValue(m_value.get(), section) && output.WriteEndObj();
}

bool PDObj::WriteStream(PDFile& output, int section) {
  const int64_t length = m_dataOffset ? m_dataLength : m_value->GetData().GetLength();
  const bool encrypts = output.EncryptsStream(*m_value);
  const int64_t stored = encrypts ? output.GetStoredLength(length) : length;
  PDAttrDict& entries = *m_value->GetDict();
  entries.SetValue(PDSlot::Length, PDValue::NewInteger(stored));
  const bool hasDictionary = output.WriteValue(m_value.get(), section);
  entries.SetValue(PDSlot::Length, PDValue::NewInteger(length));
  return hasDictionary && output.EndStreamObject(m_value->GetData(), stored, encrypts);
}
