/*
 * Walks the XML tree of a rich text and appends a run for each stretch of text, with the style in
 * force at that point. The two Visit methods share m_style, which an element changes for its
 * children and then puts back, and two flags on the current line. Line ends between paragraphs are
 * added late, when something follows, so that the last paragraph leaves none behind.
 */
#include "interactive/appearance/rich_text_parser.h"

#include "bse/error.h"
#include "bse/stream/memory_stream.h"
#include "bse/work_limit.h"
#include "pdf/file/error_codes.h"

namespace PDF {

namespace {

bool StandsOnLinesOfItsOwn(std::u16string_view element) {
  return element == u"p" || element == u"div" || element == u"ul" || element == u"ol" || element == u"li";
}

bool IsBlank(std::u16string_view text) { return text.find_first_not_of(u" \t\r\n") == text.npos; }

// Without a line end at its start, which lays out the source, and what indents the next line there. It is not blank.
XML::CTextRef SkipLineEnd(XML::CTextRef text) {
  constexpr char16_t Indentation[] = u" \t";
  const std::u16string_view view = text.GetView();
  const size_t end = view.find_first_not_of(Indentation);
  // The text must hold something other than blanks, or both searches would find nothing. Only one
  // line end goes: "\n  b" becomes "b", while "  b" stays as it is.
  if (view[end] == '\n') text = view.data() + view.find_first_not_of(Indentation, end + 1);
  return text;
}

}  // namespace

void ReportRichText(BSE::IErrorContext* context, std::u16string_view message, std::u16string_view text) {
  const std::u16string whole = std::u16string(message) + u": '" + std::u16string(text) + u'\'';
  auto* error = new BSE::CError(Code::RichTextRemark);
  error->SetProperty("msg", whole.c_str());
  BSE::ReportError(context, error);
}

bool CRichTextParser::Parse(BSE::IErrorContext* context) {
  constexpr int64_t WorkForEachByte = 100;
  if (m_isParsed) return true;
  m_errorContext = context;
  m_elements.clear();
  const std::string utf8 = XML::ToXmlText(XML::CTextRef(m_text).GetView());
  if (!m_text || !BSE::CWorkLimit::Spend((utf8.size() + BSE::StrLen(m_defaultStyle)) * WorkForEachByte)) return false;
  const auto input = BSE::MakeObject<BSE::CBufferStream>(utf8.data(), utf8.size());
  // The text has just been converted to UTF-8, so an encoding declared inside it, such as UTF-16,
  // no longer applies.
  const BSE::CObjectPtr<XML::CDocument> document =
      new XML::CDocument(input, nullptr, true, nullptr, context, XML::CDocument::IgnoreDeclaredEncoding);
  if (!document->IsValid()) {
    BSE::ReportError(context, new BSE::CError(Code::BadRichText));
    return false;
  }
  m_style = {};
  m_isLineOpen = m_isParagraphOver = false;
  // Comes before the traversal so that the styles of elements override the defaults.
  ApplyStyle(m_defaultStyle);
  Traverse(document);
  return m_isParsed = true;
}

unsigned CRichTextParser::Visit(XML::CElement* element) {
  const CRichTextStyle outer = m_style;
  const std::u16string name = element->GetName().ToString();
  const bool isBlock = StandsOnLinesOfItsOwn(name);
  // CloseLine goes first: if the text before ends with a line end already, BeginLine must not add
  // a second.
  if (isBlock) CloseLine(), BeginLine();
  const size_t runsBefore = m_elements.size();
  if (name == u"body" || name == u"p" || name == u"span")
    ApplyStyleAttribute(element);
  else if (name == u"br")
    AddLineBreak();
  else if (name == u"b")
    SetBold();
  else if (name == u"i")
    SetItalic();
  else
    ReportRichText(m_errorContext, u"Ignoring unknown element", name);
  VisitChildren(element);
  if (isBlock) CloseLine();
  // Marking the line as open makes the next BeginLine end it, which yields the empty line.
  m_isLineOpen |= isBlock && m_elements.size() == runsBefore;  // an empty paragraph takes a line too
  m_isParagraphOver |= isBlock;
  m_style = outer;
  return 0;
}

// Blanks at the start of a line lay out the source.
unsigned CRichTextParser::Visit(XML::CText* text) {
  const XML::CTextRef content = text->GetTextContent();
  // Blanks within an open line are kept, as they may separate words: "a" and "b" in two spans with
  // a space between give "a b".
  if (IsBlank(content.GetView()) && (m_isParagraphOver || !m_isLineOpen)) return 0;
  if (m_isParagraphOver) BeginLine();
  AddText(m_isLineOpen ? content : SkipLineEnd(content));
  m_isLineOpen = true;
  return 0;
}

void CRichTextParser::CloseLine() {
  // An open line whose paragraph is not over has text, so there is a last run to look at below.
  if (!m_isLineOpen || m_isParagraphOver) return;
  BSE::CWString& text = m_elements.back().text;
  // Zero when there are only spaces and tabs, since npos + 1 wraps around. For "a\n  " it is 2,
  // and the cut leaves "a\n".
  const size_t length = text.GetView().find_last_not_of(u" \t") + 1;
  if (length == 0 || !IsBlank(text.GetView().substr(length - 1))) return;
  text.Truncate(length);
  m_isLineOpen = false;
}

// The break is no higher than the text that it ends.
void CRichTextParser::BeginLine() {
  // When the text begins with an empty paragraph there is no run yet that could take the line end.
  if (m_isLineOpen && m_elements.empty())
    AddText(u"\n");
  else if (m_isLineOpen)
    m_elements.back().text += BSE::WChar('\n');
  m_isLineOpen = m_isParagraphOver = false;
}

void CRichTextParser::AddLineBreak() {
  if (m_isParagraphOver) BeginLine();
  AddText(u"\n");
  m_isLineOpen = false;
}

void CRichTextParser::ApplyStyle(XML::CTextRef declarations) {
  if (declarations == nullptr) return;
  ParseStyle(declarations.GetView(), m_style, m_alignment,
             [this](auto message, auto text) { ReportStyleMessage(message, text); });
}

void CRichTextParser::ApplyStyleAttribute(XML::CElement* element) { ApplyStyle(element->GetAttribute(u"style")); }

void CRichTextParser::ReportStyleMessage(std::u16string_view message, std::u16string_view text) {
  m_hasStyleWarning = true;
  ReportRichText(m_errorContext, message, text);
}

}  // namespace PDF
