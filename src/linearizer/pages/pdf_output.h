// A document that is put together from the pages of PDFInputs. Pages are written as they come; annotations, form
// fields and named destinations are gathered, and written by Close. After that it can be opened for another document.
// Object numbers are those of this file.
#pragma once

#include "linearizer/annotations/annot.h"
#include "linearizer/annotations/form_fields.h"
#include "linearizer/core/file.h"
#include "linearizer/pages/named_dests.h"
#include "linearizer/pages/stored_fonts.h"

class PDFOutput : public PDFile {
public:
  static constexpr int64_t LastPage = -1;  // as an index: the last one added so far

  void QueueStoredObject(std::unique_ptr<PDStoredObj> object) { m_storedObjects.Append(std::move(object)); }
  virtual void FreeInputSection(const PDFInput* input);

  // Named destinations. False, and nothing changes, when the name is there. Pages are indexes.
  bool AddNamedDest(const PDString& name, int64_t page, const PDString& fit);  // such as "/FitH 700"
  bool AddNamedDestXYZ(const PDString& name, int64_t page, int16_t left, int16_t top, float zoom);
  bool AddNamedDestValue(const PDString& name, const PDValue& value);
  // Of a value of an input, with all that it refers to. Without `check` it replaces a destination of that name.
  bool ImportNamedDest(const PDString& name, PDFInput& input, const PDValue* value, bool check);
  PDAttrDict& GetNamesEntries() { return m_namesEntries; }  // further trees for the catalog's "Names"

  // The form. See PDFormFields. Without an input the object is a root field in this file's numbers.
  bool StoreField(const PDObj& object, PDFInput* input) { return m_fields.Store(object, input); }
  PDFormFieldObj* FindField(int64_t number, const PDString& name, int64_t parent) const;  // a root for parent 0
  PDFormFieldObj* FindStoredField(const PDObj& object, PDFInput& input);  // null for widgets that are no roots
  // Its default resources. Names have their "/"; the first font of a name stays.
  bool HasFormFont(std::string_view name) const { return m_formFontResources.Lookup(name); }
  bool AddFormFont(std::string_view name, int64_t number);
  int64_t GetFormFontEncoding() const { return m_formEncodingNumber; }
  void SetFormFontEncoding(int64_t number) { m_formEncodingNumber = number; }
  PDArr<int64_t>& GetCalculationOrder() { return m_calculationOrder; }
  PDAttrDict& GetFormEntries() { return m_formEntries; }  // further ones, such as "NeedAppearances"

  // Unless fonts are written directly, as they are at first, simple fonts go to PDStoredFonts.
  bool WritesFontsDirectly() const { return m_writeFontsDirectly; }
  void SetWriteFontsDirectly(bool isOn) { m_writeFontsDirectly = isOn; }
  void StoreFont(PDValuePtr font, int64_t number) { m_storedFonts.Store(std::move(font), number); }

protected:
  bool WriteContents() override;
  bool WriteCatalogEntries() override;
  virtual void WriteStoredFonts() { m_storedFonts.Write(*this, !m_writeFontsDirectly); }
  void OnClosed() override;

private:
  void WriteForm();
  void WriteNames();
  void WriteScriptTree(const PDValue& tree);

  PDArr<std::unique_ptr<PDStoredObj>> m_storedObjects;
  PDNamedDests m_namedDests;
  PDStoredFonts m_storedFonts;
  PDFormFields m_fields{*this};
  PDAttrDict m_namesEntries, m_formFontResources, m_formEntries;
  PDArr<int64_t> m_calculationOrder;
  int64_t m_formEncodingNumber = 0, m_namesNumber = 0;
  bool m_writeFontsDirectly = true;
};
