#include "font/pdf/font_dictionaries.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "font/cmap/range_array.h"
#include "font/encoding/simple_encoding.h"
#include "font/pdf/font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/standard_fonts.h"
#include "font/program/font_program.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr int CodeCount = CSimpleEncoding::CodeCount;

CObjectPtr Name(const auto* text) { return new CNameObject(text); }
CObjectPtr Real(double value) { return new CRealObject(value); }
CObjectPtr Rounded(double value) { return new CIntegerObject(std::llround(value)); }
CObjectPtr Box(const double (&box)[4]) { return CreateRectArray({box[0], box[1], box[2], box[3]}); }

const BSE::WChar* GetFontName(CFontProgram& program) {
  const BSE::WChar* name = program.GetFontName();
  return name ? name : BSE::W(u"Unknown");
}

// That of glyph 0 for a glyph that the program lacks.
double GetGlyphWidth(CFontProgram& program, size_t glyph) {
  const std::vector<double>& widths = program.GetWidths();
  return widths.empty() ? 0 : widths[glyph < widths.size() ? glyph : 0];
}

CObjectPtr MakeDifferences(const CSimpleEncoding& encoding, const CSimpleEncoding& base) {
  const CObjectPtr differences = new CArrayObject;
  for (int code = 1, next = 0; code < CodeCount; ++code) {
    const std::string_view name = encoding.GetGlyphName(code);
    if (name.empty() || name == ".notdef" || name == base.GetGlyphName(code)) continue;
    if (code != next) differences->Add(Rounded(code));
    differences->Add(Name(name.data()));
    next = code + 1;
  }
  return differences;
}

// The /W entry: runs of the glyphs that do not have the default width.
CObjectPtr MakeWidthRuns(CFontProgram& program, int64_t defaultWidth) {
  const CObjectPtr runs = new CArrayObject;
  CObjectPtr run;
  for (int glyph = 0; glyph < program.GetGlyphCount(); ++glyph) {
    const CObjectPtr width = Rounded(GetGlyphWidth(program, glyph));
    if (width->GetIntegerValue() == defaultWidth) {
      run = nullptr;
      continue;
    }
    if (!run) {
      runs->Add(Rounded(glyph));
      runs->Add(run = new CArrayObject);
    }
    run->Add(width);
  }
  return runs;
}

std::string FormatCode(unsigned code) {
  char text[16];
  return {text, size_t(snprintf(text, sizeof(text), "<%04X>", code))};
}

// Neither a range nor a block of them may reach over a change of the high byte.
std::string FormatUnicodeRanges(const std::vector<uint16_t>& unicodes) {
  constexpr size_t MaxBlockSize = 100;
  std::string text;
  for (size_t page = 0; page < unicodes.size(); page += 256) {
    CRangeArray ranges;
    for (size_t glyph = page; glyph < std::min(page + 256, unicodes.size()); ++glyph) {
      if (unicodes[glyph]) ranges.AddRange(glyph, glyph, unicodes[glyph]);
    }
    for (size_t start = 0; start < ranges.GetCount(); start += MaxBlockSize) {
      const CCodeRanges block(&ranges[start], std::min(MaxBlockSize, ranges.GetCount() - start));
      text += std::to_string(block.size()) + " beginbfrange\n";
      for (const SCodeRange& range : block)
        text += FormatCode(range.first) + ' ' + FormatCode(range.last) + ' ' + FormatCode(range.value) + '\n';
      text += "endbfrange\n";
    }
  }
  return text;
}

std::string FormatToUnicode(CFontProgram& program) {
  constexpr size_t MaxNameLength = 255;
  const CString encoded = CTextString(GetFontName(program)).ToPdfDocEncoding();
  const std::string name(encoded.GetView().substr(0, MaxNameLength));
  char escaped[3 * MaxNameLength + 2];
  CName::Escape(escaped, sizeof(escaped), name.c_str());
  std::string text = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo << /Registry (";
  for (char c : name) text += c == '(' || c == ')' || c == '\\' ? std::string{'\\', c} : std::string{c};
  text += ") /Ordering (UCS) /Supplement 0 >> def\n/CMapName " + std::string(escaped) + " def\n/CMapType 2 def\n";
  text += "1 begincodespacerange\n" + FormatCode(0) + ' ' + FormatCode(std::max(program.GetGlyphCount() - 1, 0));
  text += "\nendcodespacerange\n" + FormatUnicodeRanges(program.GetUnicodes());
  return text + "endcmap CMapName\ncurrentdict /CMap defineresource pop\nend\nend\n";
}

}  // namespace

CObjectPtr CFontDictionaryWriter::WriteDictionary(const char* type) {
  CObjectPtr dictionary = m_document.GetFile()->CreateObject();
  if (type) dictionary->AddEntry("Type", Name(type));
  return dictionary;
}

CObjectPtr CFontDictionaryWriter::WriteFont(const char* subtype, const BSE::WChar* name) {
  CObjectPtr font = WriteDictionary("Font");
  font->AddEntry("Subtype", Name(subtype));
  font->AddEntry("BaseFont", Name(name));
  return font;
}

CObjectPtr CFontDictionaryWriter::GetEncodingEntry(const char* name) {
  const std::string_view key = name;
  if (key == "WinAnsiEncoding" || key == "MacRomanEncoding") return Name(name);
  if (CObject* written = m_document.FindCached<CObject>(CDocument::CachedEncodings, key)) return written;
  CObjectPtr dictionary = WriteDictionary("Encoding");
  dictionary->AddEntry("Differences", MakeDifferences(*CSimpleEncoding::Create(name), GetWinAnsiEncoding()));
  dictionary->AddEntry("BaseEncoding", Name("WinAnsiEncoding"));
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
  int first = 1, last = CodeCount - 1;
  while (first < last && !*names[first]) ++first;
  while (last > first && !*names[last]) --last;
  const CObjectPtr widths = new CArrayObject;
  for (int code = first; code <= last; ++code) widths->Add(Real(font.GetWidth(code)));
  font->AddEntry("Widths", widths);
  font->AddEntry("FirstChar", Rounded(first));
  font->AddEntry("LastChar", Rounded(last));

  const CObjectPtr descriptor = WriteDictionary("FontDescriptor");
  descriptor->AddEntry("FontName", Name(font.GetName()));
  descriptor->AddEntry("FontWeight", Rounded(metrics.weight));
  descriptor->AddEntry("Flags", Rounded(metrics.flags));
  descriptor->AddEntry("FontBBox", Box(metrics.box));
  descriptor->AddEntry("ItalicAngle", Real(metrics.italicAngle));
  descriptor->AddEntry("Ascent", Real(metrics.ascent));
  descriptor->AddEntry("Descent", Real(metrics.descent));
  descriptor->AddEntry("CapHeight", Real(metrics.capHeight));
  descriptor->AddEntry("StemV", Real(metrics.stemV));
  descriptor->AddEntry("MissingWidth", Real(font.GetWidth(0)));
  font->AddEntry("FontDescriptor", descriptor);
}

CObjectPtr CFontDictionaryWriter::WriteDescriptor(CFontProgram& program) {
  double box[4] = {};
  program.GetFontBBox(box);
  const bool isFixedPitch = program.GetFlags() & FontFlag::FixedPitch;
  CObjectPtr descriptor = WriteDictionary("FontDescriptor");
  descriptor->AddEntry("FontName", Name(GetFontName(program)));
  descriptor->AddEntry("FontWeight", Rounded(program.GetWeight()));
  descriptor->AddEntry("Flags", Rounded(program.GetFlags()));
  descriptor->AddEntry("FontBBox", Box(box));
  descriptor->AddEntry("ItalicAngle", Real(program.GetItalicAngle()));
  descriptor->AddEntry("Ascent", Real(program.GetAscent()));
  descriptor->AddEntry("Descent", Real(program.GetDescent()));
  if (program.GetLeading() != 0) descriptor->AddEntry("Leading", Real(program.GetLeading()));
  descriptor->AddEntry("CapHeight", Real(program.GetCapHeight()));
  if (program.GetXHeight() != 0) descriptor->AddEntry("XHeight", Real(program.GetXHeight()));
  descriptor->AddEntry("StemV", Real(program.GetStemV()));
  if (program.GetStemH() != 0) descriptor->AddEntry("StemH", Real(program.GetStemH()));
  descriptor->AddEntry("MaxWidth", Rounded(program.GetMaxWidth()));
  descriptor->AddEntry("MissingWidth",
                       Rounded(isFixedPitch ? std::trunc(program.GetMaxWidth()) : GetGlyphWidth(program, 0)));
  return descriptor;
}

CObjectPtr CFontDictionaryWriter::WriteSimpleFont(CFontProgram& program, const char* encoding) {
  constexpr int FirstChar = ' ';
  const bool hasEncoding = program.GetFlags() & FontFlag::Nonsymbolic;
  std::vector<uint16_t> glyphs =
      program.GetCodeToGlyphMap(CodeCount, program.GetFlags() & FontFlag::Symbolic,
                                hasEncoding ? CSimpleEncoding::Create(encoding)->GetGlyphNames() : nullptr);
  glyphs.resize(CodeCount, NoGlyph);
  const CObjectPtr widths = new CArrayObject;
  for (int code = FirstChar; code < CodeCount; ++code) widths->Add(Rounded(GetGlyphWidth(program, glyphs[code])));

  CObjectPtr font =
      WriteFont(program.GetProgramType() == CFontProgram::TrueTypeProgram ? "TrueType" : "Type1", GetFontName(program));
  font->AddEntry("FontDescriptor", WriteDescriptor(program));
  if (hasEncoding) font->AddEntry("Encoding", GetEncodingEntry(encoding));
  font->AddEntry("FirstChar", Rounded(FirstChar));
  font->AddEntry("LastChar", Rounded(CodeCount - 1));
  font->AddEntry("Widths", widths);
  return font;
}

CObjectPtr CFontDictionaryWriter::WriteToUnicode(CFontProgram& program) {
  const std::string text = FormatToUnicode(program);
  CObjectPtr stream = WriteDictionary(nullptr);
  const CStreamPtr encoder = stream->OnGetEncodeFilter("FlateDecode", nullptr);
  const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
  return encoder && encoder->WriteAll(bytes, text.size()) && encoder->Finish() ? stream : nullptr;
}

CObjectPtr CFontDictionaryWriter::WriteCompositeFont(CFontProgram& program) {
  const CObjectPtr system = WriteDictionary(nullptr);
  system->AddEntry("Registry", new CStringObject(CString("Adobe")));
  system->AddEntry("Ordering", new CStringObject(CString("Identity")));
  system->AddEntry("Supplement", Rounded(0));

  const CObjectPtr descriptor = WriteDescriptor(program), defaultWidth = descriptor["MissingWidth"];
  const bool isTrueType = program.GetProgramType() == CFontProgram::TrueTypeProgram;
  const CObjectPtr descendant = WriteFont(isTrueType ? "CIDFontType2" : "CIDFontType0", GetFontName(program));
  descendant->AddEntry("CIDSystemInfo", system);
  descendant->AddEntry("FontDescriptor", descriptor);
  descendant->AddEntry("DW", defaultWidth);
  descendant->AddEntry("W", MakeWidthRuns(program, defaultWidth->GetIntegerValue()));

  const CObjectPtr descendants = new CArrayObject;
  descendants->Add(descendant);
  CObjectPtr font = WriteFont("Type0", BSE::CWString(GetFontName(program)) + BSE::W(u"-Identity-H"));
  font->AddEntry("Encoding", Name("Identity-H"));
  font->AddEntry("DescendantFonts", descendants);
  if (const CObjectPtr toUnicode = WriteToUnicode(program)) font->AddEntry("ToUnicode", toUnicode);
  return font;
}

}  // namespace PDF
