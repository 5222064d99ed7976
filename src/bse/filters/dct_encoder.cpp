/*
 * Compresses rows of samples into JPEG data, which libjpeg writes straight into the window of the
 * output stream. The constructor describes the image and starts the compression, Write() passes on
 * whole rows, and OnFinish() writes the end. The library calls Attach() to get room, Empty() when
 * the window is full and Terminate() at the end. As in the decoder, a failed Run() reports the
 * error and drops m_state, after which nothing more is written.
 */
#include <algorithm>

#include "bse/filters/dct_error.h"
#include "bse/filters/dct_filter.h"
#include "bse/shield.h"
#include "bse/system/trace.h"

namespace BSE {

struct CDCTEncodeFilter::SState {
  SDCTErrors errors;
  jpeg_compress_struct cinfo{};
  jpeg_destination_mgr destination{};
  CBufferedOutputStream* stream = nullptr;
  bool isCreated = false;

  ~SState() {
    if (isCreated) errors.Guard([this] { Jpeg().jpeg_destroy_compress(&cinfo); });
  }

  void Create() {
    Jpeg().jpeg_CreateCompress(&cinfo, JPEG_LIB_VERSION, sizeof cinfo);
    isCreated = true;
    cinfo.client_data = this;
    destination.init_destination = Attach;
    destination.empty_output_buffer = Empty;
    destination.term_destination = Terminate;
    cinfo.dest = &destination;
  }

  static SState& Get(j_compress_ptr cinfo) { return *static_cast<SState*>(cinfo->client_data); }

  // The library writes into the stream's own window.
  static void Attach(j_compress_ptr cinfo) {
    SState& state = Get(cinfo);
    // The library expects room for at least one byte, so a full window has to be emptied first.
    if (state.stream->m_cursor == state.stream->m_end) state.stream->Flush();
    state.destination.next_output_byte = state.stream->m_cursor;
    state.destination.free_in_buffer = static_cast<size_t>(state.stream->m_end - state.stream->m_cursor);
  }
  static boolean Empty(j_compress_ptr cinfo) {
    SState& state = Get(cinfo);
    // The library calls this only when the window is full, whatever its own counters say.
    state.stream->m_cursor = state.stream->m_end;
    // FALSE makes the library suspend: jpeg_write_scanlines then takes no row, and Write() stops.
    if (!state.stream->Flush()) return FALSE;
    Attach(cinfo);
    return TRUE;
  }
  static void Terminate(j_compress_ptr cinfo) {
    SState& state = Get(cinfo);
    // Until here the stream's cursor lags behind the library. Now it moves to the end of what was
    // written, so that the rest can be flushed.
    state.stream->m_cursor = state.stream->m_end - state.destination.free_in_buffer;
  }
};

static void DescribeImage(const SDCTParameters& image, jpeg_compress_struct& cinfo) {
  // A negative size would turn into a huge unsigned one. As 0 it makes the library refuse the
  // image as empty.
  cinfo.image_width = static_cast<JDIMENSION>(std::max(image.width, 0));
  cinfo.image_height = static_cast<JDIMENSION>(std::max(image.height, 0));
  cinfo.input_components = image.components;
  const bool isKnownSpace = image.colorSpace >= 0 && image.colorSpace <= JCS_YCCK;
  cinfo.in_color_space = isKnownSpace ? static_cast<J_COLOR_SPACE>(image.colorSpace) : JCS_UNKNOWN;
  // Derives the stored colour space from in_color_space, which therefore has to be set before.
  Jpeg().jpeg_set_defaults(&cinfo);
  Jpeg().jpeg_set_quality(&cinfo, image.quality, TRUE);
  // The defaults for CMYK ask for this marker. The call for YCCK below switches it on again, since
  // a decoder needs it to tell YCCK from CMYK.
  cinfo.write_Adobe_marker = FALSE;
  if (image.colorTransform == 1) Jpeg().jpeg_set_colorspace(&cinfo, JCS_YCbCr);
  if (image.colorTransform == 2) Jpeg().jpeg_set_colorspace(&cinfo, JCS_YCCK);

  // Setting the colour space changes this flag too, so it is decided last. Both resolutions must
  // be known.
  cinfo.write_JFIF_header = image.resolutionX > 0 && image.resolutionY > 0;
  if (!cinfo.write_JFIF_header) return;
  constexpr int DotsPerInch = 1;
  cinfo.density_unit = DotsPerInch;
  // Rounds to the nearest whole number, 299.7 to 300, and stops at 65535, the most that the field
  // holds.
  cinfo.X_density = static_cast<UINT16>(std::min<double>(image.resolutionX + 0.5, UINT16_MAX));
  cinfo.Y_density = static_cast<UINT16>(std::min<double>(image.resolutionY + 0.5, UINT16_MAX));
}

template <class Step>
bool CDCTEncodeFilter::Run(Step&& step) {
  if (m_state->errors.Guard(step)) return true;
  m_state->errors.Report(reinterpret_cast<j_common_ptr>(&m_state->cinfo));
  m_state = nullptr;
  return false;
}

CDCTEncodeFilter::CDCTEncodeFilter(IStream* target, const SDCTParameters* parameters, IErrorContext* errorContext)
    : CBufferedEncodeFilter(target, errorContext) {
  if (parameters) m_parameters = *parameters;
  if (!m_output || !m_output->IsValid()) return;
  m_state = std::make_unique<SState>();
  SState& state = *m_state;
  state.cinfo.err = state.errors.Init(errorContext, m_parameters.additionalWarnings);
  // Has to be set before jpeg_start_compress, which calls Attach().
  state.stream = m_output;
  Run([&] {
    state.Create();
    DescribeImage(m_parameters, state.cinfo);
    Jpeg().jpeg_start_compress(&state.cinfo, TRUE);
  });
}

CDCTEncodeFilter::~CDCTEncodeFilter() {
  // Done here because a virtual call from the base class's destructor would no longer reach
  // OnFinish() of this class.
  Shield([this] { (void)Finish(); });
}

size_t CDCTEncodeFilter::GetBufferSize() { return m_state ? GetWholeRowsSize(GetRowSize(), m_parameters.height) : 0; }

size_t CDCTEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !m_state) return 0;
  const size_t rowSize = GetRowSize();
  size_t done = 0;
  JDIMENSION written = 1;
  // With rows of 183 bytes a count of 400 writes two rows and returns 366; the caller keeps the
  // rest. Rows beyond the image height are not taken either, which also ends the loop.
  while (written && count - done >= rowSize) {
    auto* row = const_cast<JSAMPROW>(buffer + done);
    if (!Run([&] { written = Jpeg().jpeg_write_scanlines(&m_state->cinfo, &row, 1); })) break;
    if (written) done += rowSize;
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

bool CDCTEncodeFilter::OnFinish() {
  if (!m_state) return false;
  jpeg_compress_struct& cinfo = m_state->cinfo;
  const bool isUnused = cinfo.next_scanline == 0;
  // Noted before Run(), which may drop the state. When rows are missing, ErrorExit() lets the
  // library finish the file all the same, and only this flag makes the answer false.
  const bool isWhole = cinfo.next_scanline >= cinfo.image_height;
  if (isUnused) {
    Trace("D", "DCT Encoder", "CDCTEncodeFilter has not been used.");
    return false;
  }
  return Run([&] { Jpeg().jpeg_finish_compress(&cinfo); }) && CBufferedEncodeFilter::OnFinish() && isWhole;
}

}  // namespace BSE
