// Documents behind the abstract interfaces, for tests: one read from the text of a file, and one that is being written.
#pragma once

#include "doc/operator.h"
#include "pdf/document/document_test_tools.h"
#include "pdfdoc/adapter/document.h"

namespace PDFDOC {

struct STestSource {
  explicit STestSource(const std::string& file) { EXPECT_TRUE(document->Open(PDF::MakeInput(file), {})); }
  // One page. Further objects have the numbers from 6 on.
  STestSource(const std::string& content, const std::string& resources, const std::vector<std::string>& objects = {})
      : STestSource(MakePages(1, "0 0 100 100", content, resources, "", objects)) {}

  PDF::CObjectPtr operator[](int number) const { return document->GetFile()->GetObject(number); }
  BSE::CObjectPtr<DOC::IPage> GetPage() const { return document->CreatePageExtractor()->GetNext(); }
  std::vector<DOC::COperator> Extract(DOC::IContentStream* content) {
    std::vector<DOC::COperator> all;
    const auto extractor = content->CreateOperatorExtractor(&errors);
    for (DOC::COperator op; (op = extractor->GetNext()).GetType();) all.push_back(std::move(op));
    return all;
  }

  PDF::CTestErrors errors;
  BSE::CObjectPtr<CDocument> document = new CDocument(new CErrorContextPlug(&errors));
};

struct STestTarget {
  STestTarget() { EXPECT_TRUE(document->Create(output)); }
  std::string Close() {
    EXPECT_TRUE(document->Close());
    output->Rewind();
    return PDF::ReadAll(output);
  }

  PDF::CTestErrors errors;
  PDF::CStreamPtr output = new BSE::CMemoryStream;
  BSE::CObjectPtr<CDocument> document = new CDocument(new CErrorContextPlug(&errors));
};

}  // namespace PDFDOC
