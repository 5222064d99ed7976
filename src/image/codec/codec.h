// One raster image file, open either for reading or for writing.
//
// Writing: CreateForOutput, Create, then for each page the setters, BeginPage, WriteLine for every row from the top,
// EndPage; at last Close, which tells whether the whole file has arrived. Reading: CreateForInput, Open, ReadPage, then
// ReadLine for rows in increasing order, or GetSamples, or GetEncodedStream; Close.
//
// Rows are packed from the highest bit on and padded to whole bytes; 16-bit samples have their high byte first.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "bse/object.h"

namespace BSE {
class CBufferedInputStream;
class CBufferedOutputStream;
class IErrorContext;
template <class T>
class IBasicStream;
using IStream = IBasicStream<unsigned char>;
}  // namespace BSE

namespace DOC {
class CColorTransform;
}

namespace PDF {

class CCodecCopyParameters;

inline constexpr double PointsPerInch = 72;

class CCodec {
public:
  // What the components of a pixel mean.
  enum EColorSpace {
    Gray = 0,  // 0 is black
    GrayAlpha = 1,
    RGB = 2,
    RGBAlpha = 3,
    CMYK = 4,
    YCbCr = 5,
    GrayToo = 6,
    Palette = 7,  // one index for each pixel
    Lab = 8,
    BlackInk = 9,  // CMYK of a rendered page, all of it in the black ink
    CMYKAlpha = 10,
    UnknownColor = 11,
  };

  // When writing, what is wished for; a codec that can't do it chooses itself. When reading, what GetEncodedStream
  // gives.
  enum ECompression {
    None = 0,
    JPEG = 1,
    Flate = 2,
    LZW = 3,
    Group3 = 4,
    Group3TwoDimensional = 5,
    Group4 = 6,
    JBIG2 = 7,
    JPEG2000 = 8,
    OldJPEG = 9,  // as TIFF files had it at first
    OtherCompression = 10,
    DefaultCompression = 11,
  };

  static constexpr bool IsFax(int compression) { return compression >= Group3 && compression <= Group4; }
  static constexpr int LargestJPEGSide = 65500;
  // What PostScript and PDF call gray, RGB or CMYK, with or without opacity; null for the others.
  static const char* GetDeviceSpaceName(EColorSpace colorSpace);

  struct SPixelFormat {
    EColorSpace colorSpace;
    int bitsPerPixel;
    friend bool operator==(const SPixelFormat&, const SPixelFormat&) = default;
  };

  // The codec for a file of this name, or null. Only the last component of the path counts. The context may be null and
  // must outlive the codec.
  static std::unique_ptr<CCodec> CreateForOutput(BSE::IErrorContext* errorContext, const char* fileName);
  // The codec that recognises the data, not opened yet, or null.
  static std::unique_ptr<CCodec> CreateForInput(BSE::IErrorContext* errorContext, BSE::IStream* stream);
  // The codec that recognises the data, opened at the first page and ready to hand compressed data through; null when
  // that can't be read.
  static std::unique_ptr<CCodec> OpenFirstPage(BSE::IErrorContext* errorContext, BSE::IStream* stream);

  virtual ~CCodec();
  CCodec(const CCodec&) = delete;
  CCodec& operator=(const CCodec&) = delete;

  // "TIFF", "PNG", "JPEG" ...
  virtual const char* GetFormatName() const = 0;
  // What to render a page as that is wanted in this format: the same, or the nearest that the files can hold.
  virtual SPixelFormat GetStorableFormat(SPixelFormat wanted) const { return wanted; }

  bool IsFormat(BSE::IStream* stream);
  bool Open(BSE::IStream* stream);
  bool Create(BSE::IStream* stream);
  // False when nothing was open, and when a written file is not complete.
  [[nodiscard]] bool Close();

  // Pages are numbered from 1.
  bool ReadPage(int page);
  bool ReadLine(int row, unsigned char* buffer);
  bool BeginPage();
  bool WriteLine(int row, const unsigned char* bytes);  // false for a row out of its turn
  // False when rows are missing. Afterwards the description of the page is back to its defaults, and the palette is
  // gone.
  [[nodiscard]] bool EndPage();

  // Writes the current page of a codec that is open for reading as the next page. False when any of it has not arrived.
  bool CopyFrom(CCodec* source, const CCodecCopyParameters& parameters);

  // The page's compressed data as it stands in the file, described by GetCompression(); null when it has to be decoded.
  BSE::CObjectPtr<BSE::IStream> GetEncodedStream();
  // All rows of the page: without its opacity, which GetAlpha gives (null when opaque). GetMask gives one bit for each
  // pixel of a palette image with a transparent index, 1 where it is transparent.
  BSE::IStream* GetSamples();
  BSE::IStream* GetMask();
  BSE::IStream* GetAlpha();
  // How many rows at the end of those samples could not be read, and are filled up.
  int GetMissingRows() const { return m_missingRows; }
  // Whether the page's gray levels look like those of a photograph.
  bool AdjustLevels() { return IsAttached() && OnAdjustLevels(); }

  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }
  int GetBitsPerComponent() const { return m_bitsPerComponent; }
  int GetComponents() const { return m_components; }
  EColorSpace GetColorSpace() const { return m_colorSpace; }
  bool HasAlpha() const { return m_colorSpace == GrayAlpha || m_colorSpace == RGBAlpha || m_colorSpace == CMYKAlpha; }
  bool GetAlphaFlag() const { return m_isPremultiplied; }
  int GetCompression() const { return m_compression; }
  double GetResolutionX() const { return m_resolutionX; }  // dots per inch
  double GetResolutionY() const { return m_resolutionY; }
  const std::vector<unsigned char>& GetPalette() const { return m_palette; }  // red, green, blue of each entry
  int GetPaletteSize() const { return m_paletteSize; }
  int GetTransparentIndex() const { return m_transparentIndex; }
  int GetOrientation() const { return m_orientation; }  // 1 to 8, as in TIFF files
  int GetColorTransform() const { return m_colorTransform; }
  bool IsCMYKInverted() const { return m_isCMYKInverted; }
  int64_t GetBytesPerRow() const { return m_bytesPerRow; }
  int GetPageCount() const { return m_pageCount; }

  void SetWidth(int width) { m_width = width; }
  void SetHeight(int height) { m_height = height; }
  void SetBitsPerComponent(int bits) { m_bitsPerComponent = bits; }
  void SetComponents(int components) { m_components = components; }  // opacity included
  void SetColorSpace(EColorSpace colorSpace) { m_colorSpace = colorSpace; }
  void SetCompression(int compression) { m_compression = compression; }
  void SetPalette(std::vector<unsigned char> palette) { m_palette = std::move(palette); }
  void SetPaletteSize(int entries) { m_paletteSize = entries; }
  void SetResolutionX(double resolution) { m_resolutionX = resolution; }
  void SetResolutionY(double resolution) { m_resolutionY = resolution; }
  void SetQuality(int quality) { m_quality = quality; }  // 1 to 100
  void SetTransparentIndex(int index) { m_transparentIndex = index; }
  void SetAlphaFlag(bool premultiplied) { m_isPremultiplied = premultiplied; }
  void SetFillOrder(bool lowBitFirst) { m_isLowBitFirst = lowBitFirst; }
  // False: compressed data may be handed through. Reads the current page again.
  void SetDecode(bool decode);
  bool GetDecode() const { return m_decode; }

protected:
  explicit CCodec(BSE::IErrorContext* errorContext);

  // What a format supplies.
  virtual bool OnIsFormat(BSE::IStream* stream) { return false; }
  virtual bool OnOpen(BSE::IStream* stream) { return false; }
  virtual bool OnCreate() { return true; }
  virtual bool OnClose() { return true; }  // also after a failed OnOpen or OnCreate
  virtual bool OnReadPage(int page) { return false; }
  virtual bool OnReadLine(int row, unsigned char* buffer) { return false; }
  // Bytes per row are set before. Then come all rows in their order, and the end, unless one of them fails.
  virtual bool OnBeginPage() { return false; }
  virtual bool OnWriteLine(int row, const unsigned char* bytes) { return false; }
  virtual bool OnEndPage() { return false; }
  virtual BSE::CObjectPtr<BSE::IStream> OnGetEncodedStream();
  virtual bool OnAdjustLevels() { return false; }

  // GetStorableFormat for files that have neither palettes nor fewer than 8 bits.
  static SPixelFormat WithWholeBytes(SPixelFormat wanted) {
    return wanted.bitsPerPixel <= 8 ? SPixelFormat{Gray, 8} : wanted;
  }

  bool IsAttached() const;
  bool IsInk() const { return m_colorSpace == CMYK || m_colorSpace == BlackInk || m_colorSpace == CMYKAlpha; }
  void ClearImage();
  // Sets bytes per row and image size from width, height, components and bits; false when they make no sense.
  bool SetRowSize();

  // For formats that know how many bytes they are about to write.
  void ReserveOutput(int64_t count);
  // SetRowSize for readers, who say how many bytes there are for the image (-1 unknown) and how much its compression
  // can make of each (EExpansion): a small file must not claim a huge image.
  bool SetImageSize(int64_t dataSize, int64_t expansion);
  double ToPoints(int pixels, double resolution) const;  // at the default resolution, where it is none
  // Takes the resolution that a file gives; one that is too low or above `highest` is replaced by the default.
  void SetFileResolution(double x, double y, double highest = HUGE_VAL);
  // The level test of gray pages; see AdjustLevels.
  bool AutoLevels();
  // The level test of gray pages, and of those whose three 8-bit components are all nearly equal.
  bool AutoLevelsIfGray();
  // Red, green and blue of an index; an index beyond the palette means its last entry.
  const unsigned char* GetPaletteEntry(unsigned index) const;
  void ExpandPalette(const unsigned char* row, unsigned char* rgb) const;
  // For readers that hold the whole image; false when they hold none.
  bool CopyRow(const std::vector<unsigned char>& pixels, int row, unsigned char* buffer) const;

  BSE::IErrorContext* m_errorContext;
  BSE::CObjectPtr<BSE::IStream> m_input;
  BSE::CObjectPtr<BSE::CBufferedOutputStream> m_output;
  BSE::CObjectPtr<BSE::IStream> m_samples, m_mask, m_alpha;

  double m_defaultResolution = 96;
  int64_t m_bytesPerRow = 0;  // as the caller sees a row
  int64_t m_imageSize = 0;    // height x bytes per row
  int m_colorTransform = 0;   // of JPEG data: 0 none, 1 YCbCr, 2 YCCK
  bool m_isCMYKInverted = true;
  bool m_decode = true;
  std::vector<unsigned char> m_palette;
  double m_resolutionX = 0;
  double m_resolutionY = 0;
  EColorSpace m_colorSpace = Gray;
  int m_compression = None;
  int m_orientation = 1;
  int m_width = 0;
  int m_height = 0;
  int m_paletteSize = 0;
  int m_bitsPerComponent = 0;
  int m_components = 0;
  int m_pageCount = 0;  // when writing, those that are finished
  int m_currentPage = -1;
  int m_transparentIndex = -1;
  int m_quality = 75;
  bool m_isPremultiplied = false;
  bool m_isLowBitFirst = false;

private:
  void CollectSamples();
  bool ReadLineOrWhite(int row, unsigned char* buffer);
  // Moves the opacity of each pixel out of the row.
  void SplitAlpha(unsigned char* row, unsigned char* alpha) const;
  void MaskTransparentIndex(const unsigned char* row, unsigned char* mask) const;
  void ComputeHistogram();
  void DescribeCopy(const CCodec& source, const CCodecCopyParameters& parameters);
  bool ReadConvertedRow(int y, const DOC::CColorTransform* cmykToBGRA, bool asRGB, std::vector<unsigned char>& row);

  std::array<int, 256> m_histogram{};  // shares of the page's levels in 1/65536, stretched over the full range
  int m_histogramTop = 0;              // share of the highest level
  bool m_hasHistogram = false;
  int m_missingRows = 0;
  bool m_hasFailed = false;  // a page or a row could not be written
  int m_nextRow = -1;        // of the page that is being written; -1 between pages
};

}  // namespace PDF
