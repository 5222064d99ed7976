// JPEG 2000 images, in a JP2 or JPX file or as a bare codestream, as rows of interleaved samples.
//
// Rows have (width x components x bits + 7) / 8 bytes: samples below 8 bits are packed from the highest bit on, those
// above 8 bits take two bytes, the high one first.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "bse/filters/jpx/status.h"
#include "bse/filters/whole_rows.h"
#include "bse/stream/filter.h"

namespace JPX {
class CCodestreamEncoder;
class CImageReader;
struct SRowFormat;
}  // namespace JPX

namespace BSE {

class CJPXParameters {
public:
  enum EColorSpace { Gray, RGB, CMYK, YCC, Lab, ICC };
  // Checks that a reader may ask for. They stay set when passed, but for the last two, which are set when they fail.
  enum ECheck : unsigned {
    CheckColorSpecification = 0x01,
    CheckMethod = 0x02,
    CheckEnumeratedSpace = 0x04,
    CheckEqualDepths = 0x08,
    CheckDepths = 0x10,
    CheckOpacity = 0x20,
    CheckAll = 0x3F,
    FoundError = 0x40,
    FoundUnspecifiedChannel = 0x80,
  };

  // The space that so many colour channels most likely have.
  static EColorSpace GuessColorSpace(unsigned channels) { return channels < 3 ? Gray : channels == 3 ? RGB : CMYK; }

  double resolutionX = 0;  // dots per inch, 0 unknown
  double resolutionY = 0;
  std::vector<unsigned char> palette;  // entry after entry, a byte for each channel
  unsigned paletteEntries = 0;
  unsigned paletteChannels = 0;
  unsigned width = 0;
  unsigned height = 0;
  unsigned bitsPerComponent = 0;
  unsigned components = 0;  // samples for each pixel, opacity included
  unsigned colorChannels = 0;
  int colorSpace = Gray;                 // YCC only for writing: such data is read as RGB
  bool colorSpaceKnown = true;           // otherwise it is guessed: a bare codestream, an unknown specification
  std::optional<unsigned> unknownSpace;  // the number that such a specification gives
  bool isStoredAsYCC = false;            // of data that is read
  std::vector<unsigned char> profile;    // of the space ICC
  int lRange[2] = {0, 100};
  int aRange[2] = {-100, 100};
  int bRange[2] = {-100, 100};
  int quality = 100;        // for writing: below 100 lossy, except for indexes and bilevel images
  bool isExtended = false;  // for writing: a JPX file in place of a JP2 file
  int opacityChannel = -1;  // -1 none
  int premultiplied = 0;
  unsigned checks = 0;
};

// Delivers the colours in their order, then the other channels, with 1, 2, 4, 8 or 16 bits: the least that hold the
// data's. With a palette the first sample of a pixel is its index. Nothing is decoded before the first read.
class CJPXDecodeFilter : public CDecodeFilter {
public:
  // parameters: the checks to make; receives what the data holds. May be null.
  CJPXDecodeFilter(IStream* source, CJPXParameters* parameters, IErrorContext* errorContext);
  ~CJPXDecodeFilter() override;

  // Describes what is delivered, so it follows the settings below.
  const CJPXParameters& GetParameters() const { return m_parameters; }
  int GetWidth() const { return static_cast<int>(m_parameters.width); }
  int GetHeight() const { return static_cast<int>(m_parameters.height); }

  // Settings, to be made before the first read.

  // Delivers the colours of the palette in place of indexes, with 8 bits.
  void ApplyPalette();
  // The samples are indexes into some other palette: they are never scaled or averaged.
  void TreatAsIndexes();
  // Scales the samples to 1, 2, 4, 8 or 16 bits. False for any other depth.
  bool SetBitsPerComponent(int bits);
  // Leaves out the channels behind the first ones: their place in each pixel is gone.
  void SetChannels(unsigned count);
  // Decodes at 1 / divisor of the size, a power of two, which is much faster. False when the data cannot be reduced so
  // far; a smaller divisor may work.
  bool SetReduction(int divisor);

  bool IsValid() const override { return m_reader != nullptr; }
  int64_t GetLength() override { return static_cast<int64_t>(GetRowSize()) * m_parameters.height; }
  bool Rewind() override;
  size_t GetBufferSize() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  size_t GetRowSize() const;
  void DescribeRows();
  size_t ReadRows(unsigned char* rows, size_t count);

  CJPXParameters m_parameters;
  std::unique_ptr<JPX::CImageReader> m_reader;  // null when invalid
  std::unique_ptr<JPX::SRowFormat> m_format;
  CRowSplitter m_splitter;
  unsigned m_nextRow = 0;
  bool m_hasBegun = false;
};

// Writes a JP2 or JPX file, which is complete after Finish(). That fails unless the whole image has been written.
class CJPXEncodeFilter : public CBufferedEncodeFilter {
public:
  // Invalid for an empty image and for more than 16 bits.
  CJPXEncodeFilter(IStream* target, const CJPXParameters* parameters, IErrorContext* errorContext);
  ~CJPXEncodeFilter() override;

  bool IsValid() const override { return m_encoder && CBufferedEncodeFilter::IsValid(); }
  size_t GetBufferSize() override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;

  CJPXParameters m_parameters;
  std::unique_ptr<JPX::CCodestreamEncoder> m_encoder;
};

}  // namespace BSE
