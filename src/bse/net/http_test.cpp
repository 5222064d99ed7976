#include <gtest/gtest.h>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <thread>

#include "bse/error_handler.h"
#include "bse/net/http_client.h"
#include "bse/string.h"

using namespace BSE;

namespace {

// Answers one request with a fixed response, in pieces of a few bytes, and keeps the request.
class CServer {
public:
  explicit CServer(std::string response) : m_response(std::move(response)) {
    m_socket = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(m_socket, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(m_socket, 1), 0);
    getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size);
    m_port = ntohs(address.sin_port);
    m_thread = std::thread([this] { Serve(); });
  }
  ~CServer() { GetRequest(); }

  std::string GetRequest() {
    shutdown(m_socket, SHUT_RDWR);
    if (m_thread.joinable()) m_thread.join();
    if (m_socket != -1) close(std::exchange(m_socket, -1));
    return m_request;
  }
  std::string GetHost() const { return "127.0.0.1:" + std::to_string(m_port); }

private:
  void Serve() {
    int client = accept(m_socket, nullptr, nullptr);
    if (client == -1) return;
    char byte;
    while (!m_request.ends_with("\r\n\r\n") && recv(client, &byte, 1, 0) == 1) m_request += byte;
    for (size_t i = 0; i < m_response.size(); i += 1000)
      send(client, m_response.data() + i, std::min<size_t>(1000, m_response.size() - i), MSG_NOSIGNAL);
    close(client);
  }

  std::string m_response, m_request;
  int m_socket, m_port;
  std::thread m_thread;
};

struct SFetched {
  std::string body = "invalid";
  unsigned code;
  std::string message, request;
};

SFetched Fetch(const std::string& response, const std::string& path = "/x", const std::string& user = "") {
  CServer server(response);
  CAPIErrorHandler errors;
  SFetched result;
  auto stream = OpenFileOrURL(("http://" + user + server.GetHost() + path).c_str(), &errors);
  EXPECT_STREQ(stream->GetName(), ("http://127.0.0.1" + path).c_str());
  CByteArray bytes;
  if (stream->IsValid() && stream->ReadToEnd(bytes)) result.body.assign(bytes.begin(), bytes.end());
  result.code = errors.GetLastCode();
  if (result.code) result.message = ToNarrow(errors.GetErrorMessage());
  result.request = server.GetRequest();
  return result;
}

TEST(Http, SendsExactlyTheRequest) {
  CServer server("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nab");
  auto stream = OpenFileOrURL(("http://me:p%40ss@" + server.GetHost() + "/a b?c").c_str(), nullptr);
  EXPECT_EQ(server.GetRequest(), "GET /a%20b?c HTTP/1.1\r\nUser-Agent: Oakhollow(TM) Library\r\nHost: " +
                                     server.GetHost() + "\r\nAuthorization: Basic bWU6cEBzcw==\r\n\r\n");
  EXPECT_EQ(stream->GetLength(), 2);
}

TEST(Http, TakesWholeBodiesOnly) {
  std::string large(11 << 20, 'x');
  struct {
    std::string head, body, expected;
    unsigned code;
  } cases[] = {
      {"HTTP/1.1 200 OK\r\ncontent-LENGTH: 3", "abcd", "abc", 0},
      {"HTTP/1.0 206 Partial\r\nContent-Length: " + std::to_string(large.size()), large, large, 0},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: Chunked\r\nContent-Length: 1",
       "3;x=y\r\nabc\r\nA\r\n0123456789\r\n0\r\nT: t\r\n\r\n", "abc0123456789", 0},
      {"HTTP/1.1 200 OK\r\nContent-Length: 5", "abc", "invalid", 0x80300020},
      {"HTTP/1.1 200 OK\r\nContent-Length: -5", "abc", "invalid", 0x80300020},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked", "3\r\nabc\r\n5\r\nab", "invalid", 0x80300020},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked", "FFFFFFFFFFFFFFFF\r\nabc", "invalid", 0x80300020},
      {"HTTP/1.1 200 OK", "abc", "invalid", 0x80300020},
      {"HTTP/1.1 404 Not Found\r\nContent-Length: 3", "abc", "invalid", 0x80300020},
      {"HTTP/1.1 302 Found\r\nLocation: /y", "", "invalid", 0x80300020},
      {"HTTP/1.1 200", "", "invalid", 0x8030001E},
  };
  for (auto& c : cases) {
    SFetched fetched = Fetch(c.head + "\r\n\r\n" + c.body);
    EXPECT_TRUE(fetched.body == c.expected) << c.head << ": " << fetched.body.substr(0, 100);
    EXPECT_EQ(fetched.code, c.code) << c.head;
  }
}

TEST(Http, HidesPasswordsAndRefusesControlCharacters) {
  SFetched fetched = Fetch("HTTP/1.1 404 Not Found\r\n\r\n", "/x", "me:secret@");
  EXPECT_EQ(fetched.message.find("secret"), std::string::npos);
  EXPECT_NE(fetched.message.find("404 for URL http://127.0.0.1"), std::string::npos);
  CAPIErrorHandler errors;
  EXPECT_FALSE(OpenFileOrURL("http://127.0.0.1:1/x\r\nEvil: y", &errors)->IsValid());
  EXPECT_EQ(errors.GetLastCode(), 0x8030001Fu);
  EXPECT_FALSE(OpenFileOrURL("http://127.0.0.1:1/x", &errors)->IsValid());
  EXPECT_EQ(errors.GetLastCode(), 0x8030001Du);
  EXPECT_EQ(EncodeBase64("ab"), "YWI=");
}

}  // namespace
