/*
 * Answers which text a code stands for and, in reverse, which code a character has. Texts of one
 * unit live in m_characters, where values count up with the codes; the others lie in m_pool, and
 * m_texts points to them by offset. A lookup tries characters, texts, the collection and the base
 * in that order, so a code in m_characters hides a text stored for it. Later entries replace
 * earlier ones of the same kind.
 */
#include "font/cmap/to_unicode.h"

#include <string_view>

#include "bse/system/trace.h"
#include "font/cmap/cmap_encoding.h"
#include "pdf/object/object.h"

namespace PDF {

namespace {

// The one character that a text is or stands for; 0 when there is none.
BSE::WChar GetSingleCharacter(std::span<const BSE::WChar> text) {
  constexpr BSE::WChar FirstLigature = 0xFB00;
  constexpr const char* Ligatures[] = {"ff", "fi", "fl", "ffi", "ffl"};
  if (text.size() == 1) return text[0];
  for (size_t i = 0; i < std::size(Ligatures); ++i) {
    // The order of the list matters: "ffi" is entry 3 and becomes 0xFB03.
    if (std::ranges::equal(text, std::string_view(Ligatures[i]))) return FirstLigature + i;
  }
  return 0;
}

}  // namespace

std::unique_ptr<CToUnicode> CToUnicode::Create(const CObject* object, const CEncoding* encoding) {
  if (!object || !encoding) return nullptr;
  if (object->IsStream()) return Read(*object, *encoding);
  if (!object->IsName() || !std::string_view(object->GetName()).starts_with("Identity")) return nullptr;
  auto map = std::make_unique<CToUnicode>(encoding);
  // If the encoding is no CMap, this adds nothing, and lookups in the map go on to the base.
  map->AddCodesOf(*encoding);
  map->Compact();
  return map;
}

// Gives each CID its code for a character.
void CToUnicode::AddCodesOf(const CEncoding& encoding) {
  const auto* cmap = dynamic_cast<const CCMapEncoding*>(&encoding);
  if (!cmap) {
    BSE::Trace("E", "ToUnicode CMap", "Non standard Identity ToUnicode not implemented for encoding type.");
    return;
  }
  // The parent goes first, so that this CMap's own ranges replace its entries where both claim a
  // CID.
  if (cmap->GetParent()) AddCodesOf(*cmap->GetParent());
  for (auto length : {CCMapEncoding::OneByte, CCMapEncoding::TwoBytes}) {
    for (const SCodeRange& range : cmap->GetCIDRanges(length)) {
      const BSE::WChar first = range.first;
      // Turns the range round: codes 0x41 to 0x43 with CIDs from 34 become keys 34 to 36 with
      // characters from 0x41.
      AddRange(range.value, range.GetValue(range.last), {&first, 1});
    }
  }
}

bool CToUnicode::HasUnicode() const {
  if (!m_characters.IsEmpty() || !m_texts.empty()) return true;
  return (m_collection && m_collection->unicodes.count > 1) || (m_base && m_base->HasUnicode());
}

int CToUnicode::GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const {
  if (const SCodeRange* range = m_characters.Find(code)) {
    if (capacity > 0) *units = range->GetValue(code);
    return 1;
  }
  int count = 0;
  if (const STextRange* range = FindRange(m_texts, code))
    count = GetTextInRange(&m_pool[range->offset], code, code - range->origin, units, capacity);
  if (count == 0 && m_collection) count = m_collection->GetUnicode(code, units, capacity);
  return count == 0 && m_base ? m_base->GetUnicode(code, units, capacity) : count;
}

bool CToUnicode::GetUnicodeTable(uint32_t* values, int count) const {
  const std::span table(values, std::max(count, 0));
  std::ranges::fill(table, 0);
  const bool baseHasAny = m_base && m_base->GetUnicodeTable(values, static_cast<int>(table.size()));
  for (const SCodeRange& range : m_characters) FillUnicodeTable(table, range.first, range.last, range.value);
  for (const STextRange& range : m_texts) {
    // A range that was cut may begin after the code its text belongs to: with origin 10 and first
    // 13, the value is 3 higher.
    const uint32_t value = GetFirstCodePoint(&m_pool[range.offset]) + (range.first - range.origin);
    FillUnicodeTable(table, range.first, range.last, value);
  }
  return baseHasAny || !m_characters.IsEmpty() || !m_texts.empty();
}

void CToUnicode::GetUnicodeRanges(CUnicodeRangeBits& bits) const {
  std::ranges::fill(bits, 0);
  // A base of this class clears the bits itself, so it must run before anything is added.
  if (m_base) m_base->GetUnicodeRanges(bits);
  AddUnicodeRangeBits({m_characters.begin(), m_characters.end()}, bits);
}

uint32_t CToUnicode::GetCode(BSE::WChar unicode) const {
  // If there are such codes, they decide alone: neither m_characters nor the base is asked for a
  // character they lack.
  if (!m_codes.IsEmpty()) {
    const SCodeRange* range = m_codes.Find(unicode);
    return range ? range->GetValue(unicode) : NoCode;
  }
  const uint32_t code = FindCodeOfValue({m_characters.begin(), m_characters.end()}, unicode);
  return code == NoCode && m_base ? m_base->GetCode(unicode) : code;
}

bool CToUnicode::AddRange(uint16_t first, uint16_t last, std::span<const BSE::WChar> text) {
  if (first > last) return false;
  const BSE::WChar character = GetSingleCharacter(text);
  // A lone 0 for a single code is accepted without being stored. Over several codes it is stored,
  // since the values after the first are not 0.
  if (character || text.size() == 1)
    return (character == 0 && first == last) || m_characters.AddRange(first, last, character, true);
  // The offset is the size of the pool before the text is appended, so this comes first. Cut
  // ranges keep their offsets, so the pool only grows.
  OverlayRange(m_texts, {first, last, first, static_cast<uint32_t>(m_pool.size())});
  m_pool.insert(m_pool.end(), text.begin(), text.end());
  m_pool.push_back(0);
  return true;
}

void CToUnicode::Replace(uint16_t code, std::span<const BSE::WChar> text) {
  const SCodeRange gap = {code, code, 0};
  // Puts a marker over the code and then erases it: 10-20 without 15 becomes 10-14 and 16-20. If
  // the old character stayed, it would hide a longer text.
  OverlayRange(m_characters.Edit(), gap);
  std::erase(m_characters.Edit(), gap);
  Compact();
  AddRange(code, code, text);
}

void CToUnicode::SetFromTable(std::span<const BSE::WChar> unicodes, CRangeArray codes) {
  Clear();
  // Follows Clear, which empties m_codes as well.
  m_codes = std::move(codes);
  for (size_t code = 0; code < unicodes.size() && code <= 0xFFFF; ++code) {
    // Codes ascend here, so plain adding keeps the order, and 0x41 and 0x42 at codes 1 and 2
    // become one range.
    if (unicodes[code]) m_characters.AddRange(code, code, unicodes[code]);
  }
}

}  // namespace PDF
