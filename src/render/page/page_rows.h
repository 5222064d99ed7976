// Turns a painted page into the rows of an output image, from the top of the page down.
//
// Rows are made one at a time: the page is laid on white, reduced by the filter ratio, converted to the output's colour
// space and then packed, dithered or mapped to a palette. Only the few rows that dithering looks at are held.
#pragma once

#include <memory>
#include <vector>

#include "render/page/quantizer.h"

namespace DOC {
class CCMS;
class CColorTransform;
}  // namespace DOC
namespace REN {
class ISurface;
}

namespace PDF {

class CImageRendererParams;

// How the rows of an output image are laid out. The palette belongs to whoever made the rows.
struct CRendererImage {
  int width = 0;
  int height = 0;
  int bitsPerPixel = 8;
  int colorSpace = 0;
  int stride = 0;
  int paletteSize = 0;
  const unsigned char* palette = nullptr;
};

class CPageRows {
public:
  // The surface must outlive the rows. The colour space and depth in the parameters are corrected when no image can
  // have them.
  CPageRows(const REN::ISurface& surface, CImageRendererParams& params, unsigned char bilevelThreshold, DOC::CCMS& cms);
  ~CPageRows();

  // False when the colours cannot be converted.
  bool IsValid() const { return m_valid; }

  const CRendererImage& GetLayout() const { return m_layout; }

  // The next row, valid until the next call. Not to be called more often than the image has rows.
  const unsigned char* NextRow();

private:
  enum class EOutput { eGray, eRGB, eCMYK };

  bool FindTransform(const REN::ISurface& surface, DOC::CCMS& cms);
  const unsigned char* GetSourceRow(int y);
  void Extract(int y, unsigned char* row);
  const unsigned char* Reduce(int y);
  void Convert(const unsigned char* pixels, unsigned char* row);
  unsigned char* BaseRow(int y);

  void PackGray(const unsigned char* row);
  void PackBilevel(int y);
  void DiffuseGray(int y, bool atkinson);
  void HalftoneCells(int y);
  void MapToPalette(int y);
  void MoveToBlack(unsigned char* row);

  const REN::ISurface& m_surface;
  const int m_ratio;
  const int m_dithering;
  const unsigned char m_threshold;
  int m_bits = 8;  // of a gray or palette pixel
  EOutput m_output = EOutput::eRGB;
  int m_components = 0;  // of the surface
  int m_outputComponents = 0;
  CRendererImage m_layout;
  bool m_valid = false;

  const DOC::CColorTransform* m_transform = nullptr;
  std::unique_ptr<DOC::CColorTransform> m_ownTransform;

  // Row y lies in slot y % kWindow, extracted up to m_extracted.
  static constexpr int kWindow = 4;
  std::vector<unsigned char> m_window;
  std::vector<unsigned char> m_onWhite;  // a row of the surface laid on white
  std::vector<unsigned char> m_reduced;  // one row in the surface's components
  std::vector<unsigned char> m_ink;
  std::vector<unsigned> m_sums;
  std::vector<unsigned char> m_packed;
  int m_extracted = 0;
  int m_next = 0;
  CHeckbert m_quantizer;
};

}  // namespace PDF
