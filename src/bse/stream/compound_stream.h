// Several streams seen as one: one after the other, or sample by sample.
#pragma once

#include "bse/containers/array.h"
#include "bse/stream/stream.h"

#include <memory>
#include <string>
#include <vector>

namespace BSE {

// The streams one after the other, with a text between them if one is given.
class CCompoundStream : public CObject, public IStream {
public:
  explicit CCompoundStream(const char* separator = nullptr);

  // Adds a part at an index, -1 for the end. False for an invalid stream and an index beyond the parts.
  bool AddStream(IStream* stream, int index = -1);

  bool IsValid() const override { return IsValidStream<unsigned char>(m_current); }
  int64_t GetLength() override { return m_length; }  // -1 as soon as one part has none
  bool IsSeekable() override { return true; }
  bool Rewind() override;
  bool Skip(int64_t count) override;
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override;
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char*, size_t) override { return 0; }

private:
  bool GoToNext();                    // makes the next entry the current one; false after the last
  int64_t SkipInPart(int64_t count);  // how far it came before the part ended; -1 on failure

  std::vector<CObjectPtr<IStream>> m_entries;  // parts, with the separator between each two
  CObjectPtr<IStream> m_separator;
  CObjectPtr<IStream> m_current;
  size_t m_next = 0;    // the entry after the current one
  int64_t m_start = 0;  // where the current part begins
  int64_t m_position = 0;
  int64_t m_length = 0;
};

// Streams of single components of 8 bits as one stream of whole pixels. Where one ends early, its samples are 0.
class CInterleaverStream : public CObject, public IStream {
public:
  bool AddStream(IStream* stream, int bits);  // only 8 bits

  bool IsValid() const override;
  int64_t GetLength() override { return m_length; }
  bool IsSeekable() override { return false; }
  bool Rewind() override;
  bool Skip(int64_t) override { return false; }
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t) override { return false; }
  size_t GetBufferSize() override;
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char*, size_t) override { return 0; }

private:
  std::vector<CObjectPtr<IStream>> m_components;
  std::vector<unsigned char> m_samples;
  int64_t m_position = 0;
  int64_t m_length = 0;
};

}  // namespace BSE
