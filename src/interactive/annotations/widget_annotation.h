// Widgets: the visible part of a form field. Field and widget often share one dictionary; the widget then reads the
// field's entries as they are at the time, and never writes them.
#pragma once

#include "interactive/annotations/annotation.h"

namespace PDF {

class CWidgetAnnotation final : public CAnnotation {
public:
  // `parent` is the dictionary of the field whose kid it becomes; it may be null.
  explicit CWidgetAnnotation(const CObjectPtr& parent = nullptr);
  ~CWidgetAnnotation() override { HoldLooks(nullptr); }

  // From the field's type, flags and value. (widget_appearance.cpp)
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;
  bool IsGeneratingState() const { return m_isGeneratingState; }  // while that runs

  CObjectPtr GetParent() const { return GetEntry("Parent"); }
  // The widget's own entry, else that of the field whose kid it is.
  CObjectPtr GetFieldEntry(const char* key) const;
  // A direct dictionary with those of its entries that describe the field. What is put into that of a new widget is
  // written when the widget gets its dictionary; later the result is only a copy.
  CObjectPtr GetFieldEntries();

  CObjectPtr GetAdditionalActions() const { return GetOwnFieldEntry("AA"); }  // a dictionary, or null
  void SetAdditionalAction(const char* key, const CObjectPtr& action);
  CAppearanceCharacts* GetAppearanceCharacteristics() const;  // null without "MK"
  void SetAppearanceCharacteristics(CAppearanceCharacts* looks);

  // What a radio button exports. Kept for the field; it is not saved.
  const CTextString& GetText() const { return m_text; }
  void SetText(const CTextString& text) { m_text = text; }

private:
  // Settles which state a check box or radio button shows when the file leaves that open.
  void LoadEntries() override;
  bool SaveEntries() override;
  CObjectPtr GetOwnFieldEntry(const char* key) const override;
  void HoldLooks(CAppearanceCharacts* looks) const;
  void ChooseRadioState();
  void ChooseCheckBoxState();
  CString GetOrCreateDefaultAppearance() const;

  CObjectPtr m_newFieldEntries;                          // until there is a dictionary
  mutable BSE::CObjectPtr<CAppearanceCharacts> m_looks;  // read on first use
  CTextString m_text;
  bool m_isGeneratingState = false;
};

}  // namespace PDF
