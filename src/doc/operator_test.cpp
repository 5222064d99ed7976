/*
 * Checks who owns what when operators are moved and cloned, and where text adjustments end up.
 * Reference counts of a stub path show whether it is shared, and changing one operator after
 * cloning shows that the payloads are separate.
 */
#include "doc/operator.h"

#include <gmock/gmock.h>

namespace DOC {
namespace {

using testing::ElementsAre;

struct SEmptyPath : BSE::CObject, IPath {
  BSE::CObjectPtr<IExtractor<BSE::CVertex>> CreateVertexExtractor() override { return nullptr; }
  BSE::CObjectPtr<IGenerator<BSE::CVertex>> CreateVertexGenerator() override { return nullptr; }
  void Finalize() override {}
};

TEST(OperatorValue, MovingHandsThePayloadOnAndCloningSharesItsResources) {
  const auto path = BSE::MakeObject<SEmptyPath>();
  {
    COperator first(std::make_unique<CPathPaint>(path));
    COperator second = std::move(first);
    EXPECT_EQ(first.GetType(), COperator::None);
    EXPECT_EQ(first.Get<CPathPaint>(), nullptr);
    // One reference is the local pointer's, the other the payload's; a second payload would make
    // it 3.
    EXPECT_EQ(path->GetRefCount(), 2);

    first = second.Clone();
    first.Get<CPathPaint>()->stroke.line.dash = {1, 2};
    EXPECT_TRUE(second.Get<CPathPaint>()->stroke.line.dash.empty());
    EXPECT_EQ(path->GetRefCount(), 3);
  }
  EXPECT_EQ(path->GetRefCount(), 1);
  // Save carries no payload, so Clone has to pass a null pointer through.
  EXPECT_EQ(COperator(COperator::Save).Clone().Get<BSE::CMatrix>(), nullptr);
}

TEST(OperatorValue, TextKeepsItsAdjustmentsBeforeItsStrings) {
  COperator text(std::make_unique<CTextRunList>());
  CTextRun& run = text.Get<CTextRunList>()->Add(nullptr, 12);
  run.AddAdjustment(0);
  EXPECT_TRUE(run.adjustments.empty());
  run.AddString("a");
  run.AddAdjustment(10);
  run.AddAdjustment(5);
  run.AddString("b");
  run.AddAdjustment(-3);

  const COperator copy = text.Clone();
  text.Get<CTextRunList>()->Clear();
  EXPECT_THAT(copy.Get<CTextRunList>()->runs.at(0)->strings, ElementsAre("a", "b"));
  // Nothing was added before "a", hence the 0; 10 and 5 add up before "b", and -3 follows the last
  // string.
  EXPECT_THAT(copy.Get<CTextRunList>()->runs.at(0)->adjustments, ElementsAre(0, 15, -3));
}

}  // namespace
}  // namespace DOC
