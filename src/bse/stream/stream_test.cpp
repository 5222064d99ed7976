#include <gtest/gtest.h>

#include <unistd.h>
#include <numeric>

#include "bse/error_context.h"
#include "bse/file/file_stream.h"
#include "bse/stream/cached_stream.h"
#include "bse/stream/compound_stream.h"
#include "bse/stream/embedded_stream.h"
#include "bse/stream/filter.h"
#include "bse/stream/memory_stream.h"
#include "bse/stream/text_stream.h"

using namespace BSE;

namespace {

std::string Bytes(size_t count) {
  std::string bytes(count, 0);
  std::iota(bytes.begin(), bytes.end(), 0);
  return bytes;
}

std::string ReadAll(IStream* stream) {
  CByteArray bytes;
  EXPECT_TRUE(stream->ReadToEnd(bytes));
  return std::string(bytes.begin(), bytes.end());
}

CObjectPtr<CMemoryStream> Memory(std::string_view text) { return new CMemoryStream(text.data(), text.size()); }

const unsigned char* Data(const char* text) { return reinterpret_cast<const unsigned char*>(text); }

// A source like a pipe: no length, no way back, at most three bytes at a time.
class CPipe : public CFilter {
public:
  explicit CPipe(std::string_view text) : CFilter(Memory(text), nullptr) {}
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return false; }
  bool Rewind() override { return false; }
  bool Seek(int64_t) override { return false; }
  size_t Read(unsigned char* buffer, size_t count) override {
    return m_stream->Read(buffer, std::min<size_t>(count, 3));
  }
  size_t Write(const unsigned char*, size_t) override { return 0; }
};

TEST(MemoryStream, GrowsInChunksAndSharesThem) {
  auto stream = MakeObject<CMemoryStream>(0, 3);
  EXPECT_EQ(stream->Write(Data("abcdefgh"), 8), 8u);
  EXPECT_EQ(stream->Find("cd", 2), 2);
  EXPECT_EQ(stream->Find("hi", 2), -1);
  CObjectPtr<IStream> duplicate = stream->Duplicate();
  EXPECT_TRUE(stream->Seek(10));
  EXPECT_EQ(ReadAll(duplicate), std::string("abcdefgh\0\0", 10));
  EXPECT_TRUE(stream->Seek(-4));
  EXPECT_EQ(ReadAll(stream), std::string("gh\0\0", 4));
  stream = nullptr;
  EXPECT_TRUE(duplicate->Rewind());
  EXPECT_EQ(duplicate->GetLength(), 10);
}

TEST(MemoryStream, OfGivenBytesStopsAtItsEnd) {
  auto stream = Memory("abc");
  EXPECT_TRUE(stream->Seek(int64_t(1) << 50));
  EXPECT_EQ(stream->Tell(), 3);
  EXPECT_EQ(stream->GetLength(), 3);
  EXPECT_EQ(stream->Write(Data("x"), 1), 0u);
}

TEST(BufferedInput, ReadsTheSameFromEverySource) {
  std::string bytes = Bytes(20000);
  char path[64];
  ASSERT_TRUE(CreateTempFileName(path, sizeof path, "/tmp", "test"));
  CObjectPtr<IStream> file = new CFileStream(path, CFileStream::Temporary);
  ASSERT_TRUE(file->WriteAll(Data(bytes.data()), bytes.size()));
  CObjectPtr<IStream> sources[] = {file, Memory(bytes), new CPipe(bytes)};
  for (IStream* source : sources) {
    auto input = MakeObject<CBufferedInputStream>(source);
    input->Rewind();
    for (size_t i = 0; i < bytes.size(); ++i) ASSERT_EQ(input->GetByte(), static_cast<unsigned char>(bytes[i]));
    EXPECT_EQ(input->GetByte(), -1);
    EXPECT_EQ(input->Tell(), 20000);
  }

  // Wild seeks stay within the data. Another reader moves the source in between.
  auto input = MakeObject<CBufferedInputStream>(file.Get());
  for (int64_t place : {19000, 12000, 5, 19999, 8191, 8192, 0, 7}) {
    ASSERT_TRUE(input->Seek(place));
    file->Seek(1);
    EXPECT_EQ(input->GetByte(), static_cast<unsigned char>(bytes[place])) << place;
  }
  EXPECT_TRUE(input->Seek(25000));
  EXPECT_EQ(input->Tell(), 20000);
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
  auto input = MakeObject<CBufferedInputStream>(Memory("\x12\x34\x12\x34\x56\x78"
                                                       "abcdef\r\nxy\rz")
                                                    .Get());
  EXPECT_EQ(input->GetUInt16(), 0x3412);
  input->SetByteOrder(EByteOrder::BigEndian);
  EXPECT_EQ(input->ReadUInt32(), 0x12345678u);
  char line[4];
  EXPECT_EQ(input->ReadLine(line, sizeof line), 3u);
  EXPECT_STREQ(line, "abc");
  EXPECT_EQ(input->ReadLine(line, sizeof line), 2u);
  EXPECT_EQ(input->ReadLine(line, sizeof line), 1u);
  EXPECT_EQ(input->ReadLine(line, sizeof line), 0u);
  EXPECT_EQ(input->GetUInt16(), -1);
}

TEST(MemoryInput, DeliversEveryByteAndSeeks) {
  auto memory = MakeObject<CMemoryStream>();
  std::string bytes = Bytes(10000);
  memory->WriteAll(Data(bytes.data()), bytes.size());
  auto input = MakeObject<CMemoryInputStream>(memory.Get());
  EXPECT_EQ(ReadAll(input), bytes);
  for (int64_t place : {9999, 3, 8192, 8191}) {
    ASSERT_TRUE(input->Seek(place));
    EXPECT_EQ(input->GetByte(), static_cast<unsigned char>(bytes[place]));
  }
  EXPECT_TRUE(input->Seek(50000));
  EXPECT_EQ(input->GetByte(), -1);
}

TEST(BufferedOutput, PatchesAndFlushes) {
  auto memory = MakeObject<CMemoryStream>();
  auto output = MakeObject<CBufferedOutputStream>(memory.Get());
  output->WriteString("0123456789");
  EXPECT_TRUE(output->Seek(2));
  output->PutByte('x');
  EXPECT_EQ(output->GetLength(), 10);
  EXPECT_TRUE(output->Skip(-1));
  output->Printf("%05d|%x|%s\\n%.2f", 42, 255, static_cast<const char*>(nullptr), 2.0);
  EXPECT_TRUE(output->Finish());
  memory->Rewind();
  EXPECT_EQ(ReadAll(memory), "01x345678900042|FF|(null)\n2");
}

TEST(BufferedOutput, TellsWhenTheDiskIsFull) {
  CObjectPtr<CFileStream> full = new CFileStream("/dev/full", CFileStream::ForOutput);
  ASSERT_TRUE(full->IsValid());
  auto output = MakeObject<CBufferedOutputStream>(full.Get());
  output->WriteString("lost");
  EXPECT_FALSE(output->Finish());
  EXPECT_FALSE(full->Close());
  EXPECT_EQ(GetLastError()->GetCode(), 28u);
}

// Doubles each byte; ends at a '.'.
class CDoubler : public CBufferedDecodeFilter {
public:
  using CBufferedDecodeFilter::CBufferedDecodeFilter;
  bool Rewind() override {
    m_half = -1;
    return CBufferedDecodeFilter::Rewind();
  }
  size_t Read(unsigned char* buffer, size_t count) override {
    size_t done = 0;
    while (done < count && !m_endOfData) {
      int c = m_half >= 0 ? std::exchange(m_half, -1) : (m_half = m_input->GetByte());
      if (c < 0 || c == '.')
        m_endOfData = true;
      else
        buffer[done++] = static_cast<unsigned char>(c);
    }
    m_position += done;
    return done;
  }

private:
  int m_half = -1;
};

TEST(DecodeFilter, SeeksByDecodingAgain) {
  auto filter = MakeObject<CDoubler>(Memory("abcd.rest").Get(), nullptr);
  EXPECT_TRUE(filter->Seek(5));
  EXPECT_EQ(ReadAll(filter), "cdd");
  EXPECT_TRUE(filter->Seek(2));
  EXPECT_EQ(ReadAll(filter), "bbccdd");
  EXPECT_TRUE(filter->Rewind());
  EXPECT_FALSE(filter->Skip(100));
  EXPECT_EQ(filter->Write(Data("x"), 1), 0u);
}

TEST(EmbeddedStream, IsAWindow) {
  auto source = Memory(Bytes(120));
  struct {
    int64_t offset, length, expected;
  } cases[] = {{100, 50, 20}, {200, 10, 0}, {20, 0, 100}, {20, 10, 10}, {20, -1, -1}};
  for (auto& c : cases) {
    auto window = MakeObject<CEmbeddedStream>(source.Get(), c.offset, c.length);
    EXPECT_EQ(window->GetLength(), c.expected);
    EXPECT_EQ(ReadAll(window).size(), c.expected < 0 ? 100u : c.expected);
  }
  auto window = MakeObject<CEmbeddedStream>(source.Get(), 100, 50);
  window->Seek(-5);
  EXPECT_EQ(window->Tell(), 15);
}

TEST(CompoundStream, JoinsItsParts) {
  struct {
    const char* separator;
    std::string appended, inserted;
  } cases[] = {{" ", "ab cd ef", "xy ab cd ef"}, {nullptr, "abcdef", "xyabcdef"}};
  for (auto& c : cases) {
    auto stream = MakeObject<CCompoundStream>(c.separator);
    EXPECT_FALSE(stream->AddStream(nullptr));
    for (const char* part : {"ab", "cd", "ef"}) EXPECT_TRUE(stream->AddStream(Memory(part)));
    EXPECT_EQ(ReadAll(stream), c.appended);
    EXPECT_TRUE(stream->AddStream(Memory("xy"), 0));
    EXPECT_EQ(stream->GetLength(), static_cast<int64_t>(c.inserted.size()));
    EXPECT_TRUE(stream->Rewind());
    EXPECT_EQ(ReadAll(stream), c.inserted);
    for (size_t place : {4, 1, 7, 0, 3}) {
      ASSERT_TRUE(stream->Seek(place));
      EXPECT_EQ(ReadAll(stream), c.inserted.substr(place));
    }
    EXPECT_FALSE(stream->Seek(100));
  }
}

TEST(InterleaverStream, FillsShortComponentsWithZeros) {
  auto stream = MakeObject<CInterleaverStream>();
  for (const char* part : {"AAAA", "BB", "CCCC"}) EXPECT_TRUE(stream->AddStream(Memory(part), 8));
  EXPECT_FALSE(stream->AddStream(Memory("x"), 16));
  std::string pixels(14, 'x');
  EXPECT_EQ(stream->Read(reinterpret_cast<unsigned char*>(pixels.data()), 14), 12u);
  EXPECT_EQ(pixels, std::string("ABCABCA\0CA\0Cxx", 14));
}

TEST(CachedInput, MakesAPipeSeekable) {
  auto stream = MakeObject<CCachedInputStream>(new CPipe("0123456789"));
  EXPECT_TRUE(stream->Seek(9));
  EXPECT_FALSE(stream->Seek(10));
  EXPECT_EQ(stream->Tell(), 10);
  EXPECT_TRUE(stream->Seek(7));
  unsigned char buffer[5];
  EXPECT_EQ(stream->Read(buffer, 5), 3u);
  EXPECT_EQ(stream->GetLength(), 10);
}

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

TEST(TextInput, FindsEncodingsAndLineEnds) {
  struct {
    std::string_view bytes;
    std::u16string text;
  } cases[] = {
      {{"\xFF\xFE"
        "A\0\n\0B\0",
        8},
       u"A|B"},
      {{"\xFE\xFF"
        "\0A\0\r\0B",
        8},
       u"A|B"},
      {"\xEF\xBB\xBF"
       "a\r\nb\rc\n\nd",
       u"a|b|c||d"},
      {{"h\0e\0l\0l\0o\0", 10}, u"hello"},
      {"gr\xC3\xBC\xC3\x9F"
       "e \xF0\x9F\x98\x80",
       u"gr\u00FC\u00DFe \U0001F600"},
      {{"ab\0cd", 5}, u"abcd"},
      {"", u""},
  };
  for (auto& c : cases) {
    auto input = MakeObject<CTextInputStream>(Memory(c.bytes).Get());
    std::u16string text;
    bool isFirst = true;
    while (const WChar* line = input->ReadLine()) {
      if (!std::exchange(isFirst, false)) text += u'|';
      text += reinterpret_cast<const char16_t*>(line);
    }
    EXPECT_EQ(text, c.text);
  }
}

TEST(TextOutput, EncodesAndTranslatesLineFeeds) {
  struct {
    int encoding, lineEnd;
    std::string expected;
  } cases[] = {
      {Utf8Text, CTextOutputStream::LF,
       "\xEF\xBB\xBF"
       "0x80300007 - E \xF0\x9F\x98\x80\n"},
      {Utf8Text, CTextOutputStream::CRLF,
       "\xEF\xBB\xBF"
       "0x80300007 - E \xF0\x9F\x98\x80\r\n"},
  };
  for (auto& c : cases) {
    auto memory = MakeObject<CMemoryStream>();
    auto text = MakeObject<CTextOutputStream>(memory.Get(), c.encoding, true, c.lineEnd);
    text->Printf("0x%08X - %c %S\n", 0x80300007, 'E', W(u"\U0001F600"));
    EXPECT_TRUE(text->Finish());
    memory->Rewind();
    EXPECT_EQ(ReadAll(memory), c.expected);
  }
}

}  // namespace
