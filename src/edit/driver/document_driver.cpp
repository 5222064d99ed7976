// The frame of the driver: documents and pages, the bound pair, and the choice of a copier.
#include "edit/driver/document_driver.h"

#include "bse/error_codes.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "doc/metadata_entry.h"

namespace DOC {

void CDocumentDriver::CopyDocuments(IDocumentSource* source, const std::function<CPtr<IDocument>()>& factory) {
  // The copies go before the document that they are in.
  struct SUnbind {
    // Runs at the end of each turn, also when CopyDocument throws.
    ~SUnbind() { copies.SetKeySource(nullptr); }
    CResourceMap& copies;
  };
  const auto documents = source->CreateDocumentExtractor(m_context);
  while (const CPtr<IDocument> document = documents->GetNext()) {
    const CPtr<IDocument> target = factory();
    if (!target) BSE::Throw(BSE::UnknownError);
    // Declared after target and so destroyed before it: the order of these two lines is what frees
    // the copies first.
    const SUnbind unbind{m_copies};
    CopyDocument(document, target);
  }
}

template <class T>
void CDocumentDriver::CopyMetadata(T* source, T* target) {
  const auto entries = source->CreateMetadataExtractor(m_context);
  // No extractor means no metadata, which is not a loss.
  if (!entries) return;
  const auto generator = target->CreateMetadataGenerator();
  // The entry is moved away in each turn and assigned anew before it is looked at again. An entry
  // of kind None ends the list.
  for (CMetadataEntry entry; (entry = entries->GetNext()).kind != CMetadataEntry::None;)
    generator->Add(std::move(entry));
}

void CDocumentDriver::CopyDocument(IDocument* source, IDocument* target) {
  CopyPages(source->CreatePageExtractor(), target);
  CopyMetadata(source, target);
  // Comes after the pages and the metadata, when nothing more is added that could use what the
  // pages share.
  target->ReleaseSharedResources();
}

void CDocumentDriver::CopyPages(IExtractor<CPtr<IPage>>* pages, IDocument* target) {
  for (int number = 1; const CPtr<IPage> page = pages->GetNext(); ++number) {
    BSE::Trace("D", "doc driver", "Copy page %d", number);
    BSE::CRect box;
    page->GetMediaBox(box);
    const CPtr<IPage> copy = target->CreatePage(box);
    if (!copy) BSE::Throw(BSE::UnknownError);
    CopyPage(page, copy);
  }
  // GetNext answers null at the end and after breaking off alike; only this question tells the two
  // apart.
  if (pages->HasStoppedEarly()) m_isComplete = false;
}

void CDocumentDriver::CopyPage(IPage* source, IPage* target) {
  BSE::CRect box;
  // One variable serves all four boxes. A setter runs only if its getter answered true, so a box
  // left over from the line before is never passed on.
  if (source->GetCropBox(box)) target->SetCropBox(box);
  if (source->GetTrimBox(box)) target->SetTrimBox(box);
  if (source->GetBleedBox(box)) target->SetBleedBox(box);
  if (source->GetArtBox(box)) target->SetArtBox(box);
  target->SetRotate(source->GetRotate());
  target->SetUserUnit(source->GetUserUnit());
  {
    const BSE::CWorkLimit limit(0);  // of the content only: the page is added even if none is left
    CopyContent(source, target);
    // Asked while the limit is still in force. It ends with this block, so the metadata below are
    // not counted against it.
    if (limit.WasReached()) {
      BSE::CWorkLimit::ReportLoss(m_context, "Copy page");
      m_isComplete = false;
    }
  }
  CopyMetadata(source, target);
  // Last of all, so a page whose copying throws never gets into the document.
  target->AddToDocument();
}

void CDocumentDriver::SetContainers(CContainer source, CContainer target) {
  std::u16string sourceId, targetId;
  source->GetId(sourceId);
  target->GetId(targetId);
  // Containers are compared by their ids, not by address, so another object for the same document
  // keeps the copies. The key source is tested too: after CopyDocuments has unbound it, even equal
  // ids must bind again.
  if (m_copies.GetKeySource() && sourceId == m_sourceId && targetId == m_targetId) return;
  m_copies.SetKeySource(source);
  m_sourceId = std::move(sourceId);
  m_targetId = std::move(targetId);
}

BSE::CObjectPtr<IResource> CDocumentDriver::CopyResource(IResource* resource, CContainer source, CContainer target) {
  // This is what makes sharing work: a second use of a resource gets the first one's copy.
  if (IResource* known = m_copies.Find(resource)) return known;
  // Holds until this method returns, so it covers everything that is copied for the resource. A
  // form that paints itself comes back here, finds no mark and is refused instead of recursing
  // without end.
  const CResourceMap::CInProgress mark(m_copies, resource);
  CPtr<IResource> copy = mark ? CreateResourceCopy(resource, source, target)
                              : ReportUnsupported("resource nested in itself or too deeply");
  // Only a copy that was made goes into the map. Each failure that comes back as null lowers the
  // flag here, so the copiers needn't.
  if (copy)
    m_copies.Add(resource, copy);
  else
    m_isComplete = false;
  return copy;
}

BSE::CObjectPtr<IResource> CDocumentDriver::CreateResourceCopy(IResource* resource, CContainer source,
                                                               CContainer target) {
  CPtr<IResource> copy;
  // T comes from the copier's signature, so the cast and the call always fit together. The answer
  // is whether the kind matched, not whether the copy succeeded: a failed image is not tried as
  // another kind or reported as unknown.
  const auto tryAs = [&]<class T>(CPtr<T> (CDocumentDriver::*copier)(T*, CContainer, CContainer)) {
    T* typed = dynamic_cast<T*>(resource);
    if (typed) copy = (this->*copier)(typed, source, target).Get();
    return typed != nullptr;
  };
  // The fold stops at the first copier whose kind matches, in the order of the list below.
  const auto tryAll = [&](auto... copiers) { return (tryAs(copiers) || ...); };
  using D = CDocumentDriver;
  if (!tryAll(&D::CopyColorSpace, &D::CopyPath, &D::CopyImage, &D::CopyImageMask, &D::CopyImageCompression,
              &D::CopyTransparencyGroup, &D::CopySoftMask, &D::CopyPattern, &D::CopyShading, &D::CopyFont,
              &D::CopyToUnicode, &D::CopySimpleEncoding, &D::CopyCmapEncoding, &D::CopyFunction, &D::CopyCharProc))
    ReportUnsupported("unknown resource type");
  return copy;
}

// Reports without throwing. The nullptr_t lets a copier return the result as an empty pointer of
// whatever type it answers.
std::nullptr_t CDocumentDriver::ReportUnsupported(const char* feature) {
  BSE::ReportError(m_context, new BSE::CError(BSE::Code::FeatureNotImplemented, "feature", feature));
  return nullptr;
}

}  // namespace DOC
