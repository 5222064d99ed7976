// The forms that show an annotation, and what all subtypes need to draw one.
#include <cstring>

#include "bse/scoped_value.h"
#include "interactive/annotations/annotation.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_builder.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/document/document.h"

namespace PDF {

// A null name clears the state. Asking for what is already set returns before MarkModified, so the
// annotation does not count as changed.
void CAnnotation::SetAppearanceState(const char* name) {
  if (name ? EqualsName(m_state, name) : !GetAppearanceState()) return;
  m_state = name ? MakeName(name) : nullptr;
  MarkModified();
}

// While GetAppearanceToPaint is running, the form goes to its local variable instead of
// m_appearances. Painting thus neither stores anything in the annotation nor marks it for an
// update.
void CAnnotation::SetAppearance(EAppearance kind, const char* state, const CObjectPtr& form) {
  if (IsPainting()) {
    *m_painted = form;
    return;
  }
  m_appearances.Set(kind, state, form);
  MarkForUpdate();
}

void CAnnotation::ClearAppearanceStates() {
  m_appearances.ClearStates();
  MarkForUpdate();
}

const char* CAnnotation::GetAppearanceStateName(int position) const {
  const std::vector<const char*> states = GetAppearanceStates();
  // The cast turns a negative position into a huge one, so this single comparison guards both
  // ends.
  return static_cast<size_t>(position) < states.size() ? states[position] : nullptr;
}

// An existing form is returned as it is unless the caller calls it outdated. If generating then
// stores nothing, the outdated form is still what gets painted; the result is null only if there
// was none or the generator removed it.
CObjectPtr CAnnotation::GetAppearanceToPaint(bool isOutdated) {
  CObjectPtr form = GetAppearance(Normal, GetAppearanceState());
  if (form && !isOutdated) return form;
  // Has to come before GenerateAppearance, whose SetAppearance calls write through this pointer.
  // It points to a local variable and so must not stay set after the return.
  const BSE::CScopedValue painting(m_painted, &form);
  GenerateAppearance(Normal, GetAppearanceState(), true);  // one that may be faulty is better than none
  return form;
}

// Drawing.

CColorSpace* CAnnotation::GetDeviceColorSpace(int kind) const { return GetWritingColorSpace(GetDocument(), kind); }

CColorSpace* CAnnotation::GetColorSpace(const DOC::CColor& color) const {
  return IsDeviceColor(color) ? GetDeviceColorSpace(GetDeviceFamily(color)) : nullptr;
}

CObjectPtr CAnnotation::DrawForm(double width, double height, const FDraw& draw) const {
  return GetDocument() ? CFormBuilder(*GetDocument(), GetFormUse()).Draw({0, 0, width, height}, draw) : nullptr;
}

// The key must cover everything that the look depends on, because a second call with the same key
// returns the kept form without calling make.
CObjectPtr CAnnotation::GetSharedForm(const std::string& key, const std::function<CObjectPtr()>& make) const {
  CDocument* document = GetDocument();
  if (!document) return nullptr;
  if (PDF::CObject* kept = document->FindCached<PDF::CObject>(CDocument::CachedOthers, key)) return kept;
  CObjectPtr form = make();
  // A form made just for painting is handed out but not kept for others.
  if (form && !IsPainting()) document->Cache(CDocument::CachedOthers, key, form.Get());
  return form;
}

// A null form means that drawing failed: the appearance set before stays and the result is false.
// RemoveAppearance, in contrast, stores null on purpose and reports success.
bool CAnnotation::StoreAppearance(EAppearance kind, const char* state, const CObjectPtr& form) {
  if (form) SetAppearance(kind, state, form);
  return form;
}

bool CAnnotation::RemoveAppearance(EAppearance kind, const char* state) {
  SetAppearance(kind, state, nullptr);
  return true;
}

// Without a document there is nothing to draw into, which counts as success.
bool CAnnotation::Redraw() { return !GetDocument() || GenerateAppearance(Normal, nullptr, true); }

// False means that the color has no device color space. The generator is untouched then, so the
// caller can leave out the stroke.
bool CAnnotation::SetUpStroke(CContentGeneratorEx& generator, const DOC::CColor& color) const {
  CColorSpace* space = GetColorSpace(color);
  if (!space) return false;
  const CBaseAnnotBorder& border = *GetBorder();
  SetStroke(generator, space, color);
  generator.SetLineWidth(border.GetWidth());
  if (border.IsDashed()) generator.SetDash(border.GetDashes().data(), static_cast<int>(border.GetDashes().size()), 0);
  return true;
}

}  // namespace PDF
