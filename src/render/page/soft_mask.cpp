#include "render/page/soft_mask.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "bse/trace.h"
#include "doc/color.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/function/function.h"
#include "pdf/object/values.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/raster/vertex_source.h"

namespace PDF {

namespace {

constexpr size_t kKeptMasks = 4;

bool IsSameMatrix(const BSE::CMatrix& a, const BSE::CMatrix& b) {
  // A thousandth of a pixel anywhere on a large page; the product of many "cm" is never exact.
  auto near = [](double x, double y, double tolerance) { return std::fabs(x - y) <= tolerance; };
  return near(a.a, b.a, 1e-7 * (1 + std::fabs(a.a))) && near(a.b, b.b, 1e-7 * (1 + std::fabs(a.b))) &&
         near(a.c, b.c, 1e-7 * (1 + std::fabs(a.c))) && near(a.d, b.d, 1e-7 * (1 + std::fabs(a.d))) &&
         near(a.e, b.e, 1e-3) && near(a.f, b.f, 1e-3);
}

void Ignore(const char* reason) { BSE::Trace("D", "SoftMask", "Soft mask ignored due to %s", reason); }

// Renders the group of a soft-mask dictionary and turns it into a mask.
class CSoftMaskBuilder {
public:
  CSoftMaskBuilder(CImageRenderer& renderer, const CObjectPtr& dictionary, const CObjectPtr& resources)
      : m_renderer(renderer),
        m_document(renderer.GetDocument()),
        m_dictionary(dictionary),
        m_resources(resources),
        m_group(dictionary["G"]) {}

  // Null when there is no usable mask. The mask is right within the area (device pixels).
  BSE::CObjectPtr<REN::CSoftMask> Build(BSE::CMatrix matrix, const BSE::CRect& area);

private:
  bool FindColorSpace();
  void SetBackdrop(CImageRenderer& painter);
  double ApplyTransfer(double value) const;

  CImageRenderer& m_renderer;
  CImageRendererDocument& m_document;
  const CObjectPtr& m_dictionary;
  const CObjectPtr& m_resources;
  CObjectPtr m_group;
  bool m_isLuminosity = false;
  CColorSpace* m_colorSpace = nullptr;
  std::unique_ptr<CFunction> m_transfer;
  double m_backdrop[4] = {};   // light, for the group's components
  double m_backdropValue = 0;  // of the mask outside the group
};

bool CSoftMaskBuilder::FindColorSpace() {
  m_colorSpace = m_document.GetDocument()->GetStandardColorSpace(0);
  CObjectPtr space = m_group["Group"]["CS"];
  if (CColorSpace* own = space ? CColorSpace::Create(m_document.GetDocument(), space) : nullptr) {
    const int components = own->GetNumberOfComponents();
    if (components == 1 || components == 3 || components == 4) m_colorSpace = own;
  } else if (m_isLuminosity) {
    return false;
  }
  return true;
}

double CSoftMaskBuilder::ApplyTransfer(double value) const {
  if (!m_transfer) return value;
  double out[CFunction::kMaxOutputs] = {};
  m_transfer->Evaluate(&value, out);
  return std::clamp(out[0], 0.0, 1.0);
}

// Luminosity is taken from the group over its backdrop colour: black unless the dictionary has another one.
void CSoftMaskBuilder::SetBackdrop(CImageRenderer& painter) {
  const int components = painter.GetRaster()->GetComponentCount();
  CObjectPtr color = m_dictionary["BC"];
  const bool given = color->IsArray() && color->GetSize() == components;
  for (int i = 0; i < components; ++i) {
    double value = given ? color[i]->GetRealValue() : components == 4 ? 1 : 0;
    m_backdrop[i] = std::clamp(components == 4 ? 1 - value : value, 0.0, 1.0);
  }
  m_backdropValue = m_backdrop[0];
  if (components >= 3) m_backdropValue = 0.299 * m_backdrop[0] + 0.587 * m_backdrop[1] + 0.114 * m_backdrop[2];
  if (components == 4) m_backdropValue *= m_backdrop[3];
  painter.GetRaster()->Fill(REN::SColor(m_backdrop, components));
}

BSE::CObjectPtr<REN::CSoftMask> CSoftMaskBuilder::Build(BSE::CMatrix matrix, const BSE::CRect& area) {
  if (!m_dictionary->IsDictionary()) return nullptr;
  m_isLuminosity = EqualsName(m_dictionary["S"], "Luminosity");
  if (!m_isLuminosity && !EqualsName(m_dictionary["S"], "Alpha"))
    return Ignore("missing Luminosity or Alpha entry"), nullptr;
  if (!m_group->IsStream()) return Ignore("missing group object"), nullptr;
  if (!FindColorSpace()) return Ignore("missing color space"), nullptr;
  CObjectPtr transfer = m_dictionary["TR"];
  if (transfer && !EqualsName(transfer, "Identity")) m_transfer = CFunction::Create(transfer);
  if (m_transfer && m_transfer->GetInputCount() != 1) m_transfer = nullptr;

  matrix.Concat(GetMatrix(m_group["Matrix"]));
  const BSE::CRect box = GetRect(m_group["BBox"]);
  BSE::CRect visible = area;
  BSE::CMatrix toGroup = matrix;
  visible = toGroup.Invert() ? (toGroup.TransformRect(visible), visible.Intersect(box)) : BSE::CRect();

  CImageRenderer::STarget target;
  target.colorSpace = m_colorSpace;
  target.area = visible.IsEmpty() ? BSE::CRect(0, 0, 1, 1) : visible;
  target.matrix = visible.IsEmpty() ? BSE::CMatrix() : matrix;
  BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(m_document, target);
  if (!painter) return nullptr;
  if (m_isLuminosity) SetBackdrop(*painter);

  const REN::CTransparentSurface& raster = *m_renderer.GetRaster();
  const double outside = ApplyTransfer(m_backdropValue);
  auto mask = BSE::MakeObject<REN::CSoftMask>(raster.GetWidth(), raster.GetHeight(),
                                              static_cast<unsigned char>(255 * outside + 0.5));
  CStreamPtr content = m_group->OnGetDecodedStream();
  if (visible.IsEmpty() || !content) return mask;

  painter->SaveGraphicsState();
  painter->ClipToRect(box);
  CObjectPtr own = m_group["Resources"];
  painter->Interpret(content, own ? own : m_resources);
  painter->ResetState(0);

  EREI::CColGenFactory& factory = m_renderer.GetSurface().GetFactory();
  const REN::CSpanInterpolator map(painter->GetDeviceMatrix(), matrix);
  EREI::CColGenPtr generator = m_isLuminosity
                                   ? factory.CreateLuminosity(painter->GetRaster(), map, m_transfer.get(), m_backdrop)
                                   : factory.CreateAlpha(painter->GetRaster(), map, m_transfer.get());
  BSE::CPath path;
  path.AddRect(visible);
  REN::CPathVertexSource source(path);
  REN::CVertexTransformer device(&source, matrix);
  mask->Draw(device, false, generator->GetGenerator());
  return mask;
}

}  // namespace

const REN::CSoftMask* CRendererSoftMask::Get(CImageRenderer& renderer, const CObjectPtr& dictionary,
                                             const BSE::CMatrix& fromMask, const CObjectPtr& resources) {
  BSE::CMatrix toMask = fromMask, matrix = renderer.GetTransformation();
  if (toMask.Invert()) matrix.Concat(toMask);
  const BSE::CRect needed = renderer.GetClip().GetBox();
  const BSE::CRect everything(0, 0, renderer.GetRaster()->GetWidth(), renderer.GetRaster()->GetHeight());

  auto entry = std::find_if(m_entries.begin(), m_entries.end(), [&](const SEntry& e) {
    return e.dictionary.Get() == dictionary.Get() && IsSameMatrix(e.matrix, matrix);
  });
  const bool isKnown = entry != m_entries.end();
  if (isKnown) {
    std::rotate(entry, entry + 1, m_entries.end());
    const SEntry& latest = m_entries.back();
    if (needed.Intersect(latest.area) == needed) return latest.mask;
    m_entries.pop_back();
  }

  // A mask that is used under several clips is worth making whole.
  SEntry made{dictionary, matrix, isKnown ? everything : needed, nullptr};
  CObjectPtr group = dictionary["G"];
  // A group whose content is masked by itself is painted without the mask.
  if (!group->IsLocked()) {
    CObjectLock inProgress(group);
    made.mask = CSoftMaskBuilder(renderer, dictionary, resources).Build(matrix, made.area);
  }
  if (m_entries.size() >= kKeptMasks) m_entries.erase(m_entries.begin());
  m_entries.push_back(std::move(made));
  return m_entries.back().mask;
}

}  // namespace PDF
