/*
 * Gives notes and attached files an icon as their appearance. Both choose an icon and a colour
 * from their entries and hand them to one routine, which obtains a form shared under a key, stores
 * it and then fits the rectangle to the icon. Rectangles hang from their upper left corner, so
 * that point stays put while the size follows the icon.
 */
#include "interactive/annotations/icon_annotations.h"

#include "interactive/annotations/entries.h"
#include "interactive/appearance/device_color.h"

namespace PDF {

namespace {

constexpr char UsualNoteIcon[] = "Note", UsualAttachmentIcon[] = "PushPin";

// The y axis points up, so y2 is the top. A rectangle 10, 10, 60, 60 with a box of 20 by 20 gives
// 10, 40, 30, 60.
BSE::CRect HangFromCorner(const BSE::CRect& rect, const BSE::CRect& box) {
  return {rect.x1, rect.y2 - box.GetHeight(), rect.x1 + box.GetWidth(), rect.y2};
}

}  // namespace

bool CIconAnnotation::DrawIconAppearance(const char* state, const char* keyPrefix, const char* name, EIcon icon,
                                         const DOC::CColor& color) {
  const BSE::CRect box = GetIconBox(icon);
  // The key must tell apart all that changes the drawing: a note named "Note" in yellow has
  // "SN_1.000000_1.000000_0.000000_Note". Opacity is not part of it, as it is applied to the
  // shared form afterwards.
  const CObjectPtr form = GetSharedForm(keyPrefix + Entry::FormatComponents(color, '_') + name, [&] {
    return DrawForm(box.GetWidth(), box.GetHeight(),
                    [&](CContentGeneratorEx& generator) { DrawIcon(generator, icon, GetColorSpace(color), color); });
  });
  if (!StoreAppearance(Normal, state, ApplyOpacity(form))) return false;
  // Comes after storing, so that a failure leaves the rectangle as it was.
  m_rect = HangFromCorner(m_rect, box);
  return true;
}

// Notes.

void CTextAnnotation::LoadEntries() {
  LoadMarkup();
  m_flags |= NoZoom | NoRotate;
}

bool CTextAnnotation::SaveEntries() {
  Write("F", Entry::Integer(m_flags |= NoZoom | NoRotate));
  Write("Open", Entry::Flag(IsOpen()));
  // "Note" is the default in PDF, and GetIconName answers it for a missing entry, so nothing is
  // lost by dropping it.
  if (CName(GetIconName()) == UsualNoteIcon) Write("Name", nullptr);
  return SaveMarkup();
}

void CTextAnnotation::SetOpen(bool open) {
  if (open != IsOpen()) Change("Open", Entry::Flag(open));
}

const char* CTextAnnotation::GetIconName() const {
  const char* name = GetEntry("Name")->GetName();
  return name ? name : UsualNoteIcon;
}

void CTextAnnotation::SetIconName(const char* name) {
  if (!name) name = UsualNoteIcon;
  if (CName(name) != GetIconName()) Change("Name", MakeName(name));
}

void CTextAnnotation::SetState(const CString& state) {
  if (state != GetState()) Change("State", Entry::String(state));
}

void CTextAnnotation::SetStateModel(const CString& model) {
  if (model != GetStateModel()) Change("StateModel", Entry::String(model));
}

bool CTextAnnotation::Resize(const BSE::CRect& rect) {
  // Only the upper left corner of the wanted rectangle counts; the size is that of the current
  // icon.
  if (rect != m_rect) SetRect(HangFromCorner(rect, GetIconBox(GetNoteIcon(GetIconName()))));
  return true;
}

bool CTextAnnotation::GenerateAppearance(EAppearance, const char* state, bool) {
  const EIcon icon = GetNoteIcon(GetIconName());
  const DOC::CColor usual{1, 1, icon == EIcon::Comment ? 0.0 : 1.0};
  // A note without a colour gets the usual one as an entry, yellow for a comment and white
  // otherwise. A colour that is set but not a device colour stays in "C", and just the drawing
  // uses the usual one.
  if (!GetColor().IsSet()) SetEntry("C", Entry::Color(usual));
  return DrawIconAppearance(state, "SN_", GetIconName(), icon, IsDeviceColor(GetColor()) ? GetColor() : usual);
}

// Attached files.

bool CFileAttachmentAnnotation::SetFileSpec(CSemanticObject* file) {
  // A missing or invalid file, or one that yields no object, leaves the present "FS" in place and
  // gives false.
  const CObjectPtr specification = file && file->IsValid() ? file->Serialize(GetDocument()) : nullptr;
  if (specification) Change("FS", specification);
  return specification;
}

const char* CFileAttachmentAnnotation::GetIconName() const {
  const char* name = GetEntry("Name")->GetName();
  return name ? name : UsualAttachmentIcon;
}

void CFileAttachmentAnnotation::SetIconName(const char* name) {
  if (!name || CName(name) != GetIconName()) Change("Name", MakeName(name ? name : UsualAttachmentIcon));
}

// It is narrower than the icon until that is generated.
bool CFileAttachmentAnnotation::Resize(const BSE::CRect& rect) {
  const BSE::CRect moved = HangFromCorner(rect, {0, 0, 10, 20});
  // Only the lower left corner is compared, because the width and height of m_rect may be those of
  // a generated icon rather than 10 by 20.
  if (rect != m_rect && (moved.x1 != m_rect.x1 || moved.y1 != m_rect.y1)) SetRect(moved);
  return true;
}

bool CFileAttachmentAnnotation::GenerateAppearance(EAppearance, const char* state, bool) {
  return DrawIconAppearance(state, "FA_", GetIconName(), GetAttachmentIcon(GetIconName()),
                            IsDeviceColor(GetColor()) ? GetColor() : DOC::CColor{0});
}

}  // namespace PDF
