/*
 * Adapts form XObjects, and creates new ones that carry a transparency group. How a form looks can
 * depend on the content that paints it, so GetForm chooses an adapter by graphics state, knockout,
 * resources and pattern spaces as well as by object; the Fits methods decide on the last two. A
 * created group starts from a reset state that depends on no context, and waits for its content.
 */
#include "pdfdoc/adapter/form.h"

#include "pdf/color/color_space.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/object/values.h"

namespace PDFDOC {

bool IsTransparencyGroup(const PDF::CObjectPtr& form) { return PDF::EqualsName(form["Group"]["S"], "Transparency"); }

CForm::CForm(const PDF::CObjectPtr& object, CDocument* document)
    : CForm(object, document, {}, CGraphicsState(document), false) {
  GetGraphicsState()->Reset(document, CGraphicsState::All);
  SetContextDependency(0);
}

// The base is built before m_isGroup has its value, so the initialiser asks IsTransparencyGroup
// again instead of reading the member.
CForm::CForm(const PDF::CObjectPtr& object, CDocument* document, const PDF::CResources& outer,
             const CGraphicsState& state, bool knockout, const CPatternSpaces& spaces)
    : CContentStream("form xobject", object, document, state, IsTransparencyGroup(object) ? TransparencyParameters : 0,
                     knockout, outer),
      m_isGroup(IsTransparencyGroup(object)),
      m_hasResources(object["Resources"]),
      m_patternSpaces(spaces) {}

void CForm::GetBBox(BSE::CRect& box) { box = PDF::GetRect(m_object["BBox"]); }

BSE::CMatrix CForm::GetMatrix() { return PDF::GetMatrix(m_object["Matrix"]); }

unsigned CForm::GetGroupFlags() {
  if (!m_isGroup) return GetStoredKnockout() ? Knockout : 0u;
  const PDF::CObjectPtr group = m_object["Group"];
  return (group["I"]->GetBooleanValue() ? Isolated : 0u) | (group["K"]->GetBooleanValue() ? Knockout : 0u);
}

BSE::CObjectPtr<DOC::IColorSpace> CForm::GetGroupColorSpace() {
  return m_document->GetColorSpace(PDF::CColorSpace::Create(m_document, m_object["Group"]["CS"]),
                                   m_document->GetErrorContext());
}

void CForm::BeginContent(PDF::CContentGeneratorEx& writer) { writer.InvalidateGraphicsState(m_isGroup); }

bool CForm::FitsResources(const PDF::CResources& outer) {
  // Without resources of its own the form finds its names in those of the painting content, so the
  // comparison is left to the base class.
  if (!m_hasResources) return CDependentContent::FitsResources(outer);
  // The default colour spaces that a form lacks are those of the content that paints it.
  return PDF::CDefaultColorSpaces(m_document, PDF::CResources::OfForm(m_object, outer)) ==
         PDF::CDefaultColorSpaces(m_document, PDF::CResources::OfForm(m_object, GetOuterResources()));
}

bool CForm::FitsPatternSpaces(const CPatternSpaces& spaces) {
  // While it isn't determined what the form uses, no bit is set and any pattern spaces fit.
  // Afterwards only the colours that are used count: with just FillColor set, a different stroke
  // space at index 1 does no harm.
  const uint32_t used = IsDetermined() ? GetContextDependency() : 0;
  return (!(used & CGraphicsState::FillColor) || spaces[0] == m_patternSpaces[0]) &&
         (!(used & CGraphicsState::StrokeColor) || spaces[1] == m_patternSpaces[1]);
}

BSE::CObjectPtr<CForm> CResources::GetForm(const PDF::CObjectPtr& object, CDocument* document,
                                           const PDF::CResources& outer, const CGraphicsState& state, bool knockout,
                                           const CPatternSpaces& spaces) {
  if (!object->IsStream()) return nullptr;
  // Names the first thing that differs, resources before pattern spaces, or gives null when the
  // adapter fits. The cast relies on the adapters kept under Forms being CForm objects.
  const auto findDifference = [&](IContextDependentResource& adapter) {
    auto& form = static_cast<CForm&>(adapter);
    return !form.FitsResources(outer) ? "resources" : !form.FitsPatternSpaces(spaces) ? "pattern space" : nullptr;
  };
  return FindOrMakeForContext<CForm>(GetAdapters(Forms, object),
                                     {"form", object->GetObjNumber(), state, knockout, findDifference},
                                     [&] { return new CForm(object, document, outer, state, knockout, spaces); });
}

BSE::CObjectPtr<DOC::ITransparencyGroup> CDocument::CreateTransparencyGroup(const BSE::CRect& box,
                                                                            const BSE::CMatrix& matrix,
                                                                            DOC::IColorSpace* space, unsigned flags) {
  const PDF::CObjectPtr group =
      PDF::MakeDictionary({{"S", PDF::MakeName("Transparency")},
                           {"CS", GetObjectOf(space)},
                           {"I", PDF::Entry::Flag(flags & DOC::ITransparencyGroup::Isolated)},
                           {"K", PDF::Entry::Flag(flags & DOC::ITransparencyGroup::Knockout)}});
  const auto form = BSE::MakeObject<CForm>(
      PDF::AddEntries(CreateFormXObject(box), {{"Matrix", PDF::Entry::Matrix(matrix)}, {"Group", group}}), this);
  form->AwaitContent();
  return form;
}

}  // namespace PDFDOC
