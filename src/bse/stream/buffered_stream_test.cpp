/*
 * Checks the buffered readers and writers against data whose content is known in advance. Readers
 * over a file, memory and a pipe must deliver the byte that belongs to each place, whichever way
 * they got there. Writers are judged by what arrives in their target and by whether Finish admits
 * a failure. Position and content are compared together, since a window that is out of step with
 * its source shows only in one of them.
 */
#include "bse/stream/buffered_stream.h"

#include <gtest/gtest.h>

#include <random>

#include "bse/error_context.h"
#include "bse/file/file_stream.h"
#include "bse/stream/cached_stream.h"
#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(BufferedInput, ReadsTheSameFromEverySource) {
  std::string bytes = Counting(20000);
  char path[64];
  ASSERT_TRUE(CreateTempFileName(path, sizeof path, "/tmp", "test"));
  CObjectPtr<IStream> file = new CFileStream(path, CFileStream::Temporary);
  ASSERT_TRUE(file->WriteAll(Data(bytes.data()), bytes.size()));
  CObjectPtr<IStream> sources[] = {file, Memory(bytes), new CPipe(bytes)};
  for (IStream* source : sources) {
    auto input = MakeObject<CBufferedInputStream>(source);
    // Writing left the file standing at its end, so the reader has to go back to the start first.
    input->Rewind();
    for (size_t i = 0; i < bytes.size(); ++i) ASSERT_EQ(input->GetByte(), static_cast<unsigned char>(bytes[i]));
    EXPECT_EQ(input->GetByte(), -1);
    EXPECT_EQ(input->Tell(), 20000);
  }

  // Wild seeks stay within the data. Another reader moves the source in between.
  auto input = MakeObject<CBufferedInputStream>(file.Get());
  // The places jump back and forth, and 8191 and 8192 lie on both sides of a default block's
  // border.
  for (int64_t place : {19000, 12000, 5, 19999, 8191, 8192, 0, 7}) {
    ASSERT_TRUE(input->Seek(place));
    // The reader can't rely on where the file stands: it has to find the place again before it
    // loads a block.
    file->Seek(1);
    EXPECT_EQ(input->GetByte(), static_cast<unsigned char>(bytes[place])) << place;
  }
  // A target beyond the data is no failure: 25000 becomes 20000, the end.
  EXPECT_TRUE(input->Seek(25000));
  EXPECT_EQ(input->Tell(), 20000);
  // Negative places count from the end: 20000 - 20 is 19980, and skipping back 19000 from there
  // gives 980. Another 2000 back would lie before the start and is refused.
  EXPECT_TRUE(input->Seek(-20));
  EXPECT_EQ(input->Tell(), 19980);
  EXPECT_TRUE(input->Skip(-19000));
  EXPECT_EQ(input->Tell(), 980);
  EXPECT_FALSE(input->Skip(-2000));
  EXPECT_TRUE(SeekToEnd(input));
  EXPECT_EQ(input->GetByte(), -1);
}

TEST(BufferedInput, ShortSourcesNeedNoCare) {
  auto input = MakeObject<CBufferedInputStream>(Memory("ab").Get());
  // 100 before the end of two bytes would be -98, so the reader stops at 0.
  EXPECT_TRUE(input->Seek(-100));
  EXPECT_EQ(input->GetByte(), 'a');
  auto empty = MakeObject<CBufferedInputStream>(Memory("").Get());
  empty->Seek(-5);
  EXPECT_EQ(empty->GetByte(), -1);
  auto none = MakeObject<CBufferedInputStream>(nullptr);
  EXPECT_FALSE(none->IsValid());
  EXPECT_EQ(none->GetByte(), -1);
}

TEST(BufferedInput, ReadsNumbersAndLines) {
  // The literal is split because a hex escape takes every hex digit that follows: "\x78abcdef"
  // would be a single escape.
  auto input = MakeObject<CBufferedInputStream>(Memory("\x12\x34\x12\x34\x56\x78"
                                                       "abcdef\r\nxy\rz")
                                                    .Get());
  EXPECT_EQ(input->GetUInt16(), 0x3412);
  input->SetByteOrder(EByteOrder::BigEndian);
  EXPECT_EQ(input->ReadUInt32(), 0x12345678u);
  // Room for three characters and the terminator, so "def" is dropped along with the line end. CR
  // LF must count as one end, or the next call would find an empty line instead of "xy".
  char line[4];
  EXPECT_EQ(input->ReadLine(line, sizeof line), 3u);
  EXPECT_STREQ(line, "abc");
  EXPECT_EQ(input->ReadLine(line, sizeof line), 2u);
  EXPECT_EQ(input->ReadLine(line, sizeof line), 1u);
  EXPECT_EQ(input->ReadLine(line, sizeof line), 0u);
  // No data is left, and all ones in an int is -1.
  EXPECT_EQ(input->GetUInt16(), -1);
}

TEST(MemoryInput, DeliversEveryByteAndSeeks) {
  auto memory = MakeObject<CMemoryStream>();
  std::string bytes = Counting(10000);
  memory->WriteAll(Data(bytes.data()), bytes.size());
  auto input = MakeObject<CMemoryInputStream>(memory.Get());
  EXPECT_EQ(ReadAll(input), bytes);
  for (int64_t place : {9999, 3, 8192, 8191}) {
    ASSERT_TRUE(input->Seek(place));
    EXPECT_EQ(input->GetByte(), static_cast<unsigned char>(bytes[place]));
  }
  // Seeking past the 10000 bytes succeeds but leaves nothing to read.
  EXPECT_TRUE(input->Seek(50000));
  EXPECT_EQ(input->GetByte(), -1);
}

TEST(BufferedInput, AnyWalkDeliversTheBytesOfItsPlace) {
  const std::string bytes = Counting(251) + Counting(100) + Counting(49);
  const int64_t size = bytes.size();
  auto chunked = MakeObject<CMemoryStream>(0, 7);
  chunked->WriteAll(Data(bytes.data()), size);
  const CObjectPtr<CBufferedInputStream> inputs[] = {
      new CBufferedInputStream(Memory(bytes), 16), new CBufferedInputStream(Memory(bytes), 1000),
      new CBufferedInputStream(MakeObject<CCachedInputStream>(new CPipe(bytes)), 16), new CMemoryInputStream(chunked)};
  for (CBufferedInputStream* input : inputs) {
    // Seeded alike for each input, so all take the same walk and a failure can be repeated.
    std::minstd_rand random;
    for (int step = 0; step < 2000; ++step) {
      const int64_t place = random() % size, distance = place - input->Tell();
      // Odd steps skip, even ones seek. A distance of -1 has a meaning of its own in Skip, so that
      // step has to seek.
      ASSERT_TRUE(step % 2 && distance != -1 ? input->Skip(distance) : input->Seek(place)) << place;
      std::string part(random() % 40, 0);
      // A read may deliver less than asked, at the latest near the end, so only what came is
      // compared.
      part.resize(input->Read(reinterpret_cast<unsigned char*>(part.data()), part.size()));
      ASSERT_EQ(part, bytes.substr(place, part.size()));
      ASSERT_EQ(input->Tell(), place + int64_t(part.size()));
    }
  }
}

TEST(BufferedOutput, PatchesAndFlushes) {
  auto memory = MakeObject<CMemoryStream>();
  auto output = MakeObject<CBufferedOutputStream>(memory.Get());
  output->WriteString("0123456789");
  EXPECT_TRUE(output->Seek(2));
  output->PutByte('x');
  // The cursor stands at 3 after the patch, yet the length still covers all ten bytes.
  EXPECT_EQ(output->GetLength(), 10);
  EXPECT_TRUE(output->Skip(-1));
  // Skip(-1) went to the end, so this is appended. Printf itself gets a backslash and an n and
  // makes the line feed of them; 2.0 loses its zeros in spite of the precision.
  output->Printf("%05d|%x|%s\\n%.2f", 42, 255, static_cast<const char*>(nullptr), 2.0);
  EXPECT_TRUE(output->Finish());
  memory->Rewind();
  EXPECT_EQ(ReadAll(memory), "01x345678900042|FF|(null)\n2");
}

TEST(BufferedOutput, TellsWhenTheDiskIsFull) {
  // On Linux this device can be opened, but every write to it fails with ENOSPC, which is 28.
  CObjectPtr<CFileStream> full = new CFileStream("/dev/full", CFileStream::ForOutput);
  ASSERT_TRUE(full->IsValid());
  auto output = MakeObject<CBufferedOutputStream>(full.Get());
  // The text only goes into the buffer here, so the failure can't show before Finish.
  output->WriteString("lost");
  EXPECT_FALSE(output->Finish());
  EXPECT_FALSE(full->Close());
  EXPECT_EQ(GetLastError()->GetCode(), 28u);
}

TEST(BufferedOutput, WithoutATargetTakesNothing) {
  auto output = MakeObject<CBufferedOutputStream>(nullptr);
  // Without a buffer the cursor equals the end, so PutByte depends on Flush answering false.
  EXPECT_FALSE(output->PutByte(1));
  EXPECT_FALSE(output->WriteUInt32(1));
  EXPECT_FALSE(output->Finish());
}

}  // namespace
}  // namespace BSE
