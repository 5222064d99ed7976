// Where each numbered object of a file is, and the one object in memory that stands for it.
#pragma once

#include <memory>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CIndirectObject;

class CXRefTable {
public:
  // Free: never in use, as far as the file says. Deleted: in use until an update freed it.
  enum EType : unsigned char { Free, InUse, Compressed, Deleted };
  struct SEntry {
    bool Exists() const { return type == InUse || type == Compressed; }
    bool operator==(const SEntry&) const = default;

    EType type = Free;
    uint64_t field1 = 0;  // offset; number of the object stream; next free number
    unsigned field2 = 0;  // generation; index in the object stream; generation
  };
  // Numbers from files above this are ignored: nobody has that many objects.
  static constexpr int MaxNumber = 8388607;
  static constexpr int MaxGeneration = 65535;

  explicit CXRefTable(CFile* owner);
  ~CXRefTable();
  // Empties the table. Objects that somebody still holds lose their values and their file.
  void Clear();

  // One more than the highest number that was ever set.
  int GetSize() const { return m_size; }
  bool IsObject0Free() const { return m_isObject0Free; }
  SEntry Lookup(int number) const;

  // The object of that number, null when it is free or missing. A wrong generation is only reported.
  CObjectPtr GetObject(int number, int generation);
  // The object of a number (1 to MaxNumber) whose entry may not be known yet. It reads as null until there is one.
  CObjectPtr GetPlaceholder(int number);

  // objectStream < 0: in use at `offset`. Else compressed at `index` of that object stream. An object that was changed
  // counts as written.
  void SetEntry(int number, unsigned generation, uint64_t offset, int objectStream = -1, unsigned index = 0);
  void SetFree(int number, unsigned generation, uint64_t nextFree);
  // -1 when the object is not in an object stream; SetIndex then answers false.
  int GetObjectStreamNumber(int number) const;
  int GetIndex(int number) const;
  bool SetIndex(int number, unsigned index);
  // Takes an object out of the file. Whoever still holds it finds it empty.
  void FreeObject(int number);

  // A new object with a number above MaxNumber, which no reference in a file can have. It is no part of the file.
  CObjectPtr CreateTransient(unsigned group);
  std::vector<CObjectPtr> GetDirtyObjects() const;  // by their numbers

  int GetEntryCount() const { return m_entryCount; }  // of the numbers that are or were in use
  // Makes objects be read again when they are next needed; changed and locked ones stay.
  void UnloadAll();
  // Once many objects have been made, removes those from memory that nobody holds and that can be read again.
  void Trim();

private:
  static constexpr int BlockSize = 32;  // small, since a file may scatter its numbers
  struct SBlock;

  SBlock* FindBlock(int number) const;
  SBlock& GetOrCreateBlock(int number);

  CFile* m_owner;
  std::vector<std::unique_ptr<SBlock>> m_blocks;
  std::vector<BSE::CObjectPtr<CIndirectObject>> m_transients;
  int m_size = 0, m_entryCount = 0;
  bool m_isObject0Free = false;
  int m_objectsUntilTrim = 0;
};

}  // namespace PDF
