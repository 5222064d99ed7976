// Objects that are stored together in one compressed stream.
#pragma once

#include <memory>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CIndirectObject;
class CParser;

class CObjectStream {
public:
  explicit CObjectStream(const CObjectPtr& stream);
  ~CObjectStream();

  int GetObjNumber() const { return m_stream->GetObjNumber(); }
  // Decodes the stream and reads its index, once. False when it makes no sense.
  bool Load();
  bool IsLoaded() const { return m_parser != nullptr; }
  // Forgets the decoded data.
  void Unload();
  size_t GetByteCount() const;       // roughly what it holds in memory
  std::vector<int> GetObjNumbers();  // of the objects in it, in order
  // Reads the value of an object that the cross references place at `index`. False when it is not there; null is a
  // value.
  bool ReadObject(CIndirectObject* object, int index);

private:
  struct SEntry {
    int number;
    int64_t offset;  // from the first object; -1 when it cannot be read
  };

  void ReadIndex(int64_t count);

  CObjectPtr m_stream;
  std::vector<SEntry> m_index;
  int64_t m_first = 0, m_length = 0;
  std::shared_ptr<CParser> m_parser;  // over the decoded data
};

}  // namespace PDF
