// Streams over memory.
#pragma once

#include "bse/stream/stream.h"

#include <memory>
#include <span>
#include <vector>

namespace BSE {

// Bytes in chunks that never move. Duplicates share them.
class CMemoryStream : public CObject, public IStream {
public:
  static constexpr size_t StandardChunk = 8192;

  // Empty and growing. The hint says how much will probably come.
  explicit CMemoryStream(size_t sizeHint = 0, size_t chunkSize = 0);

  // A copy of the given bytes. Seeking stops at their end, so that a wild offset costs no memory; only writing extends
  // it.
  CMemoryStream(const void* data, size_t size);

  int64_t GetLength() override { return m_store->length; }
  bool IsSeekable() override { return true; }
  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override;  // -1: to the end
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override;  // negative: from the end. Beyond the end a growing stream is filled with zeros
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  bool IsValid() const override { return true; }
  IStream* Duplicate() override;

  // Place of the first occurrence of the pattern, or -1.
  int64_t Find(const void* pattern, size_t size) const;

  // The bytes of the chunk around a position, empty at the end, and where they begin.
  std::span<const unsigned char> GetChunk(int64_t position) const;
  int64_t GetChunkBegin(int64_t position) const { return position - position % m_store->chunkSize; }

  // Moves all bytes into one block of exactly `size` bytes (at most the length), chunk by chunk, and empties the
  // stream: the whole is never there twice.
  void MoveTo(unsigned char* block, size_t size);

private:
  struct SStore {
    std::vector<std::unique_ptr<unsigned char[]>> chunks;
    int64_t length = 0;
    int64_t chunkSize = StandardChunk;
    bool stopsAtEnd = false;

    bool Reserve(int64_t size);   // chunks for that many bytes; false without memory. They are not cleared
    bool FillUpTo(int64_t size);  // extends the content by zeros
  };

  explicit CMemoryStream(std::shared_ptr<SStore> store) : m_store(std::move(store)) {}

  std::shared_ptr<SStore> m_store;
  int64_t m_position = 0;
};

// Bytes in one block, which callers may use directly.
class CBufferStream : public CObject, public IStream {
public:
  explicit CBufferStream(size_t capacity = 0) { m_bytes.Reserve(capacity); }
  CBufferStream(const void* data, size_t size);
  explicit CBufferStream(CByteArray bytes) : m_bytes(std::move(bytes)) {}

  int64_t GetLength() override { return m_bytes.GetSize(); }
  bool IsSeekable() override { return true; }
  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override;  // -1: to the end
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override;  // negative: from the end; beyond the end it grows
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  bool IsValid() const override { return true; }

  CByteArray& GetArray() { return m_bytes; }

private:
  CByteArray m_bytes;
  int64_t m_position = 0;
};

}  // namespace BSE
