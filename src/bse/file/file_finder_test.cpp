#include "bse/file/file_finder.h"

#include <gtest/gtest.h>

#include "bse/error_context.h"
#include "test_files.h"

namespace BSE {
namespace {

TEST(FileFinder, FindsFilesByExtension) {
  CTestFolder folder;
  const CFile directory(folder.Path("").c_str());
  for (const char* name : {"a.ttf", "a.TTF", "ttf", ".ttf"}) folder.Write(name, "");
  CFile(directory, "folder.ttf").CreateDirectory(false);
  std::filesystem::create_symlink("folder.ttf", folder.Path("link.ttf"));
  std::string found;
  for (CFileFinder finder(directory, true, "ttf"); finder.HasFile(); finder.FindNext())
    found += finder.GetFile().GetFileName();
  EXPECT_EQ(found, "a.ttf");

  EXPECT_TRUE(RemoveMatchingFiles(directory));
  EXPECT_FALSE(CFileFinder(directory, true).HasFile());
  EXPECT_EQ(GetLastError()->GetCode(), unsigned(ENOENT));
  EXPECT_TRUE(CFile(directory, "folder.ttf").IsDirectory());
}

}  // namespace
}  // namespace BSE
