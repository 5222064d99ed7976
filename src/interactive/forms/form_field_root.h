// The interactive form of a document as a whole: the catalog's "AcroForm", and the fields at the top.
#pragma once

#include "interactive/forms/sub_form.h"
#include "pdf/document/document_part.h"
#include "pdf/object/met_objects.h"

namespace PDF {

class CTerminalFormField;
class CWidgetAnnotation;

// A field that does not load (a signature, a faulty one, a sub-form with such a kid) is no child, but stays in the
// form.
class CFormFieldRoot final : public CSubForm, public IDocumentPart {
public:
  explicit CFormFieldRoot(CDocument* document);

  bool Load() override;
  CObjectPtr Save() override;
  CObjectPtr Flush() override;  // null also for a form without fields
  bool PrepareSave(CDocument& document) override;

  // Fields by the number of their dictionary. Not owned; 0 is no number.
  void RegisterField(int number, CFormField* field);
  void UnregisterField(int number) { m_fields.erase(number); }
  CFormField* FindFieldByObjectNumber(int number) const;
  CTerminalFormField* FindTerminalField(CWidgetAnnotation* widget) const;
  CFormField* FindCopyOf(const CFormField* source) const;

  bool GetNeedAppearances() const { return m_object["NeedAppearances"]->GetBooleanValue(); }
  void RequestAppearances();  // from viewers, for what could not be drawn here
  // Gives the form what it lacks of a default appearance, default resources and the font "Helv" in them.
  CString GetDefaultAppearance() override;
  CObjectPtr GetDR();  // the default resources, after GetDefaultAppearance

  void LinkAnnotationsToPages();  // sets "P" of all; only the first call does
  // For loading: false for a numbered object that has been met before.
  bool Visit(const CObjectPtr& object) { return m_visited.IsNew(object); }

private:
  void ProvideDefaults();

  std::unordered_map<int, CFormField*> m_fields;
  CMetObjects m_visited;
  bool m_hasLinkedAnnotations = false, m_hasDefaults = false;
};

}  // namespace PDF
