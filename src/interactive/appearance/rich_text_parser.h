// Turns rich text, a small XHTML document with CSS, into a list of runs that each have one style. Paragraphs and items
// of lists are on lines of their own. Elements other than body, p, span, b, i and br are reported and their text is
// kept.
#pragma once

#include <string>
#include <vector>

#include "bse/text/cstring.h"
#include "interactive/appearance/rich_text_style.h"
#include "meta/xml/traverser.h"

namespace PDF {

struct CRichTextElement {
  CRichTextStyle style;
  BSE::CWString text;
};

// Reports something about a rich text as information: message: 'text'. The context may be null.
void ReportRichText(BSE::IErrorContext* context, std::u16string_view message, std::u16string_view text);

class CRichTextParser : private XML::CTraverser {
public:
  // Both texts are borrowed until Parse has returned, and may be null. The default style is a list of declarations.
  void SetText(const BSE::WChar* text) { m_text = text, m_isParsed = false; }
  void SetRichText(const BSE::WChar* text) { SetText(text); }
  void SetDefaultStyle(const BSE::WChar* style) { m_defaultStyle = style, m_isParsed = false; }

  // Does its work once for each text. False without one and, after a report, for one that is no XML.
  bool Parse(BSE::IErrorContext* context);

  const std::vector<CRichTextElement>& GetElements() const { return m_elements; }
  ERichTextAlignment GetAlignment() const { return m_alignment; }  // the last one met holds for the whole text
  bool HasStyleWarning() const { return m_hasStyleWarning; }       // a declaration was passed over

private:
  using CTraverser::Visit;
  unsigned Visit(XML::CElement* element) override;
  unsigned Visit(XML::CText* text) override;

  void SetBold() { m_style.bold = true; }
  void SetItalic() { m_style.italic = true; }
  void ApplyStyle(XML::CTextRef declarations);
  void ApplyStyleAttribute(XML::CElement* element);
  void ReportStyleMessage(std::u16string_view message, std::u16string_view text);
  void AddText(XML::CTextRef text) { m_elements.push_back({m_style, BSE::CWString(text)}); }
  void AddLineBreak();
  void BeginLine();  // unless this one is still empty
  void CloseLine();  // where a paragraph ends whose text ends with a line end: it is the same one

  const BSE::WChar* m_text = nullptr;
  const BSE::WChar* m_defaultStyle = nullptr;
  BSE::IErrorContext* m_errorContext = nullptr;
  bool m_isParsed = false, m_hasStyleWarning = false;
  ERichTextAlignment m_alignment = ERichTextAlignment::Left;
  CRichTextStyle m_style;          // in force; those of the elements around it lie in the calls that visit them
  bool m_isLineOpen = false;       // it has text, or is an empty paragraph
  bool m_isParagraphOver = false;  // so that whatever follows begins a line
  std::vector<CRichTextElement> m_elements;
};

}  // namespace PDF
