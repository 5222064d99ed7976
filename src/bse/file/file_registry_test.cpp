#include "bse/file/file_registry.h"

#include <gtest/gtest.h>

#include "test_files.h"

namespace BSE {
namespace {

TEST(FileRegistry, TouchesOnlyWhatItHolds) {
  CTestFolder folder;
  const CFile held(folder.Write("held", "").c_str()), other(folder.Write("other", "").c_str());
  CFileRegistry registry;
  EXPECT_TRUE(registry.Open(held));
  EXPECT_FALSE(registry.Open(held));
  EXPECT_FALSE(registry.Remove(other));
  EXPECT_TRUE(registry.Remove(held));
  EXPECT_TRUE(other.Exists() && !held.Exists());
}

}  // namespace
}  // namespace BSE
