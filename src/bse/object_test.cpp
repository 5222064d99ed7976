/*
 * Checks when counted objects die, using a tally kept by their constructor and destructor, and
 * that small addresses are treated as null.
 */
#include "bse/object.h"

#include <gtest/gtest.h>

#include "bse/containers/array.h"
#include "bse/containers/map.h"

namespace BSE {
namespace {

class CCounted : public CObject {
public:
  explicit CCounted(int& alive) : m_nAlive(alive) { ++m_nAlive; }
  ~CCounted() override { --m_nAlive; }

private:
  int& m_nAlive;
};

TEST(Object, IsDestroyedWithItsLastReference) {
  int alive = 0;
  CObjectPtr<CCounted> first = new CCounted(alive);
  // Would destroy the object if the pointer let go before taking it again.
  first = first.Get();
  EXPECT_EQ(1, first->GetRefCount());
  {
    CIObjectArray<CCounted> array;
    array.Add(first);
    array.Add(new CCounted(alive));
    array = array;
    CStringKeyIObjectMap<char, CCounted> map;
    map.SetAt("key", first);
    map.SetAt("key", array[1]);
    // Held by `first` and the array; the map gave up its reference when the key was set again.
    EXPECT_EQ(2, first->GetRefCount());
    first = nullptr;
    array.RemoveAt(0);
    EXPECT_EQ(1, alive);
  }
  EXPECT_EQ(0, alive);
}

TEST(Object, SmallAddressesCountAsNull) {
  // Following this address would crash, so the test also shows that no count is touched.
  CObjectPtr<CCounted> none(reinterpret_cast<CCounted*>(4088)), copy = none;
  copy = none;
  EXPECT_TRUE(IsNull(copy.Get()));
}

}  // namespace
}  // namespace BSE
