#include "render/page/renderer_document.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "bse/trace.h"
#include "doc/cms/cms.h"
#include "font/font.h"
#include "font/font_cache.h"
#include "font/installed/installed_font.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/object/values.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/renderer_font.h"

namespace PDF {

namespace {

constexpr size_t kMostFonts = 64;
constexpr size_t kMostGlyphBytes = 64 << 20;

}  // namespace

CImageRendererDocument::CImageRendererDocument(CImageRendererParams& params) : m_params(params) {
  FT_Init_FreeType(&m_freeType);
}

CImageRendererDocument::~CImageRendererDocument() {
  Detach();
  FT_Done_FreeType(m_freeType);
}

void CImageRendererDocument::Attach(CDocument* document) {
  Detach();
  m_document = document;
}

// What was made for the document refers into it.
void CImageRendererDocument::Detach() {
  m_fonts.clear();
  m_madeFonts.clear();
  m_installedFaces.clear();
  m_colorTransforms.Clear();
  m_images.Clear();
  m_transparency.Clear();
  m_stampsMarked = false;
  m_nesting = 0;
  m_document = nullptr;
}

BSE::IErrorContext* CImageRendererDocument::GetErrorContext() const {
  return m_document ? m_document->GetErrorContext() : nullptr;
}

CImageRendererFont* CImageRendererDocument::GetFont(CFont* font) {
  auto [place, isNew] = m_fonts.try_emplace(font);
  if (isNew) place->second = CImageRendererFont::Create(*this, font);
  if (!place->second) {
    m_fonts.erase(place);
    return nullptr;
  }
  place->second->lastPage = m_pageCounter;
  return place->second.get();
}

std::shared_ptr<CFontFace> CImageRendererDocument::GetInstalledFace(const CInstalledFontPtr& font) {
  SInstalledFace& known = m_installedFaces[font.Get()];
  if (!known.face) {
    known.font = font;
    known.face = CFontFace::Open(m_freeType, *font, GetErrorContext());
  }
  return known.face->Get() ? known.face : nullptr;
}

// Between pages only: text that is being painted refers to its fonts and glyphs.
void CImageRendererDocument::TrimCaches() {
  size_t glyphBytes = 0;
  for (const auto& [key, font] : m_fonts) glyphBytes += font->GetByteCount();
  if (glyphBytes > kMostGlyphBytes)
    for (const auto& [key, font] : m_fonts) font->DropGlyphs();
  if (m_fonts.size() > kMostFonts) {
    std::erase_if(m_fonts, [this](const auto& entry) { return entry.second->lastPage + 1 < m_pageCounter; });
    CFontCache::Get(m_document)->Trim(kMostFonts);
  }
}

// Pages.

bool CImageRendererDocument::SetUpGeometry(const CPage& page, SPageSetup& setup) {
  switch (m_params.m_pageBox) {
    case CImageRendererParams::eArtBox:
      page.GetArtBox(setup.box);
      break;
    case CImageRendererParams::eBleedBox:
      page.GetBleedBox(setup.box);
      break;
    case CImageRendererParams::eCropBox:
      page.GetCropBox(setup.box);
      break;
    case CImageRendererParams::eMediaBox:
      page.GetMediaBox(setup.box);
      break;
    case CImageRendererParams::eTrimBox:
      page.GetTrimBox(setup.box);
      break;
  }
  double width = setup.box.GetWidth(), height = setup.box.GetHeight();
  int rotation = 0;
  if (m_params.m_rotateMode != CImageRendererParams::eIgnoreRotation) {
    rotation = BSE::NormalizeDegrees(page.GetRotate());
    if (rotation == 90 || rotation == 270) std::swap(width, height);
    const bool turnUp = m_params.m_rotateMode == CImageRendererParams::ePortrait && width > height;
    const bool turnDown = m_params.m_rotateMode == CImageRendererParams::eLandscape && height > width;
    if (turnUp || turnDown) {
      rotation += turnUp ? 270 : 90;
      std::swap(width, height);
    }
  }
  setup.rotation = BSE::NormalizeDegrees(int64_t(rotation) + m_params.m_additionalRotation);
  return m_params.ComputePagePlacement(BSE::CRect(0, 0, width, height), setup.width, setup.height, setup.target);
}

bool CImageRendererDocument::ComputePageGeometry(const CPage& page) {
  SPageSetup setup;
  return SetUpGeometry(page, setup);
}

BSE::CObjectPtr<CImageRenderer> CImageRendererDocument::RenderPage(const CPage& page) {
  SPageSetup setup;
  if (!m_document || !SetUpGeometry(page, setup)) return nullptr;
  ++m_pageCounter;
  TrimCaches();
  BSE::CObjectPtr<CImageRenderer> renderer = SetUpPage(page, setup);
  if (!renderer) return nullptr;
  // The content's own states begin above the one that puts the page in its place.
  renderer->SaveGraphicsState();
  renderer->Interpret(page.GetContents(), page.GetResources());
  renderer->ResetState(1);
  if (!(m_params.m_options2 & CImageRendererParams::eNoAnnotations)) PaintAnnotations(*renderer, page, setup);
  renderer->ResetState(0);
  TraceUnsupportedFeatures(renderer->GetUnsupportedFeatures());
  return renderer;
}

BSE::CObjectPtr<CImageRenderer> CImageRendererDocument::SetUpPage(const CPage& page, const SPageSetup& setup) {
  m_document->GetColorManagement()->SetBlackPointCompensation(
      !(m_params.m_options2 & CImageRendererParams::eNoBlackPointCompensation));
  const CTransparencyScan::ENeed need = m_transparency.Scan(page);

  CImageRenderer::STarget target;
  const int code = m_params.m_colorSpace;
  const bool isCMYK = code == CImageRendererParams::eCMYK || code == CImageRendererParams::eCMYKBlackOnly || code == 10;
  target.colorSpace = m_document->GetStandardColorSpace(isCMYK ? 2 : 1);
  target.kind.opaque = need != CTransparencyScan::eBlending;
  CObjectPtr group = page.GetGroup();
  if (need != CTransparencyScan::eOpaque && group) {
    CObjectPtr object = group["CS"];
    CColorSpace* space = object ? CColorSpace::Create(m_document, object) : nullptr;
    if (space && REN::GetSurfaceComponents(space) > 0) {
      target.colorSpace = space;
    } else if (object) {
      BSE::Trace("D", "RenderPage", "Invalid group color space");
    }
    target.kind.knockout = group["K"]->GetBooleanValue();
  }

  const double xScale = setup.width / setup.target.GetWidth(), yScale = setup.height / setup.target.GetHeight();
  target.area = setup.target;
  target.matrix = BSE::CMatrix(xScale, 0, 0, yScale, -setup.target.x1 * xScale, -setup.target.y1 * yScale);
  target.width = setup.width;
  target.height = setup.height;
  BSE::CObjectPtr<CImageRenderer> renderer = CImageRenderer::Create(*this, target);
  if (!renderer) return nullptr;
  // A page that is too large for a raster was made smaller, and the file should say so.
  m_params.m_usedXDPI *= double(renderer->GetRaster()->GetWidth()) / setup.width;
  m_params.m_usedYDPI *= double(renderer->GetRaster()->GetHeight()) / setup.height;
  renderer->SetBilevelThreshold(m_params.m_bilevelThreshold);

  const double width = setup.box.GetWidth(), height = setup.box.GetHeight();
  renderer->SaveGraphicsState();
  switch (setup.rotation) {
    case 90:
      renderer->ConcatMatrix(BSE::CMatrix(0, -1, 1, 0, 0, width));
      break;
    case 180:
      renderer->ConcatMatrix(BSE::CMatrix(-1, 0, 0, -1, width, height));
      break;
    case 270:
      renderer->ConcatMatrix(BSE::CMatrix(0, 1, -1, 0, height, 0));
      break;
  }
  renderer->ConcatMatrix(BSE::CMatrix(1, 0, 0, 1, -setup.box.x1, -setup.box.y1));
  renderer->ClipToRect(setup.box);
  MarkStamps();
  return renderer;
}

// The document lists its stamps in private data. They are marked once, and hidden while the parameters say so.
void CImageRendererDocument::MarkStamps() {
  if (!m_params.m_hideStamps || m_stampsMarked) return;
  m_stampsMarked = true;
  CObjectPtr stamps = m_document->GetCatalog()["PieceInfo"]["Quill Mark AG"]["Private"]["Stamps"];
  for (int i = stamps->GetBegin(); i != stamps->GetEnd(); i = stamps->GetNext(i)) {
    CObjectPtr form = stamps->GetValue(i)["X"];
    if (!form) continue;
    form->SetMark(kStampMark);
    form->Lock();  // the mark lives as long as the object is in memory
  }
}

void CImageRendererDocument::TraceUnsupportedFeatures(unsigned features) const {
  if (features == 0) return;
  static constexpr const char* kTexts[] = {"The graphics states OP and op are set to true.",
                                           "The graphics state OPM is set to 1.",
                                           "The shading has a type of 4 .. 7.",
                                           "A transparent masked image.",
                                           "Too many save / restore operators.",
                                           "The feature uses to much memory."};
  BSE::Trace("I", "PDF Renderer", "Unsupported features 0x%x", features);
  for (size_t bit = 0; bit < std::size(kTexts); ++bit)
    if (features & 1u << bit) BSE::Trace("I", "PDF Renderer", kTexts[bit]);
}

}  // namespace PDF
