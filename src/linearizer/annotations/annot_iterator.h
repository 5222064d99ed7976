// Goes through the annotations of a page. The page must outlive it, and its list change only through it.
#pragma once

#include "linearizer/annotations/annot_data.h"
#include "linearizer/pages/obj_ref.h"

class PDAnnotIterator {
public:
  PDAnnotIterator(PDObj& page, PDFile& file);

  // The next annotation, or null at the end. The dictionary holds until the next step.
  PDAttrDict* Next();
  std::unique_ptr<PDAnnotData> NextAnnotData();  // passes over those that make no sense
  // A list that is an object of its own can be changed only in a PDFInput.
  void RemoveCurrent();

private:
  PDObj& m_page;
  PDFile& m_file;
  PDObjRef m_list, m_annotation;
  const PDValue *m_current = nullptr, *m_next = nullptr;
};
