/*
 * Runs content through the content parser with handlers that test for colour instead of drawing.
 * Operators that set a colour lead to CheckColor, images to CheckImage, and forms, tiling patterns
 * and Type 3 glyphs to CheckContent, which starts a further checker on their streams. What that
 * one finds goes into m_hasColor of the outer checker, and once this is true ReadOperands ends the
 * run. Checkers inside one another share the table of glyphs already checked. The functions at the
 * top judge spaces and samples.
 */
#include "pdf/content/read/color_checker.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "bse/stream/stream.h"
#include "bse/work_limit.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/function/function.h"

namespace PDF {
namespace {

// An object, so that the document can cache it; a null pointer from the cache then means not
// judged yet, which is different from a false verdict.
struct SVerdict : BSE::CObject {
  explicit SVerdict(bool hasColor) : hasColor(hasColor) {}
  bool hasColor;
};

// Palettes and tints are judged by the colours that they stand for. No colour engine is asked: it would make unequal
// inks of any grey.
bool StandsForOthers(const CColorSpace& space) {
  const DOC::EColorFamily family = space.GetFamily();
  return family == DOC::Indexed || family == DOC::Separation || family == DOC::DeviceN;
}

// One component is not enough: Indexed and Separation have one too and may stand for red.
bool IsPlainGray(const CColorSpace& space) { return space.GetNumberOfComponents() == 1 && !StandsForOthers(space); }

bool IsLab(const CColorSpace& space) {
  const CColorSpace* alternate = space.GetFamily() == DOC::ICCBased ? space.GetAlternateColorSpace() : nullptr;
  return (alternate ? alternate->GetFamily() : space.GetFamily()) == DOC::Lab;
}

// CMYK with equal C, M and Y counts as grey.
template <class T>
bool Differ(const T* components) {
  // The test is exact: bytes 128, 128, 129 count as coloured. A fourth component is not looked at.
  return components[0] != components[1] || components[0] != components[2];
}

// Whether transfer functions, one for each component, make something coloured of any gray.
bool TintGrays(const CObjectPtr& functions) {
  // Sends the 256 grays through the first three functions and compares the results as bytes. A
  // single function treats the components alike and cannot tint. The work is charged before it is
  // done, and without enough left the answer is false.
  constexpr int Components = 3, Levels = 256;
  constexpr int64_t Work = Levels * Components * 100;
  if (!functions->IsArray() || functions->GetSize() < Components || !BSE::CWorkLimit::Spend(Work)) return false;
  unsigned char values[Levels][Components];
  for (int i = 0; i < Components; ++i) {
    const std::unique_ptr<CFunction> function = CFunction::Create(functions[i]);
    for (int level = 0; level < Levels; ++level) {
      const double input = level / (Levels - 1.0);
      // The output starts as the input, so an entry that gives no function of one input leaves the
      // gray as it is.
      double output[CFunction::MaxOutputs] = {input};
      if (function && function->GetInputCount() == 1) function->Evaluate(&input, output);
      values[level][i] = DOC::ToByte(output[0]);
    }
  }
  return std::ranges::any_of(values, Differ<unsigned char>);
}

bool HasColoredLab(const CColorSpace& space, const unsigned char* samples, int count) {
  const auto ranges = space.GetRanges();
  // With a range of -100 to 100 a step is 0.784. Samples 127 and 128 give -0.39 and 0.39, below
  // the bound of 0.588, and are neutral; 129 gives 1.18 and is coloured.
  auto isColored = [&](int i, int sample) {
    const double step = (ranges[2 * i + 1] - ranges[2 * i]) / 255;
    return std::abs(ranges[2 * i] + sample * step) > 0.75 * std::abs(step);  // 0 may lie between two samples
  };
  for (; count > 0; --count, samples += 3)
    if (isColored(1, samples[1]) || isColored(2, samples[2])) return true;
  return false;
}

bool HasColoredSamples(CColorSpace& space, const unsigned char* samples, int count) {
  // Converts the samples to the space below and judges them there, which repeats if that one
  // stands for another: an Indexed space over Separation goes down twice.
  if (StandsForOthers(space)) {
    CColorSpace* below = space.GetBaseColorSpace() ? space.GetBaseColorSpace() : space.GetAlternateColorSpace();
    if (!below) return false;
    std::vector<unsigned char> row(size_t(count) * below->GetNumberOfComponents());
    return space.CopySamples(samples, row.data(), count) && HasColoredSamples(*below, row.data(), count);
  }
  if (IsLab(space)) return HasColoredLab(space, samples, count);
  const int components = space.GetNumberOfComponents();
  for (; components >= 3 && count > 0; --count, samples += components)
    if (Differ(samples)) return true;
  return false;
}

bool HasColoredSamples(CColorSpace& space, CImage& image) {
  const int width = image.GetWidth();
  const int64_t bytes = image.GetBytesPerRow();
  if (width <= 0 || bytes < int64_t(width) * space.GetNumberOfComponents() || space.GetFamily() == DOC::Pattern)
    return false;
  if (IsPlainGray(space)) return false;
  BSE::IStream* samples = image.GetSampleStream();
  if (!samples || !samples->Rewind()) return false;
  // With 8 bits rows have no padding, so pieces need not be rows: a width from the file must not size a buffer.
  constexpr int64_t Piece = 4096;
  const size_t size = space.GetNumberOfComponents();
  std::vector<unsigned char> pixels(Piece * size);
  for (int64_t left = int64_t(width) * image.GetHeight(); left > 0; left -= Piece) {
    // The division drops an incomplete pixel at the end of the data. An image of 5000 pixels takes
    // two rounds, 4096 and 904.
    const size_t read = samples->ReadBlock(pixels.data(), std::min(left, Piece) * size) / size;
    if (read == 0 || !BSE::CWorkLimit::Spend(read * size)) break;
    if (HasColoredSamples(space, pixels.data(), static_cast<int>(read))) return true;
  }
  return false;
}

bool IsColored(CColorSpace& space, const DOC::CColor& color) {
  // A colour set with a pattern belongs to the base space, as an uncoloured pattern is painted
  // with it. Without a base space CheckColor has to judge the pattern itself.
  if (space.GetFamily() == DOC::Pattern)
    return color.IsSet() && space.GetBaseColorSpace() && IsColored(*space.GetBaseColorSpace(), color);
  if (StandsForOthers(space)) {
    unsigned char samples[DOC::CColor::MaxComponents];
    space.GetSamples(color.GetComponents(), samples);
    return HasColoredSamples(space, samples, 1);
  }
  if (IsLab(space)) return color[1] != 0 || color[2] != 0;
  return color.GetCount() >= 3 && Differ(color.GetComponents());
}

}  // namespace

CColorChecker::CColorChecker(CDocument* document, BSE::IStream* content, const BSE::CRect& box, int rotation)
    : CContentParser(document, content, box, rotation) {
  SetIgnoreOptionalContent(true);
}

bool CColorChecker::FindsColor(const CResources& resources, bool isPageContent) {
  m_isPageContent = isPageContent;
  // Parse copies the state of the context over m_state, so what CheckContent handed down must go
  // through the context. The result of Parse is of no use here: it is false when colour ended the
  // run.
  CParserContext context(m_document, nullptr);
  context.resources = resources;
  context.state = m_state;
  Parse(&context, false);
  return m_hasColor;
}

void CColorChecker::OnSetStrokeColor(const DOC::CColor& color, const char* pattern) {
  CContentParser::OnSetStrokeColor(color, pattern);
  CheckColor(m_state.strokeSpace, color, m_state.strokePattern);
}

void CColorChecker::OnSetFillColor(const DOC::CColor& color, const char* pattern) {
  CContentParser::OnSetFillColor(color, pattern);
  CheckColor(m_state.fillSpace, color, m_state.fillPattern);
}

void CColorChecker::CheckColor(CColorSpace* space, const DOC::CColor& color, const CObjectPtr& pattern) {
  if (!space) return;
  m_hasColor |= IsColored(*space, color);
  if (m_hasColor || space->GetFamily() != DOC::Pattern || !pattern) return;
  if (IsShadingPattern(pattern))
    m_hasColor = true;
  else if (!IsUncoloredPattern(pattern))
    CheckForm(pattern);
}

void CColorChecker::CheckForm(const CObjectPtr& form) {
  // A locked form is being read further out, and entering it again would not end.
  if (form->IsLocked()) return;
  const CContentParserScope scope(form);
  CheckContent(form->OnGetDecodedStream(), CResources::OfForm(form, m_context->resources), m_isPageContent);
}

void CColorChecker::CheckContent(BSE::IStream* content, const CResources& resources, bool isPageContent) {
  if (!BSE::IsValidStream(content)) return;
  CColorChecker checker(m_document, content, m_box, m_rotation);
  checker.SetErrorContext(GetErrorContext());
  // The table is shared, not copied, so a glyph checked in a form is not read again outside it.
  checker.m_glyphs = m_glyphs;
  checker.m_state = m_state;
  m_hasColor |= checker.FindsColor(resources, isPageContent);
}

// Text in other fonts has the colour that was set for it, and is passed over without a font.
void CColorChecker::SetFont(CFont* font, double size) {
  // OnShowString uses the font and its encoding unchecked, so a font without an encoding is not
  // kept.
  m_state.font = font && font->GetFontType() == CFont::Type3 && font->GetEncoding() ? font : nullptr;
  m_state.fontSize = size;
}

void CColorChecker::OnSetFont(const char* name, double size) {
  const bool isType3 = EqualsName(m_context->resources.Lookup("Font", name)["Subtype"], "Type3");
  SetFont(isType3 ? m_context->resources.GetFont(m_document, name) : nullptr, size);
}

void CColorChecker::OnSetExtGState(const char* name) {
  const CObjectPtr state = m_context->resources.GetExtGState(name), transfer = state["TR2"];
  m_hasColor |= TintGrays(transfer ? transfer : state["TR"]);
  const CObjectPtr font = state["Font"];
  if (font->GetSize() == 2) SetFont(CFont::Create(m_document, font[0]), font[1]->GetRealValue());
}

void CColorChecker::OnShowString(const COperand& string) {
  const CFont& font = *m_state.font;
  const CObjectPtr own = font["Resources"];
  std::bitset<256>& checked = (*m_glyphs)[&font];
  for (const unsigned char code : std::string_view(string.text, string.length)) {
    if (m_hasColor || checked[code]) continue;
    // Marked before it is read, so that a glyph that shows itself does not recurse for ever.
    checked[code] = true;
    CheckContent(font.GetCharProc(font.GetEncoding()->GetGlyphName(code)), own ? CResources(own) : m_context->resources,
                 false);
  }
}

void CColorChecker::OnForm(const char* name) {
  const CObjectPtr form = m_context->resources.GetXObject(name);
  if (form->IsLocked())
    Report(FormContainsItself, "name", name);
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
  // The name of a colour space has a meaning in these resources, which CImage is not given, so the
  // object takes its place.
  if (CColorSpace* space = m_context->resources.GetColorSpace(m_document, object["CS"]->GetName()))
    object->AddEntry("CS", space->GetObject());
  CImage image(object);
  CheckImage(image);
}

void CColorChecker::CheckImage(CImage& image) {
  CColorSpace* space = image.GetColorSpace();
  if (!space || m_hasColor) return;
  if (image.GetBitsPerComponent() != 8) {
    m_hasColor = m_isPageContent || !IsPlainGray(*space);
    return;
  }
  // An image without an object number, such as an inline one, has no key and is judged anew.
  const int number = image->GetObjNumber();
  const std::string key = "has color " + std::to_string(number);
  SVerdict* verdict = number > 0 ? m_document->FindCached<SVerdict>(CDocument::CachedImages, key) : nullptr;
  m_hasColor = verdict ? verdict->hasColor : HasColoredSamples(*space, image);
  // A verdict reached with the work limit used up may rest on part of the samples and is not kept.
  if (number > 0 && !verdict && !BSE::CWorkLimit::IsUsedUp())
    m_document->Cache(CDocument::CachedImages, key, new SVerdict(m_hasColor));
}

bool CDocument::HasColor(int number) {
  const CScopedPage page = GetPage(number);
  const CStreamPtr content = page.GetContents();
  if (!content) return false;
  BSE::CRect box;
  page.GetCropBox(box);
  return CColorChecker(this, content, box, page.GetRotate()).FindsColor(CResources::OfPage(page), true);
}

}  // namespace PDF
