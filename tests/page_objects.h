// Pieces of PDF that the tests of painting are put together from.
#pragma once

#include <string>
#include <vector>

#include "test_page.h"

inline const std::string Huge = "1" + std::string(300, '0') + ".0";  // PDF numbers have no exponent
inline const std::string RedToBlue = "<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";
inline const std::string FillWithP = "/Pattern cs /P scn 0 0 100 100 re f", PatternP = "/Pattern<</P 6 0 R>>";

// A form that reaches over the whole test page.
inline std::string MakeForm(const std::string& content, const std::string& entries = "") {
  return MakeStream(content, "/Subtype/Form/BBox[0 0 100 100]" + entries);
}

// An image whose samples are given in hexadecimal.
inline std::string MakeImage(int width, int height, const std::string& entries, const std::string& samples) {
  return MakeStream(samples + ">", "/Subtype/Image/Filter/ASCIIHexDecode/Width " + std::to_string(width) + "/Height " +
                                       std::to_string(height) + entries);
}

inline std::string MakeTiling(const std::string& content, const std::string& entries, int paintType = 1) {
  return MakeStream(content, "/PatternType 1/TilingType 1/PaintType " + std::to_string(paintType) + entries);
}

// A page of 100 x 100 points (see RenderContent), and colours that it must show.
struct SPaintCase {
  struct SProbe {
    int x, y;
    SRGB color;
    int tolerance = 2;
  };

  const char* name;
  std::string content;
  std::string resources;
  std::vector<std::string> objects;
  std::vector<SProbe> probes;
};

inline void ExpectPainted(const std::vector<SPaintCase>& cases) {
  for (const SPaintCase& test : cases) {
    SCOPED_TRACE(test.name);
    const CPicture page = RenderContent(test.content, test.resources, test.objects);
    for (const SPaintCase::SProbe& probe : test.probes)
      EXPECT_THAT(page.At(probe.x, probe.y), IsColor(probe.color, probe.tolerance)) << probe.x << " " << probe.y;
  }
}

// The first page of a document, rendered with these bits of the second option word.
inline CPicture RenderWithOptions(const std::string& pdf, int options) {
  CTestConverter converter;
  EXPECT_TRUE(converter.Open(pdf));
  VorluxSetOptions2(converter, options);
  return converter.Render();
}
