/*
 * Keeps a content stream together with the state and the outer resources it was made for.
 * Resources and inherited names are looked up on first use and dropped when new content is set.
 * The dependency starts with every group that is not reset, and is narrowed by
 * `SetContextDependency`.
 */
#include "pdfdoc/adapter/dependent_content.h"

#include "pdf/content/write/content_generator_ex.h"

namespace PDFDOC {

CDependentContent::CDependentContent(const char* kind, const PDF::CObjectPtr& object, CDocument* document,
                                     const CGraphicsState& state, uint32_t reset, bool knockout,
                                     const PDF::CResources& outer)
    : CObjectAdapter(object),
      CContentBase(document),
      m_kind(kind),
      m_state(state, document, reset),
      m_outer(PDF::CResources::OfForm(nullptr, outer)),
      m_dependency(~reset),
      m_knockout(knockout) {}

CDependentContent::~CDependentContent() {
  // Releases the lock if content never came.
  if (m_awaitsContent) m_object->Unlock();
}

void CDependentContent::AwaitContent() {
  // The flag allows a single lock, however often this is called, to match the single unlock.
  if (!std::exchange(m_awaitsContent, true)) m_object->Lock();
}

PDF::CResources* CDependentContent::GetResources(bool create) {
  if (m_resources) return &m_resources;
  if (create && !m_object["Resources"]) m_object->AddEntry("Resources", PDF::MakeDictionary());
  m_resources = PDF::CResources::OfForm(m_object, m_outer);
  return &m_resources;
}

bool CDependentContent::FitsResources(const PDF::CResources& outer) {
  if (outer.GetObject().Get() == m_outer.GetObject().Get()) return true;
  // Built only when the outer resources are different objects, as the comparison of names is then
  // needed.
  if (!m_names) m_names.emplace(m_document, m_object, m_outer);
  return m_names->MeanTheSame(m_outer, outer, IsColored());
}

bool CDependentContent::SetContent(BSE::IStream* content) {
  m_object->Encode(content, "FlateDecode", nullptr);
  // Unlocked before the flush, because the lock is what holds back the writing.
  if (std::exchange(m_awaitsContent, false)) m_object->Unlock();
  m_object->Flush(true);
  // Both were derived from the object before it was written, so the next request must fetch them
  // anew.
  m_resources.Attach(nullptr);
  m_names.reset();
  return true;
}

void CDependentContent::BeginContent(PDF::CContentGeneratorEx& writer) { writer.InvalidateGraphicsState(false); }

void CDependentContent::SetContextDependency(uint32_t groups) {
  m_dependency = groups;
  m_isDetermined = true;
}

uint32_t CDependentContent::GetContextDependency() {
  if (!m_isDetermined) TraceUndetermined(m_kind, m_object->GetObjNumber());
  return m_dependency;
}

}  // namespace PDFDOC
