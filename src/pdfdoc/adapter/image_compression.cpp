/*
 * Gives each supported image filter an adapter that answers from its dictionary of parameters. For
 * a filter found in a file, CResources::GetImageCompression picks the adapter by way of
 * GetCompressionType. The Create methods of CDocument go the other way and build the dictionary
 * for a new image. Values equal to their defaults are mostly left out there and filled in again by
 * the getters, so both sides must agree on the defaults.
 */
#include "pdfdoc/adapter/image_compression.h"

#include "bse/system/trace.h"
#include "pdf/filters/filter_stage.h"
#include "pdfdoc/adapter/document.h"

namespace PDFDOC {
namespace {

constexpr char FilterComponent[] = "cnv pdf";

class CJpegCompression : public CImageCompression, public DOC::IJpegCompression {
public:
  using CImageCompression::CImageCompression;

  PDF::EFilter GetFilter() const override { return PDF::EFilter::DCT; }
  // ColorTransform comes first, then Transform, then 1. Values other than 0 and 1 are traced and
  // read as 1, so a stored 2 gives 1.
  int GetColorTransform() const override {
    const int transform = PDF::GetInteger(m_object["ColorTransform"], PDF::GetInteger(m_object["Transform"], 1));
    if (transform == 0 || transform == 1) return transform;
    BSE::Trace("E", FilterComponent, "Invalid JPEG transform value %d", transform);
    return 1;
  }
};

class CGenericDataCompression : public CImageCompression, public DOC::IGenericDataCompression {
public:
  // Flate and LZW share this class because their parameters differ only in EarlyChange, which
  // belongs to LZW.
  CGenericDataCompression(int kind, const PDF::CObjectPtr& parameters) : CImageCompression(parameters), m_kind(kind) {}

  PDF::EFilter GetFilter() const override { return m_kind == Flate ? PDF::EFilter::Flate : PDF::EFilter::LZW; }
  int GetKind() const override { return m_kind; }
  int GetPredictor() const override {
    // Valid are 1 (none), 2 (TIFF) and 10 to 15 (PNG). A 12 is returned as it is; a 5 is traced
    // and treated as no prediction.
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

  PDF::EFilter GetFilter() const override { return PDF::EFilter::CCITTFax; }
  int GetK() const override { return PDF::GetFaxParameters(m_object).k; }
  int GetColumns() const override { return PDF::GetFaxParameters(m_object).columns; }
  unsigned GetFlags() const override {
    // Packs the booleans into the same bits that CreateCcittFaxCompression takes, so flags read
    // here can be passed on there unchanged.
    const BSE::SCCITTFaxParameters fax = PDF::GetFaxParameters(m_object);
    return (fax.endOfLine ? EndOfLine : 0u) | (fax.encodedByteAlign ? EncodedByteAlign : 0u) |
           (fax.endOfBlock ? EndOfBlock : 0u) | (fax.blackIs1 ? BlackIs1 : 0u);
  }
};

class CJbig2Compression : public CImageCompression, public DOC::IJbig2Compression {
public:
  using CImageCompression::CImageCompression;

  PDF::EFilter GetFilter() const override { return PDF::EFilter::JBIG2; }
  BSE::CObjectPtr<BSE::IStream> GetGlobalsStream() const override {
    return m_object["JBIG2Globals"]->OnGetDecodedStream();
  }
};

class CJpeg2000Compression : public CImageCompression, public DOC::IJpeg2000Compression {
public:
  CJpeg2000Compression() : CImageCompression(nullptr) {}

  PDF::EFilter GetFilter() const override { return PDF::EFilter::JPX; }
};

// An empty dictionary becomes null, which stands for all defaults. CreateJpegCompression(1) thus
// ends with null parameters, and GetColorTransform still answers 1.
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
      // The sign of K picks the scheme: 0 is one-dimensional, 4 is mixed, -1 is purely
      // two-dimensional.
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
    // One class serves all three, as it reads K from the parameters itself.
    case ECompressionType::Group3:
    case ECompressionType::Group3_2D:
    case ECompressionType::Group4:
      return new CCcittFaxCompression(parameters);
    case ECompressionType::Jbig2:
      // The globals stream is the key, so images that name the same one share an adapter.
      return FindOrMake<DOC::IImageCompression>(Globals, parameters["JBIG2Globals"],
                                                [&] { return new CJbig2Compression(parameters); });
    case ECompressionType::Jpeg2000:
      return new CJpeg2000Compression;
    default:
      // With null as its compression, CImageBase::GetDataStream decodes the last filter as well.
      return nullptr;
  }
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateJpegCompression(int colorTransform) {
  return new CJpegCompression(MakeParameters({{"ColorTransform", PDF::Entry::Integer(colorTransform, 1)}}));
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateGenericDataCompression(int kind, int predictor, int colors,
                                                                                int bitsPerComponent, int columns,
                                                                                bool earlyChange) {
  const bool isLzw = kind == DOC::IGenericDataCompression::Lzw, predicts = predictor != 1;
  // An unknown kind has to stop here, because GetFilter would take it for LZW.
  if (!isLzw && kind != DOC::IGenericDataCompression::Flate) return nullptr;
  // Colors, BitsPerComponent and Columns matter only to a predictor, so without one they are
  // dropped, whatever the caller gave. Flate with predictor 15, 3 colours, 8 bits and 100 columns
  // writes Predictor, Colors and Columns, as 8 bits is the default.
  return new CGenericDataCompression(
      kind, MakeParameters({{"Predictor", PDF::Entry::Integer(predictor, 1)},
                            {"Colors", predicts ? PDF::Entry::Integer(colors, 1) : nullptr},
                            {"BitsPerComponent", predicts ? PDF::Entry::Integer(bitsPerComponent, 8) : nullptr},
                            {"Columns", predicts ? PDF::Entry::Integer(columns, 1) : nullptr},
                            {"EarlyChange", isLzw ? PDF::Entry::Integer(earlyChange, 1) : nullptr}}));
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateCcittFaxCompression(int k, unsigned flags, int columns) {
  using IFax = DOC::ICcittFaxCompression;
  // EndOfBlock is true by default, unlike the other flags, so it is written when its bit is
  // missing. Flags of 0 therefore still produce the entry EndOfBlock false.
  return new CCcittFaxCompression(
      MakeParameters({{"K", PDF::Entry::Integer(k)},
                      {"Columns", PDF::Entry::Integer(columns, BSE::SCCITTFaxParameters().columns)},
                      {"EndOfLine", PDF::Entry::Flag(flags & IFax::EndOfLine)},
                      {"EncodedByteAlign", PDF::Entry::Flag(flags & IFax::EncodedByteAlign)},
                      {"EndOfBlock", flags & IFax::EndOfBlock ? nullptr : PDF::MakeBoolean(false)},
                      {"BlackIs1", PDF::Entry::Flag(flags & IFax::BlackIs1)}}));
}

BSE::CObjectPtr<DOC::IJbig2Compression> CDocument::CreateJbig2Compression(BSE::IStream* globals) {
  // Without globals the only entry is null, and so are the parameters. Otherwise the data go into
  // a new stream of this document.
  return new CJbig2Compression(MakeParameters({{"JBIG2Globals", globals ? NewStream({}, globals) : nullptr}}));
}

BSE::CObjectPtr<DOC::IImageCompression> CDocument::CreateJpeg2000Compression() {
  // JPXDecode exists only from PDF 1.5 on.
  RequirePdfVersion(1, 5);
  return new CJpeg2000Compression;
}

}  // namespace PDFDOC
