/*
 * Turns what stands for a place into an explicit array, then reads the page and the view values
 * from it. CDocument resolves names first, since the other methods index straight into the array.
 */
#include "pdf/catalog/destination.h"

#include "pdf/document/document.h"
#include "pdf/document/name_tree.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

int CDestination::GetPageNumber(CDocument& document) const {
  const CObjectPtr page = GetPage();
  // A page index counts from 0, so index 4 gives 5. The cap at INT32_MAX - 1 keeps the added 1
  // from overflowing.
  return page->IsIndirect() ? document.GetPageNumber(page) : std::min(GetInteger(page), INT32_MAX - 1) + 1;
}

CObjectPtr CDestination::GetViewValue(EViewValue value) const {
  constexpr struct {
    char kind[6];
    int8_t positions[5];  // 0: it has no such value
  } Views[] = {{"XYZ", {2, 3, 0, 0, 4}}, {"FitH", {0, 2}},      {"FitBH", {0, 2}}, {"FitV", {2}},
               {"FitBV", {2}},           {"FitR", {2, 5, 4, 3}}};
  // Element 0 is the page, so position 0 is free to mean "none". Top of a FitR view reads element
  // 5, and Top of a FitV view gives null.
  for (const auto& view : Views)
    if (view.positions[value] != 0 && EqualsName(Get(1), view.kind)) return Get(view.positions[value]);
  return nullptr;
}

CDestination CDocument::GetNamedDestination(const CDestination& destination) const {
  CObjectPtr found = destination;
  if (destination->IsString())
    found = FindNameTreeEntry(m_catalog["Names"]["Dests"], destination->GetStringValue());
  else if (destination->IsName())
    found = m_catalog["Dests"][destination->GetName()];
  // An entry may wrap its array in a dictionary, under D.
  if (found->IsDictionary()) found = found["D"];
  return found->IsArray() ? found : nullptr;
}

CDestination CDocument::GetNamedDestination(const char* name) const {
  return GetNamedDestination(m_catalog["Dests"] ? MakeName(name) : MakeString(name));
}

CDestination GetActionDestination(const CObjectPtr& action, CDocument& document) {
  return document.GetNamedDestination(action["D"]);
}

}  // namespace PDF
