/*
 * Finds out whether the content of a page uses colour. HasColor runs the content through a parser
 * whose callbacks examine colours, patterns, forms and images and gather the answer in m_hasColor,
 * which only ever goes from false to true. Forms and coloured tiling patterns are parsed by a
 * checker of their own, whose answer is merged into this one. Images are read row by row until a
 * coloured pixel turns up, and the verdict on a numbered image is cached in the document.
 */
#include "pdf/content/color_checker.h"

#include <string>
#include <vector>

#include "bse/stream/stream.h"
#include "image/image.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"

namespace PDF {
namespace {

// An object of its own, so that the document's cache can hold "no colour" as well; a missing entry
// means that nobody has looked yet.
struct CVerdict : BSE::CObject {
  explicit CVerdict(bool hasColor) : hasColor(hasColor) {}
  bool hasColor;
};

// Neutral means that the first three components are exactly equal. In CMYK the black is left out
// on purpose: 0.2, 0.2, 0.2, 0.5 is still grey.
bool Differ(const double* v) { return v[0] != v[1] || v[0] != v[2]; }

// The size is the step from pixel to pixel and must be at least 3; a fourth sample, black or
// alpha, is skipped.
bool Differ(const unsigned char* samples, int count, int size) {
  for (int i = 0; i < count; ++i, samples += size)
    if (samples[0] != samples[1] || samples[0] != samples[2]) return true;
  return false;
}

// The family of the space that a space stands on or stands in for; -1 without one.
int GetFamilyBelow(const DOC::CColorSpace& space) {
  const DOC::CColorSpace* below = space.GetBaseColorSpace();
  if (!below) below = space.GetAlternateColorSpace();
  return below ? below->GetFamily() : -1;
}

}  // namespace

CColorChecker::CColorChecker(CDocument* document, BSE::IStream* content, const BSE::CRect& box, int rotation)
    : CContentParser(document, content, box, rotation) {
  SetIgnoreOptionalContent(true);
}

std::unique_ptr<CContentParser> CColorChecker::CreateParser(CDocument* document, BSE::IStream* content,
                                                            const BSE::CRect& box, int rotation) {
  return std::make_unique<CColorChecker>(document, content, box, rotation);
}

void CColorChecker::OnSetStrokeColor(const DOC::CColor& color, const char* pattern) {
  // The base goes first, since it brings m_state up to date and the check reads the space and the
  // pattern from there.
  CContentParser::OnSetStrokeColor(color, pattern);
  CheckColor(m_state.strokeSpace, color, m_state.strokePattern);
}

void CColorChecker::OnSetFillColor(const DOC::CColor& color, const char* pattern) {
  CContentParser::OnSetFillColor(color, pattern);
  CheckColor(m_state.fillSpace, color, m_state.fillPattern);
}

bool CColorChecker::IsColored(CColorSpace& space, const DOC::CColor& color) {
  const double* v = color.GetComponents();
  switch (space.GetFamily()) {
    case DOC::kDeviceGray:
    case DOC::kCalGray:
      return false;
    case DOC::kDeviceRGB:
    case DOC::kDeviceCMYK:
    case DOC::kCalRGB:
      return Differ(v);
    case DOC::kLab:
      // The first component is lightness; only the other two carry hue, and both are 0 for greys.
      return v[1] != 0 || v[2] != 0;
    default:
      break;
  }
  // Spaces over inks are judged by their inks: a spot colour whose tint becomes 0, 0, 0, 0.5 is
  // grey. Four places suffice for either conversion.
  double converted[4] = {};
  const int below = GetFamilyBelow(space);
  if (below < 0 || below == DOC::kDeviceRGB)
    space.ToRGB(v, converted);
  else
    space.ToCMYK(v, converted);
  return Differ(converted);
}

void CColorChecker::CheckColor(CColorSpace* space, const DOC::CColor& color, const CObjectPtr& pattern) {
  if (!space) return;
  // For an uncoloured tiling pattern this colour is all that matters, as its content brings none.
  if (color.IsSet() && IsColored(*space, color)) m_hasColor = true;
  if (m_hasColor || space->GetFamily() != DOC::kPattern || !pattern) return;
  const int64_t type = pattern["PatternType"]->GetIntegerValue();
  // Shading patterns count as coloured without a look at their colours. A tiling pattern with
  // PaintType 1 sets colours in its own content, so that content is parsed like a form.
  if (type == 2)
    m_hasColor = true;
  else if (type == 1 && pattern["PaintType"]->GetIntegerValue() == 1)
    CheckForm(pattern);
}

void CColorChecker::CheckForm(const CObjectPtr& form) {
  // The lock lasts until the nested parse is over, so a form or pattern that reaches itself again
  // ends here instead of recursing without end.
  if (form->IsLocked()) return;
  const CObjectLock lock(form);
  // The cast relies on the nested parser coming from CreateParser, which this class overrides to
  // make a CColorChecker.
  if (auto parser = ParseForm(form)) m_hasColor |= static_cast<CColorChecker&>(*parser).m_hasColor;
}

void CColorChecker::OnForm(const char* name) {
  const CObjectPtr form = m_context->resources.GetXObject(name);
  // Tested here as well as in CheckForm, because only this caller reports the recursion; patterns
  // are passed over silently.
  if (form->IsLocked())
    Report(0x8041080E, "name", name);
  else
    CheckForm(form);
}

void CColorChecker::OnXObject(const char* name) {
  const CObjectPtr object = m_context->resources.GetXObject(name);
  if (EqualsName(object["Subtype"], "Form")) {
    OnForm(name);
  } else if (EqualsName(object["Subtype"], "Image")) {
    CImage image(object);
    CheckImage(image);
  }
}

void CColorChecker::OnInlineImage(const CObjectPtr& object) {
  const char* key = object["CS"] ? "CS" : "ColorSpace";
  // A name refers to the resources of the content, which the image can't see by itself, so the
  // space's object takes its place before the image is built.
  if (const char* name = object[key]->GetName())
    if (CColorSpace* space = m_context->resources.GetColorSpace(m_document, name))
      object->AddEntry(key, space->GetObject());
  CImage image(object);
  CheckImage(image);
}

void CColorChecker::CheckImage(CImage& image) {
  CColorSpace* space = image.GetColorSpace();
  if (!space || m_hasColor) return;
  if (image.GetBitsPerComponent() != 8) {
    m_hasColor = true;
    return;
  }
  // Only objects with a number can be found again; inline images have none and are examined each
  // time.
  const int number = image->GetObjNumber();
  const std::string key = "has color " + std::to_string(number);
  CVerdict* verdict = number > 0 ? m_document->FindCached<CVerdict>(CDocument::CachedImages, key) : nullptr;
  m_hasColor = verdict ? verdict->hasColor : HasColoredSamples(image, *space);
  if (number > 0 && !verdict) m_document->Cache(CDocument::CachedImages, key, new CVerdict(m_hasColor));
}

bool CColorChecker::HasColoredSamples(CImage& image, CColorSpace& space) {
  const int width = image.GetWidth(), components = space.GetNumberOfComponents(), family = space.GetFamily();
  const int64_t bytes = image.GetBytesPerRow();
  BSE::IStream* samples = image.GetSampleStream();
  // Rows shorter than their pixels would make the comparisons read past the buffer. The product is
  // taken in 64 bits, so a huge width can't overflow.
  if (!samples || width <= 0 || bytes < int64_t(width) * components || family == DOC::kDeviceGray ||
      family == DOC::kCalGray)
    return false;
  samples->Rewind();
  std::vector<unsigned char> row(bytes), converted(4 * size_t(width));
  // A short block ends the search, and the answer then rests on the rows before it.
  for (int y = image.GetHeight(); y > 0 && samples->ReadBlock(row.data(), bytes) == size_t(bytes); --y) {
    if (family == DOC::kDeviceRGB || family == DOC::kDeviceCMYK || family == DOC::kCalRGB) {
      if (Differ(row.data(), width, components)) return true;
    } else if (family == DOC::kLab) {
      DOC::CColor color;
      for (int x = 0; x < width; ++x)
        if (space.GetColor(&row[3 * x], color) && IsColored(space, color)) return true;
    } else {
      const bool inks = GetFamilyBelow(space) == DOC::kDeviceCMYK;
      const bool done = inks ? space.SamplesToCMYK(row.data(), converted.data(), width)
                             : space.SamplesToRGB(row.data(), converted.data(), width, DOC::kFormatBGRA);
      // Both conversions give 4 bytes a pixel: three inks and black, or blue, green, red and
      // alpha. The fourth is ignored either way.
      if (done && Differ(converted.data(), width, 4)) return true;
    }
  }
  return false;
}

bool CDocument::HasColor(int number) {
  const CPage page = GetPage(number);
  const CStreamPtr content = page.GetContents();
  if (!content) return false;
  BSE::CRect box;
  page.GetCropBox(box);
  CColorChecker checker(this, content, box, page.GetRotate());
  CParserContext context(this, page.GetResources());
  // The result of parsing is dropped: for broken content the answer is what was found up to the
  // break.
  checker.Parse(&context, false);
  return checker.HasColor();
}

}  // namespace PDF
