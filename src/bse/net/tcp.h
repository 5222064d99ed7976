// TCP connections as streams.
//
// Nothing here throws or reports: operations answer false, 0 or an invalid stream and leave the reason as the thread's
// last error (error_context.h).
#pragma once

#include "bse/stream/filter.h"
#include "bse/stream/stream.h"

#include <netdb.h>
#include <sys/socket.h>

namespace BSE {

// The address of a peer: an IPv4 or IPv6 number with a port.
class CTcpAddress {
public:
  CTcpAddress() = default;
  CTcpAddress(const sockaddr* address, socklen_t length);

  bool IsValid() const { return GetFamily() == AF_INET || GetFamily() == AF_INET6; }
  int GetFamily() const { return m_storage.ss_family; }
  int GetPort() const;
  void SetPort(int port);
  socklen_t GetLength() const;
  const sockaddr* GetSockAddr() const { return reinterpret_cast<const sockaddr*>(&m_storage); }
  bool ToString(char* buffer, size_t size) const;  // the number, without the port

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

// One connection.
class CTCPStream : public CObject, public IStream {
public:
  // Connects. The time-out, in seconds, holds for each read; -1 waits without end.
  CTCPStream(const CTcpAddress& address, int readTimeout);
  ~CTCPStream() override { Close(); }

  bool IsValid() const override { return m_isConnected; }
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

  bool Close();
  int GetSocket() const { return m_socket; }

private:
  bool WaitForData();
  bool Fail(const char* operation);

  int m_socket = -1;
  int m_readTimeout;
  bool m_isConnected = false;
};

// Reads a connection through a buffer. Bytes that belong to the next message stay in it.
class CTCPInputStream : public CDelegateFilter {
public:
  explicit CTCPInputStream(IStream* connection) : CDelegateFilter(connection) {}

  size_t Read(unsigned char* buffer, size_t count) override { return ReadBlock(buffer, count); }
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  int64_t Tell() override;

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
