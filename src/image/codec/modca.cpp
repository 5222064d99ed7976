/*
 * Pulls bilevel images out of AFP data and writes them as pages of a TIFF held in memory. The
 * first byte picks the path: a bare IOCA segment goes straight to the converter, while the image
 * data of structured fields is first joined into one run, so that a self-defining field may go on
 * from one structured field to the next. The converter walks that run and gathers size, encoding
 * and data between a begin and an end code, with a null data stream as the mark that nothing is
 * being gathered. Damaged input ends the walk, but pages saved before it are kept.
 */
#include "image/codec/modca.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <vector>

#include "bse/stream/memory_stream.h"
#include "image/tiff/image.h"

namespace PDF {

namespace {

using Bytes = std::span<const unsigned char>;

// What a file begins with.
constexpr unsigned char FieldIntroducer = 0x5A, BeginSegment = 0x70, NoIntroducer = 0x00;

// A big-endian number; what lies behind the end counts as 0.
unsigned GetNumber(Bytes bytes, size_t at, size_t size = 1) {
  unsigned number = 0;
  // Each turn moves the earlier bytes up by eight bits, so 0x01 0x2C gives 300. More than four
  // bytes would not fit the result.
  for (; size > 0; --size, ++at) number = number << 8 | (at < bytes.size() ? bytes[at] : 0);
  return number;
}

// The constant result lets a reader report and fail in one statement.
bool Complain(const char* text) {
  std::fputs(text, stderr);
  return false;
}

// Takes one structured field from the rest, and appends its data when it is that of an image.
bool ReadStructuredField(Bytes& rest, std::vector<unsigned char>& imageData) {
  constexpr unsigned char ClassCode = 0xD3, HasExtension = 0x08;
  constexpr unsigned ImagePictureData = 0xD3EEFB;
  // Offsets count from the two length bytes, since the introducer has been taken off before.
  constexpr size_t IdentifierField = 2, FlagsField = 5, HeaderSize = 8;
  while (rest.size() > IdentifierField && rest[IdentifierField] != ClassCode) rest = rest.subspan(1);
  // The loop above drops bytes until the class code stands at offset 2, which skips stray bytes
  // between fields. Without one in the rest there is nothing more to read.
  if (rest.size() <= IdentifierField) return Complain(" * Classcode 0xd3 not found\n");
  const size_t length = GetNumber(rest, 0, 2);
  // An extension starts right behind the header with its own length byte, which counts itself: a
  // value of 4 puts the data at 12.
  const size_t start = HeaderSize + (GetNumber(rest, FlagsField) & HasExtension ? GetNumber(rest, HeaderSize) : 0);
  // As start is at least 8, a field that passes here has a length above 0, so the caller's loop
  // moves on with each field.
  if (length < start) return Complain(" * Ext length < 0\n");
  // A length that reaches behind the end is cut to what is left, so a truncated last field still
  // gives its data.
  const Bytes field = rest.first(std::min(length, rest.size()));
  if (GetNumber(field, IdentifierField, 3) == ImagePictureData && start < field.size())
    imageData.insert(imageData.end(), field.begin() + start, field.end());
  rest = rest.subspan(field.size());
  return true;
}

std::vector<unsigned char> CollectImageData(Bytes file) {
  // The first byte speaks for the whole file, which must not be empty here.
  const bool hasIntroducers = file[0] == FieldIntroducer;
  std::vector<unsigned char> imageData;
  while (!file.empty()) {
    if (hasIntroducers && file[0] != FieldIntroducer) {
      Complain(" * Invalid structured field introducer\n");
      break;
    }
    // The flag counts as 1 or 0, so this steps over an introducer or over nothing.
    file = file.subspan(hasIntroducers);
    if (!ReadStructuredField(file, imageData)) break;
  }
  return imageData;
}

// Turns the self-defining fields of IOCA into pages.
class CIOCAConverter {
public:
  explicit CIOCAConverter(TIFF::CDocument& document) : m_document(document) {}

  void Convert(Bytes data) {
    constexpr unsigned char LongField = 0xFE;
    while (!data.empty()) {
      // The bytes FE 92 01 00 hold a two-byte code and a length of 256, with data from offset 4;
      // 94 09 holds a one-byte code and a length of 9, with data from offset 2.
      const size_t size = data[0] == LongField ? 2 : 1;  // of the code, and of the length
      const size_t length = GetNumber(data, size, size);
      // A header that is cut off is caught too, as its missing bytes count as 0 and 2 * size alone
      // is then too much. The subspans below rely on this check.
      if (2 * size + length > data.size()) {
        std::fprintf(stderr, " * Invalid sdf field length %d\n", static_cast<int>(length));
        return;
      }
      TakeField(GetNumber(data, 0, size), data.subspan(2 * size, length));
      data = data.subspan(2 * size + length);
    }
  }

private:
  enum ECode { BeginImage = 0x91, EndImage = 0x93, Size = 0x94, Encoding = 0x95, Depth = 0x96, Data = 0xFE92 };

  // Begin comes first because it creates the stream that the next check asks for. Once an image is
  // refused, its remaining fields fall out at that check until another image begins.
  void TakeField(unsigned code, Bytes field) {
    if (code == BeginImage) Begin();
    if (!m_data) return;
    if (code == Size) TakeSize(field);
    if (code == Data) m_data->Write(field.data(), field.size());
    if (code == EndImage) SavePage();
    if (code == Encoding && !TakeEncoding(field)) m_data = nullptr;
    if (code == Depth && GetNumber(field, 0) != 1) {
      Complain(" * IDE Size Parameter must be 1 - Page skipped.\n");
      m_data = nullptr;
    }
  }

  // Starts from defaults, so an image without an encoding field counts as uncompressed. One that
  // is still open is dropped. The number also counts images that are skipped, so messages tell the
  // position in the input.
  void Begin() {
    ++m_imageNumber;
    m_data = new BSE::CBufferStream;
    m_fields = {};
    m_fields.samplesPerPixel = m_fields.bitsPerSample = 1;
    m_fields.compression = TIFF::Uncompressed;
  }

  void TakeSize(Bytes field) {
    enum EUnit { TenInches, TenCentimetres };
    const unsigned unit = GetNumber(field, 0);
    // With 2400 dots in ten inches this gives 240, and with 945 in ten centimetres about 240.
    // Other units leave the number as it is.
    auto toDPI = [unit](double dots) {
      return unit == TenInches ? dots / 10 : unit == TenCentimetres ? dots * 0.254 : dots;
    };
    m_fields.xResolution = toDPI(GetNumber(field, 1, 2));
    m_fields.yResolution = toDPI(GetNumber(field, 3, 2));
    m_fields.width = GetNumber(field, 5, 2);
    m_fields.height = GetNumber(field, 7, 2);
  }

  bool TakeEncoding(Bytes field) {
    constexpr int Uncompressed = 0x03, Group4 = 0x82, RowsFromTheTop = 1;
    // Missing bytes read as 0, so a field without a recording order is refused, while one without
    // a third byte means high bit first.
    const int compression = GetNumber(field, 0), recording = GetNumber(field, 1);
    if (compression != Uncompressed && compression != Group4) {
      std::fprintf(stderr, " * Compression type %d not suppported - Page %d skipped.\n", compression, m_imageNumber);
      return false;
    }
    if (recording != RowsFromTheTop) {
      std::fprintf(stderr, " * Recording order %d not supported - Page %d skipped.\n", recording, m_imageNumber);
      return false;
    }
    m_fields.compression = compression == Group4 ? TIFF::Group4 : TIFF::Uncompressed;
    m_fields.fillOrder = GetNumber(field, 2) != 0 ? TIFF::LowBitFirst : TIFF::HighBitFirst;
    return true;
  }

  void SavePage() {
    const BSE::CObjectPtr<TIFF::CPage> page = m_document.CreatePage();
    page->SetFields(m_fields);
    // Taking the stream out of m_data also closes the image: what follows is ignored until the
    // next begin code.
    page->SetData(std::exchange(m_data, nullptr), false);
    page->Save();
  }

  TIFF::CDocument& m_document;
  int m_imageNumber = 0;
  TIFF::SFields m_fields;
  BSE::CObjectPtr<BSE::IStream> m_data;  // null between images, and within one that is skipped
};

}  // namespace

BSE::CObjectPtr<BSE::IStream> ConvertMODCAToTIFF(BSE::IStream& input, BSE::IErrorContext* errorContext) {
  unsigned char first = 0;
  if (!input.Rewind() || input.Read(&first, 1) != 1) return nullptr;
  if (first != FieldIntroducer && first != BeginSegment && first != NoIntroducer) return nullptr;
  // Owns the bytes that the spans below point into, so it has to outlive the conversion.
  BSE::CByteArray content;
  if (!input.Rewind() || !input.ReadToEnd(content) || content.GetSize() == 0) return nullptr;
  const Bytes file(content.GetData(), content.GetSize());

  const BSE::CObjectPtr<BSE::IStream> output = new BSE::CMemoryStream;
  const auto document = BSE::MakeObject<TIFF::CDocument>(output, errorContext, TIFF::CDocument::ForWriting);
  CIOCAConverter converter(*document);
  if (first == BeginSegment)
    converter.Convert(file);
  else
    converter.Convert(CollectImageData(file));
  // One page is enough for a result, even if the input broke off after it.
  return document->GetPageCount() > 0 ? output : nullptr;
}

}  // namespace PDF
