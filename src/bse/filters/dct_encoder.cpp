#include <algorithm>

#include "bse/filters/dct_error.h"
#include "bse/filters/dct_filter.h"
#include "bse/trace.h"

namespace BSE {

struct CDCTEncodeFilter::SState {
  SDCTErrors errors;
  jpeg_compress_struct cinfo{};
  jpeg_destination_mgr destination{};
  CBufferedOutputStream* stream = nullptr;
  bool isCreated = false;

  ~SState() {
    if (isCreated) errors.Guard([this] { jpeg_destroy_compress(&cinfo); });
  }

  static SState& Get(j_compress_ptr cinfo) { return *static_cast<SState*>(cinfo->client_data); }

  // The library writes into the stream's own window.
  static void Attach(j_compress_ptr cinfo) {
    SState& state = Get(cinfo);
    if (state.stream->m_cursor == state.stream->m_end) state.stream->Flush();
    state.destination.next_output_byte = state.stream->m_cursor;
    state.destination.free_in_buffer = static_cast<size_t>(state.stream->m_end - state.stream->m_cursor);
  }
  static boolean Empty(j_compress_ptr cinfo) {
    SState& state = Get(cinfo);
    state.stream->m_cursor = state.stream->m_end;
    if (!state.stream->Flush()) return FALSE;
    Attach(cinfo);
    return TRUE;
  }
  static void Terminate(j_compress_ptr cinfo) {
    SState& state = Get(cinfo);
    state.stream->m_cursor = state.stream->m_end - state.destination.free_in_buffer;
  }
};

CDCTEncodeFilter::CDCTEncodeFilter(IStream* target, const SDCTParameters* parameters, IErrorContext* errorContext)
    : CBufferedEncodeFilter(target, errorContext) {
  if (parameters) m_parameters = *parameters;
  if (!m_output || !m_output->IsValid()) return;
  m_state = std::make_unique<SState>();
  SState& state = *m_state;
  jpeg_compress_struct& cinfo = state.cinfo;
  cinfo.err = state.errors.Init(errorContext, m_parameters.additionalWarnings);
  state.stream = m_output;
  const SDCTParameters& p = m_parameters;
  if (state.errors.Guard([&] {
        jpeg_create_compress(&cinfo);
        state.isCreated = true;
        cinfo.client_data = &state;
        state.destination.init_destination = SState::Attach;
        state.destination.empty_output_buffer = SState::Empty;
        state.destination.term_destination = SState::Terminate;
        cinfo.dest = &state.destination;
        cinfo.image_width = static_cast<JDIMENSION>(std::max(p.width, 0));
        cinfo.image_height = static_cast<JDIMENSION>(std::max(p.height, 0));
        cinfo.input_components = p.components;
        cinfo.in_color_space =
            static_cast<J_COLOR_SPACE>(p.colorSpace >= 0 && p.colorSpace <= JCS_YCCK ? p.colorSpace : 0);
        jpeg_set_defaults(&cinfo);
        jpeg_set_quality(&cinfo, p.quality, TRUE);
        cinfo.write_Adobe_marker = FALSE;
        if (p.colorTransform == 1) jpeg_set_colorspace(&cinfo, JCS_YCbCr);
        if (p.colorTransform == 2) jpeg_set_colorspace(&cinfo, JCS_YCCK);
        cinfo.write_JFIF_header = p.resolutionX > 0 && p.resolutionY > 0;
        if (cinfo.write_JFIF_header) {
          cinfo.density_unit = 1;
          cinfo.X_density = static_cast<UINT16>(std::min(p.resolutionX + 0.5, 65535.0));
          cinfo.Y_density = static_cast<UINT16>(std::min(p.resolutionY + 0.5, 65535.0));
        }
        jpeg_start_compress(&cinfo, TRUE);
      }))
    return;
  state.errors.Report(reinterpret_cast<j_common_ptr>(&cinfo));
  m_state = nullptr;
}

CDCTEncodeFilter::~CDCTEncodeFilter() { Finish(); }

size_t CDCTEncodeFilter::GetBufferSize() {
  if (!m_state) return 0;
  const size_t rowSize = static_cast<size_t>(m_parameters.width) * static_cast<size_t>(m_parameters.components);
  return GetWholeRowsSize(rowSize, m_parameters.height);
}

size_t CDCTEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !m_state) return 0;
  const size_t rowSize = static_cast<size_t>(m_parameters.width) * static_cast<size_t>(m_parameters.components);
  size_t done = 0;
  JDIMENSION written = 1;
  while (written && count - done >= rowSize) {
    auto* row = const_cast<JSAMPROW>(buffer + done);
    if (!m_state->errors.Guard([&] { written = jpeg_write_scanlines(&m_state->cinfo, &row, 1); })) {
      m_state->errors.Report(reinterpret_cast<j_common_ptr>(&m_state->cinfo));
      m_state = nullptr;
      break;
    }
    if (written) done += rowSize;
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

bool CDCTEncodeFilter::OnFinish() {
  if (!m_state) return false;
  jpeg_compress_struct& cinfo = m_state->cinfo;
  const bool isUnused = cinfo.next_scanline == 0;
  const bool isWhole = cinfo.next_scanline >= cinfo.image_height;
  if (isUnused) {
    Trace("D", "DCT Encoder", "CDCTEncodeFilter has not been used.");
    return false;
  }
  if (!m_state->errors.Guard([&] { jpeg_finish_compress(&cinfo); })) {
    m_state->errors.Report(reinterpret_cast<j_common_ptr>(&cinfo));
    return false;
  }
  return CBufferedEncodeFilter::OnFinish() && isWhole;
}

}  // namespace BSE
