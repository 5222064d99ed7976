/*
 * Decodes JPEG data from a stream into rows of samples, with libjpeg working inside SState. The
 * constructor goes through Open(), ReadHeader() and ReadMetadata(), so the size is known before a
 * row is read, and SetReduction() can change it until Start(). Read() asks ReadRows() for rows
 * through the splitter, while the library pulls its input from the window of m_input by way of
 * Fill(). Run() wraps these steps: after success it moves the stream's cursor to where the library
 * stopped, after failure it drops m_state, and the filter stays invalid. References into m_state
 * are dead after a failed Run().
 */
#include <algorithm>
#include <cstring>
#include <functional>
#include <vector>

#include "bse/filters/dct_error.h"
#include "bse/filters/dct_filter.h"
#include "bse/filters/exif.h"
#include "bse/work_limit.h"

namespace BSE {

namespace {

// The length field of a marker has 16 bits, so this limit never shortens one.
constexpr int LongestExif = 0xFFFF;
constexpr int MostScans = 1000;  // of a progressive image: files with more only want to keep us busy
constexpr int BlockWork = 100;
constexpr int64_t StandardMemory = int64_t(1) << 30, MemoryPerByte = 2048;
// Near the end of its input the library decodes on a slow path, so the input comes in large pieces.
constexpr int64_t SmallestInput = 4 << 10, UsualInput = 32 << 10, LargestInput = 128 << 10;
// It also makes up gray rows for all that the data lacks. Real data needs at least a bit for each block.
constexpr int64_t HarmlessPixels = 1 << 26, PixelsPerByte = 8 * DCTSIZE2;

}  // namespace

struct CDCTDecodeFilter::SState {
  SDCTErrors errors;
  jpeg_decompress_struct cinfo{};
  jpeg_source_mgr source{};
  jpeg_progress_mgr progress{};
  CBufferedInputStream* stream = nullptr;
  bool isCreated = false;
  // Set when jpeg_start_decompress has returned. From then on the scale is fixed and a cut can be
  // tied to a row.
  bool isStarted = false;
  bool inventEnd = false;    // the data is cut off: pretend that the image ends there
  JDIMENSION lastRow = ~0u;  // where such an image ends

  ~SState() {
    // This needs a Guard of its own, because the jump target of the last one lies in a call that
    // has returned.
    if (isCreated) errors.Guard([this] { Jpeg().jpeg_destroy_decompress(&cinfo); });
  }

  // The library reads from the stream's own window.
  void Attach(CBufferedInputStream* input) {
    stream = input;
    source.next_input_byte = input->m_cursor;
    source.bytes_in_buffer = static_cast<size_t>(input->m_end - input->m_cursor);
  }
  // The same for the start of a datastream: that the one before was cut off says nothing about this one.
  void Begin(CBufferedInputStream* input, IErrorContext* errorContext) {
    isStarted = inventEnd = false;
    lastRow = ~0u;
    errors.context = errorContext;
    // Otherwise a first warning equal to the last one of the datastream before would pass for a
    // repetition.
    errors.lastWarning = 0;
    Attach(input);
  }
  // Of an image in one scan the rows above the cut are good, of one in several scans all rows are, only coarser.
  void InventEnd() {
    inventEnd = true;
    // ReadRows() asks later whether warnings came after the cut, so the earlier ones must not
    // count.
    errors.manager.num_warnings = 0;
    // With 2 rows of MCUs complete, a sampling factor of 2 and blocks of 8 lines, the good rows
    // end at 2 * 2 * 8 = 32. At a quarter of the size blocks have 2 lines, and the end is row 8.
    if (isStarted)
      lastRow = cinfo.input_iMCU_row * static_cast<JDIMENSION>(cinfo.max_v_samp_factor * cinfo.min_DCT_scaled_size);
  }
  // Puts the stream to the first byte that the library has not used.
  void Release() {
    // The unused bytes are the last ones of the window, so counting back from its end gives the
    // position. After an invented end the source points to EndOfImage instead, and its count says
    // nothing about the stream.
    if (!inventEnd) stream->m_cursor = stream->m_end - source.bytes_in_buffer;
  }

  static SState& Get(j_decompress_ptr cinfo) { return *static_cast<SState*>(cinfo->client_data); }

  static void InitSource(j_decompress_ptr cinfo) {
    // Whatever stands before the first marker is no part of the image.
    SState& state = Get(cinfo);
    // Ends even without any 0xFF in the data, because Fill() then supplies an end marker that
    // begins with one.
    while (true) {
      const void* marker = std::memchr(state.source.next_input_byte, 0xFF, state.source.bytes_in_buffer);
      if (marker) {
        const auto* begin = static_cast<const JOCTET*>(marker);
        state.source.bytes_in_buffer -= static_cast<size_t>(begin - state.source.next_input_byte);
        state.source.next_input_byte = begin;
        return;
      }
      Fill(cinfo);
    }
  }
  static boolean Fill(j_decompress_ptr cinfo) {
    static constexpr JOCTET EndOfImage[] = {0xFF, JPEG_EOI};
    SState& state = Get(cinfo);
    if (!state.inventEnd) {
      // The cursor does not follow the library while it reads, so the used window has to be marked
      // as such before the refill.
      state.stream->m_cursor = state.stream->m_end;
      if (!state.stream->Refill()) state.InventEnd();
      state.Attach(state.stream);
    }
    if (state.inventEnd) {
      // Handed out anew at each later call too, so the library never has to wait for data that
      // cannot come.
      state.source.next_input_byte = EndOfImage;
      state.source.bytes_in_buffer = sizeof EndOfImage;
    }
    return TRUE;
  }
  // The count may reach far beyond the window, so whole windows are dropped first. At the end of
  // the data the invented marker stays unskipped for the library to find.
  static void Skip(j_decompress_ptr cinfo, long count) {
    SState& state = Get(cinfo);
    while (count > static_cast<long>(state.source.bytes_in_buffer)) {
      count -= static_cast<long>(state.source.bytes_in_buffer);
      Fill(cinfo);
      if (state.inventEnd) return;
    }
    if (count <= 0) return;
    state.source.next_input_byte += count;
    state.source.bytes_in_buffer -= static_cast<size_t>(count);
  }
  // Nothing to do here: Run() calls Release() after each step that succeeds.
  static void Terminate(j_decompress_ptr cinfo) {}
  static void Progress(j_common_ptr common) {
    auto& cinfo = *reinterpret_cast<j_decompress_ptr>(common);
    // Called for each row of blocks.
    const bool mayGoOn = CWorkLimit::Spend(int64_t(cinfo.MCUs_per_row) * cinfo.blocks_in_MCU * BlockWork);
    // A progressive file can refine the same blocks in scan after scan, so the size of the image
    // alone does not bound the time.
    if (cinfo.input_scan_number > MostScans || !mayGoOn) Abort(cinfo, JERR_BAD_SCAN_SCRIPT);
  }
  // Leaves the library like one of its own errors.
  static void Abort(jpeg_decompress_struct& cinfo, int message) { ERREXIT1(&cinfo, message, cinfo.input_scan_number); }
};

void InitDCTParameters(SDCTParameters* parameters) { *parameters = {}; }

CDCTDecodeFilter::CDCTDecodeFilter(IStream* source, SDCTParameters* parameters, IErrorContext* errorContext,
                                   IStream* tables)
    : CBufferedDecodeFilter(source, errorContext) {
  if (parameters) m_parameters = *parameters;
  if (!m_input) return;
  const int64_t length = source->GetLength();
  // 1000 bytes of data get a window of 4 KiB, 1 MiB gets 128 KiB, and an unknown length gets 32
  // KiB.
  m_input = new CBufferedInputStream(source, length < 0 ? UsualInput : std::clamp(length, SmallestInput, LargestInput));
  if (!m_input->IsValid()) return;
  m_state = std::make_unique<SState>();
  if (!Open(tables)) return;
  ReadMetadata();
  // Reached only with a readable header; otherwise the caller's parameters stay as they were.
  if (parameters) *parameters = m_parameters;
}

CDCTDecodeFilter::~CDCTDecodeFilter() = default;

template <class Step>
bool CDCTDecodeFilter::Run(Step&& step) {
  if (m_state->errors.Guard(step)) {
    m_state->Release();
    return true;
  }
  // Must come before the state goes, since the message and its arguments lie in the error manager
  // there.
  m_state->errors.Report(reinterpret_cast<j_common_ptr>(&m_state->cinfo));
  m_state = nullptr;
  m_endOfData = true;
  return false;
}

bool CDCTDecodeFilter::Open(IStream* tables) {
  SState& state = *m_state;
  jpeg_decompress_struct& cinfo = state.cinfo;
  // Creating the decompressor can already fail, so the error manager has to be in place before it.
  cinfo.err = state.errors.Init(m_errorContext, m_parameters.additionalWarnings);
  // Init() sets this height to 0, so the line has to follow it. A negative height counts as
  // unknown.
  state.errors.knownHeight = static_cast<JDIMENSION>(std::max(m_parameters.height, 0));
  state.Attach(m_input);
  const bool isCreated = Run([&] {
    Jpeg().jpeg_CreateDecompress(&cinfo, JPEG_LIB_VERSION, sizeof cinfo);
    state.isCreated = true;
    // The library clears the struct when it creates it, so source and progress monitor can only be
    // entered afterwards.
    cinfo.client_data = &state;
    state.source.init_source = SState::InitSource;
    state.source.fill_input_buffer = SState::Fill;
    state.source.skip_input_data = SState::Skip;
    state.source.resync_to_restart = Jpeg().jpeg_resync_to_restart;
    state.source.term_source = SState::Terminate;
    cinfo.src = &state.source;
    state.progress.progress_monitor = SState::Progress;
    cinfo.progress = &state.progress;
    // A damaged file must not make the library ask for many times the memory that its data could be worth.
    int64_t length = m_input->GetLength();
    // The floor is 256 MiB, which 2048 for each byte exceeds from 128 KiB of data on. Data of
    // unknown length gets 1 GiB.
    cinfo.mem->max_memory_to_use =
        static_cast<long>(length > 0 ? std::max(StandardMemory / 4, length * MemoryPerByte) : StandardMemory);
  });
  if (!isCreated) return false;
  if (tables) {
    CObjectPtr<CBufferedInputStream> tableInput(new CBufferedInputStream(tables));
    state.Attach(tableInput);
    // FALSE allows a datastream without an image. Its tables stay in cinfo for the header that
    // follows.
    bool isRead = Run([&] { Jpeg().jpeg_read_header(&cinfo, FALSE); });
    if (!isRead) return false;
    // The state must let go of tableInput before this block ends and releases it.
    state.Begin(m_input, m_errorContext);
  }
  return ReadHeader();
}

bool CDCTDecodeFilter::ReadHeader() {
  jpeg_decompress_struct& cinfo = m_state->cinfo;
  return Run([&] {
    m_state->errors.markers = 0;
    Jpeg().jpeg_save_markers(&cinfo, JPEG_APP0 + 1, LongestExif);
    Jpeg().jpeg_read_header(&cinfo, TRUE);
    const int64_t length = m_input->GetLength();
    // 100 KiB of data may claim 2^26 + 102400 * 512 = 119537664 pixels. Without a known length
    // there is no such limit.
    if (length >= 0 && int64_t(cinfo.image_width) * cinfo.image_height > HarmlessPixels + length * PixelsPerByte)
      SState::Abort(cinfo, JERR_INPUT_EOF);
    // Data without an Adobe marker leaves it to the document what its components are.
    const int transform = m_parameters.colorTransform;
    if (!cinfo.saw_Adobe_marker && transform >= 0) {
      if (cinfo.num_components == 3) cinfo.jpeg_color_space = transform ? JCS_YCbCr : JCS_RGB;
      if (cinfo.num_components == 4) {
        cinfo.jpeg_color_space = transform ? JCS_YCCK : JCS_CMYK;
        cinfo.out_color_space = JCS_CMYK;
      }
    }
    // Comes after the choice of colour space, on which the number of output components depends. It
    // lets the getters answer before decoding starts.
    Jpeg().jpeg_calc_output_dimensions(&cinfo);
  });
}

void CDCTDecodeFilter::ReadMetadata() {
  const jpeg_decompress_struct& cinfo = m_state->cinfo;
  SDCTParameters& p = m_parameters;
  if (cinfo.saw_Adobe_marker) {
    p.colorTransform = cinfo.Adobe_transform;
  } else if (p.colorTransform < 0) {
    p.colorTransform = cinfo.num_components == 3 && cinfo.jpeg_color_space != JCS_RGB;
  } else {
    // A transform asked for becomes the one that fits: 1 with four components turns into 2, with
    // one component into 0. ReadHeader() uses the result again after Rewind().
    p.colorTransform = p.colorTransform ? (cinfo.num_components == 4 ? 2 : cinfo.num_components == 3) : 0;
  }
  p.width = static_cast<int>(cinfo.output_width);
  p.height = static_cast<int>(cinfo.output_height);
  p.components = cinfo.output_components;
  // Some builds of the library have further colour spaces beyond YCCK, which SDCTParameters cannot
  // name.
  p.colorSpace = cinfo.out_color_space <= JCS_YCCK ? static_cast<int>(cinfo.out_color_space) : 0;
  p.quality = SDCTParameters().quality;
  p.arithmeticCoding = cinfo.arith_code;
  p.orientation = 0;
  p.resolutionX = p.resolutionY = 0;
  if (cinfo.saw_JFIF_marker) {
    const double unit = cinfo.density_unit == 2 ? CentimetresPerInch : 1;
    p.resolutionX = cinfo.X_density * unit;
    p.resolutionY = cinfo.Y_density * unit;
  }
  static constexpr unsigned char ExifMark[] = {'E', 'x', 'i', 'f', 0, 0};
  for (jpeg_saved_marker_ptr marker = cinfo.marker_list; marker; marker = marker->next) {
    if (marker->data_length <= 9 || std::memcmp(marker->data, ExifMark, sizeof ExifMark) != 0) continue;
    SExif exif = ReadExif(marker->data + sizeof ExifMark, marker->data_length - sizeof ExifMark);
    p.orientation = exif.orientation;
    // A complete resolution from the JFIF header takes precedence over that in the Exif data.
    if (p.resolutionX > 0 && p.resolutionY > 0) break;
    p.resolutionX = exif.resolutionX;
    p.resolutionY = exif.resolutionY;
    break;
  }
}

bool CDCTDecodeFilter::SetReduction(int divisor) {
  if (!m_state || m_state->isStarted || (divisor != 1 && divisor != 2 && divisor != 4 && divisor != 8)) return false;
  return Run([this, divisor] {
    m_state->cinfo.scale_num = 1;
    m_state->cinfo.scale_denom = static_cast<unsigned>(divisor);
    Jpeg().jpeg_calc_output_dimensions(&m_state->cinfo);
  });
}

int CDCTDecodeFilter::GetWidth() const { return m_state ? static_cast<int>(m_state->cinfo.output_width) : 0; }
int CDCTDecodeFilter::GetHeight() const { return m_state ? static_cast<int>(m_state->cinfo.output_height) : 0; }
int CDCTDecodeFilter::GetComponents() const { return m_state ? m_state->cinfo.output_components : 0; }

int64_t CDCTDecodeFilter::GetLength() { return static_cast<int64_t>(GetRowSize()) * GetHeight(); }

size_t CDCTDecodeFilter::GetRowSize() const { return static_cast<size_t>(GetWidth()) * GetComponents(); }

size_t CDCTDecodeFilter::GetBufferSize() { return m_state ? GetWholeRowsSize(GetRowSize(), GetHeight()) : 0; }

bool CDCTDecodeFilter::Start() {
  // In an image of several scans this call reads them all. A cut met here finds isStarted still
  // false, so lastRow keeps its maximum and no rows are dropped.
  return Run([this] { m_state->isStarted = Jpeg().jpeg_start_decompress(&m_state->cinfo); });
}

size_t CDCTDecodeFilter::ReadRows(unsigned char* rows, size_t count) {
  if (!m_state || m_endOfData || (!m_state->isStarted && !Start())) return 0;
  jpeg_decompress_struct& cinfo = m_state->cinfo;
  const size_t rowSize = GetRowSize();
  constexpr size_t RowsAtOnce = 16;
  size_t done = 0;
  while (done < count && !m_endOfData) {
    JSAMPROW targets[RowsAtOnce];
    const auto wanted = static_cast<JDIMENSION>(std::min(RowsAtOnce, count - done));
    for (size_t i = 0; i < wanted; ++i) targets[i] = rows + (done + i) * rowSize;
    JDIMENSION read = 0;
    // After a failure cinfo is gone with the state, so the loop must end here; the rows done
    // before still count.
    if (!Run([&] { read = Jpeg().jpeg_read_scanlines(&cinfo, targets, wanted); })) break;
    m_endOfData = !read || cinfo.output_scanline >= cinfo.output_height;
    // The library complains unless nothing but the end marker was missing.
    if (cinfo.output_scanline > m_state->lastRow && cinfo.err->num_warnings > 0) {
      // If 4 rows bring output_scanline to 34 and lastRow is 32, 2 of them are kept.
      read -= std::min(read, cinfo.output_scanline - m_state->lastRow);
      m_endOfData = true;
    }
    done += read;
  }
  return done;
}

size_t CDCTDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer) return 0;
  const size_t done = m_splitter.Read(buffer, count, GetRowSize(), std::bind_front(&CDCTDecodeFilter::ReadRows, this));
  m_position += static_cast<int64_t>(done);
  return done;
}

bool CDCTDecodeFilter::Rewind() {
  if (!m_state) return false;
  if (!m_state->isStarted) return true;
  // Reading the header again puts the scale back to the library's default, so the divisor has to
  // be noted before.
  const unsigned divisor = m_state->cinfo.scale_denom;
  if (!CBufferedDecodeFilter::Rewind()) return false;
  m_splitter.Reset();
  // Must precede the next Run(), whose Release() would otherwise set the rewound stream by the old
  // count of unused bytes.
  m_state->Begin(m_input, m_errorContext);
  // Gives up the image but keeps the tables, so a separate table stream need not be read again.
  if (!Run([this] { Jpeg().jpeg_abort_decompress(&m_state->cinfo); })) return false;
  if (!ReadHeader()) return false;
  return divisor == m_state->cinfo.scale_denom || SetReduction(static_cast<int>(divisor));
}

bool CDCTDecodeFilter::SkipToEnd() {
  std::vector<unsigned char> rows(GetBufferSize());
  while (Read(rows.data(), rows.size()) > 0) continue;
  bool isFinished = false;
  // Reads on to the end marker, after which Release() leaves the stream right behind the image.
  // With an invented end there is no such place, and the answer is false.
  if (m_state && m_state->isStarted && !m_state->inventEnd)
    Run([&] { isFinished = Jpeg().jpeg_finish_decompress(&m_state->cinfo); });
  m_endOfData = true;
  return isFinished;
}

}  // namespace BSE
