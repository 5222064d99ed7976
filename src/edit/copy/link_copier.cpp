/*
 * Lets copiers carry over linked objects without being drawn into the page tree, and gives them
 * the steps to fill a copy by hand. BeginCopy creates and locks the copy, CopyEntries and the
 * derived class fill it, and FinishCopy releases it; the target file keeps track of which source
 * has which copy.
 */
#include "edit/copy/link_copier.h"

#include <algorithm>

#include "pdf/document/document.h"
#include "pdf/file/file.h"

namespace PDF {

CObjectPtr CLinkCopier::PushIndirect(const CObjectPtr& source) {
  CDocument* document = GetDocument(source);
  return document && document->GetPageNumber(source) > 0 ? FindCopy(source) : CObjectCopier::PushIndirect(source);
}

void CLinkCopier::OnFill(const CObjectPtr& source, const CObjectPtr& copy) {
  // A node of the page tree is left unfilled, so its "Kids" are not followed.
  if (!EqualsName(source["Type"], "Pages") || !source["Kids"]) CObjectCopier::OnFill(source, copy);
}

CObjectPtr CLinkCopier::FindCopy(const CObjectPtr& source) const {
  if (!m_target || !source->IsIndirect()) return nullptr;
  return m_target->GetCopiedObject(source->GetFile(), source->GetObjNumber());
}

CObjectPtr CLinkCopier::BeginCopy(const CObjectPtr& source) {
  if (!m_target) return nullptr;
  CObjectPtr copy = m_target->GetOrCreateCopyOf(source);
  copy->Lock();
  return copy;
}

void CLinkCopier::FinishCopy(const CObjectPtr& source, const CObjectPtr& copy) {
  copy->SetObjectStreamGroup(source->GetObjectStreamGroup());
  // The copy has to be complete by now: it is unlocked first and then, if flushing is on, written.
  copy->Unlock();
  if (GetFlush()) copy->Flush(true);
  source->Unload();
}

void CLinkCopier::CopyEntries(const CObjectPtr& source, const CObjectPtr& copy,
                              std::initializer_list<std::string_view> except) {
  const CObjectPtr entries = GetDirect(source);  // stays, should the source be unloaded on the way
  for (int i = entries->GetBegin(); i != entries->GetEnd(); i = entries->GetNext(i)) {
    const char* key = entries->GetKey(i);
    if (std::ranges::find(except, key) != except.end()) continue;
    // An entry for which OnDictionaryEntry gives null is left out.
    if (const CObjectPtr value = OnDictionaryEntry(key, entries->GetValue(i))) copy->AddEntry(key, value);
  }
}

}  // namespace PDF
