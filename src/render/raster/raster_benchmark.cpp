// What each kind of painting costs, on an A4 page at 150 dpi.
//
//   cmake --build build --target benchmarks && build/benchmarks
#include <benchmark/benchmark.h>

#include "render/path/curve_converter.h"
#include "render/path/dash_converter.h"
#include "render/path/stroke_converter.h"
#include "render/raster/test_canvas.h"

namespace REN {
namespace {

// Times fills, strokes, clips, compositing, images, patterns and shadings on a canvas that SPage
// sets up. The page and its color are made before the timing loop, so the time is that of the loop
// body alone. The canvas is not cleared between iterations, which therefore paint over their own
// results; TextPage makes a new canvas each time instead. Benchmarks that go through Cover also
// report their pixels as items.
constexpr int Width = 1240, Height = 1754;

// The order of the members matters: canvas comes from device, and color needs both of them, so
// device has to be declared first and color last.
struct SPage {
  explicit SPage(SGroupKind kind = {.opaque = true}) : canvas(device.MakeCanvas(Width, Height, kind)) {}

  // Paints the whole page over and over; items are pixels.
  void Cover(benchmark::State& state, EREI::CColGen* generator) {
    for (auto _ : state) canvas->FillRect(BSE::CRect(0, 0, Width, Height), generator);
    // The 64-bit count stands first so that the whole product has 64 bits: at 2,174,960 pixels for
    // each iteration, an int would overflow after 987 of them.
    state.SetItemsProcessed(state.iterations() * Width * Height);
  }

  // Neighbors differ by 37 across and 11 down, so there are no even runs: component 1 at (2, 1)
  // gets 74 + 11 + 90 = 175.
  BSE::CObjectPtr<CSurface> MakeNoise(int width, int height, int components) {
    return device.MakeImage(width, height, components, [](int x, int y, int c) { return x * 37 + y * 11 + c * 90; });
  }

  CTestDevice device;
  BSE::CObjectPtr<EREI::CTransparentSurface> canvas;
  EREI::CColGenPtr color = device.MakeSolid(*canvas, {0.2, 0.4, 0.6});
};

// From a new surface to 5,000 glyphs on it.
void TextPage(benchmark::State& state) {
  SPage page;
  const auto glyph = page.MakeNoise(10, 14, 1);
  for (auto _ : state) {
    const auto canvas = page.device.MakeCanvas(Width, Height, {.opaque = state.range(0) != 0});
    // 50 lines of 100 glyphs: x goes from 70 to 1159 and y from 1600 down to 228, so no glyph is
    // cut by the page.
    for (int i = 0; i < 5000; ++i) canvas->FillMask(*glyph, 70 + i % 100 * 11, 1600 - i / 100 * 28, page.color);
  }
}
BENCHMARK(TextPage)->ArgName("opaque")->Arg(1)->Arg(0);

void FillCircle(benchmark::State& state) {
  SPage page;
  CPathStream circle = MakeCircle(620.3, 800.7, state.range(0));
  for (auto _ : state) page.canvas->Fill(circle, false, page.color);
}
BENCHMARK(FillCircle)->ArgName("radius")->Arg(5)->Arg(50)->Arg(600);

void FillRectangle(benchmark::State& state) {
  SPage page;
  // Width 1 touches 2 columns of pixels and width 1000 touches 1001, one on each side of the
  // rasterizer's NarrowRect of 64.
  for (auto _ : state) page.canvas->FillRect(BSE::CRect(10.3, 10.3, 10.4 + state.range(0), 510.7), page.color);
}
BENCHMARK(FillRectangle)->ArgName("width")->Arg(1)->Arg(1000);

void StrokeCircle(benchmark::State& state) {
  SPage page;
  CPathStream circle = MakeCircle(620.3, 800.7, state.range(0));
  constexpr double Dashes[] = {6, 3};
  for (auto _ : state) {
    CCurveConverter flat(&circle);
    CDashConverter dashes(&flat, 1);
    // A count of 0 leaves the pattern empty, so the dash converter stays in the chain for the
    // solid line too.
    dashes.SetDash(Dashes, state.range(1) ? 2 : 0, 0);
    CStrokeConverter outline(&dashes, 1);
    outline.SetLineWidth(1.5);
    page.canvas->Fill(outline, false, page.color);
  }
}
BENCHMARK(StrokeCircle)->ArgNames({"radius", "dashed"})->ArgsProduct({{5, 500}, {0, 1}});

void ClipAndFill(benchmark::State& state) {
  SPage page;
  const BSE::CRect all(0, 0, Width, Height);
  CPathStream circle = MakeCircle(620.3, 800.7, state.range(0));
  for (auto _ : state) {
    // Starts from the whole page again, so clips do not pile up over the iterations. Making the
    // clip is part of the time.
    page.canvas->SetClip(CClipPath::Create(all)->Intersect(circle, false));
    page.canvas->FillRect(all, page.color);
  }
}
BENCHMARK(ClipAndFill)->ArgName("radius")->Arg(10)->Arg(500);

void Composite(benchmark::State& state, SGroupKind kind, int blendMode) {
  SPage page(kind);
  page.canvas->SetAlpha(0.5);
  page.canvas->SetBlendMode(blendMode);
  page.Cover(state, page.color);
}
BENCHMARK_CAPTURE(Composite, paper, {.opaque = true}, BlendNormal);
BENCHMARK_CAPTURE(Composite, group, {}, BlendNormal);
BENCHMARK_CAPTURE(Composite, knockout, {.knockout = true}, BlendNormal);
BENCHMARK_CAPTURE(Composite, multiply, {}, BlendMultiply);
BENCHMARK_CAPTURE(Composite, dodge, {}, BlendColorDodge);
BENCHMARK_CAPTURE(Composite, hue, {}, BlendHue);

void Image(benchmark::State& state, int components, double enlargement, double angle) {
  SPage page;
  const auto image = page.MakeNoise(int(Width / enlargement), int(Height / enlargement), components);
  const CSpanInterpolator map(*image, BSE::CMatrix().Rotate(angle).Scale(Width, Height));
  // The generator is an argument of Cover, so it is made once, before the loop.
  page.Cover(state, page.canvas->GetFactory().CreateImage(image, map, 0));
}
BENCHMARK_CAPTURE(Image, copied, 3, 1, 0);
BENCHMARK_CAPTURE(Image, gray, 1, 1, 0);
BENCHMARK_CAPTURE(Image, bilinear, 3, 1.5, 0);
BENCHMARK_CAPTURE(Image, grayBilinear, 1, 1.5, 0);
BENCHMARK_CAPTURE(Image, nearest, 3, 2.5, 0);
BENCHMARK_CAPTURE(Image, rotated, 3, 1, 0.1);

void Pattern(benchmark::State& state) {
  SPage page;
  const auto cell = page.device.MakeCanvas(20, 20, {});
  cell->FillRect(BSE::CRect(2, 2, 12.5, 12.5), page.color);
  const SPatternMap map({}, BSE::CMatrix().RotateDegrees(int(state.range(0))), BSE::CRect(0, 0, 20, 20), 20, 20);
  page.Cover(state, page.canvas->GetFactory().CreatePatternImage(cell->GetSurface(), map, 0));
}
BENCHMARK(Pattern)->ArgName("degrees")->Arg(0)->Arg(30);

void Shading(benchmark::State& state) {
  SPage page;
  // Both types get the same six numbers. For type 3 they are two circles with centers 721 apart
  // and radii that differ by 750, so the small one lies within the large one and, extended, they
  // cover the page.
  constexpr double Coords[] = {300, 300, 50, 700, 900, 800};
  constexpr bool Extend[] = {true, true};
  auto create =
      state.range(0) == 2 ? &EREI::CColGenFactory::CreateType2Shading : &EREI::CColGenFactory::CreateType3Shading;
  page.Cover(state, (page.canvas->GetFactory().*create)(page.device.GetSpace(3), {}, {}, {}, Coords, Extend, {}));
}
BENCHMARK(Shading)->ArgName("type")->Arg(2)->Arg(3);

}  // namespace
}  // namespace REN
