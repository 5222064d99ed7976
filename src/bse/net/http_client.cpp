/*
 * Gets a document by HTTP and hands it out as a stream that can be read from its start.
 * OpenFileOrURL splits the address with CURL and lets Fetch connect, send a GET and read the
 * answer; other names go to a file stream. ReadResponse parses the head, picks a filter for the
 * body and copies all of it into a CBodyStore before it returns. What went wrong below travels as
 * the thread's last error, which Fetch turns into one report to the context.
 */
#include "bse/net/http_client.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/file/file_stream.h"
#include "bse/net/http_body.h"
#include "bse/net/http_syntax.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/text/cstring.h"
#include "bse/text/digits.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>

namespace BSE {
namespace {

constexpr int64_t LargestInMemory = 10 << 20;
constexpr char ClientModule[] = "HTTP Module";

// Holds a body: in memory while it is small, in a temporary file from then on.
class CBodyStore {
public:
  // ReadError is not 0, so it enters the loop and is caught there; only a regular end leads to
  // success.
  bool Copy(IStream& source) {
    unsigned char buffer[8192];
    while (size_t read = source.ReadRaw(buffer, sizeof buffer))
      if (read == ReadError || !Add(buffer, read)) return false;
    return true;
  }
  // Hands out the stream at its start, or null if the last bytes could not be stored.
  CObjectPtr<IStream> Finish() { return m_stream->Finish() && m_stream->Rewind() ? m_stream : nullptr; }

private:
  bool Add(const unsigned char* bytes, size_t count) {
    // Checked before the bytes are added, so the memory stream stays below 10 << 20 = 10485760
    // bytes.
    if (!m_isFile && m_stream->Tell() + static_cast<int64_t>(count) >= LargestInMemory) {
      CObjectPtr<IStream> file = new CTempFileStream;
      // The copy leaves the file positioned behind the old bytes, where the new ones are then
      // appended.
      if (!file->IsValid() || !m_stream->Rewind() || !file->CopyFrom(m_stream, CopyAll)) return false;
      m_stream = file;
      m_isFile = true;
    }
    return m_stream->WriteAll(bytes, count);
  }

  CObjectPtr<IStream> m_stream = new CMemoryStream;
  bool m_isFile = false;
};

// Fetches a document. On failure the reason has been reported.
CObjectPtr<IStream> Fetch(const CURL& url, const char* name, IErrorContext* context) {
  const char* host = url.GetHost().c_str();
  CHTTP client;
  // The whole name is checked before connecting, and the report leaves out host and resource,
  // which could carry those characters.
  if (HasControlCharacters(name)) {
    ReportError(context, new CError(Code::CannotSend, "verb", "GET", "host", "", "resource", ""));
    return nullptr;
  }
  if (!client.Connect(host, url.GetPort(), nullptr, 80, -1)) {
    ReportError(context, new CError(Code::CannotConnect, "host", host, "port", url.GetPort()));
    return nullptr;
  }
  if (url.HasUserInfo()) client.SetAuthorization(url.GetUserInfo());
  if (!client.SendRequest(url.GetPath().c_str(), CHTTP::GET, nullptr, 0)) {
    ReportError(context, new CError(Code::CannotSend, "verb", "GET", "host", host, "resource", url.GetPath().c_str()));
    return nullptr;
  }
  int status;
  CObjectPtr<IStream> body = client.ReadResponse(status);
  const bool isGood = status >= 200 && status <= 299;
  if (isGood && body) return body;
  // A good status with an error code means that the body got lost on the way, and that reason is
  // passed on. A good status without one means that there was no body, which counts as an unwanted
  // status. Status 0 means that no status line could be read.
  const IError* reason = GetLastError();
  const std::string shown = WithoutUserInfo(name);
  if (isGood && reason->GetCode())
    ReportError(context, reason->Clone());
  else if (status)
    ReportError(context, new CError(Code::UnwantedStatus, "url", shown.c_str(), "code", status));
  else
    ReportError(context, new CError(Code::NoResponse, "url", shown.c_str(), "code", reason->GetCode()));
  return nullptr;
}

// Reads a line of an answer's head, which must not end there.
bool ReadHeadLine(CTCPInputStream& input, std::string& line) {
  if (input.ReadLine(line)) return true;
  if (!input.HasFailed()) SetLastError(new CError(Code::UnexpectedEnd));
  return false;
}

// Always null.
std::nullptr_t RefuseResponse() {
  // The null pointer type converts to any object pointer, so callers can refuse and return in one
  // statement.
  SetLastError(new CError(Code::MessageFormatError));
  return nullptr;
}

}  // namespace

CURL::CURL(const char* text) {
  if (!text) {
    m_port = 0;
    return;
  }
  std::string_view rest = text;
  if (rest.starts_with("http://")) rest.remove_prefix(7);
  size_t slash = std::min(rest.find('/'), rest.size());
  // In "user:se@cret@host:8080/a@b" the slash is at 22 and the search runs backwards from there,
  // so it finds the '@' at 12 and not the one in the path. Without any '@' the result is npos,
  // which is not below the slash. Removing 13 characters moves the slash to 9.
  size_t at = rest.rfind('@', slash);  // the last one: a password may have some too
  if (at < slash) {
    m_userInfo = Unescape(rest.substr(0, at));
    m_hasUserInfo = true;
    rest.remove_prefix(at + 1);
    slash -= at + 1;
  }
  m_path = slash < rest.size() ? rest.substr(slash) : "/";
  std::string_view host = rest.substr(0, slash);
  size_t colon = host.find(':');
  // The colons within a bracketed IPv6 address are no port separators: in "[::1]:8080" the search
  // starts at the ']'. The host keeps its brackets, which Connect takes off.
  if (host.starts_with('[')) colon = host.find(':', std::min(host.find(']'), host.size()));
  if (colon != std::string_view::npos) {
    // A port that is no number or too large for an int leaves the variable as it was, so it must
    // be 0 beforehand and not 80.
    m_port = 0;
    std::from_chars(host.data() + colon + 1, host.data() + host.size(), m_port);
    if (m_port < 0 || m_port > 65535) m_port = 0;
  }
  m_host = host.substr(0, colon);
}

std::string CURL::Unescape(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    // A '%' without two hex digits behind it stays as it is. In "p%40ss" the digits 4 and 0 give
    // the byte 0x40, an '@', and the index skips them.
    int high = text[i] == '%' && i + 2 < text.size() ? GetHexDigit(text[i + 1]) : -1;
    int low = high >= 0 ? GetHexDigit(text[i + 2]) : -1;
    if (low < 0) {
      result += text[i];
    } else {
      result += static_cast<char>(high << 4 | low);
      i += 2;
    }
  }
  return result;
}

bool CURL::IsHttpURL(const WChar* text) {
  return text && (StrNCmp(text, u"http://", 7) == 0 || StrNCmp(text, u"https://", 8) == 0);
}

std::string EncodeBase64(std::string_view bytes) {
  static constexpr char Digits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string result;
  for (size_t i = 0; i < bytes.size(); i += 3) {
    unsigned group = 0;
    size_t count = std::min<size_t>(3, bytes.size() - i);
    for (size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? static_cast<unsigned char>(bytes[i + k]) : 0);
    // A group of n bytes gives n + 1 digits, the rest is '='. For "ab" the group is 0x616200,
    // whose parts 24, 22 and 8 give "YWI".
    for (size_t k = 0; k < 4; ++k) result += k <= count ? Digits[group >> (18 - 6 * k) & 63] : '=';
  }
  return result;
}

CHTTP::CHTTP() { SetHeader("User-Agent", "Oakhollow(TM) Library"); }

bool CHTTP::SetHeader(const char* name, const char* value) {
  if (!name || !value) return false;
  // A known header is replaced where it stands, which keeps the order. Names are compared exactly,
  // so another spelling makes a second header.
  const auto header = std::ranges::find_if(m_headers, [name](const auto& known) { return known.first == name; });
  (header == m_headers.end() ? m_headers.emplace_back() : *header) = {name, value};
  return true;
}

void CHTTP::RemoveHeader(const char* name) {
  std::erase_if(m_headers, [name](const auto& header) { return header.first == name; });
}

bool CHTTP::SetAuthorization(std::string_view credentials) {
  return SetHeader("Authorization", ("Basic " + EncodeBase64(credentials)).c_str());
}

bool CHTTP::SetProxyAuthorization(std::string_view credentials) {
  return SetHeader("Proxy-Authorization", ("Basic " + EncodeBase64(credentials)).c_str());
}

bool CHTTP::Connect(const char* host, int port, const char* proxyHost, int proxyPort, int readTimeout) {
  // Names the server itself even when a proxy is used. The brackets of an IPv6 address stay here
  // but are removed for the resolver.
  SetHeader("Host", port == 80 ? host : (std::string(host) + ":" + std::to_string(port)).c_str());
  std::string target = proxyHost ? proxyHost : host;
  if (target.starts_with('[') && target.ends_with(']')) target = target.substr(1, target.size() - 2);
  CTcpAddressResolver resolver(target.c_str(), proxyHost ? proxyPort : port);
  if (!resolver.HasAddress()) return false;
  // Goes through the addresses of the host until one accepts the connection.
  do {
    if (m_connection && m_connection->IsValid()) return true;  // one from before serves as well
    m_connection = new CTCPStream(resolver.GetAddress(), readTimeout);
  } while (!m_connection->IsValid() && resolver.Next());
  return m_connection->IsValid();
}

bool CHTTP::BuildRequestHead(const char* path, EMethod method, uint64_t bodyLength, std::string& head) {
  // The headers outlive a request, so the length of an earlier POST or PUT must not go out with a
  // GET.
  if (method == GET)
    RemoveHeader("Content-Length");
  else
    SetHeader("Content-Length", std::to_string(bodyLength).c_str());
  const char* verb = method == GET ? "GET " : method == POST ? "POST " : method == PUT ? "PUT " : nullptr;
  if (!verb) return false;
  head = verb;
  for (const char* c = path ? path : "/"; *c; ++c) head += *c == ' ' ? "%20" : std::string(1, *c);
  // Checked before the line end is added, which itself consists of control characters. After a
  // false return the head is incomplete and must not be sent.
  if (HasControlCharacters(head)) return false;
  head += " HTTP/1.1\r\n";
  for (const auto& [name, value] : m_headers) {
    if (HasControlCharacters(name) || HasControlCharacters(value)) return false;
    head += name + ": " + value + "\r\n";
  }
  head += "\r\n";
  return true;
}

bool CHTTP::SendRequest(const char* path, EMethod method, const void* body, size_t length) {
  std::string request;
  if ((method != GET && !body) || !m_connection || !BuildRequestHead(path, method, length, request)) return false;
  if (body) request.append(static_cast<const char*>(body), length);
  return m_connection->WriteAll(reinterpret_cast<const unsigned char*>(request.data()), request.size());
}

bool CHTTP::SendRequestFromStream(const char* path, EMethod method, IStream* body) {
  // The length goes out in the head, ahead of the body, so a stream that doesn't know its length
  // is refused.
  int64_t length = IsValidStream(body) ? body->GetLength() : -1;
  std::string head;
  // The rewind comes before the first byte is sent: the length covers the whole stream, and a
  // failure here leaves the connection untouched.
  if (length < 0 || !m_connection || !BuildRequestHead(path, method, length, head) || !body->Rewind()) return false;
  return m_connection->WriteAll(reinterpret_cast<const unsigned char*>(head.data()), head.size()) &&
         m_connection->CopyFrom(body, length);
}

CObjectPtr<IStream> CHTTP::ReadResponse(int& status) {
  status = 0;
  if (!m_connection) return nullptr;
  auto input = MakeObject<CTCPInputStream>(m_connection.Get());
  std::string line;
  int major, minor, code;
  if (!ReadHeadLine(*input, line)) return nullptr;
  // "HTTP/1.1 404" has all three numbers and passes, "HTTP/1.1 OK" only two. The status is set
  // right after this, so it survives a failure further down.
  if (sscanf(line.c_str(), "HTTP/%d.%d %d", &major, &minor, &code) != 3) return RefuseResponse();
  status = code;

  int64_t length = 0;
  bool isChunked = false;
  for (;;) {
    if (!ReadHeadLine(*input, line)) return nullptr;
    if (line.empty()) break;
    // Lowers the values as well, which does no harm as only a number and "chunked" are looked for.
    StrLwr(line.data());
    // The first length other than 0 counts; those after it are not even parsed.
    if (line.starts_with("content-length:") && length == 0) {
      std::optional<int64_t> size = ReadHttpSize(std::string_view(line).substr(15), 10);
      if (!size) return RefuseResponse();
      length = *size;
    }
    isChunked |= line.starts_with("transfer-encoding") && line.find("chunked") != std::string::npos;
  }

  // No error is set here, which is how Fetch tells a missing body from a broken one.
  if (!isChunked && length == 0) return nullptr;
  // Chunks win over a length, which is then ignored.
  CObjectPtr<IStream> source = isChunked ? static_cast<IStream*>(new CChunkedDecodeFilter(input, ClientModule))
                                         : new CHttpBodyFilter(input, 0, length);
  CBodyStore body;
  if (body.Copy(*source)) return body.Finish();
  if (isChunked) Trace("E", ClientModule, "Error while reading chunked transfer coding.");
  return nullptr;
}

CObjectPtr<IStream> OpenFileOrURL(const char* name, IErrorContext* context) {
  if (!name || strncmp(name, "http:", 5) != 0) return new CFileStream(name, CFileStream::ForReading, context);
  CURL url(name);
  // The wrapper makes a failed fetch an invalid stream instead of null. Its name is built from
  // host and path, so it shows no password.
  return new CDelegateFilter(Fetch(url, name, context), url.GetURL().c_str());
}

}  // namespace BSE
