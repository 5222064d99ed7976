// Images from image files.
#include <numeric>

#include "bse/system/trace.h"
#include "edit/creator/creator.h"
#include "image/codec/codec.h"
#include "image/samples/bilevel.h"
#include "pdf/file/file.h"

namespace PDF {

namespace {

// A negative index means that no palette entry is transparent.
bool IsBilevelPage(const CCodec& codec) {
  return codec.GetComponents() == 1 && codec.GetBitsPerComponent() == 1 && codec.GetTransparentIndex() < 0;
}

bool HasLightEntryFirst(const CCodec& codec) {
  const std::vector<unsigned char>& palette = codec.GetPalette();
  // Adds up red, green and blue: white first and black second gives 765 > 0, so true. Equal
  // entries give false.
  const auto getLight = [&](int entry) { return std::accumulate(&palette[3 * entry], &palette[3 * entry] + 3, 0); };
  return codec.GetColorSpace() == CCodec::Palette && palette.size() >= 6 && getLight(0) > getLight(1);
}

}  // namespace

CImage CCreator::CreateImage(BSE::IStream* file) {
  CImage image(CreateObject());
  if (!image.CreateFromStream(file)) return CImage();
  if (!GetVersion().IsPdfA()) return image;
  image.SetColorSpace(MakeColorSpaceConformant(image["ColorSpace"]));
  // PDF/A-1 forbids soft masks; the later parts allow them.
  return GetVersion().GetPart() != 1 || ConvertSoftMaskToStencil(image) ? image : CImage();
}

bool CCreator::ConvertSoftMaskToStencil(CImage& image) {
  if (!image.DetachOpacity()) return false;
  CImage mask = image.GetSMask();
  if (!mask) return true;
  BSE::Trace("D", "PDF Creator", "Convert SMask of signature image to Mask for PDF/A-1 compliance.");
  // High samples are opaque in a soft mask, but in a stencil mask 1 hides and 0 paints. Hence the
  // inversion, and the dithering down to one bit.
  if (!mask.Invert() || !mask.ConvertToBitonal(CDitherer::FloydSteinberg)) return false;
  mask.SetImageMask(true);
  // Matte has a meaning in soft masks only.
  mask->DeleteEntry("Matte");
  image->DeleteEntry("SMask");
  image.SetMask(mask);
  return true;
}

// The darker colour is the one that is painted.
CImage CCreator::CreateImageMask(BSE::IStream* file) {
  const std::unique_ptr<CCodec> codec = CCodec::OpenFirstPage(GetFile(), file);
  if (!codec || !IsBilevelPage(*codec)) return CImage();
  CImage image(CreateObject());
  if (!image.CreateFromCodec(codec.get())) return CImage();
  image.SetImageMask(true);
  // A stencil paints where samples are 0, so a palette with its lighter colour at 0 needs
  // inverting.
  return HasLightEntryFirst(*codec) && !image.Invert() ? CImage() : image;
}

}  // namespace PDF
