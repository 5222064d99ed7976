/*
 * Parses page content with callbacks that count saves and restores and note state changes made
 * while no save is open. BalancePageContent runs that parse once and then puts the lacking
 * operators before and behind the content.
 */
#include "pdf/content/read/qq_checker.h"

#include "bse/stream/memory_stream.h"
#include "pdf/document/document.h"

namespace PDF {

namespace {

CStreamPtr RepeatLine(std::string_view line, int64_t count) {
  std::string text;
  while (count-- > 0) text += line;
  return new BSE::CMemoryStream(text.data(), text.size());
}

}  // namespace

CContentqQChecker::CContentqQChecker(CDocument* document, BSE::IStream* content, const BSE::CRect& box)
    : CContentParser(document, content, box, 0) {
  SetIgnoreOptionalContent(true);
}

void CContentqQChecker::OnSave() {
  ++m_depth;
  CContentParser::OnSave();
}

void CContentqQChecker::OnRestore() {
  // A restore with nothing open must not lower the depth, or it would cancel a later save. For "Q
  // q Q Q q" this gives two unmatched restores and a depth of 1.
  m_depth > 0 ? --m_depth : ++m_unmatchedRestores;
  CContentParser::OnRestore();
}

void CContentqQChecker::OnSetStrokeColorSpaceName(const char* name) {
  CContentParser::OnSetStrokeColorSpaceName(name);
  NoteColorSpace(name);
}

void CContentqQChecker::OnSetFillColorSpaceName(const char* name) {
  CContentParser::OnSetFillColorSpaceName(name);
  NoteColorSpace(name);
}

void CContentqQChecker::NoteColorSpace(std::string_view name) {
  // DeviceGray is the initial colour space, so choosing it changes nothing.
  if (name != "DeviceGray") NoteChange();
}

void CContentqQChecker::NoteColor(const DOC::CColor& color, const char* pattern) {
  // The initial colour is black: one component of 0 and no pattern.
  const bool isInitial = !pattern && color.GetCount() == 1 && color[0] == 0;
  if (!isInitial) NoteChange();
}

bool CDocument::BalancePageContent(CPage& page, bool& changesState) {
  changesState = false;
  const CStreamPtr content = page.GetContents();
  if (!content) return true;
  BSE::CRect box;
  page.GetCropBox(box);
  CContentqQChecker checker(this, content, box);
  CParserContext context(this, page.GetResources());
  checker.Parse(&context, false);
  changesState = checker.ChangesState();
  // The same "Q q Q Q q" gets two "q" lines in front and one "Q" behind. If prepending fails,
  // nothing is appended and the result is false.
  return (checker.GetUnmatchedRestores() == 0 ||
          page.PrependContents(RepeatLine("q\n", checker.GetUnmatchedRestores()))) &&
         (checker.GetDepth() == 0 || page.AppendContents(RepeatLine("Q\n", checker.GetDepth())));
}

}  // namespace PDF
