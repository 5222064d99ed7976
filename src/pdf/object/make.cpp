/*
 * Builds arrays and dictionaries, changes entries in place and stores compressed data. The
 * functions work through the CObject interface, so a numbered object can stand where a direct one
 * does and marks itself when changed. Direct objects cannot, which is why the Provide functions
 * mark the owner.
 */
#include "pdf/object/make.h"

#include "bse/stream/copy_in_blocks.h"
#include "pdf/file/file.h"

namespace PDF {

CObjectPtr MakeArray(std::initializer_list<CObjectPtr> elements) { return AddElements(new CArrayObject, elements); }

CObjectPtr AddElements(const CObjectPtr& array, std::initializer_list<CObjectPtr> elements) {
  // Null elements are added too, unlike null entries in AddEntries.
  for (const CObjectPtr& element : elements) array->Add(element);
  return array;
}

CObjectPtr MakeRealArray(std::span<const double> values) {
  CObjectPtr array = new CArrayObject;
  for (double value : values) array->Add(MakeReal(value));
  return array;
}

CObjectPtr MakeIntegerArray(std::initializer_list<int64_t> values) {
  CObjectPtr array = new CArrayObject;
  for (int64_t value : values) array->Add(MakeInteger(value));
  return array;
}

CObjectPtr MakeDictionary(CEntries entries) { return AddEntries(new CDictionaryObject, entries); }

CObjectPtr AddEntries(const CObjectPtr& dictionary, CEntries entries) {
  for (const auto& [key, value] : entries)
    if (value) dictionary->AddEntry(key, value);
  return dictionary;
}

CObjectPtr AddEntriesOf(const CObjectPtr& dictionary, const CObjectPtr& source) {
  if (!source->IsDictionary()) return dictionary;
  for (int i = source->GetBegin(); i != source->GetEnd(); i = source->GetNext(i))
    dictionary->AddEntry(source->GetKey(i), source->GetValue(i));
  return dictionary;
}

void SetOrDeleteEntry(const CObjectPtr& dictionary, const char* key, const CObjectPtr& value) {
  if (value)
    dictionary->AddEntry(key, value);
  else
    dictionary->DeleteEntry(key);
}

static CObjectPtr GetEntryToChange(const CObjectPtr& owner, const char* key) {
  CObjectPtr entry = owner[key];
  // A numbered entry marks itself when it is changed. A direct one is written as part of its
  // owner, so the owner has to be marked or the change would be lost.
  if (!entry->IsIndirect()) owner->SetDirty(true);
  return entry;
}

CObjectPtr ProvideDictionary(const CObjectPtr& owner, const char* key, CEntries whenNew) {
  // A missing entry answers as the null object and so counts as the wrong kind. A reference to
  // something else is replaced in the owner; the object it led to stays as it was.
  if (!owner[key]->IsDictionary()) owner->AddEntry(key, MakeDictionary(whenNew));
  return GetEntryToChange(owner, key);
}

CObjectPtr ProvideArray(const CObjectPtr& owner, const char* key) {
  if (!owner[key]->IsArray()) owner->AddEntry(key, MakeArray());
  return GetEntryToChange(owner, key);
}

CObjectPtr MakeNumbered(CFile& file, const CObjectPtr& value) {
  CObjectPtr object = file.CreateObject();
  // Without a number left this call lands on the null object, which ignores it, and null is
  // returned.
  object->SetValueObject(value);
  return object;
}

bool StoreDeflated(const CObjectPtr& object, BSE::IStream& data) {
  const CStreamPtr encoder = object->OnGetEncodeFilter("FlateDecode", nullptr);
  // The order matters: the source is rewound before copying, and Finish comes only after all data
  // went through. A direct object gives no encoder, hence false.
  return encoder && data.Rewind() && BSE::CopyInBlocks(data, *encoder) && encoder->Finish();
}

bool StoreDeflated(const CObjectPtr& object, const void* bytes, size_t count) {
  const CStreamPtr encoder = object->OnGetEncodeFilter("FlateDecode", nullptr);
  return encoder && encoder->WriteAll(static_cast<const unsigned char*>(bytes), count) && encoder->Finish();
}

}  // namespace PDF
