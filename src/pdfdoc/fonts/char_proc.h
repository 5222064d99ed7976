// The procedure of one glyph of a Type 3 font behind the abstract interfaces.
#pragma once

#include "doc/font.h"
#include "pdfdoc/adapter/dependent_content.h"

namespace PDFDOC {

class CCharProc final : public CContentStream<CDependentContent, DOC::ICharProc> {
public:
  // A procedure that is read, with the resources and the box of its font.
  CCharProc(const char* name, const PDF::CObjectPtr& stream, const PDF::CResources& resources, CDocument* document,
            const CGraphicsState& state, bool knockout, const BSE::CRect& fontBox);
  // A procedure that is to be written. The resources outlive it.
  CCharProc(const char* name, const PDF::CObjectPtr& stream, PDF::CResources& resources, CDocument* document,
            bool colored, const BSE::CRect& box, double width);

  const std::string& GetGlyphName() const { return m_name; }
  void GetName(std::string& name) override { name = m_name; }
  bool IsColored() override { return m_isColored; }
  double GetWidth() override { return m_width; }
  void GetBBox(BSE::CRect& box) override { box = m_box; }

  PDF::CResources* GetResources(bool create) override;
  BSE::CMatrix GetMatrix() override { return {}; }
  bool IsKnockout() override { return GetStoredKnockout(); }
  bool IsPlainContent() override { return true; }
  void BeginContent(PDF::CContentGeneratorEx& writer) override;

private:
  std::string m_name;
  PDF::CResources* m_sharedResources = nullptr;
  bool m_isColored = false;
  double m_width = 0;
  BSE::CRect m_box;
};

}  // namespace PDFDOC
