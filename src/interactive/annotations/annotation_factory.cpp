// Which class stands for which subtype, and the one annotation object of each dictionary.
#include <cstring>

#include "bse/system/trace.h"
#include "edit/creator/creator.h"
#include "interactive/annotations/free_text_annotation.h"
#include "interactive/annotations/icon_annotations.h"
#include "interactive/annotations/ink_annotation.h"
#include "interactive/annotations/line_annotation.h"
#include "interactive/annotations/link_annotation.h"
#include "interactive/annotations/polygon_annotations.h"
#include "interactive/annotations/stamp_annotation.h"
#include "interactive/annotations/text_markup_annotations.h"
#include "interactive/annotations/widget_annotation.h"
#include "pdf/document/semantic_page.h"

namespace PDF {

namespace {

// Gives every class a creating function of one and the same type, so that the table below can hold
// them as plain pointers.
template <class T>
CAnnotation* Make() {
  return new T;
}

// Serves both directions, from name to class and from id to name, by a linear search. A name has
// to fit into 16 characters with its closing zero: "FileAttachment" takes 15.
constexpr struct {
  char name[16];
  CAnnotation::ESubtype subtype;
  CAnnotation* (*make)() = nullptr;  // null without a class of its own
} Subtypes[] = {
    {"Widget", CAnnotation::Widget, Make<CWidgetAnnotation>},
    {"Link", CAnnotation::Link, Make<CLinkAnnotation>},
    {"Popup", CAnnotation::Popup, Make<CPopupAnnotation>},
    {"Highlight", CAnnotation::Highlight, Make<CHighlightAnnotation>},
    {"Text", CAnnotation::Text, Make<CTextAnnotation>},
    {"Polygon", CAnnotation::Polygon, Make<CPolygonAnnotation>},
    {"PolyLine", CAnnotation::PolyLine, Make<CPolyLineAnnotation>},
    {"FreeText", CAnnotation::FreeText, Make<CFreeTextAnnotation>},
    {"FileAttachment", CAnnotation::FileAttachment, Make<CFileAttachmentAnnotation>},
    {"Line", CAnnotation::Line, Make<CLineAnnotation>},
    {"Square", CAnnotation::Square, Make<CSquareAnnotation>},
    {"Circle", CAnnotation::Circle, Make<CCircleAnnotation>},
    {"Underline", CAnnotation::Underline, Make<CUnderlineAnnotation>},
    {"Squiggly", CAnnotation::Squiggly, Make<CSquigglyAnnotation>},
    {"StrikeOut", CAnnotation::StrikeOut, Make<CStrikeOutAnnotation>},
    {"Stamp", CAnnotation::Stamp, Make<CStampAnnotation>},
    {"Ink", CAnnotation::Ink, Make<CInkAnnotation>},
    {"Caret", CAnnotation::Caret},
    {"Sound", CAnnotation::Sound},
    {"Movie", CAnnotation::Movie},
    {"Screen", CAnnotation::Screen},
    {"PrinterMark", CAnnotation::PrinterMark},
    {"TrapNet", CAnnotation::TrapNet},
    {"Watermark", CAnnotation::Watermark},
    {"3D", CAnnotation::ThreeD},
};

}  // namespace

// An id without a row, such as Other, gives an empty string and not null, so the result can be
// compared without a check.
const char* CAnnotation::GetSubtype() const {
  for (const auto& entry : Subtypes)
    if (entry.subtype == m_subtype) return entry.name;
  return "";
}

// Only a null name gives null. A name with a class in the table gets that class, and the remaining
// names get a generic object and a trace message. The comparison heeds case, so "widget" is
// unknown and becomes a generic annotation that is given its name.
BSE::CObjectPtr<CAnnotation> CAnnotation::CreateBySubtype(const char* name) {
  if (!name) return nullptr;
  const auto* entry = std::ranges::find_if(Subtypes, [name](const auto& e) { return strcmp(e.name, name) == 0; });
  const bool isKnown = entry != std::end(Subtypes);
  if (isKnown && entry->make) return entry->make();
  BSE::Trace("I", AnnotationTrace, "Annotation type \"%s\".", name);
  if (!isKnown) return new CGenericAnnotation(name);
  // These two are markup annotations in PDF although they have no class of their own, so they need
  // the generic class that has the markup properties.
  if (entry->subtype == Caret || entry->subtype == Sound) return new CGenericMarkupAnnotation(entry->subtype);
  return new CGenericAnnotation(entry->subtype);
}

// Keeps to one object for each dictionary: it looks for an existing one before it makes a new one.
// For an existing one the page and document passed in are not applied.
BSE::CObjectPtr<CAnnotation> CAnnotation::Create(const CObjectPtr& dictionary, CPage_new* page, CDocument* document) {
  const char* subtype = dictionary["Subtype"]->GetName();
  // A subtype that is not a name, such as the string in /Subtype(Text), makes no annotation.
  if (!subtype) return nullptr;
  BSE::IObject* existing = dictionary->GetSemanticObject();
  // Another dictionary object may stand for the same object number, so the document is asked too.
  // Direct dictionaries have no number to look up.
  if (!existing && document && dictionary->IsIndirect())
    existing = document->FindSemanticObject(dictionary->GetObjNumber());
  // If the semantic object is of another kind, the cast gives null and the caller gets no
  // annotation, rather than a second object for the same dictionary.
  if (existing) return dynamic_cast<CAnnotation*>(existing);
  BSE::CObjectPtr<CAnnotation> annotation = CreateBySubtype(subtype);
  // Comes before Load, so that the document is already known while the entries are read. If Load
  // fails, the new object is released and the result is null.
  annotation->AttachDocument(document);
  return annotation->Load(dictionary, page) ? annotation : nullptr;
}

// Without a page there is no document either, and an existing object is found only through the
// dictionary itself.
BSE::CObjectPtr<CAnnotation> CAnnotation::Create(const CObjectPtr& dictionary, CPage_new* page) {
  return Create(dictionary, page, page ? page->GetDocument() : nullptr);
}

BSE::CObjectPtr<CAnnotation> CAnnotation::CreateForDocument(const CObjectPtr& dictionary, CDocument* document) {
  return Create(dictionary, nullptr, document);
}

// Starts from a subtype instead of a dictionary, so nothing is looked up or loaded, and no
// document is attached here. An unknown subtype still gives a generic annotation; only a null one
// fails.
BSE::CObjectPtr<CAnnotation> CCreator::CreateAnnotation(const char* subtype, const BSE::CRect& rect,
                                                        const CObjectPtr& appearance) {
  BSE::CObjectPtr<CAnnotation> annotation = CAnnotation::CreateBySubtype(subtype);
  if (!annotation) return nullptr;
  annotation->SetRect(rect);
  // The null state makes this the appearance for whatever state the annotation is in.
  if (appearance) annotation->SetAppearance(CAnnotation::Normal, nullptr, appearance);
  return annotation;
}

}  // namespace PDF
