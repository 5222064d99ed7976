/*
 * Builds, copies and moves the values that make up content. A move hands the payload on and resets
 * the source's type to None, while a clone copies the payload object but leaves its counted
 * pointers on the same resources.
 */
#include "doc/operator.h"

namespace DOC {

static void SetPaint(CPaint& paint, const CPathPaint::SPaint& given, uint32_t blendMode) {
  paint.colorSpace = given.colorSpace;
  paint.color = given.color;
  paint.pattern = given.pattern;
  paint.transparency = {nullptr, blendMode, given.alphaIsShape, given.alpha};
  paint.overprint = given.overprint;
}

CPathPaint::CPathPaint(IPath* path, const SPaint& fill, EFillRule fillRule, const SPaint& stroke, CLineStyle line,
                       bool clip, EFillRule clipRule, ERenderingIntent intent, uint32_t blendMode, double flatness)
    : path(path) {
  SetPaint(this->fill, fill, blendMode);
  this->fill.rule = fillRule;
  SetPaint(this->stroke, stroke, blendMode);
  this->stroke.line = std::move(line);
  this->clip = clip;
  this->clipRule = clipRule;
  this->flatness = flatness;
  this->intent = intent;
}

void CTextRun::AddAdjustment(double adjustment) {
  if (adjustment == 0.0) return;
  // The slot behind the last string belongs to the string that comes next, and resizing fills
  // skipped slots with 0. With one string and no adjustments yet, adding 10 gives {0, 10}, and
  // adding 5 more gives {0, 15}.
  adjustments.resize(strings.size() + 1);
  adjustments.back() += adjustment;
}

CTextRunList::CTextRunList(const CTextRunList& other) : knockout(other.knockout) {
  runs.reserve(other.runs.size());
  for (const auto& run : other.runs) runs.push_back(std::make_unique<CTextRun>(*run));
}

COperator::COperator(COperator&& other) noexcept
    : m_type(std::exchange(other.m_type, None)), m_payload(std::move(other.m_payload)) {}

COperator& COperator::operator=(COperator&& other) noexcept {
  if (this != &other) {
    m_type = std::exchange(other.m_type, None);
    m_payload = std::move(other.m_payload);
  }
  return *this;
}

COperator::~COperator() = default;

COperator COperator::Clone() const {
  const auto copy = []<class T>(const std::unique_ptr<T>& payload) -> CPayload {
    // Both branches yield a unique_ptr<T>, so a null payload stays null in the same alternative of
    // the variant.
    return payload ? std::make_unique<T>(*payload) : nullptr;
  };
  return {m_type, std::visit(copy, m_payload)};
}

}  // namespace DOC
