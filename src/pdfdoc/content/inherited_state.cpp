/*
 * Carries chosen parameters of the interpreter's graphics state over to a content writer.
 * ApplyInheritedState takes a bit mask of groups, copies the state once and hands the copy to four
 * helpers, each of which tests the bits of its own groups. A value goes over through a setter or
 * by assignment into the state that GetState() returns. MakeTransferEntry turns the four transfer
 * functions back into the single entry that a PDF dictionary holds.
 */
#include "pdfdoc/content/inherited_state.h"

#include "pdf/content/write/content_generator_ex.h"
#include "pdf/object/make.h"

namespace PDFDOC {
namespace {

using EGroup = CGraphicsState::EGroup;

void ApplyRendering(const CGraphicsState& state, uint32_t groups, PDF::CContentGeneratorEx& writer) {
  const CRenderingParameters& rendering = state.GetRendering();
  // A reference to the writer's own state, so the assignments below are requests to the writer; a
  // copy here would lose them.
  PDF::CGraphicsState& requested = writer.GetState();
  if (groups & EGroup::Flatness) writer.SetFlatness(state.GetFlatness());
  if (groups & EGroup::Intent) writer.SetRenderingIntent(rendering.intent);
  if (groups & EGroup::BlendMode) requested.blendMode = rendering.blendMode;
  if (groups & EGroup::OverprintMode) requested.overprintMode = rendering.overprintMode;
  if (groups & EGroup::AlphaIsShape) requested.alphaIsShape = rendering.alphaIsShape;
  // The matrix goes along because the mask's coordinates belong to the space in force when the
  // mask was set, which may differ from the current one.
  if (groups & EGroup::SoftMask) writer.SetSoftMask(rendering.softMask, rendering.softMaskMatrix);
  if (groups & EGroup::Transfer) requested.transfer = MakeTransferEntry(rendering.transferFunctions);
  if (groups & EGroup::Smoothness) requested.smoothness = state.GetSmoothness();
}

// A colour means nothing without its space, and setting a space changes the colour.
void ApplyPaints(const CGraphicsState& state, uint32_t groups, PDF::CContentGeneratorEx& writer) {
  const CPaintParameters &fill = state.GetFill(), &stroke = state.GetStroke();
  // Either bit sends both values: with FillColor alone the space is set again first, and with
  // FillColorSpace alone the colour follows, since the new space would have replaced it.
  if (groups & (EGroup::FillColorSpace | EGroup::FillColor)) {
    writer.SetFillColorSpace(fill.colorSpace);
    writer.SetFillColor(fill.color, fill.pattern);
  }
  if (groups & EGroup::FillAlpha) writer.SetFillAlpha(fill.alpha);
  if (groups & EGroup::FillOverprint) writer.GetState().fillOverprint = fill.overprint;
  if (groups & (EGroup::StrokeColorSpace | EGroup::StrokeColor)) {
    writer.SetStrokeColorSpace(stroke.colorSpace);
    writer.SetStrokeColor(stroke.color, stroke.pattern);
  }
  if (groups & EGroup::StrokeAlpha) writer.SetStrokeAlpha(stroke.alpha);
  if (groups & EGroup::StrokeOverprint) writer.GetState().strokeOverprint = stroke.overprint;
}

void ApplyLine(const CLineParameters& line, uint32_t groups, PDF::CContentGeneratorEx& writer) {
  if (groups & EGroup::StrokeAdjustment) writer.GetState().strokeAdjustment = line.strokeAdjustment;
  // An empty array goes over with a count of 0, a solid line in PDF.
  if (groups & EGroup::Dash) writer.SetDash(line.dash.data(), static_cast<int>(line.dash.size()), line.dashPhase);
  if (groups & EGroup::LineCap) writer.SetLineCap(line.cap);
  if (groups & EGroup::LineJoin) writer.SetLineJoin(line.join);
  if (groups & EGroup::LineWidth) writer.SetLineWidth(line.width);
  if (groups & EGroup::MiterLimit) writer.SetMiterLimit(line.miterLimit);
}

void ApplyText(const CGraphicsState& state, uint32_t groups, PDF::CContentGeneratorEx& writer) {
  const CTextParameters& text = state.GetText();
  if (groups & EGroup::CharSpacing) writer.SetCharSpacing(text.charSpacing);
  if (groups & EGroup::WordSpacing) writer.SetWordSpacing(text.wordSpacing);
  if (groups & EGroup::HorizontalScaling) writer.SetHorizontalScaling(text.horizontalScaling);
  if (groups & EGroup::Leading) writer.SetLeading(state.GetLeading());
  if (groups & EGroup::FontSize) writer.SetFontSize(text.fontSize);
  if (groups & EGroup::Font) writer.SetFont(text.font);
  if (groups & EGroup::RenderMode) writer.SetRenderMode(state.GetRenderMode());
  if (groups & EGroup::TextRise) writer.SetRise(text.rise);
  if (groups & EGroup::TextKnockout) writer.GetState().textKnockout = state.GetTextKnockout();
  if (groups & EGroup::Leading) writer.WriteGraphicsState(false, true);  // nothing else would write the leading
}

}  // namespace

void ApplyInheritedState(const CGraphicsState& state, uint32_t groups, PDF::CContentGeneratorEx& writer) {
  if (groups == 0) return;
  const CGraphicsState copy = state;  // reading marks a record
  ApplyRendering(copy, groups, writer);
  ApplyPaints(copy, groups, writer);
  ApplyLine(copy.GetLine(), groups, writer);
  ApplyText(copy, groups, writer);
}

// Compares pointers, not contents: two equal but separate functions still make an array. Four
// times f gives f and four nulls give null, while f, null, f, f gives [f /Identity f f].
PDF::CObjectPtr MakeTransferEntry(const std::array<PDF::CObjectPtr, 4>& functions) {
  if (std::ranges::all_of(functions, [&](const PDF::CObjectPtr& f) { return f.Get() == functions[0].Get(); }))
    return functions[0];
  PDF::CObjectPtr array = PDF::MakeArray();
  for (const PDF::CObjectPtr& function : functions) array->Add(function ? function : PDF::MakeName("Identity"));
  return array;
}

}  // namespace PDFDOC
