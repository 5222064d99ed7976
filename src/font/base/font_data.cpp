/*
 * Brings the bytes of a font into one counted block, by reading a stream, mapping a file or
 * copying a span. The owner and the span of bytes travel together, so GetPart can hand out
 * narrower views without copying.
 */
#include "font/base/font_data.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "bse/memory_watch.h"
#include "bse/stream/stream.h"

namespace FONT {

namespace {

constexpr size_t FirstBlock = 65536;  // when the stream doesn't know its length

}  // namespace

CFontData CFontData::Read(BSE::IStream* stream, size_t limit) {
  if (!BSE::IsValidStream(stream) || !stream->Rewind()) return {};
  const int64_t length = stream->GetLength();
  // One byte more tells a stream that is longer than it says.
  size_t capacity = std::min(length > 0 ? size_t(length) + 1 : FirstBlock, limit);
  std::shared_ptr<unsigned char[]> block(new unsigned char[capacity]);
  size_t size = 0;
  // A stream of 100 bytes gets a buffer of 101: if the length is right, one byte stays free and
  // the next read returns 0. A 101st byte fills the buffer, which then grows to 202.
  while (const size_t count = stream->Read(block.get() + size, capacity - size)) {
    size += count;
    if (size < capacity) continue;
    if (capacity == limit) break;
    capacity = std::min(2 * capacity, limit);
    std::shared_ptr<unsigned char[]> larger(new unsigned char[capacity]);
    memcpy(larger.get(), block.get(), size);
    block = std::move(larger);
  }
  // Taken before the move, which leaves `block` empty.
  const unsigned char* data = block.get();
  return CFontData(std::move(block), {data, size});
}

CFontData CFontData::Map(const char* path) {
  const int file = open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe must not make it wait
  if (file < 0) BSE::CMemoryWatch::NoteFailure(errno);
  if (file < 0) return {};
  struct stat status;
  // Size 0 stands for a failed fstat, for anything but a regular file and for an empty file, which
  // mmap would refuse.
  const size_t size = fstat(file, &status) == 0 && S_ISREG(status.st_mode) ? status.st_size : 0;
  void* data = size ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
  // Noted before close, which may change errno.
  if (size && data == MAP_FAILED) BSE::CMemoryWatch::NoteFailure(errno);
  // The mapping stays valid without the descriptor.
  close(file);
  if (data == MAP_FAILED) return {};
  return CFontData(std::shared_ptr<void>(data, [size](void* block) { munmap(block, size); }),
                   {static_cast<const unsigned char*>(data), size});
}

CFontData CFontData::Copy(CBytes bytes) {
  std::shared_ptr<unsigned char[]> block(new unsigned char[bytes.size()]);
  const unsigned char* data = block.get();
  if (!bytes.empty()) memcpy(block.get(), bytes.data(), bytes.size());
  return CFontData(std::move(block), {data, bytes.size()});
}

CFontData CFontData::GetPart(size_t offset, size_t size) const {
  // Clamping the offset first keeps the subtraction from wrapping. Of 100 bytes, offset 95 and
  // size 10 give 5 bytes; offset 120 gives none.
  offset = std::min(offset, m_bytes.size());
  return CFontData(m_owner, m_bytes.subspan(offset, std::min(size, m_bytes.size() - offset)));
}

}  // namespace FONT
