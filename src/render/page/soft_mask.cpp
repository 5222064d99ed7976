/*
 * Makes the soft mask that a graphics state asks for, and keeps the latest few for reuse.
 * CSoftMaskCache::Get works out the matrix under which the mask was set, finds or adds the entry
 * for it and has a CSoftMaskBuilder fill that entry when its area has to be renewed. The builder
 * reads the dictionary, paints the group with a renderer of its own and turns the resulting raster
 * into mask values by luminosity or alpha. Pixels that the group does not reach keep a single
 * outside value.
 */
#include "render/page/soft_mask.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "bse/containers/recent_cache.h"
#include "bse/system/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/function/function.h"
#include "pdf/object/values.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr size_t KeptMasks = 4;
constexpr int Inks = 4;

// Equal within a hundredth of a pixel anywhere on a large page: the product of many "cm" is never exact.
bool IsSameMatrix(const BSE::CMatrix& m, const BSE::CMatrix& n) {
  const double scale = std::fabs(m.a) + std::fabs(m.b) + std::fabs(m.c) + std::fabs(m.d);
  const double turn = std::fabs(m.a - n.a) + std::fabs(m.b - n.b) + std::fabs(m.c - n.c) + std::fabs(m.d - n.d);
  // With a and d at 1 the scale is 2, so the linear part may differ by 2e-7, which moves a point
  // 50000 units away by 0.01 pixel. The translation is compared on its own, in pixels.
  return turn <= 1e-7 * scale && std::fabs(m.e - n.e) + std::fabs(m.f - n.f) <= 1e-2;
}

// Returns false so that ReadEntries can report and fail in one statement.
bool Ignore(const char* reason) {
  BSE::Trace("D", "SoftMask", "Soft mask ignored due to %s", reason);
  return false;
}

// Draws the group of a soft-mask dictionary and turns it into a mask.
class CSoftMaskBuilder {
public:
  CSoftMaskBuilder(CImageRenderer& renderer, const CObjectPtr& dictionary)
      : m_renderer(renderer),
        m_document(renderer.GetDocument()),
        m_dictionary(dictionary),
        m_group(dictionary["G"]),
        m_isLuminosity(EqualsName(dictionary["S"], "Luminosity")) {}

  // Null when there is no usable mask.
  BSE::CObjectPtr<REN::CSoftMask> Build(BSE::CMatrix matrix, const CObjectPtr& resources, const BSE::CIntRect& area);

private:
  bool ReadEntries();
  CColorSpace* ChooseColorSpace() const;
  void ReadBackdrop();
  unsigned char GetOutsideValue() const;
  void TakeValues(const CImageRenderer& painter, const BSE::CIntRect& pixels, REN::CSoftMask& mask) const;

  CImageRenderer& m_renderer;
  CImageRendererDocument& m_document;
  // A reference: the caller's dictionary must outlive the builder.
  const CObjectPtr& m_dictionary;
  const CObjectPtr m_group;
  const bool m_isLuminosity;
  CColorSpace* m_colorSpace = nullptr;
  std::unique_ptr<CFunction> m_transfer;
  double m_backdrop[Inks] = {};  // for the group's components; 1 is light, also for inks
};

// The colour space has to be chosen before ReadBackdrop, which needs its number of components.
// Build in turn may ask for the outside value only after this has succeeded.
bool CSoftMaskBuilder::ReadEntries() {
  if (!m_dictionary->IsDictionary()) return false;
  if (!m_isLuminosity && !EqualsName(m_dictionary["S"], "Alpha")) return Ignore("missing Luminosity or Alpha entry");
  if (!m_group->IsStream()) return Ignore("missing group object");
  if (m_isLuminosity && !m_group["Group"]) return Ignore("missing color space");
  m_colorSpace = ChooseColorSpace();
  if (const CObjectPtr transfer = m_dictionary["TR"]; transfer->IsDictionary())
    m_transfer = CFunction::Create(transfer);
  // A transfer function maps one mask value, so one with another number of inputs is dropped and
  // the mask is made without it.
  if (m_transfer && m_transfer->GetInputCount() != 1) m_transfer = nullptr;
  if (m_isLuminosity) ReadBackdrop();
  return true;
}

// Colours mean nothing to an alpha mask. A group that names no space of its own gets the one that fits its backdrop.
CColorSpace* CSoftMaskBuilder::ChooseColorSpace() const {
  if (!m_isLuminosity) return m_document.GetDeviceColorSpace(1);
  if (CColorSpace* own = m_document.GetGroupColorSpace(m_group["Group"])) return own;
  // The length of BC decides: 1 gives gray, 3 RGB and 4 CMYK. A length without a device space,
  // such as 2, falls back to RGB.
  CColorSpace* fitting = m_document.GetDeviceColorSpace(m_dictionary["BC"]->GetSize());
  return fitting ? fitting : m_document.GetDeviceColorSpace(3);
}

// Luminosity is taken from the group over its backdrop colour: black unless the dictionary has another one.
void CSoftMaskBuilder::ReadBackdrop() {
  const int components = m_colorSpace->GetNumberOfComponents();
  const CObjectPtr color = m_dictionary["BC"];
  // A colour whose length does not match the space is passed over, which leaves the zeros and so
  // black.
  if (!color->IsArray() || color->GetSize() != components) return;
  for (int i = 0; i < components; ++i) {
    const double value = std::clamp(color[i]->GetRealValue(), 0.0, 1.0);
    // Inks are turned round so that 1 means light everywhere: black as 0 0 0 1 becomes 1 1 1 0.
    m_backdrop[i] = components == Inks ? 1 - value : value;
  }
}

// The value that the bare backdrop would give, sent through the transfer function like a painted
// one. An alpha mask has zeros in the backdrop and so starts from 0, yet an inverting function
// still makes its outside opaque.
unsigned char CSoftMaskBuilder::GetOutsideValue() const {
  const int components = m_colorSpace->GetNumberOfComponents();
  double value =
      components == 1 ? m_backdrop[0] : 0.299 * m_backdrop[0] + 0.587 * m_backdrop[1] + 0.114 * m_backdrop[2];
  // The inverted black scales the lightness of the other three: 1 1 1 0 gives 1 * 0 = 0.
  if (components == Inks) value *= m_backdrop[3];
  // Sized for the most outputs a function can have, though only the first is used. Without a
  // function the value passes unchanged.
  double transferred[CFunction::MaxOutputs] = {value};
  if (m_transfer) m_transfer->Evaluate(&value, transferred);
  return REN::RoundToByte(transferred[0]);
}

void CSoftMaskBuilder::TakeValues(const CImageRenderer& painter, const BSE::CIntRect& pixels,
                                  REN::CSoftMask& mask) const {
  EREI::CColGenFactory& factory = m_renderer.GetFactory();
  // The painter's raster begins at the corner of the painted pixels, while the mask covers the
  // renderer's whole bounds. With a corner at (100, 40), mask pixel (100, 40) takes raster pixel
  // (0, 0).
  const REN::CSpanInterpolator map(BSE::CMatrix(1, 0, 0, 1, -pixels.x1, -pixels.y1), BSE::CMatrix());
  const EREI::CColGenPtr values = m_isLuminosity
                                      ? factory.CreateLuminosity(painter.GetRaster(), map, m_transfer.get(), m_backdrop)
                                      : factory.CreateAlpha(painter.GetRaster(), map, m_transfer.get());
  REN::CPathStream path;
  path.AddRect(ToRect(pixels));
  mask.Draw(path, false, values->GetGenerator());
}

BSE::CObjectPtr<REN::CSoftMask> CSoftMaskBuilder::Build(BSE::CMatrix matrix, const CObjectPtr& resources,
                                                        const BSE::CIntRect& area) {
  // Stays in force until Build returns. A group whose content leads back to its own mask gets null
  // here instead of recursing without end.
  const CContentNesting::CInProgress isFirst(m_document.GetNesting(), m_group.Get());
  if (!isFirst || !ReadEntries()) return nullptr;
  const BSE::CIntRect bounds = m_renderer.GetBounds();
  auto mask = BSE::MakeObject<REN::CSoftMask>(bounds.GetWidth(), bounds.GetHeight(), GetOutsideValue());

  const BSE::CRect box = GetRect(m_group["BBox"]);
  BSE::CRect device = box;
  // Changes the local copy of the matrix, which from here on leads from the group's own space to
  // device pixels.
  matrix.Concat(GetMatrix(m_group["Matrix"])).TransformRect(device);
  CImageRenderer::STarget target;
  target.colorSpace = m_colorSpace;
  target.pixels = BSE::CIntRect::Around(device).Intersect(area);
  const CStreamPtr content = m_group->OnGetDecodedStream();
  // Nothing to paint is not a failure: the mask is then the outside value throughout, whereas null
  // stands for no usable mask.
  if (target.pixels.IsEmpty() || !BSE::IsValidStream(content.Get())) return mask;

  const BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(m_document, target);
  if (!painter) return nullptr;
  painter->ConcatMatrix(matrix);
  // The box is in the group's coordinates, so the matrix must already be in place.
  painter->ClipToRect(box);
  const CObjectPtr own = m_group["Resources"];
  painter->Interpret(content, own ? own : resources);  // after a fault, what came before it is the mask
  TakeValues(*painter, target.pixels, *mask);
  return mask;
}

}  // namespace

// Dictionaries are compared by identity, not by content. The same one under another matrix gets an
// entry of its own, as its mask lies elsewhere on the page.
CSoftMaskCache::SEntry& CSoftMaskCache::FindOrAdd(const CObjectPtr& dictionary, const BSE::CMatrix& matrix) {
  auto matches = [&](const SEntry& entry) {
    return entry.dictionary.Get() == dictionary.Get() && IsSameMatrix(entry.matrix, matrix);
  };
  return FindOrAddRecent(m_recent, KeptMasks, matches, [&] { return SEntry{dictionary, matrix, {}, nullptr}; });
}

const REN::CSoftMask* CSoftMaskCache::Get(CImageRenderer& renderer, const PDFDOC::CRenderingParameters& rendering,
                                          const CObjectPtr& resources, const BSE::CIntRect& area) {
  // The mask stays where it was set, whatever has been concatenated since.
  BSE::CMatrix since = rendering.softMaskMatrix, matrix = renderer.GetTransformation();
  // If the mask was set under a scale of 2 and a later scale of 3 made that 6, undoing the 3 gives
  // 2 again. When the later matrix has no inverse, the current transformation is used as it is.
  if (since.Invert()) matrix.Concat(since);
  SEntry& entry = FindOrAdd(rendering.softMask, matrix);
  if (entry.area.Renew(area, renderer.GetBounds())) {
    // Lets go of the old mask first, so that the two need not be in memory together.
    entry.mask = nullptr;
    entry.mask = CSoftMaskBuilder(renderer, entry.dictionary).Build(matrix, resources, entry.area.Get());
  }
  // The entry keeps the mask, so the caller must not hold on to the pointer. Null is kept as well:
  // a mask that could not be built is not tried again until the area is renewed.
  return entry.mask;
}

}  // namespace PDF
