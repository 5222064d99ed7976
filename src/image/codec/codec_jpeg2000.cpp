/*
 * Decodes a JPEG 2000 file whole when its page is read, and encodes one image row by row.
 * OnReadPage gets a description of the image from the decoder, TakeDescription moves it into the
 * members of the codec, and the pixels are kept for the rows asked for later. The same pass
 * collects the findings by which OnGetEncodedStream decides whether the input can be passed on as
 * it is. For writing, MakeDescription turns the members back into parameters for the encoder.
 */
#include "image/codec/codec_jpeg2000.h"

#include <cstring>

#include "bse/big_endian.h"
#include "bse/filters/jpx/boxes.h"
#include "bse/filters/jpx_filter.h"
#include "bse/system/trace.h"
#include "image/samples/trial_decoding.h"

namespace PDF {

namespace {

using CDescription = BSE::CJPXParameters;

constexpr const char* Component = "JPX Codec";
constexpr unsigned LargestPalette = 256;

CCodec::EColorSpace GetGray(const CDescription& image) {
  return image.components == 2 ? CCodec::GrayAlpha : CCodec::Gray;
}
CCodec::EColorSpace GetRGB(const CDescription& image) { return image.components == 4 ? CCodec::RGBAlpha : CCodec::RGB; }

CCodec::EColorSpace GetProfileColorSpace(const CDescription& image) {
  // An ICC profile starts with a header of 128 bytes, with the colour space of its data at 16 and
  // the fixed signature at 36.
  constexpr size_t HeaderSize = 128, SpaceOffset = 16, SignatureOffset = 36;
  auto has = [&](size_t offset, const char* tag) { return std::memcmp(&image.profile[offset], tag, 4) == 0; };
  // The size has to be tested first, because the comparison reads the profile without a check of
  // its own.
  if (image.profile.size() < HeaderSize || !has(SignatureOffset, "acsp")) {
    BSE::Trace("E", Component, "Invalid ICC profile embedded");
    return CCodec::UnknownColor;
  }
  if (has(SpaceOffset, "GRAY")) return GetGray(image);
  if (has(SpaceOffset, "RGB ")) return GetRGB(image);
  BSE::Trace("E", Component, "Unexpected ICC profile color space %d", BSE::GetUInt32(&image.profile[SpaceOffset]));
  return CCodec::UnknownColor;
}

CCodec::EColorSpace FindColorSpace(const CDescription& image) {
  // A palette goes before any stored colour space, since the samples are then indexes.
  if (image.paletteEntries) return CCodec::Palette;
  if (image.unknownSpace) {
    BSE::Trace("E", Component, "Unexpected color space %d", *image.unknownSpace);
    return CCodec::UnknownColor;
  }
  switch (image.colorSpace) {
    case CDescription::Gray:
      return GetGray(image);
    case CDescription::RGB:
      return GetRGB(image);
    case CDescription::CMYK:
      return image.components == 5 ? CCodec::CMYKAlpha : CCodec::CMYK;
    case CDescription::Lab:
      return CCodec::Lab;
    default:
      return GetProfileColorSpace(image);
  }
}

}  // namespace

CCodecJPEG2000::CCodecJPEG2000(BSE::IErrorContext* errorContext, bool isExtended)
    : CCodec(errorContext), m_isExtended(isExtended) {}

bool CCodecJPEG2000::OnIsFormat(BSE::IStream* stream) {
  // A copy of the signature serves as a buffer of the right size; the read overwrites it.
  auto start = JPX::FileSignature;
  if (stream->ReadBlock(start.data(), start.size()) != start.size()) return false;
  // True for a file made of boxes, false for a bare codestream. In the first case the whole
  // signature must match as well.
  m_isExtended = !JPX::IsCodestream(start);
  return !m_isExtended || start == JPX::FileSignature;
}

bool CCodecJPEG2000::OnOpen(BSE::IStream* stream) {
  m_pageCount = 1;
  return true;
}

bool CCodecJPEG2000::OnClose() {
  m_encoder = nullptr;
  m_pixels = {};
  return true;
}

void CCodecJPEG2000::TakeDescription(const CDescription& image) {
  m_width = static_cast<int>(image.width);
  m_height = static_cast<int>(image.height);
  m_components = static_cast<int>(image.components);
  m_bitsPerComponent = static_cast<int>(image.bitsPerComponent);
  m_resolutionX = image.resolutionX > 0 ? image.resolutionX : m_defaultResolution;
  m_resolutionY = image.resolutionY > 0 ? image.resolutionY : m_defaultResolution;
  m_colorSpace = FindColorSpace(image);
  m_palette = image.palette;
  m_paletteSize = static_cast<int>(image.paletteEntries);
  m_isPremultiplied = image.premultiplied;
  // The stored data cannot be passed on in these cases, so decoding is switched on even if the
  // caller turned it off. An unknown space counts by its presence, whatever its number. The
  // compression below depends on the result.
  m_decode = m_decode || image.isStoredAsYCC || image.unknownSpace;
  m_compression = m_decode ? None : JPEG2000;
}

bool CCodecJPEG2000::OnReadPage(int page) {
  ClearImage();
  m_pixels = {};
  CTrialDecoding findings;
  CDescription stored;
  stored.checks = CDescription::CheckAll;
  if (!m_input->Rewind()) return false;
  const auto decoder = BSE::MakeObject<BSE::CJPXDecodeFilter>(m_input, &stored, &findings);
  if (!decoder->IsValid()) return false;
  // Indexes are kept only for one component of at most 8 bits with a three-channel palette of at
  // most 256 entries. A palette with 300 entries, for example, is applied to the pixels.
  if (stored.paletteChannels != 3 || stored.paletteEntries > LargestPalette || stored.components > 1 ||
      stored.bitsPerComponent > 8)
    decoder->ApplyPalette();
  // Opacity can only be taken out of whole bytes.
  if (stored.opacityChannel >= 0 && stored.bitsPerComponent < 8) decoder->SetBitsPerComponent(8);
  // Follows the choices of palette and depth above, so that the members describe the pixels as
  // they will be delivered.
  TakeDescription(decoder->GetParameters());
  if (!SetRowSize()) return false;
  m_pixels.resize(static_cast<size_t>(m_imageSize));
  const bool isRead = decoder->ReadBlock(m_pixels.data(), m_pixels.size()) == m_pixels.size();
  // Three things are needed: all pixels were read, the checks asked for are still all set, and the
  // decoder reported no code.
  m_fitsPDF = isRead && stored.checks == CDescription::CheckAll && findings.GetCodeBits() == 0;
  return isRead;
}

BSE::CObjectPtr<BSE::IStream> CCodecJPEG2000::OnGetEncodedStream() {
  // Decoding has used up the input, so it is rewound before it is passed on. If it can't be, the
  // pixels are there already.
  if (!m_decode && m_fitsPDF && m_input->Rewind()) return m_input;
  m_compression = None;
  return nullptr;
}

CDescription CCodecJPEG2000::MakeDescription() const {
  CDescription image;
  image.width = m_width;
  image.height = m_height;
  image.components = m_components;
  image.bitsPerComponent = m_bitsPerComponent;
  image.resolutionX = m_resolutionX;
  image.resolutionY = m_resolutionY;
  image.quality = m_quality;
  image.isExtended = m_isExtended;
  // Opacity is the last channel: 3 for RGBAlpha with its four components, and -1 for none.
  image.opacityChannel = HasAlpha() ? m_components - 1 : -1;
  image.premultiplied = m_isPremultiplied;
  image.colorSpace = CDescription::GuessColorSpace(m_components - HasAlpha());
  // Compares enumerators, so it depends on their order in EColorSpace.
  image.colorSpaceKnown = m_colorSpace <= CMYK || m_colorSpace == Palette;
  if (m_colorSpace == Palette) {
    // Replaces the guess made from a single component, because the entries are RGB triples.
    image.colorSpace = CDescription::RGB;
    image.palette = m_palette;
    image.paletteEntries = m_paletteSize;
    image.paletteChannels = 3;
  }
  return image;
}

bool CCodecJPEG2000::OnBeginPage() {
  if (m_pageCount != 0) return false;
  const CDescription image = MakeDescription();
  m_encoder = new BSE::CJPXEncodeFilter(m_output, &image, m_errorContext);
  return m_encoder->IsValid();
}

bool CCodecJPEG2000::OnWriteLine(int row, const unsigned char* bytes) {
  return m_encoder->WriteAll(bytes, static_cast<size_t>(m_bytesPerRow));
}

// The member is emptied before Finish runs, so the encoder is released whether that succeeds or
// fails.
bool CCodecJPEG2000::OnEndPage() { return std::exchange(m_encoder, nullptr)->Finish(); }

}  // namespace PDF
