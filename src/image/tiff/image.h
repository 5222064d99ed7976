// One image of a TIFF file: what its directory says, with the common mistakes mended, and its data.
//
// Reading: Read, then IsValid, then OpenSamples or OpenEncodedStream. Writing: SetFields; then either SetData, or
// BeginSamples and WriteRow for each row, which encodes them as they come; then Save. What is written has one strip.
#pragma once

#include <array>
#include <vector>

#include "image/tiff/document.h"

namespace BSE {
struct SCCITTFaxParameters;
}

namespace TIFF {

class CJPEGCopier;

// What describes an image. 0 stands for a tag that is missing, or is not to be written.
struct SFields {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t samplesPerPixel = 0;  // the extra ones included
  uint32_t bitsPerSample = 0;
  std::vector<uint32_t> extraSamples;  // of EExtraSample
  EPhotometric photometric = WhiteIsZero;
  std::vector<uint32_t> colorMap;  // 2^bits reds, then greens, then blues, 16 bits each
  ECompression compression = {};
  uint32_t t4Options = 0;
  uint32_t t6Options = 0;
  uint32_t fillOrder = 0;
  uint32_t predictor = 0;
  uint32_t planarConfiguration = 0;
  uint32_t orientation = 0;
  double xResolution = 0;  // pixels per inch
  double yResolution = 0;
  double xPosition = 0;
  double yPosition = 0;
  uint32_t newSubfileType = 0;
  std::vector<uint32_t> pageNumber;  // none, or the number from 0 and the count of pages (0 unknown)
  std::vector<uint32_t> imageLayer;  // none or two
  int quality = 80;                  // of lossy compressions; Deflate hurries below 60
};

// A strip or a tile.
struct SBlock {
  uint32_t offset;
  uint32_t size;
};

// Pixels that share one Cb and one Cr sample.
struct SSubsampling {
  uint32_t across = 1;
  uint32_t down = 1;
};

enum class EColorKind { Unknown = 0, Bilevel = 2, BilevelToo, BilevelAgain, Gray, Lab, Palette, RGB, CMYK, YCbCr };

class CImage : public BSE::CObject {
public:
  using CStreamPtr = BSE::CObjectPtr<BSE::IStream>;

  static constexpr size_t MostExtraSamples = 32;

  explicit CImage(CDocument* document);

  // False when there is no directory at the offset, and when old-style JPEG data can't be put together.
  bool Read(int64_t offset);
  // Whether the fields fit together and there is data. No data is given out without.
  bool IsValid() const override { return HasValidFields() && !m_blocks.empty(); }

  const SFields& GetFields() const { return m_fields; }
  void SetFields(SFields fields) { m_fields = std::move(fields); }
  uint32_t GetWidth() const { return m_fields.width; }
  uint32_t GetHeight() const { return m_fields.height; }
  uint32_t GetSamplesPerPixel() const { return m_fields.samplesPerPixel; }
  uint32_t GetBitsPerSample() const { return m_fields.bitsPerSample; }
  EPhotometric GetPhotometric() const { return m_fields.photometric; }
  ECompression GetCompression() const { return m_fields.compression; }
  double GetXResolution() const { return m_fields.xResolution; }
  double GetYResolution() const { return m_fields.yResolution; }
  const std::vector<uint32_t>& GetColorMap() const { return m_fields.colorMap; }
  const std::vector<uint32_t>& GetExtraSamples() const { return m_fields.extraSamples; }
  size_t GetExtraSamplesCount() const { return m_fields.extraSamples.size(); }
  void SetExtraSamples(std::span<const uint32_t> values);  // at most MostExtraSamples are kept
  const CDictionary& GetDirectory() const { return m_directory; }
  EColorKind GetColorKind() const;
  void SetColorKind(EColorKind kind);  // photometric, compression, depth and samples

  // Tags that have no field. All give nothing for a missing one.
  std::vector<uint32_t> GetValues(ETag tag, size_t most = SIZE_MAX) const;
  uint32_t GetValue(ETag tag) const;
  std::vector<double> GetRationals(ETag tag, size_t most) const;
  std::string GetString(ETag tag) const;
  CStreamPtr GetTagStream(ETag tag) const;
  CStreamPtr GetXMPStream() const { return GetTagStream(ETag::XMP); }
  CStreamPtr GetICCProfileStream() const { return GetTagStream(ETag::ICCProfile); }
  // These write at once: not between BeginSamples and Save.
  bool SetTagStream(ETag tag, EType type, BSE::IStream* stream);
  bool SetXMPStream(BSE::IStream* stream) { return SetTagStream(ETag::XMP, EType::Byte, stream); }
  bool SetICCProfileStream(BSE::IStream* stream) { return SetTagStream(ETag::ICCProfile, EType::Undefined, stream); }

  // Further images that hang on this one; null when there is none or it can't be read.
  BSE::CObjectPtr<CImage> GetSubImage(size_t index) const;
  BSE::CObjectPtr<CImage> GetNextImage() const { return ReadOther(m_directory.GetNextIFDOffset()); }
  // The other image must have been saved.
  bool AddSubImage(const CImage* image);
  void SetNextImage(const CImage& image) { m_directory.SetNextIFDOffset(image.m_directory.GetIFDOffset()); }

  // How the data is laid out. Strips count as tiles of the image's width. Subsampled data is stored in bands of several
  // rows; in all other data a band is a row (of one plane, when there are planes).
  bool IsTiled() const { return m_isTiled; }
  const std::vector<SBlock>& GetBlocks() const { return m_blocks; }
  uint32_t GetBlockWidth() const { return m_isTiled ? m_blockWidth : m_fields.width; }
  uint32_t GetBlockHeight() const { return m_blockHeight; }
  uint32_t GetPlaneCount() const { return m_fields.planarConfiguration == Planar ? m_fields.samplesPerPixel : 1; }
  const SSubsampling& GetSubsampling() const { return m_subsampling; }
  bool IsStoredAsYCbCr() const { return m_fields.photometric == YCbCr && !IsJPEG(m_fields.compression); }
  int64_t GetBandBytes(uint32_t width) const;
  int64_t GetBandCount(uint32_t rows) const;
  int64_t GetRowBytes() const;           // of the rows that OpenSamples gives and WriteRow takes; 0 when too large
  virtual bool IsHighByteFirst() const;  // of samples with several bytes, as OpenSamples gives them

  // The rows from the top, with the samples of a pixel side by side and YCbCr turned into RGB; or null.
  virtual CStreamPtr OpenSamples();
  // Those rows with 16 bits for each sample.
  CStreamPtr CreateIntegerSampleStream(BSE::IStream* samples) const;
  // The compressed data when it is of a piece and decodes without complaint, else null.
  virtual CStreamPtr OpenEncodedStream();
  CStreamPtr OpenBlock(const SBlock& block) const;  // a size of 0 means up to the end of the file
  // The bands of one strip or tile, or null for an unknown compression.
  CStreamPtr CreateDecodeFilter(CStreamPtr data);

  // Takes over fields and data of an image that was read; the data as it is, where that is possible and wanted.
  bool CopyFrom(CImage& source, bool forceDecoding);
  // Rows (samples of several bytes with their high byte first), or data that is compressed already.
  void SetData(BSE::IStream* data, bool isSamples);
  bool BeginSamples() { return BeginStrip(true); }
  bool WriteRow(const unsigned char* row);
  // Writes what is missing of the data, and the directory. False when anything has not arrived.
  virtual bool Save();

protected:
  // Whether the fields describe what OpenEncodedStream gives, so that a file may hold it.
  virtual bool HasTIFFData() const { return true; }

  BSE::CObjectPtr<CDocument> m_document;
  CDictionary m_directory;

private:
  bool HasValidFields() const;
  size_t GetSampleBytes() const;  // 1 unless they are several whole ones
  BSE::CObjectPtr<CImage> ReadOther(int64_t offset) const;
  BSE::SCCITTFaxParameters GetFaxParameters() const;

  void ReadColorFields();
  void ReadColorMap();
  void ReadBlocks();
  void ReadPlacement();
  bool MendJPEGFields();
  void TakeSamplesFromJPEG();

  CStreamPtr CreateDecompressor(BSE::IStream* data) const;
  CStreamPtr CreateJPEGDecoder(BSE::IStream* data) const;
  CStreamPtr FindEncodedData();
  bool DecodesCleanly(BSE::IStream* data) const;

  void AdaptDataToJPEG();
  bool WriteStrip(BSE::IStream* source, bool isSamples);
  bool BeginStrip(bool isSamples);
  bool EndStrip();
  CStreamPtr CreateEncoder(BSE::IStream* target);
  CStreamPtr CreateJPEGEncoder(BSE::IStream* target);
  CStreamPtr CreateJPEG2000Encoder(BSE::IStream* target) const;
  bool CopyJPEG();
  void AddValues(ETag tag, EType type, const std::vector<uint32_t>& values);
  void AddIfSet(ETag tag, EType type, uint32_t value);
  void AddRationals(ETag tag, const std::vector<double>& values);
  void AddOldJPEGEntries(const CJPEGCopier& jpeg);
  void AddNewJPEGEntries(const CJPEGCopier& jpeg);
  void AddColorEntries();
  void AddDataEntries();
  void AddPlacementEntries();

  SFields m_fields;
  std::vector<SBlock> m_blocks;
  bool m_isTiled = false;
  uint32_t m_blockWidth = 0;
  uint32_t m_blockHeight = 0;
  SSubsampling m_subsampling;
  std::vector<uint32_t> m_subImages;  // offsets

  CStreamPtr m_data;  // given to be written by Save
  bool m_dataIsSamples = false;
  // While a strip is written: rows go through predictor and encoder, where there are any, into the target. That is the
  // file, or memory for JPEG data, which is taken apart afterwards.
  CStreamPtr m_predictor, m_encoder, m_target;
  int64_t m_stripStart = 0;
  uint32_t m_rowsMissing = 0;
  std::vector<unsigned char> m_row;
};

// An image in the file's chain of pages.
class CPage : public CImage {
public:
  using CImage::CImage;

  bool Save() override;
};

}  // namespace TIFF
