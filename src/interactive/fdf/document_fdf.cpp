// What CDocument does about FDF files.
#include "bse/stream/filter.h"
#include "interactive/fdf/merger.h"

namespace PDF {

bool CDocument::OpenMerged(BSE::IStream* input, BSE::IStream* pdf, const CTextString& password) {
  // What is no FDF file either stays a faulty PDF file, with the report that it has got.
  FDF::CFile fdf(pdf ? m_errorContext : nullptr);
  if (!fdf.Open(input)) return false;
  fdf.SetParentContext(m_errorContext);
  const CStreamPtr merged = pdf ? FDF::CMerger::Merge(&fdf, pdf, password) : FDF::CMerger::Merge(&fdf, password);
  m_isModified = merged && m_file->Open(CStreamPtr(new BSE::CDelegateFilter(merged, fdf.GetFileName())));
  return m_isModified;
}

}  // namespace PDF
