/*
 * Turns the scanner's tokens into content tokens and gives out collected operands from the top
 * down. ReadToken is the way in; arrays and inline images are read by methods that call it again,
 * and ReadNested bounds that recursion. A null token ends an array, or the content when no array
 * is open. Image data is taken from the input directly, behind the scanner's back, so the
 * scanner's current character has to be set anew afterwards.
 */
#include "linearizer/text/operand_stack.h"

#include <utility>

#include "bse/limits.h"
#include "linearizer/core/value.h"
#include "linearizer/text/operator.h"

namespace {

// A tab or a null byte is no blank here, so it stays in the image data.
bool IsImageBlank(int c) { return c == ' ' || c == '\n' || c == '\r'; }

// "EI Q" may end an image, and so may "EI 0.5 g". "EI 5 x" may not, as x is no operator, nor "EI
// (x) Tj", as text is not shown right behind an image.
bool MayFollowImage(std::string_view word, bool hasOperands) {
  auto isAmong = [&](std::initializer_list<std::string_view> words) { return std::ranges::count(words, word) > 0; };
  if (!hasOperands) return isAmong({"BT", "Q", "q", "EMC"});
  return PDOperator::GetCode(word) != PDOperator::Unknown &&
         !isAmong({"\"", "'", "ET", "T*", "TL", "Tf", "Tj", "Tm", "Tr", "Ts", "Tw", "Tz"});
}

// Whether the input stands before an operation. Image data never reads as operands for long.
bool LooksLikeContent(PDInput& input) {
  // Bounds the work of each try, since data can hold many false ends.
  constexpr int64_t LongEnough = 4096;
  const PDString ahead = input.ReadAt(input.Tell(), LongEnough);
  PDBufferInput sample(ahead);
  PDScan scan(sample, false);
  bool hasOperands = false;
  for (; scan.GetToken() != PDToken::End; hasOperands = true)
    if (scan.GetKind() == PDToken::Word && !scan.IsNumber()) return MayFollowImage(scan.GetText(), hasOperands);
  // No operator came up. Operands that fill the whole sample count as content; a shorter rest is
  // taken for image data.
  return hasOperands && sample.Tell() == LongEnough;
}

// These two are called behind a byte of image data, and skip the end of the image if it begins with that byte.
bool SkipImageEnd(PDInput& input, int byte) {
  if (byte != 'E') return false;
  // After a false end the input goes back to just behind the E, so that the bytes read since are
  // seen again as data.
  input.SetMark();
  if (input.Get() == 'I' && IsImageBlank(input.Get()) && LooksLikeContent(input)) return true;
  input.RestoreMark();
  return false;
}

bool SkipBase85ImageEnd(PDInput& input, int byte) {
  // Base-85 data has no "~" but in its end mark "~>", so an "EI" before that is data and needs no
  // look ahead.
  if (byte != '~') return false;
  while (IsImageBlank(input.Peek()) || input.Peek() == '>') input.Get();
  if (input.Peek() != 'E') return false;
  input.Seek(input.Tell() + 2);
  return true;
}

}  // namespace

PDStreamTokenPtr PDOperandStack::ReadToken() {
  // The second token of an inline image, due before the scanner moves on.
  if (std::exchange(m_owesEI, false)) return std::make_unique<PDStreamToken>(PDToken::Word, "EI");
  const PDToken read = m_scan.GetToken();
  if (m_scan.IsWord("BI")) return ReadNested(&PDOperandStack::ReadInlineImage);
  if (read == PDToken::ArrayStart) return ReadNested(&PDOperandStack::ReadArray);
  // An array that is never closed thus ends with the content and keeps its elements.
  if (read == PDToken::ArrayEnd || read == PDToken::End) return nullptr;
  if (read == PDToken::Reference || read == PDToken::ObjectHeader || read == PDToken::Backslash) {
    PDTrace::Printf("unexpected token %d %s\n", static_cast<int>(read), m_scan.GetText());
    return nullptr;
  }
  // Reals become Integer as well; the text is kept, and TakeNumber parses it. Text such as "-.5"
  // must not stay a Word, or it would be taken for an operator.
  const bool isNumber = m_scan.IsNumber() || m_scan.GetText().starts_with('-');
  return std::make_unique<PDStreamToken>(isNumber ? PDToken::Integer : read, m_scan.GetText());
}

PDStreamTokenPtr PDOperandStack::ReadNested(PDStreamTokenPtr (PDOperandStack::*read)()) {
  const BSE::CNesting level(m_depth);
  // The level counts for as long as this object lives. When it is too deep nothing is read, and
  // the null ends the array around it.
  m_wasTooDeep |= !level;
  return level ? (this->*read)() : nullptr;
}

PDStreamTokenPtr PDOperandStack::ReadArray() {
  auto array = std::make_unique<PDStreamToken>(PDToken::ArrayStart);
  while (PDStreamTokenPtr element = ReadToken()) array->operands.Append(std::move(element));
  return array;
}

PDStreamTokenPtr PDOperandStack::ReadInlineImage() {
  bool isBase85 = false, isFilter = false;
  while (!m_scan.IsWord("ID")) {
    const PDStreamTokenPtr token = ReadToken();
    // A null token alone doesn't mean the end: a stray "]" gives one too, and is passed over.
    if (m_scan.GetKind() == PDToken::End) return nullptr;
    if (!token) continue;
    // Tested before isFilter is renewed, which still tells of the token before. In "/F [/A85]" the
    // array thus finds it set.
    isBase85 |= isFilter && !token->operands.empty() && token->operands[0]->text == "/A85";
    isFilter = token->text == "/F";
  }
  m_owesEI = true;
  return std::make_unique<PDStreamToken>(PDToken::ImageData, ReadImageData(isBase85));
}

PDString PDOperandStack::ReadImageData(bool isBase85) {
  constexpr size_t MostKept = 4096;
  PDInput& input = m_scan.GetInput();
  const auto skipEnd = isBase85 ? SkipBase85ImageEnd : SkipImageEnd;
  PDString data;
  for (int byte = input.Get(); byte != PDInput::End && !skipEnd(input, byte); byte = input.Get())
    if (!IsImageBlank(byte) && data.size() <= MostKept) data += static_cast<char>(byte);
  m_scan.SetCurrent(' ');
  return data.size() <= MostKept ? data : PDString();
}

PDStreamTokenPtr PDOperandStack::Take() {
  // An operator with too few operands gets a token without text, so callers can use the result
  // untested.
  if (operands.empty()) return std::make_unique<PDStreamToken>();
  PDStreamTokenPtr top = std::move(operands.back());
  operands.pop_back();
  return top;
}

double PDOperandStack::TakeNumber() { return PDValue::ParseReal(Take()->text); }
