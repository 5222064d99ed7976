// Turns a painted page into the rows of an output image, from the top of the page down.
//
// Rows are made one at a time: the page's colours are packed, dithered or mapped to a palette, or handed on as they lie
// in the surface. Only the few rows that dithering looks at are held.
#pragma once

#include <vector>

#include "image/codec/codec.h"
#include "render/output/page_colors.h"
#include "render/output/quantizer.h"

namespace PDF {

class CImageRendererParams;

// How the rows of an output image are laid out. The palette belongs to whoever made the rows.
struct CRendererImage {
  int width = 0;
  int height = 0;
  int bitsPerPixel = 8;
  CCodec::EColorSpace colorSpace = CCodec::Gray;
  int stride = 0;
  int paletteSize = 0;
  const unsigned char* palette = nullptr;
};

class CPageRows {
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
  enum EDithering { Threshold, FloydSteinberg, Cells, Ordered, Clustered, ClusteredToo, Atkinson };

  void ChoosePalette(int colors);
  void PackBilevel(int y);
  void MapToPalette(int y);
  void MoveToBlack(int y);

  // A copy of a row that dithering may change. The last WindowRows rows are kept; those below the image hold anything.
  unsigned char* GetWindowRow(int y);

  CPageColors m_colors;
  const int m_dithering;
  const unsigned char m_threshold;
  CRendererImage m_layout;
  CHeckbert m_quantizer;

  static constexpr int WindowRows = 4;
  std::vector<unsigned char> m_window;
  int m_windowEnd = 0;  // the first row that was not copied yet
  std::vector<unsigned char> m_row;
  int m_next = 0;
};

}  // namespace PDF
