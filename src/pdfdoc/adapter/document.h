// A PDF document behind the abstract interfaces: one to read, or one in whose file resources and pages are made.
//
// Pages, extractors, generators and resources refer to it without counting, and must not outlive it. Each creating
// operation is defined beside the adapter that it makes; those for fonts and content in the rooms above.
#pragma once

#include "doc/document.h"
#include "doc/resource_container.h"
#include "edit/creator/creator.h"
#include "pdf/document/resources.h"
#include "pdf/object/make.h"
#include "pdfdoc/adapter/error_context_plug.h"
#include "pdfdoc/adapter/resources.h"

namespace PDFDOC {

class IContent;

// A base, since the creator reports to the plug from its first moment to its last.
struct SPlugHolder {
  BSE::CObjectPtr<CErrorContextPlug> m_plug;
};

// SPlugHolder must stay the first base. Bases are built in the order listed and destroyed in
// reverse, so the plug exists before CCreator is given its pointer and is released after CCreator
// has gone.
class CDocument : private SPlugHolder,
                  public PDF::CCreator,
                  public CResources,
                  public BSE::CObject,
                  public DOC::IDocument,
                  public DOC::IResourceContainer {
public:
  template <class T>
  using CPtr = BSE::CObjectPtr<T>;

  // The plug is held by a counted reference, and CCreator gets the same pointer. NewDocument makes
  // a separate plug for each document, so diverting the reports of one leaves the others alone.
  explicit CDocument(CErrorContextPlug* plug);
  // Clears the adapters in its body, while the members and bases of the document to which they
  // refer without counting still exist.
  ~CDocument() override;

  // Opens a document to read. When that fails, the last error reported is thrown.
  static CPtr<CDocument> OpenDocument(BSE::IStream* input, const PDF::CTextString& password);
  // Also throws when the file itself can't be opened. That error comes from a handler of its own,
  // since there is no document yet whose plug could be diverted.
  static CPtr<CDocument> OpenDocument(const char* fileName, const PDF::CTextString& password);
  // A document without a file yet: Create gives it one.
  static CPtr<CDocument> NewDocument();

  bool IsValid() const override { return IsOpen(); }
  bool Close() override;
  // To receive the document's reports for a while, build a CErrorContextPlug::CConnection on this
  // with a context that outlives the connection. OpenDocument does so.
  CErrorContextPlug& GetPlug() const { return *m_plug; }
  // The object that stands for a resource of this document; null for none, and for a resource of any other.
  PDF::CObjectPtr GetObjectOf(DOC::IResource* resource) const;
  // Null for a null argument, for a colour space of another class and for one of another document.
  // GetObjectOf falls back on it for resources that are no CObjectAdapter.
  PDF::CColorSpace* GetOwnColorSpace(DOC::IColorSpace* space) const;

  // DOC::IDocument
  CPtr<DOC::IExtractor<CPtr<DOC::IPage>>> CreatePageExtractor() override;
  CPtr<DOC::IExtractor<DOC::CMetadataEntry>> CreateMetadataExtractor(BSE::IErrorContext* context) override;
  using CCreator::CreatePage;
  // Declaring this overload would hide those of CCreator from callers; the using-declaration above
  // keeps both visible.
  CPtr<DOC::IPage> CreatePage(const BSE::CRect& mediaBox) override;
  CPtr<DOC::IGenerator<DOC::CMetadataEntry>> CreateMetadataGenerator() override;
  // Unlocks the glyph dictionary before flushing it, because the lock keeps it from being written.
  // A second call finds it unlocked and does nothing; the next use of the dictionary locks it
  // again and marks it as changed.
  void ReleaseSharedResources() override;

  // DOC::IResourceContainer
  void GetId(std::u16string& id) override { id = m_id; }
  // The key is the resource's address in hexadecimal, such as 0x7f10, so it tells resources apart
  // only while they are alive. The result is false, and key stays as it was, for null and for
  // kinds that aren't shared, such as paths and inline images.
  bool GetResourceKey(DOC::IResource* resource, std::u16string& key) override;

  CPtr<DOC::ISoftMask> CreateSoftMask(const BSE::CMatrix& matrix, DOC::ITransparencyGroup* group, int subtype,
                                      DOC::IFunction* transfer) override;

  CPtr<DOC::IDeviceColorSpace> GetDeviceColorSpace(DOC::EColorFamily family) override;
  // Without a profile the result is the alternate.
  CPtr<DOC::IColorSpace> CreateIccBasedColorSpace(BSE::IStream* profile, DOC::IColorSpace* alternate,
                                                  CNumbers ranges = {}) override;
  CPtr<DOC::IColorSpace> CreateCalGrayColorSpace(CNumbers whitePoint, CNumbers blackPoint, double gamma) override;
  CPtr<DOC::IColorSpace> CreateCalRgbColorSpace(CNumbers whitePoint, CNumbers blackPoint, CNumbers gamma,
                                                CNumbers matrix) override;
  CPtr<DOC::IColorSpace> CreateLabColorSpace(CNumbers whitePoint, CNumbers blackPoint, CNumbers range) override;
  CPtr<DOC::IColorSpace> CreateIndexedColorSpace(std::span<const unsigned char> lookup,
                                                 DOC::IColorSpace* base) override;
  CPtr<DOC::ISeparationColorSpace> CreateSeparationColorSpace(const char* colorant, DOC::IColorSpace* alternate,
                                                              DOC::IFunction* tintTransform) override;
  CPtr<DOC::INChannelColorSpace> CreateDeviceNColorSpace(CNames colorants, DOC::IColorSpace* alternate,
                                                         DOC::IFunction* tintTransform, DOC::IColorSpace* process,
                                                         CNames processComponents) override;

  CPtr<DOC::IPath> CreatePath() override;

  // Few encoded bytes make an inline image, where that is allowed and the content can hold all that it needs.
  CPtr<DOC::IImage> CreateImage(int width, int height, int bitsPerComponent, DOC::IColorSpace* space,
                                DOC::IImageCompression* compression, BSE::IStream* encoded, BSE::IStream* samples,
                                DOC::CMask* mask, const DOC::CColor* matte, bool neverInline) override;
  // Takes either encoded data, already in the form that the compression names, or samples, which
  // are stored through its filter. Encoded data win when both are given; without usable data the
  // result is null. An inverted mask gets a Decode array of 1 and 0.
  CPtr<DOC::IImageMask> CreateImageMask(int width, int height, DOC::IImageCompression* compression,
                                        BSE::IStream* encoded, BSE::IStream* samples, bool inverted,
                                        bool neverInline) override;
  // Image creation understands compressions that derive from CImageCompression. With any other it
  // ignores the encoded data and falls back on the samples.
  CPtr<DOC::IImageCompression> CreateJpegCompression(int colorTransform) override;
  CPtr<DOC::IImageCompression> CreateGenericDataCompression(int kind, int predictor, int colors, int bitsPerComponent,
                                                            int columns, bool earlyChange) override;
  CPtr<DOC::IImageCompression> CreateCcittFaxCompression(int k, unsigned flags, int columns) override;
  CPtr<DOC::IJbig2Compression> CreateJbig2Compression(BSE::IStream* globals) override;
  CPtr<DOC::IImageCompression> CreateJpeg2000Compression() override;

  CPtr<DOC::ITransparencyGroup> CreateTransparencyGroup(const BSE::CRect& box, const BSE::CMatrix& matrix,
                                                        DOC::IColorSpace* space, unsigned flags) override;
  CPtr<DOC::ITilingPattern> CreateTilingPattern(bool colored, int tilingType, const BSE::CRect& box,
                                                const BSE::CMatrix& matrix, double xStep, double yStep) override;
  CPtr<DOC::IPattern> CreateShadingPattern(DOC::IShading* shading, const BSE::CMatrix& matrix) override;
  CPtr<DOC::IShading> CreateMeshShading(int type, DOC::IColorSpace* space, int bitsPerCoordinate, int bitsPerComponent,
                                        int bitsPerFlag, BSE::IStream* vertices) override;
  CPtr<DOC::IShading> CreateFunctionBasedShading(DOC::IColorSpace* space, const BSE::CRect& domain,
                                                 const BSE::CMatrix& matrix, DOC::IFunction* function) override;
  CPtr<DOC::IShading> CreateGradientShading(int type, DOC::IColorSpace* space, DOC::IFunction* function,
                                            BSE::CPoint start, double startRadius, BSE::CPoint end, double endRadius,
                                            double t0, double t1, bool extendStart, bool extendEnd) override;

  CPtr<DOC::IFont> CreateSimpleFont(const std::u16string& name, const DOC::CFontDescription& description,
                                    DOC::ISimpleEncoding* encoding, DOC::IToUnicode* toUnicode, int programKind,
                                    BSE::IStream* program, const DOC::CWidthTable& widths, bool embed) override;
  CPtr<DOC::IFont> CreateCidKeyedFont(const std::u16string& name, const DOC::CFontDescription& description,
                                      DOC::ICmapEncoding* encoding, DOC::IToUnicode* toUnicode, int programKind,
                                      BSE::IStream* program, const DOC::CWidthTable& widths,
                                      const DOC::CVerticalMetricsTable& verticalMetrics,
                                      const DOC::CCidSystemInfo& systemInfo, std::span<const uint16_t> cidToGlyph,
                                      bool embed) override;
  CPtr<DOC::IFont> CreateType3Font(const std::u16string& name, const DOC::CFontDescription& description,
                                   DOC::ISimpleEncoding* encoding, DOC::IToUnicode* toUnicode,
                                   const DOC::CWidthTable& widths, const BSE::CRect& box,
                                   const BSE::CMatrix& matrix) override;
  CPtr<DOC::ICharProc> CreateCharProc(const char* glyphName, bool colored, const BSE::CRect& box,
                                      double width) override;
  CPtr<DOC::IToUnicode> CreateToUnicode(BSE::IStream* cmap, DOC::IToUnicode* base) override;
  CPtr<DOC::IToUnicode> GetStandardToUnicode(const char* name) override;
  CPtr<DOC::IPredefinedSimpleEncoding> GetPredefinedSimpleEncoding(int kind) override;
  CPtr<DOC::ISimpleEncoding> CreateDifferenceEncoding(CNames glyphNames, DOC::IPredefinedSimpleEncoding* base) override;
  CPtr<DOC::ICmapEncoding> GetStandardCmapEncoding(const char* name) override;
  CPtr<DOC::ICustomCmapEncoding> CreateCustomCmapEncoding(const char* name, BSE::IStream* cmap,
                                                          DOC::ICmapEncoding* base, bool vertical,
                                                          const DOC::CCidSystemInfo& systemInfo) override;

  // The samples are copied before this returns, so their stream need not outlive the call.
  CPtr<DOC::IFunction> CreateSampledFunction(CNumbers domain, CNumbers range, std::span<const int> size,
                                             int bitsPerSample, int order, CNumbers encode, CNumbers decode,
                                             BSE::IStream* samples) override;
  CPtr<DOC::IFunction> CreateExponentialFunction(CNumbers domain, CNumbers range, CNumbers c0, CNumbers c1,
                                                 double exponent) override;
  CPtr<DOC::IFunction> CreateStitchingFunction(CNumbers domain, CNumbers range, CFunctions functions, CNumbers bounds,
                                               CNumbers encode) override;
  CPtr<DOC::IFunction> CreatePostScriptFunction(CNumbers domain, CNumbers range, BSE::IStream* program) override;
  // A list of one gives back that very function, without an array around it. A member of another
  // document makes the result null.
  CPtr<DOC::IFunction> CreateArrayFunction(CFunctions functions) override;

private:
  // Left incomplete here, which suffices for a return type in a declaration. The definition stands
  // with the code for images, where it is used.
  struct SNewImage;

  // A new numbered dictionary; and a stream whose data are compressed. Null data are none.
  PDF::CObjectPtr NewObject(PDF::CEntries entries = {});
  PDF::CObjectPtr NewStream(PDF::CEntries entries, BSE::IStream* data);
  // A stream whose content is yet to come: a space until then.
  PDF::CObjectPtr NewContentStream(PDF::CEntries entries);
  // The dictionary that all created glyph procedures and Type 3 fonts share.
  PDF::CResources& GetGlyphResources();

  // Callers ask for this array first, before they create an object, so that a refusal leaves
  // nothing behind in the file.
  PDF::CObjectPtr GetFunctionArray(CFunctions functions) const;
  // Reads the new object back through PDF::CFunction, so a created function is evaluated by the
  // same classes as one that was read. The members become the list that GetFunctions returns,
  // which spares making new adapters for them.
  CPtr<DOC::IFunction> AdaptNewFunction(const PDF::CObjectPtr& object, CFunctions members = {});
  PDF::CColorSpace* CreateTintColorSpace(const char* family, const PDF::CObjectPtr& names, DOC::IColorSpace* alternate,
                                         DOC::IFunction* tintTransform, const PDF::CObjectPtr& attributes);
  // mayBeInline is a permission only: the image becomes inline when encoded data are given, take
  // at most 255 bytes and have either no compression or one that allows it.
  SNewImage CreateImageObject(int width, int height, DOC::IImageCompression* compression, BSE::IStream* encoded,
                              BSE::IStream* samples, bool mayBeInline);
  // components is the number of colour components of the image; a colour key is cut to that many
  // pairs. The matte matters for soft masks alone.
  void WriteMask(const PDF::CObjectPtr& image, const DOC::CMask& mask, int components, const DOC::CColor* matte);

  // Defined in pdfdoc/fonts.
  PDF::CObjectPtr GetCmapEncodingObject(DOC::ICmapEncoding* encoding) const;
  PDF::CObjectPtr CreateFontDescriptor(const std::u16string& name, const DOC::CFontDescription& description);
  PDF::CObjectPtr CreateCidToGidMap(std::span<const uint16_t> glyphs);
  void EmbedFontProgram(const PDF::CObjectPtr& descriptor, const std::string& filter, int kind, BSE::IStream* program,
                        uint32_t use);

  // Made anew for each object, so the same file opened twice has two ids.
  std::u16string m_id;
  // Null until GetGlyphResources is first called, then locked until ReleaseSharedResources. Close
  // detaches it, so that it isn't carried over to another file.
  PDF::CResources m_glyphResources;
  std::unordered_map<std::string, PDF::CObjectPtr> m_fontPrograms;  // the streams that were embedded, by their digests
};

}  // namespace PDFDOC
