#include <algorithm>
#include <cstring>

#include "bse/filters/dct_error.h"
#include "bse/filters/dct_filter.h"
#include "bse/filters/exif.h"
#include "bse/trace.h"

namespace BSE {

namespace {

constexpr int StandardSize = 65501;
constexpr int LongestExif = 0xFFFF;
constexpr int MostScans = 1000;  // of a progressive image: files with more only want to keep us busy
constexpr int64_t StandardMemory = int64_t(1) << 30;

}  // namespace

struct CDCTDecodeFilter::SState {
  SDCTErrors errors;
  jpeg_decompress_struct cinfo{};
  jpeg_source_mgr source{};
  jpeg_progress_mgr progress{};
  CBufferedInputStream* stream = nullptr;
  bool isCreated = false;
  bool isStarted = false;
  bool inventEnd = false;    // the data is cut off: pretend that the image ends there
  JDIMENSION lastRow = ~0u;  // where such an image ends

  ~SState() {
    if (isCreated) errors.Guard([this] { jpeg_destroy_decompress(&cinfo); });
  }

  // The library reads from the stream's own window.
  void Attach(CBufferedInputStream* input) {
    stream = input;
    source.next_input_byte = input->m_cursor;
    source.bytes_in_buffer = static_cast<size_t>(input->m_end - input->m_cursor);
  }
  // Of an image in one scan the rows above the cut are good, of one in several scans all rows are, only coarser.
  void InventEnd() {
    inventEnd = true;
    errors.context = nullptr;  // the library's complaints say nothing new
    if (isStarted)
      lastRow = cinfo.input_iMCU_row * static_cast<JDIMENSION>(cinfo.max_v_samp_factor * cinfo.min_DCT_scaled_size);
  }
  // Puts the stream to the first byte that the library has not used.
  void Release() {
    if (!inventEnd) stream->m_cursor = stream->m_end - source.bytes_in_buffer;
  }

  static SState& Get(j_decompress_ptr cinfo) { return *static_cast<SState*>(cinfo->client_data); }

  static void InitSource(j_decompress_ptr cinfo) {
    // Whatever stands before the first marker is no part of the image.
    SState& state = Get(cinfo);
    while (true) {
      const void* marker = std::memchr(state.source.next_input_byte, 0xFF, state.source.bytes_in_buffer);
      if (marker) {
        const auto* begin = static_cast<const JOCTET*>(marker);
        state.source.bytes_in_buffer -= static_cast<size_t>(begin - state.source.next_input_byte);
        state.source.next_input_byte = begin;
        return;
      }
      if (!Fill(cinfo)) return;
    }
  }
  static boolean Fill(j_decompress_ptr cinfo) {
    static constexpr JOCTET EndOfImage[] = {0xFF, JPEG_EOI};
    SState& state = Get(cinfo);
    if (state.inventEnd) {
      state.source.next_input_byte = EndOfImage;
      state.source.bytes_in_buffer = sizeof EndOfImage;
      return TRUE;
    }
    state.stream->m_cursor = state.stream->m_end;
    bool more = state.stream->Refill();
    state.Attach(state.stream);
    return more;
  }
  static void Skip(j_decompress_ptr cinfo, long count) {
    SState& state = Get(cinfo);
    while (count > static_cast<long>(state.source.bytes_in_buffer)) {
      count -= static_cast<long>(state.source.bytes_in_buffer);
      state.source.bytes_in_buffer = 0;
      if (state.inventEnd || !Fill(cinfo)) return;
    }
    if (count <= 0) return;
    state.source.next_input_byte += count;
    state.source.bytes_in_buffer -= static_cast<size_t>(count);
  }
  static void Terminate(j_decompress_ptr cinfo) {}
  static void Progress(j_common_ptr common) {
    auto* cinfo = reinterpret_cast<j_decompress_ptr>(common);
    if (cinfo->input_scan_number <= MostScans) return;
    // Leaves the library like one of its own errors.
    cinfo->err->msg_code = 0;
    cinfo->err->error_exit(common);
  }
};

void InitDCTParameters(SDCTParameters* parameters) { *parameters = {}; }

CDCTDecodeFilter::CDCTDecodeFilter(IStream* source, SDCTParameters* parameters, IErrorContext* errorContext,
                                   IStream* tables)
    : CBufferedDecodeFilter(source, errorContext) {
  if (parameters) m_parameters = *parameters;
  if (!m_input || !m_input->IsValid()) return;
  m_state = std::make_unique<SState>();
  if (!Open(tables)) return;
  ReadMetadata();
  if (parameters) *parameters = m_parameters;
}

CDCTDecodeFilter::~CDCTDecodeFilter() = default;

template <class Step>
bool CDCTDecodeFilter::Run(Step&& step) {
  if (m_state->errors.Guard(step)) {
    m_state->Release();
    return true;
  }
  m_state->errors.Report(reinterpret_cast<j_common_ptr>(&m_state->cinfo));
  m_state = nullptr;
  m_endOfData = true;
  return false;
}

bool CDCTDecodeFilter::Open(IStream* tables) {
  SState& state = *m_state;
  jpeg_decompress_struct& cinfo = state.cinfo;
  cinfo.err = state.errors.Init(m_errorContext, m_parameters.additionalWarnings);
  state.Attach(m_input);
  const bool isCreated = Run([&] {
    jpeg_create_decompress(&cinfo);
    state.isCreated = true;
    cinfo.client_data = &state;
    state.source.init_source = SState::InitSource;
    state.source.fill_input_buffer = SState::Fill;
    state.source.skip_input_data = SState::Skip;
    state.source.resync_to_restart = jpeg_resync_to_restart;
    state.source.term_source = SState::Terminate;
    cinfo.src = &state.source;
    state.progress.progress_monitor = SState::Progress;
    cinfo.progress = &state.progress;
    // A damaged file must not make the library ask for many times the memory that its data could be worth.
    int64_t length = m_input->GetLength();
    cinfo.mem->max_memory_to_use =
        static_cast<long>(length > 0 ? std::max(StandardMemory / 4, length * 2048) : StandardMemory);
  });
  if (!isCreated) return false;
  if (tables) {
    CObjectPtr<CBufferedInputStream> tableInput(new CBufferedInputStream(tables));
    state.Attach(tableInput);
    bool isRead = Run([&] { jpeg_read_header(&cinfo, FALSE); });
    if (!isRead) return false;
    state.Attach(m_input);
  }
  return ReadHeader();
}

bool CDCTDecodeFilter::ReadHeader() {
  SState& state = *m_state;
  jpeg_decompress_struct& cinfo = state.cinfo;
  bool isComplete = false;
  if (!Run([&] {
        cinfo.image_width = static_cast<JDIMENSION>(m_parameters.width > 0 ? m_parameters.width : StandardSize);
        cinfo.image_height = static_cast<JDIMENSION>(m_parameters.height > 0 ? m_parameters.height : StandardSize);
        jpeg_save_markers(&cinfo, JPEG_APP0 + 1, LongestExif);
        isComplete = jpeg_read_header(&cinfo, TRUE) == JPEG_HEADER_OK;
        if (!isComplete) return;
        // Data without an Adobe marker leaves it to the document what its components are.
        const int transform = m_parameters.colorTransform;
        if (!cinfo.saw_Adobe_marker && transform >= 0) {
          if (cinfo.num_components == 3) cinfo.jpeg_color_space = transform ? JCS_YCbCr : JCS_RGB;
          if (cinfo.num_components == 4) {
            cinfo.jpeg_color_space = transform ? JCS_YCCK : JCS_CMYK;
            cinfo.out_color_space = JCS_CMYK;
          }
        }
        jpeg_calc_output_dimensions(&cinfo);
      }))
    return false;
  if (isComplete) return true;
  m_state = nullptr;
  m_endOfData = true;
  return false;
}

void CDCTDecodeFilter::ReadMetadata() {
  const jpeg_decompress_struct& cinfo = m_state->cinfo;
  SDCTParameters& p = m_parameters;
  if (cinfo.saw_Adobe_marker) {
    p.colorTransform = cinfo.Adobe_transform;
  } else if (p.colorTransform < 0) {
    p.colorTransform = cinfo.num_components == 3 && cinfo.jpeg_color_space != JCS_RGB;
  } else {
    p.colorTransform = p.colorTransform ? (cinfo.num_components == 4 ? 2 : cinfo.num_components == 3) : 0;
  }
  p.width = static_cast<int>(cinfo.output_width);
  p.height = static_cast<int>(cinfo.output_height);
  p.components = cinfo.output_components;
  p.colorSpace = cinfo.out_color_space <= JCS_YCCK ? static_cast<int>(cinfo.out_color_space) : 0;
  p.quality = 75;
  p.arithmeticCoding = cinfo.arith_code;
  p.orientation = 0;
  p.resolutionX = p.resolutionY = 0;
  if (cinfo.saw_JFIF_marker) {
    const double unit = cinfo.density_unit == 2 ? 2.54 : 1;
    p.resolutionX = cinfo.X_density * unit;
    p.resolutionY = cinfo.Y_density * unit;
  }
  static constexpr unsigned char ExifMark[] = {'E', 'x', 'i', 'f', 0, 0};
  for (jpeg_saved_marker_ptr marker = cinfo.marker_list; marker; marker = marker->next) {
    if (marker->data_length <= 9 || std::memcmp(marker->data, ExifMark, sizeof ExifMark) != 0) continue;
    SExif exif = ReadExif(marker->data + sizeof ExifMark, marker->data_length - sizeof ExifMark);
    p.orientation = exif.orientation;
    if (p.resolutionX <= 0 || p.resolutionY <= 0) p.resolutionX = exif.resolutionX, p.resolutionY = exif.resolutionY;
    break;
  }
}

bool CDCTDecodeFilter::SetReduction(int divisor) {
  if (!m_state || m_state->isStarted || (divisor != 1 && divisor != 2 && divisor != 4 && divisor != 8)) return false;
  return Run([this, divisor] {
    m_state->cinfo.scale_num = 1;
    m_state->cinfo.scale_denom = static_cast<unsigned>(divisor);
    jpeg_calc_output_dimensions(&m_state->cinfo);
  });
}

int CDCTDecodeFilter::GetWidth() const { return m_state ? static_cast<int>(m_state->cinfo.output_width) : 0; }
int CDCTDecodeFilter::GetHeight() const { return m_state ? static_cast<int>(m_state->cinfo.output_height) : 0; }
int CDCTDecodeFilter::GetComponents() const { return m_state ? m_state->cinfo.output_components : 0; }

int64_t CDCTDecodeFilter::GetLength() { return int64_t(GetWidth()) * GetComponents() * GetHeight(); }

size_t CDCTDecodeFilter::GetBufferSize() {
  const size_t rowSize = static_cast<size_t>(GetWidth()) * static_cast<size_t>(GetComponents());
  return rowSize ? std::clamp<size_t>(8192 / rowSize, 1, static_cast<size_t>(std::max(GetHeight(), 1))) * rowSize : 0;
}

bool CDCTDecodeFilter::Start() {
  SState& state = *m_state;
  bool isStarted = false;
  auto start = [&] { isStarted = jpeg_start_decompress(&state.cinfo); };
  if (!Run(start)) return false;
  if (!isStarted) {
    state.InventEnd();
    if (!Run(start)) return false;
  }
  return state.isStarted = isStarted;
}

size_t CDCTDecodeFilter::Read(unsigned char* buffer, size_t count) {
  const size_t rowSize = static_cast<size_t>(GetWidth()) * static_cast<size_t>(GetComponents());
  if (!buffer || !m_state || m_endOfData || !rowSize || count < rowSize) return 0;
  if (!m_state->isStarted && !Start()) {
    m_endOfData = true;
    return 0;
  }
  jpeg_decompress_struct& cinfo = m_state->cinfo;
  constexpr size_t RowsAtOnce = 16;
  size_t done = 0;
  while (count - done >= rowSize && !m_endOfData) {
    JSAMPROW rows[RowsAtOnce];
    const auto wanted = static_cast<JDIMENSION>(std::min(RowsAtOnce, (count - done) / rowSize));
    for (size_t i = 0; i < wanted; ++i) rows[i] = buffer + done + i * rowSize;
    JDIMENSION read = 0;
    if (!Run([&] { read = jpeg_read_scanlines(&cinfo, rows, wanted); })) break;
    if (!read && !m_state->inventEnd) {
      m_state->InventEnd();
    } else if (!read || cinfo.output_scanline >= cinfo.output_height) {
      m_endOfData = true;
    }
    if (cinfo.output_scanline > m_state->lastRow) {
      read -= std::min(read, cinfo.output_scanline - m_state->lastRow);
      m_endOfData = true;
    }
    done += read * rowSize;
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

bool CDCTDecodeFilter::Rewind() {
  if (!m_state) return false;
  if (!m_state->isStarted) return true;
  const unsigned divisor = m_state->cinfo.scale_denom;
  if (!CBufferedDecodeFilter::Rewind()) return false;
  m_state->isStarted = m_state->inventEnd = false;
  m_state->lastRow = ~0u;
  m_state->Attach(m_input);
  if (!Run([this] { jpeg_abort_decompress(&m_state->cinfo); })) return false;
  if (!ReadHeader()) return false;
  return divisor == m_state->cinfo.scale_denom || SetReduction(static_cast<int>(divisor));
}

bool CDCTDecodeFilter::SkipToEnd() {
  if (!m_state || (!m_state->isStarted && !Start())) return false;
  jpeg_decompress_struct& cinfo = m_state->cinfo;
  bool isFinished = false;
  Run([&] {
    while (cinfo.output_scanline < cinfo.output_height)
      if (!jpeg_skip_scanlines(&cinfo, cinfo.output_height - cinfo.output_scanline)) return;
    isFinished = jpeg_finish_decompress(&cinfo);
  });
  m_endOfData = true;
  return isFinished;
}

}  // namespace BSE
