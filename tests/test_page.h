// Whole pages through the public interface: a converter that cleans up after itself, and the picture of a page.
//
//   CPicture page = RenderContent("1 0 0 rg 10 10 30 30 re f");
//   EXPECT_THAT(page.At(20, 20), IsColor({255, 0, 0}));
#pragma once

#include <gmock/gmock.h>
#include <vorlux.h>

#include <ostream>
#include <string>
#include <vector>

#include "sample_pdf.h"

struct SRGB {
  int r, g, b;
  bool operator==(const SRGB&) const = default;
};
std::ostream& operator<<(std::ostream& out, const SRGB& color);

inline constexpr SRGB White{255, 255, 255}, Black{0, 0, 0}, Red{255, 0, 0}, Green{0, 255, 0}, Blue{0, 0, 255};

// Matches colours of which no component is further from the expected one than the tolerance.
testing::Matcher<SRGB> IsColor(SRGB expected, int tolerance = 1);

// A rendered page. Coordinates run as on a PDF page, from the lower left corner: at 72 dpi they are those of the
// content.
struct CPicture {
  // Reads a binary PPM file; anything else gives an empty picture.
  static CPicture FromPPM(const std::string& file);

  // Outside the picture a colour that matches nothing.
  SRGB At(int x, int y) const;
  // Pixels that are not white, in the whole picture or in the columns [left, right) of the rows [bottom, top).
  int CountPainted() const { return CountPainted(0, 0, width, height); }
  int CountPainted(int left, int bottom, int right, int top) const;
  bool operator==(const CPicture&) const = default;

  int width = 0, height = 0;
  std::string samples;  // RGB, from the top row on
};
std::ostream& operator<<(std::ostream& out, const CPicture& picture);

// A converter handle, set to 72 dpi. Pass it to the C functions as it is.
class CTestConverter {
public:
  CTestConverter();
  ~CTestConverter();
  CTestConverter(const CTestConverter&) = delete;
  CTestConverter& operator=(const CTestConverter&) = delete;
  operator VorluxHandle() const { return m_handle; }

  bool Open(const std::string& pdf, const char* password = nullptr);
  // The page as an image file of the format that the extension names; empty when that fails. A page that has reached
  // the limit of its work comes as far as it was painted.
  std::string Encode(const char* extension, int page = 1);
  CPicture Render(int page = 1) { return CPicture::FromPPM(Encode(".ppm", page)); }
  // The error code that VorluxRenderPage left for the page encoded or rendered last.
  unsigned GetRenderError() const { return m_renderError; }

private:
  VorluxHandle m_handle;
  unsigned m_renderError = 0;
};

// The first page of a document at 72 dpi. The test fails when there is none.
CPicture RenderPDF(const std::string& pdf);

// A page of 100 x 100 points. The further objects have the numbers from 6 on.
CPicture RenderContent(const std::string& content, const std::string& resources = "",
                       const std::vector<std::string>& objects = {});
