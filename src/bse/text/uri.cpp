/*
 * Splits addresses into parts and puts them together again, and encodes and decodes query texts.
 * Assign stores the text and parses it; Normalize and Resolve change the parts and then compose
 * the text anew. The authority keeps a text of its own, which the address takes over as it stands
 * when it is composed.
 */
#include "bse/text/uri.h"

#include "bse/containers/bit_vector.h"
#include "bse/text/digits.h"
#include "bse/text/path_text.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

namespace BSE {
namespace {

// Cuts the text at the first of the characters and returns what stood before it.
std::string_view TakeUntil(std::string_view& text, std::string_view characters) {
  // Without a match find_first_of gives npos, so the part is the whole text and the rest becomes
  // empty.
  std::string_view part = text.substr(0, text.find_first_of(characters));
  text.remove_prefix(part.size());
  return part;
}

constexpr size_t LongestQueryName = 127, LongestQueryValue = 1023;

const char* OrEmpty(const char* text) { return text ? text : ""; }

std::string ToLower(std::string text) {
  StrLwr(text.data());
  return text;
}

}  // namespace

CURIAuthority::CURIAuthority(std::string_view host, unsigned port, std::string_view userInfo)
    : host(host), port(port), userInfo(userInfo) {
  Compose();
}

void CURIAuthority::Assign(std::string_view text) {
  m_text = text;
  Parse();
}

void CURIAuthority::Parse() {
  std::string_view text = m_text;
  size_t at = text.find('@');
  userInfo = at == std::string_view::npos ? "" : text.substr(0, at);
  if (at != std::string_view::npos) text.remove_prefix(at + 1);
  // Colons inside the brackets belong to the host: in "[::1]:8" the search starts at ']' and finds
  // the one before 8. Without a closing bracket it starts at the end and finds no port.
  size_t colon = text.find(':', text.starts_with('[') ? std::min(text.find(']'), text.size()) : 0);
  host = text.substr(0, colon);
  port = 0;
  // Where no number can be read, as in "h:port", from_chars leaves the 0 set above.
  if (colon != std::string_view::npos) std::from_chars(text.data() + colon + 1, text.data() + text.size(), port);
}

void CURIAuthority::Compose() {
  m_text = (userInfo.empty() ? "" : userInfo + "@") + host + (port ? ":" + std::to_string(port) : "");
}

void CURIAuthority::Normalize(unsigned defaultPort) {
  if (port == defaultPort) port = 0;
  host = ToLower(host);
  Compose();
}

CURIAuthority::EHostType CURIAuthority::GetHostType() const {
  if (host.starts_with('[')) return IPLiteral;
  const char *place = host.data(), *end = place + host.size();
  for (int group = 0; group < 4; ++group) {
    unsigned value;
    auto [next, error] = std::from_chars(place, end, value);
    if (error != std::errc() || value > 255 || next - place > 3) return Name;
    if (group == 3) return next == end ? IPv4 : Name;
    if (next == end || *next != '.') return Name;
    place = next + 1;
  }
  return Name;
}

CURI::CURI(const char* scheme, const char* authority, const char* path, const char* query, const char* fragment)
    : scheme(OrEmpty(scheme)),
      path(OrEmpty(path)),
      query(OrEmpty(query)),
      fragment(OrEmpty(fragment)),
      authority(OrEmpty(authority)),
      hasScheme(scheme),
      hasAuthority(authority),
      hasQuery(query),
      hasFragment(fragment) {
  Compose();
}

void CURI::SetHasAuthority(bool has) {
  hasAuthority = has;
  if (!has) authority.Clear();
  Compose();
}

void CURI::Assign(std::string_view text) {
  m_text = text;
  Parse();
}

void CURI::Parse() {
  std::string_view text = m_text;
  // A colon ends a scheme only if it comes before any '/', '?' or '#': "a:b/c" has the scheme "a",
  // "/a:b" has none.
  size_t colon = text.find_first_of(":/?#");
  hasScheme = colon != std::string_view::npos && text[colon] == ':';
  scheme = hasScheme ? text.substr(0, colon) : "";
  if (hasScheme) text.remove_prefix(colon + 1);
  hasAuthority = text.starts_with("//");
  if (hasAuthority) text.remove_prefix(2);
  authority.Assign(hasAuthority ? TakeUntil(text, "/?#") : "");
  path = TakeUntil(text, "?#");
  hasQuery = text.starts_with('?');
  query = hasQuery ? TakeUntil(text, "#").substr(1) : "";
  hasFragment = text.starts_with('#');
  fragment = hasFragment ? text.substr(1) : "";
}

void CURI::Compose() {
  // The flags decide, not whether a part is empty, so "x?" keeps its question mark. After a change
  // to the host, port or user info by hand, the authority's own Compose must run first, since only
  // its text is read here.
  m_text = (hasScheme ? scheme + ":" : "") + (hasAuthority ? "//" + authority.GetText() : "") + path +
           (hasQuery ? "?" + query : "") + (hasFragment ? "#" + fragment : "");
}

void CURI::Normalize(unsigned defaultPort, bool root) {
  scheme = ToLower(scheme);
  // This also renews the authority's text, which Compose needs below.
  authority.Normalize(defaultPort);
  if (root && path.empty()) path = "/";
  CString text(path.c_str());
  PathRemoveDotSegments(text);
  path = text.GetData();
  Compose();
}

void CURI::Resolve(const CURI& base) {
  // A reference with a scheme is complete and takes nothing from the base.
  if (!hasScheme) Inherit(base);
  Compose();
}

// Takes over the parts that stand before the first one of its own.
void CURI::Inherit(const CURI& base) {
  scheme = base.scheme;
  hasScheme = base.hasScheme;
  if (hasAuthority) return;
  authority = base.authority;
  hasAuthority = base.hasAuthority;
  if (path.empty()) {
    path = base.path;
    if (!hasQuery) {
      query = base.query;
      hasQuery = base.hasQuery;
    }
    return;
  }
  CString resolved(path.c_str());
  PathResolve(resolved, CString(!authority.IsEmpty() && base.path.empty() ? "/" : base.path.c_str()));
  path = resolved.GetData();
}

// strchr also finds the terminator, so without the test of c a 0 byte would pass unescaped. '&',
// '=' and '%' aren't in the list because they have a meaning in a query.
bool IsQueryChar(unsigned char c) { return IsLetterOrDigit(c) || (c && strchr("~!$_'()*+,-.:@", c)); }

std::string PercentEncode(std::string_view text, bool (*keep)(unsigned char)) {
  std::string result;
  // Unsigned, so that c >> 4 stays within 0 to 15 for bytes from 0x80 on.
  for (unsigned char c : text) {
    if (keep(c))
      result += static_cast<char>(c);
    else
      (result += '%') += {HexDigits[c >> 4], HexDigits[c & 15]};
  }
  return result;
}

size_t PercentDecodeChar(char& byte, std::string_view text) {
  if (text.empty()) return 0;
  byte = text[0];
  if (byte != '%') return 1;
  if (text.size() < 3) return 0;
  const int high = DigitValue(text[1]), low = DigitValue(text[2]);  // of base 32, which takes I for 1 and O for 0
  if (high < 0 || high > 15 || low < 0 || low > 15) return 0;
  byte = static_cast<char>(high << 4 | low);
  return 3;
}

bool PercentDecode(std::string_view text, std::string& result) {
  result.clear();
  // A result of 0 ends the loop both at the end of the text and at a broken escape; what remains
  // of the text tells them apart. After a failure `result` holds the bytes decoded before the
  // escape.
  for (char byte; const size_t used = PercentDecodeChar(byte, text); text.remove_prefix(used)) result += byte;
  return text.empty();
}

std::string FormatQuery(const CQuery& query) {
  std::string text;
  for (const auto& [name, value] : query) {
    if (!text.empty()) text += '&';
    text += PercentEncode(name);
    // An empty value is written as the bare name, because ParseQuery drops "z=" but accepts "z".
    if (!value.empty()) text += '=' + PercentEncode(value);
  }
  return text;
}

CQuery ParseQuery(std::string_view text) {
  CQuery query;
  while (!text.empty()) {
    std::string_view pair = TakeUntil(text, "&");
    if (!text.empty()) text.remove_prefix(1);
    size_t equals = pair.find('=');
    std::string name, value;
    if (!PercentDecode(pair.substr(0, equals), name) || name.empty()) continue;
    if (equals != std::string_view::npos && (!PercentDecode(pair.substr(equals + 1), value) || value.empty())) continue;
    // The limits apply to the decoded bytes, so an escape counts as one.
    if (name.size() > LongestQueryName || value.size() > LongestQueryValue) continue;
    auto found = std::find_if(query.begin(), query.end(), [&name](const auto& entry) { return entry.first == name; });
    // A repeated name keeps its first place in the list: "x=1&y&x=2" gives x with 2, then y.
    if (found == query.end())
      query.emplace_back(name, value);
    else
      found->second = value;
  }
  return query;
}

}  // namespace BSE
