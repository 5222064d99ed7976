// Documents of the older object library in memory.
#pragma once

#include <gmock/gmock.h>

#include "linearizer/pages/pdf_input.h"
#include "linearizer/pages/pdf_output.h"
#include "pdf/write/write_test_tools.h"
#include "sample_pdf.h"

struct PDTestInput : PDFInput {
  explicit PDTestInput(const std::string& bytes, PDFile* output = nullptr) : PDFInput(output) {
    EXPECT_TRUE(OpenFromMemory(bytes));
  }

  const PDValue& operator[](const PDValue& reference) {
    const PDPage* object = GetObj(reference.GetReference());
    return object ? object->Value() : reference;
  }
};

struct PDTestOutput : PDFOutput {
  PDTestOutput() { OpenForWritingToMemory(); }

  // Closes it, and answers the file, which must be sound.
  std::string Save() {
    EXPECT_TRUE(Close() && !GetError()) << GetError();
    const std::string bytes(GetMemory());
    EXPECT_TRUE(PDF::IsSoundPDF(bytes));
    return bytes;
  }
};

inline std::string RunOnFile(const std::string& command, const std::string& bytes, const std::string& rest = "") {
  const CTestFolder folder;
  return TryTool(command + " " + folder.Write("file.pdf", bytes) + " " + rest);
}

// As PDF writes it, on one line.
inline std::string TextOf(const PDValue& value) {
  std::string text = value.IsInteger() ? std::to_string(value.GetInteger()) : std::string(value.GetText());
  for (const PDValue& element : value) text += (text.empty() ? "" : " ") + TextOf(element);
  return value.IsArray() ? "[" + text + "]" : value.IsReference() ? "R" : text;
}

// Pages 1 and 2 lie below one node, 3 to 5 below another. Each says "Page" and its number; 2 links to 5, 3 to 2.
inline std::string MakeFivePages(const std::string& catalog = "", const std::vector<std::string>& more = {}) {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                      "<</Type/Pages/Count 5/Kids[3 0 R 4 0 R]/MediaBox[0 0 200 100]/Resources 5 0 R>>",
                                      "<</Type/Pages/Parent 2 0 R/Count 2/Kids[7 0 R 9 0 R]/CropBox[5 5 190 90]>>",
                                      "<</Type/Pages/Parent 2 0 R/Count 3/Kids[11 0 R 13 0 R 15 0 R]/Rotate 90>>",
                                      "<</Font<</F 6 0 R>>>>",
                                      "<</Type/Font/Subtype/Type1/BaseFont/Courier>>"};
  for (int page = 1; page <= 5; ++page) {
    const std::string annotations = page == 2 ? "/Annots[17 0 R]" : page == 3 ? "/Annots[18 0 R]" : "";
    objects.push_back("<</Type/Page/Parent" + Reference(page < 3 ? 3 : 4) + "/Contents" + Reference(6 + 2 * page) +
                      annotations + ">>");
    objects.push_back(MakeStream("BT /F 20 Tf 20 40 Td (Page" + std::to_string(page) + ") Tj ET"));
  }
  for (int target : {15, 9})
    objects.push_back("<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest[" + Reference(target) + "/Fit]>>");
  objects.insert(objects.end(), more.begin(), more.end());
  return MakePDF(objects);
}
