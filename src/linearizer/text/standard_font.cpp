/*
 * Builds the standard fonts on the first lookup and answers for their widths and text. Each row of
 * metrics becomes a table of widths by character code, held in a shared record; a font refers to a
 * record and adds an encoding. Several fonts may share one record. Widths are found by glyph name,
 * so that a font whose encoding differs from its record's still gets the right ones.
 */
#include "linearizer/text/standard_font.h"

#include <map>

#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"
#include "font/pdf/standard_fonts.h"
#include "linearizer/text/ascii_font.h"

namespace {

// The widths are the published ones, but for those of these codes.
constexpr int CodesWithOwnWidth[] = {128, 149, 160, 233, 255};

// The percentage applies to published widths alone; missingWidth and ownWidths are final. The name
// has room for 16 characters, as in "Times-BoldItalic", and the final zero.
struct PDMetricsRow {
  char name[17];
  PDF::EStandardFont font;
  int percent;  // of the published widths
  int missingWidth;
  // In the order of CodesWithOwnWidth: for Times, code 149 is 350 wide and code 233 is 444.
  int ownWidths[std::size(CodesWithOwnWidth)];
};

constexpr PDMetricsRow MetricsRows[] = {
    {"Courier", PDF::Courier, 100, 600, {600, 600, 600, 600, 600}},
    {"Symbol", PDF::Symbol, 100, 600, {600, 600, 600, 384, 600}},
    {"Helvetica", PDF::Helvetica, 100, 750, {750, 350, 278, 556, 500}},
    {"Helvetica-Bold", PDF::HelveticaBold, 100, 750, {750, 350, 278, 556, 556}},
    {"Helvetica-Italic", PDF::HelveticaOblique, 99, 742, {742, 346, 275, 550, 0}},
    {"Times", PDF::TimesRoman, 100, 778, {778, 350, 250, 444, 500}},
    {"Times-Italic", PDF::TimesItalic, 100, 746, {250, 250, 250, 444, 444}},
    {"Times-Bold", PDF::TimesBold, 100, 746, {500, 500, 333, 444, 500}},
    {"Times-BoldItalic", PDF::TimesBoldItalic, 100, 746, {250, 250, 250, 0, 0}},
    {"ZapfDingbats", PDF::ZapfDingbats, 100, 750, {390, 278, 278, 836, 278}},
};

PDAsciiFont::Widths MakeStandardWidths(const PDMetricsRow& row) {
  const uint16_t* glyphs = PDF::GetEncodingTable(row.font == PDF::Symbol         ? PDF::EEncodingTable::Symbol
                                                 : row.font == PDF::ZapfDingbats ? PDF::EEncodingTable::ZapfDingbats
                                                                                 : PDF::EEncodingTable::WinAnsi);
  PDAsciiFont::Widths widths;
  for (size_t code = 0; code < widths.size(); ++code) {
    // From code to glyph, to its name, to its width. A published 500 at 99 percent becomes 495.
    const auto published = PDF::CStandardFontTable::Get(row.font).FindWidth(PDF::GetGlyphListName(glyphs[code]));
    widths[code] = published ? *published * row.percent / 100 : row.missingWidth;
  }
  // Comes last, because it replaces what the loop has set for these codes.
  for (size_t i = 0; i < std::size(CodesWithOwnWidth); ++i) widths[CodesWithOwnWidth[i]] = row.ownWidths[i];
  return widths;
}

struct PDStandardRecords {
  PDStandardRecords() {
    for (const PDMetricsRow& row : MetricsRows) {
      // The record is set up before Add, since the font made there takes the record's encoding at
      // once.
      metrics[row.font].SetStandardMetrics(row.name, MakeStandardWidths(row));
      Add(row.font, row.font);
    }
    // These have no row and borrow a record. Looking up a record that isn't there would quietly
    // make an empty one, so the rows must be loaded by now.
    Add(PDF::HelveticaBoldOblique, PDF::HelveticaBold);
    Add(PDF::CourierOblique, PDF::Courier);
    Add(PDF::CourierBold, PDF::Courier);

    const char* name = PDF::CStandardFontTable::Get(PDF::CourierBoldOblique).name;
    // Not over a shared record: every code is 610 wide.
    auto wider = std::make_unique<PDAsciiFont>(name);
    PDAsciiFont::Widths widths;
    widths.fill(610);
    wider->SetWidths(widths);
    fonts[name] = std::move(wider);
  }

  void Add(PDF::EStandardFont font, PDF::EStandardFont measuredAs) {
    fonts[PDF::CStandardFontTable::Get(font).name] = std::make_unique<PDStandardFont>(metrics[measuredAs]);
  }

  // The fonts refer to these records. A map doesn't move its elements, and being declared first,
  // this one is destroyed last.
  std::map<PDF::EStandardFont, PDAsciiFont> metrics;
  // The keys are views of the names in the font table, not copies.
  std::map<std::string_view, std::unique_ptr<PDFontData>> fonts;
};

}  // namespace

PDStandardFont::PDStandardFont(const PDFontData& metrics) : m_metrics(metrics) {
  m_encoding.reset(metrics.GetEncoding());
}

const PDFontData* PDStandardFont::Find(const char* name) {
  // Threads that come here at once wait until one of them has built the records.
  static const PDStandardRecords records;
  const auto found = records.fonts.find(PDSkipSlash(name));
  return found != records.fonts.end() ? found->second.get() : nullptr;
}

int PDStandardFont::GetWidth(int code) const {
  const PDEncoding* measured = m_metrics.GetEncoding();
  // If the font's encoding has a glyph at 142 and the record has it at 233, the width is that of
  // 233. The same encoding needs no detour, and a glyph the record lacks is measured by its plain
  // code.
  const int own = m_encoding && m_encoding.get() != measured ? measured->GetCode(m_encoding->GetGlyphName(code)) : -1;
  return m_metrics.GetWidth(own >= 0 ? own : code);
}

void PDStandardFont::Decode(const PDString& codes, PDText& run, const PDTextSpacing* state,
                            const PDEncoding* encoding) const {
  // The record decodes, but by this font's choice of encoding, not by its own.
  m_metrics.Decode(codes, run, state, &ChooseEncoding(encoding));
}

void PDStandardFont::EncodeText(PDString& text) const {
  if (!EncodeWinAnsi(text)) m_metrics.EncodeText(text);
}
