/*
 * Finds orientation and resolution in the first directory of a TIFF structure. ReadExif has
 * CTiffView learn the byte order, then walks the twelve-byte entries and reads each number through
 * the view, which answers 0 beyond the end. Unit and range corrections wait until the walk is
 * over.
 */
#include "bse/filters/exif.h"

#include <cstdint>

namespace BSE {

namespace {

class CTiffView {
public:
  CTiffView(const unsigned char* data, size_t size) : m_data(data), m_size(size) {}

  // Learns the byte order. False when the data is no TIFF structure.
  bool ReadHeader() {
    if (m_size < 8 || m_data[0] != m_data[1] || (m_data[0] != 'I' && m_data[0] != 'M')) return false;
    m_bigEndian = m_data[0] == 'M';
    return Get16(2) == 42;
  }
  // 0 beyond the end.
  uint32_t Get16(size_t at) const {
    // Offsets come from the file, so at is compared first: at + 2 could wrap round, m_size - at
    // can't once at is within the size.
    if (at > m_size || m_size - at < 2) return 0;
    const unsigned char* p = m_data + at;
    return m_bigEndian ? uint32_t(p[0]) << 8 | p[1] : uint32_t(p[1]) << 8 | p[0];
  }
  uint32_t Get32(size_t at) const {
    uint32_t first = Get16(at), second = Get16(at + 2);
    return m_bigEndian ? first << 16 | second : second << 16 | first;
  }
  double GetRational(size_t at) const {
    uint32_t denominator = Get32(at + 4);
    return denominator ? double(Get32(at)) / denominator : 0;
  }

private:
  const unsigned char* m_data;
  size_t m_size;
  bool m_bigEndian = false;
};

enum EExifTag { Orientation = 274, XResolution = 282, YResolution = 283, ResolutionUnit = 296 };
enum EUnit { Inch = 2, Centimetre = 3 };
constexpr size_t EntrySize = 12;

}  // namespace

SExif ReadExif(const unsigned char* data, size_t size) {
  SExif exif;
  CTiffView view(data, size);
  if (!view.ReadHeader()) return exif;
  const size_t directory = view.Get32(4);
  const size_t count = view.Get16(directory);
  unsigned unit = Inch;
  for (size_t i = 0; i < count; ++i) {
    const size_t entry = directory + 2 + i * EntrySize;
    if (entry + EntrySize > size) break;
    // The last four bytes of an entry hold a short value itself, but a rational takes eight, so
    // there they hold its offset.
    const size_t value = entry + 8;
    switch (view.Get16(entry)) {
      case Orientation:
        exif.orientation = static_cast<int>(view.Get16(value));
        break;
      case XResolution:
        exif.resolutionX = view.GetRational(view.Get32(value));
        break;
      case YResolution:
        exif.resolutionY = view.GetRational(view.Get32(value));
        break;
      case ResolutionUnit:
        unit = view.Get16(value);
        break;
    }
  }
  if (exif.orientation > 8) exif.orientation = 0;
  // The unit may come after the resolutions: 100 dots per centimetre become 254 per inch.
  if (unit == Centimetre) {
    exif.resolutionX *= CentimetresPerInch;
    exif.resolutionY *= CentimetresPerInch;
  }
  // One resolution without the other counts as none.
  if (exif.resolutionX <= 0 || exif.resolutionY <= 0) exif.resolutionX = exif.resolutionY = 0;
  return exif;
}

}  // namespace BSE
