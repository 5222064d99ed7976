// The first lines of requests and responses.
#include "bse/net/http_message.h"
#include "bse/text/tokenizer.h"

#include <algorithm>
#include <cstdio>

namespace BSE {
namespace {

constexpr unsigned DefaultPort = 80;
constexpr const char* MethodNames[] = {"OPTIONS", "GET", "HEAD", "POST", "PUT", "DELETE", "TRACE", "CONNECT"};

constexpr struct {
  unsigned code;
  const char* phrase;
} ReasonPhrases[] = {
    {100, "Continue"},
    {101, "Switching Protocols"},
    {200, "OK"},
    {201, "Created"},
    {202, "Accepted"},
    {203, "Non-Authoritative Information"},
    {204, "No Content"},
    {205, "Reset Content"},
    {206, "Partial Content"},
    {300, "Multiple Choices"},
    {301, "Moved Permanently"},
    {302, "Found"},
    {303, "See Other"},
    {304, "Not Modified"},
    {305, "Use Proxy"},
    {307, "Temporary Redirect"},
    {400, "Bad Request"},
    {401, "Unauthorized"},
    {402, "Payment Required"},
    {403, "Forbidden"},
    {404, "Not Found"},
    {405, "Method Not Allowed"},
    {406, "Not Acceptable"},
    {407, "Proxy Authentication Required"},
    {408, "Request Time-out"},
    {409, "Conflict"},
    {410, "Gone"},
    {411, "Length Required"},
    {412, "Precondition Failed"},
    {413, "Request Entity Too Large"},
    {414, "Request-URI Too Large"},
    {415, "Unsupported Media Type"},
    {416, "Requested Range not Satisfiable"},
    {417, "Expectation Failed"},
    {500, "Internal Server Error"},
    {501, "Not Implemented"},
    {502, "Bad Gateway"},
    {503, "Service Unavailable"},
    {504, "Gateway Time-out"},
    {505, "HTTP Version not supported"},
};

}  // namespace

const char* CHttpRequest::GetMethodName(int method) {
  return method >= OPTIONS && method <= CONNECT ? MethodNames[method - OPTIONS] : nullptr;
}

bool CHttpRequest::ParseStartLine(const std::string& line) {
  std::vector<std::string> words;
  for (CTokenizer<char> list(line.c_str(), ' '); list.HasToken(); list.Next())
    words.push_back(list.GetToken().GetData());
  auto name = words.size() == 3 ? std::ranges::find(MethodNames, words[0]) : std::end(MethodNames);
  if (name == std::end(MethodNames) || !ParseVersion(words[2])) return Refuse("Invalid start line in request.");
  method = OPTIONS + static_cast<int>(name - MethodNames);
  if (method == CONNECT) {
    target = CURI(nullptr, words[1].c_str(), nullptr, nullptr, nullptr);
  } else {
    target.Assign(words[1]);
    target.Normalize(DefaultPort, true);
  }
  return true;
}

bool CHttpRequest::WriteStartLine(std::string& line) const {
  const char* name = GetMethodName(method);
  if (!name) return false;
  CURI normal = target;
  normal.Normalize(DefaultPort, true);
  line = name + (" " + (method == CONNECT ? target.authority.GetText() : normal.GetText())) + " " + GetVersionText();
  return true;
}

const char* CHttpResponse::GetReasonPhrase(unsigned code) {
  for (const auto& entry : ReasonPhrases)
    if (entry.code == code) return entry.phrase;
  return nullptr;
}

bool CHttpResponse::SetStatus(unsigned code, const char* reason) {
  if (!reason) reason = GetReasonPhrase(code);
  if (!reason) return false;
  m_status = code;
  m_reason = reason;
  return true;
}

bool CHttpResponse::ParseStartLine(const std::string& line) {
  size_t secondSpace = line.find(' ', line.find(' ') + 1);
  if (secondSpace == line.npos || !ParseVersion(line) || sscanf(line.c_str(), "%*s %u", &m_status) != 1)
    return Refuse("Invalid start line in response.");
  m_reason = line.substr(secondSpace + 1);
  return true;
}

bool CHttpResponse::WriteStartLine(std::string& line) const {
  line = GetVersionText() + " " + std::to_string(m_status) + " " + m_reason;
  return true;
}

CHttpMessage::EBodyKind CHttpResponse::GetBodyKind() const {
  return m_status / 100 == 1 || m_status == 204 || m_status == 304 ? EBodyKind::None : EBodyKind::Always;
}

}  // namespace BSE
