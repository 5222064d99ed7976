// An XML document: parsed from a stream or made empty. It makes and, in the end, frees all its nodes (see node.h).
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "meta/xml/element.h"

namespace XML {

// How deep the elements of a parsed document may lie within each other: every walk recurses.
inline constexpr int MaxElementNesting = 256;
// Of its text and, roughly, its tree: a few packed kilobytes must not ask for all memory.
inline constexpr int64_t MostDocumentBytes = int64_t(256) << 20;

class CDocument final : public CNodeOfKind<CDocument> {
public:
  enum EParseOptions : unsigned {
    RefuseDocumentType = 1,
    IgnoreDeclaredEncoding = 2  // for a text that has been converted to UTF-8
  };

  // Without a pool the document makes its own. The context may be null and is not owned.
  explicit CDocument(CUriPool* uriPool = nullptr, BSE::IErrorContext* parentContext = nullptr);

  // Parses from the stream's position on, and reads nothing else: no file, no network. XML that is malformed, uses
  // entities of its own or is out of proportion is reported and leaves the document invalid. `documentUri` (may be
  // null) is the base of relative references; `keepBlanks` keeps the white space between elements.
  CDocument(BSE::IStream* stream, const CUri* documentUri, bool keepBlanks, CUriPool* uriPool,
            BSE::IErrorContext* parentContext, unsigned options = 0);
  ~CDocument() override;

  unsigned Accept(IVisitor& visitor) override;
  CElement* GetDocumentElement() const;
  CTextRef GetEncoding() const;  // as declared
  bool EncodingEquals(CTextRef text) const { return GetEncoding() == text; }
  CUriPool* GetUriPool() const { return m_uriPool; }
  CUri* InternUri(CTextRef text) { return m_uriPool->Intern(text); }

  // New nodes have no parent and no reference yet: attach them or hold them. Characters that XML can't hold are
  // replaced.
  CElement* CreateElement(CTextRef name) { return CreateElement(nullptr, name); }
  CElement* CreateElement(CNamespaceDecl* declaration, CTextRef name);
  CElement* CreateElementNS(CUri* uri, CTextRef prefix, CTextRef name);  // declares the namespace on it
  CDocumentFragment* CreateDocumentFragment();
  CText* CreateTextNode(CTextRef text);
  CComment* CreateComment(CTextRef text);
  CProcessingInstruction* CreateProcessingInstruction(CTextRef target, CTextRef data);
  CCData* CreateCDataSection(CTextRef text);
  CCData* CreateCDataSection(const char* utf8);

  BSE::IErrorContext* GetParentContext() const override { return m_parentContext; }
  void SetParentContext(BSE::IErrorContext* context) { m_parentContext = context; }

private:
  friend class CElement;
  friend class CNode;
  friend class CNSNode;

  CDocument(_xmlNode* node, CUriPool* uriPool, BSE::IErrorContext* parentContext);

  void FormatErrorPath(BSE::CContextError& error) override;
  // From 1 among the siblings of the same name; 0 when there are no others.
  int GetPositionAmongNamesakes(const _xmlNode* element);
  void TreeChanged();

  // What comes before libxml2 frees a node. With `retire` the declarations of elements are taken off them and kept.
  void Unbind(_xmlNode* node, bool retire);
  void UnbindChildren(_xmlNode* node, bool retire);
  static void Unbind(_xmlNs* ns);
  void Retire(_xmlNs* ns);
  void FreeDetached(_xmlNode* node);

  BSE::CObjectPtr<CUriPool> m_uriPool;
  BSE::IErrorContext* m_parentContext;
  std::u16string m_scratch;
  std::unordered_set<_xmlNode*> m_detached;  // nodes without a parent; each has a wrapper
  std::vector<_xmlNs*> m_retired;            // their element is gone, but nodes elsewhere may still use them
  std::unordered_map<const _xmlNode*, int> m_positions;
};

}  // namespace XML
