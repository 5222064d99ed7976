// Writing of Type 1 font programs.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <string>

#include "bse/stream/memory_stream.h"
#include "font/base/text_bytes.h"
#include "font/type1/char_string_copier.h"
#include "font/type1/cipher_filters.h"
#include "font/type1/pfb.h"

namespace PFB {

namespace {

using COutput = BSE::CBufferedOutputStream;

// Glyph programs call hint replacement as number 3, so the three empty procedures must stay in
// front of it. PutPrivate writes this only when asked to, which Write does for a file without
// segments.
constexpr char OtherSubrs[] = R"(% Copyright (c) 1987 Adobe Systems Incorporated.
% All rights reserved.
% This code to be used for hint replacement only
/OtherSubrs [ {} {} {}
{
systemdict /internaldict known not
{pop 3}
{1183615869 systemdict /internaldict get exec
dup /startlock known
{/startlock get exec}
{dup /strtlck known
{/strtlck get exec}
{pop 3}
ifelse}
ifelse}
ifelse
} executeonly
] noaccess def
)";

// Some interpreters keep only so many codes for a glyph.
constexpr int MaxCodesOfGlyph = 5;

// With 12 codes the glyph A keeps the first five, A_1 gets the next five and A_2 the last two.
// Each copy first takes all the codes that are left, and the next one takes its share from it.
void CopyGlyphsWithManyCodes(CPFB& font) {
  std::map<std::string_view, std::vector<int>> codes;
  for (size_t code = 0; code < std::size(font.Encoding); ++code)
    if (NamesGlyph(font.Encoding[code])) codes[font.Encoding[code]].push_back(int(code));
  // The count is taken before copies are added, so that they are not looked at themselves.
  for (size_t glyph = 0, count = font.glyphs.size(); glyph < count; ++glyph) {
    // A copy and no reference, since push_back below may move the glyphs.
    const CPFB::SGlyph original = font.glyphs[glyph];
    // Taking the entry out leaves in the map only names without a glyph, whose codes become
    // .notdef at the end.
    const auto own = codes.extract(FONT::ToText(original.name));
    if (!own || own.mapped().size() <= MaxCodesOfGlyph) continue;
    for (size_t i = MaxCodesOfGlyph, number = 0; i <= own.mapped().size(); i += MaxCodesOfGlyph) {
      std::string name;
      // The number goes on until the name is free: where A_1 is already a glyph, the copy becomes
      // A_2.
      do name = original.name + ('_' + std::to_string(++number));
      while (font.FindGlyph(name) >= 0);
      font.glyphs.push_back({font.InternString(name), original.program});
      for (size_t use = i; use < own.mapped().size(); ++use) font.Encoding[own.mapped()[use]] = font.glyphs.back().name;
    }
  }
  for (const auto& [name, withoutGlyph] : codes)
    for (int code : withoutGlyph) font.Encoding[code] = NotDefName;
}

// Nothing is written about masters, so the glyphs must not ask for their weights.
void ResolveBlending(CPFB& font) {
  if (font.WeightVector.empty()) return;
  CType1CharStringCopier copier(&font);
  CFF::CData program;
  for (CPFB::SGlyph& glyph : font.glyphs) {
    copier.Copy(glyph.program, program);
    // The buffer is used again for the next glyph, so each result is handed to the font.
    glyph.program = font.InternProgram(program.GetBytes());
  }
  // Dropped only after the last glyph, as the copier works on this font. From here on the glyphs
  // must do without subroutines.
  font.WeightVector.clear();
  font.masters.clear();
  font.Subrs.clear();
}

// Gives a name that PostScript reads as one token: "A b" becomes "A_b", and null or empty text
// "Unknown". The encoding and the glyphs must both go through here, or a changed name would no
// longer match.
std::string ToName(const char* text) {
  std::string name = text && *text ? text : "Unknown";
  std::ranges::replace_if(
      name, [](unsigned char c) { return c <= ' ' || strchr("()<>[]{}/%", c); }, '_');
  return name;
}

void PutText(COutput& out, const char* key, const char* text) {
  if (!text) return;
  out.Printf("/%s (", key);
  for (; *text; ++text) {
    if (strchr("()\\", *text)) out.PutByte('\\');
    // Compared without a sign, so that bytes from 128 up are kept and only control characters,
    // such as a line end, become spaces.
    out.PutByte(uint8_t(*text) < ' ' ? ' ' : *text);
  }
  out.WriteLine(") readonly def");
}

const char* ToWord(bool value) { return value ? "true" : "false"; }

void PutEncoding(COutput& out, const CPFB& font) {
  out.WriteLine("/Encoding 256 array\n0 1 255 {1 index exch /.notdef put} for");
  for (int code = 0; code < int(std::size(font.Encoding)); ++code)
    if (NamesGlyph(font.Encoding[code])) out.Printf("dup %d /%s put\n", code, ToName(font.Encoding[code]).c_str());
  // Leaves at least one "dup" line in the array, even for a font where no code names a glyph.
  if (std::ranges::none_of(font.Encoding, NamesGlyph)) out.WriteLine("dup 0 /.notdef put");
  out.WriteLine("readonly def");
}

void PutClearText(COutput& out, const CPFB& font) {
  const std::string name = ToName(font.FontName);
  out.Printf("%%!FontType1-1.0: %s %s\n", name.c_str(), ToName(font.version ? font.version : "001.000").c_str());
  // Room for the nine entries that can be written here and for Private and CharStrings, which
  // PutPrivate adds: 11.
  out.WriteLine("11 dict begin\n/FontInfo 16 dict dup begin");
  PutText(out, "FullName", font.FullName);
  PutText(out, "FamilyName", font.FamilyName);
  PutText(out, "Weight", font.Weight);
  out.Printf("/ItalicAngle %f def\n/isFixedPitch %s def\n", font.ItalicAngle, ToWord(font.isFixedPitch));
  out.Printf("/UnderlinePosition %f def\n/UnderlineThickness %f def\n", font.UnderlinePosition,
             font.UnderlineThickness);
  out.Printf("end readonly def\n/FontName /%s def\n", name.c_str());
  PutEncoding(out, font);
  out.Printf("/PaintType %d def\n/FontType %d def\n", font.PaintType, font.FontType);
  const double *m = font.FontMatrix, *box = font.FontBBox;
  out.Printf("/FontMatrix [%f %f %f %f %f %f] readonly def\n", m[0], m[1], m[2], m[3], m[4], m[5]);
  out.Printf("/FontBBox {%f %f %f %f} readonly def\n", box[0], box[1], box[2], box[3]);
  if (font.UniqueID) out.Printf("/UniqueID %d def\n", font.UniqueID);
  if (font.StrokeWidth != 0) out.Printf("/StrokeWidth %f def\n", font.StrokeWidth);
  // The font dictionary stays on the stack, and the private part begins with a "dup" of it.
  // SplitText looks for these last two words when it reads the file again.
  out.WriteLine("currentdict end\ncurrentfile eexec");
}

void PutZones(COutput& out, const char* key, std::span<const double> values) {
  out.Printf("/%s [", key);
  // Rounds to whole numbers with halves going up: 14.5 becomes 15 and -14.5 becomes -14.
  for (double value : values) out.Printf("%d ", CFF::ToInt(std::floor(value + 0.5)));
  out.WriteLine("] def");
}

void PutStems(COutput& out, const char* key, std::span<const double> values) {
  if (values.empty()) return;
  out.Printf("/%s [", key);
  for (double value : values) out.Printf("%f ", value);
  out.WriteLine("] def");
}

void PutHints(COutput& out, const FONT::SDictionaryValues& font) {
  const FONT::SDictionaryValues defaults;
  // Written even when empty, as the format requires this entry; the other zones are optional.
  PutZones(out, "BlueValues", font.BlueValues);
  if (font.OtherBlues.count) PutZones(out, "OtherBlues", font.OtherBlues);
  if (font.FamilyBlues.count) PutZones(out, "FamilyBlues", font.FamilyBlues);
  if (font.FamilyOtherBlues.count) PutZones(out, "FamilyOtherBlues", font.FamilyOtherBlues);
  // Values equal to the defaults are left out, as a reader assumes them by itself.
  if (font.BlueScale != defaults.BlueScale) out.Printf("/BlueScale %f def\n", font.BlueScale);
  if (font.BlueShift != defaults.BlueShift) out.Printf("/BlueShift %d def\n", font.BlueShift);
  if (font.BlueFuzz != defaults.BlueFuzz) out.Printf("/BlueFuzz %d def\n", font.BlueFuzz);
  if (font.StdHW != 0) out.Printf("/StdHW [%f] def\n", font.StdHW);
  if (font.StdVW != 0) out.Printf("/StdVW [%f] def\n", font.StdVW);
  PutStems(out, "StemSnapH", font.StemSnapH);
  PutStems(out, "StemSnapV", font.StemSnapV);
  out.Printf("/ForceBold %s def\n", ToWord(font.ForceBold));
  if (font.LanguageGroup) out.Printf("/LanguageGroup %d def\n/RndStemUp false def\n", font.LanguageGroup);
  // Must agree with the lead that PutPrograms uses, because readers skip as many bytes at the
  // start of each program.
  if (font.lenIV != defaults.lenIV) out.Printf("/lenIV %d def\n", font.lenIV);
}

// Its length, the operator that reads it, and its bytes.
void PutProgram(COutput& out, FONT::CBytes program, int lead) {
  // The lead counts as part of the length: 20 bytes with a lead of 4 give "24 RD ". A negative
  // lead means no encryption, and the same bytes give "20 RD ".
  out.Printf("%d RD ", int(program.size()) + std::max(lead, 0));
  CCipher cipher(CCipher::ProgramKey);
  // The lead goes through the same cipher and before the program, since every byte changes the key
  // for the next. Each program starts with a fresh key.
  for (int i = 0; i < lead; ++i) out.PutByte(cipher.Encrypt(CCipher::LeadByte));
  for (unsigned char byte : program) out.PutByte(lead < 0 ? byte : cipher.Encrypt(byte));
}

void PutPrograms(COutput& out, const CPFB& font) {
  // Strict readers want every glyph to begin with its width: "0 0 hsbw endchar".
  constexpr unsigned char Blank[] = {CFF::ZeroByte, CFF::ZeroByte, CFF::Op::HSbw, CFF::Op::EndChar};
  out.Printf("/Subrs %d array\n", int(font.Subrs.size()));  // even an empty one, which some readers insist on
  for (size_t i = 0; i < font.Subrs.size(); ++i) {
    // The gap keeps its number, because the array was declared with the full size and later
    // entries name their own index.
    if (font.Subrs[i].empty()) continue;
    out.Printf("dup %d ", int(i));
    PutProgram(out, font.Subrs[i], font.lenIV);
    out.WriteLine(" NP");
  }
  out.WriteLine("ND");
  // On the stack lie the font, the font again, /Private and its dictionary; index 2 counts from
  // the top and so reaches the font, which is to hold the glyphs.
  out.Printf("2 index /CharStrings %d dict dup begin\n", int(font.glyphs.size()));
  for (const CPFB::SGlyph& glyph : font.glyphs) {
    out.Printf("/%s ", ToName(glyph.name).c_str());
    // One byte can't hold both a width and an end, so such programs are replaced like the empty
    // ones, among them those that EmptyDamagedGlyphs cleared.
    PutProgram(out, glyph.program.size() > 1 ? glyph.program : FONT::CBytes(Blank), font.lenIV);
    out.WriteLine(" ND");
  }
}

void PutPrivate(COutput& out, const CPFB& font, bool withOtherSubrs) {
  out.WriteLine("dup /Private 18 dict dup begin\n/RD {string currentfile exch readstring pop} executeonly def");
  out.WriteLine("/ND {noaccess def} executeonly def\n/NP {noaccess put} executeonly def");
  if (font.UniqueID) out.Printf("/UniqueID %d def\n", font.UniqueID);
  if (withOtherSubrs) out.WriteString(OtherSubrs);
  PutHints(out, font);
  out.WriteLine("/MinFeature {16 16} def\n/password 5839 def");
  PutPrograms(out, font);
  // The two "end" close the glyphs and the private dictionary. The first "put" stores CharStrings
  // in the font, the second Private, and the font that remains goes to definefont. The mark is for
  // the "cleartomark" of the trailer.
  out.WriteLine(
      "end\nend\nreadonly put\nnoaccess put\ndup /FontName get exch definefont pop\nmark currentfile closefile");
}

void PutTrailer(COutput& out) {
  // Each line is long enough for CutTrailer to find the end of the private part by it.
  for (int line = 0; line < 8; ++line) out.WriteLine(std::string(64, '0').c_str());
  out.WriteLine("cleartomark");
}

// Appends what `put` writes as one part of the file. Answers its length, or -1.
template <class Output>
int64_t PutPart(COutput& file, ESegment kind, auto put, auto... arguments) {
  // The part is collected in memory, because the header of a segment states the length before the
  // bytes.
  const auto part = BSE::MakeObject<BSE::CBufferStream>();
  const auto out = BSE::MakeObject<Output>(part.Get(), arguments...);
  put(*out);
  // Must come before the bytes are counted, as the output is buffered and may still hold some.
  if (!out->Finish()) return -1;
  const BSE::CByteArray& bytes = part->GetArray();
  if (kind != NoSegment &&
      !(file.PutByte(SegmentMarker) && file.PutByte(kind) && file.WriteUInt32(uint32_t(bytes.GetSize()))))
    return -1;
  return file.WriteAll(bytes.GetData(), bytes.GetSize()) ? int64_t(bytes.GetSize()) : -1;
}

}  // namespace

bool CPFB::Write(BSE::IStream* stream, bool asPFB) {
  constexpr int MaxLead = 64;  // it is written before every glyph
  if (!BSE::IsValidStream(stream) || IsCIDKeyed()) return false;
  // The changes are made to a copy, which replaces this font only when everything is written. A
  // failed write leaves the font as it was; a successful one leaves it with the copied glyphs and
  // without masters.
  CPFB font = *this;
  CopyGlyphsWithManyCodes(font);
  ResolveBlending(font);
  // The lead can be changed freely, since PutProgram adds and encrypts it only while writing.
  if (font.lenIV > MaxLead) font.lenIV = SDictionaryValues().lenIV;

  const auto file = BSE::MakeObject<COutput>(stream);
  const ESegment text = asPFB ? TextSegment : NoSegment, binary = asPFB ? BinarySegment : NoSegment;
  // The parts go straight into the file one after another, so these calls must keep their order. A
  // failure shows as -1 and is looked at once for all three.
  font.clearTextLength = PutPart<COutput>(*file, text, [&](COutput& out) { PutClearText(out, font); });
  font.encryptedLength = PutPart<CPFBEncryptFilter>(
      *file, binary, [&](COutput& out) { PutPrivate(out, font, !asPFB); }, CCipher::EexecKey, CCipher::EexecLead);
  font.trailerLength = PutPart<COutput>(*file, text, PutTrailer);
  // The end segment is only a marker and its kind, without a length.
  if (asPFB && !(file->PutByte(SegmentMarker) && file->PutByte(EndSegment))) return false;
  if (!file->Finish() || std::min({font.clearTextLength, font.encryptedLength, font.trailerLength}) < 0) return false;
  *this = std::move(font);
  return true;
}

}  // namespace PFB
