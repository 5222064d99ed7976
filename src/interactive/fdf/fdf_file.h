// An FDF file: a few objects in the syntax of PDF, which name a PDF document and carry annotations for its pages.
#pragma once

#include "pdf/file/file.h"

namespace FDF {

// It has no cross references: it is searched when it is opened, and gets only a trailer when it is closed.
class CFile : public PDF::CFile {
public:
  using PDF::CFile::CFile;

  bool Open(BSE::IStream* stream, bool keepSource = false) override;
  // Writes the header. Only the output counts.
  bool Create(BSE::IStream* output, const PDF::CString& = {}, bool = false, bool = false) override;
  PDF::CObjectPtr GetFDF() const { return GetRoot()["FDF"]; }

  // Makes a created file hold the markup annotations of a PDF file, without their appearances unless they are stamps.
  bool ExportAnnotations(PDF::CFile* pdf);

protected:
  bool IsUsableRoot(const PDF::CObjectPtr& root) const override { return root["FDF"]->IsDictionary(); }
  std::unique_ptr<PDF::CFileWriter> CreateWriter() override;
};

}  // namespace FDF
