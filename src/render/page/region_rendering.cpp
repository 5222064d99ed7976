#include "render/page/region_rendering.h"

#include "render/page/patterns.h"

namespace PDF {

namespace {

// Spends from an account while it lives, and leaves the rest there.
class CResumedWork : public BSE::CWorkLimit {
public:
  explicit CResumedWork(SAccount& account) : CWorkLimit(account), m_account(account) {}
  ~CResumedWork() { m_account = GetAccount(); }

private:
  SAccount& m_account;
};

}  // namespace

CRegionRendering::CRegionRendering(CImageRenderer* renderer, const CPage& page,
                                   const CImageRendererDocument::SPageSetup& setup)
    : m_page(page), m_renderer(renderer), m_setup(setup), m_resources(CResources::OfPage(page)) {
  const CResumedWork work(m_work);
  const CStreamPtr content = m_page.GetContents();
  if (!BSE::IsValidStream(content.Get())) return;
  m_scope.emplace(*renderer);
  renderer->BeginContent(m_resources);
  m_interpreter.emplace(renderer->GetDocument().GetDocument(), content, m_resources).BeginParseContent(*renderer, 0);
}

CRegionRendering::~CRegionRendering() {
  const CResumedWork work(m_work);  // which gets back the room that they have taken
  EndContent();
  m_renderer = nullptr;
}

void CRegionRendering::EndContent() {
  if (m_interpreter) m_interpreter->EndParseContent();
  m_interpreter.reset();
  m_scope.reset();
}

bool CRegionRendering::Continue(double seconds) {
  const CResumedWork work(m_work);
  bool isDone = true;  // also when the limit of the work ends it
  work.Run([&] { isDone = !m_interpreter || m_interpreter->ContinueParseContent(seconds); });
  if (isDone) EndContent();
  return isDone;
}

bool CRegionRendering::Finish() {
  const CResumedWork work(m_work);
  EndContent();
  m_renderer->GetDocument().FinishPage(*m_renderer, m_page, m_setup, work);
  return true;
}

}  // namespace PDF
