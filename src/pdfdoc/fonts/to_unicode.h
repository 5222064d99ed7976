// The stream of a ToUnicode map behind the abstract interfaces.
#pragma once

#include "doc/encoding.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

class CToUnicode final : public CObjectAdapter, public DOC::IToUnicode {
public:
  explicit CToUnicode(const PDF::CObjectPtr& stream, int depth = 0) : CObjectAdapter(stream), m_depth(depth) {}

  // Maps that build on each other in a ring come to an end.
  BSE::CObjectPtr<DOC::IToUnicode> GetUseCMap() const override {
    const PDF::CObjectPtr base = m_object["UseCMap"];
    return base->IsStream() && m_depth < MaxDepth ? new CToUnicode(base, m_depth + 1) : nullptr;
  }
  BSE::CObjectPtr<BSE::IStream> GetStream() const override { return m_object->OnGetDecodedStream(); }

private:
  static constexpr int MaxDepth = 8;

  int m_depth;
};

}  // namespace PDFDOC
