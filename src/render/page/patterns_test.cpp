#include "render/page/patterns.h"

#include <gmock/gmock.h>

namespace PDF {
namespace {

// Very many patterns must not fill the memory, but a page with many is no reason to give up.
TEST(DrawnPaint, IsDrawnAgainWhereThereIsNoRoomToKeepIt) {
  const BSE::CIntRect page = {0, 0, 1000, 1000}, corner = {0, 0, 10, 10};
  BSE::CWorkLimit::SAccount account = [] {
    const BSE::CWorkLimit limit(0);
    return BSE::CWorkLimit::GetAccount();
  }();
  account.room = account.room / 2 + 2 * CDrawnPaint::PixelBytes * page.x2 * page.y2;
  const BSE::CWorkLimit limit(account);
  CDrawnPaint paints[3];
  std::vector<int> widths;  // of what is drawn
  for (const BSE::CIntRect& area : {page, corner, corner})
    for (CDrawnPaint& paint : paints)
      paint.Get(area, page, [&](const BSE::CIntRect& part) {
        widths.push_back(part.GetWidth());
        return EREI::CColGenPtr();
      });
  EXPECT_THAT(widths, testing::ElementsAre(1000, 1000, 1000, 10, 10));
  EXPECT_FALSE(limit.WasReached());
}

}  // namespace
}  // namespace PDF
