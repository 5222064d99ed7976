/*
 * Gathers the text for the codes of one font and turns its strings into UTF-16. Build takes the
 * Unicode map if the font has one, else the encoding of a simple font or the CIDs of a composite
 * one. Codes with text go to the primary map, as a character or as a reference into the list of
 * strings; the fallback map holds just the lengths of codes. Later additions overwrite earlier
 * ones, so general tables have to be added before the special ones. Decode asks the fallback only
 * where the primary map knows nothing, to learn how many bytes to skip.
 */
#include "font/edit/unicode_decoder.h"

#include "bse/text/surrogates.h"
#include "doc/font.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"
#include "font/program/font_program.h"

namespace DOC {

namespace {

using PDF::EEncodingTable;

constexpr char16_t Replacement = 0xFFFD;

// Counting up a run can lead past the last character, and that gives U+FFFD too. U+1D800 is
// appended as D836 DC00.
void AppendCharacter(std::u16string& text, uint32_t character) {
  if (character < BSE::FirstPairedCharacter)
    text += char16_t(character);
  else if (character <= BSE::LastCharacter)
    text.append({BSE::GetHighSurrogate(character), BSE::GetLowSurrogate(character)});
  else
    text += Replacement;
}

const uint16_t* GetTable(const IPredefinedSimpleEncoding& encoding) {
  using enum IPredefinedSimpleEncoding::EKind;
  const int kind = encoding.GetKind();
  return PDF::GetEncodingTable(kind == MacRoman    ? EEncodingTable::MacRoman
                               : kind == MacExpert ? EEncodingTable::MacExpert
                                                   : EEncodingTable::WinAnsi);
}

// How many CIDs from this one on lie before the next range.
uint32_t GetGap(PDF::CCodeRanges ranges, uint32_t cid) {
  // The ranges must be sorted, and the CID must lie in none of them. Behind the last range the gap
  // reaches to MaxCID.
  const auto next =
      std::ranges::upper_bound(ranges, cid, {}, [](const PDF::SCodeRange& r) { return uint32_t(r.first); });
  return (next == ranges.end() ? PDF::MaxCID + 1 : next->first) - cid;
}

}  // namespace

void CUnicodeDecoder::Decode(std::u16string& text, CCodeBytes& bytes) const {
  if (bytes.empty()) return;
  SText value;
  int length = m_primary.Lookup(bytes, value);
  if (length <= 0) {
    // The fallback gives a length only; its value is not used. An incomplete code is not looked up
    // again.
    if (length == m_primary.Unknown) length = m_fallback.Lookup(bytes, value);
    text += Replacement;
  } else if (!value.string) {
    // The map has already added the distance from the first code of the run.
    AppendCharacter(text, value.number);
  } else if (const std::u16string& string = m_strings[value.string - 1]; !string.empty()) {
    text += string;
    text.back() += value.number;
  }
  // An incomplete code takes all the bytes that are left, an unknown one takes a single byte. At
  // least one byte goes each time, which is what ends the loop in DecodeAll.
  bytes = bytes.subspan(length == m_primary.Incomplete ? bytes.size() : std::max(length, 1));
}

void CUnicodeDecoder::DecodeAll(std::u16string& text, CCodeBytes bytes) const {
  while (!bytes.empty()) Decode(text, bytes);
}

// A single unit or a surrogate pair is stored as a number, so that a run can count across the
// borders of surrogates. Any other text, an empty one included, goes to the list once for the
// whole run. Its place is stored plus one, because 0 marks a single character.
void CUnicodeDecoder::AddUnicode(const SCodeRun& codes, std::u16string_view text) {
  SText value = {0, text.empty() ? 0u : text[0]};
  if (text.size() == 2 && BSE::IsHighSurrogate(text[0]) && BSE::IsLowSurrogate(text[1])) {
    value.number = BSE::JoinSurrogates(text[0], text[1]);
  } else if (text.size() != 1) {
    m_strings.emplace_back(text);
    value = {uint32_t(m_strings.size()), 0};
  }
  m_primary.Insert(codes, true, value, true);
}

void CUnicodeDecoder::Build(const IFont& font, BSE::IErrorContext* context) {
  // With a Unicode map the encoding is not consulted, not even for codes that the map leaves out.
  if (const auto map = font.GetToUnicode())
    ForEachEntry(*map, context,
                 [this](const CCmapEntry& entry, const SCodeRun& codes) { AddToUnicodeEntry(entry, codes); });
  else if (const auto* simple = dynamic_cast<const ISimpleFont*>(&font))
    AddEncoding(*simple);
  else if (const auto* composite = dynamic_cast<const ICidKeyedFont*>(&font))
    AddCids(*composite, context);
}

void CUnicodeDecoder::AddToUnicodeEntry(const CCmapEntry& entry, const SCodeRun& codes) {
  // These give a code its length but no text. Without them a code of two bytes that has no text
  // would be skipped byte by byte and give more than one U+FFFD.
  if (entry.kind == CCmapEntry::CodeSpace || entry.kind == CCmapEntry::NotdefRange) return AddFallback(codes);
  std::u16string text;
  if (entry.kind == CCmapEntry::CidRange) {
    BSE::Trace("E", "CMap Parser", "CID char is not valid in ToUnicode CMap");
    // The CID itself is taken as a UTF-16 unit.
    text = char16_t(entry.cid);
  }
  // An odd byte at the end is dropped, so a destination of one byte gives an empty text.
  for (size_t i = 0; i + 1 < entry.destination.size(); i += 2) text += BSE::GetUInt16(&entry.destination[i]);
  AddUnicode(codes, text);
}

void CUnicodeDecoder::AddCharacter(uint32_t code, char16_t character) {
  // No character means that the code keeps what an earlier table gave it.
  if (character) AddUnicode({code, code, 1}, {&character, 1});
}

void CUnicodeDecoder::AddTable(const uint16_t* glyphs) {
  for (uint32_t code = 0; code < IDifferenceEncoding::CodeCount; ++code)
    AddCharacter(code, PDF::GetGlyphListUnicode(glyphs[code]));
}

void CUnicodeDecoder::AddGlyphNames(const char* const* names) {
  for (uint32_t code = 0; names && code < IDifferenceEncoding::CodeCount; ++code)
    AddCharacter(code, PDF::GetGlyphNameUnicode(names[code]));
}

void CUnicodeDecoder::AddEncoding(const ISimpleFont& font) {
  const auto encoding = font.GetEncoding();
  const auto* differences = dynamic_cast<const IDifferenceEncoding*>(encoding.Get());
  const auto base = differences ? differences->GetBaseEncoding() : nullptr;
  // The predefined encoding is either the base of the differences or the encoding itself. When
  // there is neither, the font's own encoding takes its place.
  if (const auto* predefined =
          differences ? base.Get() : dynamic_cast<const IPredefinedSimpleEncoding*>(encoding.Get()))
    AddTable(GetTable(*predefined));
  else
    AddOwnEncoding(font);
  // The differences come last, since they have to overwrite the base.
  if (!differences) return;
  const char* names[IDifferenceEncoding::CodeCount] = {};
  differences->GetDifferences(names);
  AddGlyphNames(names);
}

void CUnicodeDecoder::AddOwnEncoding(const ISimpleFont& font) {
  const auto* withProgram = dynamic_cast<const IStreamFont*>(&font);
  const bool isEmbedded = withProgram && withProgram->HasFontFile();
  // The standard encoding is laid down first, and the glyph names of an embedded program then
  // replace what they cover. A symbolic font without a program gets a table only under one of the
  // two names below.
  if (isEmbedded || !font.IsSymbolic()) AddTable(PDF::GetEncodingTable(EEncodingTable::Standard));
  if (isEmbedded) {
    if (const auto program = PDF::CFontProgram::Create(withProgram->GetFontFile().Get(), nullptr, true))
      AddGlyphNames(program->GetEncoding());
  } else if (withProgram && font.IsSymbolic()) {
    std::u16string name;
    font.GetName(name);
    if (name == u"Symbol") AddTable(PDF::GetEncodingTable(EEncodingTable::Symbol));
    if (name == u"ZapfDingbats") AddTable(PDF::GetEncodingTable(EEncodingTable::ZapfDingbats));
  }
}

void CUnicodeDecoder::AddCids(const ICidKeyedFont& font, BSE::IErrorContext* context) {
  const auto encoding = font.GetEncoding();
  if (!encoding) return;
  CCidSystemInfo system;
  font.GetCidSystemInfo(system);
  const PDF::SCharacterCollection* collection = GetCmapCollection(*encoding, system, context);
  ForEachEntry(*encoding, context, [&](const CCmapEntry& entry, const SCodeRun& codes) {
    // Without a collection a CID says nothing about text. The codes then keep their lengths, and
    // each gives one U+FFFD.
    if (entry.kind == CCmapEntry::CidRange && collection)
      AddCidRange(*collection, codes, entry.cid);
    else if (entry.kind == CCmapEntry::CidRange || entry.kind == CCmapEntry::NotdefRange)
      AddFallback(codes);
    else if (entry.kind != CCmapEntry::CodeSpace)
      TraceInvalidEntry(entry);
  });
}

// Cuts the run where the ranges of the collection begin and end, so that each piece has one kind
// of text or none. `left` keeps the remaining length, because the high code is overwritten for
// each piece.
void CUnicodeDecoder::AddCidRange(const PDF::SCharacterCollection& collection, SCodeRun codes, uint32_t cid) {
  const PDF::CCodeRanges characters = collection.unicodes.GetRanges(), strings = collection.strings.GetRanges();
  for (uint32_t left = codes.high - codes.low + 1, count; left; left -= count, cid += count, codes.low += count) {
    const PDF::SCodeRange* range = PDF::FindRange(characters, cid);
    if (!range) range = PDF::FindRange(strings, cid);
    // With 256 codes left, CID 5 and a range that ends at 14, the piece has 10 codes and the next
    // one starts at CID 15. Without a range the piece ends where the nearer of the two lists goes
    // on.
    count = std::min(left, range ? range->last - cid + 1 : std::min(GetGap(characters, cid), GetGap(strings, cid)));
    codes.high = codes.low + count - 1;
    BSE::WChar units[16];
    // Only the first CID of the piece is asked; AddUnicode counts up for the others.
    if (const int length = range ? collection.GetUnicode(cid, units, std::size(units)) : 0) {
      AddUnicode(codes, std::u16string(units, units + length));
    } else {
      // A CMap that this one builds on may have given these codes a text. It has to go, as the
      // fallback is asked only about codes that the primary map does not know.
      m_primary.Remove(codes);
      AddFallback(codes);
    }
  }
}

}  // namespace DOC
