// Addresses in their parts, percent-encoding and query texts.
#pragma once

#include "bse/text/string.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace BSE {

// "user@host:8080". The text stays as it was written until it is composed from the parts.
class CURIAuthority {
public:
  CURIAuthority() = default;
  explicit CURIAuthority(std::string_view text) { Assign(text); }
  CURIAuthority(std::string_view host, unsigned port, std::string_view userInfo);

  void Assign(std::string_view text);
  void Compose();
  void Clear() { *this = {}; }
  void Normalize(unsigned defaultPort);  // host in lower case, without the default port
  const std::string& GetText() const { return m_text; }
  bool IsEmpty() const { return m_text.empty(); }

  enum EHostType { IPLiteral = 0, IPv4 = 1, Name = 2 };
  EHostType GetHostType() const;

  std::string host;
  unsigned port = 0;  // 0: none
  std::string userInfo;

private:
  void Parse();

  std::string m_text;
};

// scheme://authority/path?query#fragment. Parts are kept as they are written; a part can be there and be empty.
class CURI {
public:
  CURI() = default;
  explicit CURI(const char* text) { Assign(text ? text : ""); }
  // Null stands for a part that is not there.
  CURI(const char* scheme, const char* authority, const char* path, const char* query, const char* fragment);

  void Assign(std::string_view text);
  void Compose();  // makes the text anew, after a part was set by hand
  const std::string& GetText() const { return m_text; }

  // Lower case where case doesn't count, no default port, no dot segments; with `root` an empty path becomes "/".
  void Normalize(unsigned defaultPort, bool root);

  // Completes a reference from the address of the document that it stands in.
  void Resolve(const CURI& base);
  void SetHasAuthority(bool has);  // taking it away empties it

  std::string scheme, path, query, fragment;
  CURIAuthority authority;
  bool hasScheme = false, hasAuthority = false, hasQuery = false, hasFragment = false;

private:
  void Parse();
  void Inherit(const CURI& base);

  std::string m_text;
};

bool IsQueryChar(unsigned char c);  // needs no escape in the names and values of a query
std::string PercentEncode(std::string_view text, bool (*keep)(unsigned char) = IsQueryChar);
// The first byte that a text stands for. Answers how many characters spell it: 0 for none and for a broken escape.
size_t PercentDecodeChar(char& byte, std::string_view text);
bool PercentDecode(std::string_view text, std::string& result);  // false for a broken escape

// "a=1&b=2". A later pair replaces an earlier one of the same name; pairs that can't be decoded are left out, as are
// names above 127 bytes and values above 1023.
using CQuery = std::vector<std::pair<std::string, std::string>>;
std::string FormatQuery(const CQuery& query);
CQuery ParseQuery(std::string_view text);

}  // namespace BSE
