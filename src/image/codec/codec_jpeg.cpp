/*
 * Reads and writes JPEG files through the DCT filters, and can also hand out the encoded data of a
 * file without decoding it for the caller. Opening creates a decoder that fills in the header
 * values, and rows are then pulled from it in sequence. Encoded data is copied segment by segment
 * into memory and decoded on trial before the copy is given out. Writing brings each row to 8-bit
 * gray, RGB or CMYK in m_row before the encoder gets it.
 */
#include "image/codec/codec_jpeg.h"

#include "bse/filters/dct_filter.h"
#include "bse/filters/invert_filter.h"
#include "bse/stream/embedded_stream.h"
#include "bse/stream/memory_stream.h"
#include "image/samples/jpeg_segments.h"
#include "image/samples/samples.h"
#include "image/samples/trial_decoding.h"

namespace PDF {

namespace {

using Parameters = BSE::SDCTParameters;

constexpr int YCbCrTransform = 1;

// By the colour space of the decoder.
constexpr CCodec::EColorSpace ColorSpaces[] = {CCodec::UnknownColor, CCodec::Gray, CCodec::RGB,
                                               CCodec::RGB,          CCodec::CMYK, CCodec::CMYK};

// What not every reader of embedded data can take.
bool IsUnfit(const DCT::SSegment& segment) {
  // One such segment makes CopySegments give up the whole copy: arithmetic coding, a Huffman frame
  // too short to hold its components, or an empty scan header.
  return segment.IsArithmeticFrame() || (segment.IsHuffmanFrame() && segment.payload.size() < DCT::FrameComponents) ||
         (segment.marker == DCT::SOS && segment.payload.empty());
}

}  // namespace

CCodecJPEG::CCodecJPEG(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

bool CCodecJPEG::OnIsFormat(BSE::IStream* stream) {
  unsigned char start[2];
  return stream->ReadBlock(start, sizeof start) == sizeof start && start[0] == 0xFF && start[1] == DCT::SOI;
}

bool CCodecJPEG::OnOpen(BSE::IStream* stream) {
  Parameters header;
  // The decoder fills the header while it is constructed, so the fields count only after IsValid.
  m_coder = new BSE::CDCTDecodeFilter(stream, &header, m_errorContext);
  if (!m_coder->IsValid()) return false;
  m_width = header.width;
  m_height = header.height;
  m_components = header.components;
  m_bitsPerComponent = 8;
  m_colorSpace = ColorSpaces[header.colorSpace];
  m_colorTransform = header.colorTransform;
  m_orientation = std::max(header.orientation, 1);
  SetFileResolution(header.resolutionX, header.resolutionY);
  m_pageCount = 1;
  return SetImageSize(stream->GetLength(), DictionaryExpansion);
}

bool CCodecJPEG::OnClose() {
  m_coder = nullptr;
  return true;
}

bool CCodecJPEG::OnReadPage(int) {
  m_samples = nullptr;
  // Only provisional when not decoding: OnGetEncodedStream sets it again after its trial.
  m_compression = m_decode ? None : JPEG;
  return true;
}

bool CCodecJPEG::OnReadLine(int row, unsigned char* buffer) {
  // The row number does not seek. Rows have to be asked for in order, and only row 0 starts the
  // decoder over when something has been read already.
  if (row == 0 && m_coder->Tell() != 0 && !m_coder->Rewind()) return false;
  if (m_coder->ReadBlock(buffer, m_bytesPerRow) != size_t(m_bytesPerRow)) return false;
  if (m_isCMYKInverted && IsInk()) BSE::InvertBytes(buffer, buffer, m_bytesPerRow);
  return true;
}

BSE::CObjectPtr<BSE::IStream> CCodecJPEG::OnGetEncodedStream() {
  if (m_decode) return nullptr;
  const BSE::CObjectPtr<BSE::IStream> copy = CopySegments();
  CTrialDecoding trial;
  bool isSound = false;
  if (copy) {
    constexpr int Divisor = 8;  // meets the same faults, in a part of the time
    // The trial serves as the error context, so that faults found here end up in it and not with
    // the caller.
    const auto decoder = BSE::MakeObject<BSE::CDCTDecodeFilter>(copy, nullptr, &trial);
    if (decoder->IsValid()) decoder->SetReduction(Divisor);
    isSound = decoder->IsValid() && trial.Passes(*decoder, decoder->GetLength());
  }
  m_compression = isSound ? JPEG : None;
  // The trial has moved the position in the copy, so it must go back to the start before it is
  // handed out.
  return isSound && copy->Rewind() ? copy : nullptr;
}

// The data up to its end mark, which is added when it is missing.
BSE::CObjectPtr<BSE::IStream> CCodecJPEG::CopySegments() {
  BSE::CByteArray data;
  if (!BSE::MakeObject<BSE::CEmbeddedStream>(m_input, 0, 0)->ReadToEnd(data)) return nullptr;
  const BSE::CObjectPtr<BSE::IStream> copy = new BSE::CMemoryStream(data.GetSize());
  const auto output = BSE::MakeObject<BSE::CBufferedOutputStream>(copy);
  DCT::CSegmentReader reader(data);
  while (const std::optional<DCT::SSegment> segment = reader.Next()) {
    if (IsUnfit(*segment)) return nullptr;
    if (segment->IsJFIF()) TakeDensity(*segment);
    DCT::CopySegment(*output, *segment);
  }
  // Finish passes on what is still buffered, so it has to come before the rewind.
  return output->Finish() && copy->Rewind() ? copy : nullptr;
}

// Without a unit the densities tell the shape of a pixel.
void CCodecJPEG::TakeDensity(const DCT::SSegment& jfif) {
  // Offsets into the JFIF payload: 5 bytes of name and 2 of version come before the unit, and each
  // density takes 2 bytes.
  constexpr size_t UnitField = 7, XField = 8, YField = 10;
  const double x = jfif.GetUInt16(XField), y = jfif.GetUInt16(YField);
  // Densities 2 and 1 with a default of 100 give 200 by 100. With a unit, the resolution taken in
  // OnOpen stays.
  if (jfif.GetByte(UnitField) == 0 && x > 0 && y > 0)
    SetFileResolution(x * m_defaultResolution / y, m_defaultResolution);
}

bool CCodecJPEG::OnBeginPage() {
  // Of the colour spaces with opacity only CMYKAlpha is refused here; the others are laid on white
  // in OnWriteLine.
  if (m_pageCount != 0 || m_colorSpace == CMYKAlpha) return false;
  Parameters parameters;
  parameters.width = m_width;
  parameters.height = m_height;
  parameters.components = GetColorCount();
  if (m_colorSpace == RGB || m_colorSpace == RGBAlpha || m_colorSpace == Palette) {
    parameters.colorSpace = Parameters::RGB;
    parameters.colorTransform = YCbCrTransform;
  } else if (IsInk()) {
    parameters.colorSpace = Parameters::CMYK;
  } else if (parameters.components == 1) {
    parameters.colorSpace = Parameters::Gray;
  }
  parameters.quality = m_quality;
  parameters.resolutionX = m_resolutionX;
  parameters.resolutionY = m_resolutionY;
  m_coder = new BSE::CDCTEncodeFilter(m_output, &parameters, m_errorContext);
  if (!m_coder->IsValid()) return false;
  // Must hold the wider of input and output: 100 pixels need 300 bytes for a palette, which grows
  // from 1 to 3 components, and 400 for RGBAlpha, whose opacity is still there before it is laid
  // on white.
  m_row.resize(size_t(m_width) * std::max(m_components, parameters.components));
  return true;
}

// Each step reads what the one before has left in the row.
bool CCodecJPEG::OnWriteLine(int, const unsigned char* bytes) {
  const size_t samples = size_t(m_width) * m_components;
  unsigned char* const converted = m_row.data();
  // Palettes skip the change of depth below, since an index is not a shade.
  if (m_colorSpace == Palette) {
    ExpandPalette(bytes, converted);
    bytes = converted;
  } else if (m_bitsPerComponent != 8) {
    SamplesToBytes(bytes, samples, m_bitsPerComponent, converted);
    bytes = converted;
  }
  if (IsInk()) {
    BSE::InvertBytes(bytes, converted, samples);
    bytes = converted;
  }
  if (HasAlpha()) {
    LayOnWhite(bytes, m_width, GetColorCount(), converted);
    bytes = converted;
  }
  // Opacity is gone by now, so the row is counted in colours and not in m_components.
  return m_coder->WriteAll(bytes, size_t(m_width) * GetColorCount());
}

bool CCodecJPEG::OnEndPage() { return m_coder->Finish(); }

}  // namespace PDF
