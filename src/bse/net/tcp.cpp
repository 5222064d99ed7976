#include "bse/net/tcp.h"

#include "bse/error_context.h"
#include "bse/system/system_call.h"
#include "bse/system/trace.h"
#include "bse/text/convert.h"
#include "bse/text/string.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>

namespace BSE {
namespace {

// The system's text for an error number.
CString Describe(int number) {
  WChar text[256] = {};
  CErrnoError(number).GetMessage(text, 256);
  return ToNarrow(text);
}

// Keeps errno as the last error. Always false.
bool KeepErrno() {
  SetLastError(new CErrnoError(errno));
  return false;
}

bool GetAddress(int (*ask)(int, sockaddr*, socklen_t*), int socket, CTcpAddress& address) {
  sockaddr_storage storage;
  socklen_t length = sizeof storage;
  if (ask(socket, reinterpret_cast<sockaddr*>(&storage), &length) != 0) return KeepErrno();
  address = CTcpAddress(reinterpret_cast<sockaddr*>(&storage), length);
  return true;
}

}  // namespace

class CTcpAddressResolver::CError : public CErrnoError {
public:
  explicit CError(int code) : CErrnoError(code) {}

  size_t GetMessage(WChar* buffer, size_t size) const override {
    CWString text = ToWide(gai_strerror(static_cast<int>(GetCode())));
    if (buffer && size > 0) text.Truncate(size - 1);
    return text.CopyTo(buffer, size);
  }
  CContextError* Clone() const override { return new CError(*this); }
};

CTcpAddress::CTcpAddress(int family, int port) {
  if (family == AF_INET || family == AF_INET6) m_storage.ss_family = static_cast<sa_family_t>(family);
  SetPort(port);
}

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
  Trace("E", TcpModule, "Invalid address family, cannot determine size of address.");
  return 0;
}

std::string CTcpAddress::ToString() const {
  char number[NI_MAXHOST];
  bool isKnown =
      IsValid() && getnameinfo(GetSockAddr(), GetLength(), number, sizeof number, nullptr, 0, NI_NUMERICHOST) == 0;
  return isKnown ? number : "";
}

std::string CTcpAddress::ToTraceText() const {
  const std::string number = ToString();
  return "[" + (number.empty() ? "unknown" : number) + "]:" + std::to_string(GetPort());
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
    constexpr char Failure[] = "Resolving host '%s' failed with error %d: %s";
    const bool isSystem = code == EAI_SYSTEM;
    Trace("E", TcpModule, Failure, host, code, gai_strerror(code));
    if (isSystem) Trace("E", TcpModule, Failure, host, number, Describe(number).GetData());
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

CTcpBase::CTcpBase(const CTcpAddress& address)
    : m_socket(socket(address.GetFamily(), SOCK_STREAM | SOCK_CLOEXEC, IPPROTO_TCP)) {
  if (m_socket == -1) KeepErrno();
}

bool CTcpBase::SetBlocking(bool blocking) {
  int flags = fcntl(m_socket, F_GETFL);
  return (flags != -1 && fcntl(m_socket, F_SETFL, blocking ? flags & ~O_NONBLOCK : flags | O_NONBLOCK) == 0) ||
         KeepErrno();
}

bool CTcpBase::GetLocalAddress(CTcpAddress& address) const { return GetAddress(getsockname, m_socket, address); }
bool CTcpBase::GetPeerAddress(CTcpAddress& address) const { return GetAddress(getpeername, m_socket, address); }

bool CTcpBase::Close() {
  if (m_socket == -1) return true;
  bool isClosed = close(m_socket) == 0 || Fail("Closing socket");
  if (isClosed) Trace("D", TcpModule, "[%u] Socket closed.", m_socket);
  m_socket = -1;  // the descriptor is gone in any case and may belong to another thread already
  return isClosed;
}

bool CTcpBase::Fail(const std::string& operation) const {
  int number = errno;
  if (number != EAGAIN)
    Trace("E", TcpModule, "[%u] %s failed with error %d: %s", m_socket, operation.c_str(), number,
          Describe(number).GetData());
  SetLastError(new CErrnoError(number));
  return false;
}

int CTcpSelect::Add(const CTcpBase& socket, int readiness) {
  if (socket.GetSocket() == -1) {  // the system would pass over it, and wait for nothing
    SetLastError(new CErrnoError(EBADF));
    return -1;
  }
  short events = (readiness & Readable ? POLLIN : 0) | (readiness & Writable ? POLLOUT : 0);
  m_entries.push_back({socket.GetSocket(), events, 0});
  return static_cast<int>(m_entries.size()) - 1;
}

int CTcpSelect::Wait(int seconds) {
  int milliseconds = seconds < 0 ? -1 : std::min(seconds, INT_MAX / 1000) * 1000;
  int ready = Uninterrupted([&] { return poll(m_entries.data(), m_entries.size(), milliseconds); });
  if (ready < 0) KeepErrno();
  return ready;
}

bool CTcpSelect::IsReady(int index, int readiness) const {
  if (static_cast<size_t>(index) >= m_entries.size()) return false;
  short events = m_entries[index].revents;
  return (!(readiness & Readable) || events & POLLIN) && (!(readiness & Writable) || events & POLLOUT);
}

CTCPStream::CTCPStream(const CTcpAddress& address, int readTimeout) : CTcpBase(address), m_readTimeout(readTimeout) {
  if (!CTcpBase::IsValid()) return;
  std::string operation = "Connection to " + address.ToTraceText();
  m_isConnected = connect(GetSocket(), address.GetSockAddr(), address.GetLength()) == 0 || Fail(operation);
  if (!m_isConnected) return;
  Trace("D", TcpModule, "[%u] %s established.", GetSocket(), operation.c_str());
  SetLastError(nullptr);
}

bool CTCPStream::IsIdle() {
  CTcpSelect select;
  int index = select.Add(*this, CTcpSelect::Readable | CTcpSelect::Writable);
  return IsValid() && select.Wait(-1) > 0 && !select.IsReady(index, CTcpSelect::Readable) &&
         select.IsReady(index, CTcpSelect::Writable);
}

bool CTCPStream::PeekClosed() {
  char byte;
  return Uninterrupted([&] { return recv(GetSocket(), &byte, 1, MSG_PEEK); }) <= 0;
}

bool CTCPStream::WaitForData(int seconds) {
  CTcpSelect select;
  if (select.Add(*this, CTcpSelect::Readable) < 0) {
    Trace("E", "TCP Module", "[%u] Adding stream to tcp selector failed with error %d.", GetSocket(),
          GetLastError()->GetCode());
    return false;
  }
  int ready = select.Wait(seconds);
  if (ready < 0) {
    Trace("E", "TCP Module", "[%u] Select for read failed with error %d.", GetSocket(), GetLastError()->GetCode());
  } else if (ready == 0) {
    Trace("E", TcpModule, "[%u] Timeout during read.", GetSocket());
    SetLastError(new CErrnoError(ETIMEDOUT));
  }
  return ready > 0;
}

size_t CTCPStream::ReadRaw(unsigned char* buffer, size_t count) {
  if (!IsValid()) return ReadError;
  if (!buffer || count == 0) return 0;
  if (m_readTimeout >= 0 && !WaitForData(m_readTimeout)) return ReadError;
  ssize_t received = Uninterrupted([&] { return recv(GetSocket(), buffer, count, 0); });
  if (received < 0) {
    Fail("Receive");
    return ReadError;
  }
  m_isClosedByPeer |= received == 0;
  SetLastError(nullptr);
  return received;
}

size_t CTCPStream::Read(unsigned char* buffer, size_t count) { return ZeroOnError(ReadRaw(buffer, count)); }

size_t CTCPStream::Write(const unsigned char* buffer, size_t count) {
  if (!IsValid() || !buffer || count == 0) return 0;
  ssize_t sent = Uninterrupted([&] { return send(GetSocket(), buffer, count, MSG_NOSIGNAL); });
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
