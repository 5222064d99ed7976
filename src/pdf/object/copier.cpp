#include "pdf/object/copier.h"

#include "bse/limits.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"

namespace PDF {

void CObjectCopier::SetFiles(CFile* source, CFile* target) {
  m_pSource = source;
  m_pTarget = target;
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
  if (!m_pTarget) return nullptr;
  unsigned group = m_nGroup == NoObjectStream ? object->GetObjectStreamGroup() : m_nGroup;
  bool created;
  CObjectPtr copy = m_pTarget->GetOrCreateCopiedObject(object->GetFile(), object->GetObjNumber(), created, group);
  if (!copy || !created) return copy;
  copy->Lock();  // not to be written along with one that refers to it
  m_pending.push_back({object, copy});
  if (m_nFilling == 0) FillCopies();
  return copy;
}

void CObjectCopier::FillCopies() {
  BSE::CNesting filling(m_nFilling);
  for (; !m_pending.empty(); m_pending.pop_front()) {
    const auto& [source, copy] = m_pending.front();
    copy->SetValueObject(Traverse(source->GetValueObject()));
    copy->SetStreamObject(Traverse(source->GetStreamObject()));
    copy->Unlock();
    if (m_bFlush) copy->Flush(true);
    source->Unload();
  }
}

}  // namespace PDF
