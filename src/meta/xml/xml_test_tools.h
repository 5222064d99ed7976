// For the tests of the metadata rooms.
#pragma once

#include <gtest/gtest.h>

#include "bse/error_handler.h"
#include "bse/stream/memory_stream.h"
#include "bse/stream/read_at_most.h"
#include "meta/xml/document.h"
#include "sample_pdf.h"

namespace XML {

// Keeps the code and one property of every report, information included.
struct CReportList : BSE::CErrorHandler {
  explicit CReportList(const char* property = "XmpPath") : property(property) { SetThreshold(0); }
  // The list is filled by HandleError alone.
  void ReportMessage(unsigned, va_list) override {}
  void HandleError(BSE::IError* error, bool& keep) override {
    // The cast is unchecked, so errors that arrive here must be CContextErrors.
    const auto* value = static_cast<BSE::CContextError*>(error)->GetProperties().Find(property);
    codes.push_back(error->GetCode());
    // A report without the property adds an empty text, which keeps codes and texts at the same
    // indices.
    texts.push_back(value ? ToXmlText(CTextRef(value->GetText()).GetView()) : "");
    keep = false;
  }

  // Not copied, so the name must outlive the list, as a literal does.
  const char* property;
  std::vector<unsigned> codes;
  std::vector<std::string> texts;
};

inline BSE::CObjectPtr<BSE::IStream> StreamOver(std::string_view bytes) {
  return new BSE::CMemoryStream(bytes.data(), bytes.size());
}

inline std::string ContentOf(BSE::IStream& stream) {
  // Lets a stream that was just written, as in Serialized, be read from its start.
  stream.Rewind();
  return BSE::ReadAtMost(stream, SIZE_MAX);
}

inline BSE::CObjectPtr<CDocument> ParseXml(std::string_view text, BSE::IErrorContext* context = nullptr) {
  return new CDocument(StreamOver(text), nullptr, true, nullptr, context);
}

inline std::string Serialized(const CNode& node) {
  BSE::CMemoryStream stream;
  // A failure is recorded but doesn't stop the function, which still returns what was written.
  EXPECT_TRUE(node.Serialize(&stream));
  return ContentOf(stream);
}

}  // namespace XML
