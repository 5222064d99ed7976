// Makes an image of a page of an image file.
#include <algorithm>
#include <bit>

#include "bse/stream/embedded_stream.h"
#include "bse/stream/memory_stream.h"
#include "image/codec/codec.h"
#include "image/convert/color_filters.h"
#include "image/convert/image_size_filter.h"
#include "image/convert/new_image.h"
#include "image/samples/channel_filter.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

CObjectPtr DefinePalette(const CCodec& codec, CFile& file) {
  constexpr unsigned char BlackWhite[] = {0, 0, 0, 255, 255, 255};
  // The smallest of three holds: the count of the codec, the whole entries among its bytes, and
  // the 256 that an 8-bit index can reach. This keeps the span below inside the table.
  const int entries = std::min<int>({codec.GetPaletteSize(), int(codec.GetPalette().size() / 3), 256});
  if (entries < 1 || codec.GetBitsPerComponent() > 8) return nullptr;
  const std::span palette(codec.GetPalette().data(), 3 * entries);
  if (codec.GetBitsPerComponent() == 1 && std::ranges::equal(palette, BlackWhite)) return MakeName("DeviceGray");
  // A palette of grays is stored with one byte for each entry, as the step of 3 below takes only
  // the first of each: 0A0A0A C8C8C8 becomes 0A C8.
  const bool isGray = HasEqualComponents(palette, 3);
  std::vector<unsigned char> table;
  for (size_t i = 0; i < palette.size(); i += isGray ? 3 : 1) table.push_back(palette[i]);
  const CObjectPtr lookup = file.CreateObject();
  if (!StoreDeflated(lookup, table.data(), table.size())) return nullptr;
  return MakeArray(
      {MakeName("Indexed"), MakeName(isGray ? "DeviceGray" : "DeviceRGB"), MakeInteger(entries - 1), lookup});
}

CObjectPtr DefineColorSpace(const CCodec& codec, CFile& file) {
  if (codec.GetColorSpace() == CCodec::Palette) return DefinePalette(codec, file);
  const char* name = CCodec::GetDeviceSpaceName(codec.GetColorSpace());
  return name ? MakeName(name) : nullptr;
}

// The rows that could be read, without channels that the colour space has no use for.
CStreamPtr OpenCodecSamples(CCodec& codec, int components) {
  CStreamPtr samples = codec.GetSamples();
  if (!samples) return nullptr;
  // Keeps the leading rows that were decoded; the size filter in TakeSamples makes up for the
  // rest. With 80 rows of 40 bytes and 10 missing, 3200 / 80 * 70 = 2800 bytes remain. Having no
  // rows at all is a case of its own, since CEmbeddedStream takes a length of 0 for all of the
  // data.
  if (const int64_t rows = codec.GetHeight() - codec.GetMissingRows(); rows == 0)
    samples = new BSE::CMemoryStream;
  else if (rows < codec.GetHeight())
    samples = new BSE::CEmbeddedStream(samples, 0, samples->GetLength() / codec.GetHeight() * rows);

  const int channels = codec.GetComponents() - codec.HasAlpha(), bytes = codec.GetBitsPerComponent() / 8;
  if (channels == components && (bytes > 0 || !codec.HasAlpha())) return samples;
  if (channels < components || bytes == 0) return nullptr;
  // One flag for each byte of a pixel; those that resize adds are false. Of 4 channels with 16
  // bits, 3 components keep the first 6 bytes of 8.
  std::vector<bool> selected(components * bytes, true);
  selected.resize(channels * bytes);
  return new CChannelFilter(samples, selected);
}

}  // namespace

bool CImage::CreateFromStream(BSE::IStream* file) {
  const std::unique_ptr<CCodec> codec = CCodec::OpenFirstPage((*this)->GetFile(), file);
  return codec && CreateFromCodec(codec.get());
}

// Size, depth and colour space are entered first, because the later steps read them back from the
// image. Compressed data is taken over unchanged where that is possible; only otherwise is the
// codec told to decode, and masks are then taken as images of their own.
bool CImage::CreateFromCodec(CCodec* codec) {
  SetXObjectImageType();
  SetWidth(codec ? codec->GetWidth() : 0);
  SetHeight(codec ? codec->GetHeight() : 0);
  SetBitsPerComponent(codec ? codec->GetBitsPerComponent() : 0);
  if (!codec) SetColorSpace(MakeName("DeviceGray"));
  const CObjectPtr space = codec && (*this)->GetFile() ? DefineColorSpace(*codec, *(*this)->GetFile()) : nullptr;
  if (!space) return false;
  SetColorSpace(space);
  m_resolutionX = codec->GetResolutionX();
  m_resolutionY = codec->GetResolutionY();
  if (TakeEncodedData(*codec)) return true;
  codec->SetDecode(true);
  if (!TakeSamples(*codec)) return false;
  TakeMasks(*codec);
  return true;
}

bool CImage::TakeEncodedData(CCodec& codec) {
  // Viewers disagree on the palettes of JPEG 2000 data, and on opacity there that does not have 8 bits.
  const bool isPlain = codec.GetColorSpace() != CCodec::Palette &&
                       std::has_single_bit(unsigned(codec.GetBitsPerComponent())) &&
                       codec.GetComponents() - codec.HasAlpha() == GetComponentCount();
  const bool keepsAlpha = codec.GetCompression() == CCodec::JPEG2000 && codec.GetBitsPerComponent() == 8;
  if (codec.GetDecode() || !isPlain || (codec.HasAlpha() && !keepsAlpha)) return false;
  const CStreamPtr data = codec.GetEncodedStream();
  const char* filter = GetFilterName(codec.GetCompression());
  if (!data || !filter) return false;
  SetData(BSE::MakeObject<BSE::CEmbeddedStream>(data, 0, 0), nullptr, nullptr);
  SetEntry("Filter", MakeName(filter));
  // 1 says that the data holds plain opacity, 2 that its colours are already multiplied by it.
  if (codec.HasAlpha()) SetEntry("SMaskInData", MakeInteger(codec.GetAlphaFlag() ? 2 : 1));
  if (codec.GetCompression() == CCodec::Group4)
    SetEntry("DecodeParms", CreateFaxParameters(CCodec::Group4, GetWidth()));
  if (codec.GetCompression() != CCodec::JPEG) return true;
  // Without the entry, a viewer assumes a transform for 3 components and none for 4. It is written
  // only where the data differs: 0 for RGB that was stored directly, 1 for CMYK that was
  // transformed.
  if (const bool isTransformed = codec.GetColorTransform() > 0; isTransformed != (codec.GetComponents() == 3))
    SetEntry("DecodeParms", MakeDictionary({{"ColorTransform", MakeInteger(isTransformed)}}));
  if (codec.GetComponents() == 4 && codec.IsCMYKInverted())
    SetEntry("Decode", MakeRealArray(std::array{1., 0., 1., 0., 1., 0., 1., 0.}));
  return true;
}

bool CImage::TakeSamples(CCodec& codec) {
  CStreamPtr samples = OpenCodecSamples(codec, GetComponentCount());
  const int bits = codec.GetBitsPerComponent();
  if (!samples || !GetColorSpace()) return false;
  if (!std::has_single_bit(unsigned(bits))) {  // PDF has no such depth
    samples = new CApplyDecodeFilter(samples, {GetColorSpace(), bits, GetWidth(), GetHeight()}, GetDefaultDecode());
    SetBitsPerComponent(8);
  }
  const bool deflates = codec.GetFormatName() == std::string_view("PNG");
  // GetDataSize goes by the entries of the image, so a changed depth has to be set before this.
  // The filter brings short data up to that length.
  SetData(BSE::MakeObject<CImageSizeFilter>(samples, Get(), GetDataSize(), GetColorSpace()),
          deflates ? "FlateDecode" : nullptr, nullptr);
  return true;
}

void CImage::TakeMasks(CCodec& codec) {
  if (BSE::IStream* bits = codec.GetMask()) {
    CImage mask = CreateMaskImage(*this, 1);
    mask.SetData(bits, nullptr, nullptr);
    SetMask(mask);
  }
  if (BSE::IStream* alpha = codec.GetAlpha()) {
    CImage mask = CreateMaskImage(*this, codec.GetBitsPerComponent());
    mask.SetData(alpha, nullptr, nullptr);
    // Colours multiplied by their opacity are the same as colours blended with black, and the
    // matte tells a viewer to undo that.
    if (codec.GetAlphaFlag()) mask.SetMatte(CreateBlackMatte(GetComponentCount()));
    SetSMask(mask);
  }
}

}  // namespace PDF
