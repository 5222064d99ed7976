/*
 * Reads and extends a path in memory one vertex at a time, and creates empty paths for a document.
 * Extractors and generators work on the path itself, not on a copy, so a vertex that is added
 * during a walk is still reached by it.
 */
#include "pdfdoc/adapter/path.h"

#include "pdfdoc/adapter/document.h"

namespace PDFDOC {
namespace {

class CVertexExtractor : public BSE::CObject, public DOC::IExtractor<BSE::CVertex> {
public:
  explicit CVertexExtractor(CPath* path) : m_path(path) {}

  void Reset() override { m_next = 0; }
  // Past the last vertex each call answers an End vertex and leaves the position alone, so asking
  // again does no harm.
  BSE::CVertex GetNext() override {
    BSE::CVertex vertex{0, 0, BSE::CVertex::End};
    if (m_next < m_path->GetStorage()->GetVertexCount()) m_path->GetVertex(m_next++, vertex);
    return vertex;
  }

private:
  BSE::CObjectPtr<CPath> m_path;
  int m_next = 0;
};

class CVertexGenerator : public BSE::CObject, public DOC::IGenerator<BSE::CVertex> {
public:
  explicit CVertexGenerator(CPath* path) : m_path(path) {}

  void Add(BSE::CVertex vertex) override { m_path->AddPoint(vertex); }

private:
  BSE::CObjectPtr<CPath> m_path;
};

}  // namespace

BSE::CObjectPtr<DOC::IExtractor<BSE::CVertex>> CPath::CreateVertexExtractor() { return new CVertexExtractor(this); }
BSE::CObjectPtr<DOC::IGenerator<BSE::CVertex>> CPath::CreateVertexGenerator() { return new CVertexGenerator(this); }

BSE::CObjectPtr<DOC::IPath> CDocument::CreatePath() { return new CPath; }

}  // namespace PDFDOC
