// Corrections to the Unicode maps of a document's fonts, from a text like this:
//   [Helvetica]
//   3 = 0x66 0x69
//   5 = 'A'
#include <algorithm>
#include <vector>

#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "bse/text/ini_file.h"
#include "font/cmap/to_unicode.h"
#include "font/pdf/font.h"
#include "font/pdf/font_cache.h"
#include "pdf/document/document.h"

namespace PDF {

namespace {

// "0x41", "'A'" or "-65"; 0 for anything else. The text then stands behind it, or on the closing apostrophe.
int ParseNumber(const BSE::WChar*& text) {
  while (*text && *text <= ' ') ++text;
  // For "'A'" the pointer moves on by two, and the index -1 reaches back to the A.
  if (text[0] == '\'' && text[1] && text[2] == '\'') return (text += 2)[-1];
  const bool isHex = text[0] == '0' && text[1] == 'x', isNegative = text[0] == '-';
  const int base = isHex ? 16 : 10;
  int64_t value = 0;
  // A character that is no digit gives -1, which as an unsigned number exceeds either base and
  // ends the loop.
  for (text += isHex ? 2 : isNegative; unsigned(BSE::GetHexDigit(*text)) < unsigned(base); ++text)
    value = std::min<int64_t>(value * base + BSE::GetHexDigit(*text), INT32_MAX);
  return static_cast<int>(isNegative ? -value : value);
}

// "0x66 0x69" gives two units. The list goes on only after a space, so a quoted character, which
// leaves the text on its apostrophe, is the last one. A 0 ends the list too and is never stored.
std::vector<BSE::WChar> ParseUnits(const BSE::WChar* text) {
  std::vector<BSE::WChar> units;
  while (const int unit = ParseNumber(text)) {
    units.push_back(static_cast<BSE::WChar>(unit));
    if (*text != ' ') break;
  }
  return units;
}

// Applies the entries one by one. A bad one is traced and skipped, the rest still take effect, and
// the result is then false.
bool OverrideToUnicode(CFont& font, const BSE::CIniFile::CSection& section) {
  constexpr BSE::WChar ByteOrderMark = 0xFEFF;
  CToUnicode* map = font.CreateToUnicode();
  if (!map) return false;
  bool isComplete = true;
  for (const auto& [key, value] : section.GetEntries()) {
    const BSE::WChar* keyText = key;
    const int code = ParseNumber(keyText);
    const std::vector<BSE::WChar> units = ParseUnits(value);
    // The sign is tested first, since a negative code would turn into a large unsigned one.
    if (code >= 0 && uint32_t(code) < font.GetCodeCount() && !std::ranges::count(units, ByteOrderMark)) {
      map->Replace(static_cast<uint16_t>(code), units);
      continue;
    }
    BSE::Trace("E", "PDF Document", "Invalid cid %d or unicode 0x%x for font %s.", code,
               units.empty() ? 0 : units.back(), font.GetBaseName().GetData());
    isComplete = false;
  }
  BSE::Trace("D", "PDF Document", "Updated ToUnicode cmap of font %s.", font.GetBaseName().GetData());
  map->Compact();
  font.flags |= CFont::ChangedToUnicode;
  return isComplete;
}

}  // namespace

// Matches sections to the fonts in the cache by base name. Fonts without a section stay as they
// are and do not make the result false.
bool CDocument::UpdateToUnicode(BSE::IStream* configuration) {
  const auto file = BSE::IsValidStream(configuration) ? BSE::CIniFile::Load(configuration) : nullptr;
  if (!file) return false;
  bool isComplete = true;
  for (CFont* font : CFontCache::Get(this)->GetFonts()) {
    const auto* section =
        font->IsCIDFont() ? nullptr : file->GetSection(BSE::Utf8ToWide(font->GetBaseName().GetView()));
    // The call stands on the right of &=, so later fonts are updated even after one has failed.
    if (section) isComplete &= OverrideToUnicode(*font, *section);
  }
  return isComplete;
}

}  // namespace PDF
