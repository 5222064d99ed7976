#include "linearizer/text/ascii_font.h"

bool PDAsciiFont::Load(PDFile* file, const PDObj* font) {
  PDFontData::Load(file, font);
  return true;
}

void PDAsciiFont::SetStandardMetrics(std::string_view name, const Widths& widths) {
  m_name = name.substr(name.starts_with('^'));
  m_widths = widths;
  SetEncoding(m_name == "Symbol"         ? &PDEncoding::Symbol()
              : m_name == "ZapfDingbats" ? &PDEncoding::ZapfDingbats()
                                         : &PDEncoding::WinAnsi());
  m_codeMap.clear();
  m_isShared = true;
}

void PDAsciiFont::SetCodeMap(int firstChar, const PDString& map) {
  SetFirstChar(firstChar);
  m_codeMap = map;
}

// What "ToUnicode" lacks, the encoding may have.
int PDAsciiFont::AppendCharacter(int code, const PDEncoding& encoding, PDString& text) const {
  const int units = encoding.AppendUnicode(code, text);
  if (units || &encoding != m_toUnicode.get()) return units;
  return m_encoding ? m_encoding->AppendUnicode(code, text) : PDEncoding::AppendUnit(code, text);
}

// The code under which this font has the width of another encoding's glyph. A minus is as wide as a plus.
int PDAsciiFont::GetOwnCode(int code, const PDEncoding& encoding) const {
  const char* name = m_encoding && m_encoding.get() != &encoding ? encoding.GetGlyphName(code) : nullptr;
  const int own = name ? m_encoding->GetCode(name) : 0;
  return own == '-' && std::string_view(name) == "minus" ? '+' : own > 0 ? own : code;
}

void PDAsciiFont::Decode(const PDString& codes, PDText& run, const PDTextSpacing* state,
                         const PDEncoding* encoding) const {
  run.Reset(true);
  const PDEncoding& chosen = ChooseEncoding(encoding);
  PDTextSpacing spacing = state ? *state : PDTextSpacing();
  if (spacing.fontSize == 0) spacing.fontSize = 1;
  for (const uint8_t code : codes) {
    const int units = AppendCharacter(code, chosen, run);
    if (units < 1) continue;
    for (int i = 1; i < units; ++i) run.AppendAdvance(0, 0);
    const int own = units == 1 ? GetOwnCode(code, chosen) : code;
    run.AppendAdvance(spacing.GetWidth(GetWidth(own)), spacing.GetSpacing(own == ' '));
  }
}

void PDAsciiFont::EncodeText(PDString& text) const {
  if (EncodeWinAnsi(text) || m_codeMap.empty()) return;
  std::array<char, 256> codes = {};
  for (size_t code = 0; code < codes.size(); ++code) {
    char& entry = codes[code < m_codeMap.size() ? static_cast<uint8_t>(m_codeMap[code]) : code];
    if (!entry || code >= m_codeMap.size()) entry = static_cast<char>(code);
  }
  for (char& c : text) c = codes[static_cast<uint8_t>(c)];
}
