/*
 * Passes samples on up to a fixed length and goes on with a fill byte when the source ends early,
 * so that a reader gets the full length.
 */
#include "image/convert/image_size_filter.h"

#include <algorithm>

#include "image/convert/image_filter.h"
#include "image/pdf/error_codes.h"

namespace PDF {

CImageSizeFilter::CImageSizeFilter(BSE::IStream* source, BSE::IErrorContext* context, int64_t length,
                                   const CColorSpace* space)
    : CDecodeFilter(source, context) {
  m_length = std::max<int64_t>(length, 0);
  if (space && GetPlainFamily(*space) == DOC::DeviceCMYK) m_fill = 0;
  // This is an index and not a colour: 4 entries give 3, and a palette without entries gives 0.
  if (space && space->GetFamily() == DOC::Indexed) m_fill = std::max(GetPaletteSize(*space), 1) - 1;
}

size_t CImageSizeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  count = std::min<size_t>(count, m_length - m_position);
  const size_t read = m_endOfData || count == 0 ? 0 : m_stream->ReadBlock(buffer, count);
  // The exchange lets the shortage be reported once; later reads only fill.
  if (read < count && !std::exchange(m_endOfData, true))
    BSE::ReportError(m_errorContext, new BSE::CError(Code::ShortImageData, "l1", m_length, "l2", m_position + read));
  std::fill(buffer + read, buffer + count, m_fill);
  m_position += count;
  return count;
}

}  // namespace PDF
