// Widgets: the visible part of a form field. Entries of the field may stand on the widget, on the fields above it, or
// on the document's form as a whole.
#pragma once

#include "interactive/annotations/annotation.h"
#include "interactive/annotations/border.h"

namespace PDF {

class CWidgetAnnotation : public CAnnotation {
public:
  enum EFieldType { Button, TextField, Choice, Signature, NoField };
  enum EFieldFlag { Required = 2, Radio = 1 << 15, Pushbutton = 1 << 16 };

  explicit CWidgetAnnotation(ESubtype subtype = Widget) : CAnnotation(subtype) {}

  using CAnnotation::Load;
  // Also settles which state a check box or radio button shows when the file leaves that open.
  bool Load(const CObjectPtr& dictionary, CPage_new* page) override;

  // The entry of a field or of the nearest one above it that has it, else that of `fallback`. Both may be null.
  static CObjectPtr FindInheritableFieldEntry(const CObjectPtr& field, const char* key,
                                              const CObjectPtr& fallback = nullptr);

  EFieldType GetFieldType() const;
  bool IsTextOrChoiceField() const { return GetFieldType() == TextField || GetFieldType() == Choice; }
  int GetFieldFlags() const;
  CObjectPtr GetInheritedFieldEntry(const char* key, const CObjectPtr& fallback = nullptr) const {
    return FindInheritableFieldEntry(m_object, key, fallback);
  }
  // The widget's own entry, else that of the field whose kid it is.
  CObjectPtr GetFieldEntry(const char* key) const;
  CObjectPtr GetAdditionalActions() const { return m_object["AA"]; }
  CAppearanceCharacts GetAppearanceCharacteristics() const { return m_object["MK"]; }

private:
  CObjectPtr GetForm() const;  // the document's form; null without one
  void ChooseRadioState();
  void ChooseCheckBoxState();
};

}  // namespace PDF
