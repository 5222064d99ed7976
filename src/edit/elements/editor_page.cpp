/*
 * Reads a page into a list of elements once, and writes the list back through a CContent to a new
 * generator for the same page. Reading waits until the elements or the completeness are asked for;
 * WriteBack asks for the latter, so it needs no call before it. CExtractor takes no part in that
 * and only pairs each page with a CContent.
 */
#include "edit/elements/editor_page.h"

#include "bse/error_context.h"
#include "bse/work_limit.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/adapter/page.h"

namespace PDF::Edit {

namespace {

// A generator stores its content when it is released, and can tell of a failure only by a report.
struct SFailureWatch : BSE::CBasicErrorContext {
  using CBasicErrorContext::CBasicErrorContext;
  void OnReport(BSE::IError* error) override { hasFailed |= (error->GetCode() & BSE::ErrorBit) != 0; }

  bool hasFailed = false;
};

}  // namespace

CEditorPage::CEditorPage(DOC::IContentStream* page, bool expandForms, BSE::IErrorContext* context)
    : m_content(new CContent(page)),
      m_extractor(new CContentExtractor(page, expandForms, BSE::MakeObject<CTextHelperCache>(context), context)),
      m_context(context) {
  if (auto* own = dynamic_cast<PDFDOC::CPage*>(page)) own->SetReplacesContent();
}

void CEditorPage::Extract() {
  // Taken out before it is used, so that after an exception a second call does nothing and
  // m_isComplete stays false, which keeps a partial list from being written.
  const auto extractor = std::exchange(m_extractor, nullptr);
  if (!extractor) return;
  const BSE::CWorkLimit limit(0);
  extractor->Reset();
  while (CElementPtr element = extractor->GetNext()) m_elements.push_back(std::move(element));
  m_isComplete = m_content->GetTarget() && !extractor->HasStoppedEarly() && !limit.WasReached();
  if (limit.WasReached()) BSE::CWorkLimit::ReportLoss(m_context, "Extract page");
}

bool CEditorPage::WriteBack() {
  if (!IsComplete()) return false;
  SFailureWatch watch(m_context);
  try {
    m_content->Begin(m_content->GetTarget()->CreateOperatorGenerator(&watch));
    for (const CElementPtr& element : m_elements) m_content->Add(element);
    watch.hasFailed = false;  // what was reported so far does not keep the content from being stored
    // The order counts: End lets go of the generator, which only then stores the content, and the
    // flag has to be read after that.
    return m_content->End(true) && !watch.hasFailed;
  } catch (...) {
    // Otherwise m_content would keep its output, and a later Begin would be refused.
    m_content->Abandon();
    throw;
  }
}

BSE::CObjectPtr<CEditorPage> CEditorPageFactory::OpenPage(int number) const {
  return document ? OpenPage(document->GetPage(number)) : nullptr;
}

BSE::CObjectPtr<CEditorPage> CEditorPageFactory::OpenPage(const PDF::CPage& page) const {
  if (!document || !page) return nullptr;
  const BSE::CObjectPtr<DOC::IPage> adapter = new PDFDOC::CPage(document, page);
  return new CEditorPage(adapter, expandsForms, context);
}

void CExtractor::Reset() {
  if (m_pages) m_pages->Reset();
}

BSE::CObjectPtr<CContent> CExtractor::GetNext() {
  const auto page = m_pages ? m_pages->GetNext() : nullptr;
  return page ? new CContent(page) : nullptr;
}

}  // namespace PDF::Edit
