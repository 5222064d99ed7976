/*
 * Computes two kinds of fingerprint by walking objects and feeding tagged bytes into a hash
 * function. The digest computer replaces each reference by the digest of the object it leads to,
 * which it keeps in a record, so equal content gives equal digests under different numbers. It
 * works in two passes for each numbered object: one gathers the references, the next hashes the
 * value once those are done. The hasher stays within one object and feeds references as plain
 * numbers. The record list sorts the finished records, so that objects with equal digests become
 * neighbours.
 */
#include "pdf/object/digest.h"

#include <algorithm>
#include <cstring>

#include "bse/text/cstring.h"
#include "bse/text/digits.h"
#include "pdf/file/file.h"
#include "pdf/object/string.h"

namespace PDF {

// The unsigned difference is read as a signed one: 3 and 5 give -2. This orders rightly as long as
// the numbers lie less than 2^31 apart.
int SDigestRecord::CompareNumbers(const SDigestRecord& a, const SDigestRecord& b) {
  return static_cast<int>(a.number - b.number);
}

// The rank has 64 bits so that a missing digest comes after even the largest 32-bit one. Ranks are
// compared, not subtracted, as their difference may not fit an int.
int SDigestRecord::CompareDigests(const SDigestRecord& a, const SDigestRecord& b) {
  auto rank = [](const SDigestRecord& record) -> uint64_t {
    return record.state == NotComputed ? UINT64_MAX : record.digest;
  };
  return (rank(a) > rank(b)) - (rank(a) < rank(b));
}

// Stable: sorted by number first and by digest afterwards, objects with equal digests stay in the
// order of their numbers.
void CDigestRecordList::Sort(int (*compare)(const SDigestRecord&, const SDigestRecord&)) {
  std::ranges::stable_sort(m_records, [compare](const auto& a, const auto& b) { return compare(a, b) < 0; });
}

CObjectPtr CDigestRecordList::GetObject(int index) const {
  return size_t(index) < m_records.size() ? m_file.GetObject(static_cast<int>(m_records[index].number)) : nullptr;
}

// What objects say.

void CObjectDigestComputer::Feed(std::string_view bytes) {
  // Without a hash function nothing is fed, which lets GetReferences use the same walk.
  if (m_hash && !bytes.empty()) m_hash->Update(bytes.data(), bytes.size());
}

void CObjectDigestComputer::Feed(std::string_view tag, uint32_t value) {
  Feed(tag);
  Feed({reinterpret_cast<const char*>(&value), sizeof value});
}

CObjectPtr CObjectDigestComputer::OnNull(const CObjectPtr& object) {
  Feed("null");
  return object;
}

CObjectPtr CObjectDigestComputer::OnBoolean(const CObjectPtr& object) {
  Feed("bool", object->GetBooleanValue() ? UINT32_MAX : 0);
  return object;
}

// Shares its tag with OnReal, so a real number that is formatted to the same text counts as equal.
CObjectPtr CObjectDigestComputer::OnInteger(const CObjectPtr& object) {
  Feed("num" + std::to_string(object->GetIntegerValue()));
  return object;
}

CObjectPtr CObjectDigestComputer::OnReal(const CObjectPtr& object) {
  char text[100];
  Feed("num");
  Feed(BSE::FormatReal(text, sizeof text, -1, -1, object->GetRealValue()));
  return object;
}

CObjectPtr CObjectDigestComputer::OnString(const CObjectPtr& object) {
  Feed("string");
  Feed(object->GetStringValue().GetView());
  return object;
}

CObjectPtr CObjectDigestComputer::OnName(const CObjectPtr& object) {
  Feed("name");
  Feed(object->GetName());
  return object;
}

CObjectPtr CObjectDigestComputer::OnStream(const CObjectPtr& object) {
  Feed("stream");
  // The data is not even asked for when there is no hash function, so gathering references reads
  // no streams.
  if (CStreamPtr data = m_hash ? object->GetDataStream() : nullptr; data && data->Rewind())
    m_hash->UpdateFromStream(data, -1);
  Feed("endstream");
  return object;
}

CObjectPtr CObjectDigestComputer::OnArray(const CObjectPtr& object) {
  Feed("array", object->GetSize());
  return CObjectTraverser::OnArray(object);
}

CObjectPtr CObjectDigestComputer::OnDictionary(const CObjectPtr& object) {
  std::vector<std::string_view> keys;
  // The views point at whole C strings held by the dictionary, which is why key.data() can serve
  // as a key below.
  for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
    if (strcmp(object->GetKey(i), "Name") != 0) keys.push_back(object->GetKey(i));
  std::ranges::sort(keys);
  Feed("dict", static_cast<uint32_t>(keys.size()));
  for (std::string_view key : keys) {
    Feed("entry");
    Feed(key);
    Traverse(object[key.data()]);
  }
  return object;
}

// While references are gathered, the object is only noted. Otherwise its record is completed first
// and its digest fed. When called from within ComputeRecord, the references were all entered
// before, so ComputeRecords returns at once and does not recurse.
CObjectPtr CObjectDigestComputer::OnIndirect(const CObjectPtr& object) {
  if (m_references) {
    m_references->push_back(object);
    return object;
  }
  ComputeRecords(object);
  Feed("obj", GetRecord(object->GetObjNumber()).digest);
  return object;
}

// Depth first, on a stack of its own: chains of objects are too long for recursion. In a ring the object that was
// entered first counts with the digest it had before.
void CObjectDigestComputer::ComputeRecords(const CObjectPtr& first) {
  struct SStep {
    CObjectPtr object;
    std::vector<CObjectPtr> references;
    size_t next = 0;
  };
  std::vector<SStep> path;
  // Takes the object by value, because push_back may move the steps, and with them the reference
  // it came from.
  auto enter = [&](CObjectPtr object) {
    SDigestRecord& record = GetRecord(object->GetObjNumber());
    if (record.state != SDigestRecord::NotComputed) return;
    // Marked before its references are followed, which ends rings. With 5 and 6 referring to each
    // other and 5 entered first, 6 is computed with the old digest of 5, then 5 with the new one
    // of 6.
    record.state = record.number = object->GetObjNumber();
    path.push_back({object, GetReferences(object)});
  };
  for (enter(first); !path.empty();) {
    if (SStep& step = path.back(); step.next < step.references.size()) {
      enter(step.references[step.next++]);
    } else {
      ComputeRecord(step.object);
      path.pop_back();
    }
  }
}

std::vector<CObjectPtr> CObjectDigestComputer::GetReferences(const CObjectPtr& object) {
  std::vector<CObjectPtr> references;
  // The hash function is put aside so that this walk adds nothing to a hash that is under way.
  BSE::CHashFunction* outer = std::exchange(m_hash, nullptr);
  m_references = &references;
  Traverse(object->GetValueObject());
  m_references = nullptr;
  m_hash = outer;
  return references;
}

void CObjectDigestComputer::ComputeRecord(const CObjectPtr& object) {
  // Each object gets a hash of its own; the outer one, which may be half fed, is put back before
  // the digest is used.
  BSE::CHashMD5 md5;
  BSE::CHashFunction* outer = std::exchange(m_hash, &md5);
  Traverse(object->GetValueObject());
  if (CObjectPtr stream = object->GetStreamObject()) Traverse(stream);
  m_hash = outer;
  unsigned char digest[BSE::SMD5::DigestSize];
  md5.Final(digest);
  // Only 4 bytes of the MD5 are kept, so different objects can share a digest.
  memcpy(&GetRecord(object->GetObjNumber()).digest, digest, sizeof(uint32_t));
  object->Unload();
}

// How objects are written.

template <class T>
void CObjectHasher::Feed(std::string_view tag, T value) {
  // Feeds the bytes of the value as they lie in memory, so the type counts too: a char adds one
  // byte, an int64_t eight.
  m_md5.Update(tag.data(), tag.size());
  m_md5.Update(&value, sizeof value);
}

// The length comes first, so that "ab" and "c" differ from "a" and "bc".
void CObjectHasher::FeedText(std::string_view tag, std::string_view text) {
  Feed(tag, text.size());
  if (!text.empty()) m_md5.Update(text.data(), text.size());
}

// Keys, lengths and the ends of containers are part of it, so that no two structures feed the same bytes.
CObjectPtr CObjectHasher::Traverse(const CObjectPtr& object) {
  // Simple values and references end here, so rings cannot trap the walk. Unlike in the digest
  // computer, integers and reals have different tags. The rest goes through the base class,
  // between two marks.
  switch (object->GetType()) {
    case ObjBoolean:
      Feed("bool", object->GetBooleanValue() ? 't' : 'f');
      break;
    case ObjInteger:
      Feed("int", object->GetIntegerValue());
      break;
    case ObjReal:
      Feed("real", object->GetRealValue());
      break;
    case ObjString:
      FeedText("str", object->GetStringValue().GetView());
      break;
    case ObjName:
      FeedText("name", object->GetName());
      break;
    case ObjIndirect:
      Feed("ind", object->GetObjNumber());
      break;
    default:
      Feed("begin", object->GetType());
      CObjectTraverser::Traverse(object);
      Feed("end", object->GetType());
  }
  return object;
}

CObjectPtr CObjectHasher::OnDictionaryEntry(const char* key, const CObjectPtr& value) {
  FeedText("key", key);
  return Traverse(value);
}

std::string CObjectHasher::GetHash(const CObjectPtr& object) {
  // Starts afresh, so one hasher can be used for many objects in turn.
  m_md5.Init();
  Traverse(object);
  unsigned char digest[BSE::SMD5::DigestSize];
  m_md5.Final(digest);
  return BSE::ToHex(digest);
}

}  // namespace PDF
