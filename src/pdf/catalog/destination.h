// A place in a document: an array of a page, a kind of view and its values, or a name that stands for one.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

class CDocument;

// The questions are for the array: CDocument::GetNamedDestination finds that of a name. What is missing, and what the
// kind of view does not have, is null.
class CDestination : public CObjectPtr {
public:
  CDestination(const CObjectPtr& object = nullptr) : CObjectPtr(object) {}

  CObjectPtr GetPage() const { return Get(0); }  // its dictionary; for another file its index
  int GetPageNumber(CDocument& document) const;  // from 1; 0 for a page that is not the document's
  const char* GetFitType() const { return Get(1)->GetName(); }
  CObjectPtr GetLeft() const { return GetViewValue(Left); }
  CObjectPtr GetTop() const { return GetViewValue(Top); }
  CObjectPtr GetRight() const { return GetViewValue(Right); }
  CObjectPtr GetBottom() const { return GetViewValue(Bottom); }
  CObjectPtr GetZoom() const { return GetViewValue(Zoom); }

private:
  enum EViewValue { Left, Top, Right, Bottom, Zoom };
  CObjectPtr GetViewValue(EViewValue value) const;
};

CDestination GetActionDestination(const CObjectPtr& action, CDocument& document);

}  // namespace PDF
