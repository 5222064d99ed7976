// The colours of a painted page with 8 bits for each component: laid on white, reduced by the filter ratio, and
// converted to gray, RGB or CMYK ink.
#pragma once

#include <memory>
#include <vector>

namespace DOC {
class CCMS;
class CColorTransform;
}  // namespace DOC
namespace REN {
class ISurface;
}

namespace PDF {

class CPageColors {
public:
  // `components` are those of the result: 1, 3 or 4. The surface must outlive the colours.
  CPageColors(const REN::ISurface& surface, int filterRatio, int components, DOC::CCMS& cms);
  ~CPageColors();

  // False when there are no pixels, or no way to convert them.
  bool IsValid() const { return m_isValid; }

  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }
  int GetComponents() const { return m_components; }
  size_t GetRowSize() const { return size_t(m_width) * m_components; }

  // Nothing was painted in row y; all such rows are the same.
  bool IsBlankRow(int y) const;

  // Row y from the top, valid until the next call, and followed by REN::RowPadding bytes that may be read.
  const unsigned char* GetRow(int y);

private:
  using CRow = std::vector<unsigned char>;

  bool FindTransform(DOC::CCMS& cms);
  const unsigned char* GetSurfaceRow(int y);
  const unsigned char* Reduce(int y);
  const unsigned char* Convert(const unsigned char* pixels);

  const REN::ISurface& m_surface;
  const int m_ratio;
  const int m_components;
  const int m_reducedComponents;  // gray is made before the page is reduced, all else after
  const int m_width;
  const int m_height;
  bool m_isValid;

  const DOC::CColorTransform* m_transform = nullptr;  // between RGB and CMYK
  std::unique_ptr<DOC::CColorTransform> m_ownTransform;

  // The results of the steps that are needed.
  CRow m_onWhite, m_gray, m_reduced, m_ink, m_converted;
  std::vector<unsigned> m_sums;
  CRow m_blank;  // once there was one
};

}  // namespace PDF
