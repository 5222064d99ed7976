#include "pdfdoc/adapter/image_compression.h"

#include "bse/system/trace.h"
#include "pdf/filters/filter_stage.h"
#include "pdfdoc/adapter/document.h"

namespace PDFDOC {
namespace {

constexpr char FilterComponent[] = "cnv pdf";
constexpr int UsualFaxColumns = 1728;

class CJpegCompression : public CImageCompression, public DOC::IJpegCompression {
public:
  using CImageCompression::CImageCompression;

  const char* GetFilterName(bool abbreviated) const override { return abbreviated ? "DCT" : "DCTDecode"; }
  int GetColorTransform() const override {
    const int transform = PDF::GetInteger(m_object["ColorTransform"], PDF::GetInteger(m_object["Transform"], 1));
    if (transform == 0 || transform == 1) return transform;
    BSE::Trace("E", FilterComponent, "Invalid JPEG transform value %d", transform);
    return 1;
  }
};

class CGenericDataCompression : public CImageCompression, public DOC::IGenericDataCompression {
public:
  CGenericDataCompression(int kind, const PDF::CObjectPtr& parameters) : CImageCompression(parameters), m_kind(kind) {}

  const char* GetFilterName(bool abbreviated) const override {
    if (m_kind == Flate) return abbreviated ? "Fl" : "FlateDecode";
    return abbreviated ? "LZW" : "LZWDecode";
  }
  int GetKind() const override { return m_kind; }
  int GetPredictor() const override {
    const int predictor = PDF::GetInteger(m_object["Predictor"], 1);
    if (predictor == 1 || predictor == 2 || (predictor >= 10 && predictor <= 15)) return predictor;
    BSE::Trace("E", FilterComponent, "Invalid predictor value %d", predictor);
    return 1;
  }
  int GetColors() const override { return PDF::GetInteger(m_object["Colors"], 1); }
  int GetBitsPerComponent() const override { return PDF::GetInteger(m_object["BitsPerComponent"], 8); }
  int GetColumns() const override { return PDF::GetInteger(m_object["Columns"], 1); }
  bool GetEarlyChange() const override { return PDF::GetInteger(m_object["EarlyChange"], 1) == 1; }

private:
  int m_kind;
};

class CCcittFaxCompression : public CImageCompression, public DOC::ICcittFaxCompression {
public:
  using CImageCompression::CImageCompression;

  const char* GetFilterName(bool abbreviated) const override { return abbreviated ? "CCF" : "CCITTFaxDecode"; }
  int GetK() const override { return PDF::GetInteger(m_object["K"]); }
  int GetColumns() const override { return PDF::GetInteger(m_object["Columns"], UsualFaxColumns); }
  unsigned GetFlags() const override {
    const auto read = [this](const char* key, EFlag flag) {
      return PDF::GetBoolean(m_object[key], flag == EndOfBlock) ? flag : 0u;
    };
    return read("EndOfLine", EndOfLine) | read("EncodedByteAlign", EncodedByteAlign) | read("EndOfBlock", EndOfBlock) |
           read("BlackIs1", BlackIs1);
  }
};

class CJbig2Compression : public CImageCompression, public DOC::IJbig2Compression {
public:
  using CImageCompression::CImageCompression;

  const char* GetFilterName(bool) const override { return "JBIG2Decode"; }
  bool IsAllowedInline() const override { return false; }
  BSE::CObjectPtr<BSE::IStream> GetGlobalsStream() const override {
    return m_object["JBIG2Globals"]->OnGetDecodedStream();
  }
};

class CJpeg2000Compression : public CImageCompression, public DOC::IJpeg2000Compression {
public:
  CJpeg2000Compression() : CImageCompression(nullptr) {}

  const char* GetFilterName(bool) const override { return "JPXDecode"; }
  bool IsAllowedInline() const override { return false; }
};

PDF::CObjectPtr MakeParameters(PDF::CEntries entries) {
  PDF::CObjectPtr parameters = PDF::MakeDictionary(entries);
  return parameters->GetSize() > 0 ? parameters : nullptr;
}

}  // namespace

ECompressionType GetCompressionType(const char* filter, const PDF::CObjectPtr& parameters) {
  switch (PDF::FindFilter(filter)) {
    case PDF::EFilter::DCT:
      return ECompressionType::Jpeg;
    case PDF::EFilter::Flate:
      return ECompressionType::Flate;
    case PDF::EFilter::LZW:
      return ECompressionType::Lzw;
    case PDF::EFilter::CCITTFax: {
      const int k = parameters["K"]->IsNumber() ? PDF::GetInteger(parameters["K"]) : -1;
      return k == 0 ? ECompressionType::Group3 : k > 0 ? ECompressionType::Group3_2D : ECompressionType::Group4;
    }
    case PDF::EFilter::JBIG2:
      return ECompressionType::Jbig2;
    case PDF::EFilter::JPX:
      return ECompressionType::Jpeg2000;
    default:
      return ECompressionType::Unknown;
  }
}

BSE::CObjectPtr<DOC::IImageCompression> CResources::GetImageCompression(const char* filter,
                                                                        const PDF::CObjectPtr& parameters) {
  switch (GetCompressionType(filter, parameters)) {
    case ECompressionType::Jpeg:
      return new CJpegCompression(parameters);
    case ECompressionType::Flate:
      return new CGenericDataCompression(DOC::IGenericDataCompression::Flate, parameters);
    case ECompressionType::Lzw:
      return new CGenericDataCompression(DOC::IGenericDataCompression::Lzw, parameters);
    case ECompressionType::Group3:
    case ECompressionType::Group3_2D:
    case ECompressionType::Group4:
      return new CCcittFaxCompression(parameters);
    case ECompressionType::Jbig2:
      return FindOrMake<DOC::IImageCompression>(Globals, parameters["JBIG2Globals"],
                                                [&] { return new CJbig2Compression(parameters); });
    case ECompressionType::Jpeg2000:
      return new CJpeg2000Compression;
    default:
      return nullptr;
  }
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateJpegCompression(int colorTransform) {
  return new CJpegCompression(MakeParameters({{"ColorTransform", MakeIntegerUnless(1, colorTransform)}}));
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateGenericDataCompression(int kind, int predictor, int colors,
                                                                                int bitsPerComponent, int columns,
                                                                                bool earlyChange) {
  const bool isLzw = kind == DOC::IGenericDataCompression::Lzw, predicts = predictor != 1;
  if (!isLzw && kind != DOC::IGenericDataCompression::Flate) return nullptr;
  return new CGenericDataCompression(
      kind, MakeParameters({{"Predictor", MakeIntegerUnless(1, predictor)},
                            {"Colors", predicts ? MakeIntegerUnless(1, colors) : nullptr},
                            {"BitsPerComponent", predicts ? MakeIntegerUnless(8, bitsPerComponent) : nullptr},
                            {"Columns", predicts ? MakeIntegerUnless(1, columns) : nullptr},
                            {"EarlyChange", isLzw ? MakeIntegerUnless(1, earlyChange) : nullptr}}));
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateCcittFaxCompression(int k, unsigned flags, int columns) {
  using IFax = DOC::ICcittFaxCompression;
  return new CCcittFaxCompression(
      MakeParameters({{"K", MakeIntegerUnless(0, k)},
                      {"Columns", MakeIntegerUnless(UsualFaxColumns, columns)},
                      {"EndOfLine", MakeTrueIf(flags & IFax::EndOfLine)},
                      {"EncodedByteAlign", MakeTrueIf(flags & IFax::EncodedByteAlign)},
                      {"EndOfBlock", flags & IFax::EndOfBlock ? nullptr : PDF::MakeBoolean(false)},
                      {"BlackIs1", MakeTrueIf(flags & IFax::BlackIs1)}}));
}

BSE::CObjectPtr<DOC::IJbig2Compression> CDocument::CreateJbig2Compression(BSE::IStream* globals) {
  return new CJbig2Compression(MakeParameters({{"JBIG2Globals", globals ? NewStream({}, globals) : nullptr}}));
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateJpeg2000Compression() {
  RequirePdfVersion(1, 5);
  return new CJpeg2000Compression;
}

}  // namespace PDFDOC
