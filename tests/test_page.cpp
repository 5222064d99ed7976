/*
 * Turns PDF source held in memory into pixels that a test can compare. RenderContent wraps content
 * in a document of one page, RenderPDF opens that in a converter of its own, and the converter
 * encodes the page as a PPM image in memory, which FromPPM parses back into samples. A step that
 * fails yields an empty string or picture, and RenderPDF makes a failed expectation of it, with
 * the error code that Encode kept.
 */
#include "test_page.h"
#include "bse/error_codes.h"

#include <cstdlib>
#include <sstream>

std::ostream& operator<<(std::ostream& out, const SRGB& color) {
  return out << "RGB(" << color.r << ", " << color.g << ", " << color.b << ")";
}

MATCHER_P2(IsNear, expected, tolerance,
           "is within " + testing::PrintToString(tolerance) + " of " + testing::PrintToString(expected)) {
  return std::abs(arg.r - expected.r) <= tolerance && std::abs(arg.g - expected.g) <= tolerance &&
         std::abs(arg.b - expected.b) <= tolerance;
}

testing::Matcher<SRGB> IsColor(SRGB expected, int tolerance) { return IsNear(expected, tolerance); }

CPicture CPicture::FromPPM(const std::string& file) {
  std::istringstream in(file);
  std::string magic, comment;
  in >> magic >> std::ws;
  while (in.peek() == '#') std::getline(in, comment);
  CPicture picture;
  int maximum = 0;
  if (!(in >> picture.width >> picture.height >> maximum) || magic != "P6" || maximum != 255) return {};
  // One whitespace byte ends the header. It is skipped by count, as samples may have the values of
  // blanks too.
  picture.samples = file.substr(size_t(in.tellg()) + 1);
  return picture.samples.size() == size_t(3) * picture.width * picture.height ? picture : CPicture();
}

SRGB CPicture::At(int x, int y) const {
  if (x < 0 || y < 0 || x >= width || y >= height) return {-1000, -1000, -1000};
  // The samples begin with the top row, but y counts from the bottom: in a picture of 100 x 100,
  // At(20, 10) reads from byte 3 * (89 * 100 + 20) = 26760.
  auto* pixel = reinterpret_cast<const unsigned char*>(samples.data()) + 3 * (size_t(height - 1 - y) * width + x);
  return {pixel[0], pixel[1], pixel[2]};
}

int CPicture::CountPainted(int left, int bottom, int right, int top) const {
  int count = 0;
  // A range that reaches beyond the picture counts the pixels there too, as At gives them a colour
  // other than White.
  for (int y = bottom; y < top; ++y)
    for (int x = left; x < right; ++x) count += At(x, y) != White;
  return count;
}

std::ostream& operator<<(std::ostream& out, const CPicture& picture) {
  return out << picture.width << " x " << picture.height << " pixels, " << picture.CountPainted() << " painted";
}

CTestConverter::CTestConverter() : m_handle(VorluxCreateObject()) { VorluxSetDPI(m_handle, 72); }

CTestConverter::~CTestConverter() { VorluxDestroyObject(m_handle); }

bool CTestConverter::Open(const std::string& pdf, const char* password) {
  return VorluxOpenMemA(m_handle, pdf.data(), int64_t(pdf.size()), password);
}

std::string CTestConverter::Encode(const char* extension, int page) {
  if (!VorluxCreateImageInMemoryA(m_handle, extension)) return {};
  bool rendered = VorluxRenderPage(m_handle, page);
  m_renderError = VorluxGetErrorCode(m_handle);
  const VorluxByteArray* image = VorluxGetImage(m_handle);
  const bool isCutShort = m_renderError == BSE::Code::TaskFailed;
  EXPECT_FALSE(rendered && isCutShort);
  // An image may exist although rendering failed. It counts only if the work limit cut the page
  // short.
  if (!image || !(rendered || isCutShort)) return {};
  return std::string(reinterpret_cast<const char*>(image->data), image->size);
}

CPicture RenderPDF(const std::string& pdf) {
  CTestConverter converter;
  EXPECT_TRUE(converter.Open(pdf)) << "error 0x" << std::hex << VorluxGetErrorCode(converter);
  CPicture picture = converter.Render();
  EXPECT_GT(picture.width, 0) << "no page, error 0x" << std::hex << converter.GetRenderError();
  return picture;
}

CPicture RenderContent(const std::string& content, const std::string& resources,
                       const std::vector<std::string>& objects) {
  // At 72 dpi the 100 points become 100 pixels, so a test can use the same numbers for both.
  return RenderPDF(MakePages(1, "0 0 100 100", content, resources, "", objects));
}
