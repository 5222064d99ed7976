/*
 * Gathers the specifications of all files a document carries, from the tree of attachments and
 * from annotations, and puts them in the order its collection asks for. Sort first derives one
 * column from the collection, then reads a key for each file, sorts by the keys and builds the
 * list again from the result. Since one specification may be found in several places, the key is
 * made so that repetitions end up side by side, where Sort drops them.
 */
#include "pdf/catalog/embedded_file_list.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

#include "bse/text/date.h"
#include "pdf/catalog/file_spec.h"
#include "pdf/document/document.h"
#include "pdf/document/embedded_file_stream.h"
#include "pdf/document/output_name_tree.h"
#include "pdf/document/page_tree.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Of a value that may be given once for each of several sort keys.
CObjectPtr FirstOf(const CObjectPtr& value) { return value->IsArray() ? value[0] : value; }

// The column to sort by. Only the first sort key of the collection is used, and without a usable
// one the order is by file name.
struct SSortColumn {
  enum EKind { Text, Date, Number };

  static SSortColumn Of(const CObjectPtr& collection) {
    const char* name = FirstOf(collection["Sort"]["S"])->GetName();
    const char* subtype = name && *name ? collection["Schema"][name]["Subtype"]->GetName() : nullptr;
    const std::string_view type = subtype ? subtype : "";
    // Columns of the collection's own keep their schema name, because their values are found under
    // it in CI.
    if (type == "S" || type == "D" || type == "N") return {name, type == "S" ? Text : type == "D" ? Date : Number};
    // Here the subtype serves as the name: whatever the column is called, the value stands under
    // ModDate or CreationDate in Params.
    if (type == "ModDate" || type == "CreationDate") return {subtype, Date};
    if (type == "Size") return {subtype, Number};
    return {type == "Desc" ? "Desc" : "F", Text};
  }

  CObjectPtr GetValue(const CObjectPtr& spec) const {
    if (name == "F") return spec["UF"] ? spec["UF"] : spec["F"];
    if (name == "Desc") return spec["Desc"];
    if (name != "ModDate" && name != "CreationDate" && name != "Size") return spec["CI"][name.c_str()];
    // The stream under UF is preferred, and F is asked only when there is none.
    const CObjectPtr stream = GetEmbeddedFileStream(spec, "UF");
    return (stream ? stream : GetEmbeddedFileStream(spec, "F"))["Params"][name.c_str()];
  }

  std::string name;
  EKind kind;
};

// Only the member that suits the column's kind is filled; the other is the same in all entries and
// doesn't affect the order. Equal values are then ordered by file name.
struct SSortEntry {
  SSortEntry(const CObjectPtr& spec, const SSortColumn& column) : spec(spec) {
    const CObjectPtr value = column.GetValue(spec);
    // A missing number sorts as 0.
    if (column.kind == SSortColumn::Number) number = GetReal(value, 0);
    if (column.kind == SSortColumn::Date) number = double(GetDate(value).GetTime());
    // Without a text the optional stays empty, which sorts before any text, even an empty one.
    if (column.kind == SSortColumn::Text && value->IsString()) text = GetText(value).GetView();
    BSE::CWString name;
    if (CFileSpec(spec).GetFileName(name)) fileName = name.GetView();
  }

  // The last makes neighbours of the entries of one file.
  auto GetKey() const { return std::tuple_cat(std::tie(text, number, fileName), std::tuple(spec->GetObjNumber())); }

  CObjectPtr spec;
  std::optional<std::u16string> text;
  double number = 0;
  std::u16string fileName;
};

}  // namespace

CEmbeddedFileList::CEmbeddedFileList(CDocument& document) {
  for (const auto& [key, spec] : document.GetEmbeddedFileTree().GetEntries()) Add(spec);
  for (int number = 1; number <= document.GetPageCount(); ++number) {
    const CObjectPtr annotations = document.GetPageTree()->PeekAtPage(number, "Annots");
    for (int i = 0; annotations->IsArray() && i < annotations->GetSize(); ++i) {
      const CObjectPtr spec = annotations[i]["FS"];
      spec->SetObjectStreamGroup(FileSpecObjectStream);
      // Without EF the annotation only refers to a file and carries none.
      if (spec["EF"]->IsDictionary()) Add(spec);
    }
  }
  Sort(document.GetCatalog()["Collection"]);
}

void CEmbeddedFileList::Sort(const CObjectPtr& collection) {
  if (m_specs.size() < 2) return;
  const SSortColumn column = SSortColumn::Of(collection);
  std::vector<SSortEntry> entries;
  for (const CObjectPtr& spec : m_specs) entries.emplace_back(spec, column);
  std::ranges::stable_sort(entries, [](const auto& a, const auto& b) { return a.GetKey() < b.GetKey(); });
  // Reversing the whole list also turns the file names around among equal values, but keeps
  // repetitions adjacent.
  if (!GetBoolean(FirstOf(collection["Sort"]["A"]), true)) std::ranges::reverse(entries);
  m_specs.clear();
  // If object 12 is both an attachment and an annotation's file, its two entries have equal keys
  // and stand together, so comparing with the last one added is enough to keep one.
  for (const SSortEntry& entry : entries)
    if (m_specs.empty() || m_specs.back() != entry.spec) Add(entry.spec);
}

}  // namespace PDF
