#include "pdf/file/cross_reference_table.h"

#include <algorithm>

#include "bse/error_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

struct CXRefTable::SBlock {
  using Object = BSE::CObjectPtr<CIndirectObject>;

  uint64_t field1[BlockSize] = {};
  unsigned field2[BlockSize] = {};
  EType type[BlockSize] = {};
  std::unique_ptr<Object[]> objects;  // made when one of them is first asked for
};

CXRefTable::CXRefTable(CFile* owner) : m_pOwner(owner) {}

CXRefTable::~CXRefTable() { Clear(); }

void CXRefTable::Clear() {
  auto blocks = std::move(m_blocks);
  m_blocks.clear();
  m_nSize = 0;
  m_bObject0Free = false;
  // Values first: objects may hold each other in rings.
  for (auto& block : blocks)
    for (int i = 0; block && block->objects && i < BlockSize; ++i)
      if (block->objects[i]) block->objects[i]->ReleaseValue();
}

CXRefTable::SBlock& CXRefTable::GetOrCreateBlock(int number) {
  size_t index = number / BlockSize;
  if (index >= m_blocks.size()) m_blocks.resize(index + 1);
  if (!m_blocks[index]) m_blocks[index] = std::make_unique<SBlock>();
  m_nSize = std::max(m_nSize, number + 1);
  return *m_blocks[index];
}

CXRefTable::SEntry CXRefTable::Lookup(int number) const {
  size_t index = size_t(number) / BlockSize;
  if (number < 0 || number >= m_nSize) return {};
  if (index >= m_blocks.size() || !m_blocks[index]) return {Free, 0, 0};
  const SBlock& block = *m_blocks[index];
  int i = number % BlockSize;
  return {block.type[i], block.field1[i], block.field2[i]};
}

CIndirectObject* CXRefTable::FindObject(int number) const {
  size_t index = size_t(number) / BlockSize;
  if (number < 0 || index >= m_blocks.size() || !m_blocks[index] || !m_blocks[index]->objects) return nullptr;
  return m_blocks[index]->objects[number % BlockSize];
}

CObjectPtr CXRefTable::GetObject(int number, int generation) {
  SEntry entry = Lookup(number);
  if (entry.type != InUse && entry.type != Compressed) return nullptr;
  if (entry.type == InUse && int(entry.field2) != generation) {
    BSE::CErrorHandler* handler = m_pOwner->GetErrorHandler();
    if (handler && handler->GetThreshold() == 0) {
      auto* error = new CError(0x00410116);
      error->SetProperty("n1", generation);
      error->SetProperty("n2", entry.field2);
      BSE::ReportError(m_pOwner, error);
    }
  }
  SBlock& block = *m_blocks[number / BlockSize];
  if (!block.objects) block.objects = std::make_unique<SBlock::Object[]>(BlockSize);
  SBlock::Object& object = block.objects[number % BlockSize];
  if (!object) {
    bool inUse = entry.type == InUse;
    object = new CIndirectObject(number, inUse ? entry.field2 : 0, m_pOwner, inUse ? int64_t(entry.field1) : 0,
                                 inUse ? NoObjectStream : 0);
  }
  return object.Get();
}

void CXRefTable::SetEntry(int number, unsigned generation, uint64_t offset, int objectStream, unsigned index) {
  if (number < 0 || number > MaxNumber || number == objectStream) return;
  SBlock& block = GetOrCreateBlock(number);
  int i = number % BlockSize;
  bool compressed = objectStream >= 0;
  block.type[i] = compressed ? Compressed : InUse;
  block.field1[i] = compressed ? objectStream : offset;
  block.field2[i] = compressed ? index : generation;

  CIndirectObject* object = block.objects ? block.objects[i].Get() : nullptr;
  if (!object) return;
  int64_t position = compressed ? 0 : int64_t(offset);
  if (compressed || object->m_nPosition != position) {
    object->Unload();
    object->m_nPosition = position;
  }
}

void CXRefTable::SetFree(int number, unsigned generation, uint64_t nextFree) {
  if (number == 0) m_bObject0Free = true;
  if (number < 0 || number > MaxNumber) return;
  if (Lookup(number).type == Missing &&
      (size_t(number / BlockSize) >= m_blocks.size() || !m_blocks[number / BlockSize])) {
    m_nSize = number + 1;  // long stretches of free numbers need no memory
    return;
  }
  SBlock& block = GetOrCreateBlock(number);
  int i = number % BlockSize;
  block.type[i] = Free;
  block.field1[i] = nextFree;
  block.field2[i] = generation;
}

bool CXRefTable::SetIndex(int number, unsigned index) {
  SEntry entry = Lookup(number);
  if (entry.type != Compressed || entry.field1 < 1) return false;
  m_blocks[number / BlockSize]->field2[number % BlockSize] = index;
  return true;
}

int CXRefTable::GetObjectStreamNumber(int number) const {
  SEntry entry = Lookup(number);
  return entry.type == Compressed ? static_cast<int>(entry.field1) : -1;
}

int CXRefTable::GetIndex(int number) const {
  SEntry entry = Lookup(number);
  return entry.type == Compressed ? static_cast<int>(entry.field2) : -1;
}

void CXRefTable::FreeObject(int number) {
  if (number < 0 || number >= m_nSize) return;
  SBlock& block = GetOrCreateBlock(number);
  int i = number % BlockSize;
  if (block.objects) block.objects[i] = nullptr;
  block.type[i] = Free;
  block.field1[i] = 65535;
  block.field2[i] = 0;
}

template <class Function>
void CXRefTable::ForEachObject(Function function) {
  for (size_t b = 0; b < m_blocks.size(); ++b)
    for (int i = 0; m_blocks[b] && m_blocks[b]->objects && i < BlockSize; ++i)
      if (CObjectPtr object = m_blocks[b]->objects[i].Get()) function(m_blocks[b]->objects[i]);
}

bool CXRefTable::RemoveUnplaced() {
  bool removed = false, empty = true;
  for (auto& block : m_blocks)
    for (int i = 0; block && i < BlockSize; ++i) {
      if (block->type[i] == InUse && int64_t(block->field1[i]) < 0) {
        block->type[i] = Missing;
        removed = true;
      } else if (block->type[i] == InUse || block->type[i] == Compressed) {
        empty = false;
      }
    }
  if (removed) UnloadAll();
  return empty;
}

void CXRefTable::UnloadAll() {
  ForEachObject([](CIndirectObject* object) { object->Unload(); });
}

}  // namespace PDF
