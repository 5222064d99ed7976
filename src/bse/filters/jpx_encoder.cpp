/*
 * Encodes rows of samples as a JP2 or JPX file. The constructor checks the image and sets up the
 * codestream encoder, Write() feeds it sample bytes, and OnFinish() puts the finished codestream
 * into boxes that carry colour, resolution, palette and opacity. The header given to the encoder
 * and the one written with the boxes are derived from the same copied parameters, so they agree.
 */
#include "bse/error_context.h"
#include "bse/filters/jpx/codestream_encoder.h"
#include "bse/filters/jpx/codestream_header.h"
#include "bse/filters/jpx_filter.h"
#include "bse/limits.h"
#include "bse/shield.h"

namespace BSE {

namespace {

using JPX::SChannelDefinition;
using JPX::SColorSpecification;

// A palette with fewer bytes than its entries and channels call for counts as none. MakeBoxes()
// relies on this when it copies that many bytes.
bool HasPalette(const CJPXParameters& image) {
  return image.paletteEntries && image.paletteChannels &&
         image.palette.size() >= size_t(image.paletteEntries) * image.paletteChannels;
}

JPX::SImageHeader MakeHeader(const CJPXParameters& image) {
  return {image.width,           image.height,    image.components, {static_cast<int>(image.bitsPerComponent)},
          image.colorSpaceKnown, image.isExtended};
}

// For each of the three components its range and the sample that stands for 0, then the illuminant.
std::vector<uint32_t> MakeLabParameters(const CJPXParameters& image) {
  constexpr uint32_t D65 = 0x443635;
  const int64_t highest = (int64_t(1) << image.bitsPerComponent) - 1;
  std::vector<uint32_t> parameters;
  for (const int* limits : {image.lRange, image.aRange, image.bRange}) {
    // At least 1, because the next step divides by it and the limits may be equal.
    const int64_t range = std::max<int64_t>(int64_t(limits[1]) - limits[0], 1);
    parameters.push_back(static_cast<uint32_t>(range));
    // With 8 bits, limits of -100 and 100 give the range 200 and 255 - 100 * 255 / 200 = 128;
    // limits of 0 and 100 give 100 and 0.
    parameters.push_back(static_cast<uint32_t>(highest - limits[1] * highest / range));
  }
  parameters.push_back(D65);
  return parameters;
}

SColorSpecification MakeColor(const CJPXParameters& image) {
  SColorSpecification color;
  color.approximation = image.isExtended;  // JP2 files must say 0, JPX files must not
  switch (image.colorSpace) {
    case CJPXParameters::RGB:
      color.space = SColorSpecification::SRGB;
      break;
    case CJPXParameters::CMYK:
      color.space = SColorSpecification::CMYK;
      break;
    case CJPXParameters::YCC:
      color.space = SColorSpecification::SYCC;
      break;
    case CJPXParameters::Lab:
      color.space = SColorSpecification::Lab;
      color.parameters = MakeLabParameters(image);
      break;
    case CJPXParameters::ICC:
      color.method = SColorSpecification::RestrictedProfile;
      color.profile = image.profile;
      break;
    default:
      color.space = SColorSpecification::Gray;
  }
  return color;
}

// Colours are numbered from 1, passing over the opacity. With four components and opacityChannel 1
// the entries are {0, Color, 1}, {1, type, 0}, {2, Color, 2}, {3, Color, 3}.
std::vector<SChannelDefinition> DefineOpacity(const CJPXParameters& image) {
  const unsigned type = image.premultiplied ? SChannelDefinition::PremultipliedOpacity : SChannelDefinition::Opacity;
  std::vector<SChannelDefinition> definitions;
  for (unsigned channel = 0, color = 0; channel < image.components; ++channel) {
    if (static_cast<int>(channel) == image.opacityChannel)
      definitions.push_back({channel, type, 0});
    else
      definitions.push_back({channel, SChannelDefinition::Color, ++color});
  }
  return definitions;
}

JPX::SBoxes MakeBoxes(const CJPXParameters& image) {
  JPX::SBoxes boxes;
  boxes.colors = {MakeColor(image)};
  boxes.resolutionX = image.resolutionX;
  boxes.resolutionY = image.resolutionY;
  if (HasPalette(image)) {
    boxes.palette.depths.resize(image.paletteChannels);
    boxes.palette.values.assign(image.palette.begin(),
                                image.palette.begin() + image.paletteEntries * image.paletteChannels);
    // Component 0 holds the indexes, so it feeds every column. With a palette, opacityChannel is
    // disregarded.
    for (unsigned column = 0; column < image.paletteChannels; ++column)
      boxes.sources.push_back({0, static_cast<int>(column)});
  } else if (image.opacityChannel >= 0) {
    boxes.definitions = DefineOpacity(image);
  }
  return boxes;
}

bool CanEncode(const CJPXParameters& image) {
  constexpr unsigned MostBits = 16;
  return RowBytes(image.width, image.components, image.bitsPerComponent).value_or(0) > 0 && image.height > 0 &&
         image.height <= INT32_MAX && image.components <= JPX::MostComponents && image.bitsPerComponent <= MostBits;
}

}  // namespace

CJPXEncodeFilter::CJPXEncodeFilter(IStream* target, const CJPXParameters* parameters, IErrorContext* errorContext)
    : CBufferedEncodeFilter(target, errorContext) {
  // Leaves m_encoder null, which makes IsValid() false and Write() return 0.
  if (!parameters || !CanEncode(*parameters)) return;
  m_parameters = *parameters;
  // A value between two indexes, or between the two bilevel values, has no meaning, so such images
  // are not smooth.
  const JPX::SCoding coding{
      .quality = m_parameters.quality,
      .isSmooth = !HasPalette(m_parameters) && m_parameters.bitsPerComponent > 1,
      .isRGB = m_parameters.colorSpace == CJPXParameters::RGB && m_parameters.components >= 3,
  };
  m_encoder = std::make_unique<JPX::CCodestreamEncoder>(MakeHeader(m_parameters), coding);
}

CJPXEncodeFilter::~CJPXEncodeFilter() {
  // The base destructor would be too late: OnFinish() of this class is then out of reach and
  // m_encoder gone. The result is dropped, so a caller who needs it must call Finish() first.
  Shield([this] { (void)Finish(); });
}

size_t CJPXEncodeFilter::GetBufferSize() {
  return GetWholeRowsSize(m_encoder ? m_encoder->GetRowSize() : 0, m_parameters.height);
}

size_t CJPXEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  // Bytes beyond the image are not taken: with 10 missing and 16 offered, 10 are encoded and
  // returned.
  count = std::min<uint64_t>(count, m_encoder->GetMissing());
  if (!m_encoder->Write({buffer, count})) {
    ReportError(m_errorContext, new CJPXError(JPX::EStatus::Fatal));
    return 0;
  }
  m_position += static_cast<int64_t>(count);
  return count;
}

bool CJPXEncodeFilter::OnFinish() {
  JPX::SBoxes boxes = MakeBoxes(m_parameters);
  boxes.codestream = m_encoder->Finish();
  // Nothing has been written here yet, so an incomplete image puts no boxes into the output.
  // GetMissing() tells it from a failure of the encoder.
  if (boxes.codestream.empty()) {
    ReportError(m_errorContext, new CJPXError(m_encoder->GetMissing() ? JPX::EStatus::CutOff : JPX::EStatus::Fatal));
    return false;
  }
  JPX::WriteBoxes(MakeHeader(m_parameters), boxes, *m_output);
  if (CBufferedEncodeFilter::OnFinish()) return true;
  ReportError(m_errorContext, new CJPXError(JPX::EStatus::WriteFailed));
  return false;
}

}  // namespace BSE
