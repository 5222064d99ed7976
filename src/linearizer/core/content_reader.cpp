/*
 * Cuts page content into operations by collecting tokens until an operator ends the group. Arrays
 * and the data of inline images are each gathered into a single element first. The start and end
 * of the last element are shared state, from which an operation's offset and source text are
 * taken.
 */
#include "linearizer/core/content_reader.h"

#include <utility>

#include "linearizer/core/file.h"
#include "linearizer/core/stream.h"

PDString PDContentReader::ReadContents(const PDObj& page) {
  PDFile* file = page.GetFile();
  if (!file) return {};
  PDString content;
  auto append = [&](const PDValue& reference) {
    PDStream stream;
    // A stream that cannot be read or decoded is left out. The blank keeps the last token of one
    // stream from running into the first of the next.
    if (PDObj object(file); object.Read(*file, reference.GetReference()) && stream.Decode(object))
      content.append(stream.GetText()).push_back(' ');
  };
  const PDValue& entry = page.Value()[PDSlot::Contents];
  const PDResolved contents = file->Resolve(entry);
  // The lambda needs a reference, so a lone stream is passed as the entry itself and not as its
  // resolved value.
  if (!contents->IsArray()) append(entry);
  for (const PDValue& element : *contents) append(element);
  return content;
}

PDStreamTokenPtr PDContentReader::ReadElement() {
  const PDToken kind = m_scan.GetToken();
  m_elementStart = m_scan.GetTokenStart();
  m_elementEnd = m_elementStart + m_scan.GetText().GetLength();
  if (m_scan.IsWord("ID")) return ReadImageData();
  switch (kind) {
    case PDToken::ArrayStart:
      return ReadArray();
    case PDToken::Backslash:
      PDTrace::Printf("unexpected token %d %s\n", static_cast<int>(kind), m_scan.GetText());
      return nullptr;
    case PDToken::ArrayEnd:
    case PDToken::End:
      // Null closes the array being read, and outside an array it ends the reading of operations.
      return nullptr;
    default:
      return std::make_unique<PDStreamToken>(m_scan.IsNumber() ? PDToken::Integer : kind, m_scan.GetText());
  }
}

PDStreamTokenPtr PDContentReader::ReadArray() {
  const BSE::CNesting level(m_depth);
  if (!level) return nullptr;
  const int64_t start = m_elementStart;
  auto array = std::make_unique<PDStreamToken>(PDToken::ArrayStart);
  while (PDStreamTokenPtr element = ReadElement()) array->operands.Append(std::move(element));
  // The elements have moved the start. For "[1 2] 0 d" it goes back from 4, the closing bracket,
  // to 0.
  m_elementStart = start;
  return array;
}

PDStreamTokenPtr PDContentReader::ReadImageData() {
  const size_t start = m_input.Tell();
  // Image data may contain the letters "EI" by chance, so they count only before a blank, a line
  // break or the end of the content.
  auto isEnd = [&](size_t at) {
    return at + 2 == m_content.size() || std::string_view("\n\r ").find(m_content[at + 2]) != m_content.npos;
  };
  size_t end = m_content.find("EI", start);
  while (end != m_content.npos && !isEnd(end)) end = m_content.find("EI", end + 1);
  m_elementEnd = end = std::min(end, m_content.size());
  m_input.Seek(end + 2);
  // The scanner still holds a character from before the jump; a blank in its place keeps that from
  // joining the next token.
  m_scan.SetCurrent(' ');
  auto data = std::make_unique<PDStreamToken>(PDToken::ImageData, m_content.substr(start, end - start));
  data->name = "ID";
  return data;
}

PDStreamTokenPtr PDContentReader::NextOperation() {
  auto operation = std::make_unique<PDStreamToken>(PDToken::Word);
  // ReadImageData has already skipped the "EI", so it is supplied here, without source text or
  // offset.
  if (std::exchange(m_owesEI, false)) {
    operation->name = "EI";
    return operation;
  }
  while (PDStreamTokenPtr element = ReadElement()) {
    if (operation->offset < 0) operation->offset = m_elementStart;
    m_owesEI = element->kind == PDToken::ImageData;
    if (element->kind == PDToken::Word || m_owesEI) {
      operation->kind = element->kind;
      operation->name = m_owesEI ? element->name : element->text;
      // From the first operand to the end of the operator: "1 0 0 rg" at offset 10 ends at 18 and
      // gives 8 characters.
      operation->text = m_content.Mid(operation->offset, m_elementEnd - operation->offset);
    }
    if (element->kind != PDToken::Word) operation->operands.Append(std::move(element));
    if (!operation->name.empty()) return operation;
  }
  return nullptr;
}
