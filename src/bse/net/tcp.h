// TCP connections as streams.
//
// Nothing here throws or reports: operations answer false, 0 or an invalid stream and leave the reason as the thread's
// last error (error_context.h).
#pragma once

#include "bse/stream/filter.h"
#include "bse/stream/stream.h"

#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <string>
#include <vector>

namespace BSE {

// The module under which sockets are traced.
inline constexpr char TcpModule[] = "TCP";

// The address of a peer: an IPv4 or IPv6 number with a port.
class CTcpAddress {
public:
  CTcpAddress() = default;
  CTcpAddress(int family, int port);  // every address of this machine
  CTcpAddress(const sockaddr* address, socklen_t length);

  bool IsValid() const { return GetFamily() == AF_INET || GetFamily() == AF_INET6; }
  int GetFamily() const { return m_storage.ss_family; }
  int GetPort() const;
  void SetPort(int port);
  socklen_t GetLength() const;
  const sockaddr* GetSockAddr() const { return reinterpret_cast<const sockaddr*>(&m_storage); }
  std::string ToString() const;     // the number of the host; empty when there is none
  std::string ToTraceText() const;  // "[number]:port"

private:
  sockaddr_storage m_storage = {};
};

// The addresses of a host, in the order in which the system prefers them.
class CTcpAddressResolver {
public:
  // An error of the resolver, with its own numbers and texts.
  class CError;

  CTcpAddressResolver(const char* host, int port, int family = AF_UNSPEC);
  ~CTcpAddressResolver();
  CTcpAddressResolver(const CTcpAddressResolver&) = delete;
  CTcpAddressResolver& operator=(const CTcpAddressResolver&) = delete;

  // True while there is a current address.
  bool First();
  bool Next();
  bool HasAddress() const { return m_current; }
  const CTcpAddress& GetAddress() const { return m_address; }

private:
  bool Take(addrinfo* entry);

  addrinfo* m_results = nullptr;
  addrinfo* m_current = nullptr;
  CTcpAddress m_address;
  int m_port;
};

// A socket, closed with the object.
class CTcpBase : public CObject {
public:
  ~CTcpBase() override { Close(); }

  bool IsValid() const override { return m_socket != -1; }
  int GetSocket() const { return m_socket; }
  bool SetBlocking(bool blocking);
  bool GetLocalAddress(CTcpAddress& address) const;
  bool GetPeerAddress(CTcpAddress& address) const;
  bool Close();  // the socket is gone afterwards, whatever the answer

protected:
  explicit CTcpBase(int socket) : m_socket(socket) {}
  explicit CTcpBase(const CTcpAddress& address);  // a new socket for the address's family

  // Traces that the operation failed and keeps errno as the last error. Always false.
  bool Fail(const std::string& operation) const;

private:
  int m_socket;
};

// Waits until one of several sockets can be read or written.
class CTcpSelect {
public:
  enum EReadiness { Readable = 1, Writable = 2 };

  void Clear() { m_entries.clear(); }
  int Add(const CTcpBase& socket, int readiness);  // returns the index for IsReady; -1 for a closed socket

  // How many are ready: 0 when the time has run out, -1 on failure. A negative time waits without end.
  int Wait(int seconds);
  bool IsReady(int index, int readiness) const;

private:
  std::vector<pollfd> m_entries;
};

// A stream to a peer.
class INetworkStream : public IStream {
public:
  virtual void SetTimeout(int seconds) = 0;  // for each read; -1 waits without end
  virtual int GetSocket() const = 0;
  virtual bool IsIdle() = 0;  // writable, with nothing to read and no end of data waiting
  virtual bool Close() = 0;
  virtual bool IsClosedByPeer() const = 0;  // a read has met the end
};

// One connection. The time-out, in seconds, holds for each read; -1 waits without end.
class CTCPStream : public CTcpBase, public INetworkStream {
public:
  CTCPStream(const CTcpAddress& address, int readTimeout);
  CTCPStream(int connectedSocket, int readTimeout)
      : CTcpBase(connectedSocket), m_readTimeout(readTimeout), m_isConnected(true) {}

  bool IsValid() const override { return m_isConnected && CTcpBase::IsValid(); }
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return false; }
  bool Rewind() override { return false; }
  bool Skip(int64_t) override { return false; }
  int64_t Tell() override { return -1; }
  bool Seek(int64_t) override { return false; }
  size_t GetBufferSize() override { return 8192; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t ReadRaw(unsigned char* buffer, size_t count) override;  // what has arrived; waits for the first byte
  size_t Write(const unsigned char* buffer, size_t count) override;

  void SetTimeout(int seconds) override { m_readTimeout = seconds; }
  int GetSocket() const override { return CTcpBase::GetSocket(); }
  bool IsIdle() override;
  bool Close() override { return CTcpBase::Close(); }
  bool IsClosedByPeer() const override { return m_isClosedByPeer; }

  bool PeekClosed();  // waits for the next byte: true when none will come
  // Until something can be read, for so many seconds (-1: without end). A failure is traced.
  bool WaitForData(int seconds);

private:
  int m_readTimeout;
  bool m_isConnected = false;
  bool m_isClosedByPeer = false;
};

// Reads a connection through a buffer. Bytes that belong to the next message stay in it.
class CTCPInputStream : public CDelegateFilter {
public:
  explicit CTCPInputStream(IStream* connection) : CDelegateFilter(connection) {}

  size_t Read(unsigned char* buffer, size_t count) override { return ReadBlock(buffer, count); }
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  int64_t Tell() override;
  bool IsSeekable() override { return false; }    // whatever the source: the buffer would not follow
  bool HasFailed() const { return m_hasFailed; }  // the last read of the connection

  // Reads a line without its end (LF or CR LF). What exceeds `limit` characters comes with the next call. False when
  // nothing could be read: the connection has failed, or had ended before.
  bool ReadLine(std::string& line, size_t limit = 4095);

private:
  bool Refill();  // false at the end and on failure

  unsigned char m_buffer[4096];
  size_t m_place = 0;
  size_t m_fill = 0;
  bool m_hasFailed = false;
};

}  // namespace BSE
