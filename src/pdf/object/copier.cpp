#include "pdf/object/copier.h"

#include <algorithm>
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
  unsigned group = GetGroup() == NoObjectStream ? object->GetObjectStreamGroup() : GetGroup();
  bool created;
  CObjectPtr copy = m_target->GetOrCreateCopiedObject(object->GetFile(), object->GetObjNumber(), created, group);
  if (!copy || !created) return copy;
  copy->Lock();  // not to be written along with one that refers to it
  m_pending.push_back({object, copy, m_settings});
  while (m_filling == 0 && !m_pending.empty()) {
    const SPending next = std::move(m_pending.front());
    m_pending.pop_front();
    Fill(next);
  }
  return copy;
}

CObjectPtr CObjectCopier::FillNow(const CObjectPtr& copy) {
  if (!copy->IsLocked() || m_filling >= MaxObjectNesting) return copy;
  const auto found =
      std::find_if(m_pending.rbegin(), m_pending.rend(), [&](auto& other) { return other.copy == copy; });
  if (found == m_pending.rend()) return copy;
  const SPending pending = std::move(*found);
  m_pending.erase(std::next(found).base());
  Fill(pending);
  return copy;
}

void CObjectCopier::Fill(const SPending& pending) {
  const BSE::CNesting filling(m_filling);
  const SSettings outer = std::exchange(m_settings, pending.settings);
  OnFill(pending.source, pending.copy);
  m_settings = outer;
  pending.copy->Unlock();
  if (pending.settings.flushes) pending.copy->Flush(true);
  pending.source->Unload();
}

void CObjectCopier::OnFill(const CObjectPtr& source, const CObjectPtr& copy) {
  copy->SetValueObject(Traverse(source->GetValueObject()));
  copy->SetStreamObject(Traverse(source->GetStreamObject()));
}

}  // namespace PDF
