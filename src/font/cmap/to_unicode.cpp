#include "font/cmap/to_unicode.h"

#include <string_view>

#include "bse/trace.h"
#include "font/cmap/cmap_encoding.h"
#include "font/program/font_program.h"
#include "pdf/object/object.h"

namespace PDF {

namespace {

// The one character that a text is or stands for; 0 when there is none.
BSE::WChar GetSingleCharacter(std::span<const BSE::WChar> text) {
  constexpr BSE::WChar FirstLigature = 0xFB00;
  constexpr const char* Ligatures[] = {"ff", "fi", "fl", "ffi", "ffl"};
  if (text.size() == 1) return text[0];
  for (size_t i = 0; i < std::size(Ligatures); ++i) {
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
  if (cmap->GetParent()) AddCodesOf(*cmap->GetParent());
  for (auto length : {CCMapEncoding::OneByte, CCMapEncoding::TwoBytes}) {
    for (const CCodeRange& range : cmap->GetCIDRanges(length))
      AddRange(range.value, range.GetValue(range.last), {&range.first, 1});
  }
}

bool CToUnicode::HasUnicode() const {
  if (!m_Characters.IsEmpty() || !m_Texts.empty()) return true;
  return (m_pCollection && m_pCollection->unicodes.count > 1) || (m_pBase && m_pBase->HasUnicode());
}

int CToUnicode::GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const {
  if (const CCodeRange* range = m_Characters.Find(code)) {
    if (capacity > 0) *units = range->GetValue(code);
    return 1;
  }
  int count = 0;
  if (const STextRange* range = FindRange(m_Texts, code))
    count = GetTextInRange(&m_Pool[range->offset], code, code - range->origin, units, capacity);
  if (count == 0 && m_pCollection) count = m_pCollection->GetUnicode(code, units, capacity);
  return count == 0 && m_pBase ? m_pBase->GetUnicode(code, units, capacity) : count;
}

bool CToUnicode::GetUnicodeTable(uint32_t* values, int count) const {
  const std::span table(values, std::max(count, 0));
  std::ranges::fill(table, 0);
  const bool baseHasAny = m_pBase && m_pBase->GetUnicodeTable(values, static_cast<int>(table.size()));
  for (const CCodeRange& range : m_Characters) FillUnicodeTable(table, range.first, range.last, range.value);
  for (const STextRange& range : m_Texts) {
    const uint32_t value = GetFirstCodePoint(&m_Pool[range.offset]) + (range.first - range.origin);
    FillUnicodeTable(table, range.first, range.last, value);
  }
  return baseHasAny || !m_Characters.IsEmpty() || !m_Texts.empty();
}

void CToUnicode::GetUnicodeRanges(CUnicodeRangeBits& bits) const {
  std::ranges::fill(bits, 0);
  if (m_pBase) m_pBase->GetUnicodeRanges(bits);
  AddUnicodeRangeBits({m_Characters.begin(), m_Characters.end()}, bits);
}

uint32_t CToUnicode::GetCode(BSE::WChar unicode) const {
  if (!m_Codes.IsEmpty()) {
    const CCodeRange* range = m_Codes.Find(unicode);
    return range ? range->GetValue(unicode) : NoCode;
  }
  const uint32_t code = FindCodeOfValue({m_Characters.begin(), m_Characters.end()}, unicode);
  return code == NoCode && m_pBase ? m_pBase->GetCode(unicode) : code;
}

bool CToUnicode::AddRange(uint16_t first, uint16_t last, std::span<const BSE::WChar> text) {
  if (first > last) return false;
  const BSE::WChar character = GetSingleCharacter(text);
  if (character || text.size() == 1)
    return (character == 0 && first == last) || m_Characters.AddRange(first, last, character, true);
  OverlayRange(m_Texts, {first, last, first, static_cast<uint32_t>(m_Pool.size())});
  m_Pool.insert(m_Pool.end(), text.begin(), text.end());
  m_Pool.push_back(0);
  return true;
}

void CToUnicode::Replace(uint16_t code, std::span<const BSE::WChar> text) {
  const CCodeRange gap = {code, code, 0};
  OverlayRange(m_Characters.Edit(), gap);
  std::erase(m_Characters.Edit(), gap);
  Compact();
  AddRange(code, code, text);
}

void CToUnicode::SetFromTable(std::span<const BSE::WChar> unicodes) {
  Clear();
  for (size_t code = 0; code < unicodes.size() && code <= 0xFFFF; ++code) {
    if (unicodes[code]) m_Characters.AddRange(code, code, unicodes[code]);
  }
}

void CToUnicode::SetFromFontProgram(CFontProgram& program) {
  Clear();
  program.GetUnicodeRanges(m_Codes, m_Characters);
  m_Codes.Normalize();
  Compact();
}

}  // namespace PDF
