/*
 * Reads a numbered object from its file on first use and gives value and stream data back when
 * only the table's reference is left. The sign of m_position steers this: a negative one means
 * that the state in memory counts, which is neither read again nor dropped, while 0 or more lets
 * it go and be read anew. Changes load first, then alter the value, then mark the object, and
 * Flush has the file write it. The file is reached through a link that becomes null when it
 * closes, so methods ask for it afresh and cope without it.
 */
#include "pdf/object/indirect_object.h"

#include "bse/limits.h"
#include "bse/system/trace.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"

namespace PDF {

// A reference to a reference to a reference ...: what goes on for longer counts as null.
static constexpr int MaxReferenceChain = 32;

static CFileLink* GetLink(CFile* file) { return file ? file->GetLink() : nullptr; }

CIndirectObject::CIndirectObject(int generation, CFile* file, int64_t position)
    : m_number(-1), m_generation(generation), m_link(GetLink(file)), m_position(position), m_group(NoObjectStream) {}

CIndirectObject::CIndirectObject(int number, int generation, CFile* file, int64_t position, unsigned group)
    : m_number(number), m_generation(generation), m_link(GetLink(file)), m_position(position), m_group(group) {
  m_nNotifyCount = 1;  // the table's own reference
}

CIndirectObject::~CIndirectObject() { ReleaseValue(); }

void CIndirectObject::OnRelease(int count) {
  if (count == 1)
    Unload();
  else
    CObject::OnRelease(count);
}

// Loading.

const CObject* CIndirectObject::LoadedValue() const {
  LoadIfNeeded();
  return m_value.operator->();
}

bool CIndirectObject::LoadIfNeeded() const {
  if (m_value || m_stream) return true;
  CFile* file = GetFile();
  // A read that found nothing is not repeated until the state of the cross references differs.
  // While m_loading is set the object answers as if empty, which ends the recursion when reading
  // it asks for it again.
  if (m_position < 0 || !file || m_loading || m_failedAt == file->m_xrefState) return false;
  return const_cast<CIndirectObject*>(this)->Load();
}

bool CIndirectObject::Load() {
  CFile* file = GetFile();
  if (m_position < 0 || !file || m_loading) return false;
  // Keeps the object alive whatever reading does to the references on it.
  CObjectPtr keep(this);
  BSE::CNesting loading(m_loading);
  bool loaded = file->LoadObject(this);
  // LoadIfNeeded compares this note. Load itself ignores it, so a direct call tries again.
  m_failedAt = m_value ? 0 : file->m_xrefState;
  return loaded;
}

void CIndirectObject::SetLoaded(const CObjectPtr& value, const CObjectPtr& stream, int64_t bytes) {
  m_value = EndsSomewhere(value) ? value : CObjectPtr();
  m_stream = stream;
  SetBytes(bytes);
}

void CIndirectObject::SetBytes(int64_t bytes) {
  // The file's total gets just the difference: a recount from 100 to 40 bytes adds -60. Setting
  // m_bytes without this would put the total out of step.
  if (CFile* file = GetFile()) file->m_bytesInMemory += bytes - m_bytes;
  m_bytes = bytes;
}

// Walks along the references, loading each. A ring back to this object or too long a chain leaves
// `next` set, which means no end: among loaded objects 33 references pass and a 34th does not.
bool CIndirectObject::EndsSomewhere(const CObjectPtr& value) const {
  if (!value || value->GetType() != ObjIndirect) return true;
  CFile* file = GetFile();
  if (!file) return value.Get() != this;
  // Loading the next reference comes back here through SetLoaded, before the loop below can count
  // it. The depth is therefore kept in the file, for all its objects together.
  BSE::CNesting level(file->m_referenceDepth, MaxReferenceChain);
  if (!level) return false;
  auto* next = static_cast<const CIndirectObject*>(value.Get());
  int length = 0;
  while (next && next != this && length <= MaxReferenceChain) {
    next->LoadIfNeeded();
    // Its value is not known yet, so it counts as endless. If 5 refers to 6 and 6 to 5, reading 5
    // reads 6, which finds 5 still loading and becomes empty; 5 then keeps its reference to 6, and
    // the ring is cut.
    if (next->m_loading) break;
    ++length;
    CObject* following = next->m_value.Get();
    next = following && following->GetType() == ObjIndirect ? static_cast<const CIndirectObject*>(following) : nullptr;
  }
  return !next;
}

void CIndirectObject::Unload() {
  // Changed objects have a negative position and would lose their only value here.
  if (m_position >= 0 && m_locks == 0 && !m_loading) ReleaseValue();
}

void CIndirectObject::ReleaseValue() {
  if (m_bytes != 0) SetBytes(0);
  if (!m_value && !m_stream) return;
  // The members are emptied before anything is released, so whatever comes back to this object
  // meanwhile finds no value. The file takes over the release; without a file the locals let go on
  // return.
  CObjectPtr value = std::move(m_value), stream = std::move(m_stream);
  CFile* file = GetFile();
  if (!file) return;
  file->ReleaseLater(std::move(stream));
  file->ReleaseLater(std::move(value));
}

bool CIndirectObject::Lock() {
  LoadIfNeeded();
  ++m_locks;
  return true;
}

bool CIndirectObject::Unlock() {
  --m_locks;
  return true;
}

// Changing.

void CIndirectObject::SetDirty(bool dirty) {
  if (dirty) {
    if (m_position > 0) {
      if (!m_value) BSE::Trace("E", "PDF Object", "SetDirty called for object that has not been loaded");
      BSE::Trace("D", "PDF Object", "SetDirty");
    }
    // This must come before the position changes, as LoadIfNeeded refuses negative positions.
    LoadIfNeeded();  // it never reads again
    m_position = InMemory;
  } else if (m_position == InMemory) {
    CFile* file = GetFile();
    CXRefTable::SEntry entry;
    if (file && m_number > 0) entry = file->GetXRefTable().Lookup(m_number);
    // Back to where the table has it: an entry in use at 1200 gives 1200, any other kind gives 0.
    // Both let the value be dropped and read again.
    m_position = entry.type == CXRefTable::InUse && int64_t(entry.field1) > 0 ? int64_t(entry.field1) : 0;
  }
}

void CIndirectObject::Seek(int64_t position) {
  m_position = position;
  CFile* file = GetFile();
  if (file && m_number > 0) file->GetXRefTable().SetEntry(m_number, m_generation, position);
}

bool CIndirectObject::Flush(bool withReferences) {
  if (!IsDirty()) return true;
  CFile* file = GetFile();
  const CObjectPtr keep(this);
  // Objects outside the table have negative generations and cannot be written. The Unload that
  // follows has an effect only if the position is no longer negative by then.
  if (IsLocked() || m_generation < 0 || !file || !file->WriteObject(keep, withReferences)) return false;
  Unload();
  return true;
}

// The value to apply a change to: an object that has none becomes what the change needs.
CObject* CIndirectObject::ValueToChange(EObjectType kind) {
  // The methods below change what this answers and call SetDirty afterwards; the value is in
  // memory by then, so SetDirty has nothing left to read. Any kind but a dictionary turns an empty
  // object into an array.
  LoadIfNeeded();
  if (!m_value && kind == ObjDictionary) m_value = new CDictionaryObject;
  if (!m_value) m_value = new CArrayObject;
  return m_value.operator->();
}

int CIndirectObject::AddEntry(const char* key, const CObjectPtr& value) {
  int position = ValueToChange(ObjDictionary)->AddEntry(key, value);
  SetDirty(true);
  return position;
}
void CIndirectObject::DeleteEntry(const char* key) {
  ValueToChange(ObjDictionary)->DeleteEntry(key);
  SetDirty(true);
}
void CIndirectObject::SetAt(int index, const CObjectPtr& value) {
  ValueToChange(ObjArray)->SetAt(index, value);
  SetDirty(true);
}
void CIndirectObject::Add(const CObjectPtr& value) {
  ValueToChange(ObjArray)->Add(value);
  SetDirty(true);
}
void CIndirectObject::SetSize(int size) {
  ValueToChange(ObjArray)->SetSize(size);
  SetDirty(true);
}
void CIndirectObject::Insert(int index) {
  ValueToChange(ObjArray)->Insert(index);
  SetDirty(true);
}
void CIndirectObject::Delete(int index) {
  ValueToChange(ObjArray)->Delete(index);
  SetDirty(true);
}

CObjectPtr CIndirectObject::GetValueObject() const {
  LoadIfNeeded();
  return m_value;
}

bool CIndirectObject::SetValueObject(const CObjectPtr& value) {
  LoadIfNeeded();  // the data stays
  m_value = EndsSomewhere(value) ? value : CObjectPtr();
  SetDirty(true);
  return true;
}

CObjectPtr CIndirectObject::GetStreamObject() const {
  LoadIfNeeded();
  return m_stream;
}

bool CIndirectObject::SetStreamObject(const CObjectPtr& stream) {
  LoadIfNeeded();  // the dictionary stays
  m_stream = stream;
  SetDirty(true);
  return true;
}

bool CIndirectObject::Equals(const CObject* other) const {
  // Objects in no table share their number -1, so only identity tells them apart.
  if (m_generation < 0) return other == this;
  if (BSE::IsNull(other)) return m_number == 0 && !GetFile();
  return other == this || (other->IsIndirect() && other->GetObjNumber() == m_number && other->GetFile() == GetFile());
}

// Errors.

BSE::CErrorHandler* CIndirectObject::GetErrorHandler() {
  CFile* file = GetFile();
  if (file) return file->GetErrorHandler();
  BSE::Trace("I", "BSE Reporting", "No error context.");
  return nullptr;
}

void CIndirectObject::Report(BSE::IError* error) {
  CFile* file = GetFile();
  // The number has to be on the error before it is handed on.
  if (file) OnReport(error);
  BSE::ReportError(file, error);
}

void CIndirectObject::ReportMessage(unsigned code, va_list arguments) {
  CFile* file = GetFile();
  if (file)
    file->ReportMessage(code, arguments);
  else
    BSE::Trace("I", "BSE Reporting", "Message %d not reported.", code);
}

void CIndirectObject::OnReport(BSE::IError* error) { AddObjectNumber(error, m_number); }

}  // namespace PDF
