// The functions of libxml2 that this room calls; no other room includes this.
//
// A plain page needs no XML, and libxml2 brings large libraries along, so it is loaded when it is first needed. The
// host program may use it too: none of its settings for the process or the thread is ever changed.
#pragma once

#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/tree.h>
#include <libxml/xinclude.h>

#include "bse/system/lazy_library.h"
#include "meta/xml/text_ref.h"

namespace XML {

class CLibXML2 : BSE::CLazyLibrary {
public:
  // Throws when the library is not installed.
  static const CLibXML2& Get();

  BSE_LAZY_SYMBOL(xmlAddChild);
  BSE_LAZY_SYMBOL(xmlAddPrevSibling);
  BSE_LAZY_SYMBOL(xmlCheckVersion);
  BSE_LAZY_SYMBOL(xmlCopyDoc);
  BSE_LAZY_SYMBOL(xmlCtxtReadIO);
  BSE_LAZY_SYMBOL(xmlDocCopyNode);
  BSE_LAZY_SYMBOL(xmlFree);
  BSE_LAZY_SYMBOL(xmlFreeDoc);
  BSE_LAZY_SYMBOL(xmlFreeNode);
  BSE_LAZY_SYMBOL(xmlFreeNs);
  BSE_LAZY_SYMBOL(xmlFreeParserCtxt);
  BSE_LAZY_SYMBOL(xmlGetNsProp);
  BSE_LAZY_SYMBOL(xmlGetProp);
  BSE_LAZY_SYMBOL(xmlHasNsProp);
  BSE_LAZY_SYMBOL(xmlHasProp);
  BSE_LAZY_SYMBOL(xmlInitParser);
  BSE_LAZY_SYMBOL(xmlIsBlankNode);
  BSE_LAZY_SYMBOL(xmlNewCDataBlock);
  BSE_LAZY_SYMBOL(xmlNewDoc);
  BSE_LAZY_SYMBOL(xmlNewDocComment);
  BSE_LAZY_SYMBOL(xmlNewDocFragment);
  BSE_LAZY_SYMBOL(xmlNewDocNode);
  BSE_LAZY_SYMBOL(xmlNewDocPI);
  BSE_LAZY_SYMBOL(xmlNewDocText);
  BSE_LAZY_SYMBOL(xmlNewNs);
  BSE_LAZY_SYMBOL(xmlNewParserCtxt);
  BSE_LAZY_SYMBOL(xmlNodeDumpOutput);
  BSE_LAZY_SYMBOL(xmlNodeGetBase);
  BSE_LAZY_SYMBOL(xmlNodeGetContent);
  BSE_LAZY_SYMBOL(xmlNodeGetLang);
  BSE_LAZY_SYMBOL(xmlNodeSetName);
  BSE_LAZY_SYMBOL(xmlOutputBufferClose);
  BSE_LAZY_SYMBOL(xmlOutputBufferCreateIO);
  BSE_LAZY_SYMBOL(xmlReconciliateNs);
  BSE_LAZY_SYMBOL(xmlReplaceNode);
  BSE_LAZY_SYMBOL(xmlSAX2CDataBlock);
  BSE_LAZY_SYMBOL(xmlSAX2Comment);
  BSE_LAZY_SYMBOL(xmlSAX2ProcessingInstruction);
  BSE_LAZY_SYMBOL(xmlSAX2Reference);
  BSE_LAZY_SYMBOL(xmlSAX2StartElementNs);
  BSE_LAZY_SYMBOL(xmlSAXVersion);
  BSE_LAZY_SYMBOL(xmlSearchNs);
  BSE_LAZY_SYMBOL(xmlSetNsProp);
  BSE_LAZY_SYMBOL(xmlUnlinkNode);
  BSE_LAZY_SYMBOL(xmlXIncludeProcessTreeFlags);

private:
  CLibXML2();
};

inline const CLibXML2& LibXML() { return CLibXML2::Get(); }

// An argument for libxml2; null stays null.
class CUtf8 {
public:
  explicit CUtf8(CTextRef text) : m_text(ToXmlText(text.GetView())), m_isNull(!text) {}
  operator const xmlChar*() const { return reinterpret_cast<const xmlChar*>(GetChars()); }
  const char* GetChars() const { return m_isNull ? nullptr : m_text.c_str(); }

private:
  std::string m_text;
  bool m_isNull;
};

inline std::string_view ViewOf(const xmlChar* text) { return text ? reinterpret_cast<const char*>(text) : ""; }

// "prefix:name" of an element or an attribute.
inline std::string GetQualifiedName(const xmlNode* node) {
  std::string name(ViewOf(node->ns ? node->ns->prefix : nullptr));
  return (name.empty() ? name : name + ':').append(ViewOf(node->name));
}

// Attributes and documents begin as nodes do.
inline xmlNode* AsNode(xmlAttr* attribute) { return reinterpret_cast<xmlNode*>(attribute); }
inline xmlNode* AsNode(xmlDoc* document) { return reinterpret_cast<xmlNode*>(document); }

}  // namespace XML
