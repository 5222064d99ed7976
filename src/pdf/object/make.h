// Short ways to make objects, for code that writes dictionaries:
//   MakeDictionary({{"Type", MakeName("Group")}, {"I", MakeBoolean(true)}, {"CS", space}})
#pragma once

#include <initializer_list>
#include <span>

#include "pdf/object/direct_object.h"

namespace PDF {

inline CObjectPtr MakeBoolean(bool value) { return new CBooleanObject(value); }
inline CObjectPtr MakeInteger(int64_t value) { return new CIntegerObject(value); }
inline CObjectPtr MakeReal(double value) { return new CRealObject(value); }
inline CObjectPtr MakeName(const char* text) { return new CNameObject(text); }
inline CObjectPtr MakeName(const BSE::WChar* text) { return new CNameObject(text); }
inline CObjectPtr MakeString(const CString& bytes) { return new CStringObject(bytes); }
inline CObjectPtr MakeTextString(const BSE::WChar* text) { return MakeString(CTextString(text)); }
inline CObjectPtr MakeTextString(const char* utf8) { return MakeString(CTextString(utf8)); }

CObjectPtr MakeArray(std::initializer_list<CObjectPtr> elements = {});
// Answers the array, which may be a numbered object that has no value yet.
CObjectPtr AddElements(const CObjectPtr& array, std::initializer_list<CObjectPtr> elements);
CObjectPtr MakeRealArray(std::span<const double> values);
CObjectPtr MakeIntegerArray(std::initializer_list<int64_t> values);

// Entries are added in their order; those with a null value are left out.
using CEntries = std::initializer_list<std::pair<const char*, CObjectPtr>>;
CObjectPtr MakeDictionary(CEntries entries = {});
// Answers the dictionary, which may be a numbered object that has no value yet.
CObjectPtr AddEntries(const CObjectPtr& dictionary, CEntries entries);
// Adds the entries of `source`, if that is a dictionary or stream, and answers `dictionary`. The values are shared.
CObjectPtr AddEntriesOf(const CObjectPtr& dictionary, const CObjectPtr& source);
// Null deletes it.
void SetOrDeleteEntry(const CObjectPtr& dictionary, const char* key, const CObjectPtr& value);

// The dictionary or the array under a key, ready to be changed; anything else there is replaced by a new one. Unless it
// is a numbered object, the owner is marked. An owner that is direct must itself have been provided in this way.
CObjectPtr ProvideDictionary(const CObjectPtr& owner, const char* key, CEntries whenNew = {});
CObjectPtr ProvideArray(const CObjectPtr& owner, const char* key);

// A new numbered object of the file with this value; null when the file has no number left.
CObjectPtr MakeNumbered(CFile& file, const CObjectPtr& value);

// Replaces the data of a numbered object, compressing them at once: their source need not last until it is written. A
// stream is read from its start.
[[nodiscard]] bool StoreDeflated(const CObjectPtr& object, BSE::IStream& data);
[[nodiscard]] bool StoreDeflated(const CObjectPtr& object, const void* bytes, size_t count);

}  // namespace PDF
