#include "linearizer/pages/stored_fonts.h"

#include <algorithm>

#include "linearizer/core/text_forms.h"
#include "linearizer/pages/token_writer.h"

namespace {

constexpr int PDCodeCount = 256;

int64_t GetCodeEntry(const PDValue& font, std::string_view key) {
  return std::clamp<int64_t>(font[key].GetInteger(), INT32_MIN, INT32_MAX);
}

int64_t GetCodeSpan(const PDValue& font) { return GetCodeEntry(font, "/LastChar") - GetCodeEntry(font, "/FirstChar"); }

// Widths that are given by reference are left alone.
void ForEachStoredWidth(const PDValue& font, const std::function<void(int64_t code, PDValue& width)>& visit) {
  int64_t code = GetCodeEntry(font, "/FirstChar");
  const int64_t last = std::min<int64_t>(GetCodeEntry(font, "/LastChar"), PDCodeCount - 1);
  for (PDValue& width : font["/Widths"]) {
    if (code >= 0 && code <= last && !width.IsReference()) visit(code, width);
    ++code;
  }
}

void RenameStoredFont(PDValue& font, int64_t number) {
  constexpr int LongestName = 99;
  char digits[5];
  const PDString& old = font["/BaseFont"].GetText();
  const PDString tag("/A", PDHexText(number % PDOutputBase, digits, sizeof digits));
  const PDString name = old.starts_with('/') ? old.Mid(1, LongestName) : PDString();
  font.GetDict()->Set("/BaseFont", PDValue::NewText(tag + "+" + name));
}

}  // namespace

void PDStoredFonts::Store(PDValuePtr font, int64_t number) {
  constexpr size_t TagEnd = 7;  // as in "/ABCDEF+"
  if (!font || !font->Lookup("/BaseFont")) return PDTrace::Printf("StoreFont - error 1\n");
  PDString name = (*font)["/BaseFont"].GetText();
  if (name.size() > TagEnd && name[TagEnd] == '+') name.erase(1, TagEnd);
  const auto [index, isNew] = m_indexes.emplace(name, m_families.size());
  std::vector<Font>& family = isNew ? m_families.emplace_back() : m_families[index->second];
  if (std::ranges::count(family, number, &Font::number)) return PDTrace::Printf("StoreFont\n");
  family.push_back({number, std::move(font)});
}

void PDStoredFonts::ShareWidths(std::vector<Font>& family) {
  const PDValue* known[PDCodeCount] = {};
  for (const Font& font : family)
    ForEachStoredWidth(*font.value, [&](int64_t code, PDValue& width) {
      if (width.GetReal() != 0) known[code] = &width;
    });
  for (const Font& font : family)
    ForEachStoredWidth(*font.value, [&](int64_t code, PDValue& width) {
      if (width.GetReal() == 0 && known[code]) width = std::move(*known[code]->Copy());
    });
}

void PDStoredFonts::Write(PDFile& output, bool renames) {
  for (std::vector<Font>& family : m_families) {
    ShareWidths(family);
    int64_t widestSpan = 0;
    for (const Font& font : family) widestSpan = std::max(widestSpan, GetCodeSpan(*font.value));
    for (const Font& font : family) {
      if (renames && GetCodeSpan(*font.value) != widestSpan)
        RenameStoredFont(*font.value, output.MapObjectNumber(font.number));
      if (!PDWriteObject(
              output, [&](PDTokenWriter out) { out << *font.value; }, font.number))
        PDTrace::Printf("Write stored font - error\n");
    }
  }
  *this = {};
}
