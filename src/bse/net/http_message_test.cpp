#include "bse/net/http_message.h"

#include <gtest/gtest.h>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/net/http_body.h"
#include "bse/net/tcp_listener.h"
#include "bse/stream/memory_stream.h"

using namespace BSE;

namespace {

CObjectPtr<CTCPInputStream> Receive(const std::string& text) {
  return new CTCPInputStream(new CBufferStream(text.data(), text.size()));
}

std::string ReadAll(IStream* stream) {
  std::string text(100000, 0);
  size_t read = stream->ReadFully(reinterpret_cast<unsigned char*>(text.data()), text.size());
  return read == ReadError ? "broken" : text.substr(0, read);
}

std::string Send(CHttpMessage& message) {
  auto target = MakeObject<CBufferStream>();
  return message.Write(target) && target->Rewind() ? ReadAll(target) : "refused";
}

TEST(HttpMessage, ReadsOneRequestAfterTheOther) {
  auto input = Receive(
      "POST http://HOST:80/a/../b HTTP/1.1\r\nx: 1\r\n\t2\r\nX: 3\r\nTransfer-Encoding: chunked\r\n\r\n"
      "a;x\r\n0123456789\r\n0\r\nT: t\r\n\r\n"
      "PUT /c HTTP/1.0\r\nContent-Length: 2\r\n\r\nab"
      "CONNECT host:80 HTTP/1.1\r\nConnection: Close\r\n\r\n");
  CHttpRequest request;
  ASSERT_TRUE(request.Read(input));
  EXPECT_EQ(request.target.GetText(), "http://host/b");
  EXPECT_STREQ(request.GetHeader("x"), "1 2, 3");
  EXPECT_FALSE(request.close);
  EXPECT_EQ(ReadAll(request.body), "0123456789");
  ASSERT_TRUE(request.Read(input));
  EXPECT_TRUE(request.close);
  EXPECT_EQ(ReadAll(request.body), "ab");
  ASSERT_TRUE(request.Read(input));
  EXPECT_EQ(Send(request), "CONNECT host:80 HTTP/1.1\r\nConnection: close\r\n\r\n");
}

TEST(HttpMessage, RefusesMalformedRequests) {
  for (std::string head :
       {"", "get / HTTP/1.1", "GET / HTTP/1.1 x", "GET / HTTP/1.1\r\nno colon", "PUT / HTTP/1.1\r\nContent-Length: -1",
        "PUT / HTTP/1.1\r\nTransfer-Encoding: gzip", "PUT / HTTP/1.1\r\nTransfer-Encoding: chunked, deflate"}) {
    EXPECT_FALSE(CHttpRequest().Read(Receive(head + "\r\n\r\n"))) << head;
    EXPECT_EQ(GetLastError()->GetCode(), Code::MessageFormatError) << head;
  }
  CHttpResponse response;
  response.SetHeader("Location", "/\r\nSet-Cookie: x");
  EXPECT_EQ(Send(response), "refused");
}

TEST(HttpMessage, ResponsesComeBackAsTheyWereSent) {
  for (size_t length : {64, 65, 20000}) {
    std::string text(length, 'x');
    CHttpResponse sent, received;
    ASSERT_TRUE(sent.SetStatus(404));
    sent.deflate = true;
    sent.body = new CBufferStream(text.data(), text.size());
    auto input = Receive(Send(sent));
    ASSERT_TRUE(received.Read(input));
    EXPECT_EQ(received.GetReason(), "Not Found");
    EXPECT_EQ(received.deflate, length > 64);
    EXPECT_EQ(ReadAll(received.body), text);
  }
}

TEST(HttpMessage, ABodyIsAWindowOfItsSource) {
  const std::tuple<int, int, std::string> cases[] = {{2, 3, "234"},     {7, -1, "789"},   {-5, -3, "67"},
                                                     {10, -1, ""},      {8, 3, "broken"}, {11, 0, "broken"},
                                                     {-12, 1, "broken"}};
  for (const auto& [offset, length, expected] : cases)
    EXPECT_EQ(ReadAll(MakeObject<CHttpBodyFilter>(new CBufferStream("0123456789", 10), offset, length)), expected)
        << offset;
}

TEST(HttpMessage, WritesChunksOfTheGivenSize) {
  auto target = MakeObject<CBufferStream>();
  auto chunks = MakeObject<CChunkedEncodeFilter>(target.Get(), 10);
  ASSERT_TRUE(chunks->WriteAll(reinterpret_cast<const unsigned char*>("0123456789abc"), 13) && chunks->Finish());
  target->Rewind();
  EXPECT_EQ(ReadAll(target), "A\r\n0123456789\r\n3\r\nabc\r\n0\r\n\r\n");
}

TEST(Tcp, NoticesSilenceAndAPeerThatHasGone) {
  CObjectPtr<CTCPStream> near, far;
  ASSERT_TRUE(CreateLoopbackPair(near, far));
  unsigned char byte = 0;
  near->SetTimeout(0);
  EXPECT_EQ(near->ReadRaw(&byte, 1), ReadError);
  EXPECT_EQ(GetLastError()->GetCode(), unsigned(ETIMEDOUT));
  EXPECT_TRUE(near->IsIdle());
  far->Close();
  EXPECT_TRUE(near->PeekClosed());
  EXPECT_FALSE(near->IsIdle());
  int writes = 0;
  while (writes < 100000 && near->Write(&byte, 1)) ++writes;  // an error in the end, and no signal
  EXPECT_LT(writes, 100000);

  CWakeUpChannel channel;
  EXPECT_TRUE(channel.Signal() && channel.Wait() && channel.Drain());
}

TEST(Tcp, DoesNotWaitForAClosedSocket) {
  CObjectPtr<CTCPStream> first, second;
  ASSERT_TRUE(CreateLoopbackPair(first, second));
  ASSERT_TRUE(first->Close());
  EXPECT_FALSE(first->WaitForData(1));
  EXPECT_EQ(GetLastError()->GetCode(), unsigned(EBADF));
}

}  // namespace
