// An open document of one page, for tests of what interprets content and resources.
#pragma once

#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "sample_pdf.h"

namespace PDF {

// Further objects have the numbers from 6 on.
struct STestPage {
  explicit STestPage(const std::string& entries, const std::vector<std::string>& objects = {},
                     const std::string& catalog = "") {
    EXPECT_TRUE(document.Open(BSE::MakeStream(MakePages(1, "0 0 100 100", "", entries, catalog, objects)), {}));
    resources.Attach(document.GetPage(1).GetResources());
  }

  BSE::CCodeRecorder errors;
  CDocument document{&errors};
  CResources resources;
};

// Object 6, a layer; and the entry of the catalog that switches it off.
inline const std::string Layer = "<</Type/OCG/Name(A)>>";
inline const std::string LayerOff = "/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]>>>>";

}  // namespace PDF
