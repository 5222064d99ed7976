/*
 * Supplies the default behaviour of streams, built on the few calls a concrete stream must
 * provide, and an invalid stream to stand in for null. The bulk operations loop over Read, ReadRaw
 * and Write, which may transfer less than asked. Reading loops take 0 as the end and, where they
 * use ReadRaw, ReadError as failure; writing takes 0 as failure. Copying and comparing start at
 * the current positions and move both streams on.
 */
#include "bse/stream/stream.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <vector>

namespace BSE {
namespace {

template <class T>
class CNullStream final : public IBasicStream<T> {
public:
  bool IsValid() const override { return false; }
  int64_t GetLength() override { return 0; }
  bool IsSeekable() override { return false; }
  bool Rewind() override { return false; }
  bool Skip(int64_t) override { return false; }
  int64_t Tell() override { return 0; }
  bool Seek(int64_t) override { return false; }
  size_t GetBufferSize() override { return 1; }
  size_t Read(T*, size_t) override { return 0; }
  size_t ReadRaw(T*, size_t) override { return ReadError; }
  size_t ReadFully(T*, size_t) override { return ReadError; }
  bool ReadToEnd(CByteArray&) override { return false; }
  size_t Write(const T*, size_t) override { return 0; }
  bool WriteAll(const T*, size_t) override { return false; }
  bool Finish() override { return false; }
  bool CopyFrom(IBasicStream<T>*, int64_t, bool) override { return false; }
  int Compare(IBasicStream<T>* other) override { return IsNull(other) ? 0 : -1; }
};

// Units of a stream that were read but not yet compared.
template <class T>
struct SPending {
  IBasicStream<T>* stream;
  std::vector<T> buffer;
  size_t begin = 0, end = 0;

  // At least one unit, since a buffer of size 0 would make the first Fill look like the end of the
  // stream.
  explicit SPending(IBasicStream<T>* source) : stream(source), buffer(std::max<size_t>(source->GetBufferSize(), 1)) {}
  size_t Count() const { return end - begin; }
  void Fill() {
    // Refills only when everything was compared, so units that one side has in excess are kept for
    // the next round.
    if (Count() > 0) return;
    begin = 0;
    end = stream->Read(buffer.data(), buffer.size());
  }
};

}  // namespace

template <class T>
size_t IStreamBase<T>::ReadFully(T* buffer, size_t count) {
  size_t done = 0;
  while (done < count) {
    size_t read = ReadRaw(buffer + done, count - done);
    // What was read before the failure is in the buffer, but its count is not reported.
    if (read == ReadError) return ReadError;
    if (read == 0) break;
    done += read;
  }
  return done;
}

template <class T>
size_t IStreamBase<T>::ReadBlock(T* buffer, size_t count) {
  return ZeroOnError(ReadFully(buffer, count));
}

template <class T>
bool IStreamBase<T>::WriteAll(const T* buffer, size_t count) {
  while (count > 0) {
    size_t written = Write(buffer, count);
    // Taking nothing counts as failure; otherwise this loop would never end.
    if (written == 0) return false;
    buffer += written;
    count -= written;
  }
  return true;
}

template <class T>
bool IStreamBase<T>::ReadToEnd(CByteArray& bytes) {
  // Asks for the block's address on each use, because SetSize may move it.
  auto unit = [&bytes](size_t index) { return reinterpret_cast<T*>(bytes.GetData()) + index; };
  int64_t length = GetLength(), position = Tell();
  if (length >= 0 && position >= 0) {
    size_t rest = length > position ? length - position : 0;
    bytes.SetSize(BytesFor<T>(rest));
    // With a known length, an early end counts as failure too.
    return ReadFully(unit(0), rest) == rest;
  }
  constexpr size_t LargestStep = 256 << 10;
  size_t chunk = std::max<size_t>(GetBufferSize(), 1), total = 0;
  for (;;) {
    // The block doubles by itself; what lies beyond these steps is not touched and costs no memory.
    bytes.SetSize((total + std::max(chunk, std::min(total, LargestStep))) * sizeof(T));
    // With a chunk of 8192 the array holds 8192, 16384, 32768 units and so on, until from 262144
    // on it grows by that much each time.
    size_t room = bytes.GetSize() / sizeof(T) - total, read = ReadFully(unit(total), room);
    if (read == ReadError) return false;
    total += read;
    // ReadFully stops short only at the end, so a full read means there may be more.
    if (read < room) break;
  }
  bytes.SetSize(total * sizeof(T));
  return true;
}

template <class T>
bool IStreamBase<T>::CopyFrom(IBasicStream<T>* source, int64_t count, bool zeroFill) {
  if (!IsValidStream(source)) return false;
  size_t sourceSize = source->GetBufferSize(), ownSize = GetBufferSize();
  // AnyBufferSize means no preference and gives way to the other side's size. Two differing
  // preferences lead to the smaller one.
  size_t chunk = sourceSize == ownSize || ownSize == AnyBufferSize ? sourceSize
                 : sourceSize == AnyBufferSize                     ? ownSize
                                                                   : std::min(sourceSize, ownSize);
  if (chunk == 0) return false;
  if (count <= 0) return true;
  if (count == CopyAll) zeroFill = false;  // there is no count to fill up to
  std::unique_ptr<T[]> buffer(new (std::nothrow) T[chunk]);
  if (!buffer) return false;
  while (count > 0) {
    size_t wanted = std::min<uint64_t>(count, chunk), read = source->ReadRaw(buffer.get(), wanted);
    if (read == ReadError) return false;
    if (read == 0) {
      if (!zeroFill) return true;
      // The source has ended, so zeros take the place of a read. Copying 7 units from "abcde" adds
      // two.
      std::fill_n(buffer.get(), read = wanted, T(0));
    }
    if (!WriteAll(buffer.get(), read)) return false;
    count -= read;
  }
  return true;
}

template <class T>
int IStreamBase<T>::Compare(IBasicStream<T>* other) {
  auto self = static_cast<IBasicStream<T>*>(this);
  if (!IsValidStream(other)) return this->IsValid() ? 1 : 0;
  SPending<T> left(self), right(other);
  int difference = 0;
  for (;;) {
    left.Fill();
    right.Fill();
    size_t common = std::min(left.Count(), right.Count());
    if (common == 0) break;
    // The first difference decides and is kept, but reading goes on until one of the streams ends.
    if (difference == 0) difference = memcmp(&left.buffer[left.begin], &right.buffer[right.begin], common * sizeof(T));
    left.begin += common;
    right.begin += common;
  }
  if (difference != 0) return difference;
  // At least one side is empty here. For "abc" against "abcd" this is 0 - 1, so the shorter one is
  // smaller.
  return static_cast<int>(static_cast<int64_t>(left.Count()) - static_cast<int64_t>(right.Count()));
}

// The member definitions are visible only here, and the header declares these instances extern. A
// stream of another unit type needs its own line here.
template class IStreamBase<unsigned char>;
template class IStreamBase<char16_t>;
template class IStreamBase<wchar_t>;

template <class T>
IBasicStream<T>& OrNullStream(IBasicStream<T>* stream) {
  if (!IsNull(stream)) return *stream;
  // One object for each unit type serves all callers; it has no state they could disturb.
  static CNullStream<T> none;
  return none;
}

template IBasicStream<unsigned char>& OrNullStream(IBasicStream<unsigned char>*);
template IBasicStream<char16_t>& OrNullStream(IBasicStream<char16_t>*);
template IBasicStream<wchar_t>& OrNullStream(IBasicStream<wchar_t>*);

bool SeekToEnd(IStream* stream) {
  if (!IsValidStream(stream)) return false;
  int64_t length = stream->GetLength();
  if (length >= 0) {
    stream->Seek(length);
    // The position reached decides, not the answer of Seek.
    return stream->Tell() == length;
  }
  unsigned char buffer[4096];
  while (stream->Read(buffer, sizeof buffer) > 0) {
  }
  return true;
}

}  // namespace BSE
