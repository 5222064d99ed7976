/*
 * Makes the picture of a stamp from an image, a text or the name of a standard stamp, in that
 * order of preference. GenerateAppearance keeps an appearance that exists and only renews its
 * opacity. Otherwise it settles the content, derives a key from it and asks for the shared form of
 * that key, with CreateAppearance as the way to make it. Anything that should change the picture
 * of a finished stamp must therefore remove the old appearance first, as SetRotation does.
 */
#include "interactive/annotations/stamp_annotation.h"

#include "bse/system/hash.h"
#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/stamp_picture.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// The position in this table is the number that callers get and pass, so the order must stay. Both
// arrays hold 24 characters with the terminator; the longest text, "NOT FOR PUBLIC RELEASE", takes
// 23.
constexpr struct {
  char name[24];
  char16_t text[24];
  EStampColors colors;
} StandardStamps[] = {{"SBApproved", u"APPROVED", GreenStamp},
                      {"SBExperimental", u"EXPERIMENTAL", BlueStamp},
                      {"SBNotApproved", u"NOT APPROVED", RedStamp},
                      {"SBAsIs", u"AS IS", BlueStamp},
                      {"SBExpired", u"EXPIRED", RedStamp},
                      {"SBNotForPublicRelease", u"NOT FOR PUBLIC RELEASE", BlueStamp},
                      {"SBConfidential", u"CONFIDENTIAL", BlueStamp},
                      {"SBFinal", u"FINAL", GreenStamp},
                      {"SBSold", u"SOLD", GreenStamp},
                      {"SBDepartmental", u"DEPARTMENTAL", BlueStamp},
                      {"SBForComment", u"FOR COMMENT", BlueStamp},
                      {"SBTopSecret", u"TOP SECRET", BlueStamp},
                      {"SBDraft", u"DRAFT", BlueStamp},
                      {"SBForPublicRelease", u"FOR PUBLIC RELEASE", BlueStamp},
                      {"SBCompleted", u"COMPLETED", GreenStamp},
                      {"SBVoid", u"VOID", RedStamp},
                      {"SBPreliminaryResults", u"PRELIMINARY RESULTS", BlueStamp},
                      {"SBInformationOnly", u"INFORMATION ONLY", BlueStamp}};
constexpr int StandardStampCount = std::size(StandardStamps);

// By the longest ending: "NotApproved" is not "Approved".
int FindStandardStamp(const char* name) {
  int found = CStampAnnotation::NotStandard;
  size_t longest = 0;
  for (int i = 0; name && i < StandardStampCount; ++i) {
    // Compares without the "SB" and with regard to case. "MyNotForPublicRelease" ends with both
    // "NotForPublicRelease" (19 characters) and "ForPublicRelease" (16); the longer wins wherever
    // it stands in the table. A null name skips the loop and is not standard.
    const std::string_view ending = std::string_view(StandardStamps[i].name).substr(2);
    if (ending.size() > longest && std::string_view(name).ends_with(ending)) found = i, longest = ending.size();
  }
  return found;
}

template <class T>
void AppendBytes(std::string& bytes, const T* values, size_t count = 1) {
  bytes.append(reinterpret_cast<const char*>(values), count * sizeof(T));
}

}  // namespace

int CStampAnnotation::GetStandardStamp() const { return FindStandardStamp(GetEntry("Name")->GetName()); }

void CStampAnnotation::SetStandardStamp(int index) {
  // A name that already counts as this stamp is left as it is: "MyDraft" stays when 12 is set.
  if (index < 0 || index >= StandardStampCount || index == GetStandardStamp()) return;
  SetEntry("Name", MakeName(StandardStamps[index].name));
  MarkForUpdate();
}

const char* CStampAnnotation::GetStampName() const {
  if (const int index = GetStandardStamp(); index != NotStandard) return StandardStamps[index].name;
  const char* name = GetEntry("Name")->GetName();
  return name ? name : "";
}

void CStampAnnotation::SetStampName(const char* name) {
  // Replaces a name that ends like a standard one with the table's spelling, so "MyDraft" is
  // stored as "SBDraft".
  if (const int index = FindStandardStamp(name); index != NotStandard) name = StandardStamps[index].name;
  if (CName(name) != GetStampName()) Change("Name", Entry::Name(name));
}

int CStampAnnotation::GetRotation() const {
  const CObjectPtr rotation = GetEntry("Rotate");
  return rotation->IsInteger() ? GetInteger(rotation) : 0;
}

void CStampAnnotation::SetRotation(int degrees) {
  degrees = BSE::NormalizeDegrees(degrees);
  // Angles such as 45 are ignored without an error.
  if (degrees == GetRotation() || degrees % 90 != 0) return;
  // Width and height change places only when the turn is an odd number of quarters: from 0 to 270
  // they do, from 90 to 270 the difference is 180 and they stay.
  if (BSE::NormalizeDegrees(int64_t(degrees) - GetRotation()) % 180 == 90)
    m_rect = WithSize(m_rect, m_rect.GetHeight(), m_rect.GetWidth());
  SetEntry("Rotate", Entry::Integer(degrees));
  // Without this, GenerateAppearance would find the old form and keep its picture.
  RemoveAppearance(Normal, GetAppearanceState());
  Redraw();
}

double CStampAnnotation::GetAspectRatio(CDocument& document) const {
  const BSE::CRect box = GetTextStampBox(document, m_text.GetView());
  return box.GetWidth() / box.GetHeight();
}

// The appearance.

bool CStampAnnotation::GenerateAppearance(EAppearance, const char* state, bool) {
  if (!GetDocument()) return false;
  if (const CObjectPtr form = GetAppearance(Normal, nullptr))
    return StoreAppearance(Normal, state, UpdateOpacity(form));
  if (m_image == 0 && m_text.IsEmpty() && !TakeStandardText()) return false;
  return StoreAppearance(Normal, state, GetSharedForm(GetAppearanceKey(), [this] { return CreateAppearance(); }));
}

// A wrapper is never changed: other stamps may have the same one.
CObjectPtr CStampAnnotation::UpdateOpacity(const CObjectPtr& form) const {
  // With a wrapper, the inner form gets a new wrapper with the present opacity, so repeated
  // changes don't nest. Without one, an opaque stamp keeps its form as it is.
  const CObjectPtr inner = GetWrappedAppearance(form);
  if (!inner) return GetOpacity() < 1 ? ApplyOpacity(form) : form;
  const CObjectPtr wrapper = WrapAppearanceWithOpacity(GetDocument()->GetFile(), inner, GetOpacity(), GetFormUse());
  // The rotation sits on the outermost form, so the new wrapper has to take it over.
  SetOrDeleteEntry(wrapper, "Matrix", form["Matrix"]);
  return wrapper;
}

bool CStampAnnotation::TakeStandardText() {
  const int index = GetStandardStamp();
  if (index == NotStandard) {
    BSE::Trace("E", AnnotationTrace, "Failed to create appearance stream for stamp with non-standard name");
    return false;
  }
  m_text = StandardStamps[index].text;
  m_colors = StandardStamps[index].colors;
  return true;
}

// Equal keys mean a shared form, so the key covers the content as well as opacity and rotation.
std::string CStampAnnotation::GetAppearanceKey() const {
  std::string shown;
  if (m_image > 0) {
    // An image is drawn at the size of the rectangle, so the same image at two sizes needs two
    // forms.
    const double size[] = {m_rect.GetWidth(), m_rect.GetHeight()};
    AppendBytes(shown = "Image", &m_image);
    AppendBytes(shown, size, std::size(size));
  } else if (!m_text.IsEmpty()) {
    AppendBytes(shown = "Text", m_text.GetData(), m_text.GetLength());
    AppendBytes(shown, &m_colors);
  }
  unsigned char digest[BSE::SMD5::DigestSize];
  BSE::CHashMD5().Compute(shown.data(), shown.size(), digest);
  return "STAMP_" + BSE::ToHex(digest, BSE::SmallHexDigits) + '_' + Entry::FormatFixed(GetOpacity()) + '_' +
         std::to_string(GetRotation());
}

CObjectPtr CStampAnnotation::CreateAppearance() const {
  const bool allowsTransparency = !IsPdfA1();
  CObjectPtr form = m_image > 0
                        ? CreateImageStamp()
                        : CreateTextStamp(*GetDocument(), GetFormUse(), m_text.GetView(), m_colors, allowsTransparency);
  if (!form) return nullptr;
  form->DeleteEntry("Type");
  form->AddEntry("Name", MakeName("FRM"));
  // PDF/A-1 forbids transparency groups.
  if (allowsTransparency)
    form->AddEntry(
        "Group",
        MakeDictionary({{"CS", MakeName("DeviceRGB")}, {"S", MakeName("Transparency")}, {"Type", MakeName("Group")}}));
  if (GetOpacity() < 1) form = ApplyOpacity(form);
  // Set after the opacity, because ApplyOpacity may return another form, and the matrix belongs on
  // the one that is returned.
  const BSE::CMatrix turn = TurnLeft(GetRotation(), m_rect.GetWidth(), m_rect.GetHeight());
  SetOrDeleteEntry(form, "Matrix", GetRotation() != 0 ? CreateMatrixArray(turn) : nullptr);
  return form;
}

CObjectPtr CStampAnnotation::CreateImageStamp() const {
  const CObjectPtr image = GetDocument()->GetFile()->GetObject(m_image);
  if (!image->IsStream() || !EqualsName(image["Subtype"], "Image")) {
    BSE::Trace("D", AnnotationTrace, "Failed to create image stamp appearance.");
    return nullptr;
  }
  const double w = m_rect.GetWidth(), h = m_rect.GetHeight();
  // The image is stretched to the whole rectangle, whatever its own proportions.
  return DrawForm(w, h, [&](CContentGeneratorEx& generator) { generator.DrawXObject(image, 0, 0, w, h); });
}

}  // namespace PDF
