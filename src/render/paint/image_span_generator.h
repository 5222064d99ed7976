// Paints rasters: decoded images and masks, and the cells of tiling patterns.
//
// A span is located in the raster, sampled there, and converted to the colours of the target. Under an upright map the
// columns are the same for every row and are located once.
#pragma once

#include <optional>
#include <vector>

#include "render/paint/image_filter.h"
#include "render/paint/sampling_map.h"
#include "render/raster/span_generator.h"

namespace REN {

class CImageSpanGenerator : public ISpanGenerator {
public:
  // Without a target it is a mask generator: it gives the raster's alpha, or its only component. `mode` holds
  // EImageMode flags.
  CImageSpanGenerator(const ISurface* target, const ISurface* source, const CSpanInterpolator& map, unsigned mode);
  CImageSpanGenerator(const ISurface* target, const ISurface* source, const SPatternMap& map, unsigned mode);

  bool QueryFlag() const override { return m_mode & ImageReady; }
  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  // Positions along one axis of the raster, and 255 for those that lie on it, 0 for the others.
  struct SPositions {
    void Reset(int count);

    std::vector<int32_t> values;
    std::vector<Byte> inside;
  };

  // A span in the raster.
  struct SLocated {
    const int32_t* columns;
    const int32_t* rows;  // null: all pixels lie in `row`
    int32_t row;
    const Byte* inside;  // null: all pixels lie on the raster
    int length;
  };

  // What tells two spans with the same pixels under an upright map.
  struct SSpanKey {
    int x, length;
    int32_t row;
    bool operator==(const SSpanKey&) const = default;
  };

  CImageSpanGenerator(const ISurface* target, const ISurface* source, const BSE::CTransformMatrix& map, unsigned mode);
  void PrepareColors(const ISurface& target);

  bool CanMiss() const;
  void LocatePixels(int x, int y, int count, SPositions& columns, SPositions& rows) const;
  void LocateColumns(int x, int length);
  bool LocateUpright(int x, int y, int length, SLocated& span);
  void LocateSlanted(int x, int y, int length, SLocated& span);

  const Byte* Sample(const SPlane& plane, const SLocated& span, Byte* buffer);
  const Byte* SampleColors(const SLocated& span);
  const Byte* SampleAlpha(const SLocated& span);

  BSE::CObjectPtr<ISurface> m_source;
  BSE::CObjectPtr<CSurface> m_converted;   // the source's colours, where they were converted beforehand
  std::optional<SPlane> m_colorPlane;      // none for a mask
  std::optional<SPlane> m_alphaPlane;      // none for an opaque source
  CColorTransform* m_transform = nullptr;  // null: the colours are those of the target
  unsigned m_mode;
  BSE::CTransformMatrix m_map;  // device pixels to those of the raster; for a pattern, of the cell at the origin
  std::optional<SPatternMap> m_pattern;
  bool m_isUpright;  // a device row lies in one row of the raster, and so does a column
  CImageFilter m_filter;

  // Upright: m_columns holds the device columns from m_firstColumn on. Else both hold the current span.
  SPositions m_columns, m_rows;
  SPositions m_anyColumn;  // found along with an upright row, and of no use
  int m_firstColumn = 0;
  bool m_hasGaps = false;  // some of the columns miss the raster

  // Enlarged rows repeat.
  std::optional<SSpanKey> m_lastSpan;
  SPixels m_lastPixels;

  CColorBuffer m_samples;
  CColorBuffer m_colors;
  CMaskBuffer m_alpha;
};

}  // namespace REN
