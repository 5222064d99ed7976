/*
 * Shows the shadings of a PDF through the abstract interfaces and creates new ones. Reading
 * settles the colour space first, looks for an adapter already made in it, and else chooses a
 * class by the shading type. Geometry and ranges are not kept in the adapters but read from the
 * dictionary at each call, so that what a setter writes shows at once. Creating goes from values
 * to a dictionary, and answers null if the colour space has no PDF object to refer to.
 */
#include "pdfdoc/adapter/shading.h"

#include "bse/error_codes.h"
#include "pdf/color/color_array.h"
#include "pdf/color/color_space.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/adapter/function.h"
#include "pdfdoc/adapter/image.h"

namespace PDFDOC {
namespace {

// The values are the format's shading types 1 to 7. Their order matters too: the test for meshes
// and the check in GetShading are ranges.
enum EShadingType { FunctionBased = 1, Axial, Radial, FreeFormMesh, LatticeMesh, CoonsMesh, TensorMesh };

bool IsMeshType(int type) { return type >= FreeFormMesh && type <= TensorMesh; }

PDF::CObjectPtr MakeReals(std::initializer_list<double> values) { return PDF::MakeRealArray(values); }

class CFunctionBasedShading : public CShading, public DOC::IFunctionBasedShading {
public:
  using CShading::CShading;

  void GetDomain(BSE::CRect& domain) const override {
    // The format puts both x limits before the y limits, unlike in a rectangle: [0 2 0 5] gives x
    // from 0 to 2 and y from 0 to 5. Limits that are missing fall back to the unit square.
    const PDF::CObjectPtr values = m_object["Domain"];
    domain.x1 = PDF::GetReal(values[0], 0);
    domain.x2 = PDF::GetReal(values[1], 1);
    domain.y1 = PDF::GetReal(values[2], 0);
    domain.y2 = PDF::GetReal(values[3], 1);
  }
  BSE::CMatrix GetMatrix() const override { return PDF::GetMatrix(m_object["Matrix"]); }
  DOC::IFunction* GetFunction() const override { return m_function; }
};

// Serves axial and radial shadings, which differ in the layout of their coordinates: two points,
// or two points each followed by a radius.
class CGradientShading : public CShading, public DOC::IGradientShading {
public:
  using CShading::CShading;

  int GetShadingType() const override { return PDF::GetInteger(m_object["ShadingType"]); }
  DOC::IFunction* GetFunction() const override { return m_function; }
  void GetCoords(BSE::CPoint& start, BSE::CPoint& end) const override {
    // In a radial shading the start radius comes between the points. [10 20 5 30 40 8] gives the
    // points (10, 20) and (30, 40) and the radii 5 and 8; an axial one has its second point at
    // index 2.
    const int second = GetShadingType() == Radial ? 3 : 2;
    start = {GetCoordinate(0), GetCoordinate(1)};
    end = {GetCoordinate(second), GetCoordinate(second + 1)};
  }
  void GetRadii(double& start, double& end) const override {
    // For an axial shading both values stay as the caller has set them.
    if (GetShadingType() != Radial) return;
    start = GetCoordinate(2);
    end = GetCoordinate(5);
  }
  void GetDomain(double& t0, double& t1) const override {
    t0 = PDF::GetReal(m_object["Domain"][0], 0);
    t1 = PDF::GetReal(m_object["Domain"][1], 1);
  }
  void GetExtend(bool& start, bool& end) const override {
    start = m_object["Extend"][0]->GetBooleanValue();
    end = m_object["Extend"][1]->GetBooleanValue();
  }

private:
  double GetCoordinate(int index) const { return m_object["Coords"][index]->GetRealValue(); }
};

// The object is a stream whose data are the vertices. The function is optional here: with one, a
// vertex carries a single parameter in place of a colour.
class CMeshShading : public CShading, public DOC::IMeshShading {
public:
  using CShading::CShading;

  int GetShadingType() const override { return PDF::GetInteger(m_object["ShadingType"]); }
  int GetBitsPerCoordinate() const override { return PDF::GetInteger(m_object["BitsPerCoordinate"]); }
  int GetBitsPerComponent() const override { return PDF::GetInteger(m_object["BitsPerComponent"]); }
  int GetBitsPerFlag() const override { return PDF::GetInteger(m_object["BitsPerFlag"]); }
  int GetVerticesPerRow() const override { return PDF::GetInteger(m_object["VerticesPerRow"]); }
  DOC::IFunction* GetFunction() const override { return m_function; }
  // Only the stream's filters are undone. The vertices are still packed, to be taken apart by the
  // bit counts above and the ranges of GetDecode.
  BSE::CObjectPtr<BSE::IStream> GetVertexStream() const override { return m_object->OnGetDecodedStream(); }
  bool GetDecode(BSE::CPoint& minimum, BSE::CPoint& maximum, DOC::CColor& minimumColor,
                 DOC::CColor& maximumColor) const override {
    const PDF::CObjectPtr decode = m_object["Decode"];
    // Without the array the four results stay untouched.
    if (!decode->IsArray()) return false;
    // Pairs of minimum and maximum, x first: [0 100 0 50 ...] gives the corners (0, 0) and (100,
    // 50).
    minimum = {decode[0]->GetRealValue(), decode[2]->GetRealValue()};
    maximum = {decode[1]->GetRealValue(), decode[3]->GetRealValue()};
    // The colour ranges start at index 4. Four components without a function take indexes 4 to 11;
    // with a function there is just the parameter's pair, at 4 and 5.
    ReadRanges(decode, 4, m_function ? 1 : m_colorSpace->GetNumberOfComponents(), minimumColor, maximumColor);
    return true;
  }

  // Creating a mesh takes no row length, so a lattice mesh needs this call afterwards.
  void SetVerticesPerRow(int count) override { m_object->AddEntry("VerticesPerRow", PDF::MakeInteger(count)); }
  void SetFunction(DOC::IFunction* function) override {
    // The dictionary needs a PDF object to refer to, which only the module's own functions have.
    // Null fails the cast as well and throws.
    const auto* own = dynamic_cast<CFunction*>(function);
    if (!own) BSE::Throw(BSE::UnknownError);
    // Member and entry change together. The member also decides how many colour ranges GetDecode
    // reads.
    m_function = function;
    m_object->AddEntry("Function", own->GetObject());
  }
  void SetDecode(BSE::CPoint minimum, BSE::CPoint maximum, const DOC::CColor& minimumColor,
                 const DOC::CColor& maximumColor) override {
    // The same order as GetDecode expects: both x limits, both y limits, then the colour ranges.
    m_object->AddEntry(
        "Decode", AppendRanges(MakeReals({minimum.x, maximum.x, minimum.y, maximum.y}), minimumColor, maximumColor));
  }
};

}  // namespace

bool CShading::GetBackground(DOC::CColor& color) const {
  const PDF::CObjectPtr background = m_object["Background"];
  if (!background->IsArray()) return false;
  color = PDF::GetColorFromArray(background);
  // Whatever the length of the array, the colour ends up with as many components as the space has.
  color.SetCount(m_colorSpace->GetNumberOfComponents());
  return true;
}

bool CShading::GetBBox(BSE::CRect& box) const {
  const PDF::CObjectPtr array = m_object["BBox"];
  // Without an array the caller's box is left alone, and the result is false.
  if (array->IsArray()) box = PDF::GetRect(array);
  return array->IsArray();
}

void CShading::SetBackground(const DOC::CColor& color) {
  m_object->AddEntry("Background", PDF::CreateColorArray(color));
}

void CShading::SetAntiAlias(bool antiAlias) {
  PDF::SetOrDeleteEntry(m_object, "AntiAlias", PDF::Entry::Flag(antiAlias));
}

BSE::CObjectPtr<CShading> CResources::GetShading(const PDF::CObjectPtr& object, CDocument* document, CContext context,
                                                 const CDefaults& defaults) {
  // The space comes first because it is part of what identifies an adapter: content with other
  // defaults may need another one for the same object.
  PDF::CColorSpace* space = GetColorSpace(PDF::CColorSpace::Create(document, object["ColorSpace"]), context, defaults);
  if (!space) return nullptr;
  // Compares addresses, and so counts on GetColorSpace answering the same object for the same
  // space.
  const auto isInSpace = [space](const CShading& known) { return known.GetColorSpace().Get() == space; };
  return FindOrMake<CShading>(Shadings, object, isInSpace, [&]() -> CPtr<CShading> {
    const int type = PDF::GetInteger(object["ShadingType"]);
    // A failure is not remembered, so asking for the object again also reports the error again.
    if (type < FunctionBased || type > TensorMesh) {
      BSE::ReportError(context, new BSE::CError(BSE::Code::FeatureNotImplemented, "feature", "unknown shading type"));
      return nullptr;
    }
    // A mesh without a function has the colours in its vertices. One whose function can't be read
    // is given up below, since its vertices hold parameters and not colours.
    if (IsMeshType(type) && !object["Function"]) return new CMeshShading(object, space, nullptr);
    const CPtr<CFunction> function = GetFunction(object["Function"], context);
    if (!function) return nullptr;
    if (IsMeshType(type)) return new CMeshShading(object, space, function);
    if (type == FunctionBased) return new CFunctionBasedShading(object, space, function);
    // Only the axial and radial types are left here.
    return new CGradientShading(object, space, function);
  });
}

BSE::CObjectPtr<DOC::IShading> CDocument::CreateMeshShading(int type, DOC::IColorSpace* space, int bitsPerCoordinate,
                                                            int bitsPerComponent, int bitsPerFlag,
                                                            BSE::IStream* vertices) {
  if (!IsMeshType(type) || !GetObjectOf(space)) return nullptr;
  // The vertices of a lattice mesh lie in rows and have no edge flags, hence null for that entry.
  const PDF::CObjectPtr object =
      NewStream({{"ShadingType", PDF::MakeInteger(type)},
                 {"ColorSpace", GetObjectOf(space)},
                 {"BitsPerCoordinate", PDF::MakeInteger(bitsPerCoordinate)},
                 {"BitsPerComponent", PDF::MakeInteger(bitsPerComponent)},
                 {"BitsPerFlag", type == LatticeMesh ? nullptr : PDF::MakeInteger(bitsPerFlag)}},
                vertices);
  // The mesh begins without function and decode array. The format requires the latter, so
  // SetDecode has to follow.
  return new CMeshShading(object, space, nullptr);
}

BSE::CObjectPtr<DOC::IShading> CDocument::CreateFunctionBasedShading(DOC::IColorSpace* space, const BSE::CRect& domain,
                                                                     const BSE::CMatrix& matrix,
                                                                     DOC::IFunction* function) {
  if (!GetObjectOf(space)) return nullptr;
  // Both x limits first, as GetDomain reads them. The list beside them below is the format's
  // default, the same that GetDomain falls back to.
  const double limits[] = {domain.x1, domain.x2, domain.y1, domain.y2};
  const PDF::CObjectPtr object = NewObject({{"ShadingType", PDF::MakeInteger(FunctionBased)},
                                            {"ColorSpace", GetObjectOf(space)},
                                            {"Domain", PDF::Entry::Reals(limits, {0, 1, 0, 1})},
                                            {"Matrix", PDF::Entry::Matrix(matrix)},
                                            {"Function", GetObjectOf(function)}});
  return new CFunctionBasedShading(object, space, function);
}

BSE::CObjectPtr<DOC::IShading> CDocument::CreateGradientShading(int type, DOC::IColorSpace* space,
                                                                DOC::IFunction* function, BSE::CPoint start,
                                                                double startRadius, BSE::CPoint end, double endRadius,
                                                                double t0, double t1, bool extendStart,
                                                                bool extendEnd) {
  if ((type != Axial && type != Radial) || !GetObjectOf(space) || !GetObjectOf(function)) return nullptr;
  const double domain[] = {t0, t1};
  // Used only if one of the two is true; the format takes a missing entry as false for both ends.
  const PDF::CObjectPtr extend = PDF::MakeArray({PDF::MakeBoolean(extendStart), PDF::MakeBoolean(extendEnd)});
  // The positions must match those in GetCoords and GetRadii. For an axial shading the radii are
  // ignored.
  const PDF::CObjectPtr coordinates = type == Axial
                                          ? MakeReals({start.x, start.y, end.x, end.y})
                                          : MakeReals({start.x, start.y, startRadius, end.x, end.y, endRadius});
  const PDF::CObjectPtr object = NewObject({{"ShadingType", PDF::MakeInteger(type)},
                                            {"ColorSpace", GetObjectOf(space)},
                                            {"Function", GetObjectOf(function)},
                                            {"Coords", coordinates},
                                            {"Domain", PDF::Entry::Reals(domain, {0, 1})},
                                            {"Extend", extendStart || extendEnd ? extend : nullptr}});
  return new CGradientShading(object, space, function);
}

}  // namespace PDFDOC
