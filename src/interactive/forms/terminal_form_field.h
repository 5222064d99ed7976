// A field that has a value, and widgets that show it on pages.
#pragma once

#include <vector>

#include "interactive/annotations/widget_annotation.h"
#include "interactive/forms/form_field.h"
#include "pdf/document/semantic_page.h"

namespace PDF {

// A kid that lies on no page, or is no widget, is none of its widgets but stays in the file. When a field whose value
// was changed is written, its widgets are drawn anew.
class CTerminalFormField : public CFormField {
public:
  bool IsTerminal() const override { return true; }
  bool IsMerged() const { return m_isMerged; }  // its dictionary is that of its only widget
  bool NeedsAppearance() const { return m_needsAppearance; }
  int GetWidgetCount() const { return static_cast<int>(m_widgets.size()); }
  CWidgetAnnotation* GetWidget(int index) const;  // null out of range
  CPage_new* GetPage(int index) const;            // of that widget; null where it is not known

  // The caller puts it on a page with CPage::AddAnnotation, and tells the field with AddPage. Null for a merged field.
  virtual CWidgetAnnotation* CreateWidget(const BSE::CRect& rect);
  virtual void AddWidget(CWidgetAnnotation* widget, CPage_new* page);
  void AddPage(CPage_new* page) { m_pages.emplace_back(page); }

  bool SetFontSize(double size);  // 0 fits the text to the widget; false below that

  bool Load() override;  // fails without a widget
  CObjectPtr Save() override;
  CObjectPtr Flush() override;

protected:
  CTerminalFormField(CSubForm* parent, const CObjectPtr& dictionary) : CFormField(parent, dictionary) {}
  explicit CTerminalFormField(CDocument* document) : CFormField(document) {}
  CTerminalFormField(CDocument* document, const CTerminalFormField& source)
      : CFormField(document, source), m_isMerged(source.m_isMerged) {}

  void MarkValueChanged();                                            // modified, and in need of an appearance
  void SaveNew();                                                     // the last step of making a new field or a copy
  int GetKidIndex(int widget) const { return m_kidIndices[widget]; }  // its place in "Kids"
  virtual bool Redraw(CWidgetAnnotation& widget);

private:
  bool LoadWidget(const CObjectPtr& dictionary);
  void AppendWidget(CWidgetAnnotation* widget);

  std::vector<BSE::CObjectPtr<CWidgetAnnotation>> m_widgets;
  std::vector<BSE::CObjectPtr<CPage_new>> m_pages;
  std::vector<CObjectPtr> m_kids;  // those that are no widgets, at their places
  std::vector<int> m_kidIndices;
  bool m_isMerged = false;
  bool m_needsAppearance = false;  // also when the form asks viewers for appearances
  bool m_isValueChanged = false;
};

}  // namespace PDF
