/*
 * Runs the callbacks over a temporary file and over a pipe, which can't seek.
 */
#include "api/file_stream_descriptor.h"

#include <gtest/gtest.h>

namespace {

TEST(FileStreamDescriptor, MeasuresWithoutMovingAndReadsToTheEnd) {
  VorluxStreamCallbacks stream;
  ASSERT_TRUE(BSE::InitFileStreamDescriptor(&stream, std::tmpfile(), true));
  char buffer[100];
  EXPECT_EQ(stream.write(stream.context, "0123456789", 10), 10u);
  EXPECT_EQ(stream.seek(stream.context, 4), 1);
  // Measured at position 4; the 6 bytes read next show that the position was restored.
  EXPECT_EQ(stream.getLength(stream.context), 10);
  EXPECT_EQ(stream.read(stream.context, buffer, sizeof buffer), 6u);
  EXPECT_EQ(stream.read(stream.context, buffer, sizeof buffer), 0u);
  stream.release(stream.context);

  // Opened for writing, so reading from it must fail.
  FILE* pipe = popen("cat", "w");
  EXPECT_FALSE(BSE::InitFileStreamDescriptor(&stream, pipe, false));
  EXPECT_EQ(stream.getLength(stream.context), -1);
  EXPECT_EQ(stream.read(stream.context, buffer, sizeof buffer), SIZE_MAX);
  pclose(pipe);
}

}  // namespace
