// A document as the maker and owner of resources.
//
// Every Create answers null when no resource results. Resources given as arguments must be of this document; null
// stands for none wherever PDF allows the entry to be missing.
#pragma once

#include <span>
#include <string>

#include "bse/geometry.h"
#include "doc/color_space.h"

namespace DOC {

class CCidSystemInfo;
class CFontDescription;
class CMask;
class CVerticalMetricsTable;
class CWidthTable;
class ICharProc;
class ICmapEncoding;
class ICustomCmapEncoding;
class IFont;
class IImage;
class IImageCompression;
class IImageMask;
class IJbig2Compression;
class IPath;
class IPattern;
class IPredefinedSimpleEncoding;
class IShading;
class ISimpleEncoding;
class ISoftMask;
class ITilingPattern;
class IToUnicode;
class ITransparencyGroup;

class IResourceContainer : public virtual BSE::IObject {
public:
  template <class T>
  using CPtr = BSE::CObjectPtr<T>;
  using CNumbers = std::span<const double>;  // domains, ranges and the like as pairs of minimum and maximum
  using CNames = std::span<const char* const>;
  using CFunctions = std::span<IFunction* const>;

  // A UUID that is new for each document object.
  virtual void GetId(std::u16string& id) = 0;
  // A text that stands for this very resource. False for those that are never shared by identity: inline images,
  // encodings, ToUnicode maps, paths, and compressions other than JBIG2.
  virtual bool GetResourceKey(IResource* resource, std::u16string& key) = 0;

  // The subtype is an ISoftMask::ESubtype.
  virtual CPtr<ISoftMask> CreateSoftMask(const BSE::CMatrix& matrix, ITransparencyGroup* group, int subtype,
                                         IFunction* transfer) = 0;

  virtual CPtr<IDeviceColorSpace> GetDeviceColorSpace(EColorFamily family) = 0;
  // The ranges are a least and a greatest value for each component; none means the alternate's.
  virtual CPtr<IColorSpace> CreateIccBasedColorSpace(BSE::IStream* profile, IColorSpace* alternate,
                                                     CNumbers ranges = {}) = 0;
  virtual CPtr<IColorSpace> CreateCalGrayColorSpace(CNumbers whitePoint, CNumbers blackPoint, double gamma) = 0;
  virtual CPtr<IColorSpace> CreateCalRgbColorSpace(CNumbers whitePoint, CNumbers blackPoint, CNumbers gamma,
                                                   CNumbers matrix) = 0;
  virtual CPtr<IColorSpace> CreateLabColorSpace(CNumbers whitePoint, CNumbers blackPoint, CNumbers range) = 0;
  virtual CPtr<IColorSpace> CreateIndexedColorSpace(std::span<const unsigned char> lookup, IColorSpace* base) = 0;
  virtual CPtr<ISeparationColorSpace> CreateSeparationColorSpace(const char* colorant, IColorSpace* alternate,
                                                                 IFunction* tintTransform) = 0;
  // A process space makes it an NChannel space.
  virtual CPtr<INChannelColorSpace> CreateDeviceNColorSpace(CNames colorants, IColorSpace* alternate,
                                                            IFunction* tintTransform, IColorSpace* process,
                                                            CNames processComponents) = 0;

  virtual CPtr<IPath> CreatePath() = 0;

  // With a compression and data encoded that way, those are stored; otherwise the samples.
  virtual CPtr<IImage> CreateImage(int width, int height, int bitsPerComponent, IColorSpace* space,
                                   IImageCompression* compression, BSE::IStream* encoded, BSE::IStream* samples,
                                   CMask* mask, const CColor* matte, bool neverInline) = 0;
  virtual CPtr<IImageMask> CreateImageMask(int width, int height, IImageCompression* compression, BSE::IStream* encoded,
                                           BSE::IStream* samples, bool inverted, bool neverInline) = 0;
  virtual CPtr<IImageCompression> CreateJpegCompression(int colorTransform) = 0;
  // Kind 0 is Flate, 1 LZW.
  virtual CPtr<IImageCompression> CreateGenericDataCompression(int kind, int predictor, int colors,
                                                               int bitsPerComponent, int columns, bool earlyChange) = 0;
  // Flags: 1 EndOfLine, 2 EncodedByteAlign, 4 EndOfBlock, 8 BlackIs1.
  virtual CPtr<IImageCompression> CreateCcittFaxCompression(int k, unsigned flags, int columns) = 0;
  virtual CPtr<IJbig2Compression> CreateJbig2Compression(BSE::IStream* globals) = 0;
  virtual CPtr<IImageCompression> CreateJpeg2000Compression() = 0;

  // Flags: 1 isolated, 2 knockout.
  virtual CPtr<ITransparencyGroup> CreateTransparencyGroup(const BSE::CRect& box, const BSE::CMatrix& matrix,
                                                           IColorSpace* space, unsigned flags) = 0;
  virtual CPtr<ITilingPattern> CreateTilingPattern(bool colored, int tilingType, const BSE::CRect& box,
                                                   const BSE::CMatrix& matrix, double xStep, double yStep) = 0;
  virtual CPtr<IPattern> CreateShadingPattern(IShading* shading, const BSE::CMatrix& matrix) = 0;
  // Types 4 to 7.
  virtual CPtr<IShading> CreateMeshShading(int type, IColorSpace* space, int bitsPerCoordinate, int bitsPerComponent,
                                           int bitsPerFlag, BSE::IStream* vertices) = 0;
  virtual CPtr<IShading> CreateFunctionBasedShading(IColorSpace* space, const BSE::CRect& domain,
                                                    const BSE::CMatrix& matrix, IFunction* function) = 0;
  // Types 2 and 3; the radii count for the latter only.
  virtual CPtr<IShading> CreateGradientShading(int type, IColorSpace* space, IFunction* function, BSE::CPoint start,
                                               double startRadius, BSE::CPoint end, double endRadius, double t0,
                                               double t1, bool extendStart, bool extendEnd) = 0;

  virtual CPtr<IFont> CreateSimpleFont(const std::u16string& name, const CFontDescription& description,
                                       ISimpleEncoding* encoding, IToUnicode* toUnicode, int programKind,
                                       BSE::IStream* program, const CWidthTable& widths, bool embed) = 0;
  virtual CPtr<IFont> CreateCidKeyedFont(const std::u16string& name, const CFontDescription& description,
                                         ICmapEncoding* encoding, IToUnicode* toUnicode, int programKind,
                                         BSE::IStream* program, const CWidthTable& widths,
                                         const CVerticalMetricsTable& verticalMetrics, const CCidSystemInfo& systemInfo,
                                         std::span<const uint16_t> cidToGlyph, bool embed) = 0;
  virtual CPtr<IFont> CreateType3Font(const std::u16string& name, const CFontDescription& description,
                                      ISimpleEncoding* encoding, IToUnicode* toUnicode, const CWidthTable& widths,
                                      const BSE::CRect& box, const BSE::CMatrix& matrix) = 0;
  virtual CPtr<ICharProc> CreateCharProc(const char* glyphName, bool colored, const BSE::CRect& box, double width) = 0;
  virtual CPtr<IToUnicode> CreateToUnicode(BSE::IStream* cmap, IToUnicode* base) = 0;
  virtual CPtr<IToUnicode> GetStandardToUnicode(const char* name) = 0;  // one that every reader knows by its name
  // Kind 0 is MacRomanEncoding, 1 MacExpertEncoding, 2 WinAnsiEncoding.
  virtual CPtr<IPredefinedSimpleEncoding> GetPredefinedSimpleEncoding(int kind) = 0;
  // 256 names.
  virtual CPtr<ISimpleEncoding> CreateDifferenceEncoding(CNames glyphNames, IPredefinedSimpleEncoding* base) = 0;
  virtual CPtr<ICmapEncoding> GetStandardCmapEncoding(const char* name) = 0;
  virtual CPtr<ICustomCmapEncoding> CreateCustomCmapEncoding(const char* name, BSE::IStream* cmap, ICmapEncoding* base,
                                                             bool vertical, const CCidSystemInfo& systemInfo) = 0;

  virtual CPtr<IFunction> CreateSampledFunction(CNumbers domain, CNumbers range, std::span<const int> size,
                                                int bitsPerSample, int order, CNumbers encode, CNumbers decode,
                                                BSE::IStream* samples) = 0;
  virtual CPtr<IFunction> CreateExponentialFunction(CNumbers domain, CNumbers range, CNumbers c0, CNumbers c1,
                                                    double exponent) = 0;
  virtual CPtr<IFunction> CreateStitchingFunction(CNumbers domain, CNumbers range, CFunctions functions,
                                                  CNumbers bounds, CNumbers encode) = 0;
  virtual CPtr<IFunction> CreatePostScriptFunction(CNumbers domain, CNumbers range, BSE::IStream* program) = 0;
  // Of functions with one output each.
  virtual CPtr<IFunction> CreateArrayFunction(CFunctions functions) = 0;
};

}  // namespace DOC
