/*
 * Connects zlib to streams in both directions. The decoder fills m_input from its source and
 * inflates straight into the caller's buffer until m_endOfData is set, by the end of the data or
 * by a failure. The encoder collects deflated bytes in m_output, passes them to the target
 * whenever that is full, and writes the remainder on finishing. Both keep zlib's last result in
 * m_status, and a negative one makes them invalid.
 */
#include "bse/filters/flate_filter.h"

#include <zlib.h>

#include <algorithm>

#include "bse/error_context.h"
#include "bse/heap.h"
#include "bse/shield.h"

namespace BSE {

namespace {

constexpr size_t LargestBlock = 1u << 30;  // the library counts in 32 bits
constexpr int RawWindow = -15;
constexpr int ZlibWindow = 15;

z_stream_s* NewZlibStream() {
  auto* const stream = new z_stream_s{};
  // Widened before multiplying, as the product of two 32-bit numbers may not fit in 32 bits.
  stream->zalloc = [](void*, unsigned count, unsigned size) { return Malloc(size_t(count) * size); };
  stream->zfree = [](void*, void* block) { Free(block); };
  return stream;
}

// Z_DATA_ERROR stands for damage of many kinds; only the message tells that it is the check value,
// after all data have been decoded.
bool IsWrongCheckValue(int status, const z_stream_s& stream) {
  return status == Z_DATA_ERROR && stream.msg && std::string_view(stream.msg) == "incorrect data check";
}

}  // namespace

CFlateDecodeFilter::CFlateDecodeFilter(IStream* source, IErrorContext* errorContext, bool raw)
    : CDecodeFilter(source, errorContext) {
  // Without a usable source m_zlib stays null, which makes the filter invalid and ReadRaw return
  // ReadError.
  if (!source || !source->IsValid()) return;
  m_inputSize = std::clamp<size_t>(source->GetBufferSize(), 1, LargestBlock);
  m_input.reset(new unsigned char[m_inputSize]);
  m_zlib.reset(NewZlibStream());
  m_status = inflateInit2(m_zlib.get(), raw ? RawWindow : ZlibWindow);
  if (m_status < 0) Fail(m_status);
}

CFlateDecodeFilter::~CFlateDecodeFilter() {
  if (m_zlib) inflateEnd(m_zlib.get());
}

bool CFlateDecodeFilter::IsValid() const { return m_zlib && m_status >= 0; }

void CFlateDecodeFilter::Fail(int status) {
  ReportError(m_errorContext, new CFlateError(status));
  m_endOfData = true;
}

size_t CFlateDecodeFilter::Read(unsigned char* buffer, size_t count) { return ZeroOnError(ReadRaw(buffer, count)); }

bool CFlateDecodeFilter::Refill() {
  m_lastRead = static_cast<int64_t>(m_stream->ReadRaw(m_input.get(), m_inputSize));
  if (m_lastRead <= 0) return false;
  m_sourceRead += m_lastRead;
  m_zlib->next_in = m_input.get();
  m_zlib->avail_in = static_cast<unsigned>(m_lastRead);
  return true;
}

size_t CFlateDecodeFilter::ReadRaw(unsigned char* buffer, size_t count) {
  if (!count || !buffer) return 0;
  if (!m_zlib) return ReadError;
  size_t done = 0;
  while (done < count && !m_endOfData) {
    // Output that the library still holds back comes first: at the end of truncated data there is no further input.
    if (!m_zlib->avail_in && !m_outputWaiting && !Refill()) {
      if (m_lastRead < 0) {
        // Bytes decoded before the source failed are delivered first; the next call finds no input
        // and asks the source again.
        if (!done) return ReadError;
        break;
      }
      if (BreaksOff()) Fail(Z_BUF_ERROR);
      m_endOfData = true;
      break;
    }
    unsigned room = static_cast<unsigned>(std::min(count - done, LargestBlock));
    m_zlib->next_out = buffer + done;
    m_zlib->avail_out = room;
    Inflate();
    done += room - m_zlib->avail_out;
    // A full buffer may mean that the library holds more, so the next round inflates before it
    // asks for input.
    m_outputWaiting = !m_zlib->avail_out;
  }
  return Deliver(done);
}

// Whether the source has ended within a block. Some writers leave out the check value or never end their data, and
// nothing is lost then. Four bytes more, whatever they are, complete data that lack only the check value, and no
// others.
bool CFlateDecodeFilter::BreaksOff() {
  constexpr int HeaderSize = 2, BetweenBlocks = 128;
  // zlib sets this bit when it stops between blocks, where nothing has been cut.
  if (m_status != Z_OK || m_sourceRead <= HeaderSize || m_zlib->data_type & BetweenBlocks) return false;
  unsigned char checkValue[4] = {};
  // inflate refuses a null next_out even with no room, so it gets some valid address; avail_out of
  // 0 keeps it from writing there.
  m_zlib->next_in = m_zlib->next_out = checkValue;
  m_zlib->avail_in = sizeof checkValue;
  m_zlib->avail_out = 0;
  const int status = inflate(m_zlib.get(), Z_SYNC_FLUSH);
  // The added bytes aren't from the source: left in avail_in, they would make GetSourceUsed too
  // small.
  m_zlib->avail_in = 0;
  return status != Z_STREAM_END && !IsWrongCheckValue(status, *m_zlib);
}

void CFlateDecodeFilter::Inflate() {
  m_status = inflate(m_zlib.get(), Z_SYNC_FLUSH);
  switch (m_status) {
    case Z_OK:
      break;
    case Z_STREAM_END:
    case Z_NEED_DICT:
      m_endOfData = true;
      break;
    case Z_BUF_ERROR:  // nothing was held back: more input is wanted
      // Z_BUF_ERROR is negative, and keeping it would make IsValid false.
      m_status = Z_OK;
      break;
    case Z_DATA_ERROR:
      if (IsWrongCheckValue(m_status, *m_zlib)) {
        Fail(m_status);  // the data is all there
        break;
      }
      // Searches the input for a flush point where decoding can resume; an error is reported only
      // if there is none.
      m_status = inflateSync(m_zlib.get());
      if (m_status != Z_OK) ReportError(m_errorContext, new CFlateError(Z_DATA_ERROR));
      break;
    default:
      Fail(m_status);
  }
}

bool CFlateDecodeFilter::Rewind() {
  // next_in is null until the first refill, and an unused decoder needs no reset.
  if (m_zlib && m_zlib->next_in) {
    m_zlib->next_in = nullptr;
    m_zlib->avail_in = 0;
    m_status = inflateReset(m_zlib.get());
    if (m_status != Z_OK) {
      Fail(m_status);
      return false;
    }
  }
  m_outputWaiting = false;
  m_sourceRead = 0;
  return CDecodeFilter::Rewind();
}

// Decodes the rest and throws it away, because only decoding shows where the data end.
bool CFlateDecodeFilter::SkipToEnd() {
  unsigned char rest[8192];
  while (!m_endOfData)
    if (!Read(rest, sizeof rest)) return m_endOfData && m_status == Z_STREAM_END;
  return true;
}

// Leaves out what was read but not yet inflated: 8192 read with 5000 waiting gives 3192.
int64_t CFlateDecodeFilter::GetSourceUsed() { return m_zlib ? m_sourceRead - m_zlib->avail_in : 0; }

CFlateEncodeFilter::CFlateEncodeFilter(IStream* target, IErrorContext* errorContext, bool raw, bool fast)
    : CEncodeFilter(target, errorContext), m_zlib(NewZlibStream()) {
  // m_output stays null here, and that is how the other methods recognise an encoder without a
  // usable target.
  if (!target || !target->IsValid()) return;
  constexpr int MemoryLevel = 9;
  m_status = deflateInit2(m_zlib.get(), fast ? Z_BEST_SPEED : Z_DEFAULT_COMPRESSION, Z_DEFLATED,
                          raw ? RawWindow : ZlibWindow, MemoryLevel, Z_DEFAULT_STRATEGY);
  if (m_status < 0) Fail(m_status);
  m_outputSize = std::clamp<size_t>(target->GetBufferSize(), 64, LargestBlock);
  m_output.reset(new unsigned char[m_outputSize]);
  m_zlib->next_out = m_output.get();
  m_zlib->avail_out = static_cast<unsigned>(m_outputSize);
}

CFlateEncodeFilter::~CFlateEncodeFilter() {
  // Finishing can't be left to a base class's destructor, where OnFinish no longer reaches this
  // class. Shield turns an exception from the target into true.
  const bool hasThrown = Shield(true, [this] {
    (void)Finish();
    return false;
  });
  // Reporting allocates and may throw too, hence a shield of its own.
  if (hasThrown || !m_output) Shield([this] { Fail(Z_STREAM_ERROR); });
  deflateEnd(m_zlib.get());
}

bool CFlateEncodeFilter::IsValid() const { return m_output && m_status >= 0; }

void CFlateEncodeFilter::Fail(int status) {
  m_isComplete = false;
  ReportError(m_errorContext, new CFlateError(status));
}

bool CFlateEncodeFilter::FlushOutput() {
  size_t filled = m_outputSize - m_zlib->avail_out;
  if (filled && (!m_stream || !m_stream->WriteAll(m_output.get(), filled))) {
    // Remembered so that OnFinish returns false even if later writes succeed.
    m_isComplete = false;
    return false;
  }
  m_zlib->next_out = m_output.get();
  m_zlib->avail_out = static_cast<unsigned>(m_outputSize);
  return true;
}

bool CFlateEncodeFilter::Deflate(int flush) {
  // deflate needs room to make progress, so a full buffer is emptied first. If that fails, its
  // contents stay for the next try.
  if (m_output && !m_zlib->avail_out && !FlushOutput()) return false;
  m_status = deflate(m_zlib.get(), flush);
  if (m_status < 0) Fail(m_status);
  return m_status >= 0;
}

size_t CFlateEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!count || !buffer) return 0;
  size_t done = 0;
  while (done < count) {
    unsigned block = static_cast<unsigned>(std::min(count - done, LargestBlock));
    m_zlib->next_in = const_cast<unsigned char*>(buffer + done);
    m_zlib->avail_in = block;
    while (m_zlib->avail_in)
      if (!Deflate(Z_NO_FLUSH)) break;
    // Counts only what deflate took: of 100 bytes with 40 left over, 60 are done.
    done += block - m_zlib->avail_in;
    if (m_zlib->avail_in) break;
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

bool CFlateEncodeFilter::OnFinish() {
  m_zlib->avail_in = 0;
  // With Z_FINISH deflate returns Z_OK as long as it needs more room; each further round empties
  // the buffer. The last, partly filled one is left to FlushOutput.
  do {
    if (!Deflate(Z_FINISH)) return false;
  } while (m_status != Z_STREAM_END);
  return FlushOutput() && m_isComplete;
}

}  // namespace BSE
