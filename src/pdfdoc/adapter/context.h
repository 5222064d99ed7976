// Forms, tiling patterns, soft masks and Type 3 glyphs inherit the graphics state of the place where they are painted.
// Their adapters are made for one such context, and serve every other that agrees in all that the content reads.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "pdfdoc/interpreter/content.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDFDOC {

// What a transparency group and a pattern cell don't inherit.
inline constexpr uint32_t TransparencyParameters = CGraphicsState::BlendMode | CGraphicsState::FillAlpha |
                                                   CGraphicsState::StrokeAlpha | CGraphicsState::AlphaIsShape |
                                                   CGraphicsState::SoftMask;

// A state that is kept beyond the page that it comes from: it holds its colour spaces and its font.
class CKeptState : public CGraphicsState {
public:
  // All parameters count as inherited, but for the groups of `reset`, which get their defaults.
  CKeptState(const CGraphicsState& state, PDF::CDocument* document, uint32_t reset);

private:
  BSE::CObjectPtr<BSE::IObject> m_held[3];
};

// Appends the names of the groups, with commas between them.
void DescribeGraphicsStateDifferences(std::string& text, uint32_t groups);
// That a dependency is asked for before the content has been read to its end.
void TraceUndetermined(const char* kind, int objectNumber);

struct SContextQuery {
  const char* kind;  // of resource, for traces
  int objectNumber;
  const CGraphicsState& state;
  bool knockout = false;
  // Anything else in which an adapter may differ: the name of that, or null when it agrees.
  std::function<const char*(IContextDependentResource&)> findDifference = nullptr;
};

// The first of the adapters of an object that serves the context; null, with a trace of why, when none does.
IContextDependentResource* FindForContext(const std::vector<BSE::CObjectPtr<DOC::IResource>>& adapters,
                                          const SContextQuery& query);

// The adapter that serves the context; when there is none, one from `make` joins the adapters.
template <class T, class Make>
BSE::CObjectPtr<T> FindOrMakeForContext(std::vector<BSE::CObjectPtr<DOC::IResource>>& adapters,
                                        const SContextQuery& query, Make make) {
  if (IContextDependentResource* known = FindForContext(adapters, query)) return dynamic_cast<T*>(known);
  BSE::CObjectPtr<T> adapter = make();
  if (adapter) adapters.emplace_back(adapter);
  return adapter;
}

}  // namespace PDFDOC
