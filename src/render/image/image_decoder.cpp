/*
 * Turns an image and its mask into rasters by passing rows from a sample stream through a
 * CSampleUnpacker into a CRowReducer. DecodeImage answers from the cache where it can, and
 * otherwise makes a CImageDecoder for this one image. Its Decode takes one of three ways: a
 * stencil, colours whose data bring their own alpha, or colours with a separate mask or colour
 * key. Each way fills the shared m_result, in which a raster that could not be made stays null.
 * Errors reported meanwhile are kept with the result, so that a cache hit can report them again.
 */
#include "render/image/image_decoder.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <optional>
#include <utility>

#include "bse/error_handler.h"
#include "bse/heap.h"
#include "bse/shield.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "pdf/file/file.h"
#include "render/image/sample_unpacker.h"

namespace PDF {

namespace {

using CSurfacePtr = BSE::CObjectPtr<REN::CSurface>;

constexpr int64_t LargeImage = 1 << 20;  // pixels
constexpr unsigned char Full = 255;
// Costs charged to the work limit: one sum for each call of DecodeImage, one for each row, and one
// for each byte. A row of 300 bytes costs 350.
constexpr int ImageWork = 2000, RowWork = 50, ByteWork = 1;
constexpr size_t ReadBytes = 64 << 10;

// Calls row(samples) for each row that the data hold, even in part: the rest of that one is `blank`. Ends when the
// reducer is complete.
template <class Row>
void ReadRows(BSE::IStream& samples, size_t rowSize, int height, unsigned char blank, const CRowReducer& reducer,
              Row&& row) {
  if (!samples.Rewind()) return;
  // Rows of 1000 bytes are read 65 at a time, and a row beyond ReadBytes still gets a buffer of
  // its own. Both rowSize and height must be at least 1, for the division and the clamp.
  const size_t rowsAtOnce = std::clamp<size_t>(ReadBytes / rowSize, 1, height);
  std::vector<unsigned char> buffer(rowsAtOnce * rowSize);
  for (size_t left = height; left > 0 && !reducer.IsComplete(); left -= std::min(left, rowsAtOnce)) {
    const size_t wanted = std::min(left, rowsAtOnce) * rowSize, read = samples.ReadBlock(buffer.data(), wanted);
    // Without this a row cut short would end in samples of the block before.
    std::fill(buffer.begin() + read, buffer.begin() + wanted, blank);
    // A row counts once its first byte is there: with rows of 100 bytes and 250 read, the third
    // has 50 bytes of data and 50 of blank.
    for (size_t start = 0; start < read; start += rowSize) {
      if (!BSE::CWorkLimit::Spend(RowWork + rowSize * ByteWork)) return;
      row(&buffer[start]);
    }
    if (read < wanted) return;
  }
}

// The sample that makes white, or as near as one value for all components comes.
unsigned char GetPaperSample(const CColorSpace& space) {
  // For inks 0 means none of them, and four components are taken for inks as well.
  const bool isInk = space.GetFamily() == DOC::Separation || space.GetFamily() == DOC::DeviceN;
  return isInk || space.GetNumberOfComponents() == 4 ? 0 : Full;
}

// Takes out the colour that an image was blended with in advance.
void RemoveMatte(const DOC::CColor& matte, const REN::CSurface& mask, REN::CSurface& colors) {
  const int n = colors.GetComponentCount();
  if (matte.GetCount() != n) return;
  // The opacities are looked up pixel by pixel, so rasters of different sizes cannot be matched,
  // and the colours stay as they are.
  if (mask.GetWidth() != colors.GetWidth() || mask.GetHeight() != colors.GetHeight())
    return BSE::Trace("D", "PaintInlineImage", "Width / Heigth mismatch with matte");
  for (int c = 0; c < n; ++c) {
    const int base = DOC::ToByte(matte[c]);
    for (int y = 0; y < colors.GetHeight(); ++y) {
      unsigned char* sample = colors.GetRow(y) + c;
      const unsigned char* alpha = mask.GetRow(y);
      // Blending moved each sample towards the matte in proportion to the opacity, and this moves
      // it back: with matte 0, sample 100 and alpha 128 it becomes 100 * 255 / 128 = 199. Where
      // alpha is 0 the colour is lost and a division impossible, so it becomes white.
      for (int x = 0; x < colors.GetWidth(); ++x, sample += n)
        *sample = alpha[x] == 0 ? Full : std::clamp<int>(base + (*sample - base) * Full / alpha[x], 0, Full);
    }
  }
}

// The smallest and the largest sample of each component, as the sample stream has them.
std::vector<int64_t> GetKeyRanges(const CObjectPtr& colorKey, CImage& image) {
  std::vector<int64_t> ranges;
  for (int i = 0; i < std::min(colorKey->GetSize(), 2 * DOC::CColor::MaxComponents); ++i)
    ranges.push_back(colorKey[i]->GetIntegerValue());
  if (!image.HasReversedSamples()) return ranges;
  // Reversed samples count down from the highest value, so the ends of a range also change places:
  // at 8 bits 10 to 20 becomes 235 to 245.
  const int64_t highest = (int64_t(1) << std::clamp(image.GetBitsPerComponent(), 1, 16)) - 1;
  for (size_t i = 0; i + 1 < ranges.size(); i += 2)
    ranges[i] = highest - std::exchange(ranges[i + 1], highest - ranges[i]);
  return ranges;
}

// Keeps the last of the errors that are reported while it lives.
class CDamageWatch : public BSE::CBasicErrorContext {
public:
  explicit CDamageWatch(const CImage& image) : CBasicErrorContext(image->GetFile()), m_guard(this) {}
  void OnReport(BSE::IError* error) override {
    // Each clone replaces the one before, which leaves the last.
    BSE::Shield([&] { m_damage.reset(error->Clone()); });
  }
  const std::shared_ptr<const BSE::IError>& Get() const { return m_damage; }

private:
  BSE::CDynamicContextGuard m_guard;
  std::shared_ptr<const BSE::IError> m_damage;
};

// A cache hit reads no stream and so meets no errors itself. It reports a clone, and the cached
// error stays for the next hit.
void ReportDamage(const CImage& image, const SDecodedImage& known) {
  if (known.damage) BSE::ReportError(image->GetFile(), known.damage->Clone());
}

// Good for one Decode only: m_result is filled step by step and never reset. The watch starts with
// the constructor, before any stream of the image is opened here.
class CImageDecoder {
public:
  CImageDecoder(REN::CColorTransformCache& transforms, CImageCache& cache, const CDefaultColorSpaces& defaults,
                const SImageLimits& limits, const BSE::CRect& visible, const CImage& image)
      : m_transforms(transforms),
        m_cache(cache),
        m_defaults(defaults),
        m_limits(limits),
        m_visible(visible),
        m_damage(image) {}

  SDecodedImage Decode(CImage& given);

private:
  CSurfacePtr CreateRaster(const CImage& image, CColorSpace* colorSpace, int components) const;
  CRowReducer CreateReducer(const CImage& image, REN::CSurface& raster) const;
  CSurfacePtr GetSharedSamples(const CImage& image, BSE::IStream& samples, CSampleUnpacker& unpacker,
                               unsigned char blank);
  void ReadColors(CImage& image, BSE::IStream* samples, const CObjectPtr& colorKey);
  void ReadAlphaChannel(const CImage& image, BSE::IStream& alpha);
  void ReadMask(CImage& mask, bool isStencil);
  void ReadWithMask(CImage& image);

  REN::CColorTransformCache& m_transforms;
  CImageCache& m_cache;
  const CDefaultColorSpaces m_defaults;
  const SImageLimits m_limits;
  const BSE::CRect m_visible;
  const CDamageWatch m_damage;
  SDecodedImage m_result;
};

// Null for an image without pixels, and when there is no memory.
CSurfacePtr CImageDecoder::CreateRaster(const CImage& image, CColorSpace* colorSpace, int components) const {
  int width = std::min(image.GetWidth(), m_limits.width), height = std::min(image.GetHeight(), m_limits.height);
  if (width < 1 || height < 1) return nullptr;
  // Both sides shrink by the root of the excess, which keeps the proportions: 2000 x 1000 with
  // room for 500000 pixels has an excess of 2 and becomes 1000 x 500. The height follows from the
  // width already rounded down, but neither side falls below 1.
  if (const double excess = std::sqrt(double(width) * height / m_limits.pixels); excess > 1) {
    width = std::max(static_cast<int>(width / excess), 1);
    height = std::clamp<int64_t>(m_limits.pixels / width, 1, height);
  }
  auto raster = BSE::MakeObject<REN::CSurface>(&m_transforms, colorSpace, width, height, components);
  return raster->HasPixels() ? raster : nullptr;
}

CRowReducer CImageDecoder::CreateReducer(const CImage& image, REN::CSurface& raster) const {
  CRowReducer reducer(image.GetWidth(), image.GetHeight(), raster, m_limits.across, m_limits.down);
  // A raster that the cache can keep may serve another place on the page, so it must be whole. For
  // a larger one the visible part is enough. `visible` has its y axis upwards and the reducer
  // counts from the top: y from 0.25 to 0.5 becomes the shares 0.5 to 0.75.
  if (!m_cache.CanKeep(raster.GetByteCount())) reducer.Restrict(1 - m_visible.y2, 1 - m_visible.y1);
  return reducer;
}

// An image that stands in several places is reduced anew for each, since it lies differently in its pixels. From the
// second place on its samples are therefore kept as they are decoded. Null when they are not.
CSurfacePtr CImageDecoder::GetSharedSamples(const CImage& image, BSE::IStream& samples, CSampleUnpacker& unpacker,
                                            unsigned char blank) {
  constexpr int64_t MostSamples = 1 << 20;
  const int number = image->GetObjNumber(), width = image.GetWidth(), height = image.GetHeight();
  // Without an object number there is no key. The division keeps the product from overflowing;
  // with three components up to 349525 pixels pass.
  if (number <= 0 || int64_t(width) * height > MostSamples / unpacker.GetComponents()) return nullptr;
  const auto getKey = [](int object, SImageLimits size) { return std::tuple(object, size, CDefaultColorSpaces()); };
  // The full size with 0 for the pixels marks the entry that holds samples instead of a painted
  // image.
  const auto key = getKey(number, {width, height, 0});
  if (const SDecodedImage* known = m_cache.Find(key)) {
    ReportDamage(image, *known);
    return known->colors;
  }
  // Keys are ordered by number, then by limits, so this range spans the entries of this object. If
  // there is none, this is the first place, and keeping the samples would not pay yet.
  if (!m_cache.HasAnyOf(getKey(number, {}), getKey(number, {INT_MAX, INT_MAX, INT64_MAX}))) return nullptr;

  const auto raster = BSE::MakeObject<REN::CSurface>(nullptr, nullptr, width, height, unpacker.GetComponents());
  if (!raster->HasPixels()) return nullptr;
  CRowReducer copier(width, height, *raster);
  ReadRows(samples, unpacker.GetSourceRowSize(), height, blank, copier,
           [&](const unsigned char* row) { copier.AddRow(unpacker.Unpack(row)); });
  // Data that end early are not shared. The caller then reads the stream again from its start and
  // fills the gap itself.
  if (!copier.IsComplete()) return nullptr;
  m_cache.Add(key, {.colors = raster, .mask = nullptr, .damage = m_damage.Get()}, raster->GetByteCount());
  return raster;
}

// With a colour key the mask comes from the same pass over the samples.
void CImageDecoder::ReadColors(CImage& image, BSE::IStream* samples, const CObjectPtr& colorKey) {
  if (!BSE::IsValidStream(samples)) return BSE::Trace("D", "PaintImage", "Missing sample stream");
  CColorSpace* space = image.GetColorSpace();
  if (!space) return;
  CSampleUnpacker unpacker(image, space, false);
  if (!unpacker.IsValid()) return;
  // The unpacker already turns indexes into colours of the base space, so the raster needs that
  // one. It exists, or the unpacker would not be valid.
  if (space->GetFamily() == DOC::Indexed) space = space->GetBaseColorSpace();
  m_result.colors = CreateRaster(image, m_defaults.Replace(space), unpacker.GetComponents());
  if (!m_result.colors) return;
  const int width = image.GetWidth(), height = image.GetHeight();
  CRowReducer colors = CreateReducer(image, *m_result.colors);
  // A colour key is compared with the samples before unpacking, which the shared raster no longer
  // has.
  if (const CSurfacePtr shared =
          colorKey ? nullptr : GetSharedSamples(image, *samples, unpacker, GetPaperSample(*space))) {
    // The first row of the image is the last of the raster, hence the countdown.
    for (int y = height; y-- > 0 && !colors.IsComplete();) colors.AddRow(shared->GetRow(y));
    BSE::CWorkLimit::Spend(shared->GetByteCount() * ByteWork);
    return;
  }

  std::optional<CRowReducer> mask;
  std::vector<int64_t> ranges;
  if (colorKey && (m_result.mask = CreateRaster(image, nullptr, 1))) {
    // The colours decide when the pass ends. Mask rows not reached by then become 0 in Finish,
    // which leaves them unpainted.
    mask.emplace(width, height, *m_result.mask, m_limits.across, m_limits.down);
    ranges = GetKeyRanges(colorKey, image);
  }
  std::vector<unsigned char> keyed(mask ? width : 0);
  ReadRows(*samples, unpacker.GetSourceRowSize(), height, GetPaperSample(*space), colors,
           [&](const unsigned char* row) {
             colors.AddRow(unpacker.Unpack(row));
             if (!mask) return;
             unpacker.UnpackColorKey(row, ranges, keyed.data());
             mask->AddRow(keyed.data());
           });
  colors.Finish(GetPaperSample(*space));
  if (mask) mask->Finish(0);
}

// One byte for each pixel, whatever the image says of its colours.
void CImageDecoder::ReadAlphaChannel(const CImage& image, BSE::IStream& alpha) {
  m_result.mask = CreateRaster(image, nullptr, 1);
  if (!m_result.mask) return;
  CRowReducer reducer = CreateReducer(image, *m_result.mask);
  ReadRows(alpha, image.GetWidth(), image.GetHeight(), 0, reducer,
           [&](const unsigned char* row) { reducer.AddRow(row); });
  reducer.Finish(0);
  m_result.hasAlphaChannel = true;
}

// A stencil paints where its samples are 0; the samples of other masks are opacities.
void CImageDecoder::ReadMask(CImage& mask, bool isStencil) {
  mask.AllowReduction(m_limits.width, m_limits.height);
  BSE::IStream* samples = mask.GetSampleStream();
  if (!BSE::IsValidStream(samples)) return BSE::Trace("D", "PaintImageMask", "Missing sample stream");
  // A mask with several components is ignored, and m_result.mask stays null.
  if (const CColorSpace* space = mask.GetColorSpace(); space && space->GetNumberOfComponents() != 1) return;
  CSampleUnpacker unpacker(mask, nullptr, isStencil);
  if (!unpacker.IsValid() || !(m_result.mask = CreateRaster(mask, nullptr, 1))) return;
  CRowReducer reducer = CreateReducer(mask, *m_result.mask);
  // The blank is a sample before unpacking: for a stencil it is all ones, which the inversion
  // turns into 0, so missing data paint nothing unless a decode array reverses them.
  ReadRows(*samples, unpacker.GetSourceRowSize(), mask.GetHeight(), isStencil ? Full : 0, reducer,
           [&](const unsigned char* row) { reducer.AddRow(unpacker.Unpack(row)); });
  reducer.Finish(0);
  m_result.interpolatesMask = mask.GetInterpolate();
}

void CImageDecoder::ReadWithMask(CImage& image) {
  CImage mask = image.GetSMask();
  const bool isSoftMask = mask->IsStream();
  // A soft mask takes precedence; the other entry, a colour key or a mask image, is not even
  // looked at then.
  const CObjectPtr other = isSoftMask ? CObjectPtr() : image.GetMask();
  ReadColors(image, image.GetSampleStream(), other->IsArray() ? other : CObjectPtr());
  // A new CImage for the same object lets go of the colour stream before that of the mask is
  // opened.
  image = CImage(CObjectPtr(image));  // one decoder at a time
  if (other->IsStream()) mask = CImage(other);
  if (m_result.colors && mask->IsStream()) {
    ReadMask(mask, !isSoftMask && (mask.GetImageMask() || mask.GetBitsPerComponent() == 1));
    // Possible only now that both rasters are complete, since each colour needs its opacity.
    if (DOC::CColor matte; m_result.mask && mask.GetMatte(matte)) RemoveMatte(matte, *m_result.mask, *m_result.colors);
  }
  m_result.overridesSoftMask = m_result.mask != nullptr;
}

// The caller gets back a new CImage of the same object, which it can still ask for its size.
SDecodedImage CImageDecoder::Decode(CImage& given) {
  // The image's streams end here: a decoder may hold several times what the page needs for painting it.
  CImage image = std::exchange(given, CImage(CObjectPtr(given)));
  // A colour key needs the very samples.
  if (!image.GetMask()->IsArray()) image.AllowReduction(m_limits.width, m_limits.height);
  if (image.GetImageMask()) {
    ReadMask(image, true);
  } else if (BSE::CObjectPtr<BSE::IStream> colors, alpha; image.GetSMaskInData(colors, alpha)) {
    ReadColors(image, colors, nullptr);
    if (m_result.colors) ReadAlphaChannel(image, *alpha);
  } else {
    ReadWithMask(image);
  }
  // Taken last, or errors from the mask would be missing.
  m_result.damage = m_damage.Get();
  return m_result;
}

// Limits beyond the size of an image and its mask make no difference, and should not make another entry in the cache.
void TightenLimits(const CImage& image, SImageLimits& limits) {
  const CImage softMask = image.GetSMask(), mask(image.GetMask());
  // With 100 samples a limit of 400 becomes 100, and the overhang goes too, as it counts only
  // where an axis is reduced. A limit of 50 stays, with its overhang.
  const auto tighten = [](int& pixels, SOverhang& overhang, int samples) {
    if (samples > pixels) return;
    pixels = samples;
    overhang = {};
  };
  tighten(limits.width, limits.across, std::max({image.GetWidth(), softMask.GetWidth(), mask.GetWidth()}));
  tighten(limits.height, limits.down, std::max({image.GetHeight(), softMask.GetHeight(), mask.GetHeight()}));
  limits.pixels = std::min(limits.pixels, int64_t(limits.width) * limits.height);
}

size_t CountBytes(const CSurfacePtr& raster) { return raster ? raster->GetByteCount() : 0; }

}  // namespace

SDecodedImage DecodeImage(REN::CColorTransformCache& transforms, CImageCache& cache, CImage& image,
                          const CDefaultColorSpaces& defaults, SImageLimits limits, const BSE::CRect& visible) {
  BSE::CWorkLimit::Spend(ImageWork);
  const bool isInline = image->GetObjNumber() <= 0;
  if (isInline) return CImageDecoder(transforms, cache, defaults, limits, visible, image).Decode(image);
  TightenLimits(image, limits);
  // `visible` is not part of the key, so a raster cut down to it must not be kept; CreateReducer
  // restricts only those for which the cache has no room.
  const std::tuple key(image->GetObjNumber(), limits, defaults);
  if (const SDecodedImage* known = cache.Find(key)) {
    ReportDamage(image, *known);
    return *known;
  }
  const SDecodedImage decoded = CImageDecoder(transforms, cache, defaults, limits, visible, image).Decode(image);
  // The decoder of a large one has left much that painting the page has no use for.
  if (int64_t(image.GetWidth()) * image.GetHeight() >= LargeImage) BSE::TrimHeap();
  cache.Add(key, decoded, CountBytes(decoded.colors) + CountBytes(decoded.mask));
  return decoded;
}

}  // namespace PDF
