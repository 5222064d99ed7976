// A document and its pages as those see them who copy or create documents, whatever stores them.
#pragma once

#include "bse/geometry.h"
#include "doc/content_stream.h"

namespace DOC {

class CMetadataEntry;

// The document must outlive its pages.
class IPage : public IContentStream {
public:
  // Throws when the page has none.
  virtual void GetMediaBox(BSE::CRect& box) = 0;
  // The crop box defaults to the media box, the others to the crop box. False leaves the box alone.
  virtual bool GetCropBox(BSE::CRect& box) = 0;
  virtual bool GetTrimBox(BSE::CRect& box) = 0;
  virtual bool GetBleedBox(BSE::CRect& box) = 0;
  virtual bool GetArtBox(BSE::CRect& box) = 0;
  virtual int GetRotate() = 0;       // degrees
  virtual double GetUserUnit() = 0;  // points
  virtual BSE::CObjectPtr<IExtractor<CMetadataEntry>> CreateMetadataExtractor(BSE::IErrorContext* context) = 0;

  virtual void SetMediaBox(const BSE::CRect& box) = 0;
  virtual void SetCropBox(const BSE::CRect& box) = 0;  // widens the media box to contain it
  virtual void SetTrimBox(const BSE::CRect& box) = 0;
  virtual void SetBleedBox(const BSE::CRect& box) = 0;
  virtual void SetArtBox(const BSE::CRect& box) = 0;
  virtual void SetRotate(int degrees) = 0;      // 0 writes nothing
  virtual void SetUserUnit(double points) = 0;  // nor does 1
  virtual BSE::CObjectPtr<IGenerator<CMetadataEntry>> CreateMetadataGenerator() = 0;

  // Appends a page that was created to its document. Throws when that fails.
  virtual bool AddToDocument() = 0;
};

class IDocument : public virtual BSE::IObject {
public:
  virtual BSE::CObjectPtr<IExtractor<BSE::CObjectPtr<IPage>>> CreatePageExtractor() = 0;
  virtual BSE::CObjectPtr<IExtractor<CMetadataEntry>> CreateMetadataExtractor(BSE::IErrorContext* context) = 0;
  // The page is not yet one of the document's pages: see IPage::AddToDocument.
  virtual BSE::CObjectPtr<IPage> CreatePage(const BSE::CRect& mediaBox) = 0;
  virtual BSE::CObjectPtr<IGenerator<CMetadataEntry>> CreateMetadataGenerator() = 0;
  // Writes out the resources that all glyph procedures and Type 3 fonts created so far share.
  virtual void ReleaseSharedResources() = 0;
};

}  // namespace DOC
