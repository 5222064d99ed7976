/*
 * Copies the PDF document of an FDF file into a temporary file and lays the annotations over its
 * pages on the way. The constructor sorts the annotations by page, Merge opens the source, and
 * Save runs the copy, in which FillPage handles one page at a time. There a CAnnotationList
 * decides which of the page's own annotations give way. A page takes its group out of
 * m_annotations, so a merger serves for one copy.
 */
#include "interactive/fdf/merger.h"

#include <sys/stat.h>

#include <map>

#include "bse/file/file_stream.h"
#include "bse/net/http_client.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/catalog/file_spec.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace FDF {

namespace {

constexpr char Component[] = "FDF File";

// The annotations of one page while others are merged in.
class CAnnotationList {
public:
  explicit CAnnotationList(const PDF::CObjectPtr& array) {
    for (int i = 0; array->IsArray() && i < array->GetSize(); ++i) {
      // emplace keeps the first of two annotations with the same name. One without a name is not
      // entered, so nothing can replace it.
      if (const BSE::CWString name = PDF::GetText(array[i]["NM"]); !name.IsEmpty()) m_byName.emplace(name, i);
      Put(m_list.size(), array[i]);
    }
  }

  // An annotation with a known name takes that slot, any other goes to the end. Its pop-up takes
  // the slot of the old one's pop-up, else a new one. With five in the list, a new annotation gets
  // slot 5 and its pop-up slot 6; a replacement that finds no old pop-up puts its own in slot 5. A
  // null pop-up empties its slot, which MakeArray skips, so the places in both maps stay right.
  void Merge(const PDF::CObjectPtr& annotation, const PDF::CObjectPtr& popup) {
    const auto named = m_byName.find(PDF::GetText(annotation["NM"]));
    const bool replaces = named != m_byName.end();
    const auto old = replaces ? m_byNumber.find(m_list[named->second]["Popup"]->GetObjNumber()) : m_byNumber.end();
    const size_t place = replaces ? named->second : m_list.size();
    const size_t popupPlace = old != m_byNumber.end() ? old->second : m_list.size() + !replaces;
    Put(place, annotation);
    // If the old annotation named itself as its pop-up, the two places are the same, and the
    // pop-up would overwrite the new annotation.
    if (popupPlace != place) Put(popupPlace, popup);
  }

  PDF::CObjectPtr MakeArray() const {
    const PDF::CObjectPtr array = PDF::MakeArray();
    for (const PDF::CObjectPtr& annotation : m_list)
      if (annotation) array->Add(annotation);
    return array;
  }

private:
  void Put(size_t place, const PDF::CObjectPtr& annotation) {
    if (place == m_list.size()) m_list.emplace_back();
    // What leaves the slot must not be found by its number any more.
    m_byNumber.erase(m_list[place]->GetObjNumber());
    m_list[place] = annotation;
    if (annotation->IsIndirect()) m_byNumber.emplace(annotation->GetObjNumber(), place);
  }

  std::vector<PDF::CObjectPtr> m_list;       // null where there is none any more
  std::map<BSE::CWString, size_t> m_byName;  // of those that the page came with
  std::unordered_map<int, size_t> m_byNumber;
};

// A device or a pipe holds no document, and even opening it might never end.
PDF::CStreamPtr OpenDocumentAt(const std::string& name) {
  struct stat status;
  if (!name.starts_with("http:") && (stat(name.c_str(), &status) != 0 || !S_ISREG(status.st_mode))) return nullptr;
  const PDF::CStreamPtr stream = BSE::OpenFileOrURL(name.c_str(), nullptr);
  // Reading a PDF file means jumping to its end and back, so the stream must be able to seek.
  return stream->IsValid() && stream->IsSeekable() ? stream : nullptr;
}

// With the FDF file at /a/data.fdf, the name b.pdf is tried as it is and then as /a/b.pdf. The
// second try needs a folder in the referrer's name.
PDF::CStreamPtr OpenReferenced(const std::string& name, const char* referrer) {
  if (name.empty()) return nullptr;
  if (PDF::CStreamPtr stream = OpenDocumentAt(name)) return stream;
  const std::string base = referrer ? referrer : "";
  const size_t folderEnd = base.find_last_of("/\\");
  if (name.starts_with("http://") || name.starts_with("https://") || folderEnd == base.npos) return nullptr;
  return OpenDocumentAt(base.substr(0, folderEnd + 1) + name);
}

}  // namespace

CMerger::CMerger(CFile* fdf) : CDocumentCopier(fdf->GetParentContext()), m_fdf(fdf) {
  GetSourceDocument()->SetAcceptFDF(false);  // it might name this one
  // FillPage still changes the copies, so they must not be written as soon as they are made.
  m_annotCopier.SetFlush(false);
  const PDF::CObjectPtr annotations = fdf->GetFDF()["Annots"];
  // Pop-ups are passed over here, as they come along with the annotation that names them.
  for (int i = 0; annotations->IsArray() && i < annotations->GetSize(); ++i)
    if (const PDF::CObjectPtr one = annotations[i]; one->IsDictionary() && !PDF::EqualsName(one["Subtype"], "Popup"))
      m_annotations[one["Page"]->GetIntegerValue()].push_back(one);
}

PDF::CStreamPtr CMerger::Merge(CFile* fdf, BSE::IStream* pdf, const PDF::CTextString& password) {
  CMerger merger(fdf);
  if (merger.OpenSource(pdf, password)) return merger.Save();
  BSE::Trace("E", Component, "Unable to open source file provided by the stream.");
  return nullptr;
}

PDF::CStreamPtr CMerger::Merge(CFile* fdf, const PDF::CTextString& password) {
  BSE::CWString written;
  if (const PDF::CFileSpec spec(fdf->GetFDF()["F"]); spec) spec.GetFileName(written);
  const std::string name(BSE::ToNarrow(written).GetView());
  CMerger merger(fdf);
  if (!merger.OpenSource(OpenReferenced(name, fdf->GetInputStream()->GetName()), password)) {
    BSE::Trace("E", Component, "Unable to open source file \"%s\" referenced from FDF file.", name.c_str());
    return nullptr;
  }
  const PDF::CStreamPtr merged = merger.Save();
  // Set last, so a failed merge leaves the name alone.
  if (merged) fdf->SetFileName(name.c_str());
  return merged;
}

PDF::CStreamPtr CMerger::Save() {
  BSE::CWorkLimit::AllowFor(GetSourceDocument()->GetInputLength());
  const PDF::CStreamPtr merged = new BSE::CTempFileStream;
  if (CopyDocument(merged) && merged->Rewind()) return merged;
  BSE::Trace("E", Component, "Unable to merge source and FDF file.");
  return nullptr;
}

// A page stays as it is written.
PDF::CObjectPtr CMerger::CopyPageEntry(const char* key, const PDF::CObjectPtr& value) {
  return OnDictionaryEntry(key, value);
}

bool CMerger::FillPage(int number, const PDF::CPage& source, PDF::CPage& page) {
  if (!CDocumentCopier::FillPage(number, source, page)) return false;
  // Pages count from 1 here and from 0 in the FDF file: page 1 looks for group 0.
  const auto found = m_annotations.find(number - 1);
  if (found == m_annotations.end()) return true;

  // The copier was made without files and needs both before the first Traverse.
  m_annotCopier.SetFiles(m_fdf, GetTargetFile());
  CAnnotationList list(page["Annots"]);
  for (const PDF::CObjectPtr& annotation : found->second) {
    const PDF::CObjectPtr copy = m_annotCopier.Traverse(annotation);
    const PDF::CObjectPtr popup = copy["Popup"]->IsDictionary() ? copy["Popup"] : nullptr;
    for (const PDF::CObjectPtr& part : {popup, copy}) {
      if (!part) continue;
      part->DeleteEntry("Page");
      part->AddEntry("P", page);
    }
    list.Merge(copy, popup);
  }
  page->AddEntry("Annots", list.MakeArray());
  m_annotations.erase(found);
  return true;
}

}  // namespace FDF
