// Which class stands for which subtype, and the one annotation object of each dictionary.
#include "bse/trace.h"
#include "interactive/annotations/annotation.h"
#include "interactive/annotations/widget_annotation.h"

namespace PDF {

namespace {

using TMaker = CAnnotation* (*)(int subtype);

template <class T>
CAnnotation* Make(int subtype) {
  return new T(subtype);
}

constexpr struct {
  const char* name;
  TMaker make;
} Subtypes[] = {
    // In the order of CAnnotation::ESubtype, from 1.
    {"Text", Make<CMarkupAnnotation>},
    {"Link", Make<CGenericAnnotation>},
    {"FreeText", Make<CMarkupAnnotation>},
    {"Line", Make<CMarkupAnnotation>},
    {"Square", Make<CMarkupAnnotation>},
    {"Circle", Make<CMarkupAnnotation>},
    {"Polygon", Make<CMarkupAnnotation>},
    {"PolyLine", Make<CMarkupAnnotation>},
    {"Highlight", Make<CMarkupAnnotation>},
    {"Underline", Make<CMarkupAnnotation>},
    {"Squiggly", Make<CMarkupAnnotation>},
    {"StrikeOut", Make<CMarkupAnnotation>},
    {"Stamp", Make<CMarkupAnnotation>},
    {"Caret", Make<CMarkupAnnotation>},
    {"Ink", Make<CMarkupAnnotation>},
    {"Popup", [](int) -> CAnnotation* { return new CPopupAnnotation; }},
    {"FileAttachment", Make<CMarkupAnnotation>},
    {"Sound", Make<CMarkupAnnotation>},
    {"Movie", Make<CGenericAnnotation>},
    {"Widget", [](int) -> CAnnotation* { return new CWidgetAnnotation; }},
    {"Screen", Make<CGenericAnnotation>},
    {"PrinterMark", Make<CGenericAnnotation>},
    {"TrapNet", Make<CGenericAnnotation>},
    {"Watermark", Make<CGenericAnnotation>},
    {"3D", Make<CGenericAnnotation>},
};

}  // namespace

BSE::CObjectPtr<CAnnotation> CAnnotation::CreateBySubtype(const char* name) {
  int number = 0;
  for (const auto& subtype : Subtypes) {
    ++number;
    if (!strcmp(subtype.name, name)) return subtype.make(number);
  }
  BSE::Trace("I", "PDF Annotation", "Annotation type \"%s\".", name);
  return new CGenericAnnotation(Other);
}

BSE::CObjectPtr<CAnnotation> CAnnotation::Create(const CObjectPtr& dictionary, CPage_new* page) {
  const char* subtype = dictionary["Subtype"]->GetName();
  if (!subtype) return nullptr;
  if (BSE::IObject* existing = dictionary->GetSemanticObject()) return dynamic_cast<CAnnotation*>(existing);
  BSE::CObjectPtr<CAnnotation> annotation = CreateBySubtype(subtype);
  return annotation->Load(dictionary, page) ? annotation : nullptr;
}

}  // namespace PDF
