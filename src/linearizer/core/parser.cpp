#include "linearizer/core/parser.h"

#include <algorithm>
#include <optional>

#include "bse/limits.h"
#include "bse/text/digits.h"
#include "linearizer/core/file.h"
#include "linearizer/core/trace.h"

namespace {

// Finds out how long the data of a stream is without trusting what its dictionary says. Offsets count from the start of
// the data.
class PDStreamMeasure {
public:
  PDStreamMeasure(PDInput& input, int64_t available) : m_input(input), m_start(input.Tell()), m_available(available) {}

  int64_t Measure(int64_t declared) {
    constexpr int Tiny = 4, TooLongBy = 8, TooShortBy = 100;
    if (declared > m_available) declared = -1;
    const bool isUnknown = declared < 0 || (declared >= 1 && declared <= Tiny);
    declared = std::max<int64_t>(declared, 0);
    const int64_t end = Find(EndKeyword, isUnknown ? 0 : std::max<int64_t>(declared - 2, 0), m_available);
    if (end < 0) return declared;
    if (isUnknown) return end - 1 <= declared + Tiny ? declared : end - 1;
    const int64_t found = TrimLineEnds(end, declared);
    if (found > declared + TooShortBy) return FindEarlierEnd(declared).value_or(found);
    return found > declared || found < declared - TooLongBy ? found : declared;
  }

private:
  static constexpr std::string_view EndKeyword = "endstream";

  int At(int64_t offset) {
    m_input.Seek(m_start + offset);
    return m_input.Get();
  }
  bool IsLineEndAt(int64_t offset) { return offset >= 0 && (At(offset) == '\r' || At(offset) == '\n'); }

  // The first place in [from, to] where the text begins; -1 for none.
  int64_t Find(std::string_view text, int64_t from, int64_t to) {
    for (int64_t offset = from; offset <= to && At(offset) != PDInput::End; ++offset)
      if (At(offset) == text[0] && std::ranges::all_of(text.substr(1), [&](char c) { return m_input.Get() == c; }))
        return offset;
    return -1;
  }
  int64_t FindLast(std::string_view text, int64_t to) {
    int64_t last = -1;
    for (int64_t next = 0; (next = Find(text, next + 1, to)) >= 0;) last = next;
    return last;
  }

  int64_t TrimLineEnds(int64_t length, int64_t declared) {
    if (!IsLineEndAt(length - 1)) return length;
    for (--length; length >= declared - 2 && IsLineEndAt(length - 1);) --length;
    return length;
  }

  // A length that is far too great reaches into later objects.
  std::optional<int64_t> FindEarlierEnd(int64_t declared) {
    const int64_t end = FindLast(EndKeyword, FindLast(" 0 obj", declared));
    return end > 0 ? std::optional(end - 1) : std::nullopt;
  }

  PDInput& m_input;
  const int64_t m_start, m_available;
};

}  // namespace

int64_t PDParser::GetCurNumber() const {
  if (m_text[0] == '-' || BSE::IsDigit(m_text[0])) return PDValue::ParseInteger(m_text);
  PDTrace::Printf("PDParser::GetCurNumber: cannot convert %s\n", m_text);
  return -1;
}

// Ends every array and dictionary that is open.
void PDParser::Abandon() {
  m_hasError = true;
  m_kind = PDToken::End;
}

void PDParser::ParseValue(PDValue& node) {
  const BSE::CNesting level(m_depth, MaxNesting);
  if (!level) return Abandon();
  switch (m_kind) {
    case PDToken::Integer:
    case PDToken::Reference:
      node.SetIntegerText(m_text, m_kind == PDToken::Integer ? PDKind::Integer : PDKind::Reference);
      return SkipToken();
    case PDToken::Word:
    case PDToken::Name:
      return OnText(node);
    case PDToken::String:
      return OnString(node);
    case PDToken::ArrayStart:
      SkipToken();
      return OnArray(node);
    case PDToken::DictStart:
      return OnDict(node);
    default:
      PDTrace::Printf("unexpected value %d %s\n", static_cast<int>(m_kind), m_text);
      m_hasError = true;
      if (m_kind != PDToken::End) SkipToken();
  }
}

void PDParser::OnText(PDValue& node) {
  node = PDValue(PDKind::Token, m_text);
  SkipToken();
}

void PDParser::OnString(PDValue& node) {
  node = PDValue(PDKind::String, m_text);
  SkipToken();
}

void PDParser::OnArray(PDValue& node) {
  node.InitNumber(0, PDKind::Array);
  while (m_kind != PDToken::ArrayEnd) {
    auto element = std::make_unique<PDValue>();
    ParseValue(*element);
    node.AppendEl(std::move(element));
    if (m_kind == PDToken::End) return Abandon();
  }
  SkipToken();
}

void PDParser::OnDict(PDValue& node) {
  node.InitNumber(0, PDKind::Dictionary);
  for (SkipToken(); m_kind != PDToken::DictEnd;) {
    switch (m_kind) {
      case PDToken::Name:
        OnName(*node.GetDict());
        break;
      case PDToken::Integer:
      case PDToken::Reference:
      case PDToken::Word:
      case PDToken::ArrayStart:
      case PDToken::String:
        PDTrace::Printf("error parsing dictionary, key expected (%s)\n", m_text);
        return Abandon();
      case PDToken::End:
        return Abandon();
      default:
        SkipToken();
    }
  }
  SkipToken();
}

void PDParser::OnName(PDAttrDict& table) {
  const int slot = table.AddKey(m_text);
  SkipToken();
  if (slot == PDSlot::Length) {
    if (m_kind != PDToken::Integer && m_kind != PDToken::Reference)
      PDTrace::Printf("/Length: number or reference expected\n");
    if (table.At(slot)) PDTrace::Printf("OnName: /Length encountered more than once\n");
  }
  auto value = std::make_unique<PDValue>();
  if (m_kind != PDToken::End) ParseValue(*value);
  table.SetValue(slot, std::move(value));
}

void PDParser::NoteType(const PDValue& value) {
  if (const PDValue* type = value.At(PDSlot::Type)) m_typeName = type->GetText();
}

PDValuePtr PDParser::ReadValue() {
  m_generation = 0;
  auto value = std::make_unique<PDValue>();
  GetToken();
  ParseValue(*value);
  NoteType(*value);
  return value;
}

int64_t PDParser::ReadObject(bool headerOnly) {
  int64_t number = 0;
  m_dataOffset = m_generation = 0;
  GetToken();
  if (m_kind == PDToken::Integer || m_kind == PDToken::Reference || m_kind == PDToken::ObjectHeader) {
    number = GetCurNumber();
    if (m_kind != PDToken::Integer) m_generation = GetGeneration();
    GetToken();
  }
  if (!m_root) m_root = std::make_unique<PDValue>();
  if (!IsWord("endobj")) ParseValue(*m_root);
  NoteType(*m_root);
  if (m_root->IsDictionary() && IsWord("stream")) ReadStream(headerOnly);
  return number;
}

// -1 when it is not known.
int64_t PDParser::GetDeclaredLength() {
  const PDValue* length = m_root->At(PDSlot::Length);
  if (!length || !length->IsReference()) return length ? length->GetInteger() : -1;
  PDFile* file = GetInput().GetFile();
  if (PDObj object(file); file && object.Read(*file, length->GetReference())) return object.Value().GetInteger();
  PDTrace::Printf("error reading indirect Length object\n");
  m_hasError = true;
  return -1;
}

void PDParser::SkipStreamKeyword() {
  PDInput& input = GetInput();
  int c = GetCurrent();
  while (c == ' ' || c == '\t') c = input.Get();
  if (c == '\r' && input.Peek() == '\n') input.Get();
  if (c != '\r' && c != '\n' && c != PDInput::End) input.Seek(input.Tell() - 1);
  SetCurrent(' ');
}

void PDParser::ReadStream(bool headerOnly) {
  const int64_t declared = GetDeclaredLength();
  SkipStreamKeyword();
  PDInput& input = GetInput();
  m_dataOffset = input.Tell();
  const int64_t length = PDStreamMeasure(input, input.GetLength() - m_dataOffset).Measure(declared);
  m_root->GetDict()->SetValue(PDSlot::Length, PDValue::NewInteger(length));
  if (!headerOnly) {
    PDString data = input.ReadAt(m_dataOffset, length);
    m_hasError |= data.GetLength() != length;
    m_root->SetData(std::move(data));
  }
  input.Seek(m_dataOffset + length);
}
