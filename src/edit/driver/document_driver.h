// Copies documents, pages, operators and resources from one implementation of the abstract interfaces into another.
// Everything is read through its interface and made anew from its parameters; what the source shares, the target
// shares.
//
// A resource that can't be copied is reported once and gives null. That costs what cannot do without it (the operator
// that paints it, the colour space that stands on it) and nothing else. Failures of pages and documents are thrown.
//
// The target must outlive the driver, or the binding of another pair. The class has one source file for each family of
// resources.
#pragma once

#include <functional>

#include "bse/error_context.h"
#include "doc/document.h"
#include "doc/operator.h"
#include "edit/driver/resource_map.h"

namespace DOC {

class IDocumentSource : public virtual BSE::IObject {
public:
  virtual BSE::CObjectPtr<IExtractor<BSE::CObjectPtr<IDocument>>> CreateDocumentExtractor(
      BSE::IErrorContext* context) = 0;
};

class CDocumentDriver {
public:
  template <class T>
  using CPtr = BSE::CObjectPtr<T>;
  using CContainer = IResourceContainer*;

  // The context may be null.
  explicit CDocumentDriver(BSE::IErrorContext* context) : m_context(context) {}
  BSE::IErrorContext* GetErrorContext() const { return m_context; }
  // False once a resource could not be copied, or a source's pages or content have ended early. What the
  // interfaces cannot say (layers, a page's group) is never copied, and does not count.
  bool IsComplete() const { return m_isComplete; }

  // Each document of the source goes into a new, empty one from the factory.
  void CopyDocuments(IDocumentSource* source, const std::function<CPtr<IDocument>()>& factory);
  // Pages and metadata. After a failure the target has the pages that were complete.
  void CopyDocument(IDocument* source, IDocument* target);
  void CopyPages(IExtractor<CPtr<IPage>>* pages, IDocument* target);
  // Into a page that has just been created, which is then added to its document.
  void CopyPage(IPage* source, IPage* target);
  // Binds the documents of the two.
  void CopyContent(IContentStream* source, IContentStream* target);

  // Names the pair that all calls below are given. Copies are remembered until another pair is bound.
  void SetContainers(CContainer source, CContainer target);

  // The operator with the target's resources, or one of type None.
  COperator CopyOperator(COperator op, CContainer source, CContainer target);
  // Replaces the resources in place; one that fails becomes null.
  void CopyPaint(CPaint& paint, CContainer source, CContainer target);
  void CopyTransparencyState(CTransparencyState& state, CContainer source, CContainer target);
  void CopyFunctionRefs(CTransferFunctions& functions, CContainer source, CContainer target);

  // The one copy of a resource that may be shared, else a new one.
  CPtr<IResource> CopyResource(IResource* resource, CContainer source, CContainer target);
  // CopyResource, as the kind that it is; null when the copy is of another.
  template <class T>
  CPtr<T> CopyAs(T* resource, CContainer source, CContainer target) {
    return dynamic_cast<T*>(CopyResource(resource, source, target).Get());
  }

  // Always a new copy, of any kind or of a known one. What it depends on is shared.
  CPtr<IResource> CreateResourceCopy(IResource* resource, CContainer source, CContainer target);
  CPtr<IColorSpace> CopyColorSpace(IColorSpace* space, CContainer source, CContainer target);
  CPtr<IPath> CopyPath(IPath* path, CContainer source, CContainer target);
  CPtr<IImage> CopyImage(IImage* image, CContainer source, CContainer target);
  CPtr<IImageMask> CopyImageMask(IImageMask* mask, CContainer source, CContainer target);
  CPtr<IImageCompression> CopyImageCompression(IImageCompression* compression, CContainer source, CContainer target);
  CPtr<ITransparencyGroup> CopyTransparencyGroup(ITransparencyGroup* group, CContainer source, CContainer target);
  CPtr<ISoftMask> CopySoftMask(ISoftMask* mask, CContainer source, CContainer target);
  CPtr<IPattern> CopyPattern(IPattern* pattern, CContainer source, CContainer target);
  // Shadings are the one kind whose failures are thrown on.
  CPtr<IShading> CopyShading(IShading* shading, CContainer source, CContainer target);
  CPtr<IFont> CopyFont(IFont* font, CContainer source, CContainer target);
  CPtr<IToUnicode> CopyToUnicode(IToUnicode* map, CContainer source, CContainer target);
  CPtr<ISimpleEncoding> CopySimpleEncoding(ISimpleEncoding* encoding, CContainer source, CContainer target);
  CPtr<ICmapEncoding> CopyCmapEncoding(ICmapEncoding* encoding, CContainer source, CContainer target);
  CPtr<IFunction> CopyFunction(IFunction* function, CContainer source, CContainer target);
  CPtr<ICharProc> CopyCharProc(ICharProc* procedure, CContainer source, CContainer target);

private:
  // Runs `make` and completes the resource that it answers. An error that is thrown meanwhile is reported.
  template <class Make>
  auto Complete(Make make) -> decltype(make()) {
    try {
      auto copy = make();
      if (copy) copy->Finalize();
      return copy;
    } catch (const BSE::CContextError* error) {
      if (error == BSE::GetOutOfMemoryError()) throw;
      BSE::ReportCaught(m_context, error);
      return nullptr;
    }
  }
  // Copies what a resource can do without: none is no failure.
  template <class T>
  CPtr<T> CopyOptional(T* resource, CContainer source, CContainer target) {
    return resource ? CopyAs(resource, source, target) : nullptr;
  }
  std::nullptr_t ReportUnsupported(const char* feature);
  template <class T>
  void CopyMetadata(T* source, T* target);

  // All below leave completing to their caller.
  // copy_content: false drops the operator.
  void CopyPaintState(CPaintState& state, CContainer source, CContainer target);
  void CopyPathOperator(CPathPaint& path, CContainer source, CContainer target);
  bool CopyImageOperator(CImageOperation& image, CContainer source, CContainer target);
  bool CopyImageMaskOperator(CImageMaskOperation& mask, CContainer source, CContainer target);
  bool CopyGroupOperator(CFormOperation& form, CContainer source, CContainer target);
  bool CopyShadingOperator(CShadingOperation& shading, CContainer source, CContainer target);
  void CopyTextOperator(CTextRunList& text, CContainer source, CContainer target);

  // copy_color_spaces
  CPtr<IColorSpace> CopyDeviceColorSpace(IDeviceColorSpace* space, CContainer target);
  CPtr<IColorSpace> CopyCalGrayColorSpace(ICalGrayColorSpace* space, CContainer target);
  CPtr<IColorSpace> CopyCalRGBColorSpace(ICalRGBColorSpace* space, CContainer target);
  CPtr<IColorSpace> CopyLabColorSpace(ILabColorSpace* space, CContainer target);
  CPtr<IColorSpace> CopyICCBasedColorSpace(IICCBasedColorSpace* space, CContainer source, CContainer target);
  CPtr<IColorSpace> CopyIndexedColorSpace(IIndexedColorSpace* space, CContainer source, CContainer target);
  CPtr<IColorSpace> CopySeparationColorSpace(ISeparationColorSpace* space, CContainer source, CContainer target);
  CPtr<IColorSpace> CopyNChannelColorSpace(INChannelColorSpace* space, CContainer source, CContainer target);

  // copy_functions
  CPtr<IFunction> CopySampledFunction(ISampledFunction* function, CContainer target);
  CPtr<IFunction> CopyExponentialFunction(IExponentialFunction* function, CContainer target);
  CPtr<IFunction> CopyStitchingFunction(IStitchingFunction* function, CContainer source, CContainer target);
  CPtr<IFunction> CopyPostScriptFunction(IPostScriptFunction* function, CContainer target);
  CPtr<IFunction> CopyArrayFunction(IArrayFunction* function, CContainer source, CContainer target);
  bool CopyMembers(IFunction::CList& functions, CContainer source, CContainer target);

  // copy_images
  struct SImageData;
  SImageData CopyImageData(IImageBase* image, CContainer source, CContainer target);
  CPtr<CMask> CopyMask(const CMask* mask, CContainer source, CContainer target);
  CPtr<IImageCompression> CopyJpegCompression(IJpegCompression* jpeg, CContainer target);
  CPtr<IImageCompression> CopyGenericDataCompression(IGenericDataCompression* generic, CContainer target);
  CPtr<IImageCompression> CopyCcittFaxCompression(ICcittFaxCompression* fax, CContainer target);
  CPtr<IImageCompression> CopyJbig2Compression(IJbig2Compression* jbig2, CContainer target);
  CPtr<IImageCompression> CopyJpeg2000Compression(CContainer target);

  // copy_patterns
  CPtr<IPattern> CopyTilingPattern(ITilingPattern* pattern, CContainer target);
  CPtr<IPattern> CopyShadingPattern(IShadingPattern* pattern, CContainer source, CContainer target);
  CPtr<IShading> CopyMeshShading(IMeshShading* shading, CContainer source, CContainer target);
  CPtr<IShading> CopyFunctionBasedShading(IFunctionBasedShading* shading, CContainer source, CContainer target);
  CPtr<IShading> CopyGradientShading(IGradientShading* shading, CContainer source, CContainer target);

  // copy_fonts
  struct SFontBasics;
  CPtr<BSE::IStream> OpenFontFile(const IStreamFont& font);
  CPtr<IFont> CopyType3Font(IType3Font* font, const SFontBasics& basics, CContainer source, CContainer target);
  CPtr<IFont> CopySimpleFont(ISimpleStreamFont* font, const SFontBasics& basics, CContainer source, CContainer target);
  CPtr<IFont> CopyCidKeyedFont(ICidKeyedStreamFont* font, const SFontBasics& basics, CContainer source,
                               CContainer target);
  CPtr<ISimpleEncoding> CopyPredefinedSimpleEncoding(IPredefinedSimpleEncoding* encoding, CContainer target);
  CPtr<ISimpleEncoding> CopyDifferenceEncoding(IDifferenceEncoding* encoding, CContainer source, CContainer target);
  CPtr<ICmapEncoding> CopyStandardCmapEncoding(IStandardCmapEncoding* encoding, CContainer target);
  CPtr<ICmapEncoding> CopyCustomCmapEncoding(ICustomCmapEncoding* encoding, CContainer source, CContainer target);

  BSE::IErrorContext* m_context;
  CResourceMap m_copies;
  std::u16string m_sourceId, m_targetId;
  bool m_isComplete = true;
};

}  // namespace DOC
