#include "bse/filters/encoded_data.h"

#include "bse/stream/filter.h"

namespace BSE {

CByteArray ReadEncodedData(IStream& source) {
  constexpr size_t Piece = 64 << 10;
  const size_t size = std::max(source.GetBufferSize(), Piece);
  const auto piece = std::make_unique_for_overwrite<unsigned char[]>(size);
  CByteArray data;
  while (const size_t read = source.Read(piece.get(), size)) data.Append(piece.get(), read);
  return data;
}

int64_t FinishEncodedData(IStream* decoded) {
  CDecodeFilter* nearest = nullptr;
  while (auto* filter = dynamic_cast<CDecodeFilter*>(decoded)) {
    nearest = filter;
    decoded = filter->GetStream();
  }
  if (!nearest) return -1;
  nearest->SkipToEnd();
  return nearest->GetSourceUsed();
}

}  // namespace BSE
