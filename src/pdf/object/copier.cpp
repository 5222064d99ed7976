#include "pdf/object/copier.h"

#include "bse/limits.h"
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
  if (!m_target) return nullptr;
  unsigned group = m_group == NoObjectStream ? object->GetObjectStreamGroup() : m_group;
  bool created;
  CObjectPtr copy = m_target->GetOrCreateCopiedObject(object->GetFile(), object->GetObjNumber(), created, group);
  if (!copy || !created) return copy;
  copy->Lock();  // not to be written along with one that refers to it
  m_pending.push_back({object, copy});
  if (m_filling == 0) FillCopies();
  return copy;
}

void CObjectCopier::FillCopies() {
  BSE::CNesting filling(m_filling);
  for (; !m_pending.empty(); m_pending.pop_front()) {
    const auto& [source, copy] = m_pending.front();
    copy->SetValueObject(Traverse(source->GetValueObject()));
    copy->SetStreamObject(Traverse(source->GetStreamObject()));
    copy->Unlock();
    if (m_flushes) copy->Flush(true);
    source->Unload();
  }
}

}  // namespace PDF
