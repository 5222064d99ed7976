// Fields that hold a text.
#pragma once

#include "interactive/forms/terminal_form_field.h"

namespace PDF {

// Lengths count UTF-16 units.
class CTextField : public CTerminalFormField {
public:
  static constexpr int NoLimit = -1;

  const BSE::WChar* GetValue() const { return m_value; }
  bool SetValue(const BSE::WChar* text);  // false, and no change, for one that is too long
  int GetMaxLen() const { return m_maxLength; }
  void SetMaxLen(int length);                          // cuts the value
  unsigned GetQuadding() const { return m_quadding; }  // 0 left, 1 centred, 2 right
  void SetQuadding(unsigned quadding);
  double GetTextFontSize() const { return m_fontSize; }  // as it was when the field was loaded; may be inherited

  bool Load() override;
  CObjectPtr Save() override;

protected:
  CTextField(CSubForm* parent, const CObjectPtr& dictionary) : CTerminalFormField(parent, dictionary) {}
  explicit CTextField(CDocument* document) : CTerminalFormField(document) {}
  CTextField(CDocument* document, const CTextField& source);

private:
  CObjectPtr MakeValue() const;

  BSE::CWString m_value;
  int m_maxLength = NoLimit;
  double m_fontSize = 0;
  unsigned m_quadding = 0;
  bool m_isValueSaved = false;  // "V" is then left as it is: it may be inherited, or a stream
};

class CGeneralTextField final : public CTextField {
public:
  CGeneralTextField(CSubForm* parent, const CObjectPtr& dictionary) : CTextField(parent, dictionary) {}
  explicit CGeneralTextField(CDocument* document) : CTextField(document) { SaveNew(); }
  CGeneralTextField(CDocument* document, const CGeneralTextField& source) : CTextField(document, source) { SaveNew(); }

  EKind GetKind() const override { return GeneralText; }
  void SetFlags(unsigned flags) override;
};

// Shows each character in a cell of its own.
class CCombTextField final : public CTextField {
public:
  CCombTextField(CSubForm* parent, const CObjectPtr& dictionary) : CTextField(parent, dictionary) {}
  CCombTextField(CDocument* document, int maxLength);
  CCombTextField(CDocument* document, const CCombTextField& source) : CTextField(document, source) { SaveNew(); }

  EKind GetKind() const override { return CombText; }
};

}  // namespace PDF
