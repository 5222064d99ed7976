// A path in memory behind the abstract interfaces. It has no PDF object: content holds it vertex by vertex.
#pragma once

#include "doc/path.h"

namespace PDFDOC {

class CPath final : public BSE::CObject, public DOC::IPath {
public:
  CPath() = default;
  explicit CPath(BSE::CPath path) : m_path(std::move(path)) {}

  // Both keep the path alive.
  BSE::CObjectPtr<DOC::IExtractor<BSE::CVertex>> CreateVertexExtractor() override;
  BSE::CObjectPtr<DOC::IGenerator<BSE::CVertex>> CreateVertexGenerator() override;
  BSE::CPath* GetStorage() override { return &m_path; }
  void Finalize() override {}

  void AddPoint(const BSE::CVertex& vertex) { m_path.AddPoint(vertex); }
  int GetVertex(int index, BSE::CVertex& vertex) const { return m_path.GetVertex(index, vertex); }

private:
  BSE::CPath m_path;
};

}  // namespace PDFDOC
