// The driver's copies of content: operators, and the paths, groups and soft masks that they refer to.
#include "edit/driver/document_driver.h"

namespace DOC {

// Moves operators one by one from the source to the target, each with its resources copied into
// the target's container. Groups and soft masks come back here through CopyTransparencyGroup, so
// content can be nested.
void CDocumentDriver::CopyContent(IContentStream* source, IContentStream* target) {
  const CPtr<IResourceContainer> from = source->GetResourceContainer(), to = target->GetResourceContainer();
  SetContainers(from, to);
  const auto generator = target->CreateOperatorGenerator(m_context);
  const auto extractor = source->CreateOperatorExtractor(m_context);
  // Without an extractor there is nothing to read, and the target stays empty.
  if (!extractor) return;
  extractor->Reset();
  // The type None has two meanings here: from the extractor it ends the loop, and from
  // CopyOperator it means that this one operator is left out.
  for (COperator op; (op = extractor->GetNext()).GetType() != COperator::None;)
    if (op = CopyOperator(std::move(op), from, to); op.GetType() != COperator::None) generator->Add(std::move(op));
  // What was read up to the stop is kept, but the copy as a whole is marked as incomplete.
  if (extractor->HasStoppedEarly()) m_isComplete = false;
}

// Replaces the references within the operator by copies, in place. An operator that lost what it
// is there to paint comes back empty; a kind that is not listed passes unchanged.
COperator CDocumentDriver::CopyOperator(COperator op, CContainer source, CContainer target) {
  bool isKept = true;
  if (auto* path = op.Get<CPathPaint>())
    CopyPathOperator(*path, source, target);
  else if (auto* text = op.Get<CTextRunList>())
    CopyTextOperator(*text, source, target);
  else if (auto* image = op.Get<CImageOperation>())
    isKept = CopyImageOperator(*image, source, target);
  else if (auto* mask = op.Get<CImageMaskOperation>())
    isKept = CopyImageMaskOperator(*mask, source, target);
  else if (auto* form = op.Get<CFormOperation>())
    isKept = CopyGroupOperator(*form, source, target);
  else if (auto* shading = op.Get<CShadingOperation>())
    isKept = CopyShadingOperator(*shading, source, target);
  return isKept ? std::move(op) : COperator();
}

void CDocumentDriver::CopyPathOperator(CPathPaint& path, CContainer source, CContainer target) {
  CopyPaintState(path, source, target);
  // Paths are many, and never shared.
  path.path = path.path ? CopyPath(path.path, source, target) : nullptr;
}

bool CDocumentDriver::CopyImageOperator(CImageOperation& image, CContainer source, CContainer target) {
  image.image = CopyAs<IImage>(image.image, source, target);
  // Checked first, so that no soft mask or function is copied for an image that will not be drawn.
  if (!image.image) return false;
  CopyTransparencyState(image.transparency, source, target);
  CopyFunctionRefs(image.transferFunctions, source, target);
  return true;
}

bool CDocumentDriver::CopyImageMaskOperator(CImageMaskOperation& mask, CContainer source, CContainer target) {
  mask.imageMask = CopyAs<IImageMask>(mask.imageMask, source, target);
  CopyPaint(mask.paint, source, target);
  // A mask gives only the shape, so it is dropped as well when its paint is gone.
  if (!mask.imageMask || !mask.paint.IsPresent()) return false;
  CopyFunctionRefs(mask.transferFunctions, source, target);
  return true;
}

bool CDocumentDriver::CopyGroupOperator(CFormOperation& form, CContainer source, CContainer target) {
  form.form = CopyAs<ITransparencyGroup>(form.form, source, target);
  CopyTransparencyState(form.transparency, source, target);
  // The pointer itself is the answer: without a group the operator is dropped.
  return form.form;
}

bool CDocumentDriver::CopyShadingOperator(CShadingOperation& shading, CContainer source, CContainer target) {
  shading.shading = CopyAs<IShading>(shading.shading, source, target);
  if (!shading.shading) return false;
  CopyTransparencyState(shading.transparency, source, target);
  CopyFunctionRefs(shading.transferFunctions, source, target);
  return true;
}

void CDocumentDriver::CopyTextOperator(CTextRunList& text, CContainer source, CContainer target) {
  for (const auto& run : text.runs) {
    CopyPaintState(*run, source, target);
    run->font = CopyAs<IFont>(run->font, source, target);
  }
  // A run whose font could not be copied cannot be shown. The other runs stay, and the operator is
  // kept even if no run is left.
  std::erase_if(text.runs, [](const auto& run) { return !run->font; });
}

void CDocumentDriver::CopyPaintState(CPaintState& state, CContainer source, CContainer target) {
  CopyPaint(state.fill, source, target);
  CopyPaint(state.stroke, source, target);
  CopyFunctionRefs(state.transferFunctions, source, target);
}

void CDocumentDriver::CopyPaint(CPaint& paint, CContainer source, CContainer target) {
  if (paint.colorSpace) {
    paint.colorSpace = CopyAs<IColorSpace>(paint.colorSpace, source, target);
    // A pattern belongs to its colour space, so it goes when the space could not be copied.
    if (!paint.colorSpace) paint.pattern = nullptr;
  }
  paint.pattern = CopyOptional<IPattern>(paint.pattern, source, target);
  // A paint that is absent needs no soft mask, and clearing it here saves the copy of a whole
  // group.
  if (!paint.IsPresent()) paint.transparency.softMask = nullptr;
  CopyTransparencyState(paint.transparency, source, target);
}

void CDocumentDriver::CopyTransparencyState(CTransparencyState& state, CContainer source, CContainer target) {
  state.softMask = CopyOptional<ISoftMask>(state.softMask, source, target);
}

void CDocumentDriver::CopyFunctionRefs(CTransferFunctions& functions, CContainer source, CContainer target) {
  // Each function keeps its place in the list, and one that has no copy leaves null there.
  for (CPtr<IFunction>& function : functions) function = CopyOptional<IFunction>(function, source, target);
}

static void CopyVertices(IPath& source, IPath& target) {
  // When both paths give access to their storage, it is assigned in one go. Otherwise the vertices
  // travel one at a time.
  if (BSE::CPath* from = source.GetStorage(), *to = target.GetStorage(); from && to) {
    *to = *from;
    return;
  }
  const auto generator = target.CreateVertexGenerator();
  const auto extractor = source.CreateVertexExtractor();
  // The closing flag is masked out for the comparison, so an end that also carries that flag still
  // ends the loop.
  for (BSE::CVertex vertex; ((vertex = extractor->GetNext()).command & ~BSE::CVertex::Closes) != BSE::CVertex::End;)
    generator->Add(vertex);
}

// A path refers to no resources, so the source container is not needed.
BSE::CObjectPtr<IPath> CDocumentDriver::CopyPath(IPath* path, CContainer, CContainer target) {
  return Complete([&] {
    CPtr<IPath> copy = target->CreatePath();
    if (copy) CopyVertices(*path, *copy);
    return copy;
  });
}

BSE::CObjectPtr<ITransparencyGroup> CDocumentDriver::CopyTransparencyGroup(ITransparencyGroup* group, CContainer source,
                                                                           CContainer target) {
  return Complete([&] {
    BSE::CRect box;
    group->GetBBox(box);
    const auto space = CopyOptional<IColorSpace>(group->GetGroupColorSpace(), source, target);
    auto copy = target->CreateTransparencyGroup(box, group->GetMatrix(), space, group->GetGroupFlags());
    // The content is filled in after the group is created, because it goes into the container that
    // the new group supplies.
    if (copy) CopyContent(group, copy);
    return copy;
  });
}

BSE::CObjectPtr<ISoftMask> CDocumentDriver::CopySoftMask(ISoftMask* mask, CContainer source, CContainer target) {
  return Complete([&]() -> CPtr<ISoftMask> {
    const auto group = CopyOptional(mask->GetGroup(), source, target);
    // The group is what makes up the mask, so without a copy of it there is no mask. A missing
    // transfer function is accepted.
    if (!group) return nullptr;
    const int subtype = mask->GetSubtype();
    const auto transfer = CopyOptional(mask->GetTransferFunction(), source, target);
    auto copy = target->CreateSoftMask(mask->GetMatrix(), group, subtype, transfer);
    // The backdrop matters to luminosity masks alone, and is set only if the source has one.
    if (CColor backdrop; copy && subtype == ISoftMask::Luminosity && mask->GetBackdropColor(backdrop))
      copy->SetBackdropColor(backdrop);
    return copy;
  });
}

}  // namespace DOC
