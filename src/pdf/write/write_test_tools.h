// Documents that are written, and what independent tools say of them.
#pragma once

#include "bse/file/file_stream.h"
#include "pdf/document/document_test_tools.h"
#include "pdf/object/make.h"
#include "test_files.h"
#include "test_tools.h"

namespace PDF {

inline testing::AssertionResult IsSoundPDF(const std::string& bytes, const std::string& password = "") {
  const CTestFolder folder;
  const std::string said = TryTool("qpdf --check --password='" + password + "' " + folder.Write("file.pdf", bytes));
  return said.ends_with("failed") ? testing::AssertionFailure() << said : testing::AssertionSuccess();
}

// A document that is written into memory.
struct CWrittenDocument : CTestErrors, CDocument {
  explicit CWrittenDocument(const SCreateOptions& options = {}, int version = 0x1500) : CDocument(this) {
    SetVersion(version);
    isOpen = Create(output, options);
  }
  // A copy of the file, opened for an update.
  explicit CWrittenDocument(const std::string& file, const char* password = "") : CDocument(this) {
    isOpen = output->CopyFrom(MakeInput(file), BSE::CopyAll) && Open(output, CTextString(password), true);
  }

  // Closes it, and answers the file.
  std::string Save() {
    if (!Close()) return "(not saved)";
    output->Rewind();
    return ReadAll(output);
  }

  CObjectPtr operator[](int number) { return GetFile()->GetObject(number); }

  CStreamPtr output = new BSE::CMemoryStream;
  bool isOpen;
};

inline bool AddPageWith(CDocument& document, const std::string& content) {
  CPage page = document.CreatePage();
  return page.AppendContents(MakeInput(content)) && document.AddPage(page);
}

}  // namespace PDF
