/*
 * Reads and writes HTTP messages, with start lines left to ParseStartLine and WriteStartLine. Read
 * takes the start line, the headers and then opens the body as a stack of filters over the
 * connection, which is consumed only when somebody reads it. Write goes the other way: SetFraming
 * decides how the body's end will be marked and sets the headers for it, then the head and the
 * body follow. The version, close and deflate members carry what reading found out over to later
 * steps. Refusals set the last error and are traced.
 */
#include "bse/net/http_message.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/filters/flate_filter.h"
#include "bse/net/http_body.h"
#include "bse/net/http_syntax.h"
#include "bse/system/trace.h"
#include "bse/text/cstring.h"
#include "bse/text/tokenizer.h"

#include <cstdio>

namespace BSE {
namespace {

constexpr char Module[] = "HTTP";
constexpr char ContentLength[] = "Content-Length", TransferEncoding[] = "Transfer-Encoding";
// Shorter bodies of known length are sent as they are, even when deflate is set.
constexpr int64_t SmallestDeflatedBody = 65;
constexpr size_t ChunkSize = 8192;

std::string Trim(std::string_view text) {
  size_t begin = text.find_first_not_of(" \t");
  // Once a first character other than a blank is found, there is a last one too, so the second
  // search can't fail.
  return begin == text.npos ? "" : std::string(text.substr(begin, text.find_last_not_of(" \t") + 1 - begin));
}

// The end of the connection gives an empty line.
bool ReadLine(CTCPInputStream* input, std::string& line) { return input->ReadLine(line) || !input->HasFailed(); }

bool WriteLine(IStream* target, std::string line) {
  // Checked before the line end is added. A line break within a value would otherwise start a
  // header of its own.
  if (HasControlCharacters(line)) return false;
  line += "\r\n";
  return target->WriteAll(reinterpret_cast<const unsigned char*>(line.data()), line.size());
}

void TraceStartLine(IStream* stream, const char* arrow, const std::string& line) {
  // Other targets, such as a stream in memory, have no socket to show and are not traced.
  if (auto connection = dynamic_cast<INetworkStream*>(stream))
    Trace("D", Module, "[%u] %s %s", connection->GetSocket(), arrow, line.c_str());
}

bool TraceFailure(const char* text) {
  Trace("E", Module, "%s", text);
  return false;
}

auto HasName(std::string_view name) {
  // The copy gives the name the terminating zero that a string_view need not have, and keeps it
  // alive within the predicate.
  return [name = std::string(name)](const auto& header) { return StrICmp(header.name.c_str(), name.c_str()) == 0; };
}

}  // namespace

// Always false, so that callers can return it directly.
bool CHttpMessage::Refuse(const std::string& reason) {
  SetLastError(new CError(Code::MessageFormatError));
  return TraceFailure(reason.c_str());
}

void CHttpMessage::Reset() {
  m_headers.clear();
  body = nullptr;
}

// The pointer leads into the list and holds only until the headers change.
const char* CHttpMessage::GetHeader(std::string_view name) const {
  auto header = std::ranges::find_if(m_headers, HasName(name));
  return header == m_headers.end() ? nullptr : header->value.c_str();
}

void CHttpMessage::SetHeader(std::string_view name, std::string value) {
  auto header = std::ranges::find_if(m_headers, HasName(name));
  (header == m_headers.end() ? m_headers.emplace_back() : *header) = {std::string(name), std::move(value)};
}

void CHttpMessage::AddHeader(std::string_view name, std::string value) {
  const char* old = GetHeader(name);
  // The joined text is complete before SetHeader replaces the old value that it was made from: "a"
  // and then "b" give "a, b".
  SetHeader(name, old ? old + (", " + value) : value);
}

void CHttpMessage::PrependHeader(std::string_view name, std::string value) {
  const char* old = GetHeader(name);
  SetHeader(name, old ? value + ", " + old : value);
}

std::optional<std::string> CHttpMessage::RemoveHeader(std::string_view name) {
  auto header = std::ranges::find_if(m_headers, HasName(name));
  if (header == m_headers.end()) return std::nullopt;
  std::string value = std::move(header->value);
  m_headers.erase(header);
  return value;
}

bool CHttpMessage::HeaderContains(std::string_view name, const char* word) const {
  const char* found = GetHeader(name);
  // Works on a copy since StrLwr changes it in place. The word has to be given in lower case and
  // is found within longer ones too.
  std::string value = found ? found : "";
  return StrStr(StrLwr(value.data()), word);
}

bool CHttpMessage::ParseVersion(const std::string& text) {
  unsigned major, minor;
  if (sscanf(text.c_str(), "HTTP/%u.%u", &major, &minor) != 2) return false;
  // Version 1.1 becomes 1100, and GetVersionText gets the 1 back as 1100 % 1000 / 100. Other code
  // can thus compare versions as plain numbers.
  version = major * 1000 + minor * 100;
  return true;
}

std::string CHttpMessage::GetVersionText() const {
  return "HTTP/" + std::to_string(version / 1000) + "." + std::to_string(version % 1000 / 100);
}

bool CHttpMessage::Read(CTCPInputStream* input, bool readBody) {
  Reset();
  if (!ReadStartLine(input) || !ReadHeaders(input) || !OpenBody(input, readBody)) return false;
  // Clears errors left from before, so that after a success the last error can't mislead anyone.
  SetLastError(nullptr);
  return true;
}

bool CHttpMessage::ReadStartLine(CTCPInputStream* input) {
  std::string line;
  if (!ReadLine(input, line)) return false;
  // ReadLine gives an empty line at the end of the connection, so a peer that has closed ends up
  // here too.
  if (line.empty()) return Refuse("Empty line or EOF instead of message start line.");
  TraceStartLine(input->GetStream(), "<--", line);
  return ParseStartLine(line);
}

bool CHttpMessage::ReadHeaders(CTCPInputStream* input) {
  std::string line;
  if (!ReadLine(input, line)) return false;
  // The line is always one ahead, because only the next one tells whether a value goes on. A line
  // that starts with a blank or tab is a continuation: "a" followed by " b" gives "a b".
  while (!line.empty()) {
    size_t colon = line.find(':');
    if (colon == line.npos) return Refuse("HTTP header line missing ':'.");
    std::string name = Trim(line.substr(0, colon)), value = line.substr(colon + 1);
    while (ReadLine(input, line) && (line.starts_with(' ') || line.starts_with('\t'))) value += " " + Trim(line);
    // The inner loop also stops when reading fails, and the value may then be incomplete.
    if (input->HasFailed()) return false;
    AddHeader(name, Trim(value));
  }
  // Needs the version from the start line. From 1.1 on a connection stays open unless "close" is
  // said; before that it closes unless "keep-alive" is said.
  close = HeaderContains("Connection", "close") || (version < 1100 && !HeaderContains("Connection", "keep-alive"));
  peerAcceptsDeflate = HeaderContains("TE", "deflate");
  return true;
}

bool CHttpMessage::OpenBody(CTCPInputStream* input, bool readBody) {
  if (!readBody) return true;
  deflate = false;
  if (GetBodyKind() == EBodyKind::None) return true;
  // Looked at before the length, which therefore has no effect when both are there.
  if (const char* codings = GetHeader(TransferEncoding)) return OpenCodedBody(input, codings);
  if (const char* text = GetHeader(ContentLength)) {
    std::optional<int64_t> length = ReadHttpSize(text, 10);
    if (!length) return Refuse(std::string("Invalid content length value '") + text + "'.");
    // The filter seeks to this offset if the source can seek, so it must be where the head ended.
    // A negative one would count from the source's end and is raised to 0.
    body = new CHttpBodyFilter(input, std::max<int64_t>(input->Tell(), 0), *length);
  } else if (GetBodyKind() == EBodyKind::Always) {
    Trace("I", Module, "Deprecated: Message length defined by EOS.");
    body = input;
  }
  return true;
}

// The coding that was applied last is named last, and undone first.
bool CHttpMessage::OpenCodedBody(CTCPInputStream* input, const char* codings) {
  body = input;
  bool isLast = true;
  // For "deflate, chunked" the chunk decoder is put on the connection first and the inflating
  // filter on top of it. Each filter reads from the body built so far.
  for (CTokenizer<char> list(codings, ',', 0, true); list.HasToken(); list.Next(), isLast = false) {
    const char* coding = list.GetToken().GetData();
    if (StrStr(coding, "chunked")) {
      if (!isLast) return Refuse("Transfer-Encoding 'chunked' must be the last one in the filter chain.");
      body = new CChunkedDecodeFilter(input);
    } else if (StrStr(coding, "deflate")) {
      body = new CFlateDecodeFilter(body, nullptr);
      // Remembered for Write, which then deflates the body again when the message is passed on.
      deflate = true;
    } else if (!StrStr(coding, "identity")) {
      return Refuse(std::string("Unsupported Transfer-Encoding '") + coding + "'.");
    }
  }
  return true;
}

bool CHttpMessage::Write(IStream* target, bool writeBody) {
  // Found out before anything is sent; after the head it would be too late to take the message
  // back.
  if (body && !body->IsValid()) return false;
  // Must come before WriteHead, since it sets the headers that announce the body.
  EFraming framing = SetFraming();
  SetHeader("Connection", close ? "close" : "keep-alive");
  if (peerAcceptsDeflate) SetHeader("TE", "deflate");
  if (!WriteHead(target)) return false;
  // Without writeBody the head still announces the body's length or coding.
  if (framing == EFraming::None || !writeBody || !body) return true;
  return WriteBody(target, framing) || TraceFailure("Error writing message body");
}

CHttpMessage::EFraming CHttpMessage::SetFraming() {
  // These describe the body as it arrived, which need not be how it leaves.
  RemoveHeader(TransferEncoding);
  RemoveHeader(ContentLength);
  if (GetBodyKind() == EBodyKind::None || (GetBodyKind() == EBodyKind::WhenAnnounced && !body)) return EFraming::None;
  // No body counts as an empty one here and is announced with length 0, so the peer doesn't wait
  // for it.
  int64_t length = body ? body->GetLength() : 0;
  // With deflate set, 64 bytes go out plain with their length, while 65 are deflated. The deflated
  // size isn't known when the head is written, so those go out in chunks.
  bool isDeflated = deflate && (length < 0 || length >= SmallestDeflatedBody);
  if (length >= 0 && !isDeflated) {
    SetHeader(ContentLength, std::to_string(length));
    return EFraming::Length;
  }
  SetHeader(TransferEncoding, isDeflated ? "deflate, chunked" : "chunked");
  return isDeflated ? EFraming::DeflatedChunks : EFraming::Chunks;
}

bool CHttpMessage::WriteHead(IStream* target) const {
  std::string line;
  if (!WriteStartLine(line) || !WriteLine(target, line)) return TraceFailure("Error writing start line.");
  TraceStartLine(target, "-->", line);
  auto write = [target](const SHeader& header) { return WriteLine(target, header.name + ": " + header.value); };
  // The empty line ends the head. A header that is refused stops the writing, but the lines before
  // it have already gone to the target.
  return (std::ranges::all_of(m_headers, write) && WriteLine(target, "")) ||
         TraceFailure("Error writing message header.");
}

bool CHttpMessage::WriteBody(IStream* target, EFraming framing) const {
  if (framing == EFraming::Length) return target->CopyFrom(body, CopyAll);
  // The chunk encoder keeps a pointer of its own because it has to be finished after the deflating
  // one on top of it.
  CObjectPtr<IStream> chunks = new CChunkedEncodeFilter(target, ChunkSize), encoder = chunks;
  if (framing == EFraming::DeflatedChunks) encoder = new CFlateEncodeFilter(chunks, nullptr, false, true);
  // Finishing the encoder pushes its remaining output into the chunks; only then may the last
  // chunk follow. If copying fails, that chunk is not written and the peer can tell that the body
  // is incomplete.
  return encoder->CopyFrom(body, CopyAll) && encoder->Finish() && chunks->Finish();
}

}  // namespace BSE
