/*
 * Checks the trace file as a reader would see it: quoting and cutting of messages, sharing between
 * two processes, and failure to open. Each test directs the process-wide tracer into its own
 * folder, and TearDown turns it off again for the next one.
 */
#include "bse/system/trace.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>
#include <regex>

#include "bse/text/cstring.h"
#include "test_files.h"

namespace BSE {
namespace {

class Tracer : public testing::Test {
protected:
  void TearDown() override { CTracer::Close(); }
  CTestFolder m_folder;
};

TEST_F(Tracer, WritesOneQuotedLineForEachRecord) {
  CTracer::Open(m_folder.Path("trace.csv").c_str());
  // The line feed vanishes, 171 is AB in hexadecimal and is padded to "00AB", and the backslash
  // with the t after it becomes a tab.
  EXPECT_TRUE(CTracer::Trace("E", "Part", "say \"%s\"\n%S %04x C:\\temp", "hi", u"\u00E9", 171));
  // Of the 2000 quotation marks 1023 are kept; doubled and enclosed they make 2048.
  Trace("I", "Long", "%s", std::string(2000, '"').c_str());
  const std::string text = m_folder.Read("trace.csv");
  EXPECT_TRUE(text.starts_with("Time,Process,Thread,Severity,Product,Component,Message\n"));
  EXPECT_NE(text.find(",Part,\"say \"\"hi\"\"\xC3\xA9 00AB C:\temp\"\n"), std::string::npos) << text;
  EXPECT_TRUE(text.ends_with(",Long," + std::string(2 * 1023 + 2, '"') + "\n"));
}

TEST_F(Tracer, TwoProcessesShareTheFileOfTheDay) {
  constexpr int Records = 20;
  CTracer::Open(m_folder.Path("%d-%s.csv").c_str());
  const pid_t child = fork();
  for (int i = 0; i < Records; ++i) Trace("D", "Both", "%d", i);
  // The child leaves at once, so that it doesn't run the checks, TearDown and the remaining tests
  // a second time.
  if (child == 0) _exit(0);
  waitpid(child, nullptr, 0);

  const std::regex record(R"(\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}(Z|[-+]\d\d:\d\d),\d+,-?\d+,D,[^,]*,Both,"\d+")");
  int records = 0;
  for (const auto& file : std::filesystem::directory_iterator(m_folder.Path(""))) {  // two at midnight
    std::ifstream lines(file.path());
    std::string line;
    std::getline(lines, line);
    EXPECT_TRUE(line.starts_with("Time,"));
    for (; std::getline(lines, line); ++records) {
      EXPECT_TRUE(std::regex_match(line, record)) << line;
      // "%d" in the pattern stays, while "%s" has become the first ten characters of the record's
      // time.
      EXPECT_EQ(file.path().filename(), "%d-" + line.substr(0, 10) + ".csv");
    }
  }
  EXPECT_EQ(records, 2 * Records);
}

TEST_F(Tracer, ComplainsOnceOfAFileThatCannotBeOpened) {
  // The folder "missing" was not created, so the file in it can't be either.
  CTracer::Open(m_folder.Path("missing/trace.csv").c_str());
  testing::internal::CaptureStderr();
  // A value that the failing open would replace if Trace didn't restore it.
  errno = EXDEV;
  EXPECT_FALSE(CTracer::Trace("E", "Part", "first"));
  EXPECT_EQ(errno, EXDEV);  // callers trace a failure before they look at its number
  EXPECT_FALSE(CTracer::Trace("E", "Part", "second"));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Failed to open trace file.\n");
}

}  // namespace
}  // namespace BSE
