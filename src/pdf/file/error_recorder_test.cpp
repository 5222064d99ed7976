/*
 * Reports errors to a handler while recorders are attached and detached, then checks how the
 * records were merged, ordered and appended.
 */
#include "pdf/file/error_recorder.h"

#include "pdf/document/document_test_tools.h"
#include "pdf/file/error_codes.h"

namespace PDF {

TEST(ErrorRecorder, KeepsOneRecordForEachProblem) {
  CTestErrors handler;
  CErrorRecorder recorder(&handler), other(&handler);
  recorder.Attach();
  // Three objects on page 2 share a key, giving one record with object 4 and count 3.
  for (int object : {4, 5, 6}) handler.Report(new BSE::CError(Code::NoRoot, "Object No.", object, "Page No.", 2));
  handler.Report(new BSE::CError(Code::NoRoot, "Object No.", 7, "Page No.", 1));
  // Merges with object 7's record, and its context makes 8 the object number.
  handler.Report(new BSE::CError(Code::NoRoot, "Object No.", 8, "Page No.", 1, "ContextDesc", "font"));
  other.Attach();
  handler.Report(new BSE::CError(Code::NoHeader));
  other.Detach();
  recorder.Detach();
  handler.Report(new BSE::CError(Code::BadXRef));
  EXPECT_THAT(handler.codes, testing::ElementsAre(Code::BadXRef));

  recorder.Append(other);
  auto list = [&](CErrorRecorder::ESort mode) {
    recorder.Sort(mode);
    std::vector<std::pair<int, int>> objectsAndCounts;
    for (int i = 0; i < recorder.GetCount(); ++i)
      objectsAndCounts.emplace_back(recorder.GetRecord(i).objectNumber, recorder.GetRecord(i).count);
    return objectsAndCounts;
  };
  using testing::Pair;
  EXPECT_THAT(list(CErrorRecorder::BySequence), testing::ElementsAre(Pair(4, 3), Pair(8, 2), Pair(0, 1)));
  // NoHeader has the smallest code; the NoRoot records follow by page, 1 before 2.
  EXPECT_THAT(list(CErrorRecorder::ByKey), testing::ElementsAre(Pair(0, 1), Pair(8, 2), Pair(4, 3)));
  EXPECT_EQ(other.GetCount(), 0);
}

}  // namespace PDF
