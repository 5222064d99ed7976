#include "bse/error_handler.h"

#include <gtest/gtest.h>

#include "bse/error_codes.h"
#include "bse/stream/stream_test_tools.h"
#include "bse/stream/text_stream.h"

namespace BSE {
namespace {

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
  ReportError(&inner, new CError(Code::OutOfMemory));
  ReportError(&inner, new CErrnoError(2));
  EXPECT_EQ(handler.GetLastCode(), 2u);
  EXPECT_EQ(ToNarrow(handler.GetErrorMessage()), "No such file or directory");

  {
    CErrorSuppressor suppressor(&inner);
    ReportError(&inner, new CError(Code::OutOfMemory));
  }
  EXPECT_EQ(handler.GetLastCode(), Code::OutOfMemory);
  EXPECT_EQ(ToNarrow(handler.GetErrorMessage()), "Memory allocation error.");  // from the catalog: the error is gone
  handler.SetLastCode(Code::CannotConnect);
  EXPECT_EQ(handler.GetErrorMessage(), nullptr);  // its text has gaps
  ReportError(nullptr, new CError(Code::OutOfMemory));
}

TEST(ErrorHandler, PrintsWhatTheMessageHasNotShownAndTheInnermostContextWins) {
  auto log = MakeObject<CMemoryStream>();
  CStreamErrorHandler handler(log, LocaleText);
  CNamedContext outer(&handler, "outer"), inner(&handler, "inner");
  CDynamicContextGuard first(&outer), second(&inner);
  CErrorIndentation indentation(handler);
  ReportError(&handler, new CError(Code::CannotConnect, "real", -2.75, "host", "h", "port", 80, "flag", true));
  log->Rewind();
  EXPECT_EQ(ReadAll(log),
            "  0x8030001D - E - Failed to establish TCP connection to h:80.\n"
            "      - real: -2.75\n"
            "      - flag: true\n"
            "      - ns: inner\n");
}

TEST(ErrorHandler, OutlivesALogThatCannotBeWritten) {
  CFileLogErrorHandler handler("/dev/full", Utf8Text);
  ReportError(&handler, new CError(Code::OutOfMemory));
  EXPECT_EQ(handler.GetLastCode(), unsigned(ENOSPC));
}

TEST(ErrorHandler, PrintsAMessageOfTheCatalogWithItsArguments) {
  auto log = MakeObject<CMemoryStream>();
  CStreamErrorHandler handler(log, LocaleText);
  CNamedContext context(&handler, "context");
  ReportMessage(&context, 0x03428976, 2, 63);
  ReportMessage(nullptr, 0x03428976, 2, 63);
  log->Rewind();
  EXPECT_EQ(ReadAll(log), "Warning in DCT stream: Inconsistent progression sequence for component 2 coefficient 63.");
}

}  // namespace
}  // namespace BSE
