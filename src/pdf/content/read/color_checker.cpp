#include "pdf/content/read/color_checker.h"

#include <cmath>
#include <string>
#include <vector>

#include "bse/stream/stream.h"
#include "bse/work_limit.h"
#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"

namespace PDF {
namespace {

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

bool IsLab(const CColorSpace& space) {
  const CColorSpace* alternate = space.GetFamily() == DOC::ICCBased ? space.GetAlternateColorSpace() : nullptr;
  return (alternate ? alternate->GetFamily() : space.GetFamily()) == DOC::Lab;
}

// CMYK with equal C, M and Y counts as grey.
template <class T>
bool Differ(const T* components) {
  return components[0] != components[1] || components[0] != components[2];
}

bool HasColoredLab(const CColorSpace& space, const unsigned char* samples, int count) {
  const auto ranges = space.GetRanges();
  auto isColored = [&](int i, int sample) {
    const double step = (ranges[2 * i + 1] - ranges[2 * i]) / 255;
    return std::abs(ranges[2 * i] + sample * step) > 0.75 * std::abs(step);  // 0 may lie between two samples
  };
  for (; count > 0; --count, samples += 3)
    if (isColored(1, samples[1]) || isColored(2, samples[2])) return true;
  return false;
}

bool HasColoredSamples(CColorSpace& space, const unsigned char* samples, int count) {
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
  if (space.GetNumberOfComponents() == 1 && !StandsForOthers(space)) return false;
  BSE::IStream* samples = image.GetSampleStream();
  if (!samples || !samples->Rewind()) return false;
  // With 8 bits rows have no padding, so pieces need not be rows: a width from the file must not size a buffer.
  constexpr int64_t Piece = 4096;
  const size_t size = space.GetNumberOfComponents();
  std::vector<unsigned char> pixels(Piece * size);
  for (int64_t left = int64_t(width) * image.GetHeight(); left > 0; left -= Piece) {
    const size_t read = samples->ReadBlock(pixels.data(), std::min(left, Piece) * size) / size;
    if (read == 0 || !BSE::CWorkLimit::Spend(read * size)) break;
    if (HasColoredSamples(space, pixels.data(), static_cast<int>(read))) return true;
  }
  return false;
}

bool IsColored(CColorSpace& space, const DOC::CColor& color) {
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

std::unique_ptr<CContentParser> CColorChecker::CreateParser(CDocument* document, BSE::IStream* content,
                                                            const BSE::CRect& box, int rotation) {
  return std::make_unique<CColorChecker>(document, content, box, rotation);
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
  if (form->IsLocked()) return;
  const CContentParserScope scope(form);
  if (auto parser = ParseForm(form)) m_hasColor |= static_cast<CColorChecker&>(*parser).m_hasColor;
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
  if (CColorSpace* space = m_context->resources.GetColorSpace(m_document, object["CS"]->GetName()))
    object->AddEntry("CS", space->GetObject());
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
  const int number = image->GetObjNumber();
  const std::string key = "has color " + std::to_string(number);
  SVerdict* verdict = number > 0 ? m_document->FindCached<SVerdict>(CDocument::CachedImages, key) : nullptr;
  m_hasColor = verdict ? verdict->hasColor : HasColoredSamples(*space, image);
  if (number > 0 && !verdict && !BSE::CWorkLimit::IsUsedUp())
    m_document->Cache(CDocument::CachedImages, key, new SVerdict(m_hasColor));
}

bool CDocument::HasColor(int number) {
  const CScopedPage page = GetPage(number);
  const CStreamPtr content = page.GetContents();
  if (!content) return false;
  BSE::CRect box;
  page.GetCropBox(box);
  CColorChecker checker(this, content, box, page.GetRotate());
  CParserContext context(this, page.GetResources());
  checker.Parse(&context, false);
  return checker.HasColor();
}

}  // namespace PDF
