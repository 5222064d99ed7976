#include "bse/net/tcp.h"

#include "bse/convert.h"
#include "bse/error_context.h"
#include "bse/string.h"
#include "bse/trace.h"

#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <cstring>

namespace BSE {
namespace {

constexpr char Module[] = "TCP Module";

// The system's text for an error number.
CString Describe(int number) {
  WChar text[256] = {};
  CErrnoError(number).GetMessage(text, 256);
  return ToNarrow(text);
}

}  // namespace

class CTcpAddressResolver::CError : public CErrnoError {
public:
  explicit CError(int code) : CErrnoError(code) {}

  size_t GetMessage(WChar* buffer, size_t size) const override {
    CWString text = ToWide(gai_strerror(static_cast<int>(GetCode())));
    return text.CopyTo(buffer, size);
  }
  CContextError* Clone() const override { return new CError(*this); }
};

CTcpAddress::CTcpAddress(const sockaddr* address, socklen_t length) {
  memcpy(&m_storage, address, std::min<size_t>(length, sizeof m_storage));
}

int CTcpAddress::GetPort() const {
  if (GetFamily() == AF_INET) return ntohs(reinterpret_cast<const sockaddr_in&>(m_storage).sin_port);
  return GetFamily() == AF_INET6 ? ntohs(reinterpret_cast<const sockaddr_in6&>(m_storage).sin6_port) : 0;
}

void CTcpAddress::SetPort(int port) {
  if (GetFamily() == AF_INET) reinterpret_cast<sockaddr_in&>(m_storage).sin_port = htons(port);
  if (GetFamily() == AF_INET6) reinterpret_cast<sockaddr_in6&>(m_storage).sin6_port = htons(port);
}

socklen_t CTcpAddress::GetLength() const {
  if (GetFamily() == AF_INET) return sizeof(sockaddr_in);
  if (GetFamily() == AF_INET6) return sizeof(sockaddr_in6);
  Trace("E", Module, "Invalid address family, cannot determine size of address.");
  return 0;
}

bool CTcpAddress::ToString(char* buffer, size_t size) const {
  return IsValid() && getnameinfo(GetSockAddr(), GetLength(), buffer, size, nullptr, 0, NI_NUMERICHOST) == 0;
}

CTcpAddressResolver::CTcpAddressResolver(const char* host, int port, int family) : m_port(port) {
  addrinfo hints = {};
  hints.ai_family = family;
  hints.ai_socktype = SOCK_STREAM;
  hints.ai_protocol = IPPROTO_TCP;
  int code = getaddrinfo(host, nullptr, &hints, &m_results);
  if (code != 0) {
    int number = errno;
    m_results = nullptr;
    bool isSystem = code == EAI_SYSTEM;
    Trace("E", Module, "Resolving host '%s' failed with error %d: %s", host, isSystem ? number : code,
          isSystem ? Describe(number).GetData() : gai_strerror(code));
    SetLastError(isSystem ? new CErrnoError(number) : new CError(code));
    return;
  }
  First();
  SetLastError(nullptr);
}

CTcpAddressResolver::~CTcpAddressResolver() {
  if (m_results) freeaddrinfo(m_results);
}

bool CTcpAddressResolver::Take(addrinfo* entry) {
  m_current = entry;
  if (!entry) return false;
  m_address = CTcpAddress(entry->ai_addr, entry->ai_addrlen);
  m_address.SetPort(m_port);
  return true;
}

bool CTcpAddressResolver::First() { return Take(m_results); }
bool CTcpAddressResolver::Next() { return Take(m_current ? m_current->ai_next : nullptr); }

CTCPStream::CTCPStream(const CTcpAddress& address, int readTimeout) : m_readTimeout(readTimeout) {
  m_socket = socket(address.GetFamily(), SOCK_STREAM | SOCK_CLOEXEC, IPPROTO_TCP);
  if (m_socket == -1) {
    SetLastError(new CErrnoError(errno));
    return;
  }
  char text[64];
  if (!address.ToString(text, sizeof text)) strcpy(text, "unknown");
  if (connect(m_socket, address.GetSockAddr(), address.GetLength()) != 0) {
    int number = errno;
    Trace("E", Module, "[%u] Connection to [%s]:%d failed with error %d: %s", m_socket, text, address.GetPort(), number,
          Describe(number).GetData());
    SetLastError(new CErrnoError(number));
    return;
  }
  m_isConnected = true;
  Trace("D", Module, "[%u] Connection to [%s]:%d established.", m_socket, text, address.GetPort());
  SetLastError(nullptr);
}

// Keeps errno as the last error. Always false.
bool CTCPStream::Fail(const char* operation) {
  int number = errno;
  if (number != EAGAIN)
    Trace("E", Module, "[%u] %s failed with error %d: %s", m_socket, operation, number, Describe(number).GetData());
  SetLastError(new CErrnoError(number));
  return false;
}

bool CTCPStream::Close() {
  m_isConnected = false;
  int socket = m_socket;
  if (socket == -1) return true;
  bool isClosed = close(socket) == 0 || Fail("Closing socket");
  m_socket = -1;  // the descriptor is gone in any case and may belong to another thread already
  if (isClosed) Trace("D", Module, "[%u] Socket closed.", socket);
  return isClosed;
}

bool CTCPStream::WaitForData() {
  if (m_readTimeout < 0) return true;
  pollfd entry = {m_socket, POLLIN, 0};
  int ready;
  do ready = poll(&entry, 1, m_readTimeout * 1000);
  while (ready < 0 && errno == EINTR);
  if (ready > 0) return true;
  if (ready < 0) return Fail("Select for read");
  Trace("E", Module, "[%u] Timeout during read.", m_socket);
  SetLastError(new CErrnoError(ETIMEDOUT));
  return false;
}

size_t CTCPStream::ReadRaw(unsigned char* buffer, size_t count) {
  if (!IsValid()) return ReadError;
  if (!buffer || count == 0) return 0;
  if (!WaitForData()) return ReadError;
  ssize_t received;
  do received = recv(m_socket, buffer, count, 0);
  while (received < 0 && errno == EINTR);
  if (received < 0) {
    Fail("Receive");
    return ReadError;
  }
  SetLastError(nullptr);
  return received;
}

size_t CTCPStream::Read(unsigned char* buffer, size_t count) {
  size_t read = ReadRaw(buffer, count);
  return read == ReadError ? 0 : read;
}

size_t CTCPStream::Write(const unsigned char* buffer, size_t count) {
  if (!IsValid() || !buffer || count == 0) return 0;
  ssize_t sent;
  do sent = send(m_socket, buffer, count, MSG_NOSIGNAL);
  while (sent < 0 && errno == EINTR);
  if (sent < 0) {
    Fail("Send");
    return 0;
  }
  SetLastError(nullptr);
  return sent;
}

bool CTCPInputStream::Refill() {
  m_place = m_fill = 0;
  size_t read = IsValid() ? GetStream()->ReadRaw(m_buffer, sizeof m_buffer) : ReadError;
  m_hasFailed = read == ReadError;
  if (!m_hasFailed) m_fill = read;
  return m_fill > 0;
}

size_t CTCPInputStream::ReadRaw(unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  if (m_place == m_fill && !Refill()) return m_hasFailed ? ReadError : 0;
  count = std::min(count, m_fill - m_place);
  memcpy(buffer, m_buffer + m_place, count);
  m_place += count;
  return count;
}

size_t CTCPInputStream::Write(const unsigned char*, size_t) {
  Trace("E", "TCP Input Stream", "ERROR: Writing to input stream not allowed.");
  return 0;
}

int64_t CTCPInputStream::Tell() {
  int64_t position = GetPos(GetStream());
  return position < 0 ? -1 : position - static_cast<int64_t>(m_fill - m_place);
}

bool CTCPInputStream::ReadLine(std::string& line, size_t limit) {
  line.clear();
  bool hasRead = false;
  while (line.size() < limit) {
    if (m_place == m_fill && !Refill()) return hasRead && !m_hasFailed;
    hasRead = true;
    char c = static_cast<char>(m_buffer[m_place++]);
    if (c == '\n') {
      if (line.ends_with('\r')) line.pop_back();
      return true;
    }
    line += c;
  }
  return true;
}

}  // namespace BSE
