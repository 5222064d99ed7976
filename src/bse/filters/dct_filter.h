// JPEG data (baseline and progressive) as rows of interleaved samples.
#pragma once

#include <memory>
#include <string>

#include "bse/error.h"
#include "bse/filters/whole_rows.h"
#include "bse/stream/filter.h"

namespace BSE {

struct SDCTParameters {
  // In the numbering of the JPEG library.
  enum EColorSpace { Unknown, Gray, RGB, YCbCr, CMYK, YCCK };

  double resolutionX = 0;  // dots per inch, 0 unknown
  double resolutionY = 0;
  int width = 0;
  int height = 0;
  int components = 0;
  int colorSpace = Unknown;
  int colorTransform = -1;  // -1 as the data says, 0 none, 1 YCbCr, 2 YCCK
  int quality = 75;
  int orientation = 0;  // as in Exif data, 0 unknown
  bool arithmeticCoding = false;
  bool additionalWarnings = false;
};

void InitDCTParameters(SDCTParameters* parameters);

// An error or a warning of the JPEG library, in its own words.
class CDCTError : public CError {
public:
  CDCTError(unsigned code, const char* message);
  size_t GetMessage(char16_t* buffer, size_t size) const override;
  CDCTError* Clone() const override { return new CDCTError(*this); }

private:
  std::string m_message;
};

// Delivers rows of width x components bytes. Data that is cut off gives the rows before the cut.
class CDCTDecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters: the colour transform, and the height for data that leaves it open; receives what the data holds. May be
  // null. tables: an abbreviated datastream with the tables that the data leaves out, or null.
  CDCTDecodeFilter(IStream* source, SDCTParameters* parameters, IErrorContext* errorContext, IStream* tables = nullptr);
  ~CDCTDecodeFilter() override;

  // Decodes at an eighth, a quarter or half of the size, which is much faster; 1 is the full size. To be called before
  // the first row is read. Width, height and row size change: ask GetWidth() and GetHeight().
  bool SetReduction(int divisor);
  int GetWidth() const;
  int GetHeight() const;
  int GetComponents() const;

  bool IsValid() const override { return m_state != nullptr; }
  int64_t GetLength() override;
  bool Rewind() override;
  size_t GetBufferSize() override;
  // Goes to the end of the image, so that GetSourceUsed() tells where it lies.
  bool SkipToEnd() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  struct SState;

  size_t GetRowSize() const;
  bool Open(IStream* tables);
  bool ReadHeader();
  bool Start();
  size_t ReadRows(unsigned char* rows, size_t count);
  void ReadMetadata();
  // Runs a step of the library. On an error of the library: reports it, drops the state and answers false.
  template <class Step>
  bool Run(Step&& step);

  SDCTParameters m_parameters;
  std::unique_ptr<SState> m_state;  // null when invalid
  CRowSplitter m_splitter;
};

// Takes whole rows of width x components bytes. The data is complete after Finish().
class CDCTEncodeFilter : public CBufferedEncodeFilter {
public:
  CDCTEncodeFilter(IStream* target, const SDCTParameters* parameters, IErrorContext* errorContext);
  ~CDCTEncodeFilter() override;

  bool IsValid() const override { return m_state != nullptr; }
  size_t GetBufferSize() override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  size_t GetRowSize() const { return static_cast<size_t>(m_parameters.width) * m_parameters.components; }
  // As in the decoder.
  template <class Step>
  bool Run(Step&& step);

  struct SState;
  SDCTParameters m_parameters;
  std::unique_ptr<SState> m_state;  // null when invalid
};

}  // namespace BSE
