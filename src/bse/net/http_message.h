// Whole HTTP/1.x messages, read from a connection and written to one: what a server is made of. (Documents are fetched
// by the simpler http_client.h.)
//
// Operations that fail leave the reason as the thread's last error.
#pragma once

#include "bse/net/tcp.h"
#include "bse/text/uri.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace BSE {

class CHttpMessage {
public:
  virtual ~CHttpMessage() = default;

  // Replaces this message by the next one of the connection. The body is left there: read it to its end, through
  // `body`, before the next message.
  bool Read(CTCPInputStream* input, bool readBody = true);
  // The steps of Read after Reset, for whoever decides by the head what to do with the body.
  bool ReadStartLine(CTCPInputStream* input);
  bool ReadHeaders(CTCPInputStream* input);
  bool OpenBody(CTCPInputStream* input, bool readBody = true);

  // Sets the headers that frame the body, then writes the message.
  bool Write(IStream* target, bool writeBody = true);

  void Reset();  // no headers, no body

  // Names are compared regardless of case. Several values of one name are joined by commas.
  const char* GetHeader(std::string_view name) const;  // null when there is none
  void SetHeader(std::string_view name, std::string value);
  void AddHeader(std::string_view name, std::string value);
  void PrependHeader(std::string_view name, std::string value);
  std::optional<std::string> RemoveHeader(std::string_view name);  // its value, if it was there

  unsigned version = 1100;          // major x 1000 + minor x 100
  bool close = false;               // the connection ends after this message
  bool deflate = false;             // the body is, or may be, compressed on its way
  bool peerAcceptsDeflate = false;  // the header "TE" says so, or is to
  CObjectPtr<IStream> body;

protected:
  enum class EBodyKind { None, Always, WhenAnnounced };

  virtual bool ParseStartLine(const std::string& line) = 0;
  virtual bool WriteStartLine(std::string& line) const = 0;
  virtual EBodyKind GetBodyKind() const = 0;

  bool ParseVersion(const std::string& text);
  std::string GetVersionText() const;

  // Traces what is wrong with a message. Always false.
  static bool Refuse(const std::string& reason);

private:
  struct SHeader {
    std::string name, value;
  };
  enum class EFraming { None, Length, Chunks, DeflatedChunks };

  bool OpenCodedBody(CTCPInputStream* input, const char* codings);
  bool HeaderContains(std::string_view name, const char* word) const;

  EFraming SetFraming();
  bool WriteHead(IStream* target) const;
  bool WriteBody(IStream* target, EFraming framing) const;

  std::vector<SHeader> m_headers;
};

class CHttpRequest : public CHttpMessage {
public:
  enum EMethod { OPTIONS = 1, GET, HEAD, POST, PUT, DELETE, TRACE, CONNECT };
  static const char* GetMethodName(int method);  // null for unknown ones

  int method = GET;
  CURI target;  // of CONNECT only the authority

private:
  bool ParseStartLine(const std::string& line) override;
  bool WriteStartLine(std::string& line) const override;
  EBodyKind GetBodyKind() const override { return EBodyKind::WhenAnnounced; }
};

class CHttpResponse : public CHttpMessage {
public:
  static const char* GetReasonPhrase(unsigned code);  // null for unknown ones

  // Without a reason the usual one is taken; false when the code has none.
  bool SetStatus(unsigned code, const char* reason = nullptr);
  unsigned GetStatus() const { return m_status; }
  const std::string& GetReason() const { return m_reason; }

private:
  bool ParseStartLine(const std::string& line) override;
  bool WriteStartLine(std::string& line) const override;
  EBodyKind GetBodyKind() const override;

  unsigned m_status = 200;
  std::string m_reason = "OK";
};

}  // namespace BSE
