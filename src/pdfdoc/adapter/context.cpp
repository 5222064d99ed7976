/*
 * Decides whether an adapter that was made for one graphics state can serve another.
 * `FindForContext` goes through the adapters of an object and compares each with the query, but
 * only in the groups that its content depends on. The first one without a difference is the
 * answer. If there is none, the caller makes a new adapter, and the differences go to the trace to
 * explain the duplicate. `CKeptState` is the copy of the state that an adapter keeps for these
 * comparisons.
 */
#include "pdfdoc/adapter/context.h"

#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "font/pdf/font.h"
#include "pdf/color/color_space.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {
namespace {

// `group` is a mask that is tested against a set of differences. A name may have up to 23
// characters; a longer one does not compile.
struct SGroupName {
  uint32_t group;
  char name[24];
};

// The order here is the order in which differences are named. A group that is missing still counts
// as a difference, but the trace doesn't name it.
constexpr SGroupName GroupNames[] = {
    {CGraphicsState::Flatness, "flatness tolerance"},
    {CGraphicsState::Intent, "rendering intent"},
    {CGraphicsState::BlendMode, "blend mode"},
    {CGraphicsState::OverprintMode, "overprint mode"},
    {CGraphicsState::AlphaIsShape, "alpha source"},
    {CGraphicsState::SoftMask, "soft mask"},
    {CGraphicsState::Transfer, "transfer function"},
    {CGraphicsState::Smoothness, "smoothness tolerance"},
    {CGraphicsState::FillColorSpace, "fill color space"},
    {CGraphicsState::FillColor, "fill color"},
    {CGraphicsState::FillAlpha, "fill alpha"},
    {CGraphicsState::FillOverprint, "fill overprint"},
    {CGraphicsState::StrokeColorSpace, "stroke color space"},
    {CGraphicsState::StrokeColor, "stroke color"},
    {CGraphicsState::StrokeAlpha, "stroke alpha"},
    {CGraphicsState::StrokeOverprint, "stroke overprint"},
    {CGraphicsState::StrokeAdjustment, "stroke adjust"},
    {CGraphicsState::Dash, "dash pattern"},
    {CGraphicsState::LineCap, "line cap"},
    {CGraphicsState::LineJoin, "line join"},
    {CGraphicsState::LineWidth, "line width"},
    {CGraphicsState::MiterLimit, "miter limit"},
    {CGraphicsState::CharSpacing, "character spacing"},
    {CGraphicsState::WordSpacing, "word spacing"},
    {CGraphicsState::HorizontalScaling, "horizontal scaling"},
    {CGraphicsState::Leading, "leading"},
    {CGraphicsState::FontSize, "font size"},
    {CGraphicsState::Font, "font"},
    {CGraphicsState::RenderMode, "text rendering mode"},
    {CGraphicsState::TextRise, "text rise"},
    {CGraphicsState::TextKnockout, "text knockout"},
};

void AppendToList(std::string& text, const char* name) { text.append(text.empty() ? "" : ",").append(name); }

// What keeps one adapter from serving a query. It has only flags and a pointer to a name, so that
// copies for the trace are cheap; the name must last until the trace is written.
struct SDifferences {
  SDifferences(IContextDependentResource& adapter, const SContextQuery& query)
      : groups(CompareGraphicsStates(*adapter.GetGraphicsState(), query.state, adapter.GetContextDependency())),
        knockout(adapter.IsPlainContent() && adapter.GetStoredKnockout() != query.knockout),
        other(query.findDifference ? query.findDifference(adapter) : nullptr) {}

  bool IsEmpty() const { return !groups && !knockout && !other; }
  std::string Describe() const {
    std::string text;
    DescribeGraphicsStateDifferences(text, groups);
    if (knockout) AppendToList(text, "knockout");
    if (other) AppendToList(text, other);
    return text;
  }

  uint32_t groups;
  bool knockout;
  const char* other;
};

}  // namespace

CKeptState::CKeptState(const CGraphicsState& state, PDF::CDocument* document, uint32_t reset) : CGraphicsState(state) {
  // Cleared before the reset, so that whatever `Reset` marks as set stays marked.
  ClearSetMask();
  Reset(document, reset);
  // Taken after the reset, so that the objects held are those that the state really refers to from
  // now on.
  m_held[0] = GetFill().colorSpace;
  m_held[1] = GetStroke().colorSpace;
  m_held[2] = GetText().font;
  // Last, so that no use by the constructor itself, such as the three reads above, is left in the
  // mask.
  ClearUsedMask();
}

void DescribeGraphicsStateDifferences(std::string& text, uint32_t groups) {
  for (const auto& [group, name] : GroupNames)
    if (groups & group) AppendToList(text, name);
}

void TraceUndetermined(const char* kind, int objectNumber) {
  BSE::Trace("I", TraceComponent,
             "Context dependency of %s (%d 0 obj) is requested but not yet determined. Using conservative "
             "approximation.",
             kind, objectNumber);
}

// The result belongs to the list of adapters; a caller that keeps it must hold it.
IContextDependentResource* FindForContext(const std::vector<BSE::CObjectPtr<DOC::IResource>>& adapters,
                                          const SContextQuery& query) {
  constexpr int ComparisonWork = 300;
  // Charged in advance for the whole list, even if the first adapter fits: 10 adapters cost 3000.
  // This bounds files that make ever more contexts for one object.
  BSE::CWorkLimit::Spend(ComparisonWork * std::ssize(adapters));
  std::vector<SDifferences> traced;
  for (const auto& resource : adapters) {
    // The cast is to a reference and throws for any other kind of resource, so such a list may
    // hold only context dependent ones.
    auto& adapter = dynamic_cast<IContextDependentResource&>(*resource);
    const SDifferences differences(adapter, query);
    if (differences.IsEmpty()) return &adapter;
    if (BSE::CTracer::IsEnabled()) traced.push_back(differences);
  }
  // Empty if there were no adapters yet, so that nothing was duplicated, or if tracing is off.
  if (traced.empty()) return nullptr;
  BSE::Trace("D", TraceComponent,
             "Context dependent %s (%d 0 obj) was duplicated. Differences to cached objects:", query.kind,
             query.objectNumber);
  for (const SDifferences& differences : traced)
    BSE::Trace("D", TraceComponent, "  - %s", differences.Describe().c_str());
  return nullptr;
}

}  // namespace PDFDOC
