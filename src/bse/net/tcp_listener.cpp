/*
 * Opens a listening socket, hands out accepted connections as streams, and builds a loopback pair
 * and a wake-up channel on top of that. CreateLoopbackPair is listener and client in one: it
 * connects to its own listener and then accepts that connection. The channel keeps both ends, so
 * that a byte written by Signal makes the other end readable for Wait and Drain.
 */
#include "bse/net/tcp_listener.h"

#include "bse/error_context.h"
#include "bse/system/system_call.h"
#include "bse/system/trace.h"

#include <netinet/in.h>

namespace BSE {

CTcpListener::CTcpListener(const CTcpAddress& address, int backlog) : CTcpBase(address) {
  if (!CTcpBase::IsValid()) return;
  int off = 0;
  // A failure is noted but does not stop the constructor: the socket can still serve IPv6 clients.
  if (address.GetFamily() == AF_INET6 && setsockopt(GetSocket(), IPPROTO_IPV6, IPV6_V6ONLY, &off, sizeof off) != 0)
    Fail("Setting dual stack socket");
  std::string operation = "Listening on " + address.ToTraceText();
  m_isListening =
      (bind(GetSocket(), address.GetSockAddr(), address.GetLength()) == 0 && listen(GetSocket(), backlog) == 0) ||
      Fail(operation);
  if (!m_isListening) return;
  Trace("D", TcpModule, "[%u] %s...", GetSocket(), operation.c_str());
  // Clears what a failed dual stack setting may have left behind.
  SetLastError(nullptr);
}

CObjectPtr<CTCPStream> CTcpListener::Accept(CTcpAddress& peer) {
  // Setting close-on-exec together with accepting leaves no moment in which a program started by
  // another thread could inherit the socket.
  int socket = Uninterrupted([&] { return accept4(GetSocket(), nullptr, nullptr, SOCK_CLOEXEC); });
  if (socket == -1) {
    Fail("Accepting connection");
    return nullptr;
  }
  auto connection = MakeObject<CTCPStream>(socket, -1);
  connection->GetPeerAddress(peer);
  Trace("D", TcpModule, "[%u] Accepted connection from %s.", GetSocket(), peer.ToTraceText().c_str());
  Trace("D", TcpModule, "[%u] Connection from %s established.", socket, peer.ToTraceText().c_str());
  SetLastError(nullptr);
  return connection;
}

bool CreateLoopbackPair(CObjectPtr<CTCPStream>& first, CObjectPtr<CTCPStream>& second) {
  CTcpAddressResolver resolver("localhost", 0);
  if (!resolver.HasAddress()) return false;
  CTcpListener listener(resolver.GetAddress(), 5);
  CTcpAddress address, own, peer;
  if (!listener.IsValid() || !listener.GetLocalAddress(address)) return false;
  // One thread can play both sides, because the system completes the connection in the listener's
  // queue before Accept is called.
  auto connected = MakeObject<CTCPStream>(address, -1);
  if (!connected->IsValid() || !connected->GetLocalAddress(own)) return false;
  CObjectPtr<CTCPStream> accepted = listener.Accept(peer);
  if (!accepted || peer.ToTraceText() != own.ToTraceText()) return false;  // another process may have been quicker
  // The outputs are set only after every check, so a failure leaves the caller's pointers as they
  // were.
  first = connected;
  second = accepted;
  return true;
}

CWakeUpChannel::CWakeUpChannel() {
  // Drain reads until nothing is left and would hang on a blocking reader. Dropping the reader
  // makes IsValid answer false.
  if (CreateLoopbackPair(m_reader, m_writer) && !m_reader->SetBlocking(false)) m_reader = nullptr;
}

bool CWakeUpChannel::Signal() {
  unsigned char byte = 0;
  return IsValid() && m_writer->WriteAll(&byte, 1);
}

bool CWakeUpChannel::Wait() { return IsValid() && m_reader->WaitForData(-1); }

bool CWakeUpChannel::Drain() {
  unsigned char bytes[32];
  // Starts as 1 to enter the loop, or as 0 without a reader, which skips the loop and answers
  // false.
  size_t read = IsValid();
  while (read != 0 && read != ReadError) read = m_reader->ReadRaw(bytes, sizeof bytes);
  return read == ReadError;  // nothing more is waiting
}

}  // namespace BSE
