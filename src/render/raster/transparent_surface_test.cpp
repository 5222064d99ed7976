// Compositing is held against the transparency model of PDF, computed for one pixel in floating point.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "bse/work_limit.h"
#include "render/raster/soft_mask.h"
#include "render/raster/test_canvas.h"

namespace REN {
namespace {

using testing::ElementsAre;
using CValues = std::vector<double>;  // light, 0 to 1

// The expected blend of one component, with backdrop b and source s as light. Modes without a
// case, Normal among them, return the source.
double BlendComponent(int mode, double b, double s) {
  switch (mode) {
    case BlendMultiply:
      return b * s;
    case BlendScreen:
      return b + s - b * s;
    case BlendOverlay:
      // Overlay is hard light with the two colours swapped, so the backdrop decides between
      // multiplying and screening.
      return BlendComponent(BlendHardLight, s, b);
    case BlendDarken:
      return std::min(b, s);
    case BlendLighten:
      return std::max(b, s);
    case BlendColorDodge:
      // The test for b comes first because b = 0 with s = 1 would be 0 / 0. For other b, s = 1
      // divides to infinity, which min turns into 1. Color burn mirrors this at b = 1 and s = 0.
      return b == 0 ? 0 : std::min(1.0, b / (1 - s));
    case BlendColorBurn:
      return b == 1 ? 1 : 1 - std::min(1.0, (1 - b) / s);
    case BlendHardLight:
      // At s = 0.75 and b = 0.4 this screens 0.4 with 0.5, which gives 0.7.
      return s <= 0.5 ? b * 2 * s : BlendComponent(BlendScreen, b, 2 * s - 1);
    case BlendSoftLight:
      if (s <= 0.5) return b - (1 - 2 * s) * b * (1 - b);
      // The polynomial and the root meet at b = 0.25, where both are 0.5.
      return b + (2 * s - 1) * ((b <= 0.25 ? ((16 * b - 12) * b + 4) * b : std::sqrt(b)) - b);
    case BlendDifference:
      return std::fabs(b - s);
    case BlendExclusion:
      return b + s - 2 * b * s;
    default:
      return s;
  }
}

// Modes before BlendHue work on each component alone; the others mix three components, so this
// relies on the order of the enum. The result starts as the colour that is then adjusted: the
// backdrop for saturation and luminosity, else the source.
CValues BlendValues(int mode, const CValues& b, const CValues& s) {
  CValues result = mode == BlendSaturation || mode == BlendLuminosity ? b : s;
  if (mode < BlendHue) {
    for (size_t c = 0; c < b.size(); ++c) result[c] = BlendComponent(mode, b[c], s[c]);
    return result;
  }
  const CValues& light = mode == BlendLuminosity ? s : b;
  // A fourth component, black, is not part of the three-component arithmetic and comes whole from
  // the colour that gives the light. A single gray is treated the same way and is finished here.
  if (b.size() != 3) result.back() = light.back();
  if (b.size() == 1) return result;
  auto luminosity = [](const CValues& c) { return 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2]; };
  auto low = [](const CValues& c) { return std::min({c[0], c[1], c[2]}); };
  auto high = [](const CValues& c) { return std::max({c[0], c[1], c[2]}); };
  auto map = [&](double origin, double factor, double target) {
    for (int c = 0; c < 3; ++c) result[c] = target + (result[c] - origin) * factor;
  };
  const CValues& vivid = mode == BlendHue ? b : s;
  // Moves the lowest component to 0 and stretches the spread to that of the vivid colour. The
  // result must have a spread of its own, or this divides by zero.
  if (mode <= BlendSaturation) map(low(result), (high(vivid) - low(vivid)) / (high(result) - low(result)), 0);
  const double l = luminosity(light);
  map(luminosity(result), 1, l);
  // Pulls the components towards the luminosity until the lowest is 0: with l = 0.3 and a lowest
  // of -0.1 the factor is 0.75, and 0.3 - 0.4 * 0.75 = 0. The next line does the same for the
  // highest at 1, on the values this one leaves.
  if (low(result) < 0) map(l, l / (l - low(result)), l);
  if (high(result) > 1) map(l, (1 - l) / (high(result) - l), l);
  return result;
}

struct SModelPixel {
  CValues color;
  double alpha;
};

// One pixel of a group on an initial backdrop.
struct SModelGroup {
  SModelGroup(const SModelPixel& initial, bool isKnockout) : initial(initial), shown(initial), isKnockout(isKnockout) {}

  // Shape says how far the element replaces what was there, opacity how strongly it paints within
  // the shape. The two act differently only in a knockout group.
  void Paint(const CValues& source, double shape, double opacity, int mode) {
    // A copy, because the loop overwrites the shown colour. A knockout group composites each
    // element with the initial backdrop, not with earlier elements.
    const SModelPixel below = isKnockout ? initial : shown;
    const double a = shape * opacity;
    // With shape 0.75, opacity 0.6 and a group alpha of 0.8, a is 0.45: a plain group gets 0.55 *
    // 0.8 + 0.45 = 0.89, a knockout group only 0.25 * 0.8 + 0.45 = 0.65.
    groupAlpha = (1 - shape) * groupAlpha + (shape - a) * (isKnockout ? 0 : groupAlpha) + a;
    const double alpha = initial.alpha + groupAlpha - initial.alpha * groupAlpha;
    const CValues blend = BlendValues(mode, below.color, source);
    // The sums are colours times alpha, hence the division at the end, which needs an alpha above
    // zero. The source counts unblended as far as the backdrop is transparent.
    for (size_t c = 0; c < source.size(); ++c) {
      const double laid =
          (shape - a) * below.alpha * below.color[c] + a * ((1 - below.alpha) * source[c] + below.alpha * blend[c]);
      shown.color[c] = ((1 - shape) * shown.alpha * shown.color[c] + laid) / alpha;
    }
    // Set after the loop, which still needs the old alpha for every component.
    shown.alpha = alpha;
  }

  // Takes the initial backdrop's share out of the shown colour, the counterpart of RemoveBackdrop.
  // On an opaque backdrop of 0.4 with group alpha 0.5, a shown 0.6 becomes 0.8, and half of each
  // gives 0.6 again. The group must have painted something, or this divides by zero.
  CValues GetOwnColor() const {
    CValues color = shown.color;
    for (size_t c = 0; c < color.size(); ++c)
      color[c] += (color[c] - initial.color[c]) * (initial.alpha / groupAlpha - initial.alpha);
    return color;
  }

  SModelPixel initial, shown;
  bool isKnockout;
  double groupAlpha = 0;
};

class CSurfaceTest : public testing::Test {
protected:
  static constexpr int Width = 101;

  // Paints row 0 with the shape as its coverage.
  void Paint(EREI::CTransparentSurface& canvas, const CValues& light, double shape, double opacity, int mode) {
    DOC::CColor color;
    // Colours with four components are inks, so light 0.8 is passed as ink 0.2.
    for (double value : light) color.Add(light.size() == 4 ? 1 - value : value);
    canvas.SetAlpha(opacity);
    canvas.SetBlendMode(mode);
    // The rectangle is only `shape` high, so 0.75 covers three quarters of row 0 and arrives as
    // coverage.
    canvas.FillRect(BSE::CRect(0, 0, Width, shape), device.MakeSolid(canvas, color));
  }

  void LayOn(EREI::CTransparentSurface& canvas, EREI::CTransparentSurface& group, double opacity) {
    // Has to come before the page is painted: the group reads its backdrop until then, and its
    // colours still contain the page, which would otherwise count twice. An isolated group has no
    // backdrop, and the call returns at once.
    group.RemoveBackdrop();
    canvas.SetAlpha(opacity);
    canvas.SetBlendMode(BlendNormal);
    canvas.FillRect(BSE::CRect(0, 0, Width, 1), canvas.GetFactory().CreateXObject(group.GetSurface(), 0, 0));
  }

  CTestDevice device;
};

TEST_F(CSurfaceTest, GroupsFollowTheModelInEveryBlendMode) {
  constexpr double Tolerance = 5;  // each of the five layers rounds down
  const CValues colors[] = {{0.8, 0.6, 0.2, 0.8}, {0.4, 0.2, 0.8, 0.6}, {0.2, 0.6, 0.4, 0.4}};
  // The variant packs all choices: the low four bits are the mode, 16, 32 and 64 are the flags,
  // and each 128 moves to the next number of components. Variant 178 is mode 2 in an isolated
  // knockout group with 3 components on a transparent page.
  for (int variant = 0; variant < 16 * 8 * 3; ++variant) {
    const int mode = variant % 16, components = std::array{1, 3, 4}[variant / 128];
    const bool isIsolated = variant & 16, isKnockout = variant & 32, isOnPaper = variant & 64;
    auto getColor = [&](int i) { return CValues(colors[i].begin(), colors[i].begin() + components); };

    const auto page = device.MakeCanvas(Width, 1, {.opaque = isOnPaper}, components);
    SModelGroup pageModel({CValues(components, 1), isOnPaper ? 1.0 : 0.0}, false);
    Paint(*page, getColor(0), 1, 0.8, BlendNormal);
    pageModel.Paint(getColor(0), 1, 0.8, BlendNormal);

    const auto group = device.MakeCanvas(Width, 1, {.knockout = isKnockout}, components);
    if (!isIsolated) group->GetSurface()->SetBackdrop(page->GetSurface(), 0, 0);
    // The initial colour of an isolated group has alpha 0 and so no weight, yet it must not be
    // gray: BlendSaturation would divide by its zero spread, and the NaN would survive a weight of
    // 0.
    SModelGroup groupModel(isIsolated ? SModelPixel{getColor(0), 0} : pageModel.shown, isKnockout);
    // The second layer covers only part of the pixel, so that shape and opacity differ and
    // knocking out shows.
    for (auto [i, shape, opacity] : {std::tuple(1, 1.0, 0.8), std::tuple(2, 0.75, 0.6)}) {
      Paint(*group, getColor(i), shape, opacity, mode);
      groupModel.Paint(getColor(i), shape, opacity, mode);
    }
    LayOn(*page, *group, 0.8);
    // The group is laid on the page like one element, whose opacity is the group's alpha times the
    // constant 0.8.
    pageModel.Paint(groupModel.GetOwnColor(), 1, 0.8 * groupModel.groupAlpha, BlendNormal);

    // On white, one comparison tests colour and alpha together: alpha 0.5 with colour 0.2 is
    // expected as 1 - 0.5 * 0.8 = 0.6.
    page->FlattenOnWhite();
    for (int x : {0, Width - 1}) {
      for (int c = 0; c < components; ++c) {
        const double expected = 1 - pageModel.shown.alpha * (1 - pageModel.shown.color[c]);
        ASSERT_NEAR(GetPixel(*page->GetSurface(), x, 0)[c], 255 * expected, Tolerance) << "variant " << variant;
      }
    }
  }
}

TEST(BlendModes, HoldForAllPairsOfComponents) {
  for (int mode = BlendMultiply; mode < BlendHue; ++mode) {
    for (int b = 0; b < 256; ++b) {
      std::vector<Byte> backdrop(256, b), source(256);
      std::iota(source.begin(), source.end(), 0);
      // BlendRow overwrites the source with the blend. As the source counted up from 0, the index
      // still tells which value went in.
      BlendRow(mode, backdrop.data(), source.data(), 256, 1);
      for (int s = 0; s < 256; ++s)
        ASSERT_NEAR(source[s], 255 * BlendComponent(mode, b / 255.0, s / 255.0), 2) << mode << ": " << b << ", " << s;
    }
  }
}

// The vector loops against plain arithmetic, at every length: no pixel behind the end may change.
TEST(Composite, RowsAreMixedExactly) {
  // The fixed seed makes a failure repeat with the same rows.
  std::mt19937 random(1);
  auto makeRow = [&] {
    std::vector<Byte> row(50 * 4 + RowPadding);
    // About a quarter of the bytes are forced to 0 or 255, the ends of the range, which plain
    // random bytes would seldom hit.
    for (Byte& byte : row) byte = static_cast<Byte>(random() % 4 ? random() : 255 * (random() % 2));
    return row;
  };
  for (int n : {1, 3, 4}) {
    for (int count = 1; count < 50; ++count) {
      const std::vector<Byte> old = makeRow(), oldAlpha = makeRow(), source = makeRow(), weights = makeRow();
      std::vector<Byte> mixed = old, even = old, covered = old, alpha = oldAlpha;
      MixRow(mixed.data(), source.data(), false, weights.data(), count, n);
      // The cast selects the overload that takes one weight for the whole row.
      MixRow(even.data(), source.data(), false, unsigned(weights[0]), count, n);
      CoverRow(covered.data(), alpha.data(), source.data(), false, weights.data(), count, n);
      // Runs over the entire buffer, with the padding. Past count the weight is 0, so the old
      // bytes must still be there.
      for (size_t i = 0; i < old.size(); ++i) {
        // Divisions round down as in the loops under test: weight 128 on alpha 128 unites to 256 -
        // 64 = 192, and the colour is then mixed with 255 * 128 / 192 = 170.
        const int x = int(i) / n, w = x < count ? weights[x] : 0, united = w + oldAlpha[x] - w * oldAlpha[x] / 255;
        auto mix = [&](int weight) { return (old[i] * (255 - weight) + source[i] * weight) / 255; };
        ASSERT_EQ(mixed[i], mix(w));
        ASSERT_EQ(even[i], mix(x < count ? weights[0] : 0));
        ASSERT_EQ(alpha[x], united);
        // Where both alphas are 0 there is nothing to divide by, and the colour must stay.
        ASSERT_EQ(covered[i], mix(united ? 255 * w / united : 0));
      }
    }
  }
}

TEST_F(CSurfaceTest, KnockingOutCountsAsWork) {
  constexpr int Times = 100;
  const auto group = device.MakeCanvas(Width, 1, {.knockout = true}, 3);
  Paint(*group, {1, 0, 0}, 1, 1, BlendNormal);  // the row's memory counts once
  const BSE::CWorkLimit limit(0);
  const int64_t before = limit.GetAccount().work;
  for (int i = 0; i < Times; ++i) Paint(*group, {0, 1, 0}, 1, 0.5, BlendNormal);
  // The account counts down as work is spent. Each of the 100 fills must take at least the 101
  // pixels of the row, though the row already has its memory.
  EXPECT_GE(before - limit.GetAccount().work, Times * Width);
}

TEST_F(CSurfaceTest, OnlyPaintedRowsLeaveTheBlankOne) {
  const auto page = device.MakeCanvas(Width, 30);
  const ISurface& surface = *page->GetSurface();
  // White on white paper: Paint returns before it fetches a row, so all 30 rows must stay blank
  // after this.
  page->FillRect(BSE::CRect(0, 0, Width, 30), device.MakeSolid(*page, {1}));
  page->FillRect(BSE::CRect(5, 20, 9, 21), device.MakeSolid(*page, {1, 0, 0.5}));
  for (int y = 0; y < 30; ++y) EXPECT_EQ(surface.IsBlankRow(y), y != 20);
  EXPECT_THAT(GetPixel(surface, 5, 20), ElementsAre(255, 0, 127));
  // The rectangle ends at x = 9, so this is the first pixel to its right: its row has memory by
  // now and must still be white.
  EXPECT_THAT(GetPixel(surface, 9, 20), ElementsAre(255, 255, 255));
}

TEST_F(CSurfaceTest, ReusedMemoryShowsNothingOfItsPast) {
  constexpr int Side = 700;
  // The image is released at once, so that the canvas below may get its memory with the 99s still
  // in it.
  device.MakeImage(Side, Side, 3, [](int, int, int) { return 99; });
  const auto page = device.MakeCanvas(Side, Side);
  // A black column one pixel wide gives every row memory of its own; otherwise the last pixel
  // would be read from the blank row.
  page->FillRect(BSE::CRect(0, 0, 1, Side), device.MakeSolid(*page, {0}));
  EXPECT_THAT(GetPixel(*page->GetSurface(), Side - 1, Side - 1), ElementsAre(255, 255, 255));
  device.MakeImage(Side, Side, 3, [](int, int, int) { return 99; });
  EXPECT_THAT(GetPixel(CSurface(nullptr, nullptr, Side, Side, 3), Side - 1, Side - 1), ElementsAre(0, 0, 0));
  // The size in bytes exceeds 64 bits; the surface must end up without pixels instead of with a
  // wrapped size.
  EXPECT_FALSE(CSurface(nullptr, nullptr, INT32_MAX, INT32_MAX, 4).HasPixels());
}

TEST_F(CSurfaceTest, TransferMapsTheSourceAlone) {
  Byte inverse[4 * 256];
  // Inverting and cutting to a byte gives 255 - i % 256, the same inversion in all four tables.
  for (int i = 0; i < 4 * 256; ++i) inverse[i] = static_cast<Byte>(~i);
  const auto page = device.MakeCanvas(Width, 1);
  page->SetTransferTable(inverse);
  Paint(*page, {1, 0, 0}, 1, 0.2, BlendNormal);
  // Red turns into cyan before it is laid on the paper with opacity 0.2: the red component falls
  // to 255 * 0.8 = 204, the others stay at 255.
  EXPECT_THAT(GetPixel(*page->GetSurface(), 7, 0), ElementsAre(204, 255, 255));
}

TEST_F(CSurfaceTest, SoftMasksTakeLuminosityOrAlphaAndAConstantOutside) {
  const auto group = device.MakeCanvas(10, 1, {});
  Paint(*group, {0, 1, 0}, 1, 0.6, BlendNormal);
  // Shifts by 20, so that pixel 20 of the page takes its value from pixel 0 of the group.
  const CSpanInterpolator map(BSE::CMatrix(1, 0, 0, 1, -20, 0), BSE::CMatrix());
  // Luminosity is taken with the group on this red: 0.4 * 0.3 + 0.6 * 0.59 = 0.474, about 120 of
  // 255. The alpha alone is 0.6, thus 153.
  const double backdrop[] = {1, 0, 0};
  for (bool isLuminosity : {false, true}) {
    const auto page = device.MakeCanvas(Width, 1, {.opaque = true}, 1);
    EREI::CColGenFactory& factory = page->GetFactory();
    const auto values = isLuminosity ? factory.CreateLuminosity(group->GetSurface(), map, nullptr, backdrop)
                                     : factory.CreateAlpha(group->GetSurface(), map, nullptr);
    // 55 is the mask's value wherever the area drawn below does not reach.
    CSoftMask mask(Width, 1, 55);
    CPathStream area;
    area.AddRect(20, 0, 10, 1);
    mask.Draw(area, false, values->GetGenerator());
    page->SetSoftMask(&mask);
    // Black on white paper turns the mask into the picture: a pixel becomes 255 minus the mask's
    // value, which the loop reverses.
    Paint(*page, {0}, 1, 1, BlendNormal);
    for (int x = 0; x < Width; ++x)
      EXPECT_EQ(255 - page->GetSurface()->GetRow(0)[x], x < 20 || x >= 30 ? 55 : isLuminosity ? 120 : 153) << x;
  }
}

TEST_F(CSurfaceTest, BackdropMayReachOverTheBorder) {
  const auto page = device.MakeCanvas(Width, 1), group = device.MakeCanvas(Width, 1, {});
  Paint(*page, {1, 1, 0}, 1, 1, BlendNormal);
  // At x = 90 only the group's pixels 0 to 10 lie over the page, which is 101 wide, so the
  // backdrop has to be copied.
  group->GetSurface()->SetBackdrop(page->GetSurface(), 90, 0);
  Paint(*group, {0, 1, 1}, 1, 1, BlendMultiply);
  // Cyan multiplied with the page's yellow is green. The next pixel lies beyond the page and has
  // no backdrop, so cyan shows unblended.
  EXPECT_THAT(GetPixel(*group->GetSurface(), 10, 0), ElementsAre(0, 255, 0));
  EXPECT_THAT(GetPixel(*group->GetSurface(), 11, 0), ElementsAre(0, 255, 255));
}

// Glyphs have short cuts of their own, which must paint what the general way does.
TEST_F(CSurfaceTest, MasksArePaintedLikeMaskedFills) {
  // The values wrap at 256, x = 10 in row 0 giving 290 - 256 = 34, so the glyph has strong and
  // weak coverage side by side.
  const auto glyph = device.MakeImage(21, 9, 1, [](int x, int y, int) { return x * 29 + y * 53; });
  CPathStream circle = MakeCircle(50, 50, 45);
  const auto all = CClipPath::Create(BSE::CRect(0, 0, 100, 100));
  // The three clips are the whole canvas, a box with edges inside pixels, and a curved outline.
  // The box ends at 48.25, in the midst of the glyph's rows 44 to 52.
  for (const auto& clip : {all, all->Intersect(BSE::CRect(10.5, 0, 60, 48.25)), all->Intersect(circle, false)}) {
    for (bool opaque : {true, false}) {
      const auto direct = device.MakeCanvas(100, 100, {opaque}), general = device.MakeCanvas(100, 100, {opaque});
      const auto color = device.MakeSolid(*direct, {0.2, 0.4, 0.9});
      direct->SetClip(clip), general->SetClip(clip);
      // The glyph is 21 wide, so -7 and 85 hang over the left and right borders, and 40 lies
      // within the canvas.
      for (int x : {-7, 40, 85}) {
        direct->FillMask(*glyph, x, 44, color);
        EREI::CColGenFactory& factory = general->GetFactory();
        general->FillRect(all->GetBox(), factory.CreateMasked(color, factory.CreateGlyph(glyph, x, 44)));
      }
      direct->FlattenOnWhite(), general->FlattenOnWhite();
      // Without this, two canvases on which nothing was painted would pass as equal.
      EXPECT_FALSE(direct->GetSurface()->IsBlankRow(45));
      for (int i = 0; i < 100 * 100; ++i)
        ASSERT_EQ(GetPixel(*direct->GetSurface(), i % 100, i / 100),
                  GetPixel(*general->GetSurface(), i % 100, i / 100));
    }
  }
}

}  // namespace
}  // namespace REN
