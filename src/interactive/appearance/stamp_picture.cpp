/*
 * Draws a rubber stamp as a form that holds a rounded frame with a gradient and one line of text
 * over it. CreateTextStamp measures the text to get the box, picks the colours and lets a form
 * builder run CStampPainter on that box. The painter adds its pattern and graphics states to the
 * generator's resources as it goes. Measuring and painting both rely on SetStampFont, and the box
 * fits the text only as long as they do.
 */
#include "interactive/appearance/stamp_picture.h"

#include "doc/color_space.h"
#include "interactive/appearance/device_color.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

using CStampColor = double[3];

// The rows are picked by the numbers of EStampColors, so they must stay in the order green, red,
// blue. The first two colours are the ends of the gradient; each is given as red, green and blue
// from 0 to 1.
constexpr struct SStampColors {
  CStampColor dark, light, frame, text;
} StampColors[] = {
    {{0.812, 0.878, 0.776}, {0.949, 0.969, 0.922}, {0.16078, 0.25882, 0.07059}, {0.2549, 0.41568, 0.1098}},
    {{1.0, 0.78, 0.78}, {0.976, 0.922, 0.91}, {0.56862, 0.05882, 0.01961}, {0.56862, 0.05882, 0.01961}},
    {{0.792, 0.812, 0.89}, {0.898, 0.949, 1.0}, {0.16078, 0.2549, 0.41568}, {0.2549, 0.2549, 0.41568}}};

DOC::CColor ToColor(const CStampColor& rgb) { return {rgb[0], rgb[1], rgb[2]}; }

// A change of font or size here alters the width of the box and the drawn text alike, but not the
// fixed height and text position.
void SetStampFont(CContentGeneratorEx& generator, CDocument& document) {
  generator.SetFont(document.CreateStandardFont(u"Helvetica-BoldOblique", "WinAnsiEncoding"));
  generator.SetFontSize(30);
}

class CStampPainter {
public:
  CStampPainter(CDocument& document, EFormUse use, CContentGeneratorEx& generator, const BSE::CRect& box)
      : m_document(document), m_use(use), m_generator(generator), m_box(box) {}

  void Paint(CTextView text, const SStampColors& colors, bool allowsTransparency) {
    CColorSpace* rgb = m_document.GetStandardColorSpace(DOC::DeviceRGB);
    const CObjectPtr gradient = CreateGradient(colors);
    m_generator.GetResources().AddNamedResource("Pattern", "P0", gradient);
    m_generator.SetFillColorSpace(m_document.GetStandardColorSpace(DOC::Pattern));
    m_generator.SetFillColor({}, gradient);
    // States and colours are set before AddFrame, since PDF allows no such operators between
    // building a path and painting it.
    if (allowsTransparency) SetOpacity("GS0", 0.85);
    SetStroke(m_generator, rgb, ToColor(colors.frame));
    AddFrame();
    m_generator.FillStroke();

    // A graphics state stays in force, so without this second one the text would be drawn at 0.85
    // as well.
    if (allowsTransparency) SetOpacity("GS1", 1);
    SetFill(m_generator, rgb, ToColor(colors.text));
    SetStampFont(m_generator, m_document);
    m_generator.SetTextPosition(9, 13);
    m_generator.ShowText(text.data(), nullptr, static_cast<int>(text.size()));
  }

private:
  CObjectPtr Create(CEntries entries) const {
    return AddEntries(CreateAppearanceObject(*m_document.GetFile(), m_use), entries);
  }

  // From light at the lower left corner to dark at the upper right one.
  CObjectPtr CreateGradient(const SStampColors& colors) const {
    const CObjectPtr blend = Create({{"C0", MakeRealArray(colors.dark)},
                                     {"C1", MakeRealArray(colors.light)},
                                     {"Domain", MakeIntegerArray({0, 1})},
                                     {"FunctionType", MakeInteger(2)},
                                     {"N", MakeInteger(1)}});
    // Turns the blend round: with Encode [1 0] the start, 0, becomes 1 and gives light, and the
    // end, 1, becomes 0 and gives dark. A single function has no inner bounds, hence the empty
    // array.
    const CObjectPtr reversed = Create({{"Bounds", MakeArray()},
                                        {"Domain", MakeIntegerArray({0, 1})},
                                        {"Encode", MakeIntegerArray({1, 0})},
                                        {"FunctionType", MakeInteger(3)},
                                        {"Functions", MakeArray({blend})}});
    const CObjectPtr shading = Create({{"Coords", CreateRectArray(m_box)},
                                       {"ColorSpace", MakeName("DeviceRGB")},
                                       {"Extend", MakeArray({MakeBoolean(true), MakeBoolean(true)})},
                                       {"Function", reversed},
                                       {"ShadingType", MakeInteger(2)}});
    return Create({{"Type", MakeName("Pattern")},
                   {"Matrix", CreateMatrixArray({})},
                   {"PatternType", MakeInteger(2)},
                   {"Shading", shading}});
  }

  void SetOpacity(const char* name, double opacity) {
    const CObjectPtr state = Create({{"AIS", MakeBoolean(false)},
                                     {"BM", MakeName("Normal")},
                                     {"CA", MakeReal(opacity)},
                                     {"Type", MakeName("ExtGState")},
                                     {"ca", MakeReal(opacity)}});
    m_generator.GetResources().AddNamedResource("ExtGState", name, state);
    m_generator.SetExtGState(name);
  }

  // Takes the box to begin at 0, 0, as only its right and top edges are read. A box of 122 by 50
  // gets a frame from 3, 3 to 119, 47.
  void AddFrame() {
    constexpr double Margin = 3, Corner = 7;
    const double left = Margin, bottom = Margin, right = m_box.x2 - Margin, top = m_box.y2 - Margin;
    // Draws a straight edge up to end, then rounds the corner to next; the control points are end
    // itself and the corner. The four calls run counterclockwise and finish where MoveTo began.
    const auto side = [this](const BSE::CPoint& end, const BSE::CPoint& corner, const BSE::CPoint& next) {
      m_generator.LineTo(end.x, end.y);
      m_generator.CurveTo(end.x, end.y, corner.x, corner.y, next.x, next.y);
    };
    m_generator.MoveTo(left + Corner, bottom);
    side({right - Corner, bottom}, {right, bottom}, {right, bottom + Corner});
    side({right, top - Corner}, {right, top}, {right - Corner, top});
    side({left + Corner, top}, {left, top}, {left, top - Corner});
    side({left, bottom + Corner}, {left, bottom}, {left + Corner, bottom});
  }

  CDocument& m_document;
  const EFormUse m_use;
  CContentGeneratorEx& m_generator;
  const BSE::CRect m_box;
};

}  // namespace

// The generator serves only to measure the text. A text 100 wide gets a box 122 wide: painted from
// x = 9, it leaves 13 free on the right.
BSE::CRect GetTextStampBox(CDocument& document, CTextView text) {
  constexpr double Margins = 22, Height = 50;
  CContentGeneratorEx generator(nullptr, MakeDictionary(), nullptr);
  SetStampFont(generator, document);
  return {0, 0, generator.GetTextWidth(text.data(), static_cast<int>(text.size())) + Margins, Height};
}

CObjectPtr CreateTextStamp(CDocument& document, EFormUse use, CTextView text, int colors, bool allowsTransparency) {
  const BSE::CRect box = GetTextStampBox(document, text);
  // A number such as -1 or 7 would index outside the table, so it falls back to the first row.
  const SStampColors& scheme = StampColors[colors == RedStamp || colors == BlueStamp ? colors : GreenStamp];
  return CFormBuilder(document, use).Draw(box, [&](CContentGeneratorEx& generator) {
    CStampPainter(document, use, generator, box).Paint(text, scheme, allowsTransparency);
  });
}

}  // namespace PDF
