/*
 * Pulls operators one at a time and turns each into a change of the current state or into an
 * element that hangs below that state; GetNext loops until one yields an element. A stack of
 * frames says where operators come from: the bottom frame reads the source, while those above are
 * expanded forms whose operators were read in advance. Reset has to come first, as it creates both
 * the operator extractor and the bottom frame.
 */
#include "edit/elements/content_extractor.h"

#include <algorithm>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/limits.h"
#include "edit/elements/text_element.h"
#include "pdf/color/default_color_spaces.h"
#include "pdf/content/read/content_errors.h"
#include "pdfdoc/adapter/content_stream.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDF::Edit {

namespace {

bool Paints(const DOC::CPaintState& state) { return state.fill.IsPresent() || state.stroke.IsPresent(); }

// Patterns and soft masks are placed from the space in which their content begins.
bool NeedsStartSpace(const DOC::CPaint& paint) { return paint.pattern || paint.transparency.softMask; }
bool NeedsStartSpace(const DOC::CPaintState& state) {
  return NeedsStartSpace(state.fill) || NeedsStartSpace(state.stroke);
}
// A form also counts when the graphics state it depends on brings in a pattern or soft mask,
// though the operation itself shows none.
bool NeedsStartSpace(const DOC::CFormOperation& form) {
  auto* dependent = dynamic_cast<PDFDOC::IContextDependentResource*>(form.form.Get());
  if (form.transparency.softMask || !dependent) return form.transparency.softMask;
  const PDFDOC::CGraphicsState inherited = *dependent->GetGraphicsState();  // reading marks a record
  return inherited.GetFill().pattern || inherited.GetStroke().pattern || inherited.GetRendering().softMask;
}
bool NeedsStartSpace(const DOC::COperator& op) {
  if (const auto* path = op.Get<DOC::CPathPaint>()) return NeedsStartSpace(*path);
  if (const auto* mask = op.Get<DOC::CImageMaskOperation>()) return NeedsStartSpace(mask->paint);
  if (const auto* image = op.Get<DOC::CImageOperation>()) return image->transparency.softMask;
  if (const auto* form = op.Get<DOC::CFormOperation>()) return NeedsStartSpace(*form);
  if (const auto* shading = op.Get<DOC::CShadingOperation>()) return shading->transparency.softMask;
  const auto* text = op.Get<DOC::CTextRunList>();
  return text && std::ranges::any_of(text->runs, [](const auto& run) { return NeedsStartSpace(*run); });
}

PDF::CDefaultColorSpaces GetDefaultColorSpaces(DOC::IContentStream* content) {
  auto* own = dynamic_cast<PDFDOC::CContentBase*>(content);
  return own ? PDF::CDefaultColorSpaces(own->GetDocument(), *own->GetResources(false)) : PDF::CDefaultColorSpaces();
}

template <class Element, class... Rest>
CElementPtr MakeElement(CElementState* parent, DOC::COperator op, Rest... rest) {
  return new Element(BSE::MakeObject<CElementStateTerminal>(parent), std::move(op), rest...);
}

}  // namespace

CContentExtractor::CContentExtractor(DOC::IContentStream* source, bool expandForms, CTextHelperCache* cache,
                                     BSE::IErrorContext* context, CElementState* baseState)
    : m_source(source),
      m_cache(cache),
      m_context(context),
      m_baseState(baseState ? baseState : new CElementStateCtm(nullptr, {})),
      m_expandsForms(expandForms) {}

void CContentExtractor::Reset() {
  if (!m_operators && m_source) m_operators = m_source->CreateOperatorExtractor(m_context);
  if (m_operators) m_operators->Reset();
  m_frames.clear();
  m_frames.push_back({m_baseState, m_baseState});
  m_expanded = 0;
}

CElementPtr CContentExtractor::GetNext() {
  if (!m_operators) return nullptr;
  for (DOC::COperator op; (op = NextOperator()).GetType() != DOC::COperator::None;)
    if (CElementPtr element = Interpret(std::move(op))) return element;
  return nullptr;
}

// Finished forms are dropped before the next operator is fetched. Saves left open in a form go
// with its frame, and the frame below still has the state in which the form was shown.
DOC::COperator CContentExtractor::NextOperator() {
  while (m_frames.size() > 1 && m_frames.back().operators.empty()) m_frames.pop_back();
  if (m_frames.size() == 1) return m_operators->GetNext();
  DOC::COperator op = std::move(m_frames.back().operators.front());
  m_frames.back().operators.pop_front();
  return op;
}

CElementPtr CContentExtractor::Interpret(DOC::COperator op) {
  switch (op.GetType()) {
    case DOC::COperator::Save:
      m_frames.back().saved.push_back(Current());
      return nullptr;
    case DOC::COperator::Restore:
      Restore();
      return nullptr;
    case DOC::COperator::Concat:
      // A new state is put below the old one, which stays unchanged because saved states and
      // earlier elements may still refer to it.
      Current() = new CElementStateCtm(Current(), *op.Get<BSE::CMatrix>());
      return nullptr;
    case DOC::COperator::Path:
      return TakePath(std::move(op));
    case DOC::COperator::Text:
      return TakeText(std::move(op));
    case DOC::COperator::Image:
      return MakeElement<CImageElement>(Current(), std::move(op), m_context);
    case DOC::COperator::ImageMask:
      return MakeElement<CImageMaskElement>(Current(), std::move(op), m_context);
    case DOC::COperator::Shading:
      return MakeElement<CShadingElement>(Current(), std::move(op), m_context);
    case DOC::COperator::Form:
      // Null here does not end anything: GetNext goes on with the operators of the frame just
      // pushed.
      if (Expand(*op.Get<DOC::CFormOperation>())) return nullptr;
      return MakeElement<CGroupElement>(Current(), std::move(op), m_context);
    default:
      BSE::ReportError(m_context, new BSE::CError(BSE::Code::FeatureNotImplemented, "feature", "unknown operator"));
      return nullptr;
  }
}

void CContentExtractor::Restore() {
  SFrame& frame = m_frames.back();
  if (frame.saved.empty()) {
    // A surplus restore falls back to the base of this frame. In an expanded form that keeps the
    // form's matrix and clip, and the saves of the frames below stay out of reach.
    frame.current = frame.base;
    return BSE::ReportError(m_context, new BSE::CError(StateStackOverflow));
  }
  frame.current = std::move(frame.saved.back());
  frame.saved.pop_back();
}

// What clips is not painted under its own clip. The element comes first among the children of the state.
CElementPtr CContentExtractor::TakePath(DOC::COperator op) {
  DOC::CPathPaint& path = *op.Get<DOC::CPathPaint>();
  const bool clips = std::exchange(path.clip, false);
  const CElementPtr element = Paints(path) ? MakeElement<CPathElement>(Current(), std::move(op), m_context) : nullptr;
  if (clips) Current() = new CElementStateClipPath(Current(), path);
  return element;
}

CElementPtr CContentExtractor::TakeText(DOC::COperator op) {
  auto& runs = op.Get<DOC::CTextRunList>()->runs;
  DOC::CTextRunList clipping;
  for (const auto& run : runs)
    if (run->clip) clipping.runs.push_back(std::make_unique<DOC::CTextRun>(*run));
  // The copies are made first, as this thins the list. Of run A that fills, B that fills and
  // clips, and C that only clips, the copies are B and C; the element keeps A and B, with the flag
  // cleared.
  std::erase_if(runs, [](const auto& run) { return run->clip && !Paints(*run); });
  for (const auto& run : runs) run->clip = false;
  const CElementPtr element =
      runs.empty() ? nullptr : MakeElement<CTextElement>(Current(), std::move(op), m_cache.Get(), m_context);
  if (!clipping.runs.empty()) Current() = new CElementStateClipText(Current(), clipping);
  return element;
}

bool CContentExtractor::Expand(const DOC::CFormOperation& form) {
  // The bottom frame counts as well, so MaxNesting forms can be open at once.
  if (!m_expandsForms || !CGroupElement::CanInline(form) || m_frames.size() > BSE::MaxNesting) return false;
  if (std::ranges::any_of(m_frames, [&](const SFrame& frame) { return frame.form.Get() == form.form.Get(); }))
    return false;
  // Device colors in a form go through its own default color spaces; moved into the source they
  // would follow those of the source.
  if (GetDefaultColorSpaces(form.form) != GetDefaultColorSpaces(m_source)) return false;
  std::deque<DOC::COperator> operators;
  // Nothing is pushed until the whole form has been read, so a refusal leaves the current state
  // alone and the form can still become a group element.
  if (!ReadPlainForm(*form.form, operators)) return false;
  BSE::CRect box;
  form.form->GetBBox(box);
  const auto outline = BSE::MakeObject<CPath>();
  outline->GetStorage()->AddRect(box);
  // The box is given in the form's space, so its clip goes below the matrix. Neither changes the
  // current state of the frame below, which makes a save and restore around the form needless.
  const CStatePtr placed = new CElementStateCtm(Current(), form.form->GetMatrix());
  const CStatePtr clipped = new CElementStateClipPath(placed, DOC::EvenOdd, outline);
  m_frames.push_back({.base = clipped, .current = clipped, .form = form.form, .operators = std::move(operators)});
  return true;
}

bool CContentExtractor::ReadPlainForm(DOC::ITransparencyGroup& form, std::deque<DOC::COperator>& operators) {
  constexpr int MostExpanded = 1 << 20;  // a few forms that each show the next one twice would have no end
  // The limit is tested only before a form: the one that crosses it is still read on, and later
  // ones stay groups. Operators read from refused forms count too.
  const auto extractor = m_expanded < MostExpanded ? form.CreateOperatorExtractor(m_context) : nullptr;
  if (!extractor) return false;
  extractor->Reset();
  for (DOC::COperator op; (op = extractor->GetNext()).GetType() != DOC::COperator::None; ++m_expanded) {
    if (NeedsStartSpace(op)) return false;
    operators.push_back(std::move(op));
  }
  return !extractor->HasStoppedEarly();
}

}  // namespace PDF::Edit
