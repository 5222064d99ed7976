/*
 * Turns the marks of what was shown with a font into its final widths, ToUnicode map, encoding and
 * embedded program. Both Complete functions give the subset its name first, then write the
 * entries, and cut and embed the program after that. A composite font with a program goes by the
 * marked glyphs of the program, the other fonts by the usage flags of the font itself. A font
 * without a program just gets smaller dictionary entries. CIDSet and CharSet come last, because
 * they list what the program holds after the cut.
 */
#include "edit/creator/font_completion.h"

#include <algorithm>
#include <cmath>

#include "edit/creator/font_maker.h"
#include "font/cmap/to_unicode.h"
#include "font/encoding/simple_encoding.h"
#include "font/pdf/font.h"
#include "font/pdf/font_descriptor.h"
#include "font/program/font_program.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

using CUsage = std::span<const uint8_t>;

// Gives program and descriptor the tag of the used glyphs, and answers the new name.
BSE::CWString NameSubset(CFont& font, CFontProgram& program) {
  program.GetGlyphUsage();
  // The set of used glyphs has to be complete before the tag is made from it.
  program.CompleteGlyphUsage();
  const PDF::CObjectPtr descriptor = font.GetFontDescriptor()->GetObject();
  const char* plain = descriptor["FontName"]->GetName();
  BSE::CWString name = BSE::Utf8ToWide(plain ? plain : font.GetName());
  // The tag and a plus sign go in front: ABCDEF and Sample give ABCDEF+Sample. Without a tag the
  // plain name stays.
  if (const BSE::WChar* tag = program.MakeSubsetTag()) name = BSE::CWString(tag) + BSE::WChar('+') + name;
  program.SetFontName(name);
  descriptor->AddEntry("FontName", MakeName(name.GetData()));
  return name;
}

// The answer of Subset is ignored, since false need not mean a failure there; the result is that
// of Embed alone. Both calls get the same use, so that the program is embedded for the purpose it
// was cut for.
bool EmbedSubset(CFont& font, CFontProgram& program) {
  const uint32_t use = GetProgramUse(font.IsComposite(), font.IsSymbolic());
  program.Subset(use);  // false also when every glyph is needed
  return font.GetFontDescriptor()->GetFontFile(&font)->Embed(use, "FlateDecode");
}

// Which CIDs have a glyph that is marked as used.
std::vector<uint8_t> GetUsageByCID(CFontProgram& program, const std::vector<uint16_t>& glyphs) {
  const std::vector<uint8_t>& used = program.GetGlyphUsage();
  std::vector<uint8_t> usage(glyphs.size());
  // A glyph number past the end of the marks counts as unused, which also keeps the lookup within
  // the table.
  std::ranges::transform(glyphs, usage.begin(), [&](uint16_t glyph) { return glyph < used.size() && used[glyph]; });
  return usage;
}

// An unused CID is reported with the default width, so that its real width does not get into W.
// With a DW of 500, a used CID of width 600 is told as 600, and an unused one of width 700 as 500.
void SetUsedWidths(const CObjectPtr& descendant, CUsage usage, const std::function<int64_t(int)>& widthOf) {
  const int64_t usual = descendant["DW"] ? descendant["DW"]->GetIntegerValue() : 0;
  descendant->AddEntry("W",
                       MakeWidthRuns(usage.size(), usual, [&](int cid) { return usage[cid] ? widthOf(cid) : usual; }));
}

// The font's own map goes first: it knows which of a glyph's characters was meant.
std::vector<BSE::WChar> GetUnicodesByCID(CFont& font, CFontProgram& program, const std::vector<uint16_t>& glyphs) {
  const CRangeArray& own = font.CreateToUnicode()->GetRanges();
  const std::vector<BSE::WChar>& ofGlyphs = program.GetUnicodes();
  std::vector<BSE::WChar> unicodes(glyphs.size());
  for (size_t cid = 0; cid < glyphs.size(); ++cid) {
    const SCodeRange* range = own.Find(cid);
    // Without a range in the font's map the character of the glyph is taken from the program, and
    // 0 stands for none.
    unicodes[cid] = range ? range->GetValue(cid) : glyphs[cid] < ofGlyphs.size() ? ofGlyphs[glyphs[cid]] : 0;
  }
  return unicodes;
}

CObjectPtr MakeCIDSet(CDocument& document, CFontProgram& program) {
  const std::vector<uint16_t> glyphs = GetGlyphsByCID(program);
  // One bit for each CID, rounded up to whole bytes, with the highest bit first. 20 CIDs take 3
  // bytes, and CID 10 sets 0x20 in the second one.
  std::vector<unsigned char> bits((glyphs.size() + 7) / 8);
  for (size_t cid = 0; cid < glyphs.size(); ++cid)
    if (glyphs[cid] != NoGlyph) bits[cid / 8] |= 0x80 >> cid % 8;
  const CObjectPtr stream = document.GetFile()->CreateObject();
  return StoreDeflated(stream, bits.data(), bits.size()) ? stream : nullptr;
}

CObjectPtr MakeCharSet(CFontProgram& program) {
  std::string text;
  // Each name gets a slash in front, as in /A/B. Glyphs without a name and .notdef are left out.
  for (const char* name : program.GetGlyphNames())
    if (name && *name && std::string_view(name) != ".notdef") (text += '/') += name;
  return MakeString(std::string_view(text));
}

// False when no code from 1 on is used.
bool KeepUsedWidths(const CFont& font, CUsage usage) {
  // Trims the range from both ends; unused codes in between keep their widths. If 65 and 70 are
  // used, six widths are written. Empty usage makes last -1, so that the function returns false
  // before it touches the dictionary.
  int first = 1, last = std::min<int>(usage.size(), CSimpleEncoding::CodeCount) - 1;
  while (first <= last && !usage[first]) ++first;
  while (last > first && !usage[last]) --last;
  if (first > last) return false;
  const CObjectPtr widths = MakeArray();
  for (int code = first; code <= last; ++code) widths->Add(MakeInteger(std::llround(font.GetWidth(code))));
  AddEntries(font, {{"FirstChar", MakeInteger(first)}, {"LastChar", MakeInteger(last)}, {"Widths", widths}});
  return true;
}

void KeepUsedDifferences(const CObjectPtr& font, CUsage usage) {
  const CObjectPtr encoding = font["Encoding"];
  // An encoding that is a mere name, or that has no differences, has nothing to cut down.
  if (!encoding->IsDictionary() || !encoding["Differences"]->IsArray()) return;
  const auto names = ReadDifferences(encoding["Differences"]);
  const CObjectPtr kept = MakeDifferences([&](int code) {
    return code > 0 && size_t(code) < usage.size() && usage[code] ? names[code]->GetName() : nullptr;
  });
  // With no difference left, the dictionary would say no more than its base encoding, so the name
  // of that takes its place.
  if (kept->GetSize() == 0 && encoding["BaseEncoding"])
    font->AddEntry("Encoding", encoding["BaseEncoding"]);
  else
    encoding->AddEntry("Differences", kept);
}

}  // namespace

// The arrays must hold at least count entries, and usage is read only when usedOnly is set. A code
// mapped to 0 counts as one without a character.
CObjectPtr CreateToUnicodeCMap(CDocument& document, const uint8_t* usage, int count, const BSE::WChar* unicodes,
                               bool twoBytes, bool usedOnly, const BSE::WChar* name) {
  if (!unicodes || count <= 0) return nullptr;
  constexpr int FirstPrivate = 0xE000, PrivateCount = 6399;
  const bool forbidsOrderMarks = document.GetVersion().GetLevel() == CConformance::LevelU;
  // Codes of one byte end at CodeCount, however many entries the caller has.
  std::vector<BSE::WChar> table(unicodes, unicodes + (twoBytes ? count : std::min(count, CSimpleEncoding::CodeCount)));
  for (size_t code = 0; code < table.size(); ++code) {
    if (usedOnly && usage && !usage[code]) table[code] = 0;
    // Level U does not accept byte order marks as the text of a code, so a private character
    // stands in. Code 5 gets 0xE005, and the remainder keeps large codes at or below 0xF8FE.
    if (forbidsOrderMarks && (table[code] == 0xFEFF || table[code] == 0xFFFE))
      table[code] = FirstPrivate + code % PrivateCount;
  }
  return CFontDictionaryWriter(document).WriteToUnicode(table, twoBytes, name);
}

bool CompleteCIDFont(CDocument& document, CFont& font) {
  const CObjectPtr descendant = font.Get("DescendantFonts")[0];
  CFontProgram* program = font.GetFontProgram();
  if (!program) {
    // Without a program the flags of the font are the only record of use. If none is set, the
    // dictionary is left as it is.
    if (std::ranges::none_of(font.GetUsageFlags(), std::identity())) return false;
    SetUsedWidths(descendant, font.GetUsageFlags(), [&](int cid) { return std::llround(font.GetWidth(cid)); });
    font.flags |= CFont::CutDown;
    return true;
  }
  const BSE::CWString name = NameSubset(font, *program);
  descendant->AddEntry("BaseFont", MakeName(name.GetData()));
  // The outer font carries the name of the subset with a suffix for the CMap, its descendant the
  // bare name.
  font.GetObject()->AddEntry("BaseFont", MakeName((name + u"-Identity-H").GetData()));
  const std::vector<uint16_t> glyphs = GetGlyphsByCID(*program);
  const std::vector<uint8_t> usage = GetUsageByCID(*program, glyphs);
  SetUsedWidths(descendant, usage, [&](int cid) { return GetRoundedWidth(*program, glyphs[cid]); });

  const std::vector<BSE::WChar> unicodes = GetUnicodesByCID(font, *program, glyphs);
  CObjectPtr toUnicode = CreateToUnicodeCMap(document, usage.data(), usage.size(), unicodes.data(), true, true, name);
  // The table may yield no map, for example when it has no entries. The font's own map then
  // serves, if it has characters.
  if (!toUnicode && font.GetToUnicode()->HasUnicode())
    toUnicode = CFontDictionaryWriter(document).WriteToUnicode(
        *font.CreateToUnicode(), name, usage, document.GetVersion().GetLevel() != CConformance::LevelU);
  AddEntries(font, {{"ToUnicode", toUnicode}});

  font.flags |= CFont::CutDown;
  // Widths and characters were looked up by the glyph numbers of the program before this cut.
  if (!EmbedSubset(font, *program)) return false;
  if (document.GetVersion().GetPart() == 1)
    AddEntries(*font.GetFontDescriptor(), {{"CIDSet", MakeCIDSet(document, *program)}});
  return true;
}

bool CompleteSimpleFont(CDocument& document, CFont& font) {
  const CObjectPtr dictionary = font.GetObject();
  CFontProgram* program = font.GetFontProgram();
  const BSE::CWString name = program ? NameSubset(font, *program) : font.GetUnicodeName();
  if (program) dictionary->AddEntry("BaseFont", MakeName(name.GetData()));
  const CUsage usage = font.GetUsageFlags();
  if (!KeepUsedWidths(font, usage)) return false;

  // Before the program is cut down: a font without an encoding of its own has that of the program.
  if (program || dictionary["ToUnicode"]) {
    const CObjectPtr map = CFontDictionaryWriter(document).WriteToUnicode(*font.CreateToUnicode(), name, usage);
    // When nothing can be mapped, an older entry is removed rather than left to describe codes
    // that are gone.
    SetOrDeleteEntry(dictionary, "ToUnicode", map);
  }
  KeepUsedDifferences(dictionary, usage);
  font.flags |= CFont::CutDown;
  if (!program) return true;
  if (!EmbedSubset(font, *program)) return false;
  // CharSet lists glyphs by name, which fits Type 1 and CFF programs; TrueType programs go without
  // it.
  if (document.GetVersion().GetPart() == 1 && program->GetFontFileType() != CFontProgram::TrueTypeProgram)
    AddEntries(*font.GetFontDescriptor(), {{"CharSet", MakeCharSet(*program)}});
  return true;
}

}  // namespace PDF
