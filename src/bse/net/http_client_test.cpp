/*
 * Checks the HTTP client from end to end against a CTestServer that gives a prepared answer. Most
 * of it goes through Fetch, which opens the address, reads the stream to its end and collects the
 * body, the reported error and the request that the server saw. The remaining tests look at CURL,
 * EncodeBase64 and CFileOrURLFinder directly.
 */
#include <gtest/gtest.h>

#include "bse/error_codes.h"
#include "bse/error_handler.h"
#include "bse/net/file_or_url_finder.h"
#include "bse/net/http_client.h"
#include "bse/text/string.h"
#include "test_files.h"
#include "test_server.h"

using namespace BSE;

namespace {

// The body starts as "invalid" so that a stream that can't be read differs from an empty one.
struct SFetched {
  std::string body = "invalid";
  unsigned code;
  std::string message, request;
};

SFetched Fetch(const std::string& response, const std::string& path = "/x", const std::string& user = "") {
  CTestServer server(response);
  CAPIErrorHandler errors;
  SFetched result;
  auto stream = OpenFileOrURL(("http://" + user + server.GetHost() + path).c_str(), &errors);
  // Holds for failed fetches too: the stream is never null, and its name lacks user info and port.
  EXPECT_STREQ(stream->GetName(), ("http://127.0.0.1" + path).c_str());
  CByteArray bytes;
  if (stream->IsValid() && stream->ReadToEnd(bytes)) result.body.assign(bytes.begin(), bytes.end());
  result.code = errors.GetLastCode();
  if (result.code) result.message = ToNarrow(errors.GetErrorMessage());
  result.request = server.GetRequest();
  return result;
}

TEST(Http, SendsExactlyTheRequest) {
  CTestServer server("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nab");
  auto stream = OpenFileOrURL(("http://me:p%40ss@" + server.GetHost() + "/a b?c").c_str(), nullptr);
  // The order is that of the first SetHeader calls: the constructor, Connect, then
  // SetAuthorization. The password is decoded before it is encoded, so the last header stands for
  // "me:p@ss".
  EXPECT_EQ(server.GetRequest(), "GET /a%20b?c HTTP/1.1\r\nUser-Agent: Oakhollow(TM) Library\r\nHost: " +
                                     server.GetHost() + "\r\nAuthorization: Basic bWU6cEBzcw==\r\n\r\n");
  EXPECT_EQ(stream->GetLength(), 2);
}

TEST(Http, TakesWholeBodiesOnly) {
  // More than the 10 << 20 bytes that are kept in memory, so this body goes through a temporary
  // file.
  std::string large(11 << 20, 'x');
  // The body may be longer than announced, as "abcd" with length 3, and the surplus must not show.
  // A body that is too short must give nothing at all, not its beginning.
  struct {
    std::string head, body, expected;
    unsigned code;
  } cases[] = {
      {"HTTP/1.1 200 OK\r\ncontent-LENGTH: 3", "abcd", "abc", 0},
      {"HTTP/1.0 206 Partial\r\nContent-Length: " + std::to_string(large.size()), large, large, 0},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: Chunked\r\nContent-Length: 1",
       "3;x=y\r\nabc\r\nA\r\n0123456789\r\n0\r\nT: t\r\n\r\n", "abc0123456789", 0},
      {"HTTP/1.1 200 OK\r\nContent-Length: 5", "abc", "invalid", Code::UnexpectedEnd},
      {"HTTP/1.1 200 OK\r\nContent-Length: -5", "abc", "invalid", Code::MessageFormatError},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked", "3\r\nabc\r\n5\r\nab", "invalid", Code::UnexpectedEnd},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked", "FFFFFFFFFFFFFFFF\r\nabc", "invalid", Code::InvalidChunk},
      {"HTTP/1.1 200 OK", "abc", "invalid", Code::UnwantedStatus},
      {"HTTP/1.1 404 Not Found\r\nContent-Length: 3", "abc", "invalid", Code::UnwantedStatus},
      {"HTTP/1.1 302 Found\r\nLocation: /y", "", "invalid", Code::UnwantedStatus},
      {"HTTP/1.1 200 \r\nContent-Length: 3", "abc", "abc", 0},  // a reason may be missing
      {"HTTP/1.1 404", "", "invalid", Code::UnwantedStatus},
      {"HTTP/1.1 OK", "", "invalid", Code::NoResponse},
      {"SSH-2.0-Server", "", "invalid", Code::NoResponse},
  };
  for (auto& c : cases) {
    SFetched fetched = Fetch(c.head + "\r\n\r\n" + c.body);
    EXPECT_TRUE(fetched.body == c.expected) << c.head << ": " << fetched.body.substr(0, 100);
    EXPECT_EQ(fetched.code, c.code) << c.head;
    // A report must not blame an error code of 0, which would say nothing about the cause.
    EXPECT_EQ(fetched.message.find("code 0)"), std::string::npos) << fetched.message;
  }
  // Without a folder for the temporary file the large body fails in spite of its status 200, and
  // the system's own error must come through.
  const CVariable folder("TMP", "/no/such/folder");
  EXPECT_EQ(Fetch(cases[1].head + "\r\n\r\n" + large).code, unsigned(ENOENT));
}

TEST(Http, HidesPasswordsAndRefusesControlCharacters) {
  SFetched fetched = Fetch("HTTP/1.1 404 Not Found\r\n\r\n", "/x", "me:secret@");
  EXPECT_EQ(fetched.message.find("secret"), std::string::npos);
  EXPECT_NE(fetched.message.find("404 for URL http://127.0.0.1"), std::string::npos);
  CAPIErrorHandler errors;
  // Nothing needs to listen on this port: the name is refused before connecting. The same address
  // without the line break gets as far as the connection and fails there.
  EXPECT_FALSE(OpenFileOrURL("http://127.0.0.1:1/x\r\nEvil: y", &errors)->IsValid());
  EXPECT_EQ(errors.GetLastCode(), Code::CannotSend);
  EXPECT_FALSE(OpenFileOrURL("http://127.0.0.1:1/x", &errors)->IsValid());
  EXPECT_EQ(errors.GetLastCode(), Code::CannotConnect);
  EXPECT_EQ(EncodeBase64("ab"), "YWI=");
  // The last '@' before the path ends the user info; the one in the path stays.
  const CURL url("http://user:se@cret@host:8080/a@b");
  EXPECT_EQ(url.GetUserInfo(), "user:se@cret");
  EXPECT_EQ(url.GetURL(), "http://host/a@b");
}

TEST(Http, ANameStandsForAnAddressOrAFile) {
  for (auto [name, isURL] : {std::pair{"https://host/a.pdf", true}, {"/dev/null", false}}) {
    CFileOrURLFinder finder(name, nullptr);
    EXPECT_EQ(finder.IsURL(), isURL);
    EXPECT_TRUE(finder.HasFile());
    EXPECT_STREQ(finder.GetName(), name);
    // An address counts as a single file, so after one FindNext there is none left.
    EXPECT_FALSE(finder.FindNext() || finder.HasFile());
  }
  EXPECT_FALSE(CFileOrURLFinder("/no/such/file", nullptr).HasFile());
}

}  // namespace
