/*
 * Reads a decoder to its end, and passes it only if it gives at least `size` bytes without a read
 * error, a reported error or a warning.
 */
#include "image/trial_decoding.h"

#include <vector>

namespace PDF {

bool CTrialDecoding::Passes(BSE::IStream& decoder, int64_t size) {
  constexpr unsigned ErrorOrWarning = 0x80008000;
  if (!decoder.IsValid()) return false;
  std::vector<unsigned char> buffer(decoder.GetBufferSize());
  while (!(GetCodeBits() & ErrorOrWarning)) {
    const size_t read = decoder.ReadRaw(buffer.data(), buffer.size());
    if (read == BSE::ReadError) return false;
    // `size` has been counted down, so zero or less means enough. The codes are checked again
    // because this last read may have added one.
    if (read == 0) return size <= 0 && !(GetCodeBits() & ErrorOrWarning);
    size -= read;
  }
  return false;
}

}  // namespace PDF
