/*
 * Writes a page as a PostScript program that reads its image from its own text. OnBeginPage writes
 * the comments, the scale and the image dictionary, OnWriteLine adds the samples as hexadecimal
 * digits, and OnEndPage the character that ends them for the ASCIIHexDecode filter.
 */
#include "image/codec/codec_eps.h"

#include <algorithm>

#include "bse/maker.h"
#include "bse/stream/buffered_stream.h"
#include "bse/text/digits.h"

namespace PDF {

int CCodecEPS::ToWholePoints(int pixels, double resolution) const {
  // Rounds to the nearest point, but never to 0, so that even a tiny image has a bounding box with
  // an area.
  return static_cast<int>(std::clamp<double>(ToPoints(pixels, resolution) + 0.5, 1, INT32_MAX));
}

bool CCodecEPS::OnBeginPage() {
  const char* colorSpace = HasAlpha() ? nullptr : GetDeviceSpaceName(m_colorSpace);
  if (m_pageCount != 0 || !colorSpace) return false;
  const int width = ToWholePoints(m_width, m_resolutionX), height = ToWholePoints(m_height, m_resolutionY);
  BSE::CBufferedOutputStream& output = *m_output;
  output.Printf("%%!PS-Adobe-3.0 EPSF-3.0\n%%%%Creator: %s\n%%%%BoundingBox: 0 0 %d %d\n", MakerAddress, width, height);
  output.Printf("/%s setcolorspace\n%d %d scale\n", colorSpace, width, height);
  output.Printf("<<\n/ImageType 1\n/Width %d\n/Height %d\n/BitsPerComponent %d\n", m_width, m_height,
                m_bitsPerComponent);
  // The negative height turns the image over, as rows come from the top while y grows upwards in
  // PostScript.
  output.Printf("/ImageMatrix [%d 0 0 %d 0 %d]\n/Decode [", m_width, -m_height, m_height);
  for (int component = 0; component < m_components; ++component) output.WriteString(" 0 1");
  m_bytesInLine = 0;
  return output.WriteString("]\n/DataSource currentfile /ASCIIHexDecode filter\n>>\nimage\n");
}

bool CCodecEPS::OnWriteLine(int, const unsigned char* bytes) {
  constexpr size_t BytesPerLine = 40;
  for (const unsigned char* const end = bytes + m_bytesPerRow; bytes < end;) {
    unsigned char line[2 * BytesPerLine + 1];
    unsigned char* out = line;
    // Fills up the line that the previous row began: after a row of 100 bytes, 20 are in the last
    // line and the next row adds 20 before the break.
    const size_t count = std::min<size_t>(end - bytes, BytesPerLine - m_bytesInLine);
    for (const unsigned char* const last = bytes + count; bytes < last; ++bytes) {
      *out++ = BSE::HexDigits[*bytes >> 4];
      *out++ = BSE::HexDigits[*bytes & 0xF];
    }
    m_bytesInLine = (m_bytesInLine + count) % BytesPerLine;
    if (m_bytesInLine == 0) *out++ = '\n';
    if (!m_output->WriteAll(line, out - line)) return false;
  }
  return true;
}

bool CCodecEPS::OnEndPage() { return m_output->PutByte('>'); }

}  // namespace PDF
