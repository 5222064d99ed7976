// What a document does about its metadata as long as it knows no XMP: it leaves the packet alone.
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

int CDocument::ReadPdfAIdentification() { return 0; }

bool CDocument::PrepareMetadata() {
  if (m_file->GetInfo()->IsDictionary()) return true;
  m_file->SetInfo(m_file->CreateObject());
  return m_file->GetInfo()->SetValueObject(MakeDictionary());
}

}  // namespace PDF
