// Portfolios of embedded files.
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "edit/creator/creator.h"
#include "pdf/catalog/embedded_file.h"
#include "pdf/library.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// A file may have a single value where ours has a list.
void AppendToList(const CObjectPtr& dictionary, const char* key, const CObjectPtr& value) {
  // A single value V becomes [V] before the new one is added, and a missing entry starts as an
  // empty array.
  CObjectPtr list = dictionary[key];
  if (!list->IsArray()) list = list ? MakeArray({list}) : MakeArray();
  dictionary->AddEntry(key, list);
  list->Add(value);
}

}  // namespace

// With an existing collection, version and mode have no effect.
CObjectPtr CCreator::CreateCollection(int version, int mode) {
  if (CObjectPtr existing = GetCatalog()["Collection"]; existing || !IsOpen()) return existing;
  SetVersion(version);
  m_collection = AddEntries(CreateObject(), {{"Type", MakeName("Collection")}});
  // CompleteCollection releases this lock, so entries can still be added until then.
  m_collection->Lock();
  // DetailsView writes no View entry, since details are the default in PDF.
  if (mode == TileView) m_collection->AddEntry("View", MakeName("T"));
  if (mode == DetailsNavigator || mode == TileNavigator) {
    const CObjectPtr layout = MakeName(mode == TileNavigator ? "T" : "D");
    m_collection->AddEntry("Navigator", MakeDictionary({{"Type", MakeName("Navigator")}, {"Layout", layout}}));
  }
  GetCatalog()->AddEntry("Collection", m_collection);
  SetModified();
  if (GetPageCount() > 1) {
    BSE::Trace("E", "Creator", "Creating a collection in a document that is not empty.");
    return m_collection;
  }
  return AddCoverPage() ? m_collection : nullptr;
}

// The page shows nothing: its content stream is a single space. Viewers that know no collections
// display it instead of the embedded files.
bool CCreator::AddCoverPage() {
  const CObjectPtr contents = CreateObject();
  contents->Encode(BSE::MakeObject<BSE::CMemoryStream>(" ", 1), nullptr, nullptr);
  CPage page = CreatePage();
  page.SetMediaBox(CPage::GetDefaultMediaBox());
  if (!AddPage(AddEntries(page, {{"Resources", MakeDictionary()}, {"Contents", contents}}))) return false;
  // PDF/A allows one profile for all output intents.
  if (!GetVersion().IsPdfA() || GetOutputIntentKind() != NoIntent) return true;
  const CStreamPtr profile = new BSE::CMemoryStream;
  // Writing leaves the stream at its end, hence the rewind. A failure here is not reported, as the
  // page itself has been added.
  if (CLibrary::GetInstance().WriteRGBProfile(profile) && profile->Rewind()) CreateOutputIntent(profile);
  return true;
}

bool CCreator::CompleteCollection() {
  // Taking the pointer out makes repeated calls harmless: Commit, Close and the destructor all
  // come here, and a later call finds null and answers true.
  const CObjectPtr collection = std::exchange(m_collection, nullptr);
  collection->Unlock();
  return !collection || collection->Flush(true);
}

// Looks in the catalog and not in m_collection, so a collection that was already in the file can
// be changed too.
CObjectPtr CCreator::GetCollectionToChange(const char* operation) {
  CObjectPtr collection = GetCatalog()["Collection"];
  if (!collection) {
    BSE::Trace("D", "PDF Creator", "%s(): No collection.", operation);
    return nullptr;
  }
  // A direct collection is stored inside the catalog, so it is the catalog that must be written
  // again.
  if (!collection->IsIndirect()) GetCatalog()->SetDirty(true);
  SetModified();
  return collection;
}

bool CCreator::SetInitialDocument(CEmbeddedFile* file) {
  const CObjectPtr collection = file ? GetCollectionToChange("SetInitialDocument") : nullptr;
  if (!collection || collection["D"]) return false;
  // D refers to the file by its name among the embedded files, so the file needs a name first.
  if (file->GetNames().empty()) {
    BSE::Trace("D", "PDF Creator", "Add embedded file before setting as initial document.");
    if (!AddEmbeddedFile(file) || file->GetNames().empty()) return false;
  }
  collection->AddEntry("D", MakeString(file->GetNames().front()));
  return true;
}

bool CCreator::AddSchemaField(const BSE::WChar* name, unsigned kind, int sortOrder, bool visible) {
  // In the order of ESchemaField, which indexes it: Number is 2 and gives "N". An unknown kind
  // becomes text, "S".
  static constexpr char Subtypes[][16] = {
      "S", "D", "N", "F", "Desc", "ModDate", "CreationDate", "Size", "CompressedSize"};
  const CObjectPtr collection = name ? GetCollectionToChange("AddSchemaField") : nullptr;
  if (!collection) return false;
  const BSE::CString key = BSE::WideToUtf8(name);
  // O numbers the fields in the order of the calls: 0, 1, 2. A visible field gets no V, as true is
  // its default.
  ProvideDictionary(collection, "Schema", {{"Type", MakeName("CollectionSchema")}})
      ->AddEntry(key, MakeDictionary({{"Type", MakeName("CollectionField")},
                                      {"Subtype", MakeName(Subtypes[kind < std::size(Subtypes) ? kind : 0])},
                                      {"N", MakeTextString(name)},
                                      {"O", MakeInteger(m_schemaFieldCount++)},
                                      {"V", visible ? nullptr : MakeBoolean(false)}}));
  if (sortOrder == Unsorted) return true;
  const CObjectPtr sort = ProvideDictionary(collection, "Sort", {{"Type", MakeName("CollectionSort")}});
  // S and A run in parallel, so both must grow together. Sorting by "a" ascending, then "b"
  // descending, gives S [a b] and A [true false].
  AppendToList(sort, "S", MakeName(key.GetData()));
  AppendToList(sort, "A", MakeBoolean(sortOrder == Ascending));
  return true;
}

}  // namespace PDF
