// The page renderer's drawing target: a surface, and everything that decides how the next fill lands on it.
//
//   surface->SetClip(state.clip);
//   surface->SetAlpha(0.5);
//   surface->Fill(path, evenOdd, generator);
//
// Paths are filled as they come, in device pixels: there is no need to flatten, close or clip them first.
#pragma once

#include <vector>

#include "bse/object.h"
#include "render/paint/col_gen_factory.h"
#include "render/raster/clip_path.h"
#include "render/raster/rasterizer.h"
#include "render/raster/transparent_surface.h"

namespace EREI {

class CTransparentSurface : public BSE::CObject {
public:
  // Holds a reference to the surface.
  explicit CTransparentSurface(REN::CTransparentSurface* surface);

  REN::CTransparentSurface* GetSurface() const { return m_surface; }
  CColGenFactory& GetFactory() { return *m_factory; }

  // Valid for all fills that follow. Nothing but the clip is kept alive.
  void SetClip(REN::CClipPath* clip) { m_clip = clip; }  // null: the whole surface
  void SetAntiAliasing(bool antiAliasing) { m_antiAliasing = antiAliasing; }
  bool GetAntiAliasing() const { return m_antiAliasing; }
  void SetAlpha(double alpha);
  void SetAlphaIsShape(bool alphaIsShape) { m_compositing.alphaIsShape = alphaIsShape; }
  void SetBlendMode(int mode) { m_compositing.blendMode = mode; }
  void SetTransferTable(const unsigned char* table) { m_compositing.transfer = table; }  // 4 * 256 bytes, null for none
  void SetSoftMask(const REN::CSoftMask* mask) { m_compositing.softMask = mask; }        // null for none

  double GetAlpha() const { return m_compositing.alpha / 255.0; }  // as it is painted, in steps of a byte
  bool GetAlphaIsShape() const { return m_compositing.alphaIsShape; }
  int GetBlendMode() const { return m_compositing.blendMode; }
  const unsigned char* GetTransferTable() const { return m_compositing.transfer; }
  const REN::CSoftMask* GetSoftMask() const { return m_compositing.softMask; }
  bool GetNonKnockoutFlag() const { return !m_surface->GetKind().knockout; }

  // Of the whole surface, whatever the clip.
  void Clear(const REN::SColor& color) { m_surface->Fill(color); }
  void FlattenOnWhite() { m_surface->CompositeOnWhite(); }
  void RemoveBackdrop() { m_surface->RemoveBackdrop(); }

  // False without a generator; nothing is painted then.
  bool Fill(REN::IVertexSource& path, bool evenOdd, CColGen* generator);
  bool FillRect(const BSE::CRect& rect, CColGen* generator);

  // Paints through a raster of coverage bytes whose first pixel lies at device pixel (x, y): the way for glyphs, which
  // meet the rasterizer only at the border of the clip, or for a pattern.
  bool FillMask(const REN::ISurface& coverage, int x, int y, CColGen* generator);

private:
  REN::CRasterizer& PrepareRasterizer();

  // Calls spans(paint), which is to call paint(y, span) for all that is covered.
  template <class Spans>
  void Paint(CColGen& generator, Spans&& spans);
  void PaintMask(const BSE::CIntRect& box, const REN::Byte* mask, size_t stride, const REN::SSolidBlock& color);
  void PaintPath(CColGen& generator);
  int PaintGenerated(int y, const REN::SSpan& span, REN::ISpanGenerator& generator);

  BSE::CObjectPtr<REN::CTransparentSurface> m_surface;
  BSE::CObjectPtr<CColGenFactory> m_factory;
  BSE::CObjectPtr<REN::CClipPath> m_clip;
  bool m_antiAliasing = true;
  REN::SCompositing m_compositing;
  REN::CRasterizer m_rasterizer;
  std::vector<REN::Byte> m_clippedMask;
};

}  // namespace EREI
