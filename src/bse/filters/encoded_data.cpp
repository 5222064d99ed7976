#include "bse/filters/encoded_data.h"

#include "bse/stream/filter.h"

namespace BSE {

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
