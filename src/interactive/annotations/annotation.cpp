// The life of an annotation, and the entries that all of them have.
#include "interactive/annotations/annotation.h"

#include <algorithm>
#include <cstring>

#include "bse/scoped_value.h"
#include "bse/system/uuid.h"
#include "interactive/annotations/entries.h"
#include "pdf/color/color_array.h"
#include "pdf/document/document.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// In the order of EHighlightMode, whose values serve as indices here: Push is 3 and gives "P".
constexpr const char* HighlightModes[] = {"N", "I", "O", "P", "T"};

// These get no name of their own accord.
bool IsAnonymous(CAnnotation::ESubtype subtype) {
  using enum CAnnotation::ESubtype;
  // The range relies on the order of ESubtype and takes in Widget and Screen, but not Watermark
  // and ThreeD, which follow TrapNet.
  return subtype == Link || subtype == Popup || (subtype >= Sound && subtype <= TrapNet);
}

// Decides the kind of border only when the annotation has neither a BS nor a Border entry.
bool PrefersBorderStyle(CAnnotation::ESubtype subtype) {
  using enum CAnnotation::ESubtype;
  return subtype == Widget || subtype == FreeText || subtype == Line || subtype == Polygon || subtype == PolyLine ||
         subtype == Ink;
}

// Holds the annotations that were changed until the document is saved, also when their pages are unloaded.
class CChangedAnnotations final : public BSE::CObject, public IDocumentPart {
public:
  // Sweeping when the list has doubled keeps the cost of an addition low: with 3 still waiting,
  // the next sweep comes at 7. One that was serialized and changed again may stand here twice,
  // which does no harm, as the second Serialize finds nothing to do.
  void Add(CAnnotation* annotation) {
    if (m_annotations.size() >= m_nextSweep) {
      std::erase_if(m_annotations, [](const auto& held) { return !held->NeedsUpdate(); });
      m_nextSweep = 2 * m_annotations.size() + 1;
    }
    m_annotations.emplace_back(annotation);
  }

  bool PrepareSave(CDocument& document) override {
    bool isSaved = true;
    // The list is emptied first, so annotations that get added during the loop go into a new one
    // and do not upset the iteration. Those that fail are put back for the next save.
    for (const auto& annotation : std::exchange(m_annotations, {})) {
      if (annotation->Serialize(&document)) continue;
      isSaved = false;
      m_annotations.push_back(annotation);
    }
    return isSaved;
  }

private:
  std::vector<BSE::CObjectPtr<CAnnotation>> m_annotations;
  size_t m_nextSweep = 0;  // the size at which those that were serialized meanwhile are let go
};

}  // namespace

CAnnotation::~CAnnotation() {
  // Others may still hold the border, which must not reach for its owner any more.
  if (m_border) m_border->m_owner = nullptr;
  // Another object may have taken this place meanwhile, so the link is cut only if it still leads
  // here; the same goes for the document's register below.
  if (m_object->GetSemanticObject() == static_cast<BSE::IObject*>(this)) m_object->SetSemanticObject(nullptr);
  if (CDocument* document = m_object->IsIndirect() ? GetDocument() : nullptr) {
    const int number = m_object->GetObjNumber();
    if (document->FindSemanticObject(number) == this) document->UnregisterSemanticObject(number);
  }
  m_object->Unload();  // notes and their pop-ups, fields and their widgets hold each other in memory
}

// Loading.

bool CAnnotation::Load(const CObjectPtr& dictionary, CPage_new* page) {
  if (!LoadCommon(dictionary, page)) return false;
  // Setters called by LoadEntries and MendRect must not enter the annotation among the changed
  // ones.
  const BSE::CScopedValue loading(m_isLoading, true);
  LoadEntries();
  MendRect();
  // The constructor sets both flags, and setters can make the date due even while loading, so they
  // are cleared last.
  m_needsUpdate = m_isDatePending = false;
  return true;
}

bool CAnnotation::LoadCommon(const CObjectPtr& dictionary, CPage_new* page) {
  if (!CSemanticObject::Load(dictionary)) return false;
  m_wasLoaded = true;
  // What was set before loading is dropped, or it would hide the entries of the new dictionary.
  m_changes.clear();
  AttachPage(page);
  // Without a page the document is found through the dictionary. This must come before Register,
  // which needs the document.
  if (!m_file) AttachDocument(PDF::GetDocument(m_object));
  Register();
  m_rect = PDF::GetRect(m_object["Rect"]);
  m_flags = static_cast<int>(m_object["F"]->GetIntegerValue());
  m_appearances.Read(m_object["AP"]);
  m_state = m_object["AS"];
  return true;
}

// A direct dictionary has no object number, so it is linked only through the object itself.
void CAnnotation::Register() {
  m_object->SetSemanticObject(this);
  if (CDocument* document = m_object->IsIndirect() ? GetDocument() : nullptr)
    document->RegisterSemanticObject(m_object->GetObjNumber(), this);
}

// Page and document.

CPage_new* CAnnotation::GetPage() const { return m_page ? CPage(m_page).GetOrCreateSemanticPage() : nullptr; }
int CAnnotation::GetPageRotation() const { return CPage(m_page).GetTurn(); }
CDocument* CAnnotation::GetDocument() const { return GetLinkedDocument(m_file); }

void CAnnotation::SetPage(CPage_new* page) {
  AttachPage(page);
  if (IsMarkup() && m_datesAutomatically && m_isDatePending) {
    BSE::CDate now;
    now.SetFromTime();
    // SetEntry and not Change: the date itself is not a modification that makes a date due.
    SetEntry("M", Entry::Date(now));
  }
  MarkForUpdate();
}

// A null page takes the annotation off its page but leaves the link to the document.
void CAnnotation::AttachPage(CPage_new* page) {
  m_page = page ? page->GetObject() : nullptr;
  if (page) AttachDocument(page->GetDocument());
}

void CAnnotation::AttachDocument(CDocument* document) {
  if (document) m_file = document->GetFile()->GetLink();
}

bool CAnnotation::IsPdfA1() const {
  CDocument* document = GetDocument();
  return document && (document->GetVersion().GetPart() == 1 || document->GetFile()->GetConformance().GetPart() == 1);
}

// Changes.

const CAnnotation::SChange* CAnnotation::FindChange(const char* key) const {
  // Compares the text, since equal literals need not share an address.
  const auto found = std::ranges::find_if(m_changes, [key](const SChange& c) { return strcmp(c.key, key) == 0; });
  return found == m_changes.end() ? nullptr : &*found;
}

CObjectPtr CAnnotation::GetEntry(const char* key) const {
  // A change with a null value counts too: it hides the dictionary's entry, which is removed on
  // saving.
  if (const SChange* change = FindChange(key)) return change->value;
  return m_object ? m_object[key] : nullptr;
}

void CAnnotation::SetEntry(const char* key, const CObjectPtr& value) {
  // There is one change for each key at most. The found pointer is const, so it is turned into an
  // index to reach the element.
  if (const SChange* change = FindChange(key))
    m_changes[change - m_changes.data()].value = value;
  else
    m_changes.push_back({key, value});
}

void CAnnotation::Change(const char* key, const CObjectPtr& value) {
  SetEntry(key, value);
  MarkModified();
}

CObjectPtr CAnnotation::GetArrayToChange(const char* key) {
  const CObjectPtr old = GetEntry(key);
  // Later calls return the same copy, so edits add up. The file's own array stays untouched until
  // saving; where there is none, the copy starts empty.
  if (FindChange(key) && old->IsArray()) return old;
  CObjectPtr copy = MakeArray();
  for (int i = 0; old->IsArray() && i < old->GetSize(); ++i) copy->Add(old[i]);
  SetEntry(key, copy);
  return copy;
}

void CAnnotation::MarkModified() {
  if (!IsPainting()) m_isDatePending = m_datesAutomatically;
  MarkForUpdate();
}

void CAnnotation::MarkForUpdate() {
  // A waiting annotation is not entered again. A new one has m_needsUpdate set from the start, so
  // its setters do not enter it: someone has to call Serialize for it first.
  if (m_needsUpdate || m_isLoading || IsPainting()) return;
  m_needsUpdate = true;
  KeepUntilSaved();
}

void CAnnotation::KeepUntilSaved() {
  CDocument* document = GetDocument();
  if (!document) return;
  document->SetModified();
  // The list holds a reference, so the change survives even if the page lets the annotation go.
  document->GetPart<CChangedAnnotations>(EDocumentPart::Annotations).Add(this);
  // A direct dictionary lives only as long as what it stands in.
  if (!m_object->IsIndirect()) (m_page["Annots"]->IsIndirect() ? m_page["Annots"] : m_page)->SetDirty(true);
}

// Saving.

PDF::CObject* CAnnotation::Serialize(CDocument* document) {
  if (m_object && !m_needsUpdate) return m_object;
  if (!SaveCommon(document)) return nullptr;
  if (SaveEntries()) return m_object;
  // SaveCommon has cleared the flag already; without setting it again, the next Serialize would
  // return the half-written dictionary as done.
  m_needsUpdate = true;
  return nullptr;
}

bool CAnnotation::SaveCommon(CDocument* document) {
  AttachDocument(document);
  const DOC::CColor color = GetColor();
  // Must come before CreateDictionary: GetBorder reads entries only once there is a dictionary,
  // and a new annotation is to keep the border it starts with.
  const CBaseAnnotBorder& border = *GetBorder();
  if (!m_object && !CreateDictionary()) return false;
  m_needsUpdate = false;  // from here on: a note and its pop-up ask each other for their dictionaries

  Write("Subtype", Entry::Name(GetSubtype()));
  Write("Rect", CreateRectArray(m_rect));
  // From here on GetEntry sees the dictionary alone. CreateDictionary may have added a name to the
  // changes, so it has to run earlier.
  for (const SChange& change : std::exchange(m_changes, {})) Write(change.key, change.value);
  if (m_page) Write("P", m_page);
  Write("F", Entry::Integer(m_flags));
  Write("AP", m_appearances.Write());
  Write("AS", Entry::Name(GetAppearanceState()));
  // Some viewers give a widget no frame unless its border is stated.
  const bool isStated = IsWidget() && (m_object["BS"] || m_object["Border"]);
  const CObjectPtr written = border.IsDefault() && !isStated ? nullptr : border.Write();
  // An array goes to Border and a dictionary to BS. The other entry is removed, so the two never
  // contradict each other.
  Write("Border", written->IsArray() ? written : nullptr);
  Write("BS", written->IsDictionary() ? written : nullptr);
  // Comes after the changes were emptied, because it may put a forbidden colour back among them.
  WriteColorUnlessPdfA1("C", color);
  return true;
}

bool CAnnotation::CreateDictionary() {
  CDocument* document = GetDocument();
  m_object = document ? document->GetFile()->CreateObject() : nullptr;
  if (!m_object) return false;
  Register();
  // Only noted as a change here; SaveCommon writes it. A name that was set earlier is kept.
  if (!GetEntry("NM") && !IsAnonymous(m_subtype)) SetEntry("NM", Entry::String(CString(BSE::CreateUUID())));
  return true;
}

void CAnnotation::Write(const char* key, const CObjectPtr& value) { SetOrDeleteEntry(m_object, key, value); }

// A colour that the file may not have is still the annotation's.
void CAnnotation::WriteColorUnlessPdfA1(const char* key, const DOC::CColor& color) {
  const bool isForbidden = color.IsSet() && IsPdfA1();
  // Kept as a change, so GetColor still returns it while the file goes without.
  if (isForbidden) SetEntry(key, Entry::Color(color));
  // With no colour set, an array in the dictionary is left alone: an empty one there says that
  // there is none.
  if (color.IsSet() || !m_object[key]->IsArray()) Write(key, isForbidden ? nullptr : Entry::Color(color));
}

void CAnnotation::WriteActionAndHighlightMode() {
  Write("A", GetAction());
  // Invert is what a missing entry means, so it is not written.
  Write("H", GetHighlightMode() == Invert ? nullptr : Entry::Name(HighlightModes[GetHighlightMode()]));
}

// Entries.

void CAnnotation::SetFlags(int flags) {
  m_flags = flags;
  MarkModified();
}

DOC::CColor CAnnotation::GetColor() const {
  const CObjectPtr color = GetEntry("C");
  if (color->IsArray()) return GetColorFromArray(color);
  // A lone number instead of an array is taken as a colour of one component.
  if (color->IsReal()) return {color->GetRealValue()};
  // A new annotation without the entry has no colour; the usual one is only for those read from a
  // file.
  return m_wasLoaded ? GetUsualColor() : DOC::CColor();
}

// An empty array says that there is none; without the entry the usual colour would come back.
void CAnnotation::SetColor(const DOC::CColor& color) {
  // Setting the same colour again must not make the date due.
  if (color != GetColor()) Change("C", CreateColorArray(color));
}

CBaseAnnotBorder* CAnnotation::GetBorder() const {
  if (m_border) return m_border;
  auto* self = const_cast<CAnnotation*>(this);
  const CObjectPtr style = GetEntry("BS"), array = GetEntry("Border");
  // BS wins over Border when both exist; the subtype decides only when both are missing.
  if (style || (!array && PrefersBorderStyle(m_subtype)))
    m_border = new CAnnotBorderStyle(self);
  else
    m_border = new CAnnotBorder(self);
  if (m_object) m_border->Read(style ? style : array);
  return m_border;
}

void CAnnotation::SetContents(const CTextString& text) {
  if (text != GetContents()) Change("Contents", Entry::String(text));
}

void CAnnotation::SetName(const CString& name) {
  // SetEntry and MarkForUpdate instead of Change: a new name gets saved but does not make the date
  // due.
  SetEntry("NM", Entry::String(name));
  MarkForUpdate();
}

BSE::CDate CAnnotation::GetModDate() const { return GetDate(GetEntry("M")); }

void CAnnotation::SetModDate(const BSE::CDate& date) {
  SetEntry("M", Entry::Date(date));
  // A date set by hand ends the automatic ones for good, so later changes do not replace it.
  m_datesAutomatically = false;
  MarkForUpdate();
}

int CAnnotation::GetStructParent() const {
  const CObjectPtr parent = GetEntry("StructParent");
  return parent->IsNumber() ? GetInteger(parent) : -1;
}

void CAnnotation::SetStructParent(int key) {
  SetEntry("StructParent", Entry::Integer(key, -1));
  MarkForUpdate();
}

CAnnotation::EHighlightMode CAnnotation::GetHighlightMode() const {
  // A missing or unknown name falls back to Invert.
  return EHighlightMode(FindName(GetEntry("H"), HighlightModes, Invert));
}

void CAnnotation::SetHighlightMode(EHighlightMode mode) {
  if (mode != GetHighlightMode()) Change("H", Entry::Name(HighlightModes[mode]));
}

void CAnnotation::SetHighlightModeByName(const char* name) {
  SetHighlightMode(EHighlightMode(FindName(Entry::Name(name), HighlightModes, Invert)));
}

bool CAnnotation::IsVisible(bool printing) const {
  // Invisible matters only for subtypes that are not known.
  if (m_flags & Hidden || (m_flags & Invisible && m_subtype == Other)) return false;
  // In print the Print flag is required. On screen NoView alone hides the annotation, but together
  // with ToggleNoView it does not.
  if (printing ? !(m_flags & Print) : (m_flags & (NoView | ToggleNoView)) == NoView) return false;
  const CObjectPtr layer = GetEntry("OC");
  CDocument* document = GetDocument();
  // Without a layer, or once the document is closed, the flags alone decide.
  return !layer || !document || document->IsContentVisible(layer);
}

}  // namespace PDF
