// Pages.
#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "edit/copy/document_copier.h"
#include "edit/copy/error_codes.h"
#include "edit/copy/list_copier.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"
#include "pdf/object/values.h"

namespace PDF {

// The remainder is taken in 64 bits before the sum, so a huge angle can't overflow: 2147483647 %
// 360 is 127, and with 270 added that is 397, normalized to 37.
static int AddAngles(int64_t first, int second) { return BSE::NormalizeDegrees(first % 360 + second); }

bool CDocumentCopier::CopyPages(int first, int last) {
  Prepare();
  // Only the firm request is refused here; linearizing when beneficial passes.
  if (m_flags.linearizes && m_targetDocument->GetConformanceCode() == CConformance::Pdf20)
    return Refuse(new CError(Code::CannotLinearizeVersion));
  const int count = m_sourceDocument->GetPageCount();
  if (count == 0) return Refuse(new CError(Code::NoPagesToCopy));
  if (first < 1 || first > count) return Refuse(new BSE::CError(Code::BadCopyArgument, "argument", "firstPage"));
  // In a document of three pages, 2 and 0 mean pages 2 to 3, while 3 and 2 are refused below.
  if (last < 1 || last > count) last = count;
  if (first > last) return Refuse(new BSE::CError(Code::BadCopyArgument, "argument", "lastPage"));
  if (!m_targetDocument->IsOpen()) return false;

  ReservePages(first, last);
  for (int number = first; number <= last; ++number)
    if (!CopyPage(number)) return false;
  return true;
}

// Links to pages of the range find their copies from now on.
void CDocumentCopier::ReservePages(int first, int last) {
  CBTree& tree = *m_sourceDocument->GetPageTree();
  tree.LoadAllPages();
  std::vector<int> numbers;
  for (int number = first; number <= last; ++number)
    if (const int object = tree.GetPage(number)->GetObjNumber()) numbers.push_back(object);
  // Forgets copies from an earlier run, so that this one makes new pages. It needs a loop of its
  // own: if each number were reset just before its copy is made, a page listed twice would lose
  // the copy reserved for its first listing.
  for (const int number : numbers) m_target->SetCopiedObjectNumber(m_source, number, 0);
  for (const int number : numbers) {
    bool created;
    // The lock keeps the still empty copy from being written before its page is filled. A page
    // listed twice is locked twice.
    m_target->GetOrCreateCopiedObject(m_source, number, created)->Lock();
  }
}

bool CDocumentCopier::CopyPage(int number) {
  Prepare();
  if (number < 1 || number > m_sourceDocument->GetPageCount() || !m_targetDocument->IsOpen()) return false;
  const CScopedPage source(m_sourceDocument->GetPage(number));  // one that the file lacks is reported, and empty
  if (m_flags.pagesAsForms) return CopyPageAsForm(source);
  CScopedPage page(NewPage(source));
  const bool isCopied = page && FillPage(number, source, page) && m_targetDocument->AddPage(page);
  m_source->GetXRefTable().Trim();
  m_target->GetXRefTable().Trim();
  return isCopied;
}

// A page that the source lists twice becomes two.
CPage CDocumentCopier::NewPage(const CObjectPtr& source) {
  // The reserved copy has page number 0 until it is added to the target. At the second listing of
  // the same page it already has a number, so the new page is made without a source and leaves the
  // first one alone.
  const bool standsForSource = source->IsIndirect() && m_targetDocument->GetPageNumber(FindCopy(source)) == 0;
  const CPage page = m_targetDocument->CreateCopiedPage(standsForSource ? source : nullptr);
  page->SetObjectStreamGroup(source->GetObjectStreamGroup());
  return page;
}

bool CDocumentCopier::FillPage(int number, const CPage& source, CPage& page) {
  static constexpr const char* Inherited[] = {"CropBox", "MediaBox", "Resources", "Rotate"};
  // These are looked up through the ancestors, because the source's page tree nodes are not copied
  // and the values would be lost.
  for (const char* key : Inherited) AddEntries(page, {{key, CopyPageEntry(key, source.GetInheritedAttribute(key))}});
  const CObjectPtr entries = GetDirect(source);
  for (int i = entries->GetBegin(); i != entries->GetEnd(); i = entries->GetNext(i)) {
    const std::string_view key = entries->GetKey(i);
    // Parent would lead into the source's page tree, and the inherited keys are already done.
    if (key != "Parent" && key != "Type" && std::ranges::find(Inherited, key) == std::end(Inherited))
      AddEntries(page, {{key.data(), CopyPageEntry(key.data(), entries->GetValue(i))}});
  }
  return true;
}

CObjectPtr CDocumentCopier::CopyPageEntry(const char* key, const CObjectPtr& value) {
  const std::string_view name = key;
  // An angle of 0 leaves the entry out: an inherited 90 with a rotation of 270 makes 360, which is
  // 0.
  if (name == "Rotate") return Entry::Integer(AddAngles(value->GetIntegerValue(), m_rotation));
  if (name == "B" && value->IsArray()) return CopyBeads(value);
  // Resources are put into the page as a dictionary of their own, even where the source refers to
  // a numbered object.
  return OnDictionaryEntry(key, name == "Resources" ? GetDirect(value) : value);
}

CObjectPtr CDocumentCopier::CopyBeads(const CObjectPtr& beads) {
  const CObjectPtr copy = MakeArray();
  CListCopier copier(m_source, m_target);
  for (int i = 0; i < beads->GetSize(); ++i) copy->Add(copier.CopyBeadRing(beads[i]));
  return copy;
}

bool CDocumentCopier::CopyPageAsForm(const CPage& source) {
  BSE::CRect box;
  source.GetCropBox(box);
  // The form becomes the copy of the page object itself, so whoever asks the target for the copy
  // of that page gets the form.
  const CObjectPtr form = BeginCopy(source);
  const int angle = AddAngles(source.GetRotate(), m_rotation);
  AddEntries(form, {{"Type", MakeName("XObject")},
                    {"Subtype", MakeName("Form")},
                    {"BBox", CreateRectArray(box)},
                    {"Matrix", angle ? CreateMatrixArray(GetRotationMatrix(angle, box)) : nullptr},
                    {"Resources", CopyPageEntry("Resources", source.GetResources())},
                    {"Group", CopyPageEntry("Group", source.GetGroup())}});
  const CStreamPtr content = source.GetContents();
  // A page without contents still becomes a form, with an empty stream.
  const bool hasContent = form->Encode(content ? content : CStreamPtr(new BSE::CMemoryStream), "FlateDecode", nullptr);
  while (form->IsLocked()) form->Unlock();
  // ReservePages may have locked the form more than once; all locks are released above, so that it
  // can be written now.
  return hasContent && form->Flush(true);
}

}  // namespace PDF
