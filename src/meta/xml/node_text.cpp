// The names and texts of nodes, and what they mean as values.
#include "bse/memory.h"
#include "bse/text/date.h"
#include "meta/xml/document.h"
#include "meta/xml/libxml.h"

#include <charconv>

namespace XML {
namespace {

// Reads the number that the text begins with, as scanf does where the locale is "C".
template <class T, class... Base>
bool ScanNumber(std::u16string_view text, T& value, Base... base) {
  TakeWhile(text, IsWhiteSpace);
  Take(text, u"+");
  if (sizeof...(base) > 0 && StartsWithIgnoringCase(text, u"0x")) text.remove_prefix(2);
  const std::string word = ToXmlText(TakeUntil(text, u" "));
  return std::from_chars(word.data(), word.data() + word.size(), value, base...).ec == std::errc();
}

template <class T>
size_t ScanNumbers(CTextRef content, std::span<T> values) {
  if (!content) return 0;
  std::u16string_view text = content.GetView();
  size_t count = 0;
  for (bool hasMore = true; hasMore && count < values.size(); hasMore = !text.empty()) {
    TakeWhile(text, [](char16_t c) { return c == u' '; });
    ScanNumber(TakeUntil(text, u" "), values[count++]);
  }
  return count;
}

}  // namespace

CTextRef CNode::Lend(const xmlChar* utf8) const {
  return utf8 ? CTextRef(GetOwnerDocument()->m_scratch = FromUtf8(ViewOf(utf8))) : nullptr;
}

CTextRef CNode::LendAndFree(xmlChar* utf8) const {
  const std::unique_ptr<xmlChar, xmlFreeFunc> owned(utf8, *LibXML().xmlFree);
  return Lend(utf8);
}

CTextRef CNode::GetName() const { return m_node ? Lend(m_node->name) : nullptr; }

CTextRef CNode::GetNodeName() const {
  switch (GetNodeType()) {
    case ElementNode:
    case AttributeNode:
      return Lend(BAD_CAST GetQualifiedName(m_node).c_str());
    case TextNode:
      return u"#text";
    case CDataNode:
      return u"#cdata-section";
    case CommentNode:
      return u"#comment";
    case DocumentNode:
      return u"#document";
    case DocumentFragmentNode:
      return u"#document-fragment";
    default:
      return GetName();
  }
}

CTextRef CNode::GetNodeValue() const {
  const EType type = GetNodeType();
  const bool hasNone =
      type == ElementNode || type == DocumentFragmentNode || type == EntityReferenceNode || type == EntityNode;
  return hasNone ? nullptr : GetTextContent();
}

CTextRef CNode::GetTextContent() const {
  const EType type = GetNodeType();
  if (!m_node || type == DocumentNode) return nullptr;
  xmlChar* const text = LibXML().xmlNodeGetContent(m_node);
  if (!text && (type == ElementNode || (type == TextNode && m_node->content))) BSE::ThrowOutOfMemory();
  return LendAndFree(text);
}

CTextRef CNode::GetLang() const { return m_node ? LendAndFree(LibXML().xmlNodeGetLang(m_node)) : nullptr; }

bool CNode::SetLang(CTextRef language) {
  return GetNodeType() == ElementNode && static_cast<CElement*>(this)->SetAttribute(u"xml:lang", language);
}

CUri* CNode::GetBaseUri() const {
  return m_node ? GetOwnerDocument()->InternUri(LendAndFree(LibXML().xmlNodeGetBase(m_node->doc, m_node))) : nullptr;
}

bool CNode::GetTextAsInt(int& value) const { return ScanNumber(GetTextContent().GetView(), value); }
bool CNode::GetTextAsDouble(double& value) const { return ScanNumber(GetTextContent().GetView(), value); }
bool CNode::GetTextAsHex(unsigned& value) const { return ScanNumber(GetTextContent().GetView(), value, 16); }
size_t CNode::GetTextAsIntArray(std::span<int> values) const { return ScanNumbers(GetTextContent(), values); }
size_t CNode::GetTextAsDoubleArray(std::span<double> values) const { return ScanNumbers(GetTextContent(), values); }
CUri* CNode::GetTextAsUri() const { return m_node ? GetOwnerDocument()->InternUri(GetTextContent()) : nullptr; }

bool CNode::GetTextAsBool(bool& value) const {
  static constexpr std::pair<std::u16string_view, bool> Words[] = {{u"1", true},  {u"true", true},   {u"yes", true},
                                                                   {u"0", false}, {u"false", false}, {u"no", false}};
  const std::u16string_view text = GetTextContent().GetView();
  for (const auto& [word, meaning] : Words) {
    if (!StartsWithIgnoringCase(text, word)) continue;
    value = meaning;
    return true;
  }
  return false;
}

bool CNode::GetTextAsDate(BSE::CDate& value) const {
  const CTextRef text = GetTextContent();
  BSE::CDate date;
  if (!text || !date.Parse(text, BSE::eDateFormatISO8601)) return false;
  value = date;
  return true;
}

}  // namespace XML
