// Which class stands for which subtype, and the one annotation object of each dictionary.
#include <cstring>

#include "bse/system/trace.h"
#include "interactive/annotations/markup_annotation.h"
#include "interactive/annotations/widget_annotation.h"

namespace PDF {

namespace {

template <class T>
CAnnotation* Make(CAnnotation::ESubtype subtype) {
  return new T(subtype);
}

constexpr struct {
  const char* name;
  CAnnotation::ESubtype subtype;
  CAnnotation* (*make)(CAnnotation::ESubtype);
} Subtypes[] = {
    {"Widget", CAnnotation::Widget, Make<CWidgetAnnotation>},
    {"Link", CAnnotation::Link, Make<CGenericAnnotation>},
    {"Popup", CAnnotation::Popup, Make<CPopupAnnotation>},
    {"Highlight", CAnnotation::Highlight, Make<CGenericMarkupAnnotation>},
    {"Text", CAnnotation::Text, Make<CGenericMarkupAnnotation>},
    {"Polygon", CAnnotation::Polygon, Make<CGenericMarkupAnnotation>},
    {"PolyLine", CAnnotation::PolyLine, Make<CGenericMarkupAnnotation>},
    {"FreeText", CAnnotation::FreeText, Make<CGenericMarkupAnnotation>},
    {"FileAttachment", CAnnotation::FileAttachment, Make<CGenericMarkupAnnotation>},
    {"Line", CAnnotation::Line, Make<CGenericMarkupAnnotation>},
    {"Square", CAnnotation::Square, Make<CGenericMarkupAnnotation>},
    {"Circle", CAnnotation::Circle, Make<CGenericMarkupAnnotation>},
    {"Underline", CAnnotation::Underline, Make<CGenericMarkupAnnotation>},
    {"Squiggly", CAnnotation::Squiggly, Make<CGenericMarkupAnnotation>},
    {"StrikeOut", CAnnotation::StrikeOut, Make<CGenericMarkupAnnotation>},
    {"Stamp", CAnnotation::Stamp, Make<CGenericMarkupAnnotation>},
    {"Ink", CAnnotation::Ink, Make<CGenericMarkupAnnotation>},
    {"Caret", CAnnotation::Caret, Make<CGenericMarkupAnnotation>},
    {"Sound", CAnnotation::Sound, Make<CGenericMarkupAnnotation>},
    {"Movie", CAnnotation::Movie, Make<CGenericAnnotation>},
    {"Screen", CAnnotation::Screen, Make<CGenericAnnotation>},
    {"PrinterMark", CAnnotation::PrinterMark, Make<CGenericAnnotation>},
    {"TrapNet", CAnnotation::TrapNet, Make<CGenericAnnotation>},
    {"Watermark", CAnnotation::Watermark, Make<CGenericAnnotation>},
    {"3D", CAnnotation::ThreeD, Make<CGenericAnnotation>},
};

}  // namespace

BSE::CObjectPtr<CAnnotation> CAnnotation::CreateBySubtype(const char* name) {
  for (const auto& entry : Subtypes)
    if (strcmp(entry.name, name) == 0) return entry.make(entry.subtype);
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
