/*
 * Draws each icon by running a table of small drawing steps on a content generator. DrawIcon sets
 * the line style, the fill and the stroke once, then Icon::Run walks the table that Pictures holds
 * for the icon. The steps may change the line width and the fill colour, but not the stroke
 * colour, so outlines keep the black that DrawIcon chose. Coordinates are those of the box from
 * GetIconBox, with y upwards, and nothing here scales them. The tag needs an extra pass, because
 * its outline is filled and stroked separately.
 */
#include "interactive/appearance/icons.h"

#include <span>

#include "interactive/appearance/device_color.h"
#include "pdf/content/write/content_generator_ex.h"

namespace PDF {

namespace {

namespace Icon {

// Move and Line use a and b, Curve uses all six numbers (two control points, then the end),
// Rectangle takes x, y, width and height, and Width takes a. The others ignore the numbers. The
// three colour operations affect fills only. A new operation also needs its case in Run.
enum EOperation { Move, Line, Curve, Rectangle, Close, Fill, Stroke, FillStroke, Width, InColor, InBlack, InWhite };

// Both the brace lists of the tables and the structured binding in Run depend on the order of
// these members, so they can't be rearranged on their own. Numbers that a step leaves out are 0.
struct SStep {
  EOperation operation;
  float a = 0, b = 0, c = 0, d = 0, e = 0, f = 0;
};

// clang-format off
constexpr SStep CommentSteps[] = {
    // The bubble.
    {Width, 0.6}, {Move, 19.62, 7.52}, {Curve, 19.62, 5.72, 18.12, 4.26, 16.28, 4.26}, {Line, 9.07, 4.25},
    {Line, 4.93, 0.32}, {Line, 6.03, 4.26}, {Line, 3.7, 4.26}, {Curve, 1.86, 4.26, 0.36, 5.72, 0.36, 7.52},
    {Line, 0.36, 14.37}, {Curve, 0.36, 16.17, 1.86, 17.63, 3.7, 17.63}, {Line, 16.28, 17.63},
    {Curve, 18.12, 17.63, 19.62, 16.17, 19.62, 14.37}, {Line, 19.62, 7.52}, {Close}, {FillStroke},
    // Three lines of text.
    {InBlack}, {Move, 3.87, 14.41}, {Curve, 3.7, 14.41, 3.57, 14.28, 3.57, 14.11},
    {Curve, 3.57, 13.95, 3.7, 13.81, 3.87, 13.81}, {Line, 16.1, 13.81},
    {Curve, 16.27, 13.81, 16.41, 13.95, 16.41, 14.11}, {Curve, 16.41, 14.28, 16.27, 14.41, 16.1, 14.41},
    {Line, 3.87, 14.41}, {Close}, {Fill},
    {Move, 3.87, 11.23}, {Curve, 3.7, 11.23, 3.57, 11.1, 3.57, 10.93}, {Curve, 3.57, 10.76, 3.7, 10.63, 3.87, 10.63},
    {Line, 16.1, 10.63}, {Curve, 16.27, 10.63, 16.41, 10.76, 16.41, 10.93},
    {Curve, 16.41, 11.1, 16.27, 11.23, 16.1, 11.23}, {Line, 3.87, 11.23}, {Close}, {Fill},
    {Move, 3.87, 8.05}, {Curve, 3.7, 8.05, 3.57, 7.91, 3.57, 7.75}, {Curve, 3.57, 7.58, 3.7, 7.45, 3.87, 7.45},
    {Line, 12.84, 7.45}, {Curve, 13.01, 7.45, 13.15, 7.58, 13.15, 7.75}, {Curve, 13.15, 7.91, 13.01, 8.05, 12.84, 8.05},
    {Line, 3.87, 8.05}, {Close}, {Fill},
};

// The corner is painted before the sheet, whose edge then lies over it. The sheet has no Close:
// its last line ends at 10.97 0.42, just beside its start at 10.97 0.41. The lines of text are
// thin filled shapes, about 0.7 high, and not strokes, which is why they need InBlack and leave
// the line width alone.
constexpr SStep NoteSteps[] = {
    // The folded corner.
    {Width, 0.61}, {Move, 11.28, 0.54}, {Curve, 11.7, 0.88, 11.65, 7.15, 11.65, 7.15},
    {Curve, 11.65, 7.15, 17.69, 6.79, 17.53, 6.54}, {Curve, 17.44, 6.41, 11.07, 0.36, 11.28, 0.54}, {Close},
    {FillStroke},
    // The sheet.
    {Move, 10.97, 0.41}, {Curve, 11.48, 0.41, 11.8, 1.25, 11.79, 2.3}, {Curve, 11.78, 3.98, 11.79, 5.98, 11.79, 5.98},
    {Curve, 11.79, 5.98, 14.71, 5.98, 16.36, 6}, {Curve, 17.11, 6, 17.61, 6.41, 17.62, 6.84},
    {Curve, 17.62, 8.26, 17.62, 19.65, 17.62, 19.65}, {Line, 0.38, 19.65}, {Line, 0.38, 0.4}, {Line, 10.97, 0.42},
    {FillStroke},
    // Three lines of text.
    {InBlack}, {Move, 4.36, 15.91}, {Curve, 4.23, 15.91, 4.12, 15.75, 4.12, 15.55},
    {Curve, 4.12, 15.36, 4.23, 15.2, 4.36, 15.2}, {Line, 13.79, 15.2}, {Curve, 13.92, 15.2, 14.03, 15.36, 14.03, 15.55},
    {Curve, 14.03, 15.75, 13.92, 15.91, 13.79, 15.91}, {Line, 4.36, 15.91}, {Close}, {Fill},
    {Move, 4.36, 12.16}, {Curve, 4.23, 12.16, 4.12, 12, 4.12, 11.81}, {Curve, 4.12, 11.61, 4.23, 11.45, 4.36, 11.45},
    {Line, 13.79, 11.45}, {Curve, 13.92, 11.45, 14.03, 11.61, 14.03, 11.81},
    {Curve, 14.03, 12, 13.92, 12.16, 13.79, 12.16}, {Line, 4.36, 12.16}, {Close}, {Fill},
    {Move, 4.36, 8.41}, {Curve, 4.23, 8.41, 4.12, 8.25, 4.12, 8.06}, {Curve, 4.12, 7.86, 4.23, 7.7, 4.36, 7.7},
    {Line, 11.27, 7.7}, {Curve, 11.41, 7.7, 11.51, 7.86, 11.51, 8.06}, {Curve, 11.51, 8.25, 11.41, 8.41, 11.27, 8.41},
    {Line, 4.36, 8.41}, {Close}, {Fill},
};

// Painted from back to front: the white frame, the black shadows, then the bars. Each shadow lies
// about 0.55 to the right of its bar and as much below it, as with 6.34 1.35 and 5.79 1.9, so the
// bar must come later to cover most of it. InColor is needed because the steps before it have
// replaced the fill colour that DrawIcon set. The rectangles of a group form one path, painted by
// a single FillStroke.
constexpr SStep GraphSteps[] = {
    // The frame.
    {Width, 0.39}, {InWhite}, {Rectangle, 0.27, 0.24, 19.38, 19.38}, {FillStroke},
    // Shadows.
    {InBlack}, {Rectangle, 6.34, 1.35, 3.09, 8.89}, {Rectangle, 1.89, 1.35, 3.09, 13.18},
    {Rectangle, 10.79, 1.35, 3.09, 16.25}, {Rectangle, 15.24, 1.35, 3.1, 11.81}, {FillStroke},
    // Bars.
    {InColor}, {Rectangle, 5.79, 1.9, 3.1, 8.88}, {Rectangle, 1.34, 1.9, 3.1, 13.17},
    {Rectangle, 10.25, 1.9, 3.09, 16.24}, {Rectangle, 14.7, 1.9, 3.09, 11.8}, {FillStroke},
};

// One closed path runs along one edge of the bent wire, round its end, and back along the other
// edge. The wire is thus a band about 0.92 wide (from 5.65 to 6.57, for example), and filling it
// leaves the openings between the bends empty.
constexpr SStep PaperclipSteps[] = {
    {Width, 0.59}, {Move, 0.51, 13.63}, {Curve, 0.51, 13.25, 0.48, 4.38, 0.48, 3.74},
    {Curve, 0.48, 3.29, 0.49, 1.93, 1.38, 1.05}, {Curve, 1.89, 0.55, 2.59, 0.31, 3.45, 0.32},
    {Curve, 5.46, 0.36, 6.6, 1.61, 6.57, 3.76}, {Curve, 6.56, 4.66, 6.57, 10.39, 6.57, 10.45},
    {Curve, 6.57, 10.7, 6.36, 10.9, 6.11, 10.9}, {Curve, 5.86, 10.9, 5.65, 10.7, 5.65, 10.44},
    {Curve, 5.65, 10.21, 5.64, 4.66, 5.65, 3.75}, {Curve, 5.67, 2.09, 4.95, 1.27, 3.44, 1.24},
    {Curve, 2.83, 1.23, 2.35, 1.39, 2.03, 1.71}, {Curve, 1.4, 2.32, 1.4, 3.39, 1.4, 3.75},
    {Curve, 1.4, 4.37, 1.43, 13.24, 1.43, 13.63}, {Curve, 1.43, 13.97, 1.52, 15.65, 3.03, 15.65},
    {Curve, 3.91, 15.65, 4.29, 15.09, 4.29, 13.77}, {Line, 4.29, 13.63}, {Curve, 4.3, 13.3, 4.28, 9.3, 4.27, 7.24},
    {Curve, 4.27, 7.23, 4.27, 7.22, 4.27, 7.21}, {Curve, 4.28, 7, 4.25, 6.32, 3.96, 6.03},
    {Curve, 3.87, 5.94, 3.76, 5.89, 3.6, 5.9}, {Curve, 2.85, 5.91, 2.86, 7.23, 2.86, 7.24}, {Line, 2.84, 10.81},
    {Curve, 2.83, 11.07, 2.63, 11.27, 2.37, 11.27}, {Curve, 2.12, 11.27, 1.92, 11.06, 1.92, 10.81}, {Line, 1.94, 7.24},
    {Curve, 1.93, 6.47, 2.26, 5, 3.59, 4.98}, {Curve, 3.99, 4.97, 4.35, 5.12, 4.62, 5.4},
    {Curve, 5.21, 6.01, 5.2, 7.06, 5.19, 7.24}, {Curve, 5.19, 7.5, 5.22, 13.24, 5.2, 13.66}, {Line, 5.2, 13.77},
    {Curve, 5.21, 14.92, 4.92, 15.61, 4.51, 16.03}, {Curve, 4.08, 16.45, 3.53, 16.57, 3.03, 16.57},
    {Curve, 1.05, 16.57, 0.52, 14.72, 0.51, 13.63}, {Close}, {FillStroke},
};

// Only adds the path and paints nothing, so the caller decides how to paint it. The body runs
// counter-clockwise and the hole clockwise, which keeps the hole open when filled by the nonzero
// winding rule. Reversing one of them would fill the hole.
constexpr SStep TagOutline[] = {
    // With its hole.
    {Width, 0.59}, {Move, 18.32, 15.63}, {Line, 5.48, 15.63}, {Curve, 4.78, 15.63, 4.41, 15.03, 4.41, 15.03},
    {Line, 1.75, 9.23}, {Curve, 1.54, 8.89, 1.44, 8.44, 1.44, 8}, {Line, 1.44, 7.97},
    {Curve, 1.44, 7.54, 1.54, 7.09, 1.75, 6.75}, {Line, 4.42, 0.94}, {Curve, 4.42, 0.94, 4.78, 0.35, 5.48, 0.35},
    {Line, 18.32, 0.35}, {Curve, 19.02, 0.35, 19.58, 0.95, 19.58, 1.69}, {Line, 19.58, 14.29},
    {Curve, 19.58, 15.03, 19.02, 15.63, 18.32, 15.63},
    {Move, 3.73, 7}, {Curve, 3.18, 7, 2.74, 7.44, 2.74, 7.98}, {Curve, 2.74, 8.52, 3.18, 8.96, 3.73, 8.96},
    {Curve, 4.28, 8.96, 4.72, 8.52, 4.72, 7.98}, {Curve, 4.72, 7.44, 4.28, 7, 3.73, 7}, {Close},
};

// Can't be run alone: the first step strokes a path that must have been added before, which
// DrawIcon does with TagOutline. The string is stroked in three parts, after the text, with the
// width of 0.59 that the outline has set.
constexpr SStep TagSteps[] = {
    // Ends the outline.
    {Stroke},
    // Three lines of text.
    {InBlack}, {Move, 7.52, 11.86}, {Curve, 7.4, 11.86, 7.3, 11.71, 7.3, 11.53},
    {Curve, 7.3, 11.34, 7.4, 11.19, 7.52, 11.19}, {Line, 16.28, 11.19}, {Curve, 16.4, 11.19, 16.5, 11.34, 16.5, 11.53},
    {Curve, 16.5, 11.71, 16.4, 11.86, 16.28, 11.86}, {Line, 7.52, 11.86}, {Close}, {Fill},
    {Move, 7.52, 8.3}, {Curve, 7.4, 8.3, 7.3, 8.15, 7.3, 7.96}, {Curve, 7.3, 7.78, 7.4, 7.63, 7.52, 7.63},
    {Line, 16.28, 7.63}, {Curve, 16.4, 7.63, 16.5, 7.78, 16.5, 7.96}, {Curve, 16.5, 8.15, 16.4, 8.3, 16.28, 8.3},
    {Line, 7.52, 8.3}, {Close}, {Fill},
    {Move, 7.52, 4.74}, {Curve, 7.4, 4.74, 7.3, 4.59, 7.3, 4.4}, {Curve, 7.3, 4.21, 7.4, 4.06, 7.52, 4.06},
    {Line, 13.94, 4.06}, {Curve, 14.06, 4.06, 14.16, 4.21, 14.16, 4.4}, {Curve, 14.16, 4.59, 14.06, 4.74, 13.94, 4.74},
    {Line, 7.52, 4.74}, {Close}, {Fill},
    // The string.
    {Move, 3.03, 8.77}, {Curve, 3.03, 8.77, 3.47, 8.41, 3.32, 7.89}, {Curve, 3.17, 7.36, 1.16, 7.29, 0.68, 6.3},
    {Curve, 0.2, 5.3, 0.68, 2.9, 0.68, 2.9}, {Stroke},
    {Move, 2.45, 1.9}, {Curve, 2.45, 1.9, 1.08, 5.77, 0.68, 7.47}, {Curve, 0.33, 8.96, 1.71, 9.16, 1.71, 9.16},
    {Stroke}, {Move, 1.28, 6.43}, {Curve, 1.28, 6.32, 1.08, 6.24, 0.83, 6.24},
    {Curve, 0.58, 6.24, 0.38, 6.32, 0.38, 6.43}, {Curve, 0.38, 6.54, 0.58, 6.63, 0.83, 6.63},
    {Curve, 1.08, 6.63, 1.28, 6.54, 1.28, 6.43}, {Close}, {Stroke},
};

// The needle comes first so that the head covers its upper end. Its path stays open, so the top
// edge at y 6.35 is filled but not stroked. The head has a control point at x -0.51, outside the
// box, but the curve itself stays to the right of 0. The rims are open curves that are only
// stroked, with a thinner line.
constexpr SStep PushPinSteps[] = {
    // The needle.
    {Width, 0.61}, {Move, 6.63, 6.35}, {Line, 7.04, 0.36}, {Line, 7.4, 6.35}, {FillStroke},
    // The head.
    {Move, 11.95, 19.58}, {Curve, 12.63, 19.53, 9.78, 16.31, 9.78, 16.31}, {Line, 9.78, 10.26},
    {Curve, 9.78, 10.26, 14.37, 7.11, 13.51, 6.42}, {Curve, 12.74, 6.16, 1.4, 6.22, 0.52, 6.41},
    {Curve, -0.51, 7.17, 4.33, 10.25, 4.33, 10.25}, {Line, 4.33, 16.31}, {Curve, 4.33, 16.31, 1.42, 19.58, 2.16, 19.58},
    {Curve, 2.91, 19.58, 11.27, 19.63, 11.95, 19.58}, {Close}, {FillStroke},
    // Two rims.
    {Width, 0.2}, {Move, 4.31, 16.39}, {Curve, 4.31, 16.39, 6.08, 16.21, 7.08, 16.22},
    {Curve, 8.02, 16.23, 9.65, 16.39, 9.65, 16.39}, {Stroke},
    {Move, 4.53, 10.11}, {Curve, 4.53, 10.11, 6.16, 10.28, 7.29, 10.28}, {Curve, 8.4, 10.29, 9.86, 10.11, 9.86, 10.11},
    {Stroke},
};
// clang-format on

// In the order of EIcon.
constexpr std::span<const SStep> Pictures[] = {CommentSteps,   NoteSteps, GraphSteps,
                                               PaperclipSteps, TagSteps,  PushPinSteps};

// Neither begins nor ends a path by itself, so a table may leave one pending for the next call or
// for the caller. Black and white are derived from the icon's colour because the steps change the
// fill colour but not the colour space.
void Run(CContentGeneratorEx& generator, std::span<const SStep> steps, const DOC::CColor& color) {
  for (const auto& [operation, a, b, c, d, e, f] : steps) {
    // clang-format off
    switch (operation) {
      case Move: generator.MoveTo(a, b); break;
      case Line: generator.LineTo(a, b); break;
      case Curve: generator.CurveTo(a, b, c, d, e, f); break;
      case Rectangle: generator.Rectangle(a, b, c, d); break;
      case Close: generator.ClosePath(); break;
      case Fill: generator.Fill(); break;
      case Stroke: generator.Stroke(); break;
      case FillStroke: generator.FillStroke(); break;
      case Width: generator.SetLineWidth(a); break;
      case InColor: generator.SetFillColor(color); break;
      case InBlack: generator.SetFillColor(GetBlackLike(color)); break;
      case InWhite: generator.SetFillColor(GetWhiteLike(color)); break;
    }
    // clang-format on
  }
}

}  // namespace Icon

}  // namespace

EIcon GetNoteIcon(std::string_view name) { return name == "Comment" ? EIcon::Comment : EIcon::Note; }

// Names are compared exactly, so "tag" in lower case gets the push-pin.
EIcon GetAttachmentIcon(std::string_view name) {
  if (name == "Graph") return EIcon::Graph;
  if (name == "Paperclip") return EIcon::Paperclip;
  return name == "Tag" ? EIcon::Tag : EIcon::PushPin;
}

// The area that the step tables are laid out in, not the tight bounds of a picture: the paperclip
// reaches only to about x 6.6 of its 20. The comment is 20 wide and 18 high, the note 18 wide and
// 20 high, and the others are square.
BSE::CRect GetIconBox(EIcon icon) {
  return {0, 0, icon == EIcon::Note ? 18.0 : 20.0, icon == EIcon::Comment ? 18.0 : 20.0};
}

// The generator's line style, line width and colours stay changed afterwards, as nothing here
// saves or restores them.
void DrawIcon(CContentGeneratorEx& generator, EIcon icon, CColorSpace* space, const DOC::CColor& color) {
  constexpr int Mitred = 0, Round = 1;
  generator.SetFlatness(0);
  // Matters for the note, the one icon with mitred joins. At a limit of 4, corners sharper than
  // about 29 degrees are cut off instead of running out into a spike.
  generator.SetMiterLimit(4);
  generator.SetLineJoin(icon == EIcon::Note ? Mitred : Round);
  // Has to come before the steps, since some tables paint with this colour without setting it
  // first.
  SetFill(generator, space, color);
  SetStroke(generator, space, GetBlackLike(color));
  // Painting uses up the path, so the outline is added once for the fill and again for the stroke
  // that TagSteps begins with.
  if (icon == EIcon::Tag) {
    Icon::Run(generator, Icon::TagOutline, color);
    generator.Fill();
    Icon::Run(generator, Icon::TagOutline, color);
  }
  Icon::Run(generator, Icon::Pictures[int(icon)], color);
}

}  // namespace PDF
