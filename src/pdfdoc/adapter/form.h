// A form XObject, with or without a transparency group.
#pragma once

#include "doc/transparency.h"
#include "pdfdoc/adapter/dependent_content.h"

namespace PDFDOC {

bool IsTransparencyGroup(const PDF::CObjectPtr& form);

class CForm final : public CContentStream<CDependentContent, DOC::ITransparencyGroup> {
public:
  // A form that inherits nothing.
  CForm(const PDF::CObjectPtr& object, CDocument* document);
  // The form as it is painted in a state, by content with these resources and this knockout.
  CForm(const PDF::CObjectPtr& object, CDocument* document, const PDF::CResources& outer, const CGraphicsState& state,
        bool knockout, const CPatternSpaces& spaces = {});

  void GetBBox(BSE::CRect& box) override;
  BSE::CMatrix GetMatrix() override;
  unsigned GetGroupFlags() override;
  BSE::CObjectPtr<DOC::IColorSpace> GetGroupColorSpace() override;

  bool IsColored() override { return true; }
  bool IsKnockout() override { return GetGroupFlags() & Knockout; }
  bool IsPlainContent() override { return !m_isGroup; }
  void BeginContent(PDF::CContentGeneratorEx& writer) override;
  CPatternSpaces GetPatternSpaces() const override { return m_patternSpaces; }
  // Whether its names mean the same when content with these resources paints it.
  bool FitsResources(const PDF::CResources& outer);
  bool FitsPatternSpaces(const CPatternSpaces& spaces);  // true until it is known to paint with what it inherits

private:
  bool m_isGroup;
  bool m_hasResources;
  CPatternSpaces m_patternSpaces;
};

}  // namespace PDFDOC
