#include <gmock/gmock.h>

#include "bse/error_context.h"
#include "bse/file/file_registry.h"
#include "test_files.h"

namespace BSE {
namespace {

class FileCopy : public testing::Test {
protected:
  FileCopy() {
    std::filesystem::create_directories(m_folder.Path("tree/inner/empty"));
    m_folder.Write("tree/inner/a", "a");
    m_folder.Write("page.png", "page");
  }
  CFile File(const char* name) const { return CFile(m_folder.Path(name).c_str()); }
  void Link(const char* name, const char* to) const {
    std::filesystem::create_symlink(m_folder.Path(to), m_folder.Path(name));
  }
  static int Outcome(bool isDone) { return isDone ? 0 : GetLastError()->GetCode(); }

  CTestFolder m_folder;
};

TEST_F(FileCopy, OverwritesOnlyWhenAskedToAndNeverItself) {
  m_folder.Write("old", "longer text");
  Link("link", "page.png");
  EXPECT_EQ(Outcome(File("page.png").Copy(File("old"), false)), EEXIST);
  EXPECT_EQ(Outcome(File("missing").Copy(File("old"), true)), ENOENT);
  EXPECT_EQ(m_folder.Read("old"), "longer text");
  EXPECT_EQ(Outcome(File("page.png").Copy(File("link"), true)), EINVAL);
  EXPECT_TRUE(File("page.png").Copy(File("old"), true));
  EXPECT_EQ(m_folder.Read("old"), "page");
}

TEST_F(FileCopy, TreesAreMergedOrReplaced) {
  ASSERT_TRUE(File("copy").CreateDirectory(false));
  m_folder.Write("copy/own", "own");
  EXPECT_EQ(Outcome(File("tree").CopyTree(File("copy"), false, false)), EEXIST);
  EXPECT_TRUE(File("tree").CopyTree(File("copy"), false, true));
  EXPECT_EQ(m_folder.Read("copy/own") + m_folder.Read("copy/inner/a"), "owna");
  EXPECT_TRUE(File("tree").CopyTree(File("copy"), true, false));
  EXPECT_FALSE(File("copy/own").Exists());
  EXPECT_TRUE(File("copy/inner/empty").IsDirectory());
}

TEST_F(FileCopy, NoTreeGoesIntoOrOverItsSource) {
  Link("link", "tree");
  for (auto [source, target] : {std::pair{"tree", "tree"},
                                {"tree", "tree/inner/new"},
                                {"tree", "link/new"},
                                {"tree/inner", "tree"},
                                {"tree/inner/a", "tree"}})
    EXPECT_EQ(Outcome(File(source).CopyTree(File(target), true, false)), EINVAL) << source << " " << target;
  EXPECT_EQ(m_folder.Read("tree/inner/a"), "a");
}

TEST_F(FileCopy, RemovingFollowsNoLink) {
  ASSERT_TRUE(File("other/more").CreateDirectory(true));
  Link("other/more/link", "tree");
  Link("other/nowhere", "missing");
  EXPECT_TRUE(File("other").RemoveTree());
  EXPECT_FALSE(File("other").Exists());
  EXPECT_EQ(m_folder.Read("tree/inner/a"), "a");
}

TEST_F(FileCopy, TakenNamesGetNumbers) {
  CFile name = File("free.png");
  EXPECT_TRUE(name.MakeUnique("-%u", true, 1));
  EXPECT_STREQ(name.GetFileName(), "free.png");
  EXPECT_TRUE(File("page.png").CopyUnique(name = File("page.png"), "-%u", true, 1));
  EXPECT_EQ(m_folder.Read("page-1.png"), "page");
  EXPECT_TRUE((name = File("page.png")).MakeUnique("-%u", true, 1));
  EXPECT_STREQ(name.GetFileName(), "page-2.png");
  EXPECT_TRUE(File("tree").CopyTreeUnique(name = File("tree"), " (%d%%)", true, 2));
  EXPECT_EQ(m_folder.Read("tree (2%)/inner/a"), "a");

  CFileRegistry registry;
  ASSERT_TRUE(registry.Open(File("page-1.png")));
  EXPECT_TRUE(registry.RenameUnique(File("page-1.png"), name = File("page.png"), ".%03d", false, 7));
  EXPECT_STREQ(name.GetFileName(), "page.png.007");
  EXPECT_EQ(Outcome(File("missing").RenameUnique(name, "-%u", true, 1)), ENOENT);
  for (const char* format : {"", "%s", "%u%n", "%"})
    EXPECT_EQ(Outcome(name.MakeUnique(format, true, 1)), EINVAL) << format;
}

}  // namespace
}  // namespace BSE
