#include "bse/error.h"

#include <gtest/gtest.h>

#include "bse/error_handler.h"
#include "bse/text/string.h"

namespace BSE {
namespace {

std::string Message(const IError& error, size_t size = 512) {
  std::vector<WChar> text(size);
  EXPECT_LE(error.GetMessage(text.data(), size), size);
  return ToNarrow(text.data()).GetData();
}

TEST(Error, FillsPlaceholdersFromProperties) {
  EXPECT_EQ(Message(CError(0x80308001)), "Memory allocation error.");
  CError error(0x8030001D, "host", "example.org", "port", 8080);
  error.SetProperty("host", "ignored");  // the first value stays
  EXPECT_EQ(Message(error), "Failed to establish TCP connection to example.org:8080.");
  EXPECT_EQ(Message(CError(0x8030001D, "port", 1)), "Failed to establish TCP connection to %host%:1.");
  EXPECT_EQ(Message(error, 8), "Failed ");
  EXPECT_GE(error.GetMessage(nullptr, 0), Message(error).size() + 1);
  std::unique_ptr<CContextError> copy(error.Clone());
  EXPECT_EQ(Message(*copy), Message(error));
  EXPECT_EQ(Message(CErrnoError(2)), "No such file or directory");
}

TEST(Error, IsThrownAndCaughtByPointer) {
  try {
    Throw(0x8030001D, "host", "h");
  } catch (const CContextError* error) {
    EXPECT_EQ(error->GetCode(), 0x8030001Du);
    DeleteError(error);
  }
  try {
    ThrowOutOfMemory();
  } catch (const CContextError* error) {
    EXPECT_EQ(error, GetOutOfMemoryError());
    CAPIErrorHandler handler;
    ReportCaught(&handler, error);
    EXPECT_EQ(handler.GetLastCode(), 0x80308001u);
  }
}

}  // namespace
}  // namespace BSE
