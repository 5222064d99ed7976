/*
 * Works out where each glyph of a text run lies, how much room the run takes, and what it says in
 * Unicode. The first request for positions or boxes runs Compute, which picks the writing
 * direction and hands a decoder for it to ComputeGlyphPositions. That loop scales thousandths of
 * the font size to text space, fills m_positions and widens m_glyphBox. The tables behind the
 * decoders come from the cache; the text is gathered on its own, without Compute.
 */
#include "edit/elements/text_fragment.h"

#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "doc/encoding.h"

namespace PDF::Edit {

namespace {

DOC::CCodeBytes ToCodes(const std::string& string) {
  return {reinterpret_cast<const unsigned char*>(string.data()), string.size()};
}

// Thousandths of the font size for each unit of its metrics: a Type 3 font has units of its own.
BSE::CPoint GetGlyphScale(DOC::IFont* font) {
  // With a Type 3 matrix of a = 0.01 the scale is 10, so a width of 50 counts as 500 thousandths.
  // Taking d without its sign keeps the descent side below the ascent side when the matrix flips
  // the y axis.
  const auto* type3 = dynamic_cast<const DOC::IType3Font*>(font);
  if (!type3) return {1, 1};
  const BSE::CMatrix matrix = type3->GetFontMatrix();
  return {1000 * matrix.a, 1000 * std::abs(matrix.d)};
}

}  // namespace

// In thousandths of the font size. The sides are those across the direction of writing.
struct CTextFragment::SGlyph {
  double advance, lowSide, highSide;
};

// A custom CMap states its writing mode itself; a predefined one is known by its name, such as
// "Identity-V" or plain "V". Fonts that are not CID-keyed count as horizontal.
bool CTextFragment::IsVertical() const {
  const auto* font = dynamic_cast<const DOC::ICidKeyedFont*>(m_run->font.Get());
  const auto encoding = font ? font->GetEncoding() : nullptr;
  if (!encoding) return false;
  if (const auto* custom = dynamic_cast<const DOC::ICustomCmapEncoding*>(encoding.Get())) return custom->GetWMode();
  std::string name;
  encoding->GetName(name);
  return name.ends_with("-V") || name == "V";
}

void CTextFragment::Compute() {
  if (std::exchange(m_isComputed, true)) return;
  if (IsVertical())
    ComputeVertical();
  else
    ComputeHorizontal();
  m_box = m_glyphBox;
}

// `decode` takes a code off the bytes and answers its glyph.
template <class Decode>
void CTextFragment::ComputeGlyphPositions(bool isVertical, Decode decode) {
  const DOC::CTextRun& run = *m_run;
  const double unit = run.fontSize / 1000, scaling = isVertical ? 1 : run.horizontalScaling,
               rise = isVertical ? 0 : run.rise;
  double position = 0;
  for (size_t i = 0; i < run.strings.size(); ++i) {
    // Adjustments are subtracted: 200 at font size 10 and full scaling moves the next glyph back
    // by 2.
    position -= run.GetAdjustment(i) * unit * scaling;
    // The loop ends only because `decode` shortens `rest`, so a decoder has to take at least one
    // byte each time.
    for (DOC::CCodeBytes rest = ToCodes(run.strings[i]); !rest.empty();) {
      const DOC::CCodeBytes before = rest;
      const SGlyph glyph = decode(rest);
      const double end = position + glyph.advance * unit * scaling;
      const double low = glyph.lowSide * unit + rise, high = glyph.highSide * unit + rise;
      const BSE::CRect box = isVertical ? BSE::CRect(low, position, high, end) : BSE::CRect(position, low, end, high);
      // The first glyph replaces the initial zero box, which would otherwise pull the origin into
      // the union. This test needs m_positions as it was before the push below.
      m_glyphBox = m_positions.empty() ? box : m_glyphBox.Union(box);
      m_positions.push_back(position);
      // Word spacing belongs to the single-byte code 32 alone; a two-byte code 0x0020 gets none.
      const bool isSpace = before.size() - rest.size() == 1 && before[0] == ' ';
      position = end + (run.charSpacing + (isSpace ? run.wordSpacing : 0)) * scaling;
    }
  }
}

void CTextFragment::ComputeHorizontal() {
  const DOC::CWidthsDecoder* widths = m_cache ? m_cache->GetWidths(m_run->font) : nullptr;
  if (!widths) return BSE::Trace("E", EditTrace, "Failed to extract glyph positions for horizontal text.");
  // Not null: the cache gave widths, so the font isn't null, and that is the one case without a
  // result.
  const DOC::CFontDescription& metrics = *m_cache->GetFontMetrics(m_run->font);
  if (metrics.ascent == 0 && metrics.descent == 0)
    BSE::Trace("E", EditTrace, "Failed to get font metrics for horizontal text.");
  const BSE::CPoint scale = GetGlyphScale(m_run->font);
  ComputeGlyphPositions(false, [&](DOC::CCodeBytes& codes) {
    return SGlyph{widths->DecodeWidth(codes) * scale.x, metrics.descent * scale.y, metrics.ascent * scale.y};
  });
}

void CTextFragment::ComputeVertical() {
  if (!m_cache) return BSE::Trace("E", EditTrace, "Failed to extract glyph positions for vertical text.");
  const DOC::CWidthsDecoder *widths = m_cache->GetWidths(m_run->font),
                            *vertical = m_cache->GetVerticalMetrics(m_run->font);
  ComputeGlyphPositions(true, [&](DOC::CCodeBytes& codes) {
    // Both decoders must see the same code, so the widths are read from a copy while the vertical
    // metrics advance the caller's span. A width of 1000 with vx = 500 gives sides at -500 and
    // 500.
    DOC::CCodeBytes same = codes;
    DOC::SVerticalMetrics metrics;
    vertical->DecodeVerticalMetrics(codes, metrics);
    return SGlyph{metrics.w1y, -metrics.vx, widths->DecodeWidth(same) - metrics.vx};
  });
}

const std::u16string& CTextFragment::GetUnicodeText() {
  if (!m_text.empty()) return m_text;
  std::vector<std::u16string> texts;
  GetSegmentTexts(texts);
  for (const std::u16string& text : texts) m_text += text;
  return m_text;
}

void CTextFragment::GetSegmentTexts(std::vector<std::u16string>& texts) const {
  const DOC::CUnicodeDecoder* unicodes = m_cache ? m_cache->GetUnicodeMap(m_run->font) : nullptr;
  if (!unicodes) return;
  // The entry is appended before decoding, so a string without text still has its place.
  for (const std::string& string : m_run->strings) unicodes->DecodeAll(texts.emplace_back(), ToCodes(string));
}

}  // namespace PDF::Edit
