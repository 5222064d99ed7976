// A page whose content is painted in slices of time, and all that has to last from one to the next.
#pragma once

#include <optional>

#include "bse/work_limit.h"
#include "pdf/document/page.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

class CRegionRendering {
public:
  // The page is in its place on the renderer. The limit of work goes on from where the caller's stands.
  CRegionRendering(CImageRenderer* renderer, const CPage& page, const CImageRendererDocument::SPageSetup& setup);
  ~CRegionRendering();

  // True when the content has ended.
  bool Continue(double seconds);
  // Leaves the rest of the content out, and adds the annotations.
  bool Finish();

  CImageRenderer& GetRenderer() const { return *m_renderer; }

private:
  void EndContent();

  CScopedPage m_page;
  BSE::CObjectPtr<CImageRenderer> m_renderer;
  CImageRendererDocument::SPageSetup m_setup;
  BSE::CWorkLimit::SAccount m_work = BSE::CWorkLimit::GetAccount();

  CResources m_resources;
  std::optional<CImageRenderer::CStateScope> m_scope;
  std::optional<PDFDOC::CContentStreamParser> m_interpreter;  // until the content has ended
};

}  // namespace PDF
