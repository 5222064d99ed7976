#include "bse/file/file_cache.h"

#include <gmock/gmock.h>

#include "bse/stream/read_at_most.h"
#include "test_files.h"

namespace BSE {
namespace {

class FileCache : public testing::Test {
protected:
  static std::string Text(IStream* stream) { return stream ? ReadAtMost(*stream, 100) : "none"; }

  CTestFolder m_folder;
  CVariable m_home{"HOME", m_folder.Path("home")};
  const std::string m_entry = "home/.quill-mark/Caches/Test/key";
};

TEST_F(FileCache, GivesBackOnlyWhatIsIntact) {
  CFileCache<false> cache("Test");
  EXPECT_EQ(Text(cache.Get("key")), "none");
  ASSERT_TRUE(cache.Put("key", "", 0));
  EXPECT_EQ(Text(cache.Get("key")), "");
  ASSERT_TRUE(cache.Put("key", "abc", 3));
  EXPECT_EQ(Text(cache.Get("key")), "abc");
  const std::string stored = m_folder.Read(m_entry);
  EXPECT_THAT(stored, testing::AllOf(testing::SizeIs(23), testing::StartsWith("\xA9\x99\x3E\x36")));
  for (const std::string& damaged : {stored.substr(0, 19), stored.substr(0, 22), stored.substr(0, 22) + "d"}) {
    m_folder.Write(m_entry, damaged);
    EXPECT_EQ(Text(cache.Get("key")), "none");
  }
  EXPECT_FALSE(cache.Put("../key", "abc", 3));
}

TEST_F(FileCache, OldEntriesAreRefusedWhenAskedTo) {
  CFileCache<true> cache("Test");
  const int64_t hour = 3600;
  ASSERT_TRUE(cache.Put("key", "abc", 3));
  EXPECT_EQ(Text(cache.Get("key", &hour)), "abc");
  for (const char* stamp : {"20010203040506Z", "not a time here"}) {
    m_folder.Write(m_entry, stamp + m_folder.Read(m_entry).substr(15));
    EXPECT_EQ(Text(cache.Get("key", &hour)), "none");
    EXPECT_EQ(Text(cache.Get("key", nullptr)), "abc");
  }
}

}  // namespace
}  // namespace BSE
