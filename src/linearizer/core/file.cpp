// Opening and closing a PDFile, and its bytes.
#include "linearizer/core/file.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "bse/containers/recent_cache.h"
#include "bse/system/random.h"
#include "linearizer/core/text_forms.h"

namespace {

// Serials start at 1 and are drawn from one counter for all files, so reopening the same object
// also gives it a new one.
int NextFileSerial() {
  static constinit std::atomic<int> counter = 0;
  return ++counter;
}

PDString MakeFileIdentifier(std::string_view name) {
  constexpr int Length = 16;
  PDString id;
  BSE::GetRandomBytes(id.GetBuffer(Length), Length);
  // The name is folded over the random bytes, its 17th character meeting the first byte again. An
  // empty name leaves them as they are.
  for (size_t i = 0; i < name.size(); ++i) id[i % Length] ^= name[i];
  return id;
}

}  // namespace

PDFile::PDFile() = default;
PDFile::~PDFile() = default;

bool PDFile::Fail(int code) {
  m_error = code;
  return false;
}

// A channel can fail without setting errno; EIO then keeps the failure from looking like success.
void PDFile::RecordIOError() { m_error = errno ? errno : EIO; }

void PDFile::Reset(std::unique_ptr<PDFIO> io) {
  // Closing comes first because it may still write through the old channel, which the next lines
  // replace.
  if (m_mode != Closed) Close();
  m_ownedIO = std::move(io);
  m_io = m_ownedIO.get();
  m_error = 0;
  m_serial = NextFileSerial();
  m_root = m_info = m_encrypt = m_pagesRoot = m_outlines = m_threads = m_dests = m_namesDests = 0;
  m_objectCount = m_pageCounter = m_headerOffset = m_length = m_position = 0;
  m_version = m_id[0] = m_id[1] = {};
  // The permissions are carried over the clearing of m_security, so a value set before opening
  // survives.
  const int32_t permissions = GetPermissions();
  m_security = {};
  GetPermissions() = permissions;
  m_encryptEntry = nullptr;
  m_cipher = nullptr;
}

bool PDFile::OpenFile(const char* name, int options, const PDString& password) {
  Reset(CreateIO());
  if (const int error = name && *name ? m_io->OpenRead(name) : OutOfRange) return Fail(error);
  m_fileName = name;
  if (options & ReadIntoMemory) {
    // The length must be known before ReadAt, which limits its count by it. The bytes are read
    // before the assignment replaces the channel they come from.
    m_length = m_io->Seek(0, SEEK_END) == 0 ? m_io->Tell() : -1;
    if (m_length < 0) return Fail(NoLength);
    m_ownedIO = std::make_unique<PDMemoryIO>(ReadAt(0, m_length));
    m_io = m_ownedIO.get();
  }
  return Open(options, password);
}

bool PDFile::OpenFromMemory(const void* borrowed, int64_t length, const PDString& password) {
  Reset(std::make_unique<PDMemoryIO>(borrowed, length));
  return Open(0, password);
}

bool PDFile::OpenFromMemory(PDString bytes, const PDString& password) {
  Reset(std::make_unique<PDMemoryIO>(std::move(bytes)));
  return Open(0, password);
}

bool PDFile::OpenFrom(PDFIO& channel, int options, const PDString& password) {
  Reset(nullptr);
  // The channel stays the caller's and must live until Close, which closes it but does not delete
  // it.
  m_io = &channel;
  return Open(options, password);
}

bool PDFile::OpenForWriting(const char* name) {
  Reset(CreateIO());
  if (const int error = name && *name ? m_io->OpenWrite(name) : OutOfRange) return Fail(error);
  m_fileName = name;
  BeginWrite();
  return true;
}

void PDFile::OpenForWritingToMemory() {
  Reset(std::make_unique<PDMemoryIO>());
  BeginWrite();
}

void PDFile::OpenForWritingTo(PDFIO& channel) {
  Reset(nullptr);
  m_io = &channel;
  BeginWrite();
}

void PDFile::BeginWrite() {
  m_mode = Writing;
  m_catalog = PDValue::NewDictionary();
  // A new file gets the same value for both parts. The file name is mixed in, so it must be set
  // before this call.
  m_id[0] = m_id[1] = MakeFileIdentifier(m_fileName);
  m_column = -1;
  m_isCountingOnly = false;
}

void PDFile::PrepareClose(Mode mode) {
  if (mode == Writing) WriteEncryptDict();
}

bool PDFile::Close() {
  // The earlier error is set aside so that the result tells only of closing. If closing succeeds,
  // the answer is true and the earlier error is put back.
  const int earlier = std::exchange(m_error, 0);
  const Mode mode = m_mode;
  if (mode != Closed) PrepareClose(mode);
  if (mode == Writing) {
    // The cross-reference table holds the positions of objects, so it follows them.
    WriteContents();
    WriteXrefAndTrailer();
    m_root = 0;
  }
  // The pointer is cleared as it is used, so a second Close does not close the channel again.
  if (const int error = m_io ? std::exchange(m_io, nullptr)->Close() : 0) m_error = error;
  // After writing, the owned channel is kept, so that GetMemory can still return a file written to
  // memory.
  if (mode == Reading) m_ownedIO = nullptr;
  m_mode = Closed;
  m_acroForm = nullptr;
  m_catalog = nullptr;
  m_blocks.clear();
  m_xref = {};
  m_numbering = {};
  m_offsets.Clear();
  m_objectStreams.clear();
  m_pageList.clear();
  m_leafRecords.clear();
  m_leafNumbers.clear();
  m_threadList.clear();
  m_fileName.clear();
  OnClosed();
  if (m_error) return false;
  m_error = earlier;
  return true;
}

bool PDFile::Write(const char* bytes, int64_t count) {
  if (!bytes || count < 0) return Fail(BadArgument);
  // While counting, nothing is written and only the position advances. Otherwise errno is cleared
  // first, so that an old code is not taken for this failure, and a short write counts as one.
  if (!m_isCountingOnly) {
    errno = 0;
    if (!m_io || m_io->Write(bytes, count) != count) {
      RecordIOError();
      return false;
    }
  }
  m_position += count;
  return true;
}

int64_t PDFile::Read(char* buffer, int64_t count) { return m_io && count > 0 ? m_io->Read(buffer, count) : 0; }

PDString PDFile::ReadAt(int64_t position, int64_t count) {
  PDString bytes;
  // With a length of 100, position 90 and count 50 ask for 10 bytes. A shorter read trims the
  // result.
  if (Seek(position) && bytes.GetBuffer(std::min(count, m_length - position)))
    bytes.resize(Read(bytes.data(), bytes.GetLength()));
  return bytes;
}

// Objects are small and mostly read near each other, so a few blocks spare most calls to the system.
std::string_view PDFile::PeekAt(int64_t position) {
  constexpr int64_t BlockSize = 8192;
  constexpr size_t MostBlocks = 8;
  if (position < 0 || position >= m_length) return {};
  // Position 10000 lies in the block that starts at 8192, and the view begins 1808 bytes into it.
  // It ends with the block, so a caller may get less than it needs, and it should not be kept
  // across later calls, which can drop the block.
  const int64_t start = position - position % BlockSize;
  const std::string_view block = PDF::FindOrAddRecent(
                                     m_blocks, MostBlocks, [&](const auto& kept) { return kept.first == start; },
                                     [&] { return std::pair(start, ReadAt(start, BlockSize)); })
                                     .second;
  // The limit matters when a read came up short, as substr throws for a start beyond the end.
  return block.substr(std::min<size_t>(position - start, block.size()));
}

// Read does not update m_position, so while reading the channel itself is asked. Positions count
// from the header, not from the first byte of the channel.
int64_t PDFile::Tell() const { return m_mode == Reading && m_io ? m_io->Tell() - m_headerOffset : m_position; }

bool PDFile::Seek(int64_t position) {
  // The upper limit keeps the sum with the header offset from overflowing; negative positions
  // become 0.
  position = std::clamp<int64_t>(position, 0, INT64_MAX - m_headerOffset);
  if (!m_isCountingOnly && (!m_io || m_io->Seek(m_headerOffset + position) != 0)) return false;
  m_position = position;
  return true;
}

std::string_view PDFile::GetMemory() const {
  const PDFIO* io = m_io ? m_io : m_ownedIO.get();
  const std::string_view memory = io ? io->GetMemory() : std::string_view();
  return memory.substr(std::min<size_t>(m_headerOffset, memory.size()));
}

void PDFile::SetCountingOnly(bool isOn) {
  // Repeating the current state does nothing, or the saved position would be overwritten by a
  // counted one.
  if (isOn == std::exchange(m_isCountingOnly, isOn)) return;
  if (isOn) {
    m_positionBeforeCounting = m_position;
    m_columnBeforeCounting = m_column;
  } else {
    // Counting 250 bytes from position 1000 reaches 1250, and switching off returns to 1000, so
    // the caller must take the count before that.
    m_position = m_positionBeforeCounting;
    m_column = m_columnBeforeCounting;
  }
}
