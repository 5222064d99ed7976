#include <gtest/gtest.h>

#include "bse/error_catalog.h"
#include "bse/error_handler.h"
#include "bse/string.h"

using namespace BSE;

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

TEST(Error, CatalogKnowsItsCodesOnly) {
  EXPECT_EQ(ToNarrow(FindMessage(0)), "The operation was completed successfully.");
  EXPECT_EQ(ToNarrow(FindMessage(0x8030FFFF)), "Unknown fatal error.");
  for (unsigned code : {1u, 0x80300001u, 0xFFFFFFFFu}) EXPECT_EQ(FindMessage(code), nullptr);
}

// A context that tells where it is.
struct CNamedContext : CBasicErrorContext {
  CNamedContext(IErrorContext* parent, const char* name) : CBasicErrorContext(parent), name(name) {}
  void OnReport(IError* error) override { dynamic_cast<CContextError*>(error)->SetProperty("ns", name); }
  const char* name;
};

TEST(Error, HandlerKeepsErrorsAndCountsTheRest) {
  CAPIErrorHandler handler;
  ReportError(&handler, new CError(0x0041860C));  // a warning
  EXPECT_EQ(handler.GetLastCode(), 0x0041860Cu);
  EXPECT_EQ(handler.GetCodeBits(), 0x0041860Cu);

  CNamedContext outer(&handler, "outer"), inner(&outer, "inner");
  CDynamicContextGuard guard(&outer);
  ReportError(&inner, new CError(0x80308001));
  ReportError(&inner, new CErrnoError(2));
  EXPECT_EQ(handler.GetLastCode(), 2u);
  EXPECT_EQ(ToNarrow(handler.GetErrorMessage()), "No such file or directory");

  {
    CErrorSuppressor suppressor(&inner);
    ReportError(&inner, new CError(0x80308001));
  }
  EXPECT_EQ(handler.GetLastCode(), 0x80308001u);
  EXPECT_EQ(ToNarrow(handler.GetErrorMessage()), "Memory allocation error.");  // from the catalog: the error is gone
  handler.SetLastCode(0x8030001D);
  EXPECT_EQ(handler.GetErrorMessage(), nullptr);  // its text has gaps
  ReportError(nullptr, new CError(0x80308001));
}

TEST(Error, TheInnermostContextWins) {
  CAPIErrorHandler handler;
  CNamedContext outer(&handler, "outer"), inner(&outer, "inner");
  ReportError(&inner, new CError(0x0A09C40F | 0x80000000u));
  // The code isn't in the catalog; the same properties under one that is:
  CError error(0x0A09C40F);
  inner.OnReport(&error);
  outer.OnReport(&error);
  EXPECT_NE(Message(error).find("'inner'"), std::string::npos);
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

TEST(Error, LastErrorIsSuccessUntilSomethingFails) {
  SetLastError(nullptr);
  EXPECT_EQ(GetLastError()->GetCode(), 0u);
  SetLastError(new CErrnoError(5));
  EXPECT_EQ(GetLastError()->GetCode(), 5u);
  SetLastError(nullptr);
  EXPECT_EQ(GetLastError()->GetCode(), 0u);
}

}  // namespace
