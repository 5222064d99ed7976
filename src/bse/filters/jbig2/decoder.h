// Decodes the pages of JBIG2 data (ITU-T T.88).
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "bse/filters/jbig2/page_format.h"
#include "bse/filters/jbig2/segment_list.h"

namespace JBIG2 {

// Pages count from 0 and must exist. Faults are reported as BSE::CJBIG2Error and cost their own segment: a page shows
// everything that could be decoded.
class CDecoder {
public:
  // globals: segments that stand before the others, or null.
  CDecoder(std::shared_ptr<CSegmentList> globals, BSE::CByteArray data, BSE::IErrorContext* errorContext);

  int GetPageCount() const { return static_cast<int>(m_pages.size()); }
  SPageFormat GetPageFormat(int page) const;
  // Nothing when the page is too large.
  std::optional<CBitmap> DecodePage(int page);

private:
  // Those of the page and those that serve all pages, in their order.
  std::vector<SSegment*> GetSegments(int page) const;

  std::shared_ptr<CSegmentList> m_globals;
  CSegmentList m_own;
  std::vector<SSegment*> m_segments;     // of both lists
  std::vector<const SSegment*> m_pages;  // the page information of each
  int64_t m_dataSize = 0;
  BSE::IErrorContext* m_errorContext;
};

}  // namespace JBIG2
