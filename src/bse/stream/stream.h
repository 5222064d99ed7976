// The one interface behind every source and sink of data: memory, files, sockets, filters, callbacks of the
// application.
//
// Counts, positions and lengths are in units of T: bytes nearly everywhere, UTF-16 units or code points in the
// character set readers. Streams answer false, 0 or ReadError and don't throw (running out of memory excepted). A
// stream belongs to one thread at a time.
#pragma once

#include "bse/containers/array.h"
#include "bse/object.h"

#include <cstddef>
#include <cstdint>

namespace BSE {

// Answer of ReadRaw and ReadFully when reading failed, as distinct from 0, the end.
inline constexpr size_t ReadError = SIZE_MAX;

// Such an answer as Read and ReadBlock give it.
constexpr size_t ZeroOnError(size_t read) { return read == ReadError ? 0 : read; }

// Answer of GetBufferSize for streams without a preference.
inline constexpr size_t AnyBufferSize = 8192;
// Count for CopyFrom: all there is.
inline constexpr int64_t CopyAll = INT64_MAX;

template <class T>
class IBasicStream;

template <class T>
class IStreamBase : public virtual IObject {
public:
  // Length in units, -1 when unknown (pipes, sockets, decoders).
  virtual int64_t GetLength() = 0;

  // Whether Seek is cheap. Decoders seek too, but read again from their start to go back.
  virtual bool IsSeekable() = 0;
  virtual bool Rewind() = 0;

  // Moves on by `count`. Never pass -1 to mean the end: what that does differs. See SeekToEnd.
  virtual bool Skip(int64_t count) = 0;
  virtual int64_t Tell() = 0;

  // Goes to a position from the start. Never pass a negative one: what that does differs. See SeekToEnd.
  virtual bool Seek(int64_t position) = 0;

  // Preferred size of a transfer.
  virtual size_t GetBufferSize() = 0;

  // Reads at most `count` units: fewer near the end, 0 at the end and on failure.
  virtual size_t Read(T* buffer, size_t count) = 0;

  // Like Read, but answers ReadError on failure.
  virtual size_t ReadRaw(T* buffer, size_t count) { return Read(buffer, count); }

  // Returns how many units were taken; 0 on failure.
  virtual size_t Write(const T* buffer, size_t count) = 0;

  // Completes the output: writes what is held back and tells whether everything written has arrived. Streams that stand
  // on another one don't finish that.
  [[nodiscard]] virtual bool Finish() { return true; }

  // Whether the stream is a file that can be opened again by its name.
  virtual bool IsFile() { return false; }
  virtual const char* GetName() { return nullptr; }

  // A second reader of the same data with a position of its own, without a reference yet; null when there can't be one.
  virtual IBasicStream<T>* Duplicate() { return nullptr; }

  // Appends `count` units of `source` (CopyAll for all). When it ends early, the rest is left out or, with zeroFill, 0.
  virtual bool CopyFrom(IBasicStream<T>* source, int64_t count, bool zeroFill = false);

  // Compares what is left of both streams like memcmp. A stream that ends first is smaller.
  virtual int Compare(IBasicStream<T>* other);

  // Writes all units or fails.
  [[nodiscard]] virtual bool WriteAll(const T* buffer, size_t count);

  // Reads until `count` units are there or the stream ends. ReadFully answers ReadError on failure, ReadBlock 0.
  virtual size_t ReadBlock(T* buffer, size_t count);
  virtual size_t ReadFully(T* buffer, size_t count);

  // Replaces the content of the array by everything from here to the end. On false the content is undefined.
  virtual bool ReadToEnd(CByteArray& bytes);
};

template <class T>
class IBasicStream : public IStreamBase<T> {};

using IStream = IBasicStream<unsigned char>;

extern template class IStreamBase<unsigned char>;
extern template class IStreamBase<char16_t>;
extern template class IStreamBase<wchar_t>;

// Goes to the end of any stream, by reading where it must. False when the stream can't be moved there.
bool SeekToEnd(IStream* stream);

// For pointers that may be null.
template <class T>
bool IsValidStream(const IBasicStream<T>* stream) {
  return !IsNull(stream) && stream->IsValid();
}
// The stream, or for null one that is invalid: it answers false, 0 or ReadError and has a buffer size of 1.
template <class T>
IBasicStream<T>& OrNullStream(IBasicStream<T>* stream);
inline int64_t GetPos(IStream* stream) { return IsNull(stream) ? 0 : stream->Tell(); }
inline size_t GetBufferSize(IStream* stream) { return IsNull(stream) ? 1 : stream->GetBufferSize(); }

}  // namespace BSE
