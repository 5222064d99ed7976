// The directory of an image that is written.
#include "image/tiff/image.h"
#include "image/tiff/jpeg_copier.h"

namespace TIFF {

// Writes the data first and the directory last, as the directory needs the offsets and sizes of
// the data. An image whose directory has an offset is in a file already and counts as saved, so
// repeated calls do no harm.
bool CImage::Save() {
  if (m_directory.GetIFDOffset() != 0) return true;
  if (!HasValidFields()) return false;
  // Must precede WriteStrip, which sets up the encoder from the fields changed here. Data that is
  // encoded already is left alone.
  if (m_data && m_dataIsSamples && IsJPEG(m_fields.compression)) AdaptDataToJPEG();
  // Without m_data the rows must have come through BeginStrip and WriteRow; EndStrip fails if no
  // strip was begun.
  const bool isWritten = (!m_data || WriteStrip(m_data, m_dataIsSamples)) && EndStrip();
  // Let go on failure too. Another Save then fails in EndStrip unless new data or a new strip is
  // supplied first.
  m_data = m_predictor = m_encoder = m_target = nullptr;
  if (!isWritten) return false;
  // The entries are made after the strip, because encoding can still change the fields: the JPEG
  // encoder turns RGB into YCbCr, and CopyJPEG takes over the size found in the data.
  AddColorEntries();
  AddDataEntries();
  AddPlacementEntries();
  return m_directory.Write(*m_document->GetOutput());
}

// A page is also linked into the document's chain of directories, which CImage::Save doesn't do
// for other images. The first test keeps a page from being linked twice.
bool CPage::Save() {
  if (m_directory.GetIFDOffset() != 0) return true;
  return CImage::Save() && m_document->UpdateIFDOffset(m_directory.GetIFDOffset());
}

// Stores each byte of the stream as one value of the given type. It is refused while a strip is
// open, because values may go to the output that the strip is being written to.
bool CImage::SetTagStream(ETag tag, EType type, BSE::IStream* stream) {
  COutput* output = m_document->GetOutput();
  BSE::CByteArray bytes;
  if (!output || m_target || !BSE::IsValidStream(stream) || !stream->Rewind() || !stream->ReadToEnd(bytes))
    return false;
  const std::vector<uint32_t> values(bytes.GetData(), bytes.GetData() + bytes.GetSize());
  return m_directory.AddEntry(tag, type).SetValues(*output, values);
}

// No values, no entry.
void CImage::AddValues(ETag tag, EType type, const std::vector<uint32_t>& values) {
  if (!values.empty()) m_directory.AddEntry(tag, type).SetValues(*m_document->GetOutput(), values);
}

// For fields where 0 means not given.
void CImage::AddIfSet(ETag tag, EType type, uint32_t value) {
  if (value != 0) AddValues(tag, type, {value});
}

void CImage::AddRationals(ETag tag, const std::vector<double>& values) {
  m_directory.AddEntry(tag, EType::Rational).SetRationals(*m_document->GetOutput(), values);
}

// Old JPEG wants one table offset per component, even where components share a table: tables 0, 1,
// 1 give the second offset twice. The table numbers can index the arrays directly, as CJPEGCopier
// has refused those that are too large.
void CImage::AddOldJPEGEntries(const CJPEGCopier& jpeg) {
  constexpr uint32_t Baseline = 1;
  std::vector<uint32_t> quantization, dc, ac;
  for (const CJPEGCopier::SComponent& component : jpeg.components) {
    quantization.push_back(jpeg.quantizationTables[component.quantizationTable]);
    dc.push_back(jpeg.dcTables[component.dcTable]);
    ac.push_back(jpeg.acTables[component.acTable]);
  }
  AddValues(ETag::JPEGProc, EType::Short, {Baseline});
  // The interchange format spans the whole data, while the strips set below point at the coded
  // parts inside it. CJPEGExtractor recognizes this layout and reads the data in one piece.
  AddValues(ETag::JPEGInterchangeFormat, EType::Long, {jpeg.whole.offset});
  AddValues(ETag::JPEGInterchangeFormatLength, EType::Long, {jpeg.whole.size});
  AddValues(ETag::JPEGRestartInterval, EType::Short, {jpeg.restartInterval});
  AddValues(ETag::JPEGQTables, EType::Long, quantization);
  AddValues(ETag::JPEGDCTables, EType::Long, dc);
  AddValues(ETag::JPEGACTables, EType::Long, ac);
  m_blocks = jpeg.strips;
  // Rounded up, so that the strips cover the height: 50 rows in 4 strips give (50 + 3) / 4 = 13.
  // CopyJPEG has made sure that there is at least one strip.
  m_blockHeight = (m_fields.height + m_blocks.size() - 1) / m_blocks.size();
}

// New JPEG data is one strip from SOI to EOI, tables included. Color entries follow for YCbCr
// alone.
void CImage::AddNewJPEGEntries(const CJPEGCopier& jpeg) {
  constexpr uint32_t Cosited = 2;
  m_blocks = {jpeg.whole};
  m_blockHeight = m_fields.height;
  if (m_fields.photometric != YCbCr) return;
  AddRationals(ETag::YCbCrCoefficients, {std::begin(StandardLuma), std::end(StandardLuma)});
  // The first component carries the brightness, and its sampling factors are what the tag
  // describes. CopyJPEG has ruled out an empty list of components.
  AddValues(ETag::YCbCrSubSampling, EType::Short, {jpeg.components[0].across, jpeg.components[0].down});
  AddValues(ETag::YCbCrPositioning, EType::Short, {Cosited});
}

void CImage::AddColorEntries() {
  constexpr uint32_t ProcessInks = 1;
  AddValues(ETag::Photometric, EType::Short, {m_fields.photometric});
  if (m_fields.photometric == Separated) AddValues(ETag::InkSet, EType::Short, {ProcessInks});
  if (m_fields.photometric == Palette) AddValues(ETag::ColorMap, EType::Short, m_fields.colorMap);
  if (IsStoredAsYCbCr()) AddValues(ETag::YCbCrSubSampling, EType::Short, {1, 1});
  AddValues(ETag::SamplesPerPixel, EType::Short, {m_fields.samplesPerPixel});
  // One value for each sample, so 8-bit RGB gives 8, 8, 8. The parentheses matter: braces would
  // make a list of just the two numbers.
  AddValues(ETag::BitsPerSample, EType::Short, std::vector(m_fields.samplesPerPixel, m_fields.bitsPerSample));
  AddValues(ETag::ExtraSamples, EType::Short, m_fields.extraSamples);
}

void CImage::AddDataEntries() {
  AddValues(ETag::ImageWidth, EType::Long, {m_fields.width});
  AddValues(ETag::ImageLength, EType::Long, {m_fields.height});
  AddIfSet(ETag::PlanarConfiguration, EType::Short, m_fields.planarConfiguration);
  AddValues(ETag::Compression, EType::Short, {m_fields.compression});
  AddIfSet(ETag::Predictor, EType::Short, m_fields.predictor);
  // Of our encoders only those for fax heed the order of bits.
  if (IsFax(m_fields.compression) || !m_dataIsSamples) AddIfSet(ETag::FillOrder, EType::Short, m_fields.fillOrder);
  if (IsFax(m_fields.compression)) {
    // The two options exclude each other here; Group 4 without options of its own comes to the
    // second branch, which writes nothing when t4Options is 0.
    if (m_fields.compression == Group4 && m_fields.t6Options != 0)
      AddValues(ETag::T6Options, EType::Long, {m_fields.t6Options});
    else
      AddIfSet(ETag::T4Options, EType::Long, m_fields.t4Options);
  }
  std::vector<uint32_t> offsets, sizes;
  for (const SBlock& strip : m_blocks) {
    offsets.push_back(strip.offset);
    sizes.push_back(strip.size);
  }
  // m_blockHeight was set along with the blocks: the full height for a single strip, or the share
  // of one strip for old JPEG.
  AddValues(ETag::RowsPerStrip, EType::Long, {m_blockHeight});
  AddValues(ETag::StripOffsets, EType::Long, offsets);
  AddValues(ETag::StripByteCounts, EType::Long, sizes);
}

void CImage::AddPlacementEntries() {
  AddValues(ETag::ResolutionUnit, EType::Short, {Inch});
  // Written as a pair or not at all, so one known resolution without the other is dropped.
  if (m_fields.xResolution != 0 && m_fields.yResolution != 0) {
    AddRationals(ETag::XResolution, {m_fields.xResolution});
    AddRationals(ETag::YResolution, {m_fields.yResolution});
  }
  if (m_fields.xPosition != 0) AddRationals(ETag::XPosition, {m_fields.xPosition});
  if (m_fields.yPosition != 0) AddRationals(ETag::YPosition, {m_fields.yPosition});
  AddIfSet(ETag::Orientation, EType::Short, m_fields.orientation);
  // AddValues skips empty lists, so images without page number, layer or sub-images get no entries
  // for them.
  AddValues(ETag::PageNumber, EType::Short, m_fields.pageNumber);
  AddIfSet(ETag::NewSubfileType, EType::Long, m_fields.newSubfileType);
  AddValues(ETag::ImageLayer, EType::Short, m_fields.imageLayer);
  AddValues(ETag::SubIFDs, EType::Long, m_subImages);
}

}  // namespace TIFF
