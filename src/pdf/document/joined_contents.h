// The streams of a page's array of contents, read as one with a space between them. Each is opened only when its turn
// has come: there may be many thousands, and an open one holds buffers and a decoder.
#pragma once

#include <unordered_set>
#include <vector>

#include "bse/stream/stream.h"
#include "pdf/object/object.h"

namespace PDF {

class CJoinedContents final : public BSE::CObject, public BSE::IStream {
public:
  explicit CJoinedContents(const CObjectPtr& array);

  bool IsValid() const override { return true; }
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return false; }
  bool Rewind() override;
  bool Skip(int64_t count) override { return count == 0; }
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override { return position == 0 && Rewind(); }
  size_t GetBufferSize() override { return 8192; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char*, size_t) override { return 0; }

private:
  void AddParts(const CObjectPtr& array, std::unordered_set<const PDF::CObject*>& entered, int depth);
  bool OpenNext();

  std::vector<CObjectPtr> m_parts;
  size_t m_next = 0;
  CStreamPtr m_current;
  int64_t m_position = 0;
};

}  // namespace PDF
