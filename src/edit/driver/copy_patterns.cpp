// The driver's copies of patterns and shadings.
#include "edit/driver/document_driver.h"

namespace DOC {

// Chooses between the two kinds of patterns and finalizes the result. It also catches what copying
// a shading throws, since CopyShading doesn't catch it.
BSE::CObjectPtr<IPattern> CDocumentDriver::CopyPattern(IPattern* pattern, CContainer source, CContainer target) {
  return Complete([&]() -> CPtr<IPattern> {
    if (auto* tiling = dynamic_cast<ITilingPattern*>(pattern)) return CopyTilingPattern(tiling, target);
    if (auto* shading = dynamic_cast<IShadingPattern*>(pattern)) return CopyShadingPattern(shading, source, target);
    return ReportUnsupported("unknown pattern type");
  });
}

BSE::CObjectPtr<IPattern> CDocumentDriver::CopyTilingPattern(ITilingPattern* pattern, CContainer target) {
  BSE::CRect box;
  pattern->GetBBox(box);
  double xStep = 0, yStep = 0;
  pattern->GetStep(xStep, yStep);
  // Creates the cell empty, with its geometry; the drawing follows.
  const auto copy = target->CreateTilingPattern(pattern->IsColored(), pattern->GetTilingType(), box,
                                                pattern->GetMatrix(), xStep, yStep);
  // The content has to go in before the Complete in CopyPattern finalizes the copy.
  if (copy) CopyContent(pattern, copy);
  return copy;
}

BSE::CObjectPtr<IPattern> CDocumentDriver::CopyShadingPattern(IShadingPattern* pattern, CContainer source,
                                                              CContainer target) {
  // A shading used by several patterns is copied once and shared. Without it there is nothing to
  // paint, so the pattern fails with it.
  const auto shading = CopyAs<IShading>(pattern->GetShading(), source, target);
  return shading ? target->CreateShadingPattern(shading, pattern->GetMatrix()) : nullptr;
}

// Works in three steps: the copier for the kind creates the shading, the attributes common to all
// kinds are set here, and then it is finalized. There is no Complete around this, so an error goes
// on to the caller.
BSE::CObjectPtr<IShading> CDocumentDriver::CopyShading(IShading* shading, CContainer source, CContainer target) {
  CPtr<IShading> copy;
  if (auto* mesh = dynamic_cast<IMeshShading*>(shading))
    copy = CopyMeshShading(mesh, source, target);
  else if (auto* functionBased = dynamic_cast<IFunctionBasedShading*>(shading))
    copy = CopyFunctionBasedShading(functionBased, source, target);
  else if (auto* gradient = dynamic_cast<IGradientShading*>(shading))
    copy = CopyGradientShading(gradient, source, target);
  else
    ReportUnsupported("shading other than mesh shading");
  // Reached with null for an unknown kind, which has been reported, and for a copier that gave up.
  if (!copy) return nullptr;

  // The box and the background are optional: without one in the source, the setter is not called
  // and the target keeps its default.
  if (BSE::CRect box; shading->GetBBox(box)) copy->SetBBox(box);
  if (CColor background; shading->GetBackground(background)) copy->SetBackground(background);
  copy->SetAntiAlias(shading->GetAntiAlias());
  // Comes last, after all setters, and must be called here because no Complete does it.
  copy->Finalize();
  return copy;
}

BSE::CObjectPtr<IShading> CDocumentDriver::CopyMeshShading(IMeshShading* shading, CContainer source,
                                                           CContainer target) {
  const auto space = CopyAs<IColorSpace>(shading->GetColorSpace(), source, target);
  // With a function, a vertex carries one parameter value in place of a colour: in RGB, 1 number
  // instead of 3. The function therefore decides how the vertex stream is read.
  const auto function = CopyOptional(shading->GetFunction(), source, target);
  if (shading->GetFunction() && !function) return nullptr;  // the vertices would be misread
  const auto copy =
      target->CreateMeshShading(shading->GetShadingType(), space, shading->GetBitsPerCoordinate(),
                                shading->GetBitsPerComponent(), shading->GetBitsPerFlag(), shading->GetVertexStream());
  // The setters below belong to the mesh interface. A null copy ends here as well.
  auto* mesh = dynamic_cast<IMeshShading*>(copy.Get());
  if (!mesh) return nullptr;
  if (function) mesh->SetFunction(function);
  // Only lattice meshes have rows; 0 stands for a mesh without them.
  if (const int count = shading->GetVerticesPerRow()) mesh->SetVerticesPerRow(count);
  BSE::CPoint minimum, maximum;
  // The ranges that the packed coordinates and components are scaled to. They are set only if the
  // source gives them.
  if (CColor low, high; shading->GetDecode(minimum, maximum, low, high)) mesh->SetDecode(minimum, maximum, low, high);
  return copy;
}

BSE::CObjectPtr<IShading> CDocumentDriver::CopyFunctionBasedShading(IFunctionBasedShading* shading, CContainer source,
                                                                    CContainer target) {
  const auto space = CopyAs<IColorSpace>(shading->GetColorSpace(), source, target);
  const auto function = CopyAs(shading->GetFunction(), source, target);
  BSE::CRect domain;
  // The function has two inputs, so its domain is a rectangle; the matrix places it in the
  // shading's space.
  shading->GetDomain(domain);
  return target->CreateFunctionBasedShading(space, domain, shading->GetMatrix(), function);
}

BSE::CObjectPtr<IShading> CDocumentDriver::CopyGradientShading(IGradientShading* shading, CContainer source,
                                                               CContainer target) {
  const auto space = CopyAs<IColorSpace>(shading->GetColorSpace(), source, target);
  // If the space failed, the function isn't even tried. Either failure leaves function null, so
  // the one test below covers both.
  const auto function = space ? CopyAs(shading->GetFunction(), source, target) : nullptr;
  if (!function) return nullptr;
  BSE::CPoint start, end;
  // These values stand if a getter leaves its arguments alone: no radii, the parameter running
  // from 0 to 1, and no extension beyond the ends.
  double startRadius = 0, endRadius = 0, t0 = 0, t1 = 1;
  bool extendStart = false, extendEnd = false;
  shading->GetCoords(start, end);
  shading->GetRadii(startRadius, endRadius);
  shading->GetDomain(t0, t1);
  shading->GetExtend(extendStart, extendEnd);
  // One call serves axial and radial gradients, which the shading type tells apart.
  return target->CreateGradientShading(shading->GetShadingType(), space, function, start, startRadius, end, endRadius,
                                       t0, t1, extendStart, extendEnd);
}

}  // namespace DOC
