/*
 * Exercises maps, arrays, reference-counted objects and geometry, mostly at their edges: growth,
 * removal, self-assignment, positions outside and a matrix without an inverse.
 */
#include <gtest/gtest.h>

#include <string>

#include "bse/array.h"
#include "bse/map.h"
#include "bse/path.h"

namespace {

// Counts its living instances in the test's own variable, which has to outlive them.
class CCounted : public BSE::CObject {
public:
  explicit CCounted(int& alive) : m_nAlive(alive) { ++m_nAlive; }
  ~CCounted() override { --m_nAlive; }

private:
  int& m_nAlive;
};

TEST(Map, KeepsOrderAndNumbersThroughGrowthAndRemoval) {
  BSE::CBasicMap map;
  int values[100];
  auto key = [](int i) { return (i % 2 ? "key " : "a key that is too long to lie in its entry ") + std::to_string(i); };
  for (int i = 0; i < 100; ++i) EXPECT_EQ(i, map.SetAt(key(i).data(), key(i).size(), &values[i]));
  for (int i = 0; i < 100; i += 3) EXPECT_EQ(&values[i], map.RemoveKey(key(i).data(), key(i).size()));
  EXPECT_EQ(66, map.GetCount());
  BSE::CBasicMap copy(map);
  int position = copy.GetStartPosition();
  for (int i = 0; i < 100; ++i) {
    void* expected = i % 3 ? &values[i] : nullptr;
    EXPECT_EQ(expected, map.Lookup(key(i).data(), key(i).size())) << i;
    if (!expected) continue;
    EXPECT_EQ(key(i), copy.GetKey(position));
    position = copy.GetNextPosition(position);
  }
  // The number of a removed key isn't given out again: key 0 comes back as 100.
  EXPECT_EQ(100, map.SetAt(key(0).data(), key(0).size(), nullptr));
}

TEST(Object, IsDestroyedWithItsLastReference) {
  int alive = 0;
  BSE::CObjectPtr<CCounted> first = new CCounted(alive);
  // Assigning an object to the pointer that holds it must not release the only reference before
  // the new one is taken.
  first = first.Get();
  EXPECT_EQ(1, first->GetRefCount());
  {
    BSE::CIObjectArray<CCounted> array;
    array.Add(first);
    array.Add(new CCounted(alive));
    array = array;
    BSE::CStringKeyIObjectMap<char, CCounted> map;
    map.SetAt("key", first);
    // Replacing the value releases the first object, which leaves the array and `first` as its two
    // holders.
    map.SetAt("key", array[1]);
    EXPECT_EQ(2, first->GetRefCount());
    first = nullptr;
    array.RemoveAt(0);
    EXPECT_EQ(1, alive);
  }
  EXPECT_EQ(0, alive);
}

TEST(Array, PositionsOutsideAreHarmless) {
  BSE::CArray<int> array;
  array[5] = 7;
  EXPECT_EQ(0, array[5]);
  array.Add(1);
  array.Add(2);
  array.InsertAt(0);
  array.RemoveAt(9);
  EXPECT_EQ(0, array[0]);
  EXPECT_EQ(2, array[2]);
  array.SetSize(1000);
  EXPECT_EQ(0, array[999]);
}

TEST(Path, SegmentsFindTheirStart) {
  BSE::CPath path;
  path.MoveTo(9, 9);
  path.MoveTo(0, 0);
  path.LineTo(10, 0);
  path.ClosePath();
  path.Bezier3To(1, 2, 3, 4, 20, 20);
  BSE::CPath expected;
  // The first MoveTo leaves no vertex, since another follows it, and the curve after ClosePath
  // begins with an added point at (0, 0).
  for (BSE::CVertex v : {BSE::CVertex{0, 0, 0}, {10, 0, 0x81}, {0, 0, 0}, {1, 2, 3}, {3, 4, 3}, {20, 20, 3}})
    expected.AddPoint(v);
  EXPECT_EQ(expected, path);
}

TEST(Matrix, OrientationsAndPageTurns) {
  BSE::CMatrix matrix;
  for (int k = 1; k <= 8; ++k) {
    matrix.SetOrientation(k);
    EXPECT_EQ(k, matrix.GetOrientation());
  }
  matrix.SetPageRotation(-270, BSE::CRect(0, 0, 600, 800));
  // -270 turns like 90, so the page of 600 by 800 becomes 800 wide and 600 high.
  EXPECT_EQ((BSE::CPoint{0, 600}), matrix.Transform(0, 0));
  EXPECT_EQ((BSE::CPoint{800, 0}), matrix.Transform(600, 800));
  matrix = BSE::CMatrix(2, 0, 0, 2, 0, 0);
  // Concat applies the new matrix first, so the shift of 10 is doubled to 20; Append applies it
  // last and leaves 10.
  EXPECT_EQ(BSE::CMatrix(2, 0, 0, 2, 20, 0), BSE::CMatrix(matrix).Concat({1, 0, 0, 1, 10, 0}));
  EXPECT_EQ(BSE::CMatrix(2, 0, 0, 2, 10, 0), BSE::CMatrix(matrix).Append({1, 0, 0, 1, 10, 0}));
  EXPECT_FALSE(BSE::CMatrix(1, 2, 2, 4, 0, 0).Invert());
}

TEST(Quadrilateral, ContainsAndIntersects) {
  BSE::CMatrix turn;
  turn.Translate(5, 5).Rotate(0.785398);
  BSE::CQuadrilateral diamond(BSE::CRect(-5, -5, 5, 5), turn);
  EXPECT_TRUE(diamond.ContainsPoint({5, 5}, 0));
  EXPECT_FALSE(diamond.ContainsPoint({0, 0.5}, 0.001));
  // The nearest corner, (0.5, 0.5), is 4.5 + 4.5 = 9 from the centre along the axes, beyond the
  // diamond's reach of about 7.07, although the bounding boxes overlap.
  EXPECT_FALSE(diamond.Intersects(BSE::CQuadrilateral(BSE::CRect(-2, -2, 0.5, 0.5))));
  EXPECT_TRUE(diamond.Intersects(BSE::CQuadrilateral(BSE::CRect(-2, -2, 4, 4))));
}

}  // namespace
