#include "pdf/object/copier.h"

#include "bse/limits.h"
#include "bse/scoped_value.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"

namespace PDF {

void CObjectCopier::SetFiles(CFile* source, CFile* target) {
  m_source = source;
  m_target = target;
  if (!source || !target) return;
  target->RegisterSourceFile(source);
  source->RegisterTargetFile(target);
}

CObjectPtr CObjectCopier::OnDictionary(const CObjectPtr& object) {
  CObjectPtr copy(new CDictionaryObject);
  for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
    copy->AddEntry(object->GetKey(i), OnDictionaryEntry(object->GetKey(i), object->GetValue(i)));
  return copy;
}

CObjectPtr CObjectCopier::OnArray(const CObjectPtr& object) {
  CObjectPtr copy(new CArrayObject);
  for (int i = 0; i < object->GetSize(); ++i) copy->Add(OnArrayElement(i, object[i]));
  return copy;
}

CObjectPtr CObjectCopier::OnIndirect(const CObjectPtr& object) {
  CObjectPtr copy = PushIndirect(object);
  if (m_filling == 0) ProcessPending();
  return copy;
}

CObjectPtr CObjectCopier::PushIndirect(const CObjectPtr& source) {
  if (!m_target) return nullptr;
  bool created;
  CObjectPtr copy = m_target->GetOrCreateCopiedObject(source->GetFile(), source->GetObjNumber(), created, GetGroup());
  if (!copy || !created) return copy;
  copy->Lock();  // not to be written along with one that refers to it
  m_pending.emplace(copy.Get(), SPending{source, copy, m_settings});
  m_order.push_back(copy);
  return copy;
}

void CObjectCopier::ProcessPending() {
  while (FillOldest()) continue;
}

bool CObjectCopier::FillOldest() {
  if (m_order.empty()) return false;
  const CObjectPtr copy = std::move(m_order.front());
  m_order.pop_front();
  Fill(copy.Get());
  return true;
}

CObjectPtr CObjectCopier::FillNow(const CObjectPtr& copy) {
  if (m_filling < MaxObjectNesting) Fill(copy.Get());
  return copy;
}

void CObjectCopier::Fill(const CObject* waiting) {
  const auto node = m_pending.extract(waiting);
  if (!node) return;
  const auto& [source, copy, settings] = node.mapped();
  if (copy->GetFile() != m_target) return;  // left by an exception, for a file that has been closed since
  {
    const BSE::CNesting filling(m_filling);
    const BSE::CScopedValue own(m_settings, settings);
    const CObjectLock lock(copy);  // takes over, so that an exception unlocks it too
    copy->Unlock();
    OnFill(source, copy);
  }
  // The group of an object is known once it has been read.
  if (settings.group == NoObjectStream) copy->SetObjectStreamGroup(source->GetObjectStreamGroup());
  if (settings.flushes) copy->Flush(true);
  source->Unload();
}

void CObjectCopier::OnFill(const CObjectPtr& source, const CObjectPtr& copy) {
  const CObjectPtr value = source->GetValueObject(), data = source->GetStreamObject();
  // The writer states the length itself, so an object for it would be left over.
  if (data && value["Length"]->IsIndirect()) value->AddEntry("Length", GetDirect(value["Length"]));
  copy->SetValueObject(Traverse(value));
  copy->SetStreamObject(Traverse(data));
}

}  // namespace PDF
