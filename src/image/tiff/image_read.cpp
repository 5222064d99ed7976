// The fields of an image from its directory, and the mistakes that writers commonly make there.
#include <algorithm>

#include "bse/filters/dct_filter.h"
#include "bse/system/trace.h"
#include "image/tiff/image.h"
#include "image/tiff/jpeg_copier.h"
#include "image/tiff/jpeg_extractor.h"

namespace TIFF {

namespace {

// Bounds both the list taken from a file and the one that AddSubImage builds.
constexpr size_t MostSubImages = 20;

void TraceMistake(const char* text) { BSE::Trace("D", "CImage::Read", text); }

}  // namespace

// Fills the fields from the directory at the offset. The order counts: ReadBlocks needs the
// height, and MendJPEGFields needs the color fields and the blocks. Without an input or a readable
// directory it fails; after that, just JPEG data that can't be put together makes it fail.
bool CImage::Read(int64_t offset) {
  if (!m_document->GetInput() || !m_directory.Read(*m_document->GetInput(), offset)) return false;
  m_fields.width = GetValue(ETag::ImageWidth);
  m_fields.height = GetValue(ETag::ImageLength);
  m_fields.compression = static_cast<ECompression>(GetValue(ETag::Compression));
  if (m_fields.compression == 0) {
    TraceMistake("Missing compression tag");
    m_fields.compression = Uncompressed;
  }
  // Options are taken over for the compression they belong to and are 0 otherwise, so a stray tag
  // has no effect.
  m_fields.t4Options = m_fields.compression == Group3 ? GetValue(ETag::T4Options) : 0;
  m_fields.t6Options = m_fields.compression == Group4 ? GetValue(ETag::T6Options) : 0;
  m_fields.fillOrder = GetValue(ETag::FillOrder);
  m_fields.predictor = GetValue(ETag::Predictor);
  ReadColorFields();
  ReadBlocks();
  ReadPlacement();
  m_subImages = GetValues(ETag::SubIFDs, MostSubImages);
  return !IsJPEG(m_fields.compression) || MendJPEGFields();
}

// Reads the color tags and brings them into agreement with each other. The steps build on one
// another: the photometric value is mended first, then the number of samples, and what depends on
// both comes last.
void CImage::ReadColorFields() {
  constexpr uint32_t Colors = 3;
  uint32_t& samples = m_fields.samplesPerPixel;
  std::vector<uint32_t>& extra = m_fields.extraSamples;
  m_fields.photometric = static_cast<EPhotometric>(GetValue(ETag::Photometric));
  // A transparency mask has one bit per sample whatever its tag says, and a value of 0 becomes 1.
  m_fields.bitsPerSample = m_fields.photometric == TransparencyMask ? 1 : std::max(GetValue(ETag::BitsPerSample), 1u);
  samples = std::clamp<uint32_t>(GetValue(ETag::SamplesPerPixel), 1, UINT16_MAX);
  extra = GetValues(ETag::ExtraSamples, MostExtraSamples);

  // The two gray kinds, white is zero and black is zero, can't have three samples here. The entry
  // in the directory is changed as well, so that later lookups of the tag agree with the field.
  if (m_fields.photometric <= BlackIsZero && samples == Colors) {
    TraceMistake("Wrong photometric tag. Should be RGB.");
    m_fields.photometric = RGB;
    m_directory.AddEntry(ETag::Photometric, EType::Short).value = RGB;
  }
  if (m_fields.photometric == RGB) {
    // Equal numbers mean that the writer counted the extra samples alone: 1 sample with 1 extra
    // becomes 4. The list of extras is then fitted to the total, so 4 samples without a list get
    // one unspecified extra, and 3 samples with one extra lose it.
    if (samples == extra.size()) samples += Colors;
    if (samples >= Colors) extra.resize(samples - Colors, UnspecifiedSample);
  }
  if (m_fields.photometric == Palette) ReadColorMap();
  // A bilevel image keeps more than one sample only if the extras account for the rest, as with 2
  // samples and 1 extra.
  if (GetColorKind() == EColorKind::Bilevel && samples != extra.size() + 1) samples = 1;
  m_fields.planarConfiguration = samples > 1 ? GetValue(ETag::PlanarConfiguration) : 0;
  if (IsStoredAsYCbCr()) {
    const std::vector<uint32_t> factors = GetValues(ETag::YCbCrSubSampling, 2);
    // Without two factors the default of the TIFF standard holds, which is 2 by 2.
    m_subsampling = factors.size() == 2 ? SSubsampling{factors[0], factors[1]} : SSubsampling{2, 2};
  }
}

// Leaves a map of three times 2^bits values, the reds first, then the greens, then the blues; 8
// bits give 768. A map that is too short is filled up with zeros.
void CImage::ReadColorMap() {
  // Keeps the shift and the size of the map within bounds: 16 bits already make 196608 values.
  // Deeper images are left with an empty map.
  if (m_fields.bitsPerSample > 16) return;
  const size_t entries = size_t(1) << m_fields.bitsPerSample;
  std::vector<uint32_t>& map = m_fields.colorMap;
  map = GetValues(ETag::ColorMap, 3 * entries);
  map.resize(3 * entries);
  if (m_directory.Find(ETag::ColorMap)) return;
  BSE::Trace("D", "TIFF::CDictionary", "Missing color map tag");
  // The resize above has given the map its length, so the loop can fill it with the same ramp for
  // each color. With 8 bits, place 300 gets 300 % 256 = 44.
  for (size_t i = 0; i < map.size(); ++i) map[i] = i % entries;
}

// Lists where the data lies and how many rows a block covers. A tiled image that lacks one of the
// two tile lists is looked up under the strip tags instead.
void CImage::ReadBlocks() {
  m_blockWidth = GetValue(ETag::TileWidth);
  m_blockHeight = GetValue(ETag::TileLength);
  m_isTiled = m_blockWidth != 0 && m_blockHeight != 0;
  const bool hasTileTags = m_isTiled && m_directory.Find(ETag::TileOffsets) && m_directory.Find(ETag::TileByteCounts);
  const std::vector<uint32_t> offsets = GetValues(hasTileTags ? ETag::TileOffsets : ETag::StripOffsets);
  const std::vector<uint32_t> sizes = GetValues(hasTileTags ? ETag::TileByteCounts : ETag::StripByteCounts);
  // A block needs both offset and size, so the longer list is cut to the shorter.
  m_blocks.resize(std::min(offsets.size(), sizes.size()));
  for (size_t i = 0; i < m_blocks.size(); ++i) m_blocks[i] = {offsets[i], sizes[i]};
  if (m_isTiled) return;

  // With separate planes each has strips of its own: 30 strips in 3 planes cover the height in 10.
  // At least 1 is kept, as the height is divided by it below.
  const size_t strips = std::max<size_t>(m_blocks.size() / GetPlaneCount(), 1);
  const uint32_t rows = strips > 1 ? GetValue(ETag::RowsPerStrip) : 0;
  // A single strip covers the whole height whatever RowsPerStrip says. Where several strips lack
  // that tag, the height is shared out and rounded up: 100 rows in 3 strips give (100 + 2) / 3 =
  // 34.
  m_blockHeight = rows != 0 ? std::min(rows, m_fields.height) : (m_fields.height + strips - 1) / strips;
}

void CImage::ReadPlacement() {
  constexpr double CentimetresPerInch = 2.54;
  // Resolutions are kept per inch, which is the unit AddPlacementEntries writes: 100 per
  // centimetre become 254.
  const double scale = GetValue(ETag::ResolutionUnit) == Centimetre ? CentimetresPerInch : 1;
  auto read = [&](ETag tag) {
    const CDictionary::SEntry* entry = m_directory.Find(tag);
    // 0 stands for a missing entry, and AddPlacementEntries leaves such values out again.
    return entry ? entry->GetRationalValue(*m_document->GetInput()) * scale : 0;
  };
  m_fields.xResolution = read(ETag::XResolution);
  m_fields.yResolution = read(ETag::YResolution);
  m_fields.xPosition = read(ETag::XPosition);
  m_fields.yPosition = read(ETag::YPosition);
  m_fields.orientation = GetValue(ETag::Orientation);
  m_fields.newSubfileType = GetValue(ETag::NewSubfileType);
  m_fields.pageNumber = GetValues(ETag::PageNumber, 2);
  m_fields.imageLayer = GetValues(ETag::ImageLayer, 2);
}

// The JPEG data knows better than the tags what it holds.
bool CImage::MendJPEGFields() {
  // Old JPEG data may be scattered over the file, so the extractor puts it together first. The
  // copier then runs without an output, just for the color transform that it finds. This is the
  // one step here that can make Read fail.
  if (m_fields.compression == OldJPEG && m_fields.samplesPerPixel == 3) {
    const CStreamPtr data = CJPEGExtractor(this).GetStream();
    CJPEGCopier jpeg;
    if (!data || !jpeg.Copy(nullptr, *data)) return false;
    if (jpeg.colorTransform != 0) m_fields.photometric = YCbCr;
  }
  if (m_fields.photometric == WhiteIsZero) {
    TraceMistake("Wrong photometric tag. Should be black_is_zero.");
    m_fields.photometric = BlackIsZero;
  }
  // Applies when the tag is missing, not when it differs from the data, and to a single block, as
  // that is what gets opened.
  if (m_fields.compression == NewJPEG && !m_directory.Find(ETag::SamplesPerPixel) && m_blocks.size() == 1)
    TakeSamplesFromJPEG();
  return true;
}

// Constructing the decoder fills the header, and no samples are read. If it is invalid or its
// color space unknown, the fields stay as the tags gave them. Three components become RGB unless
// the tags said YCbCr.
void CImage::TakeSamplesFromJPEG() {
  BSE::SDCTParameters header;
  const auto decoder = BSE::MakeObject<BSE::CDCTDecodeFilter>(
      OpenBlock(m_blocks[0]), &header, m_document->GetErrorContext(), GetTagStream(ETag::JPEGTables));
  if (!decoder->IsValid() || header.colorSpace == BSE::SDCTParameters::Unknown) return;
  m_fields.samplesPerPixel = header.components;
  if (header.components == 1) m_fields.photometric = BlackIsZero;
  if (header.components == 3 && m_fields.photometric != YCbCr) m_fields.photometric = RGB;
  if (header.components == 4) m_fields.photometric = Separated;
}

// The new image shares the document and is independent of this one otherwise. Null when its
// directory can't be read.
BSE::CObjectPtr<CImage> CImage::ReadOther(int64_t offset) const {
  auto image = BSE::MakeObject<CImage>(m_document);
  return image->Read(offset) ? image : nullptr;
}

BSE::CObjectPtr<CImage> CImage::GetSubImage(size_t index) const {
  return index < m_subImages.size() ? ReadOther(m_subImages[index]) : nullptr;
}

// The other image has to be saved first, because its directory gets an offset by being written.
// This image has to be saved afterwards, since AddPlacementEntries writes the list.
bool CImage::AddSubImage(const CImage* image) {
  if (!image || m_subImages.size() >= MostSubImages) return false;
  m_subImages.push_back(image->m_directory.GetIFDOffset());
  return true;
}

}  // namespace TIFF
