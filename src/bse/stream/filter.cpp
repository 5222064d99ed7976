/*
 * Supplies what decoders, encoders and forwarding streams share. Decoders move by decoding: Skip
 * reads and discards, and Seek goes back by starting over, so both rely on the concrete Read to
 * advance m_position. Encoders collect output until Finish, which lets OnFinish do its work once.
 * The delegate keeps a position of its own and takes the target there before each access.
 */
#include "bse/stream/filter.h"

#include "bse/system/trace.h"
#include "bse/work_limit.h"

#include <algorithm>
#include <vector>

namespace BSE {

CDecodeFilter::CDecodeFilter(IStream* source, IErrorContext* context) : CFilter(source, context) {}

bool CDecodeFilter::Rewind() {
  m_endOfData = false;
  m_position = 0;
  return IsValidStream<unsigned char>(m_stream) && m_stream->Rewind();
}

bool CDecodeFilter::Skip(int64_t count) {
  if (count == 0) return true;
  if (!IsValidStream<unsigned char>(m_stream)) return false;
  // Means the end of the data, so a single byte back has to go through Seek. The source is moved
  // to its end even if the encoded data had no proper one.
  if (count == -1) {
    bool foundEnd = SkipToEnd();
    // A source without a length knows best where it ends: a decoder at its marker, an open window nowhere.
    return (m_stream->GetLength() < 0 ? m_stream->Skip(-1) : SeekToEnd(m_stream)) && foundEnd;
  }
  if (count < 0) return Seek(m_position + count);
  // At least the decoder's preferred size, unless less than that is to be skipped.
  std::vector<unsigned char> scratch(std::min<uint64_t>(std::max<size_t>(GetBufferSize(), AnyBufferSize), count));
  while (count > 0) {
    size_t read = Read(scratch.data(), std::min<uint64_t>(scratch.size(), count));
    if (read == 0) {
      m_endOfData = true;
      return false;
    }
    count -= read;
  }
  return true;
}

bool CDecodeFilter::Seek(int64_t position) {
  if (position < 0) return false;
  if (position < m_position && !Rewind()) return false;
  // From 100 to 40 this rewinds and decodes 40 bytes. The difference can't be negative here, so
  // Skip won't take it for -1.
  return Skip(position - m_position);
}

// Short data is never cut off: it may be objects or fonts, which are kept for other pages.
size_t CDecodeFilter::Deliver(size_t count) {
  constexpr int64_t ShortData = 16 << 20;
  constexpr int ByteWork = 2;
  m_position += static_cast<int64_t>(count);
  // Short data is counted as work too. Past 16 MiB a refused spend ends the data, yet the bytes
  // just decoded are still handed out.
  if (!CWorkLimit::Spend(count * ByteWork) && m_position > ShortData) m_endOfData = true;
  return count;
}

size_t CDecodeFilter::Write(const unsigned char*, size_t) {
  Trace("E", "Stream", "Writing to input stream.");
  return 0;
}

CBufferedDecodeFilter::CBufferedDecodeFilter(IStream* source, IErrorContext* context) : CDecodeFilter(source, context) {
  // Stays null for an invalid source, which is what the other methods test.
  if (IsValidStream(source)) m_input = new CBufferedInputStream(source);
}

bool CBufferedDecodeFilter::Rewind() {
  m_endOfData = false;
  m_position = 0;
  // Goes through the buffer, as bytes read ahead would otherwise still come from the old place.
  return m_input && m_input->Rewind();
}

bool CBufferedDecodeFilter::SkipToEnd() {
  unsigned char scratch[4096];
  while (!m_endOfData)
    if (Read(scratch, sizeof scratch) == 0) return false;
  return true;
}

CEncodeFilter::CEncodeFilter(IStream* target, IErrorContext* context) : CFilter(target, context) {}

size_t CEncodeFilter::Read(unsigned char*, size_t) {
  Trace("E", "Stream", "Reading from output stream.");
  return 0;
}

bool CEncodeFilter::Finish() {
  // OnFinish runs at most once, so a destructor can call this again without a second trailer.
  if (m_state == Open) {
    m_state = Failed;  // stays so when the work throws
    if (IsValid() && OnFinish()) m_state = Finished;
  }
  return m_state == Finished;
}

CBufferedEncodeFilter::CBufferedEncodeFilter(IStream* target, IErrorContext* context) : CEncodeFilter(target, context) {
  if (IsValidStream(target)) m_output = new CBufferedOutputStream(target);
}

CDelegateFilter::CDelegateFilter(IStream* target, const char* name) : CFilter(target, nullptr) {
  if (name) m_name = std::make_unique<std::string>(name);
}

bool CDelegateFilter::Skip(int64_t count) { return !__builtin_add_overflow(m_position, count, &m_position); }

bool CDelegateFilter::Seek(int64_t position) {
  // The target isn't touched; a place it refuses shows at the next read or write.
  m_position = position;
  return true;
}

size_t CDelegateFilter::Read(unsigned char* buffer, size_t count) { return ZeroOnError(ReadRaw(buffer, count)); }

size_t CDelegateFilter::ReadRaw(unsigned char* buffer, size_t count) {
  // Other delegates may have moved the shared target since the last call.
  if (!IsValid() || !m_stream->Seek(m_position)) return 0;
  size_t read = m_stream->ReadRaw(buffer, count);
  if (read != ReadError) m_position += read;
  return read;
}

size_t CDelegateFilter::Write(const unsigned char* buffer, size_t count) {
  if (!IsValid() || !m_stream->Seek(m_position)) return 0;
  size_t written = m_stream->Write(buffer, count);
  m_position += written;
  return written;
}

bool CDelegateFilter::Finish() { return IsValid() && m_stream->Finish(); }

const char* CDelegateFilter::GetName() {
  if (m_name) return m_name->c_str();
  return IsValid() ? m_stream->GetName() : nullptr;
}

// The new one starts at 0, whatever the position here, and answers with the target's name.
IStream* CDelegateFilter::Duplicate() { return new CDelegateFilter(m_stream); }

}  // namespace BSE
