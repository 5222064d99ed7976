// What streams can do with page content: rename its resources, and show text.
#include <algorithm>

#include "linearizer/core/scan.h"
#include "linearizer/core/stream.h"
#include "linearizer/core/trace.h"

namespace {

// `rename` is called at each name. It may read on from there, and answers what is to stand in the name's place.
template <class Rename>
PDString ReplaceNames(std::string_view text, Rename rename) {
  PDString result;
  size_t copied = 0;
  BufInput input(text);
  PDScan scan(input, true);
  for (scan.GetToken(); scan.GetKind() != PDToken::End;) {
    const int64_t start = scan.GetTokenStart();
    if (scan.GetKind() == PDToken::Name) {
      const PDString name = scan.GetText();
      if (const std::optional<PDString> replacement = rename(name, scan)) {
        result.append(text.substr(copied, start - copied)).append(*replacement);
        copied = start + name.size();
      }
    }
    if (scan.GetTokenStart() == start) scan.GetToken();
  }
  return result.append(text.substr(copied));
}

// An octal escape takes four characters of a text and one on the page.
int64_t CountColumns(std::string_view text) {
  int64_t columns = std::ssize(text);
  for (size_t i = 0; i + 1 < text.size(); ++i)
    if (text[i] == '\\' && (text[i + 1] == '2' || text[i + 1] == '3')) columns -= 3;
  return columns;
}

}  // namespace

void PDStream::RenameFont(std::string_view from, std::string_view to) {
  m_text = ReplaceNames(m_text, [&](const PDString& name, PDScan& scan) -> std::optional<PDString> {
    if (name != from) return std::nullopt;
    const int64_t shown = std::max<int64_t>(scan.GetInput().Tell() - 10, 0);
    scan.GetToken();
    scan.GetToken();
    if (!scan.IsWord("Tf")) {
      PDTrace::Printf("possibly changed non-font name (%s)\n", from);
      PDTrace::Printf("stream is %10.40s\n", m_text.Mid(shown, 40));
      PDTrace::Printf("token is '%s'\n", scan.GetText());
    }
    return to;
  });
}

void PDStream::RenameResources() {
  m_text = ReplaceNames(m_text, [&](const PDString& name, PDScan& scan) -> std::optional<PDString> {
    constexpr std::string_view Users[] = {"cs", "CS", "scn", "SCN", "gs", "sh", "Do"};
    scan.GetToken();
    const bool hasSize = scan.IsNumber();
    if (hasSize) scan.GetToken();
    const bool isResource =
        hasSize ? scan.IsWord("Tf") : std::ranges::any_of(Users, [&](auto user) { return scan.IsWord(user); });
    return isResource ? MapResourceName(name) : std::nullopt;
  });
}

void PDPgStream::BeginText() {
  if (!m_isInText) AppendOp("BT\n");
  m_isInText = true;
}

void PDPgStream::EndText() {
  if (m_isInText) AppendOp("ET\n");
  m_isInText = false;
}

void PDPgStream::EndTextAppend(std::string_view operators) {
  EndText();
  AppendOp(operators);
}

void PDPgStream::ShowText(std::string_view text) {
  BeginText();
  AppendOp(FormatText(text));
}

void PDPgStream::ShowTextLine(std::string_view text) {
  BeginText();
  AppendOp((text.empty() ? PDString() : FormatText(text)) + "T*\n");
}

PDString PDPgStream::FormatText(std::string_view text) const {
  if (m_advance != 0) return FormatColumns(text);
  const bool isPlain = std::ranges::all_of(text, [](unsigned char c) { return c >= ' ' && c < 128; });
  return PDValue::EncodeString(text, isPlain ? PDStringForm::Literal : PDStringForm::Hexadecimal) + " Tj\n";
}

// Pieces end before two blanks and behind a colon that a blank follows.
PDString PDPgStream::FormatColumns(std::string_view text) const {
  PDString operators;
  float moved = 0;
  size_t previous = 0;
  for (size_t start = text.starts_with("  ") ? text.find_first_not_of(' ') : 0; start < text.size();) {
    size_t end = start + 1;
    while (end < text.size() && !text.substr(end).starts_with("  ") && text.substr(end - 1, 2) != ": ") ++end;
    if (start > 0) {
      const float move = CountColumns(text.substr(previous, start - previous)) * m_advance;
      operators += PDString::FromReal(move) + " 0 Td\n";
      moved += move;
    }
    operators += PDValue::EncodeString(text.substr(start, end - start), PDStringForm::KeepOctal) + "Tj\n";
    previous = start;
    start = text.find_first_not_of(' ', end);
  }
  if (moved > 0) operators += PDString::FromReal(-moved) + " 0 Td\n";
  return operators;
}

int64_t PDPgStream::WriteData(PDFile& file) {
  if (m_isInText) PDTrace::Printf("PDPgStream::Write - \"ET\" probably missing\n");
  return PDStream::WriteData(file);
}
