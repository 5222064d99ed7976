// Widgets: the visible part of a form field. Entries of the field may stand on the widget, on the fields above it, or
// on the document's form as a whole.
#pragma once

#include "interactive/annotations/annotation.h"

namespace PDF {

// The entry of a field or of the nearest one above it that has it, else that of `fallback`. Both may be null.
CObjectPtr FindInheritableFieldEntry(const CObjectPtr& field, const char* key, const CObjectPtr& fallback = nullptr);

class CWidgetAnnotation : public CAnnotation {
public:
  enum EFieldType { Button, TextField, Choice, Signature, NoField };
  enum EFieldFlag { Required = 2, Radio = 1 << 15, Pushbutton = 1 << 16 };

  CWidgetAnnotation() : CAnnotation(Widget) {}

  using CAnnotation::Load;
  // Also settles which state a check box or radio button shows when the file leaves that open.
  bool Load(const CObjectPtr& dictionary, CPage_new* page) override;

  EFieldType GetFieldType() const;
  bool IsTextOrChoiceField() const { return GetFieldType() == TextField || GetFieldType() == Choice; }
  int GetFieldFlags() const;
  CObjectPtr GetInheritedFieldEntry(const char* key, const CObjectPtr& fallback = nullptr) const {
    return FindInheritableFieldEntry(m_object, key, fallback);
  }

private:
  CObjectPtr GetForm() const;  // the document's form; null without one
  void ChooseRadioState();
  void ChooseCheckBoxState();
};

}  // namespace PDF
