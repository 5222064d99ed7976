// Writes an image as an image file.
#include <algorithm>
#include <string_view>

#include "bse/stream/copy_in_blocks.h"
#include "image/codec/codec.h"
#include "image/convert/color_filters.h"
#include "image/convert/image_size_filter.h"
#include "image/pdf/image.h"
#include "pdf/file/file.h"
#include "pdf/object/filter_chain.h"

namespace PDF {

namespace {

// Samples on their way to a codec.
struct SExportedRows : CImageParams {
  void Pad(BSE::IErrorContext* context) {
    // The length follows from the present depth and space, so these must still describe the
    // stream.
    stream = new CImageSizeFilter(stream, context, GetRowSize() * height, colorSpace);
  }

  void Widen() {
    // The filter reads the old depth from this object, so the new one is set after it is built.
    if (bitsPerComponent != 8) stream = new CConvertTo8BPCFilter(stream, *this);
    bitsPerComponent = 8;
  }

  void ConvertToDevice(int components) {
    // Indexes are kept as they are, since the conversion has to look them up. Space and depth
    // change only after the filter has taken the old ones.
    if (!HasIndexes()) Widen();
    stream = new CConvertColorsFilter(stream, *this, GetDeviceFormat(components));
    colorSpace = CColorSpace::GetDeviceColorSpace(colorSpace->GetDocument(), components);
    bitsPerComponent = 8;
  }

  // Files must not have indexes beyond their palette.
  bool GivePalette(CCodec& codec) {
    const int entries = GetPaletteSize(*colorSpace);
    std::vector<unsigned char> palette = GetPaletteAsRGB(*colorSpace);
    if (palette.empty()) return false;
    codec.SetPalette(std::move(palette));
    codec.SetPaletteSize(entries);
    // With 16 entries a 4-bit index can't go beyond the palette, and the depth may stay.
    if (entries >= 1 << bitsPerComponent) return true;
    // These pairs leave the values of the indexes alone, so that the limit to the palette is all
    // that acts: with 5 entries, the 4-bit indexes 5 to 15 become 4. The filter delivers bytes,
    // hence the new depth.
    stream = new CApplyDecodeFilter(stream, *this, std::array{0.0, (1 << bitsPerComponent) - 1.0});
    bitsPerComponent = 8;
    return true;
  }

  // A row that comes short counts as a failure.
  bool Read(std::vector<unsigned char>& row) const {
    row.resize(GetRowSize());
    return stream->ReadBlock(row.data(), row.size()) == row.size();
  }

  CStreamPtr stream;
};

int ChooseExportCompression(std::string_view name) {
  if (name.ends_with(".jpg") || name.ends_with(".jpeg")) return CCodec::JPEG;
  return name.ends_with(".tif") || name.ends_with(".tiff") ? CCodec::LZW : CCodec::DefaultCompression;
}

// Brings the colours into a form that the codec takes, and tells it of that.
bool DescribeExport(CCodec& codec, SExportedRows& colors, bool hasAlpha) {
  const DOC::EColorFamily family = GetPlainFamily(*colors.colorSpace);
  const std::string_view format = codec.GetFormatName();
  const bool isGray = family == DOC::DeviceGray || family == DOC::CalGray;
  // CMYK is kept for three formats, and turned into RGB for others, like the remaining spaces.
  const bool isKept = isGray || family == DOC::DeviceRGB || family == DOC::CalRGB || family == DOC::Indexed ||
                      (family == DOC::DeviceCMYK && (format == "TIFF" || format == "JPEG" || format == "JPEG2000"));
  // Opacity has to be interleaved with real colours, so with it even a palette is resolved. Gray
  // stays at one component.
  if (hasAlpha || !isKept) colors.ConvertToDevice(isGray ? 1 : 3);
  const int components = colors.GetComponents();
  // Only images of one component may keep fewer than 8 bits.
  if (components > 1 && colors.bitsPerComponent < 8) colors.Widen();
  // Has to come before the codec is told the depth, which this may raise to 8.
  if (colors.HasIndexes() && !colors.GivePalette(codec)) return false;
  codec.SetWidth(colors.width);
  codec.SetHeight(colors.height);
  codec.SetBitsPerComponent(colors.bitsPerComponent);
  // The flag counts as one more component.
  codec.SetComponents(components + hasAlpha);
  codec.SetColorSpace(colors.HasIndexes() ? CCodec::Palette
                      : components == 4   ? CCodec::CMYK
                      : components == 3   ? (hasAlpha ? CCodec::RGBAlpha : CCodec::RGB)
                                          : (hasAlpha ? CCodec::GrayAlpha : CCodec::Gray));
  return colors.stream->IsValid();
}

// With alpha, both images must have the same size and 8 bits, and alpha a single component,
// because the samples are joined byte by byte.
bool WriteExportedRows(CCodec& codec, const SExportedRows& colors, const SExportedRows& alpha) {
  std::vector<unsigned char> row, opacity, pixels;
  const size_t components = colors.GetComponents();
  for (int y = 0; y < colors.height; ++y) {
    if (!colors.Read(row) || (alpha.stream && !alpha.Read(opacity))) return false;
    pixels.resize(alpha.stream ? row.size() + opacity.size() : 0);
    // Without alpha there is no opacity, so the loop does nothing and the row goes out as it was
    // read. Otherwise copy_n gives the place behind the copied colours: for the RGB pixel 2, bytes
    // 6 to 8 go to 8 to 10, and its opacity to 11.
    for (size_t x = 0; x < opacity.size(); ++x)
      *std::copy_n(&row[x * components], components, &pixels[x * (components + 1)]) = opacity[x];
    if (!codec.WriteLine(y, alpha.stream ? pixels.data() : row.data())) return false;
  }
  return true;
}

}  // namespace

// Null unless the data alone shows the image as it is.
CStreamPtr CImage::OpenPlainJPEG() {
  constexpr double DefaultResolution = 72;
  const CColorSpace* space = GetColorSpace();
  // The bare data would lose a mask, so an image that has one must be encoded anew.
  if (!space || !HasLastFilter("DCTDecode") || GetMask() || Get("SMask") || Get("IsMask")->GetBooleanValue())
    return nullptr;
  if (std::vector<double> pairs; ClassifyDecode(pairs) != Plain || GetPlainFamily(*space) > DOC::DeviceRGB)
    return nullptr;
  // Another resolution has to be written into the file, which takes the codec.
  if (m_resolutionX != DefaultResolution || m_resolutionY != DefaultResolution) return nullptr;
  const CObjectPtr filters = Get("Filter"), parameters = Get("DecodeParms");
  const int last = filters->IsArray() ? filters->GetSize() - 1 : 0;
  const CObjectPtr transform = (parameters->IsArray() ? parameters[last] : parameters)["ColorTransform"];
  // The 0 says that three components are stored without a colour transform. That stands in the PDF
  // and not in the data, so a reader of the bare file could show wrong colours.
  if (transform && transform->GetIntegerValue() == 0 && GetComponentCount() == 3) return nullptr;
  CStreamPtr data = (*this)->GetStream();
  if (!BSE::IsValidStream(data.Get()) || !data->Rewind()) return nullptr;
  // Undoes the filters before the last and leaves the JPEG data coded: for ASCII85Decode and
  // DCTDecode, only the first is run.
  for (int i = 0; i < last && data; ++i)
    data = CreateDecodeFilterChain(data, filters[i]->GetName(), *this, parameters[i]);
  return BSE::IsValidStream(data.Get()) ? data : nullptr;
}

bool CImage::Export(BSE::IStream* file, const char* name, int compression) {
  if (!*this || !name || !BSE::IsValidStream(file)) return false;
  if (compression == CCodec::DefaultCompression) compression = ChooseExportCompression(name);
  const std::unique_ptr<CCodec> codec = CCodec::CreateForOutput((*this)->GetFile(), name);
  // A missing codec is no hindrance yet, because plain JPEG data can be copied without one. If
  // there is none to copy, the image is encoded below, and then the codec is needed.
  const bool wantsJPEG = compression == CCodec::JPEG && (!codec || codec->GetFormatName() == std::string_view("JPEG"));
  if (const CStreamPtr data = wantsJPEG ? OpenPlainJPEG() : nullptr)
    return BSE::CopyInBlocks(*data, *file) && file->Finish();
  if (!codec || !codec->Create(file)) return false;
  codec->SetCompression(compression);
  codec->SetResolutionX(m_resolutionX);
  codec->SetResolutionY(m_resolutionY);
  const bool isWritten = WriteToCodec(codec.get());
  // Close stands first so that it is called even when the writing has failed.
  return codec->Close() && isWritten;
}

bool CImage::WriteToCodec(CCodec* codec) {
  SExportedRows colors, alpha;
  colors.stream = codec ? OpenColors(colors) : nullptr;
  if (!colors.stream) return false;
  // Comes before the conversions, so that they find all the rows that the height promises.
  colors.Pad(Get());
  CImage mask = GetSMask();
  alpha.stream = mask.OpenColors(alpha);
  // Opacity is joined pixel by pixel, so a mask of another size is left out and the image is
  // written without it.
  if (alpha.width != colors.width || alpha.height != colors.height || alpha.GetComponents() != 1)
    alpha.stream = nullptr;
  if (alpha.stream) {
    alpha.Pad(mask.Get());
    alpha.Widen();
  }
  // The codec must know the size, depth and colours before its page begins.
  if (!DescribeExport(*codec, colors, alpha.stream) || !codec->BeginPage()) return false;
  const bool isWritten = WriteExportedRows(*codec, colors, alpha);
  // A page that has begun is ended even if a row failed, and the failure is still reported.
  return codec->EndPage() && isWritten;
}

}  // namespace PDF
