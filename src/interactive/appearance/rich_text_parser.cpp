#include "interactive/appearance/rich_text_parser.h"

#include "bse/error.h"
#include "bse/stream/memory_stream.h"
#include "bse/work_limit.h"
#include "pdf/file/error_codes.h"

namespace PDF {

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
  const BSE::CObjectPtr<XML::CDocument> document =
      new XML::CDocument(input, nullptr, true, nullptr, context, XML::CDocument::IgnoreDeclaredEncoding);
  if (!document->IsValid()) {
    BSE::ReportError(context, new BSE::CError(Code::BadRichText));
    return false;
  }
  m_style = {};
  ApplyStyle(m_defaultStyle);
  Traverse(document);
  return m_isParsed = true;
}

unsigned CRichTextParser::Visit(XML::CElement* element) {
  const CRichTextStyle outer = m_style;
  const std::u16string name = element->GetName().ToString();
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
  m_style = outer;
  return 0;
}

unsigned CRichTextParser::Visit(XML::CText* text) {
  AddText(text->GetTextContent());
  return 0;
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
