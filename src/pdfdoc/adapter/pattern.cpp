// PDF patterns behind the abstract interfaces.
#include "doc/pattern.h"

#include "bse/system/trace.h"
#include "pdf/content/read/parameter_names.h"
#include "pdfdoc/adapter/dependent_content.h"
#include "pdfdoc/adapter/shading.h"

namespace PDFDOC {
namespace {

// The numbers are those of the PDF format. They are compared with entries that are read and
// written into new patterns, so they can't be renumbered.
enum EPatternType { TilingPatternType = 1, ShadingPatternType = 2 };
enum EPaintType { ColoredCell = 1, UncoloredCell = 2 };

// Combines the pattern's own matrix with the one that leads into another space. With the default
// space only the pattern's own matrix has an effect.
BSE::CMatrix GetPatternMatrix(const PDF::CObjectPtr& pattern, BSE::CMatrix space) {
  return space.Concat(PDF::GetMatrix(pattern["Matrix"]));
}

// Ties a pattern dictionary to one adapter of its shading. As a shading has an adapter for each
// colour space it is shown in, several of these may stand for the same dictionary.
class CShadingPattern : public CObjectAdapter, public DOC::IShadingPattern {
public:
  // The matrix is worked out once, here; a later change of the dictionary's entry does not reach
  // it.
  CShadingPattern(const PDF::CObjectPtr& object, DOC::IShading* shading, const BSE::CMatrix& space = {})
      : CObjectAdapter(object), m_matrix(GetPatternMatrix(object, space)), m_shading(shading) {}

  BSE::CMatrix GetMatrix() override { return m_matrix; }
  BSE::CObjectPtr<DOC::IShading> GetShading() override { return m_shading; }

private:
  BSE::CMatrix m_matrix;
  BSE::CObjectPtr<DOC::IShading> m_shading;
};

// A cell begins with the default state, wherever the pattern is used.
class CTilingPattern : public CContentStream<CDependentContent, DOC::ITilingPattern> {
public:
  CTilingPattern(const PDF::CObjectPtr& object, CDocument* document, const BSE::CMatrix& space = {})
      : CContentStream("tiling pattern", object, document, CGraphicsState(document), CGraphicsState::All),
        m_matrix(GetPatternMatrix(object, space)) {}

  void Finalize() override { BSE::Trace("E", TraceComponent, "TODO: Pattern::Finalize"); }
  BSE::CMatrix GetMatrix() override { return m_matrix; }
  bool IsColored() override { return !PDF::IsUncoloredPattern(m_object); }
  // A type outside 1 to 3 is traced and shown as 1, so that callers get only values that the
  // format defines. The entry itself stays as it is.
  int GetTilingType() override {
    const int type = PDF::GetInteger(m_object["TilingType"]);
    if (type >= 1 && type <= 3) return type;
    BSE::Trace("E", TraceComponent, "invalid tiling type %d", type);
    return 1;
  }
  void GetBBox(BSE::CRect& box) override { box = PDF::GetRect(m_object["BBox"]); }
  void GetStep(double& x, double& y) override {
    x = m_object["XStep"]->GetRealValue();
    y = m_object["YStep"]->GetRealValue();
  }
  bool IsKnockout() override { return false; }
  bool IsPlainContent() override { return false; }

private:
  BSE::CMatrix m_matrix;
};

}  // namespace

BSE::CObjectPtr<DOC::IPattern> CResources::GetPattern(const PDF::CObjectPtr& object, CDocument* document,
                                                      CContext context, const CDefaults& defaults,
                                                      const BSE::CMatrix& space) {
  const int type = PDF::GetInteger(object["PatternType"]), paintType = PDF::GetInteger(object["PaintType"]);
  if (type == ShadingPatternType) {
    // The shading comes before the search for a known pattern, because it decides which one fits:
    // content with other default colour spaces may get another shading adapter for the same
    // object.
    const CPtr<CShading> shading = GetShading(object["Shading"], document, context, defaults);
    if (!shading) return nullptr;
    const auto make = [&] { return BSE::MakeObject<CShadingPattern>(object, shading, space); };
    // The matrix of a moved pattern holds the place where it is used. Were it remembered, the next
    // user of the object could get it with the wrong matrix.
    if (space != BSE::CMatrix()) return make();
    // Comparing addresses is enough, since GetShading answers the same adapter for the same object
    // and space.
    const auto hasShading = [&](CShadingPattern& known) { return known.GetShading().Get() == shading.Get(); };
    return FindOrMake<CShadingPattern>(Patterns, object, hasShading, make);
  }
  if (type != TilingPatternType) {
    BSE::Trace("E", TraceComponent, "Unknown pattern type %d", type);
    return nullptr;
  }
  // Checked only now, as the paint type means nothing for a shading pattern.
  if (paintType != ColoredCell && paintType != UncoloredCell) {
    BSE::Trace("E", TraceComponent, "Unknown tiling pattern paint type %d", paintType);
    return nullptr;
  }
  const auto make = [&] { return BSE::MakeObject<CTilingPattern>(object, document, space); };
  // No further test of fitness is needed here: a cell starts from the default state, so one
  // adapter per object serves all content that does not move the pattern.
  return space == BSE::CMatrix() ? FindOrMake<CTilingPattern>(Patterns, object, make) : make();
}

BSE::CObjectPtr<DOC::ITilingPattern> CDocument::CreateTilingPattern(bool colored, int tilingType, const BSE::CRect& box,
                                                                    const BSE::CMatrix& matrix, double xStep,
                                                                    double yStep) {
  // The entries have to be complete before the adapter is made, for its constructor reads the
  // matrix back from them.
  const PDF::CObjectPtr object =
      NewContentStream({{"Type", PDF::MakeName("Pattern")},
                        {"PatternType", PDF::MakeInteger(TilingPatternType)},
                        {"PaintType", PDF::MakeInteger(colored ? ColoredCell : UncoloredCell)},
                        {"TilingType", PDF::MakeInteger(tilingType)},
                        {"BBox", PDF::CreateRectArray(box)},
                        {"Matrix", PDF::Entry::Matrix(matrix)},
                        {"XStep", PDF::MakeReal(xStep)},
                        {"YStep", PDF::MakeReal(yStep)}});
  const auto pattern = BSE::MakeObject<CTilingPattern>(object, this);
  // No content was passed in; the caller supplies it through the pattern that is returned.
  pattern->AwaitContent();
  return pattern;
}

BSE::CObjectPtr<DOC::IPattern> CDocument::CreateShadingPattern(DOC::IShading* shading, const BSE::CMatrix& matrix) {
  // The pattern has to refer to the shading's PDF object, so without one nothing is created.
  if (!GetObjectOf(shading)) return nullptr;
  // The adapter is not entered among the remembered ones; GetPattern would make its own for this
  // object.
  return new CShadingPattern(NewObject({{"Type", PDF::MakeName("Pattern")},
                                        {"PatternType", PDF::MakeInteger(ShadingPatternType)},
                                        {"Matrix", PDF::Entry::Matrix(matrix)},
                                        {"Shading", GetObjectOf(shading)}}),
                             shading);
}

}  // namespace PDFDOC
