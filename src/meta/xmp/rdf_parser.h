// Turns an RDF graph into XMP values. What is RDF but no XMP is reported to the graph, and dropped or made to fit.
#pragma once

#include <unordered_set>

#include "meta/rdf/graph.h"
#include "meta/xmp/meta.h"

namespace XMP {

class CRdfParser : private RDF::IVisitor {
public:
  // `strict` also reports what costs nothing; from level 4 on an odd namespace is then a warning. The result uses the
  // graph's URI pool. Null for a graph that would unfold out of all proportion.
  BSE::CObjectPtr<CMeta> Parse(RDF::CGraph* graph, unsigned level, BSE::IErrorContext* parentContext, bool strict);
  bool HasProblems() const { return m_hasProblems; }  // the result does not say all that the graph did

private:
  // For what the graph does not spell out: resources that are referred to again, and numbers that arrays leave out.
  static constexpr int64_t MostUnfoldedBytes = 32 << 20, BytesOfNode = 256;
  static constexpr size_t LongestGap = 65536;

  void Visit(RDF::CGraph* graph) override;
  void Visit(RDF::CPlainLiteral* literal) override;
  void Visit(RDF::CTypedLiteral* literal) override;
  void Visit(RDF::CProperty* property) override;
  void Visit(RDF::CResource* resource) override;

  void CheckNamespaces();
  void ReadTopLevel(RDF::CResource* resource);
  CNodePtr ReadValue(RDF::CNode* node);
  CNodePtr CreateContainer(const RDF::CResource* resource);
  void ReadProperties(RDF::CResource* resource, CNode* target, bool areQualifiers);
  CLiteral* SetLiteral(CTextRef text, CTextRef language);
  void SetField(CStructure* structure, const CUri* predicate, CNode* value);
  void SetItem(CArray* array, const CUri* predicate, CNode* value);
  void ReportName(unsigned code, const CUri* uri);
  void ReportProblem(unsigned code);
  bool IsOutOfProportion() const { return m_unfoldedBytes > MostUnfoldedBytes; }

  RDF::CGraph* m_graph = nullptr;
  const CUri *m_rdfType = nullptr, *m_rdfValue = nullptr;
  unsigned m_level = 0;
  bool m_isStrict = false;
  BSE::CObjectPtr<CMeta> m_meta;
  CNodePtr m_value;           // of the last visit
  CNode* m_target = nullptr;  // takes the properties that are visited
  bool m_takesQualifiers = false;
  std::unordered_set<const RDF::CResource*> m_seen;  // only those with a name can be met again
  bool m_isRepeating = false;
  int m_depth = 0;
  int64_t m_unfoldedBytes = 0;
  bool m_hasProblems = false;
};

}  // namespace XMP
