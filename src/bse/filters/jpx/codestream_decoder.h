// Decodes the components of a JPEG 2000 codestream, a band of rows at a time.
//
// The library needs four bytes for each sample, so only images of moderate size are one band.
#pragma once

#include <memory>
#include <optional>

#include "bse/filters/jpx/byte_band.h"
#include "bse/filters/jpx/codestream_header.h"

namespace JPX {

class CCodestreamDecoder {
public:
  // Borrows both. halvings: at most the levels of the header.
  CCodestreamDecoder(CBytes codestream, const SCodestreamHeader& header, int halvings);
  ~CCodestreamDecoder();

  // Makes a row available, with the others of its band. False when it cannot be decoded.
  bool Load(int64_t row);

  // Writes a sample for each pixel of a loaded row, however few the component has.
  void GetSamples(unsigned component, int64_t row, std::span<int32_t> samples) const;

private:
  int GetDecodedHalvings() const { return m_isSalvaging ? 0 : m_halvings; }
  void OpenInput();
  bool Open(int64_t bandBegin);
  bool DecodeArea(const SExtent& band);
  bool DecodeBand(int64_t row);

  CBytes m_codestream;
  CBytes m_input;         // the part of it that the library gets
  size_t m_position = 0;  // within that
  const SCodestreamHeader& m_header;
  int m_halvings;
  int64_t m_bandSize;  // on the reference grid
  bool m_takesTiles;   // one by one, until that fails
  // After a failure the library is told to accept damage. It then reads beyond the data when it passes over packets, so
  // it gets whole tiles at their full size.
  bool m_isSalvaging = false;
  int64_t m_firstRow = 0, m_endRow = 0;
  std::unique_ptr<SLibraryObjects> m_library;
  std::optional<CByteBand> m_bytes;  // holds the band in place of the library
};

}  // namespace JPX
