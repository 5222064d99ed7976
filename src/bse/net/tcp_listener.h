// The serving end of TCP connections. Failures are the thread's last error, as in tcp.h.
#pragma once

#include "bse/net/tcp.h"

namespace BSE {

class CTcpListener : public CTcpBase {
public:
  // An IPv6 address takes IPv4 clients too. With port 0 the system chooses one: GetLocalAddress tells which.
  CTcpListener(const CTcpAddress& address, int backlog);

  bool IsValid() const override { return m_isListening && CTcpBase::IsValid(); }

  // Waits for the next client. The connection has no time-out. Null on failure.
  CObjectPtr<CTCPStream> Accept(CTcpAddress& peer);

private:
  bool m_isListening = false;
};

// Both ends of a connection within this machine.
bool CreateLoopbackPair(CObjectPtr<CTCPStream>& first, CObjectPtr<CTCPStream>& second);

// Lets one thread wake another that waits for sockets: add GetReadingEnd() to its CTcpSelect.
class CWakeUpChannel {
public:
  CWakeUpChannel();

  bool IsValid() const { return m_reader; }
  const CTcpBase& GetReadingEnd() const { return *m_reader; }
  bool Signal();
  bool Wait();   // until there is a signal
  bool Drain();  // takes all signals; false when the writing end has gone

private:
  CObjectPtr<CTCPStream> m_reader, m_writer;
};

}  // namespace BSE
