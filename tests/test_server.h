// A web server on this machine that answers one request with fixed bytes, and keeps the request.
#pragma once

#include <string>
#include <thread>

#include "bse/net/tcp_listener.h"

class CTestServer {
public:
  explicit CTestServer(std::string response)
      : m_response(std::move(response)), m_listener(BSE::CTcpAddressResolver("127.0.0.1", 0).GetAddress(), 1) {
    m_listener.GetLocalAddress(m_address);
    m_thread = std::thread([this] { Serve(); });
  }
  ~CTestServer() { GetRequest(); }

  // Ends the server.
  std::string GetRequest() {
    shutdown(m_listener.GetSocket(), SHUT_RDWR);
    if (m_thread.joinable()) m_thread.join();
    return m_request;
  }
  std::string GetHost() const { return "127.0.0.1:" + std::to_string(m_address.GetPort()); }

private:
  void Serve() {
    BSE::CTcpAddress peer;
    BSE::CObjectPtr<BSE::CTCPStream> client = m_listener.Accept(peer);
    if (!client) return;
    unsigned char byte;
    while (!m_request.ends_with("\r\n\r\n") && client->Read(&byte, 1) == 1) m_request += static_cast<char>(byte);
    auto bytes = reinterpret_cast<const unsigned char*>(m_response.data());
    for (size_t i = 0; i < m_response.size(); i += 1000)  // in pieces, so that reads come short
      client->WriteAll(bytes + i, std::min<size_t>(1000, m_response.size() - i));
  }

  std::string m_response, m_request;
  BSE::CTcpListener m_listener;
  BSE::CTcpAddress m_address;
  std::thread m_thread;
};
