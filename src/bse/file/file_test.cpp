#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

#include "bse/error_context.h"
#include "bse/file/file_finder.h"
#include "bse/file/file_stream.h"
#include "bse/path_text.h"

using namespace BSE;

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

class FileSystem : public testing::Test {
protected:
  void SetUp() override {
    char path[64] = "/tmp/file_test_XXXXXX";
    ASSERT_TRUE(mkdtemp(path));
    m_folder.SetPath(path);
  }
  void TearDown() override { EXPECT_EQ(system((std::string("rm -r ") + m_folder.GetPath()).c_str()), 0); }

  CFile In(const char* name) { return CFile(m_folder, name); }
  CFile Write(const char* name, const char* text) {
    CFile file = In(name);
    CObjectPtr<IStream> stream = new CFileStream(file.GetPath(), CFileStream::ForWriting);
    stream->WriteAll(reinterpret_cast<const unsigned char*>(text), strlen(text));
    return file;
  }
  std::string Read(const CFile& file) {
    CObjectPtr<IStream> stream = new CFileStream(file.GetPath(), CFileStream::ForReading);
    CByteArray bytes;
    return stream->ReadToEnd(bytes) ? std::string(bytes.begin(), bytes.end()) : "unreadable";
  }

  CFile m_folder;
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

TEST_F(FileSystem, FindsFilesByExtension) {
  for (const char* name : {"a.ttf", "a.TTF", "ttf", ".ttf"}) Write(name, "");
  In("folder.ttf").CreateDirectory(false);
  std::string found;
  for (CFileFinder finder(m_folder, true, "ttf"); finder.HasFile(); finder.FindNext())
    found += finder.GetFile().GetFileName();
  EXPECT_EQ(found, "a.ttf");
  EXPECT_FALSE(CFileFinder(In("missing"), true).HasFile());
  EXPECT_EQ(GetLastError()->GetCode(), 2u);
}

TEST(PathText, ResolvesAndRelates) {
  const char* normalized[][2] = {
      {"a/./b/../c", "a/c"}, {"../a", "../a"}, {"/../a", "/a"}, {"a/..", "./"}, {"a//b", "a//b"}};
  for (auto& c : normalized) {
    CString path(c[0]);
    PathRemoveDotSegments(path);
    EXPECT_STREQ(path, c[1]);
  }
  const char* resolved[][3] = {
      {"", "/x/y", "/x/y"}, {"c", "/x/y", "/x/c"}, {"/c", "/x/y", "/c"}, {"../c", "a/b/c", "a/c"}};
  for (auto& c : resolved) {
    CString path(c[0]);
    PathResolve(path, CString(c[1]));
    EXPECT_STREQ(path, c[2]);
  }
  const char* relative[][3] = {{"/a/x", "/a/b/c", "../x"}, {"/a/b/", "/a/b/c", "."}, {"/a", "/a", ""}};
  for (auto& c : relative) {
    CString path(c[0]);
    PathMakeRelative(path, CString(c[1]));
    EXPECT_STREQ(path, c[2]);
  }
  CWString folder(W(u"a/b"));
  EXPECT_TRUE(PathCombine(folder, CWString(W(u"c/../d"))));
  EXPECT_STREQ(ToNarrow(folder), "a/b/d");
}

}  // namespace
