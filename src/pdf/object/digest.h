// Fingerprints of objects: of what they say (CObjectDigestComputer), or just of how they are written (CObjectHasher).
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "bse/system/hash.h"
#include "pdf/object/traverser.h"

namespace PDF {

// What is known of the digest of one numbered object.
struct SDigestRecord {
  static constexpr uint32_t NotComputed = UINT32_MAX;

  // For sorting: negative, 0 or positive. Records without a digest come last.
  static int CompareNumbers(const SDigestRecord& a, const SDigestRecord& b);
  static int CompareDigests(const SDigestRecord& a, const SDigestRecord& b);

  uint32_t number = 0;
  uint32_t state = NotComputed;
  uint32_t digest = 0;  // the first bytes of its MD5
};

// Records of the objects of one file. Sorted by digest, those of equal objects stand together.
class CDigestRecordList {
public:
  CDigestRecordList(CFile& file, std::vector<SDigestRecord> records) : m_file(file), m_records(std::move(records)) {}

  void Sort(int (*compare)(const SDigestRecord&, const SDigestRecord&));

  int GetBegin() const { return 0; }
  int GetNext(int index) const { return index + 1; }
  int GetCount() const { return static_cast<int>(m_records.size()); }
  const SDigestRecord& GetRecord(int index) const { return m_records[index]; }
  CObjectPtr GetObject(int index) const;  // null outside the list

private:
  CFile& m_file;
  std::vector<SDigestRecord> m_records;
};

// Traverse feeds an object and all that it leads to into a hash function, in a form that depends neither on object
// numbers, nor on the order of keys, nor on "Name" entries. Each numbered object is read once.
class CObjectDigestComputer : public CObjectTraverser {
public:
  virtual ~CObjectDigestComputer() = default;
  void SetHashFunction(BSE::CHashFunction* hash) { m_hash = hash; }  // null: only the records are filled

protected:
  virtual SDigestRecord& GetRecord(int number) = 0;

  CObjectPtr OnNull(const CObjectPtr& object) override;
  CObjectPtr OnBoolean(const CObjectPtr& object) override;
  CObjectPtr OnInteger(const CObjectPtr& object) override;
  CObjectPtr OnReal(const CObjectPtr& object) override;
  CObjectPtr OnString(const CObjectPtr& object) override;
  CObjectPtr OnName(const CObjectPtr& object) override;
  CObjectPtr OnDictionary(const CObjectPtr& object) override;
  CObjectPtr OnArray(const CObjectPtr& object) override;
  CObjectPtr OnStream(const CObjectPtr& object) override;
  CObjectPtr OnIndirect(const CObjectPtr& object) override;

private:
  void Feed(std::string_view bytes);
  void Feed(std::string_view tag, uint32_t value);
  void ComputeRecords(const CObjectPtr& first);
  std::vector<CObjectPtr> GetReferences(const CObjectPtr& object);
  void ComputeRecord(const CObjectPtr& object);

  BSE::CHashFunction* m_hash = nullptr;
  std::vector<CObjectPtr>* m_references = nullptr;  // while set, numbered objects are only noted
};

// A key for caches within one document. References count by their number, so it is cheap.
class CObjectHasher final : public CObjectTraverser {
public:
  // 32 hexadecimal digits. For what a numbered object holds, pass its value.
  std::string GetHash(const CObjectPtr& object);

  CObjectPtr Traverse(const CObjectPtr& object) override;

private:
  CObjectPtr OnDictionaryEntry(const char* key, const CObjectPtr& value) override;
  template <class T>
  void Feed(std::string_view tag, T value);
  void FeedText(std::string_view tag, std::string_view text);

  BSE::CHashMD5 m_md5;
};

}  // namespace PDF
