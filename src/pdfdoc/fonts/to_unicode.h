// A ToUnicode map, a stream or the name of a predefined one, behind the abstract interfaces.
#pragma once

#include "doc/encoding.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

class CToUnicode final : public CObjectAdapter, public DOC::IToUnicode {
public:
  explicit CToUnicode(const PDF::CObjectPtr& map, int depth = 0) : CObjectAdapter(map), m_depth(depth) {}

  // Null for an object that is no map.
  static BSE::CObjectPtr<DOC::IToUnicode> Read(const PDF::CObjectPtr& map, int depth = 0) {
    return map->IsStream() || map->IsName() ? new CToUnicode(map, depth) : nullptr;
  }

  std::string GetName() const override { return m_object->IsName() ? m_object->GetName() : ""; }

  // Maps that build on each other in a ring come to an end.
  BSE::CObjectPtr<DOC::IToUnicode> GetUseCMap() const override {
    return m_depth < MaxDepth ? Read(m_object["UseCMap"], m_depth + 1) : nullptr;
  }
  BSE::CObjectPtr<BSE::IStream> GetStream() const override { return m_object->OnGetDecodedStream(); }

private:
  static constexpr int MaxDepth = 8;

  int m_depth;
};

}  // namespace PDFDOC
