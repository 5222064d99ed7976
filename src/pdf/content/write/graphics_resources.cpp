/*
 * Writes strokes, paints and transparency into content, and finishes content as a form. The output
 * keeps pointers to the stroke and paints written last; each new one replaces its predecessor
 * there and is compared with it, so that unchanged settings cost no operators. This reads the
 * predecessor's fields, so it must still be alive. Colour spaces, patterns and transparency states
 * go into the resources, and the content refers to them by the names given there.
 */
#include "pdf/content/write/graphics_resources.h"

#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

CColorSpace* GetDeviceSpaceOf(CDocument* document, const DOC::CColor& color) {
  const int count = color.GetCount();
  // Three numbers mean RGB and four CMYK; any other count, also that of an unset colour, falls
  // back to gray.
  return CColorSpace::GetDeviceColorSpace(document, count == 3 || count == 4 ? count : 1);
}

// The colour of a stencil needs a space below the pattern space.
CColorSpace* GetPatternSpaceOf(CDocument* document, const DOC::CColor& color) {
  // Without a colour the tiles bring their own. With one of three numbers the space becomes
  // Pattern over DeviceRGB.
  if (!color.IsSet()) return document->GetStandardColorSpace(DOC::Pattern);
  return CColorSpace::Create(document,
                             MakeArray({MakeName("Pattern"), MakeName(GetDeviceSpaceOf(document, color)->GetName())}));
}

}  // namespace

CGraphicsOutput::CGraphicsOutput(CDocument* document, const CObjectPtr& resources)
    : m_document(document), m_generator(new BSE::CMemoryStream), m_resources(resources) {}

CStreamPtr CGraphicsOutput::TakeContent() {
  // Fetched before Close, after which the generator is expected to have no stream; ~CGraphics
  // tests for that.
  const CStreamPtr content = m_generator.GetStream();
  return m_generator.Close() && content->Rewind() ? content : nullptr;
}

bool CGraphicsOutput::EndForm(CForm& form) {
  const CStreamPtr content = TakeContent();
  // Tested before the form is touched, so a second delivery leaves its entries as they are.
  if (!content) return false;
  AddEntries(form, {{"Type", MakeName("XObject")}, {"Subtype", MakeName("Form")}, {"FormType", MakeInteger(1)}});
  form.SetResources(m_resources);
  return form->Encode(content, "FlateDecode", nullptr);
}

void SelectColorSpace(CContentGenerator& generator, CResources& resources, const CColorSpace& space, bool stroke) {
  // The plain Pattern space needs no resource, as content may name it directly; one with a base
  // space is an array and must be registered.
  if (space.GetFamily() == DOC::Pattern && !space.GetBaseColorSpace())
    return generator.WriteColorSpace(nullptr, stroke);
  generator.WriteColorSpace(resources.AddColorSpace(space.GetDocument(), space.GetObject()).c_str(), stroke);
}

CStroke::CStroke(int cap, int join, int dashCount, const double* dash, double width, double miterLimit, double phase)
    : m_phase(phase),
      m_miterLimit(miterLimit),
      m_width(width),
      m_dashCount(std::clamp(dashCount, 0, MaxDash)),
      m_cap(cap),
      m_join(join) {
  // The count is clamped to what m_dash holds and extra dashes are dropped. For a count of 0
  // nothing is read, so dash may be null.
  std::copy_n(dash, m_dashCount, m_dash.begin());
}

void CStroke::Write(CGraphicsOutput& output) {
  const CStroke* last = std::exchange(output.GetLastWritten().stroke, this);
  // With no predecessor every field counts as different, and the full set is written.
  const auto differs = [&](auto field) { return !last || last->*field != this->*field; };
  CContentGenerator& generator = output.GetGenerator();
  if (differs(&CStroke::m_width)) generator.WriteLineWidth(m_width);
  if (differs(&CStroke::m_cap)) generator.WriteLineCap(m_cap);
  if (differs(&CStroke::m_join)) generator.WriteLineJoin(m_join);
  if (differs(&CStroke::m_miterLimit)) generator.WriteMiterLimit(m_miterLimit);
  // Dashes and phase share one operator, so a change in either writes both.
  if (differs(&CStroke::m_dashCount) || differs(&CStroke::m_dash) || differs(&CStroke::m_phase))
    generator.WriteDash(m_dash.data(), m_dashCount, m_phase);
}

void CTransparency::Write(CGraphicsOutput& output, bool stroke) {
  // One state for filling and one for stroking, made on first use and kept, so later writes
  // register the same object.
  CObjectPtr& state = m_states[stroke];
  if (!state)
    state = MakeDictionary({{stroke ? "CA" : "ca", MakeReal(m_alpha)},
                            {"AIS", MakeBoolean(m_alphaIsShape)},
                            {"BM", MakeName(GetBlendModeName(std::max(m_blendMode, 0)))}});
  output.GetGenerator().WriteExtGState(output.GetResources().AddExtGState(output.GetDocument(), state).c_str());
}

CPaint::CPaint() = default;
CPaint::CPaint(CColorSpace* space, const DOC::CColor& color, CTransparency* transparency)
    : m_space(space), m_color(color), m_transparency(transparency) {}
CPaint::CPaint(const CPaint&) = default;
CPaint& CPaint::operator=(const CPaint&) = default;
CPaint::~CPaint() = default;

void CPaint::Write(CGraphicsOutput& output, bool stroke) {
  // The device space is settled on the first write, when a document is at hand, and kept from then
  // on.
  if (!m_space) m_space = GetDeviceSpaceOf(output.GetDocument(), m_color);
  CGraphicsOutput::SLastWritten& written = output.GetLastWritten();
  const CPaint* last = std::exchange(stroke ? written.strokePaint : written.fillPaint, this);
  // Going from a transparent paint to one without transparency must write the opaque state, or the
  // old alpha would stay in force. This stands before the early return, since two paints of one
  // colour may differ in alpha.
  if (m_transparency != (last ? last->m_transparency : nullptr))
    (m_transparency ? *m_transparency : output.GetOpaque()).Write(output, stroke);

  const bool isSameSpace = last && last->m_space == m_space;
  if (isSameSpace && last->m_color == m_color && last->m_pattern == m_pattern) return;
  // The device colour operators, such as "rg", select their space themselves; other families need
  // it chosen first.
  if (!isSameSpace && m_space->GetFamily() > DOC::DeviceCMYK)
    SelectColorSpace(output.GetGenerator(), output.GetResources(), *m_space, stroke);
  WriteColor(output, stroke);
}

void CPaint::WriteColor(CGraphicsOutput& output, bool stroke) const {
  CContentGenerator& generator = output.GetGenerator();
  // A pattern is preceded by the numbers of its own colour, none if it is unset; a plain colour
  // gives as many as its space has components. A red stencil thus writes 1 0 0 before the
  // pattern's name.
  for (int i = 0; i < (m_pattern ? m_color.GetCount() : m_space->GetNumberOfComponents()); ++i) {
    generator.WriteNumber(m_color[i]);
    generator.WriteText(" ");
  }
  const char* name = CContentGenerator::GetColorOperator(m_space->GetFamily(), stroke);
  if (!m_pattern) return generator.WriteLine(name);
  generator.WriteNamedOperator(output.GetResources().AddPattern(output.GetDocument(), m_pattern).c_str(), name);
}

CTilingPatternPaint::CTilingPatternPaint(CDocument* document, const DOC::CColor& color, const CForm& form, double step)
    : CPaint(GetPatternSpaceOf(document, color), color, nullptr) {
  // The form's own object becomes the pattern. Paint type 2 marks a stencil coloured by the paint,
  // 1 a tile with colours of its own. The one step spaces the tiles both ways.
  m_pattern = AddEntries(form, {{"Type", MakeName("Pattern")},
                                {"PatternType", MakeInteger(1)},
                                {"PaintType", MakeInteger(color.IsSet() ? 2 : 1)},
                                {"TilingType", MakeInteger(1)},
                                {"XStep", MakeReal(step)},
                                {"YStep", MakeReal(step)}});
}

void CForm::SetBBox(const BSE::CRect& box) { (*this)->AddEntry("BBox", CreateRectArray(box)); }
void CForm::SetMatrix(const BSE::CMatrix& matrix) { (*this)->AddEntry("Matrix", CreateMatrixArray(matrix)); }
// Takes the output's content, so a CGraphics ended this way has nothing left for its destructor to
// deliver.
bool CForm::End(CGraphicsOutput& output) { return output.EndForm(*this); }

}  // namespace PDF
