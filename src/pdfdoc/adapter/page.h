// A page behind the abstract interfaces.
#pragma once

#include "pdfdoc/adapter/content_stream.h"

namespace PDFDOC {

class CPage final : public BSE::CObject, public PDF::CPage, public CContentStream<CContentBase, DOC::IPage> {
public:
  CPage(CDocument* document, const PDF::CPage& page) : PDF::CPage(page), CContentStream(document) {}
  // What was read for the page leaves memory.
  ~CPage() override;

  bool IsValid() const override { return true; }

  void GetMediaBox(BSE::CRect& box) override;
  bool GetCropBox(BSE::CRect& box) override { return PDF::CPage::GetCropBox(box); }
  bool GetTrimBox(BSE::CRect& box) override { return PDF::CPage::GetTrimBox(box); }
  bool GetBleedBox(BSE::CRect& box) override { return PDF::CPage::GetBleedBox(box); }
  bool GetArtBox(BSE::CRect& box) override { return PDF::CPage::GetArtBox(box); }
  int GetRotate() override { return PDF::CPage::GetRotate(); }
  double GetUserUnit() override { return PDF::CPage::GetUserUnit(); }
  void SetMediaBox(const BSE::CRect& box) override { PDF::CPage::SetMediaBox(box); }
  void SetCropBox(const BSE::CRect& box) override { PDF::CPage::SetCropBox(box); }
  void SetTrimBox(const BSE::CRect& box) override { PDF::CPage::SetTrimBox(box); }
  void SetBleedBox(const BSE::CRect& box) override { PDF::CPage::SetBleedBox(box); }
  void SetArtBox(const BSE::CRect& box) override { PDF::CPage::SetArtBox(box); }
  void SetRotate(int degrees) override;
  void SetUserUnit(double points) override;
  // A page has no metadata, and takes none.
  BSE::CObjectPtr<DOC::IExtractor<DOC::CMetadataEntry>> CreateMetadataExtractor(BSE::IErrorContext* context) override;
  BSE::CObjectPtr<DOC::IGenerator<DOC::CMetadataEntry>> CreateMetadataGenerator() override;
  bool AddToDocument() override;

  // The first call decides. A dictionary that is created begins with what the page has inherited.
  PDF::CResources* GetResources(bool create) override;
  BSE::CObjectPtr<BSE::IStream> GetContentStream() override;
  BSE::CMatrix GetMatrix() override { return {}; }
  // Appended in a file that is being updated; else it replaces the content.
  bool SetContent(BSE::IStream* content) override;
  void SetReplacesContent() { m_replacesContent = true; }  // in such a file too
  bool IsColored() override { return true; }
  bool IsKnockout() override { return GetGroup()["K"]->GetBooleanValue(); }
  void SetContextDependency(uint32_t) override {}

private:
  const PDF::CObjectPtr& GetDictionary() const { return *this; }

  PDF::CResources m_resources;
  bool m_replacesContent = false;
};

class CPageExtractor final : public BSE::CObject, public DOC::IExtractor<BSE::CObjectPtr<DOC::IPage>> {
public:
  explicit CPageExtractor(CDocument* document) : m_document(document) {}

  void Reset() override { m_number = 0; }
  BSE::CObjectPtr<DOC::IPage> GetNext() override;
  bool HasStoppedEarly() const override { return m_isMissing; }

private:
  CDocument* m_document;
  int m_number = 0;
  bool m_isMissing = false;  // the page that was asked for last, although the file promises it
};

}  // namespace PDFDOC
