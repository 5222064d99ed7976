// Annotations from the text of their dictionaries, and the content that they generate.
#pragma once

#include <algorithm>

#include "interactive/annotations/annotation.h"
#include "pdf/document/document_test_tools.h"

namespace PDF {

template <class T = CAnnotation>
BSE::CObjectPtr<T> LoadAnnotation(const CObjectPtr& dictionary) {
  return dynamic_cast<T*>(CAnnotation::Create(dictionary, nullptr).Get());
}

// A file of one page whose annotations are so many of the objects from 6 on.
inline std::string MakeAnnotatedFile(const std::vector<std::string>& objects, int count = 1,
                                     const std::string& page = "", const std::string& catalog = "") {
  std::vector<std::string> all = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                  "<</Type/Pages/Count 1/Kids[5 0 R]/MediaBox[0 0 612 792]>>", "null", "null",
                                  "<</Type/Page/Parent 2 0 R" + page + "/Annots["};
  for (int i = 0; i < count; ++i) all.back() += Reference(6 + i);
  all.back() += "]>>";
  all.insert(all.end(), objects.begin(), objects.end());
  return MakePDF(all);
}

// On one line.
inline std::string ReadContent(const CObjectPtr& form) {
  std::string content = ReadAll(form->OnGetDecodedStream());
  std::ranges::replace(content, '\n', ' ');
  return content;
}

}  // namespace PDF
