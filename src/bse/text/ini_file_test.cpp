/*
 * Loads small files from memory and checks what Load keeps, what it drops and what Save writes
 * back.
 */
#include "bse/text/ini_file.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(IniFile, KeepsTheOrderOfTheFileAndIgnoresCase) {
  auto file =
      CIniFile::Load(Memory("early=1\n[Zoo]\ndropped=1\n[ Fonts ]\n; a=b\n[ZOO]\r\n  Yak =  0x10 \r\n"
                            "empty= \nno value\n[open\nApe=false\nYAK=-5\n=nameless"));
  EXPECT_FALSE(file->GetSection(u"fonts"));
  const CIniFile::CSection* section = file->GetSection(u"zoo");
  ASSERT_TRUE(section);
  // The first [Zoo] was replaced by [ZOO], where the later YAK=-5 took the place of 0x10.
  EXPECT_EQ(section->GetInteger(u"yak", 0), -5);
  EXPECT_FALSE(section->GetBool(u"APE", true));
  EXPECT_TRUE(section->GetBool(u"yak", true));

  auto saved = MakeObject<CMemoryStream>();
  EXPECT_TRUE(file->Save(saved));
  saved->Rewind();
  // The first three bytes are the UTF-8 byte order mark.
  EXPECT_EQ(ReadAll(saved), "\xEF\xBB\xBF[zoo]\nYAK=-5\nApe=false\n=nameless\n[ fonts ]\n");
}

TEST(IniFile, BytesOfAnotherEncodingCostOnlyTheirLine) {
  // 0xC4 before an "r" isn't valid UTF-8.
  auto file = CIniFile::Load(Memory("[a]\n\xC4rger und Zank\nkey=value\n"));
  EXPECT_STREQ(ToNarrow(file->GetSection(u"a")->GetString(u"key")), "value");
}

}  // namespace
}  // namespace BSE
