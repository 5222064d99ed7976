#include "pdf/document/page.h"

#include <algorithm>

#include "bse/limits.h"
#include "bse/text/date.h"
#include "pdf/document/document.h"
#include "pdf/document/joined_contents.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

CObjectPtr FindInAncestors(CObjectPtr node, const std::function<CObjectPtr(const CObjectPtr&)>& find) {
  for (int depth = 0; node && depth <= MaxObjectNesting; ++depth) {  // parents may form a ring
    if (CObjectPtr value = find(node)) return value;
    node = node["Parent"];
  }
  return nullptr;
}

CObjectPtr GetInheritedAttribute(const CObjectPtr& start, const char* key) {
  return FindInAncestors(start, [key](const CObjectPtr& node) { return node[key]; });
}

void CPage::Attach(const CObjectPtr& dictionary) {
  m_contents = nullptr;
  CObjectPtr::operator=(dictionary);
}

void CPage::BeginChange() {
  (*this)->SetDirty(true);
  if (CDocument* document = GetDocument(*this)) document->SetModified();
}

void CPage::SetEntry(const char* key, const CObjectPtr& value) {
  BeginChange();
  (*this)->AddEntry(key, value);
}

// Boxes.

// Empty for anything but four elements.
static BSE::CRect ReadBox(const CObjectPtr& object) {
  return object->IsArray() && object->GetSize() == 4 ? GetRect(object) : BSE::CRect();
}

bool CPage::GetMediaBox(BSE::CRect& box) const {
  box = ReadBox(GetInheritedAttribute("MediaBox"));
  if (box.IsEmpty()) box = GetDefaultMediaBox();
  return true;
}

bool CPage::GetCropBox(BSE::CRect& box) const {
  GetMediaBox(box);
  BSE::CRect crop = ReadBox(GetInheritedAttribute("CropBox")).Intersect(box);
  if (!crop.IsEmpty()) box = crop;
  return true;
}

static bool GetInnerBox(const CPage& page, const char* key, BSE::CRect& box) {
  box = GetRect(page.GetInheritedAttribute(key));
  return !box.IsEmpty() || page.GetCropBox(box);
}
bool CPage::GetBleedBox(BSE::CRect& box) const { return GetInnerBox(*this, "BleedBox", box); }
bool CPage::GetTrimBox(BSE::CRect& box) const { return GetInnerBox(*this, "TrimBox", box); }
bool CPage::GetArtBox(BSE::CRect& box) const { return GetInnerBox(*this, "ArtBox", box); }

void CPage::SetMediaBox(const BSE::CRect& box) { SetEntry("MediaBox", CreateRectArray(box)); }
void CPage::SetBleedBox(const BSE::CRect& box) { SetEntry("BleedBox", CreateRectArray(box)); }
void CPage::SetTrimBox(const BSE::CRect& box) { SetEntry("TrimBox", CreateRectArray(box)); }
void CPage::SetArtBox(const BSE::CRect& box) { SetEntry("ArtBox", CreateRectArray(box)); }
void CPage::SetCropBox(const BSE::CRect& box) {
  SetEntry("CropBox", CreateRectArray(box));
  BSE::CRect media;
  GetMediaBox(media);
  SetMediaBox(media.Union(box));
}

double CPage::GetUserUnit() const {
  constexpr double Smallest = 0.001, Largest = 75000;
  const double unit = Get("UserUnit")->GetRealValue();
  return unit >= Smallest && unit <= Largest ? unit : 1;
}

int CPage::GetRotate() const { return static_cast<int>(GetInheritedAttribute("Rotate")->GetIntegerValue()); }
int CPage::GetTurn() const {
  const int angle = BSE::NormalizeDegrees(GetRotate());
  return angle % 90 == 0 ? angle : 0;
}
void CPage::SetRotate(int angle) { SetEntry("Rotate", MakeInteger(angle)); }

// The view.

int CPage::TransformPoint(const BSE::CPoint& in, BSE::CPoint& out, bool inverse, const BSE::CRect* given,
                          int extra) const {
  BSE::CRect box;
  if (given)
    box = *given;
  else
    GetCropBox(box);
  const int turn = BSE::NormalizeDegrees(int64_t(GetRotate()) + extra);
  const int angle = inverse ? BSE::NormalizeDegrees(-turn) : turn;
  if (angle % 90 != 0) return angle;
  BSE::CRect frame(0, 0, box.GetWidth(), box.GetHeight());
  if (!inverse) {
    out = GetRotationMatrix(angle, frame).Transform(in.x - box.x1, in.y - box.y1);
    return angle;
  }
  if (angle % 180 != 0) std::swap(frame.x2, frame.y2);
  const BSE::CPoint turned = GetRotationMatrix(angle, frame).Transform(in);
  out = {turned.x + box.x1, turned.y + box.y1};
  return angle;
}

int CPage::TransformRect(const BSE::CRect& in, BSE::CRect& out, bool inverse, const BSE::CRect* box, int extra) const {
  BSE::CPoint corners[2] = {{in.x1, in.y1}, {in.x2, in.y2}};
  int angle = TransformPoint(corners[0], corners[0], inverse, box, extra);
  TransformPoint(corners[1], corners[1], inverse, box, extra);
  if (angle % 90 == 0) out = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
  return angle;
}

// Entries.

CObjectPtr CPage::GetOrCreateResources() {
  CObjectPtr resources = GetResources();
  if (!*this) return resources;
  if (!resources) resources = MakeDictionary();
  SetResources(resources);  // direct ones that it inherits are written with the page from now on
  return resources;
}

bool CPage::SetResources(const CObjectPtr& resources) {
  SetEntry("Resources", resources);
  return *this;
}

void CPage::SetGroup(const CObjectPtr& group) { SetEntry("Group", group); }
void CPage::SetThumb(const CObjectPtr& thumb) { SetEntry("Thumb", thumb); }

// Content.

CStreamPtr CPage::GetContents() const {
  if (m_contents) return m_contents;
  CObjectPtr contents = GetContentsObject();
  if (!contents->IsArray()) return m_contents = contents->OnGetDecodedStream();
  return m_contents = new CJoinedContents(contents);
}

// Into a new array: other pages may share the old one.
static void AddContents(const CObjectPtr& array, const CObjectPtr& contents) {
  if (!contents->IsArray()) return array->Add(contents);
  for (int i = 0; i < contents->GetSize(); ++i) array->Add(contents[i]);
}

bool CPage::AppendContents(BSE::IStream* data) {
  CFile* file = (*this)->GetFile();
  if (!*this || !file) return false;
  CObjectPtr stream = file->CreateObject();
  stream->Encode(data, "FlateDecode", nullptr);
  stream->Flush(true);
  const CObjectPtr old = GetContentsObject(), all = MakeArray();
  AddContents(all, old);
  all->Add(stream);
  SetEntry("Contents", old ? all : stream);
  m_contents = nullptr;
  return true;
}

bool CPage::PrependContents(BSE::IStream* data) {
  if (!*this) return false;
  CObjectPtr old = GetContentsObject();
  CFile* file = (*this)->GetFile();
  if (!old) return true;
  if (!file) return false;
  CObjectPtr stream = file->CreateObject(), all = MakeArray();
  stream->Encode(data, nullptr, nullptr);
  all->Add(stream);
  AddContents(all, old);
  SetEntry("Contents", all);
  m_contents = nullptr;
  return true;
}

// Other data.

CObjectPtr CPage::GetPieceInfoPrivate(const char* application) const {
  return Get("PieceInfo")[application]["Private"];
}

void CPage::SetPieceInfoPrivate(const char* application, const CObjectPtr& data) {
  CFile* file = (*this)->GetFile();
  if (!file) return;
  BeginChange();
  const CObjectPtr pieces = ProvideDictionary(*this, "PieceInfo");
  if (!pieces[application]) pieces->AddEntry(application, MakeNumbered(*file, MakeDictionary()));
  BSE::CDate now;
  now.SetFromTime();
  const CObjectPtr piece = ProvideDictionary(pieces, application);
  piece->AddEntry("LastModified", CreateDateString(now));
  piece->AddEntry("Private", data);
}

bool CPage::GetSeparationColorant(BSE::WChar* buffer, int size) const {
  CObjectPtr colorant = Get("SeparationInfo")["DeviceColorant"];
  if (!buffer || size <= 0 || !(colorant->IsName() || colorant->IsString())) return false;
  CTextString text = colorant->IsName() ? CTextString(colorant->GetName()) : CTextString(colorant->GetStringValue());
  const BSE::WChar* unicode = text.GetUnicode();
  int length = static_cast<int>(std::min<size_t>(BSE::StrLen(unicode), size));
  std::copy_n(unicode, length, buffer);
  buffer[length] = 0;
  return true;
}

// The document's object.

CPage_new* CPage::GetSemanticPage() const {
  CDocument* document = GetDocument(*this);
  return document ? dynamic_cast<CPage_new*>(document->FindSemanticObject((*this)->GetObjNumber())) : nullptr;
}

CPage_new* CPage::GetOrCreateSemanticPage() const {
  CDocument* document = GetDocument(*this);
  return document ? document->GetSemanticPage(*this) : nullptr;
}

int CPage::GetPageNumber() const {
  CPage_new* page = GetOrCreateSemanticPage();
  return page ? page->GetPageNumber() : 0;
}

void CPage::Unload() {
  if (!*this || (*this)->IsLocked() || (*this)->IsDirty()) return;
  m_contents = nullptr;
  if (CPage_new* page = GetSemanticPage()) page->GetDocument()->ForgetPage(page);
  (*this)->Unload();
}

}  // namespace PDF
