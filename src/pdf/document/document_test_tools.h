// A document opened from the text of a file, for tests of what lies below the public interface.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "bse/error_handler.h"
#include "bse/stream/memory_stream.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "sample_pdf.h"

namespace PDF {

// Keeps the codes of errors and warnings.
struct CTestErrors : BSE::CErrorHandler {
  CTestErrors() { SetThreshold(BSE::WarningBit); }
  void ReportMessage(unsigned, va_list) override {}
  void HandleError(BSE::IError* error, bool& keep) override {
    codes.push_back(error->GetCode());
    keep = false;
  }

  std::vector<unsigned> codes;
};

inline CStreamPtr MakeInput(const std::string& bytes) { return new BSE::CMemoryStream(bytes.data(), bytes.size()); }

inline std::string ReadAll(const CStreamPtr& stream) {
  BSE::CByteArray bytes;
  if (!stream || !stream->ReadToEnd(bytes)) return "(no data)";
  return {bytes.GetData(), bytes.GetData() + bytes.GetSize()};
}

struct CTestDocument : CTestErrors, CDocument {
  explicit CTestDocument(const std::string& file, int conformance = 0) : CDocument(this) {
    GetFile()->SetConformance(conformance, false);
    Open(MakeInput(file), CTextString());
  }

  CObjectPtr operator[](int number) { return GetFile()->GetObject(number); }
};

// A file of one page. The objects have the numbers from 6 on.
inline std::string MakeFileWith(const std::vector<std::string>& objects, const std::string& catalog = "") {
  return MakePages(1, "0 0 100 100", "", "", catalog, objects);
}

}  // namespace PDF
