// Turns a painted page into the rows of an output image, from the top of the page down.
//
// Rows are made one at a time: the page's colours are packed, dithered or mapped to a palette, or handed on as they lie
// in the surface. Only the few rows that dithering looks at are held.
#pragma once

#include <vector>

#include "image/samples/bilevel.h"
#include "render/output/page_colors.h"
#include "render/output/quantizer.h"
#include "render/page/renderer_image.h"

namespace PDF {

class CImageRendererParams;

class CPageRows final : CDitherer {
public:
  // The surface must outlive the rows. The colour space and depth in the parameters are corrected when no image can
  // have them.
  CPageRows(const REN::ISurface& surface, CImageRendererParams& params, unsigned char bilevelThreshold, DOC::CCMS& cms);

  // False when the colours cannot be converted.
  bool IsValid() const { return m_colors.IsValid(); }

  const CRendererImage& GetLayout() const { return m_layout; }

  // The next row, valid until the next call. Not to be called more often than the image has rows.
  const unsigned char* NextRow();

private:
  const unsigned char* GetSourceRow(int y) override { return m_colors.GetRow(y); }
  void ChoosePalette(int colors);
  void MapToPalette(int y);
  void MoveToBlack(int y);

  CPageColors m_colors;
  const int m_dithering;
  CRendererImage m_layout;
  CHeckbert m_quantizer;
  std::vector<unsigned char> m_row;
  int m_next = 0;
};

}  // namespace PDF
