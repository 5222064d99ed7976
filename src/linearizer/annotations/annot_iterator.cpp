#include "linearizer/annotations/annot_iterator.h"

#include <utility>

#include "linearizer/pages/pdf_input.h"

PDAnnotIterator::PDAnnotIterator(PDObj& page, PDFile& file)
    : m_page(page), m_file(file), m_list(&file, 0), m_annotation(&file, 0) {
  PDValue* entry = page.Value().At(PDSlot::Annots);
  if (PDFInput* input = PDFInput::From(&file)) input->Follow(entry);  // into the cache, where removals last
  m_list = PDObjRef(&file, PDValue::OrNone(entry));
  if (!m_list->IsNone() && !m_list->IsArray()) PDTrace::Printf("Array expected for annotations\n");
  m_next = m_list->FirstElement();
}

PDAttrDict* PDAnnotIterator::Next() {
  for (m_current = nullptr; m_next; m_next = m_next->Next()) {
    if (!m_next->IsReference()) {
      PDTrace::Printf("reference to annotation object expected\n");
      break;
    }
    m_annotation.Reset(m_next->GetReference());
    if (m_annotation->IsDictionary()) {
      m_current = std::exchange(m_next, m_next->Next());
      return m_annotation->GetDict();
    }
    PDTrace::Printf("annotation dictionary expected\n");
  }
  return nullptr;
}

void PDAnnotIterator::RemoveCurrent() {
  if (!m_current) return;
  if (m_list.GetObject() && !PDFInput::From(&m_file))
    return PDTrace::Printf("PDAnnotIterator::RemoveCurrent can only be applied to files of type PDFInput\n");
  PDValue* list = m_list.GetObject() ? m_list.GetObject()->GetValue() : m_page.Value().At(PDSlot::Annots);
  list->RemoveElementsIf([&](PDValue& element) { return &element == m_current; });
  m_current = nullptr;
  if (!list->FirstElement()) RemoveAnnots(m_page);
}
