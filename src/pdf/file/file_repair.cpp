// Damaged files. The whole file is searched once; what was found then replaces the cross references, or single entries
// of them as these turn out to be wrong.
#include <algorithm>
#include <unordered_set>

#include "bse/system/trace.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/object_search.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

namespace {

// Of each kind of place that may lead to the catalog, only the last ones are looked at.
constexpr size_t MostCandidates = 32;

template <class T>
std::vector<T> NewestOf(const std::vector<T>& candidates) {
  return {candidates.rbegin(), candidates.rbegin() + std::min(candidates.size(), MostCandidates)};
}

}  // namespace

SFoundObjects& CFile::GetFoundObjects() {
  if (!m_found) {
    BSE::Trace("E", "PDF File", "Recover XRef table.");
    m_found = std::make_unique<SFoundObjects>(this);
    CParser parser(this);
    SearchObjects(parser.GetScanner(), *m_found);
  }
  return *m_found;
}

// keep: the cross references stay, to be mended entry by entry. Else they are made anew. False without a catalog.
bool CFile::RecoverXRefTable(bool keep) {
  m_damage = keep ? std::max(m_damage, Damaged) : Rebuilt;
  GetFoundObjects();
  if (!keep) {
    // What stands before a header that lies far in may be the file itself. An update must count as other readers do.
    constexpr int64_t LastHeaderOffset = 1024;
    if (!m_source || m_headerOffset > LastHeaderOffset) m_headerOffset = 0;
    AdoptFoundObjects();
  }
  std::vector<CObjectPtr> roots = ReadFoundTrailers();
  if (!keep && CanDecrypt()) {
    IndexObjectStreams();
    AdoptFoundObjects();
  }
  m_table.UnloadAll();  // references that led nowhere may do so now
  XRefsChanged();
  if (ChooseRoot(roots)) return true;
  if (keep) return RecoverXRefTable(false);  // entries that are nonsense throughout hide the object streams
  ReportCode(m_trailer ? Code::NoRoot : Code::BadTrailer);
  return false;
}

bool CFile::RecoverObject(int number) {
  CXRefTable::SEntry entry = m_table.Lookup(number);
  if (m_isReadingSections || IsNewFile() || entry.type == CXRefTable::Deleted) return false;
  GetFoundObjects();
  // A reference to nothing is no reason to decode every object stream of a file.
  if (entry.Exists() || m_damage != Sound) IndexObjectStreams();
  if (!AdoptFoundObject(number)) return false;
  XRefsChanged();
  return true;
}

// Entries are mended as they are needed. Cross references that are written anew must be right throughout, since no
// reader will doubt them.
void CFile::CompleteXRefTable() {
  const CXRefTable& found = GetFoundObjects().table;
  IndexObjectStreams();
  for (int number = 1; number < std::max(m_table.GetSize(), found.GetSize()); ++number) {
    const CXRefTable::SEntry entry = m_table.Lookup(number);
    CXRefTable::SEntry seen = found.Lookup(number);
    if (seen.type == CXRefTable::InUse) seen.field1 -= m_headerOffset;
    if (entry.type == CXRefTable::Free)
      AdoptFoundObject(number);
    else if (entry.Exists() && entry != seen && !m_table.GetPlaceholder(number)->Load())
      m_table.FreeObject(number);
  }
  XRefsChanged();
}

// False when the search knows no other place for the object than the table does.
bool CFile::AdoptFoundObject(int number) {
  CXRefTable::SEntry found = m_found->table.Lookup(number), old = m_table.Lookup(number);
  if (found.type == CXRefTable::Compressed)
    m_table.SetEntry(number, 0, 0, static_cast<int>(found.field1), found.field2);
  else if (found.type == CXRefTable::InUse && int64_t(found.field1) >= m_headerOffset)
    m_table.SetEntry(number, found.field2, found.field1 - m_headerOffset);
  return m_table.Lookup(number) != old;
}

void CFile::AdoptFoundObjects() {
  for (int number = 1; number < m_found->table.GetSize(); ++number) AdoptFoundObject(number);
}

// An object as the search found it, apart from the table, whose own may be half read just now. Null unless it is a
// stream of that type.
CObjectPtr CFile::ReadFoundStream(int number, const char* type) {
  CXRefTable::SEntry entry = m_found->table.Lookup(number);
  int64_t position = int64_t(entry.field1) - m_headerOffset;
  if (entry.type != CXRefTable::InUse || position < 0) return nullptr;
  BSE::CObjectPtr<CIndirectObject> object(new CIndirectObject(CIndirectObject::FoundByPlace, this, position));
  object->m_number = number;
  object->m_generation = static_cast<int>(entry.field2);
  m_parser->ParseIndirectObject(object);
  return object->m_stream && EqualsName(object->m_value["Type"], type) ? object.Get() : nullptr;
}

// Adds the objects within object streams to those that were found. As ever, the later place in the file holds.
void CFile::IndexObjectStreams() {
  if (!CanDecrypt()) return;
  CXRefTable& found = m_found->table;
  auto getPosition = [&](int number) {
    CXRefTable::SEntry entry = found.Lookup(number);
    return entry.type == CXRefTable::Compressed ? found.Lookup(static_cast<int>(entry.field1)).field1 : entry.field1;
  };
  std::unordered_set<int> indexed;
  for (int streamNumber : std::exchange(m_found->objectStreams, {})) {
    CObjectPtr stream = indexed.insert(streamNumber).second ? ReadFoundStream(streamNumber, "ObjStm") : nullptr;
    if (!stream) continue;
    uint64_t position = getPosition(streamNumber);
    unsigned index = 0;
    CObjectStream objects(stream);
    for (int number : objects.GetObjNumbers()) {
      if (number > 0 && getPosition(number) <= position) found.SetEntry(number, 0, 0, streamNumber, index);
      ++index;
    }
    if (!objects.IsLoaded()) m_found->hasUnreadStreams = true;
  }
}

// Takes from the trailers what is not known yet, and returns the catalogs they name, the newest first. The dictionaries
// of cross-reference streams are trailers too.
std::vector<CObjectPtr> CFile::ReadFoundTrailers() {
  std::vector<CObjectPtr> roots;
  auto take = [&](const CObjectPtr& trailer) {
    if (!trailer) return;
    TakeTrailer(trailer);
    if (m_isOpen && !m_securityHandler) m_encrypt = nullptr;  // that has been settled
    if (m_id[0].IsEmpty()) TakeID(trailer);
    if (CObjectPtr root = trailer["Root"]) roots.push_back(root);
  };
  if (m_root) roots.push_back(m_root);
  for (int64_t position : NewestOf(m_found->trailers))
    if (m_parser->GetScanner().Seek(position)) take(m_parser->ParseTrailerDictionary());
  for (int number : NewestOf(m_found->xrefStreams)) take(GetDirect(ReadFoundStream(number, "XRef")));
  return roots;
}

// Prefers a catalog that leads to pages: one that a trailer names, else the last one in the file.
bool CFile::ChooseRoot(const std::vector<CObjectPtr>& named) {
  auto choose = [this](const CObjectPtr& root) {
    m_root = root;
    return true;
  };
  for (const CObjectPtr& root : named)
    if (IsUsableRoot(root)) return choose(root);
  // A trailer that names a number beyond all objects belongs to more than what is here.
  if (!m_found->trailers.empty() && !named.empty() && named.front()->GetObjNumber() >= m_found->table.GetSize())
    return false;
  if (CObjectPtr root = FindCatalog()) return choose(root);
  for (const CObjectPtr& root : named)
    if (root->IsDictionary()) return choose(root);
  return false;
}

CObjectPtr CFile::FindCatalog() {
  if (!CanDecrypt()) return nullptr;
  auto isCatalog = [this](const CObjectPtr& object) {
    return EqualsName(object["Type"], "Catalog") && IsUsableRoot(object);
  };
  for (int number : NewestOf(m_found->catalogs))
    if (CObjectPtr object = m_table.GetPlaceholder(number); isCatalog(object)) return object;
  IndexObjectStreams();
  for (int number = m_found->table.GetSize() - 1; number > 0; --number) {
    if (m_found->table.Lookup(number).type != CXRefTable::Compressed) continue;
    if (CObjectPtr object = m_table.GetPlaceholder(number); isCatalog(object)) return object;
  }
  return nullptr;
}

}  // namespace PDF
