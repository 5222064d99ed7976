// Lays the annotations of an FDF file over the pages of its PDF document. Values of form fields are not applied.
#pragma once

#include <unordered_map>
#include <vector>

#include "edit/copy/document_copier.h"
#include "interactive/fdf/fdf_file.h"

namespace FDF {

// An annotation takes the place of the page's own of the same name, and its pop-up that of the old one's; the others
// follow those of the page. Annotations for pages that the document does not have are left out.
class CMerger : public PDF::CDocumentCopier {
public:
  // Answers the merged document, unencrypted, in a temporary file without a name; null, with a trace, on failure.
  static PDF::CStreamPtr Merge(CFile* fdf, BSE::IStream* pdf, const PDF::CTextString& password);
  // Merges with the PDF document that the FDF file names by a path or address: as it stands, else from that file's
  // folder. The FDF file then has its name.
  static PDF::CStreamPtr Merge(CFile* fdf, const PDF::CTextString& password);

protected:
  bool FillPage(int number, const PDF::CPage& source, PDF::CPage& page) override;
  PDF::CObjectPtr CopyPageEntry(const char* key, const PDF::CObjectPtr& value) override;

private:
  explicit CMerger(CFile* fdf);
  PDF::CStreamPtr Save();

  CFile* m_fdf;
  PDF::CObjectCopier m_annotCopier{nullptr, nullptr};
  std::unordered_map<int64_t, std::vector<PDF::CObjectPtr>> m_annotations;  // by page, from 0
};

}  // namespace FDF
