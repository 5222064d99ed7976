// The document's own object for a page, which holds its annotations. There is one for each page that was handed out.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CAnnotation;
class CDocument;

class CPage_new : public CSemanticObject {
public:
  CPage_new() = default;
  ~CPage_new() override;

  using CSemanticObject::Load;
  virtual bool Load(const CObjectPtr& page, CDocument* document);
  // Writes the list of annotations back into the page.
  PDF::CObject* Serialize(CDocument* document) override;

  int GetPageNumber() const { return m_pageNumber; }  // from 1; 0 when it is not known
  void SetPageNumber(int number) { m_pageNumber = number; }
  CDocument* GetDocument() const { return m_document; }
  void DetachDocument();

  bool GetMediaBox(BSE::CRect& box) const;
  bool GetCropBox(BSE::CRect& box) const;
  int GetRotate() const;
  int TransformRect(const BSE::CRect& in, BSE::CRect& out, bool inverse) const;

  // Made from the page's "Annots" on first use; entries that are no annotations are left out.
  int GetAnnotationCount();
  CAnnotation* GetAnnotation(int index);
  // Both change the page's dictionary at once. False for null, and when the annotation cannot be serialized.
  bool AddAnnotation(CAnnotation* annotation);
  bool RemoveAnnotation(CAnnotation* annotation);

private:
  void LoadAnnotations();
  bool SaveAnnotations();

  CDocument* m_document = nullptr;
  int m_pageNumber = 0;
  CObjectPtr m_annots;
  std::vector<BSE::CObjectPtr<BSE::IObject>> m_annotations;
  bool m_hasLoadedAnnotations = false;
};

}  // namespace PDF
