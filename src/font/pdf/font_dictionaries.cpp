/*
 * Builds font dictionaries from the metrics of a parsed program or from a table of standard
 * metrics. The free functions turn widths and glyph names into the compact arrays of PDF and read
 * /Differences back. The writer creates the objects and nests them: a simple font refers to a
 * descriptor, widths and an encoding, while a composite font wraps a descendant that holds the
 * descriptor and the width runs. Encodings written as dictionaries are kept with the document and
 * used again.
 */
#include "font/pdf/font_dictionaries.h"

#include <algorithm>
#include <cmath>

#include "font/cmap/to_unicode.h"
#include "font/encoding/simple_encoding.h"
#include "font/pdf/font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/standard_fonts.h"
#include "font/program/font_program.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr int CodeCount = CSimpleEncoding::CodeCount;

CObjectPtr Rounded(double value) { return MakeInteger(std::llround(value)); }
CObjectPtr Box(const double (&box)[4]) { return CreateRectArray({box[0], box[1], box[2], box[3]}); }

}  // namespace

const BSE::WChar* GetNameOfProgram(CFontProgram& program) {
  const BSE::WChar* name = program.GetFontName();
  return name ? name : u"Unknown";
}

int64_t GetRoundedWidth(CFontProgram& program, size_t glyph) {
  const std::vector<double>& widths = program.GetWidths();
  // A program without widths gives 0, and a glyph number past the end gives the width of glyph 0.
  // Halves are rounded away from zero: 499.5 becomes 500.
  return widths.empty() ? 0 : std::llround(widths[glyph < widths.size() ? glyph : 0]);
}

// With a default of 1000 and the widths 1000, 500, 600, 1000, 250 for CIDs 0 to 4, the result is
// [1 [500 600] 4 [250]].
CObjectPtr MakeWidthRuns(int count, int64_t defaultWidth, const std::function<int64_t(int cid)>& widthOf) {
  const CObjectPtr runs = MakeArray();
  CObjectPtr run;
  for (int cid = 0; cid < count; ++cid) {
    const int64_t width = widthOf(cid);
    if (width == defaultWidth) {
      // A default width ends the run, so the next other width has to start a new one with its own
      // CID.
      run = nullptr;
      continue;
    }
    if (!run) {
      runs->Add(MakeInteger(cid));
      // The run is added while still empty and filled afterwards through the same pointer.
      runs->Add(run = MakeArray());
    }
    run->Add(MakeInteger(width));
  }
  return runs;
}

CObjectPtr MakeDifferences(const std::function<const char*(int code)>& nameOf) {
  const CObjectPtr differences = MakeArray();
  // A number is written where the codes do not follow on: names for 65, 66 and 68 give [65 /A /B
  // 68 /D]. As `next` starts at -1, the first name gets its number even at code 0.
  for (int code = 0, next = -1; code < CodeCount; ++code) {
    const char* name = nameOf(code);
    if (!name) continue;
    if (code != next) differences->Add(MakeInteger(code));
    differences->Add(MakeName(name));
    next = code + 1;
  }
  return differences;
}

std::array<CObjectPtr, 256> ReadDifferences(const CObjectPtr& differences) {
  std::array<CObjectPtr, 256> names;
  for (int i = 0, code = 0; i < differences->GetSize(); ++i) {
    const CObjectPtr entry = differences[i];
    if (entry->IsInteger()) code = GetInteger(entry);
    // A name takes the current code and moves it on, so [65 /A /B] fills 65 and 66. The cast turns
    // a negative code into a huge one, so a single comparison drops names on both sides of the
    // range. Codes without a name stay null.
    if (entry->IsName() && size_t(code) < names.size()) names[code++] = entry;
  }
  return names;
}

CObjectPtr CFontDictionaryWriter::WriteDictionary(const char* type) {
  CObjectPtr dictionary = m_document.GetFile()->CreateObject();
  if (type) dictionary->AddEntry("Type", MakeName(type));
  return dictionary;
}

CObjectPtr CFontDictionaryWriter::WriteFont(const char* subtype, const BSE::WChar* name) {
  CObjectPtr font = WriteDictionary("Font");
  font->AddEntry("Subtype", MakeName(subtype));
  font->AddEntry("BaseFont", MakeName(name));
  return font;
}

CObjectPtr CFontDictionaryWriter::GetEncodingEntry(const char* name) {
  const std::string_view key = name;
  // PDF readers know these two encodings by name, so no dictionary has to be written.
  if (key == "WinAnsiEncoding" || key == "MacRomanEncoding") return MakeName(name);
  // Fonts with the same encoding share the dictionary that the first of them wrote.
  if (CObject* written = m_document.FindCached<CObject>(CDocument::CachedEncodings, key)) return written;
  CObjectPtr dictionary = WriteDictionary("Encoding");
  const auto encoding = CSimpleEncoding::Create(name);
  dictionary->AddEntry("Differences", MakeDifferences([&](int code) {
                         const std::string_view glyph = encoding->GetGlyphName(code);
                         const bool differs = glyph != GetWinAnsiEncoding().GetGlyphName(code);
                         // Listed are just the codes whose glyph differs from WinAnsiEncoding, the
                         // base named below. Codes that are empty or .notdef in this encoding are
                         // left out too, and so keep the name of the base.
                         return differs && !glyph.empty() && glyph != ".notdef" ? glyph.data() : nullptr;
                       }));
  dictionary->AddEntry("BaseEncoding", MakeName("WinAnsiEncoding"));
  m_document.Cache(CDocument::CachedEncodings, key, dictionary.Get());
  return dictionary;
}

CObjectPtr CFontDictionaryWriter::WriteNamedFont(const BSE::WChar* name, const char* encoding) {
  CObjectPtr font = WriteFont("Type1", name);
  if (encoding) font->AddEntry("Encoding", GetEncodingEntry(encoding));
  return font;
}

void CFontDictionaryWriter::AddMetrics(const CFont& font, const SStandardFont& metrics) {
  const char* const* names = font.GetEncoding()->GetGlyphNames();
  // The two loops below narrow the range to the first and last code with a glyph name; names from
  // 32 to 255 give 224 widths. Nameless codes in between still get a width, since /Widths is
  // indexed by code minus /FirstChar. Without any name both ends meet at 255, and one width is
  // written.
  int first = 1, last = CodeCount - 1;
  while (first < last && !*names[first]) ++first;
  while (last > first && !*names[last]) --last;
  const CObjectPtr widths = new CArrayObject;
  for (int code = first; code <= last; ++code) widths->Add(MakeReal(font.GetWidth(code)));
  font->AddEntry("Widths", widths);
  font->AddEntry("FirstChar", Rounded(first));
  font->AddEntry("LastChar", Rounded(last));

  const CObjectPtr descriptor = WriteDictionary("FontDescriptor");
  descriptor->AddEntry("FontName", MakeName(font.GetName()));
  descriptor->AddEntry("FontWeight", Rounded(metrics.weight));
  descriptor->AddEntry("Flags", Rounded(metrics.flags));
  descriptor->AddEntry("FontBBox", Box(metrics.box));
  descriptor->AddEntry("ItalicAngle", MakeReal(metrics.italicAngle));
  descriptor->AddEntry("Ascent", MakeReal(metrics.ascent));
  descriptor->AddEntry("Descent", MakeReal(metrics.descent));
  descriptor->AddEntry("CapHeight", MakeReal(metrics.capHeight));
  descriptor->AddEntry("StemV", MakeReal(metrics.stemV));
  // Code 0 lies outside /Widths, whose range starts at 1 or later. Its width is the one given for
  // codes outside that range.
  descriptor->AddEntry("MissingWidth", MakeReal(font.GetWidth(0)));
  font->AddEntry("FontDescriptor", descriptor);
}

CObjectPtr CFontDictionaryWriter::WriteDescriptor(CFontProgram& program, const BSE::WChar* name) {
  double box[4] = {};
  program.GetFontBBox(box);
  CObjectPtr descriptor = WriteDictionary("FontDescriptor");
  descriptor->AddEntry("FontName", MakeName(name));
  descriptor->AddEntry("FontWeight", Rounded(program.GetWeight()));
  descriptor->AddEntry("Flags", Rounded(program.GetFlags()));
  descriptor->AddEntry("FontBBox", Box(box));
  descriptor->AddEntry("ItalicAngle", MakeReal(program.GetItalicAngle()));
  descriptor->AddEntry("Ascent", MakeReal(program.GetAscent()));
  descriptor->AddEntry("Descent", MakeReal(program.GetDescent()));
  // A zero is left out here and for /XHeight and /StemH: CFontDescriptor reads a missing entry as
  // 0, so nothing is lost.
  if (program.GetLeading() != 0) descriptor->AddEntry("Leading", MakeReal(program.GetLeading()));
  descriptor->AddEntry("CapHeight", MakeReal(program.GetCapHeight()));
  if (program.GetXHeight() != 0) descriptor->AddEntry("XHeight", MakeReal(program.GetXHeight()));
  descriptor->AddEntry("StemV", MakeReal(program.GetStemV()));
  if (program.GetStemH() != 0) descriptor->AddEntry("StemH", MakeReal(program.GetStemH()));
  return descriptor;
}

CObjectPtr CFontDictionaryWriter::WriteDescriptorWithWidths(CFontProgram& program) {
  const bool isFixedPitch = program.GetFlags() & FontFlag::FixedPitch;
  CObjectPtr descriptor = WriteDescriptor(program, GetNameOfProgram(program));
  descriptor->AddEntry("MaxWidth", Rounded(program.GetMaxWidth()));
  // For fixed pitch the common width is the widest one with its fraction cut off: 600.7 gives 600
  // here and 601 for /MaxWidth. Other fonts take the width of glyph 0. WriteCompositeFont reads
  // this entry back as its default width.
  descriptor->AddEntry("MissingWidth",
                       Rounded(isFixedPitch ? std::trunc(program.GetMaxWidth()) : GetRoundedWidth(program, 0)));
  return descriptor;
}

CObjectPtr CFontDictionaryWriter::WriteSimpleFont(CFontProgram& program, const char* encoding) {
  constexpr int FirstChar = ' ';
  // A program not flagged as nonsymbolic is mapped without glyph names, and the font gets no
  // /Encoding. The two must agree, or the widths would be those of other glyphs than the ones
  // shown.
  const bool hasEncoding = program.GetFlags() & FontFlag::Nonsymbolic;
  std::vector<uint16_t> glyphs =
      program.GetCodeToGlyphMap(CodeCount, program.GetFlags() & FontFlag::Symbolic,
                                hasEncoding ? CSimpleEncoding::Create(encoding)->GetGlyphNames() : nullptr);
  // The loop below reads up to code 255, so a shorter map has to be filled up first.
  glyphs.resize(CodeCount, NoGlyph);
  const CObjectPtr widths = new CArrayObject;
  // One width for each code from 32 to 255, 224 in all, matching the /FirstChar and /LastChar
  // written below.
  for (int code = FirstChar; code < CodeCount; ++code) widths->Add(MakeInteger(GetRoundedWidth(program, glyphs[code])));

  CObjectPtr font = WriteFont(program.GetProgramType() == CFontProgram::TrueTypeProgram ? "TrueType" : "Type1",
                              GetNameOfProgram(program));
  font->AddEntry("FontDescriptor", WriteDescriptorWithWidths(program));
  if (hasEncoding) font->AddEntry("Encoding", GetEncodingEntry(encoding));
  font->AddEntry("FirstChar", Rounded(FirstChar));
  font->AddEntry("LastChar", Rounded(CodeCount - 1));
  font->AddEntry("Widths", widths);
  return font;
}

CObjectPtr CFontDictionaryWriter::WriteToUnicode(const CToUnicode& map, const BSE::WChar* name,
                                                 std::span<const uint8_t> usedCodes, bool skipPlaceholders) {
  CObjectPtr stream = WriteDictionary(nullptr);
  const CStreamPtr encoder = stream->OnGetEncodeFilter("FlateDecode", nullptr);
  // Finish comes last because it ends the compressed data. If any step fails, the answer is null
  // instead of a stream that is cut short.
  return encoder && map.Write(encoder, name, usedCodes, 0, skipPlaceholders) && encoder->Finish() ? stream : nullptr;
}

CObjectPtr CFontDictionaryWriter::WriteToUnicode(std::span<const BSE::WChar> unicodes, bool twoBytes,
                                                 const BSE::WChar* name) {
  std::vector<uint8_t> isMapped(unicodes.size());
  // These flags serve twice: to see whether there is any character at all, and as the list of used
  // codes for the map.
  std::ranges::transform(unicodes, isMapped.begin(), [](BSE::WChar unicode) { return unicode != 0; });
  // Decided before the stream is created, so a table without characters adds no object to the
  // document.
  if (std::ranges::none_of(isMapped, std::identity())) return nullptr;
  // The map gets a bare pointer to these codes, so they are declared before it and destroyed after
  // it.
  const std::unique_ptr<CEncoding> codes = CEncoding::Create(twoBytes ? "Identity-H" : "StandardEncoding", twoBytes);
  CToUnicode map(codes.get());
  map.SetFromTable(unicodes);
  return WriteToUnicode(map, name, isMapped);
}

CObjectPtr CFontDictionaryWriter::WriteCompositeFont(CFontProgram& program) {
  const CObjectPtr descriptor = WriteDescriptorWithWidths(program);
  // /DW must be the very width that MakeWidthRuns leaves out, since a reader uses it for each CID
  // missing from /W.
  const int64_t defaultWidth = descriptor["MissingWidth"]->GetIntegerValue();
  const CObjectPtr widths =
      MakeWidthRuns(program.GetGlyphCount(), defaultWidth, [&](int glyph) { return GetRoundedWidth(program, glyph); });
  const CObjectPtr font = WriteCompositeFont(program, GetNameOfProgram(program), *CCJKTables::FindCMap("Identity-H"),
                                             descriptor, defaultWidth, widths);
  // Under Identity-H the two-byte codes are glyph numbers, so the program's table of characters by
  // glyph serves as a table by code.
  return AddEntries(font, {{"ToUnicode", WriteToUnicode(program.GetUnicodes(), true, GetNameOfProgram(program))}});
}

CObjectPtr CFontDictionaryWriter::WriteCompositeFont(CFontProgram& program, const BSE::WChar* name,
                                                     const SPredefinedCMap& cmap, const CObjectPtr& descriptor,
                                                     int64_t defaultWidth, const CObjectPtr& widths) {
  const CObjectPtr system = AddEntries(
      WriteDictionary(nullptr),
      {{"Registry", MakeString("Adobe")}, {"Ordering", MakeString(cmap.ordering)}, {"Supplement", MakeInteger(0)}});
  // In PDF, CIDFontType2 stands for TrueType outlines and CIDFontType0 for those of Type 1 or CFF.
  const bool isTrueType = program.GetProgramType() == CFontProgram::TrueTypeProgram;
  const CObjectPtr descendant = AddEntries(
      WriteFont(isTrueType ? "CIDFontType2" : "CIDFontType0", name),
      {{"CIDSystemInfo", system}, {"FontDescriptor", descriptor}, {"DW", MakeInteger(defaultWidth)}, {"W", widths}});
  // The outer font has the name of the CMap added, as in "Foo-Identity-H", while the descendant
  // keeps plain "Foo". CFont::UpdateSubsetName relies on this form when it renames the pair.
  return AddEntries(WriteFont("Type0", BSE::CWString(name) + BSE::WChar('-') + BSE::Utf8ToWide(cmap.name)),
                    {{"Encoding", MakeName(cmap.name)}, {"DescendantFonts", MakeArray({descendant})}});
}

}  // namespace PDF
