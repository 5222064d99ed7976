/*
 * Keeps what is known of each object number in blocks of 32 entries, and beside them the one
 * object in memory for that number. SetEntry and SetFree fill the entries; GetObject checks the
 * entry and lets GetPlaceholder make the object on first use. An object may exist before its entry
 * does, so SetEntry also brings an existing object into step. Transient objects live in a list of
 * their own, numbered from MaxNumber + 1. GetPlaceholder counts down to the next Trim, which does
 * nothing until that count is used up.
 */
#include "pdf/file/cross_reference_table.h"

#include <algorithm>
#include <span>

#include "bse/system/trace.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

// Parallel arrays avoid the padding of an SEntry array: with the usual alignment an entry takes 8
// + 4 + 1 = 13 bytes instead of 24. The zeros make all entries of a new block Free.
struct CXRefTable::SBlock {
  using Object = BSE::CObjectPtr<CIndirectObject>;

  uint64_t field1[BlockSize] = {};
  unsigned field2[BlockSize] = {};
  EType type[BlockSize] = {};
  std::unique_ptr<Object[]> objects;  // made when one of them is first asked for
};

CXRefTable::CXRefTable(CFile* owner) : m_owner(owner) {}

CXRefTable::~CXRefTable() { Clear(); }

void CXRefTable::Clear() {
  // The blocks are moved out first, so that whatever runs while values are released finds an empty
  // table and not one that is half taken apart.
  auto blocks = std::move(m_blocks);
  m_blocks.clear();
  m_size = m_entryCount = 0;
  m_isObject0Free = false;
  // Values first: objects may hold each other in rings.
  for (auto& object : std::exchange(m_transients, {})) object->ReleaseValue();
  for (auto& block : blocks)
    for (int i = 0; block && block->objects && i < BlockSize; ++i)
      if (block->objects[i]) block->objects[i]->ReleaseValue();
}

// Expects 0 to MaxNumber. Number 100 lands in block 3, slot 4. It also raises the size, so even
// asking for placeholder 500 makes GetSize answer at least 501.
CXRefTable::SBlock& CXRefTable::GetOrCreateBlock(int number) {
  size_t index = number / BlockSize;
  try {
    if (index >= m_blocks.size()) m_blocks.resize(index + 1);
  } catch (const std::bad_alloc&) {
    BSE::Trace("E", "PDF XRef", "Failed to allocate XRef table of size %d.", number + 1);
    BSE::ThrowOutOfMemory();
  }
  if (!m_blocks[index]) m_blocks[index] = std::make_unique<SBlock>();
  m_size = std::max(m_size, number + 1);
  return *m_blocks[index];
}

CXRefTable::SBlock* CXRefTable::FindBlock(int number) const {
  // A negative number turns into a huge index here and so finds no block; Lookup then answers a
  // Free entry.
  size_t index = size_t(number) / BlockSize;
  return index < m_blocks.size() ? m_blocks[index].get() : nullptr;
}

CXRefTable::SEntry CXRefTable::Lookup(int number) const {
  const SBlock* block = FindBlock(number);
  if (!block) return {};
  int i = number % BlockSize;
  return {block->type[i], block->field1[i], block->field2[i]};
}

CObjectPtr CXRefTable::GetObject(int number, int generation) {
  // The first transient object, 8388608, has index 0. The generation plays no part for these.
  if (number > MaxNumber) {
    const size_t index = number - MaxNumber - 1;
    return index < m_transients.size() ? m_transients[index].Get() : nullptr;
  }
  SEntry entry = Lookup(number);
  if (!entry.Exists()) return nullptr;
  // In a Compressed entry field2 is an index, so only InUse entries can be compared. In the error,
  // n1 is the generation asked for and n2 the one in the table.
  if (entry.type == InUse && int(entry.field2) != generation && m_owner->TakesAllMessages()) {
    auto* error = new CError(Code::WrongGeneration);
    error->SetProperty("n1", generation);
    error->SetProperty("n2", entry.field2);
    m_owner->Report(error);
  }
  return GetPlaceholder(number);
}

CObjectPtr CXRefTable::GetPlaceholder(int number) {
  SBlock& block = GetOrCreateBlock(number);
  if (!block.objects) block.objects = std::make_unique<SBlock::Object[]>(BlockSize);
  SBlock::Object& object = block.objects[number % BlockSize];
  if (!object) {
    --m_objectsUntilTrim;
    SEntry entry = Lookup(number);
    bool inUse = entry.type == InUse;
    // Only an InUse entry holds an offset and a generation; in a Compressed one the same fields
    // are a stream number and an index, which must not get into the object.
    object = new CIndirectObject(number, inUse ? entry.field2 : 0, m_owner, inUse ? int64_t(entry.field1) : 0,
                                 entry.type == Compressed ? 0 : NoObjectStream);
  }
  return object.Get();
}

void CXRefTable::SetEntry(int number, unsigned generation, uint64_t offset, int objectStream, unsigned index) {
  // An object said to lie in itself is ignored like a number out of range; to read it one would
  // have to read it first.
  if (number < 0 || number > MaxNumber || number == objectStream) return;
  SBlock& block = GetOrCreateBlock(number);
  int i = number % BlockSize;
  bool compressed = objectStream >= 0;
  generation = compressed ? 0 : std::min<unsigned>(generation, MaxGeneration);
  // A Deleted number was counted when it was first used. Setting 5, freeing it and setting it
  // again gives a count of 1.
  if (block.type[i] == Free) ++m_entryCount;
  block.type[i] = compressed ? Compressed : InUse;
  block.field1[i] = compressed ? objectStream : offset;
  block.field2[i] = compressed ? index : generation;

  CIndirectObject* object = block.objects ? block.objects[i].Get() : nullptr;
  if (!object) return;
  int64_t position = compressed ? 0 : int64_t(offset);
  // With an unchanged offset the value may stay. Compressed objects all have position 0, which
  // cannot show whether the stream or index changed, so they are unloaded each time.
  if (compressed || object->m_position != position) object->Unload();
  object->m_position = position;
  object->m_generation = static_cast<int>(generation);
  object->m_failedAt = 0;
}

void CXRefTable::SetFree(int number, unsigned generation, uint64_t nextFree) {
  if (number < 0 || number > MaxNumber) return;
  if (number == 0) m_isObject0Free = true;
  // The size grows even without a block: freeing number 1000 in an empty table makes it 1001.
  m_size = std::max(m_size, number + 1);
  SBlock* block = FindBlock(number);
  if (!block) return;  // long stretches of free numbers need no memory
  int i = number % BlockSize;
  // Free stays Free, since GetEntryCount counts the numbers that were ever in use. The object in
  // memory is left alone; emptying it is up to FreeObject.
  if (block->type[i] != Free) block->type[i] = Deleted;
  block->field1[i] = nextFree;
  block->field2[i] = generation;
}

int CXRefTable::GetObjectStreamNumber(int number) const {
  SEntry entry = Lookup(number);
  return entry.type == Compressed ? static_cast<int>(entry.field1) : -1;
}

int CXRefTable::GetIndex(int number) const {
  SEntry entry = Lookup(number);
  return entry.type == Compressed ? static_cast<int>(entry.field2) : -1;
}

bool CXRefTable::SetIndex(int number, unsigned index) {
  // Refuses stream number 0 as well as -1. Past this check the block must exist, because a
  // Compressed entry was found in it.
  if (GetObjectStreamNumber(number) < 1) return false;
  FindBlock(number)->field2[number % BlockSize] = index;
  return true;
}

void CXRefTable::FreeObject(int number) {
  if (number < 0 || number >= m_size) return;
  SetFree(number, 0, MaxGeneration);
  SBlock* block = FindBlock(number);
  if (!block || !block->objects) return;
  // The slot is emptied before the value goes, so a later GetPlaceholder makes a new object; the
  // local pointer keeps the old one alive meanwhile.
  if (const SBlock::Object object = std::move(block->objects[number % BlockSize])) {
    object->m_position = 0;
    object->ReleaseValue();
  }
}

CObjectPtr CXRefTable::CreateTransient(unsigned group) {
  // GetObject works the index out from the number, so transient objects must keep their places
  // until Clear.
  const int number = MaxNumber + 1 + static_cast<int>(m_transients.size());
  m_transients.emplace_back(new CIndirectObject(number, 0, m_owner, CIndirectObject::InMemory, group));
  return m_transients.back().Get();
}

std::vector<CObjectPtr> CXRefTable::GetDirtyObjects() const {
  std::vector<CObjectPtr> dirty;
  for (auto& block : m_blocks)
    for (int i = 0; block && block->objects && i < BlockSize; ++i)
      if (block->objects[i] && block->objects[i]->IsDirty()) dirty.emplace_back(block->objects[i].Get());
  return dirty;
}

void CXRefTable::UnloadAll() {
  for (auto& block : m_blocks)
    for (int i = 0; block && block->objects && i < BlockSize; ++i)
      if (block->objects[i]) block->objects[i]->Unload();
}

void CXRefTable::Trim() {
  constexpr int FewestBetweenTrims = 1024;
  if (m_objectsUntilTrim > 0) return;
  int kept = 0;
  for (auto& block : m_blocks) {
    if (!block || !block->objects) continue;
    const int keptBefore = kept;
    for (SBlock::Object& object : std::span(block->objects.get(), BlockSize)) {
      // A count of 1 is the table's own reference. An object that still has a value stays, even
      // when nobody else holds it.
      if (object && object->GetRefCount() == 1 && object->m_position >= 0 && !object->m_value) object = nullptr;
      if (object) ++kept;
    }
    if (kept == keptBefore) block->objects.reset();
  }
  // The pause grows with what was kept, so that a full pass stays cheap for each new object: 80000
  // kept objects give 1024 + 10000 = 11024 until the next one.
  m_objectsUntilTrim = FewestBetweenTrims + kept / 8;
}

}  // namespace PDF
