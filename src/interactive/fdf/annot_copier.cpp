/*
 * Filters the entries of annotations and of nothing else: m_place tells whose entries are being
 * copied, and the scoped values put it back after each step down.
 */
#include "interactive/fdf/annot_copier.h"

#include "bse/scoped_value.h"

namespace FDF {

CAnnotCopier::EPlace CAnnotCopier::GetPlaceIn(const PDF::CObjectPtr& annotation) {
  return PDF::EqualsName(annotation["Subtype"], "Stamp") ? InStamp : InAnnotation;
}

PDF::CObjectPtr CAnnotCopier::CopyAnnotation(const PDF::CObjectPtr& annotation) {
  // OnFill knows by this number that a source is an annotation.
  m_annotations.insert(annotation->GetObjNumber());
  const BSE::CScopedValue place(m_place, GetPlaceIn(annotation));
  return Traverse(annotation);
}

void CAnnotCopier::OnFill(const PDF::CObjectPtr& source, const PDF::CObjectPtr& copy) {
  const BSE::CScopedValue place(m_place,
                                m_annotations.contains(source->GetObjNumber()) ? GetPlaceIn(source) : Elsewhere);
  CLinkCopier::OnFill(source, copy);
}

// A null leaves the entry out. Values below an annotation are copied with the place Elsewhere, so
// the P in /Own<</P 1>> survives.
PDF::CObjectPtr CAnnotCopier::OnDictionaryEntry(const char* key, const PDF::CObjectPtr& value) {
  const std::string_view name = key;
  if (m_place == Elsewhere) return Traverse(value);
  if (name == "P" || name == "Page" || (name == "AP" && m_place != InStamp)) return nullptr;
  if (name == "Popup" || name == "Parent" || name == "IRT") return CopyAnnotation(value);
  const BSE::CScopedValue place(m_place, Elsewhere);
  return Traverse(value);
}

}  // namespace FDF
