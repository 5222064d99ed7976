// The nodes of an XML document: counted wrappers, made on demand, around a tree that libxml2 holds.
//
// A node has at most one wrapper, and a node with a parent keeps its wrapper alive: plain pointers to nodes are
// borrowed from the tree. A node without a parent lives, with all below it, as long as somebody holds its wrapper and
// its document. When a node goes, a wrapper that is still held becomes invalid and answers null, 0 or false to
// everything.
//
// Texts that nodes answer lie in one buffer of their document: each is valid until the next one is asked for.
// A document and all its nodes belong to one thread at a time.
#pragma once

#include <span>

#include "bse/error_context.h"
#include "bse/stream/stream.h"
#include "meta/xml/uri.h"

struct _xmlNode;

namespace BSE {
class CDate;
}

namespace XML {

class CDocument;
class CElement;
class IVisitor;

// An error that is reported to a node climbs to the document and gets the property "XPath" on its way: /r/a[2]/@b.
class CNode : public BSE::CObject, public BSE::IErrorContext {
public:
  enum EType {
    OtherNode,
    ElementNode,
    AttributeNode,
    TextNode,
    CDataNode,
    EntityReferenceNode,
    EntityNode,
    ProcessingInstructionNode,
    CommentNode,
    DocumentNode,
    DocumentTypeNode,
    DocumentFragmentNode,
    NotationNode
  };

  CNode(const CNode&) = delete;
  CNode& operator=(const CNode&) = delete;
  ~CNode() override;

  static CNode* FromNode(_xmlNode* node);

  bool IsValid() const override { return m_node; }
  EType GetNodeType() const;
  virtual unsigned Accept(IVisitor& visitor);

  CDocument* GetOwnerDocument() const;
  CNode* GetParentNode() const;
  CNode* GetFirstChild() const;
  CNode* GetLastChild() const;
  CNode* GetPreviousSibling() const;
  CNode* GetNextSibling() const;
  bool HasChildNodes() const;
  bool HasAttributes() const;

  // Adding takes a node of the same document out of its old place, and of a fragment it takes the children. A text that
  // comes to lie beside a text is merged into that, which is then the result. Null when the node can't go there.
  CNode* AppendChild(CNode* child);
  CNode* InsertBefore(CNode* child, CNode* reference);
  CNode* PrependChild(CNode* child);
  // Removing and replacing answer the node that has left.
  BSE::CObjectPtr<CNode> RemoveChild(CNode* child);
  BSE::CObjectPtr<CNode> ReplaceChild(CNode* newChild, CNode* oldChild);
  // A deep copy without a parent, for the given document or its own.
  BSE::CObjectPtr<CNode> CloneNode(CDocument* targetDocument = nullptr) const;

  CTextRef GetName() const;         // without a prefix
  CTextRef GetNodeName() const;     // with it; "#text", "#comment" and so on for nodes without a name
  CTextRef GetNodeValue() const;    // null for elements and documents
  CTextRef GetTextContent() const;  // with that of all nodes below
  CTextRef GetLang() const;         // its own xml:lang or that of the nearest ancestor
  bool SetLang(CTextRef language);  // of an element; null writes an empty one
  CUri* GetBaseUri() const;
  bool NameEquals(CTextRef text) const { return GetName() == text; }
  bool NodeNameEquals(CTextRef text) const { return GetNodeName() == text; }
  bool TextContentEquals(CTextRef text) const { return GetTextContent() == text; }
  bool LangEquals(CTextRef text) const { return GetLang() == text; }

  // The text content as a value. What fails leaves the value as it was.
  bool GetTextAsInt(int& value) const;
  bool GetTextAsDouble(double& value) const;
  bool GetTextAsHex(unsigned& value) const;
  bool GetTextAsBool(bool& value) const;
  bool GetTextAsBoolOr(bool otherwise) const {
    bool value;
    return GetTextAsBool(value) ? value : otherwise;
  }
  bool GetTextAsDate(BSE::CDate& value) const;
  CUri* GetTextAsUri() const;
  // Of words between spaces; the result counts those that are no numbers too.
  size_t GetTextAsIntArray(std::span<int> values) const;
  size_t GetTextAsDoubleArray(std::span<double> values) const;

  // Declares the namespaces that are used at and below this element and are not in scope.
  bool ReconcileNamespaces();
  // Reads the files that the XML names: never call it on XML from a PDF. The wrappers below become invalid.
  bool ProcessXIncludes();

  // Writes indented UTF-8, with a declaration only for a document. False when the stream did not take it all.
  [[nodiscard]] bool Serialize(BSE::IStream* stream) const;

  virtual BSE::IErrorContext* GetParentContext() const { return GetParentNode(); }
  BSE::CErrorHandler* GetErrorHandler() override { return BSE::GetErrorHandler(GetParentContext()); }
  void Report(BSE::IError* error) override;
  void ReportMessage(unsigned code, va_list arguments) override;
  void OnReport(BSE::IError* error) override;

protected:
  explicit CNode(_xmlNode* node);
  void Bind(_xmlNode* node);
  virtual void FormatErrorPath(BSE::CContextError& error);

  CTextRef Lend(const unsigned char* utf8) const;   // into the document's buffer
  CTextRef LendAndFree(unsigned char* utf8) const;  // the same for a text that libxml2 has made
  static CElement* FindElement(_xmlNode* node, _xmlNode* _xmlNode::*direction);
  static const CNode* GetReportingChild(const BSE::CContextError& error);
  static void PrependErrorStep(BSE::CContextError& error, std::u16string step);
  void Detach();  // may destroy a wrapper that nobody holds

  _xmlNode* m_node = nullptr;

private:
  friend class CDocument;
  friend class CElement;

  bool CanHold(const CNode* child) const;
  bool IsParentOf(const CNode* child) const;
  template <class Link>
  CNode* Attach(CNode* child, Link link);
};

// The concrete kinds: T::FromNode is null for a node of another kind.
template <class T, class Base = CNode>
class CNodeOfKind : public Base {
public:
  static T* FromNode(_xmlNode* node) { return dynamic_cast<T*>(CNode::FromNode(node)); }

protected:
  friend class CNode;
  explicit CNodeOfKind(_xmlNode* node) : Base(node) {}
};

class CCharacterData : public CNode {
public:
  bool IsBlank() const;  // nothing but spaces, tabs and line ends

protected:
  using CNode::CNode;
};

class CText final : public CNodeOfKind<CText, CCharacterData> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;
};

class CCData final : public CNodeOfKind<CCData, CCharacterData> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;
};

class CComment final : public CNodeOfKind<CComment> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;
};

// Its name is the target, its value the data.
class CProcessingInstruction final : public CNodeOfKind<CProcessingInstruction> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;
};

class CDocumentFragment final : public CNodeOfKind<CDocumentFragment> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;
};

}  // namespace XML
