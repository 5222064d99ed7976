// Decoded images that may be painted again: letterheads and backgrounds stand on page after page.
#pragma once

#include <list>

#include "bse/object.h"
#include "render/raster/surface.h"

namespace PDF {

// An image as it is painted: its colours, and how much of each pixel is painted (null: all).
struct SDecodedImage {
  BSE::CObjectPtr<REN::CSurface> colors;
  BSE::CObjectPtr<REN::CSurface> mask;

  size_t GetByteCount() const { return (colors ? colors->GetByteCount() : 0) + (mask ? mask->GetByteCount() : 0); }
};

class CImageCache {
public:
  // An image in one size. Only numbered objects can be told from each other.
  struct SKey {
    int number;
    int width;
    int height;
    int maskWidth;
    int maskHeight;
    friend bool operator==(const SKey&, const SKey&) = default;
  };

  // Null when the image is not there. Valid until the next Add.
  const SDecodedImage* Find(const SKey& key);

  // Drops the images that have not been asked for longest when there are too many bytes.
  void Add(const SKey& key, const SDecodedImage& image);

  void Clear();

private:
  static constexpr size_t kMostBytes = 64 << 20;
  struct SEntry {
    SKey key;
    SDecodedImage image;
  };
  std::list<SEntry> m_entries;  // the latest first
  size_t m_bytes = 0;
};

}  // namespace PDF
