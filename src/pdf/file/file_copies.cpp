// The copies that a file holds of the objects of others.
#include "bse/system/trace.h"
#include "pdf/file/file.h"

namespace PDF {

// Maps the object numbers of other files to the numbers of their copies here, so that a source
// object met again leads to the same copy. A source must be registered first: without an entry,
// lookups give -1 or null and a number to be set is dropped.
bool CFile::RegisterSourceFile(CFile* source) {
  m_copies.AddSource(source);
  return true;
}

bool CFile::RegisterTargetFile(CFile* target) {
  m_copies.AddTarget(target);
  return true;
}

void CFile::UnregisterSourceFile(CFile* source) { m_copies.RemoveSource(source); }

void CFile::UnregisterTargetFile(CFile* target) { m_copies.RemoveTarget(target); }

int CFile::GetSourceIndex(const CFile* source) const {
  auto* entry = m_copies.FindSource(source);
  return entry ? entry->index : -1;
}

void CFile::SetCopiedObjectNumber(const CFile* source, int sourceNumber, unsigned number) {
  if (auto* entry = m_copies.FindSource(source)) entry->map.Set(sourceNumber, number);
}

void CFile::SetCopiedObjectNumber(const CObjectPtr& source, unsigned number) {
  SetCopiedObjectNumber(source->GetFile(), source->GetObjNumber(), number);
}

CObjectPtr CFile::GetCopiedObject(const CFile* source, int sourceNumber) {
  auto* entry = m_copies.FindSource(source);
  if (!source)
    BSE::Trace("E", "PDF File", "Invalid file.");
  else if (sourceNumber < 1)
    BSE::Trace("E", "PDF File", "Invalid object number %d.", sourceNumber);
  else if (!entry)
    BSE::Trace("E", "PDF File", "Input file not found.");
  // Zero means no copy. If object 12 of the source was copied to 40, the map gives 40 and object
  // 40 of this file is returned.
  unsigned number = source && sourceNumber >= 1 && entry ? entry->map.Get(sourceNumber) : 0;
  return number ? GetObject(static_cast<int>(number), 0) : nullptr;
}

CObjectPtr CFile::GetOrCreateCopiedObject(const CFile* source, int sourceNumber, bool& created, unsigned group) {
  created = false;
  if (CObjectPtr object = GetCopiedObject(source, sourceNumber)) return object;
  auto* entry = m_copies.FindSource(source);
  if (!entry) return nullptr;
  created = true;
  CObjectPtr object = CreateObject(0, 0, group);
  // Entered before the caller gets the object, so a later request for the same source number finds
  // it. Number 0 isn't entered: each such call makes another object.
  if (sourceNumber != 0) entry->map.Set(sourceNumber, object->GetObjNumber());
  return object;
}

CObjectPtr CFile::GetOrCreateCopyOf(const CObjectPtr& source) {
  // A direct object has no number to look up, so each call gives it a new object.
  CFile* other = source->IsIndirect() ? source->GetFile() : nullptr;
  if (!other) return CreateObject();
  RegisterSourceFile(other);
  other->RegisterTargetFile(this);
  bool created;
  return GetOrCreateCopiedObject(other, source->GetObjNumber(), created);
}

}  // namespace PDF
