// An RDF graph: resources, named or blank, each with a list of properties whose objects are resources or literals.
//
// The graph owns its resources, a resource its properties, a property its literal. A property does not own a resource,
// so rings cost nothing, and no node may outlive its graph.
#pragma once

#include <optional>

#include "bse/error_context.h"
#include "meta/rdf/uri_namespace_pool.h"
#include "meta/xml/ordered_map.h"

namespace RDF {

inline constexpr char16_t SyntaxNamespace[] = u"http://www.w3.org/1999/02/22-rdf-syntax-ns#";

class CGraph;
class CNode;
class CPlainLiteral;
class CProperty;
class CResource;
class CTypedLiteral;

class IVisitor {
public:
  virtual ~IVisitor() = default;
  virtual void Visit(CGraph* graph) = 0;
  virtual void Visit(CPlainLiteral* literal) = 0;
  virtual void Visit(CTypedLiteral* literal) = 0;
  virtual void Visit(CProperty* property) = 0;
  virtual void Visit(CResource* resource) = 0;
};

// What a property holds for its object.
class IObjectNode : public virtual BSE::IObject {
public:
  virtual CNode* GetNode() = 0;
};

class CNode : public BSE::CObject {
public:
  bool IsValid() const override { return m_graph; }
  virtual void Accept(IVisitor& visitor) = 0;
  virtual IObjectNode* GetObjectNode() = 0;

protected:
  explicit CNode(CGraph* graph) : m_graph(graph) {}

  CGraph* const m_graph;
};

class CLiteral : public CNode, public IObjectNode {
public:
  bool IsValid() const override { return m_graph && m_hasText; }
  IObjectNode* GetObjectNode() override { return this; }
  CNode* GetNode() override { return this; }
  CTextRef GetText() const { return m_hasText ? CTextRef(m_text) : nullptr; }
  bool TextEquals(CTextRef text) const { return GetText() == text; }

protected:
  CLiteral(CGraph* graph, CTextRef text) : CNode(graph), m_text(text.GetView()), m_hasText(text) {}

private:
  std::u16string m_text;
  bool m_hasText;
};

class CPlainLiteral final : public CLiteral {
public:
  CPlainLiteral(CGraph* graph, CTextRef text, CTextRef language)
      : CLiteral(graph, text), m_language(language.GetView()) {}
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
  CTextRef GetLang() const { return m_language.empty() ? nullptr : CTextRef(m_language); }
  bool LangEquals(CTextRef language) const { return GetLang() == language; }

private:
  std::u16string m_language;
};

class CTypedLiteral final : public CLiteral {
public:
  CTypedLiteral(CGraph* graph, CTextRef text, CUri* datatype) : CLiteral(graph, text), m_datatype(datatype) {}
  bool IsValid() const override { return CLiteral::IsValid() && m_datatype; }
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
  CUri* GetDatatype() const { return m_datatype; }

private:
  BSE::CObjectPtr<CUri> m_datatype;
};

class CProperty final : public BSE::CObject {
public:
  CProperty(CUri* predicate, CNode* object) : m_predicate(predicate) { SetObject(object); }
  bool IsValid() const override { return m_predicate && m_object; }
  void Accept(IVisitor& visitor) { visitor.Visit(this); }
  CUri* GetPredicate() const { return m_predicate; }
  CNode* GetObject() const { return m_object ? m_object->GetNode() : nullptr; }
  CNode* SetObject(CNode* node) {
    m_object = node ? node->GetObjectNode() : nullptr;
    return node;
  }

private:
  BSE::CObjectPtr<CUri> m_predicate;
  BSE::CObjectPtr<IObjectNode> m_object;
};

class CResource final : public CNode {
public:
  using CProperties = std::vector<BSE::CObjectPtr<CProperty>>;

  CResource(CUri* uri, CGraph* graph) : CNode(graph), m_uri(uri) {}
  bool IsValid() const override { return m_graph && m_uri; }  // a blank node is not
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
  IObjectNode* GetObjectNode() override;
  CUri* GetUri() const { return m_uri; }
  bool IsObject() const { return m_isObject; }  // it has been added as that of a property

  // Appends, also when the predicate is there already. Null when either argument is.
  CProperty* AddProperty(CUri* predicate, CNode* object);
  BSE::CObjectPtr<CProperty> RemoveProperty(int index);
  const CProperties& GetProperties() const { return m_properties; }
  int GetPropertyCount() const { return m_properties.size(); }
  CProperty* GetPropertyAt(int index) const {
    return unsigned(index) < m_properties.size() ? m_properties[index] : nullptr;
  }
  CNode* GetObjectOf(const CUri* predicate) const;  // of the first such property

  // Indexes; the count when there is no further one.
  int FindProperty(const CUri* predicate) const { return FindNextProperty(-1, predicate); }
  int FindNextProperty(int index, const CUri* predicate) const;
  int FindPropertyInNamespace(const CUri* ns) const { return FindNextPropertyInNamespace(-1, ns); }
  int FindNextPropertyInNamespace(int index, const CUri* ns) const;
  // Of all predicates that were ever added, in the order of their first use.
  std::vector<CUri*> GetNamespaces() const;

  int visitDepth = 0;  // for a visitor that must notice rings; 0 between walks

private:
  BSE::CObjectPtr<CUri> m_uri;
  CProperties m_properties;
  std::vector<CUri*> m_namespaces;  // may hold one several times
  BSE::CObjectPtr<IObjectNode> m_objectNode;
  bool m_isObject = false;
};

class CGraph final : public BSE::CObject, public BSE::CBasicErrorContext {
public:
  // A null pool stands for a new one.
  CGraph(CUriNamespacePool* namespacePool, BSE::IErrorContext* parent);
  CGraph(XML::CUriPool* uriPool, BSE::IErrorContext* parent) : CGraph(new CUriNamespacePool(uriPool), parent) {}

  void Accept(IVisitor& visitor) { visitor.Visit(this); }

  void SetNamespacePool(CUriNamespacePool* pool);
  CUriNamespacePool* GetNamespacePool() const { return m_names; }
  CUri* GetRdfNamespace() const { return m_rdfNamespace; }
  CUri* MakeRdfUri(CTextRef name) { return MakeUri(m_rdfNamespace, name); }
  CUri* InternNamespace(CTextRef text) { return m_names->GetUri(text); }
  CUri* MakeUri(CUri* ns, CTextRef name) { return m_names->MakeProperty(ns, name); }
  CTextRef GetLocalName(const CUri* uri) const { return m_names->GetLocalName(uri); }
  CUri* GetNamespaceOf(const CUri* uri) const { return m_names->GetNamespace(uri); }
  CTextRef GetPrefix(const CUri* ns) const { return m_names->GetPrefix(ns); }
  void SetPrefix(CUri* ns, CTextRef prefix) { m_names->SetPrefix(ns, prefix); }

  // The predicate rdf:_N of the Nth item of a container, and N from it.
  CUri* MakeMembershipUri(int64_t number) { return MakeRdfUri(u'_' + XML::ToDecimal(number)); }
  std::optional<int64_t> GetMembershipNumber(const CUri* predicate) const;

  // The resource with that URI. Without a URI, `create` makes a new blank node each time.
  CResource* GetResource(CUri* uri, bool create);
  // New literals have no reference yet.
  CPlainLiteral* CreatePlainLiteral(CTextRef text, CTextRef language) {
    return new CPlainLiteral(this, text, language);
  }
  CTypedLiteral* CreateTypedLiteral(CTextRef text, CUri* datatype) { return new CTypedLiteral(this, text, datatype); }

  // Resources and blank nodes stand in the order in which they were made. Roots are the blank nodes that are not the
  // object of a property.
  const XML::COrderedMap<CUri*, CResource>& GetResources() const { return m_resources; }
  const std::vector<BSE::CObjectPtr<CResource>>& GetBlankNodes() const { return m_blankNodes; }
  std::vector<CResource*> GetRootBlankNodes() const;

private:
  BSE::CObjectPtr<CUriNamespacePool> m_names;
  BSE::CObjectPtr<CUri> m_rdfNamespace;
  XML::COrderedMap<CUri*, CResource> m_resources;
  std::vector<BSE::CObjectPtr<CResource>> m_blankNodes;
};

// N of a name that begins with "_N"; at most 2^32.
std::optional<int64_t> ParseMembershipName(std::u16string_view name);

}  // namespace RDF
