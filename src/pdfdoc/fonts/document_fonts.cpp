// New fonts in a document's file.
#include <cmath>

#include "bse/big_endian.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/hash.h"
#include "edit/creator/font_maker.h"
#include "font/base/font_flags.h"
#include "font/pdf/composite_font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/type3_font.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/adapter/text.h"
#include "pdfdoc/fonts/cid_system.h"
#include "pdfdoc/fonts/font.h"
#include "pdfdoc/fonts/type3_font.h"
#include "pdfdoc/fonts/widths.h"

namespace PDFDOC {
namespace {

using DOC::IStreamFont;

bool HasTrueTypeOutlines(int kind) { return kind == IStreamFont::TrueType || kind == IStreamFont::OpenTypeTrueType; }

// Zero, negative numbers and NaN all give null, so that no value is stated for a measure that is
// not known.
PDF::CObjectPtr MakeIfPositive(double value) { return value > 0 ? PDF::MakeReal(value) : nullptr; }

// PDF::CFont::Create chooses the class by the dictionary. A font of another class, or none, is an
// error here, as the callers wrap the result in an adapter for exactly this class.
template <class T>
T* CreateFontOfKind(CDocument* document, const PDF::CObjectPtr& dictionary) {
  T* font = dynamic_cast<T*>(PDF::CFont::Create(document, dictionary));
  if (!font) BSE::Throw(BSE::UnknownError);
  return font;
}

// The plain text up to the encrypted part, that part, and the zeros that end the program.
void WriteType1Lengths(const PDF::CObjectPtr& stream, std::string_view program) {
  constexpr std::string_view Start = "eexec", Spaces = " \t\r\n", Padding = "0 \t\r\n";
  const size_t keyword = program.find(Start);
  // The encrypted part begins after the keyword and the white space behind it. Without the
  // keyword, the whole program counts as plain text and the other two lengths are 0.
  const size_t first = keyword == program.npos
                           ? program.size()
                           : std::min(program.find_first_not_of(Spaces, keyword + Start.size()), program.size());
  // The last mark is taken, as the word could also occur earlier. If there is none after the start
  // of the encrypted part, the third length is 0.
  const size_t mark = program.rfind("cleartomark");
  size_t last = program.size();
  if (mark != program.npos && mark > first)
    last = std::clamp(program.find('0', program.find_last_not_of(Padding, mark - 1) + 1), first, mark);
  PDF::AddEntries(stream, {{"Length1", PDF::MakeInteger(first)},
                           {"Length2", PDF::MakeInteger(last - first)},
                           {"Length3", PDF::MakeInteger(program.size() - last)}});
}

// The entries written here also decide later under which key the descriptor refers to the stream,
// so a new kind of program has to fit the test at the end of EmbedFontProgram.
void DescribeProgram(const PDF::CObjectPtr& stream, int kind, std::string_view program, bool isCidKeyed) {
  if (kind == IStreamFont::Type1)
    WriteType1Lengths(stream, program);
  else if (kind == IStreamFont::TrueType)
    stream->AddEntry("Length1", PDF::MakeInteger(program.size()));
  else if (kind == IStreamFont::Cff)
    stream->AddEntry("Subtype", PDF::MakeName(isCidKeyed ? "CIDFontType0C" : "Type1C"));
  else
    stream->AddEntry("Subtype", PDF::MakeName("OpenType"));
}

// False for a program that is damaged or can't be written anew.
bool EmbedCleaned(CDocument* document, const PDF::CObjectPtr& stream, const FONT::CFontData& data, uint32_t use) {
  const BSE::CObjectPtr<PDF::CFontFile> file = PDF::CFontFile::Create(document, nullptr, stream);
  std::unique_ptr<PDF::CFontProgram> program = PDF::CFontProgram::Create(data, nullptr, true);
  // Nothing has been written to the stream at this point, and the caller can still fill it with
  // the original bytes.
  if (!program) return false;
  file->SetFontProgram(std::move(program));
  const bool isEmbedded = file->Embed(use, "FlateDecode");
  // Done whether or not embedding worked, so that the font file does not keep the program beyond
  // this call.
  file->DetachProgram();
  return isEmbedded;
}

}  // namespace

PDF::CObjectPtr CDocument::CreateFontDescriptor(const std::u16string& name, const DOC::CFontDescription& font) {
  // A font that is not marked symbolic is marked nonsymbolic, so at least one of the two flags is
  // set.
  const uint32_t flags = font.flags & PDF::FontFlag::Symbolic ? font.flags : font.flags | PDF::FontFlag::Nonsymbolic;
  // Unlike the x-height and the other measures that have to be positive, a cap height of 0 is
  // stated. A negative, infinite or undefined one is not.
  const bool hasCapHeight = std::isfinite(font.capHeight) && font.capHeight >= 0;
  return NewObject({{"Type", PDF::MakeName("FontDescriptor")},
                    {"FontName", MakeNameOfText(name)},
                    {"FontFamily", font.family.empty() ? nullptr : MakeTextString(font.family)},
                    {"FontStretch", font.stretch.empty() ? nullptr : MakeNameOfText(font.stretch)},
                    {"FontWeight", PDF::Entry::Integer(font.weight)},
                    {"Flags", PDF::MakeInteger(flags)},
                    {"FontBBox", font.box == BSE::CRect() ? nullptr : PDF::CreateRectArray(font.box)},
                    {"ItalicAngle", PDF::MakeReal(font.italicAngle)},
                    {"Ascent", PDF::MakeReal(font.ascent)},
                    {"Descent", PDF::MakeReal(font.descent)},
                    {"Leading", MakeIfPositive(font.leading)},
                    {"CapHeight", hasCapHeight ? PDF::MakeReal(font.capHeight) : nullptr},
                    {"XHeight", MakeIfPositive(font.xHeight)},
                    {"StemV", PDF::MakeReal(font.stemV)},
                    {"StemH", MakeIfPositive(font.stemH)},
                    {"AvgWidth", MakeIfPositive(font.averageWidth)},
                    {"MaxWidth", MakeIfPositive(font.maximumWidth)}});
}

// The program goes in once for all fonts that make the same use of it: cleaned for that use, or else byte for byte, and
// in its filter if it has one that nothing is known of.
void CDocument::EmbedFontProgram(const PDF::CObjectPtr& descriptor, const std::string& filter, int kind,
                                 BSE::IStream* program, uint32_t use) {
  const FONT::CFontData data = FONT::CFontData::Read(program);
  // The key is the kind, the use and the 16 bytes of the MD5 hash of the program. The use belongs
  // to it because cleaning gives a different result for each use.
  unsigned char key[2 + 16] = {uint8_t(kind), uint8_t(use)};
  BSE::CHashMD5().Compute(data.GetData(), data.GetSize(), key + 2);
  // A reference into the map: a new key yields a null entry, and filling it below is what lets the
  // next font find the stream. The key is built from a range, as it may contain zero bytes.
  PDF::CObjectPtr& stream = m_fontPrograms[std::string(key, std::end(key))];
  if (!stream) {
    stream = NewObject();
    // A program in a filter of its own can't be parsed here, so cleaning is not tried. Otherwise a
    // failure of the cleaning leads to the same branch, which stores the bytes as they came.
    if (!filter.empty() || !EmbedCleaned(this, stream, data, use)) {
      // Bytes that are already in a filter are stored without another one, and their filter is
      // named by hand in the line below.
      stream->Encode(new BSE::CMemoryStream(data.GetData(), data.GetSize()), filter.empty() ? "FlateDecode" : nullptr,
                     nullptr);
      if (!filter.empty()) stream->AddEntry("Filter", PDF::MakeName(filter.c_str()));
      if (filter.empty() || kind != IStreamFont::TrueType)  // the length to state would be that of the decoded program
        DescribeProgram(stream, kind, {reinterpret_cast<const char*>(data.GetData()), data.GetSize()},
                        use == PDF::CFontProgram::ForCIDFont);
    }
  }
  // The key follows from the entries of the stream: Subtype stands for the compact and OpenType
  // formats, Length2 for Type 1, and neither for TrueType. This works for a stream found in the
  // map as well, since it needs no memory of how the stream was made.
  descriptor->AddEntry(stream["Subtype"] ? "FontFile3" : stream["Length2"] ? "FontFile" : "FontFile2", stream);
}

// The map has two bytes for each CID, high byte first, and the position is the CID. If the fourth
// entry is glyph 258, bytes 6 and 7 are 1 and 2. An empty list means that CIDs are glyph numbers
// already.
PDF::CObjectPtr CDocument::CreateCidToGidMap(std::span<const uint16_t> glyphs) {
  if (glyphs.empty()) return PDF::MakeName("Identity");
  std::vector<unsigned char> bytes;
  for (uint16_t glyph : glyphs) BSE::AppendNumber(bytes, glyph, 2);
  return NewStream({}, BSE::MakeObject<BSE::CBufferStream>(bytes.data(), bytes.size()));
}

BSE::CObjectPtr<DOC::IFont> CDocument::CreateSimpleFont(const std::u16string& name,
                                                        const DOC::CFontDescription& description,
                                                        DOC::ISimpleEncoding* encoding, DOC::IToUnicode* toUnicode,
                                                        int programKind, BSE::IStream* program,
                                                        const DOC::CWidthTable& widths, bool embed) {
  // Checked first, so that a refusal leaves no unused objects in the document.
  if (!AreSimpleWidths(widths)) return nullptr;
  // A description that is merely assumed is not written unless a program is embedded, which needs
  // a descriptor to hang on. EmbedFontProgram can therefore rely on having one.
  const PDF::CObjectPtr descriptor =
      embed || !description.isAssumed ? CreateFontDescriptor(name, description) : nullptr;
  // Readers differ in whether the names of an encoding or the bare codes lead to the glyphs of a symbolic font.
  uint32_t use = PDF::GetProgramUse(false, description.flags & PDF::FontFlag::Symbolic);
  // With an encoding the glyphs are also looked for by character, so the cleaned program has to
  // keep what that takes. The flag is part of the key, and fonts with and without an encoding do
  // not share a stream.
  if (encoding) use |= PDF::CFontProgram::ForUnicodeFont;
  if (embed) EmbedFontProgram(descriptor, description.programFilter, programKind, program, use);
  const PDF::CObjectPtr font =
      NewObject({{"Type", PDF::MakeName("Font")},
                 {"Encoding", GetObjectOf(encoding)},
                 {"ToUnicode", GetObjectOf(toUnicode)},
                 {"Subtype", PDF::MakeName(HasTrueTypeOutlines(programKind) ? "TrueType" : "Type1")},
                 {"BaseFont", MakeNameOfText(name)},
                 {"FontDescriptor", descriptor}});
  // The widths go in before the font object is made from the dictionary in the next line.
  WriteSimpleWidths(widths, font, descriptor);
  return new CSimpleFont(CreateFontOfKind<PDF::CSimpleFont>(this, font), encoding);
}

BSE::CObjectPtr<DOC::IFont> CDocument::CreateCidKeyedFont(
    const std::u16string& name, const DOC::CFontDescription& description, DOC::ICmapEncoding* encoding,
    DOC::IToUnicode* toUnicode, int programKind, BSE::IStream* program, const DOC::CWidthTable& widths,
    const DOC::CVerticalMetricsTable& verticalMetrics, const DOC::CCidSystemInfo& systemInfo,
    std::span<const uint16_t> cidToGlyph, bool embed) {
  // An explicit map from CIDs to glyphs is allowed for CIDFontType2 alone, so having one decides
  // the subtype even when the program is of another kind.
  const bool isTrueType = HasTrueTypeOutlines(programKind) || !cidToGlyph.empty();
  const PDF::CObjectPtr descriptor =
      embed || !description.isAssumed ? CreateFontDescriptor(name, description) : nullptr;
  if (embed)
    EmbedFontProgram(descriptor, description.programFilter, programKind, program, PDF::CFontProgram::ForCIDFont);
  // The map is written for TrueType outlines if the program is embedded or a map was given. An
  // embedded program without a map gets the name Identity; a font that is neither embedded nor
  // mapped gets no entry.
  const PDF::CObjectPtr descendant = NewObject(
      {{"Type", PDF::MakeName("Font")},
       {"Subtype", PDF::MakeName(isTrueType ? "CIDFontType2" : "CIDFontType0")},
       {"BaseFont", MakeNameOfText(name)},
       {"CIDSystemInfo", CreateCidSystemInfo(systemInfo)},
       {"FontDescriptor", descriptor},
       {"CIDToGIDMap", isTrueType && (embed || !cidToGlyph.empty()) ? CreateCidToGidMap(cidToGlyph) : nullptr}});
  // The metrics belong to the descendant, as they are listed by CID and not by character code.
  WriteCidWidths(descendant, widths, verticalMetrics);
  // The outer Type 0 font has the encoding that turns codes into CIDs and refers to the descendant
  // for the glyphs and their widths.
  const PDF::CObjectPtr font = NewObject({{"Type", PDF::MakeName("Font")},
                                          {"Encoding", GetCmapEncodingObject(encoding)},
                                          {"ToUnicode", GetObjectOf(toUnicode)},
                                          {"Subtype", PDF::MakeName("Type0")},
                                          {"BaseFont", MakeNameOfText(name)},
                                          {"DescendantFonts", PDF::MakeArray({descendant})}});
  return new CCidKeyedFont(CreateFontOfKind<PDF::CType0Font>(this, font), encoding);
}

BSE::CObjectPtr<DOC::IFont> CDocument::CreateType3Font(const std::u16string& name,
                                                       const DOC::CFontDescription& description,
                                                       DOC::ISimpleEncoding* encoding, DOC::IToUnicode* toUnicode,
                                                       const DOC::CWidthTable& widths, const BSE::CRect& box,
                                                       const BSE::CMatrix& matrix) {
  if (!AreSimpleWidths(widths)) return nullptr;
  // Written even for an assumed description, unlike in the two methods above. There is no program
  // to embed: the glyphs are content streams.
  const PDF::CObjectPtr descriptor = CreateFontDescriptor(name, description);
  // CharProcs starts empty, to be filled with glyphs later. The resources are the set that
  // CreateCharProc gives to new glyph procedures, so what a glyph adds there is found through the
  // font.
  const PDF::CObjectPtr font = NewObject({{"Type", PDF::MakeName("Font")},
                                          {"Subtype", PDF::MakeName("Type3")},
                                          {"Encoding", GetObjectOf(encoding)},
                                          {"ToUnicode", GetObjectOf(toUnicode)},
                                          {"Name", MakeNameOfText(name)},
                                          {"FontDescriptor", descriptor},
                                          {"FontBBox", PDF::CreateRectArray(box)},
                                          {"FontMatrix", PDF::CreateMatrixArray(matrix)},
                                          {"CharProcs", PDF::MakeDictionary()},
                                          {"Resources", GetGlyphResources().GetObject()}});
  WriteSimpleWidths(widths, font, descriptor);
  // The adapter starts with the default graphics state, as a new font has not been met in any
  // content whose state it could inherit.
  return new CType3Font(CreateFontOfKind<PDF::CType3Font>(this, font), this, encoding, {}, CGraphicsState(this), false);
}

}  // namespace PDFDOC
