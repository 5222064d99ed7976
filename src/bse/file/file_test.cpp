#include "bse/file/file.h"

#include <gtest/gtest.h>

#include "bse/error_context.h"
#include "test_files.h"

namespace BSE {
namespace {

std::string Path(const CFile& file) { return file.HasPath() ? file.GetPath() : ""; }

TEST(File, KnowsThePartsOfPaths) {
  struct {
    const char *path, *name, *extension, *parent;
  } cases[] = {{"/x/a.tar.gz", "a.tar.gz", "gz", "/x"},
               {"dir/.profile", ".profile", nullptr, "dir"},
               {"/a/", "a", nullptr, "/"},
               {"plain", "plain", nullptr, ""}};
  for (auto& c : cases) {
    CFile file(c.path);
    EXPECT_STREQ(file.GetFileName(), c.name);
    EXPECT_STREQ(file.GetExtension(), c.extension);
    CFile parent;
    parent.SetToParent(file);
    EXPECT_EQ(Path(parent), c.parent);
  }
  EXPECT_TRUE(CFile("x.pdf").HasExtension("PDF", true));
  EXPECT_EQ(Path(CFile(CFile("/a/"), "b")), "/a/b");
  EXPECT_EQ(Path(CFile(CFile(), "b")), "b");
  CFile file("/a/b");
  file.Resolve("../c/./d/");
  EXPECT_EQ(Path(file), "/a/c/d");
  char shown[12];
  CFile("/x/verylongname.pdf").Abbreviate(shown, sizeof shown);
  EXPECT_STREQ(shown, "very....pdf");
}

TEST(File, NamesAreShownWithoutPasswords) {
  const char* cases[][2] = {{"https://me:p@ss@host/a@b", "https://host/a@b"},
                            {"ftp://me:secret@host", "ftp://host"},
                            {"me@work://host/a@b", "me@work://host/a@b"},
                            {"/home/x://a@b", "/home/x://a@b"}};
  for (auto [name, shown] : cases) EXPECT_EQ(WithoutUserInfo(name), shown);
}

class FileSystem : public testing::Test {
protected:
  CFile In(const char* name) const { return CFile(m_folder.Path(name).c_str()); }
  CFile Write(const char* name, const char* text) const { return CFile(m_folder.Write(name, text).c_str()); }
  std::string Read(const CFile& file) const { return m_folder.Read(file.GetFileName()); }

  CTestFolder m_folder;
};

TEST_F(FileSystem, RenamesWithoutLosingAnything) {
  CFile a = Write("a", "A"), b = Write("b", "B"), missing = In("missing");
  EXPECT_FALSE(a.Rename(b, false));
  EXPECT_EQ(GetLastError()->GetCode(), 17u);
  EXPECT_FALSE(missing.Rename(b, true));
  EXPECT_EQ(Read(b), "B");
  EXPECT_TRUE(b.Rename(b, true));
  EXPECT_EQ(Read(b), "B");
  EXPECT_TRUE(a.Rename(b, true));
  EXPECT_EQ(Read(b), "A");
  EXPECT_FALSE(a.Exists());
  EXPECT_EQ(GetLastError()->GetCode(), 0u);
}

TEST_F(FileSystem, CreatesFoldersWithTheirParents) {
  EXPECT_FALSE(In("x/y/z").CreateDirectory(false));
  EXPECT_TRUE(In("x/y/z").CreateDirectory(true));
  EXPECT_TRUE(In("x/y/z").CreateDirectory(true));
  EXPECT_TRUE(In("x/y/z").IsDirectory());
  CFile file = Write("f", "");
  EXPECT_FALSE(file.CreateDirectory(true));
  EXPECT_EQ(GetLastError()->GetCode(), 17u);
  EXPECT_FALSE(CFile(file, "below").Exists());
  EXPECT_EQ(GetLastError()->GetCode(), 20u);
}

TEST(File, NamesAreShortenedAndTheFolderStays) {
  CFile file("/a.b/tmp7_report.pdf");
  EXPECT_FALSE(file.RemoveNamePrefix("tmq?_"));
  EXPECT_TRUE(file.RemoveNamePrefix("tmp?_"));
  file.ChangeExtension(".tiff");
  file.TruncateName(8);
  EXPECT_EQ(Path(file), "/a.b/rep.tiff");
}

}  // namespace
}  // namespace BSE
