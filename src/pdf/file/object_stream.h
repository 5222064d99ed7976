// Objects that are stored together in one compressed stream.
#pragma once

#include <memory>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CGenerator;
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

  // Putting a new one together. An object that was added counts as written, and can be read from here at once.
  [[nodiscard]] bool AddObject(const CObjectPtr& object);
  bool IsBeingAssembled() const { return m_writer != nullptr; }
  bool IsFull() const { return m_length > FullLength; }
  // Writes it into its file and unloads it. Adds what the file gains by it to `savedBytes`.
  [[nodiscard]] bool Flush(int64_t& savedBytes);

private:
  static constexpr int64_t FullLength = 15000;
  struct SEntry {
    int number;
    int64_t offset;  // from the first object; -1 when it cannot be read
  };

  int64_t GetMostBytes() const;
  static void RefuseRest();
  void ReadIndex(int64_t count);
  void CountBytes(int64_t bytes);
  void BeginAssembly();
  void RemoveFromIndex(int number);

  CObjectPtr m_stream;
  std::vector<SEntry> m_index;
  int64_t m_first = 0, m_length = 0;
  int64_t m_bytes = 0;                   // in memory, as the file counts them
  bool m_isCut = false;                  // whether the data went on
  std::shared_ptr<CParser> m_parser;     // over the decoded data
  std::unique_ptr<CGenerator> m_writer;  // while it is put together, in m_data
  CStreamPtr m_data;
};

}  // namespace PDF
