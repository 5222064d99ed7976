/*
 * Keeps a field's text, length limit and alignment in step with its dictionary. Load takes the
 * limit and the alignment from the field or its ancestors, setters mark what changed, and Save
 * writes the entries back. "V" is written only when the text changed since it was last loaded or
 * saved.
 */
#include "interactive/forms/text_fields.h"

#include "interactive/annotations/entries.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

// The flag for a saved value is not copied, so the first Save of the copy writes "V".
CTextField::CTextField(CDocument* document, const CTextField& source)
    : CTerminalFormField(document, source),
      m_value(source.m_value),
      m_maxLength(source.m_maxLength),
      m_fontSize(source.m_fontSize),
      m_quadding(source.m_quadding) {}

bool CTextField::SetValue(const BSE::WChar* text) {
  if (m_value == text) return true;
  // A limit of 0 admits only an empty text; NoLimit skips the check.
  if (m_maxLength >= 0 && BSE::StrLen(text) > size_t(m_maxLength)) return false;
  m_value = text;
  m_isValueSaved = false;
  MarkValueChanged();
  return true;
}

void CTextField::SetMaxLen(int length) {
  if (length == m_maxLength || length < NoLimit) return;
  m_maxLength = length;
  // The new limit is already stored, and the cut text just meets it: with 3, "abcde" becomes "abc"
  // and SetValue accepts it.
  if (length != NoLimit && m_value.GetLength() > size_t(length)) SetValue(BSE::CWString(m_value.GetData(), length));
  MarkModified();
}

void CTextField::SetQuadding(unsigned quadding) {
  if (std::exchange(m_quadding, quadding) != quadding) MarkValueChanged();
}

bool CTextField::Load() {
  if (!CTerminalFormField::Load()) return false;
  m_value = CTextString(Entry::ReadText(m_object["V"])).GetUnicode();
  m_isValueSaved = true;
  m_maxLength = GetInteger(GetEntryInherited("MaxLen"), NoLimit);
  m_quadding = GetInteger(GetEntryInherited("Q"));
  m_fontSize = CDefaultAppearance(FindDefaultAppearance(), GetDocument()).GetFontSize();
  return true;
}

CObjectPtr CTextField::MakeValue() const {
  CFile& file = *GetDocument()->GetFile();
  // Pairs compare the major number first: 1.4 fails, 1.5 and 2.0 pass.
  return Entry::MakeLongText(CTextString(m_value.GetData()), file, file.GetVersion() >= std::pair(1, 5));
}

CObjectPtr CTextField::Save() {
  if (!CTerminalFormField::Save()) return nullptr;
  m_object->AddEntry("FT", MakeName("Tx"));
  if (!std::exchange(m_isValueSaved, true)) m_object->AddEntry("V", MakeValue());
  SetOrDeleteEntry(m_object, "MaxLen", m_maxLength < 0 ? nullptr : MakeInteger(m_maxLength));
  // The field's own entry goes first, so that the lookup below sees only what an ancestor says. An
  // alignment of 0 is written just when it must override an inherited one.
  m_object->DeleteEntry("Q");
  if (m_quadding != 0 || GetInteger(GetEntryInherited("Q")) != 0) m_object->AddEntry("Q", MakeInteger(m_quadding));
  return m_object;
}

void CGeneralTextField::SetFlags(unsigned flags) {
  // The exclusive or leaves the bits that differ. It has to come before the base class stores the
  // new flags.
  if ((flags ^ GetFlags()) & Multiline) MarkValueChanged();
  CTextField::SetFlags(flags);
}

CCombTextField::CCombTextField(CDocument* document, int maxLength) : CTextField(document) {
  // Limit and flag are set before SaveNew, so that the first dictionary has both.
  SetMaxLen(maxLength);
  SetFlag(Comb);
  SaveNew();
}

}  // namespace PDF
