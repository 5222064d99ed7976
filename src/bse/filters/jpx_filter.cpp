// There is no JPEG 2000 decoder yet, but the library cannot be loaded without the type of its filter. The decoder
// replaces this whole file.
#include "bse/filters/jpx_filter.h"

class JPX::CDecoder {};

BSE::CJPXDecodeFilter::~CJPXDecodeFilter() = default;

void BSE::CJPXDecodeFilter::SetChannels(unsigned count) { m_channels = count; }
int64_t BSE::CJPXDecodeFilter::GetLength() { return 0; }
bool BSE::CJPXDecodeFilter::Rewind() { return false; }
size_t BSE::CJPXDecodeFilter::GetBufferSize() { return 0; }
size_t BSE::CJPXDecodeFilter::Read(unsigned char*, size_t) { return 0; }
