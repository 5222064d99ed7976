// JPEG 2000 images, in a JP2 or JPX file or as a bare codestream, as rows of interleaved samples.
#pragma once

#include <memory>
#include <vector>

#include "bse/error.h"
#include "bse/stream/filter.h"

namespace JPX {
class CDecoder;
}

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
    FoundError = 0x40,
    FoundUnspecifiedChannel = 0x80,
  };

  virtual ~CJPXParameters() = default;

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
  int colorSpace = Gray;
  bool colorSpaceKnown = false;  // false for a bare codestream and for unknown specifications
  int lRange[2] = {0, 100};
  int aRange[2] = {-100, 100};
  int bRange[2] = {-100, 100};
  int quality = 100;        // for writing: below 100 lossy
  int opacityChannel = -1;  // -1 none
  int premultiplied = 0;
  unsigned checks = 0;
};

// A failure of the JPEG 2000 coder; status is -1 to -128.
class CJPXError : public CError {
public:
  explicit CJPXError(int status) : CError(0x8A050000u | (static_cast<unsigned>(status) & 0x7FFFu)) {}
  CJPXError* Clone() const override { return new CJPXError(*this); }
};

// Delivers rows of (width x components x bits + 7) / 8 bytes: samples below 8 bits are packed from the highest bit on,
// those above 8 bits take two bytes, the high one first. With a palette the samples are its indexes.
class CJPXDecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters: the checks to make; receives what the data holds. May be null.
  CJPXDecodeFilter(IStream* source, CJPXParameters* parameters, IErrorContext* errorContext);
  ~CJPXDecodeFilter() override;

  const CJPXParameters& GetParameters() const { return m_parameters; }

  // Leaves out the channels behind the first ones: their place in each pixel is gone. To be called before reading.
  void SetChannels(unsigned count);

  bool IsValid() const override { return m_decoder != nullptr; }
  int64_t GetLength() override;
  bool Rewind() override;
  size_t GetBufferSize() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  bool DecodeBand(unsigned firstRow);

  CJPXParameters m_parameters;
  std::unique_ptr<JPX::CDecoder> m_decoder;
  unsigned m_channels = 0;
  size_t m_rowSize = 0;
  std::vector<unsigned char> m_band;  // decoded rows
  unsigned m_bandFirst = 0;
  unsigned m_bandRows = 0;
};

// Collects the image and writes a JP2 file in Finish().
class CJPXEncodeFilter : public CBufferedEncodeFilter {
public:
  // Takes over the palette of the parameters.
  CJPXEncodeFilter(IStream* target, CJPXParameters* parameters, IErrorContext* errorContext);
  ~CJPXEncodeFilter() override;

  bool IsValid() const override { return !m_image.empty(); }
  size_t GetBufferSize() override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  CJPXParameters m_parameters;
  size_t m_rowSize = 0;
  std::vector<unsigned char> m_image;
  size_t m_filled = 0;
};

}  // namespace BSE
