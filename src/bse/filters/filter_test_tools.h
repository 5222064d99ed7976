// Bytes into and out of filters, for tests.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "bse/error_handler.h"
#include "bse/stream/memory_stream.h"

namespace BSE {

using Bytes = std::string;

inline Bytes FromHex(std::string_view hex) {
  Bytes bytes;
  std::string digits;
  for (char c : hex)
    if (c != ' ' && c != '\n') digits += c;
  for (size_t i = 0; i + 1 < digits.size(); i += 2)
    bytes += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
  return bytes;
}

inline CObjectPtr<IStream> MakeStream(std::string_view bytes) {
  return bytes.empty() ? new CMemoryStream : new CMemoryStream(bytes.data(), bytes.size());
}

// Everything the stream delivers when asked for so many bytes at a time.
inline Bytes ReadAll(IStream& stream, size_t step = 4096) {
  Bytes all;
  std::vector<unsigned char> buffer(step);
  while (size_t read = stream.Read(buffer.data(), step)) all.append(reinterpret_cast<char*>(buffer.data()), read);
  return all;
}

inline size_t Write(IStream& stream, std::string_view bytes) {
  return stream.Write(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
}

// Writes through an encoder made by make(target) and gives what reached the target.
template <class Make>
Bytes Encode(std::string_view bytes, Make&& make) {
  CObjectPtr<IStream> target(new CMemoryStream);
  CObjectPtr<IStream> encoder(make(target.Get()));
  size_t taken = bytes.empty() ? 0 : Write(*encoder, bytes);
  if (!encoder->Finish() || taken != bytes.size()) return "failed";
  target->Rewind();
  return ReadAll(*target);
}

// Remembers the codes that were reported.
class CCodeRecorder : public CErrorHandler {
public:
  void ReportMessage(unsigned, va_list) override {}
  void HandleError(IError* error, bool& keep) override {
    codes.push_back(error->GetCode());
    keep = false;
  }
  std::vector<unsigned> codes;
};

// Bytes that look alike on every run: some long runs, some noise.
inline Bytes MakeSample(size_t size, unsigned seed = 1) {
  Bytes bytes;
  unsigned state = seed;
  while (bytes.size() < size) {
    state = state * 1103515245 + 12345;
    unsigned value = state >> 16;
    bytes.append(value % 3 ? 1 : value % 300, static_cast<char>(value / 7));
  }
  bytes.resize(size);
  return bytes;
}

}  // namespace BSE
