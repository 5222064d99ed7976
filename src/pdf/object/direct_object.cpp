/*
 * Implements the objects that carry their own value, above all the lookup in arrays and
 * dictionaries. Reading access is charged to the work limit before the answer is given, while
 * changes go through without that basic charge. A dictionary keeps its entries in a vector whose
 * positions never shift; deletion leaves a hole, and a hash index over the positions joins in once
 * there are more than 16 entries, holes included.
 */
#include "pdf/object/direct_object.h"

#include <algorithm>
#include <cstring>
#include <functional>

#include "bse/text/convert.h"
#include "bse/work_limit.h"

namespace PDF {

static constexpr int ElementWork = 10, EntryWork = 20, BytesForWork = 4;

// A cast outside the range of int64_t is undefined, so the bound lies a little below 2^63, about
// 9.223e18; what reaches it gets the end of the range. NaN fails every comparison and ends at 0.
int64_t CutToInteger(double value) {
  constexpr double Largest = 9.2e18;
  if (value > -Largest && value < Largest) return static_cast<int64_t>(value);
  return value > 0 ? INT64_MAX : value < 0 ? INT64_MIN : 0;
}

int64_t CRealObject::GetIntegerValue() const { return CutToInteger(m_value); }

// What is asked for a string is mostly to copy, convert or compare all of it.
const CString& CStringObject::GetStringValue() const {
  BSE::CWorkLimit::SpendOnStep(m_value.GetLength() / BytesForWork);
  return m_value;
}

CNameObject::CNameObject(const BSE::WChar* text) {
  if (!text) return;
  // The first call only measures, the second converts. If that fails, the name stays as it was
  // constructed.
  std::string utf8(BSE::Utf16ToUtf8(text, -1, nullptr, 0), '\0');
  if (!utf8.empty() && BSE::Utf16ToUtf8(text, -1, utf8.data(), utf8.size())) m_value = utf8.c_str();
}

// Whoever asks for a name may keep a copy, and any number may ask for the same one.
static const char* LendName(const char* name, size_t length) {
  constexpr size_t UsualLength = 8192;
  // A name of 8192 bytes costs nothing; from 8193 on its length is charged each time it is asked
  // for.
  if (length > UsualLength) [[unlikely]] {
    BSE::CWorkLimit::RequireRoomFor(length);
    BSE::CWorkLimit::TakeRoom(length);
  }
  return name;
}

const char* CNameObject::GetName() const { return LendName(m_value.GetText(), m_value.GetLength()); }

// Arrays.

CObjectPtr CArrayObject::operator[](int index) const {
  // Charged even when the index is out of range. A negative index turns into a huge size_t and so
  // gives null too.
  BSE::CWorkLimit::SpendOnStep(ElementWork);
  return size_t(index) < m_elements.size() ? m_elements[index] : CObjectPtr();
}

void CArrayObject::SetAt(int index, const CObjectPtr& value) {
  if (size_t(index) < m_elements.size()) m_elements[index] = value;
}

void CArrayObject::SetSize(int size) { m_elements.resize(std::max(size, 0)); }

// The new element is null until SetAt fills it. An index equal to the size appends.
void CArrayObject::Insert(int index) {
  if (size_t(index) <= m_elements.size()) m_elements.insert(m_elements.begin() + index, CObjectPtr());
}

void CArrayObject::Delete(int index) {
  if (size_t(index) < m_elements.size()) m_elements.erase(m_elements.begin() + index);
}

// Dictionaries.

static constexpr size_t LongDictionary = 16;

// Gives the position of a live entry, or -1. A hole may still carry the same key, so the used flag
// is checked as well.
int CDictionaryObject::Find(const char* key) const {
  if (!key) return -1;
  std::string_view text(key);
  if (m_index.empty()) {
    for (size_t i = 0; i < m_entries.size(); ++i)
      if (m_entries[i].key == text && m_entries[i].used) return static_cast<int>(i);
    return -1;
  }
  // Names may be chosen so that they all fall on one place. Adding one costs about as much as looking for it.
  constexpr int FarAway = 64, CollisionWork = 10;
  // The index has 128, 512, 2048 and so on places, always a power of two, so the mask wraps the
  // search around. It is at most half full, so a free place ends every search.
  const size_t mask = m_index.size() - 1, first = std::hash<std::string_view>()(text);
  for (size_t place = first;; ++place) {
    const int position = m_index[place & mask];
    const bool isFound = position >= 0 && m_entries[position].key == text && m_entries[position].used;
    // Deleted entries are stepped over like foreign ones, for the key may lie behind them.
    if (position >= 0 && !isFound) continue;
    if (place - first > FarAway) BSE::CWorkLimit::SpendOnStep((place - first) * CollisionWork);
    return position;
  }
}

int CDictionaryObject::Ask(const char* key) const {
  // The key "Length" costs 20 + 6 / 4 = 21.
  BSE::CWorkLimit::SpendOnStep(EntryWork + (key ? strlen(key) : 0) / BytesForWork);
  return Find(key);
}

CObjectPtr CDictionaryObject::operator[](const char* key) const {
  int position = Ask(key);
  return position < 0 ? CObjectPtr() : m_entries[position].value;
}

// An entry that holds a null value counts as absent, as it does in GetNext.
int CDictionaryObject::GetIndex(const char* key) const {
  int position = Ask(key);
  return position >= 0 && m_entries[position].value ? position : -1;
}

// Starts from -1; other positions outside the entries give the end. Holes are skipped because
// their value is null.
int CDictionaryObject::GetNext(int position) const {
  int end = GetEnd();
  if (position < -1 || position >= end) return end;
  do ++position;
  while (position < end && !m_entries[position].value);
  return position;
}

// The text belongs to the entry, and AddEntry may move it, so the pointer must not be kept across
// that call.
const char* CDictionaryObject::GetKey(int position) const {
  if (size_t(position) >= m_entries.size() || !m_entries[position].used) return nullptr;
  return LendName(m_entries[position].key.c_str(), m_entries[position].key.size());
}

CObjectPtr CDictionaryObject::GetValue(int position) const {
  BSE::CWorkLimit::SpendOnStep(EntryWork);
  return size_t(position) < m_entries.size() ? m_entries[position].value : CObjectPtr();
}

// A known key keeps its position and only changes its value. A new one goes to the end, even if a
// hole once had that key.
int CDictionaryObject::AddEntry(const char* key, const CObjectPtr& value) {
  if (!key) return -1;
  int position = Find(key);
  if (position >= 0) {
    m_entries[position].value = value;
    return position;
  }
  if (m_entries.empty()) m_entries.reserve(4);
  position = GetEnd();
  m_entries.push_back({value, key, true});
  ++m_count;

  // The 17th entry creates an index of 128 places, the 65th enlarges it to 512. The older entries
  // are put in again here, the new one below.
  if (m_entries.size() * 2 > m_index.size() && m_entries.size() > LongDictionary) {
    m_index.assign(m_index.empty() ? LongDictionary * 8 : m_index.size() * 4, -1);
    for (int i = 0; i < position; ++i) AddToIndex(i);
  }
  if (!m_index.empty()) AddToIndex(position);
  return position;
}

void CDictionaryObject::AddToIndex(int position) {
  size_t mask = m_index.size() - 1, place = std::hash<std::string_view>()(m_entries[position].key);
  while (m_index[place & mask] >= 0) ++place;
  m_index[place & mask] = position;
}

void CDictionaryObject::DeleteEntry(const char* key) {
  int position = Find(key);
  if (position < 0) return;
  m_entries[position].value = nullptr;
  // The place in the index stays taken: freeing it would cut off keys that were placed beyond it.
  m_entries[position].used = false;
  --m_count;
}

// Placeholders of a signature.

CContentsObject::CContentsObject(int byteCount) : CStringObject(CString()), m_size(2 * int64_t(byteCount) + 2) {
  // Each byte is written as two digits: 100 bytes need 202 characters with the brackets.
  m_value.SetLength(byteCount);
}

CByteRangeObject::CByteRangeObject(CContentsObject* contents) : m_contents(contents) {
  // The widest numbers reserve the room.
  for (int value : {0, INT32_MAX, INT32_MAX, INT32_MAX}) Add(new CIntegerObject(value));
}

}  // namespace PDF
