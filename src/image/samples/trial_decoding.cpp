/*
 * Decodes everything and throws it away, reading on beyond the wanted size, since an error or
 * warning from the very last read must still count.
 */
#include "image/samples/trial_decoding.h"

#include <vector>

#include "bse/error_catalog.h"

namespace PDF {

bool CTrialDecoding::Passes(BSE::IStream& decoder, int64_t size) {
  if (!decoder.IsValid()) return false;
  std::vector<unsigned char> buffer(decoder.GetBufferSize());
  while (!(GetCodeBits() & BSE::SeverityBits)) {
    const size_t read = decoder.ReadRaw(buffer.data(), buffer.size());
    if (read == BSE::ReadError) return false;
    if (read == 0) return size <= 0 && !(GetCodeBits() & BSE::SeverityBits);
    size -= read;
  }
  return false;
}

}  // namespace PDF
