// The form fields that an output gathers from the pages of its inputs. Fields of one full name become one field that
// has the widgets of all. While they are gathered only "Parent" counts; the "Kids" are put right when they are written.
#pragma once

#include <map>
#include <unordered_map>

#include "linearizer/annotations/form_field_obj.h"
#include "linearizer/core/arrays.h"

class PDFormFields {
public:
  explicit PDFormFields(PDFile& output) : m_output(output) {}

  // Takes a copy of a field or widget, and of those above it. False for what is not part of a field with a name.
  bool Store(const PDObj& object, PDFInput* input);
  PDFormFieldObj* Find(int64_t number) const;  // null for none, and for one that went into another
  PDFormFieldObj* Find(int64_t number, const PDString& partialName, int64_t parent) const;
  const PDArr<PDFormFieldObj*>& GetRoots() const { return m_roots; }
  int64_t GetSurvivor(int64_t number) const;  // the number of the field that this one went into, or its own

  void Write();  // a failure is in the output's error
  void Clear();

private:
  using FieldPtr = std::unique_ptr<PDFormFieldObj>;
  using Group = std::vector<PDFormFieldObj*>;
  static constexpr std::string_view ExportValueKey = "/QMExportValue", StateValueKey = "/QMApValue";

  // Gathering.
  bool StoreOne(const PDObj& object, PDFInput& input, int64_t& parent);
  bool IsDuplicateWidget(const PDFormFieldObj& field) const;
  void NoteRadioOption(PDFormFieldObj& widget, const PDObj& source, const PDValue& parent, PDFInput& input);
  static bool HasRadioOptions(const PDValue& field);
  void StoreRoot(FieldPtr field);
  PDFormFieldObj& MergeRoots(PDFormFieldObj& earlier, PDFormFieldObj& later);
  PDFormFieldObj& Own(FieldPtr field);

  // Merging.
  PDFormFieldObj& NewField(const PDFormFieldObj& model);
  void Absorb(PDFormFieldObj& field, PDFormFieldObj& survivor);
  void Retire(const PDFormFieldObj& field, const PDFormFieldObj& survivor);
  int64_t GetPlaceAmongKids(const PDFormFieldObj& field) const;
  void DropRepeats(const Group& fields);
  std::map<std::string, Group> GroupByName() const;
  void MergeNamesakes(const Group& group);
  void ShareValue(const Group& group);
  void LinkToParents();
  void RebuildKids();
  void RebuildRadioOptions(PDFormFieldObj& root);

  PDFile& m_output;
  std::map<int64_t, FieldPtr> m_fields;  // all, by number
  PDArr<PDFormFieldObj*> m_roots;
  std::unordered_map<std::string, size_t> m_rootIndexes;                      // by name
  std::map<std::pair<std::string, int64_t>, std::vector<int64_t>> m_widgets;  // by full name and page
  // Numbers that are given up stay free: other objects may have been written with references to them.
  std::unordered_map<int64_t, int64_t> m_survivors;
};
