#include "bse/filters/encoded_data.h"

#include "bse/stream/filter.h"

namespace BSE {

CByteArray ReadEncodedData(IStream& source) {
  constexpr size_t Piece = 64 << 10;
  constexpr size_t MostDecoded = 128 << 20;   // of data that another decoder delivers: that may be without end
  constexpr int64_t MostReserved = 16 << 20;  // the length is only what the file claims
  const auto piece = std::make_unique_for_overwrite<unsigned char[]>(Piece);
  const bool isDecoded = dynamic_cast<CDecodeFilter*>(&source);
  const size_t most = isDecoded ? MostDecoded : SIZE_MAX;
  CByteArray data;
  if (!isDecoded) data.Reserve(std::clamp<int64_t>(source.GetLength(), 0, MostReserved));
  for (size_t read; data.GetSize() < most && (read = source.Read(piece.get(), Piece)) > 0;)
    data.Append(piece.get(), read);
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
