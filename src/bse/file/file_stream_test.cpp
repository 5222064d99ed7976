#include "bse/file/file_stream.h"

#include <gtest/gtest.h>

#include "bse/error_handler.h"
#include "bse/stream/stream_test_tools.h"
#include "bse/text/string.h"
#include "test_files.h"

namespace BSE {
namespace {

TEST(FileStream, DuplicatesHaveTheirOwnPlace) {
  CObjectPtr<IStream> stream = new CTempFileStream;
  ASSERT_TRUE(stream->IsValid());
  EXPECT_EQ(stream->GetName(), nullptr);
  stream->WriteAll(Data("0123456789"), 10);
  stream->Seek(4);
  CObjectPtr<IStream> other = stream->Duplicate();
  EXPECT_EQ(ReadAll(other), "0123456789");
  EXPECT_EQ(ReadAll(stream), "456789");
}

TEST(FileStream, OpenErrorsNameTheFileButNoPassword) {
  CFileStream missing("https://me:secret@host/x", CFileStream::ForReading);
  EXPECT_FALSE(missing.IsValid());
  EXPECT_EQ(GetLastError()->GetCode(), 2u);
  auto error = dynamic_cast<const CContextError*>(GetLastError());
  EXPECT_EQ(ToNarrow(error->GetProperties().Find("File")->GetText()), "https://host/x");
}

TEST(FileStream, ADuplicateOutlivesItsOriginalAndReportsToItsContext) {
  CTestFolder folder;
  CAPIErrorHandler errors;
  CObjectPtr<IStream> stream = new CFileStream(folder.Write("f", "abc").c_str(), CFileStream::ForReading, &errors);
  stream = stream->Duplicate();
  EXPECT_EQ(ReadAll(stream), "abc");
  EXPECT_EQ(stream->Write(Data("x"), 1), 0u);
  EXPECT_EQ(errors.GetLastCode(), unsigned(EBADF));
}

TEST(FileStream, ADirectoryHasNeitherLengthNorData) {
  CTestFolder folder;
  CFileStream stream(folder.Path("").c_str(), CFileStream::ForReading);
  CByteArray bytes;
  EXPECT_EQ(stream.GetLength(), -1);
  EXPECT_FALSE(stream.ReadToEnd(bytes));
  EXPECT_EQ(GetLastError()->GetCode(), unsigned(EISDIR));
}

}  // namespace
}  // namespace BSE
