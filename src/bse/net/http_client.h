// Fetches things from web servers: plain HTTP/1.1 without redirections or encryption.
#pragma once

#include "bse/net/tcp.h"
#include "bse/stream/stream.h"

#include <string>
#include <utility>
#include <vector>

namespace BSE {

class IErrorContext;

// An "http://" address in its parts.
class CURL {
public:
  explicit CURL(const char* text);  // null gives an empty one

  const std::string& GetHost() const { return m_host; }
  int GetPort() const { return m_port; }                         // 80 when it has none
  const std::string& GetPath() const { return m_path; }          // with the query; "/" when it has none
  const std::string& GetUserInfo() const { return m_userInfo; }  // decoded
  bool HasUserInfo() const { return m_hasUserInfo; }
  std::string GetURL() const { return m_host.empty() ? "" : "http://" + m_host + m_path; }  // for display

  static std::string Unescape(std::string_view text);
  static bool IsHttpURL(const char16_t* text);  // begins with "http://" or "https://"

private:
  std::string m_host, m_path, m_userInfo;
  int m_port = 80;
  bool m_hasUserInfo = false;
};

std::string EncodeBase64(std::string_view bytes);

// A client with one connection. Connect, SendRequest, ReadResponse; then perhaps the next request.
class CHTTP {
public:
  enum EMethod { GET = 2, POST = 4, PUT = 5 };

  CHTTP();

  // Sent with every request, in the order in which they were set first. False for a null name or value.
  bool SetHeader(const char* name, const char* value);
  void RemoveHeader(const char* name);
  bool SetAuthorization(std::string_view userAndPassword);
  bool SetProxyAuthorization(std::string_view userAndPassword);

  // The time-out, in seconds, holds for each read; -1 waits without end. The proxy may be null.
  bool Connect(const char* host, int port, const char* proxyHost, int proxyPort, int readTimeout);

  // False when the request can't be written as it is: control characters in it would change its meaning.
  bool BuildRequestHead(const char* path, EMethod method, uint64_t bodyLength, std::string& head);
  bool SendRequest(const char* path, EMethod method, const void* body, size_t length);
  bool SendRequestFromStream(const char* path, EMethod method, IStream* body);

  // The body, complete and at its start; null when there is none (without a last error) or it didn't arrive whole. The
  // status is 0 when no response could be read.
  CObjectPtr<IStream> ReadResponse(int& status);

private:
  CObjectPtr<CTCPStream> m_connection;
  std::vector<std::pair<std::string, std::string>> m_headers;
};

// Opens what a name stands for, to be read: "http:..." is fetched, everything else is a local file, null is standard
// input. Never null. An invalid stream has been reported to the context.
CObjectPtr<IStream> OpenFileOrURL(const char* name, IErrorContext* context);

}  // namespace BSE
