// Operator values as content. Their resources must be the document's own; the content is stored when the generator is
// released.
#include "bse/error_codes.h"
#include "bse/shield.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "doc/operator.h"
#include "pdf/color/color_space.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdfdoc/adapter/form.h"
#include "pdfdoc/adapter/image.h"
#include "pdfdoc/content/inherited_state.h"
#include "pdfdoc/fonts/font.h"

namespace PDFDOC {
namespace {

// Traces the reason, if there is one, and throws. The caller of Add learns of a refused operator
// by that exception, not by a result.
[[noreturn]] void RefuseOperator(const char* reason = nullptr) {
  if (reason) BSE::Trace("E", TraceComponent, reason);
  BSE::Throw(BSE::UnknownError);
}

// Turns the writer's false into an exception, so that writing code needs no results of its own.
void Require(bool isWritten) {
  if (!isWritten) RefuseOperator();
}

// What the last resource of a kind has turned out to be: finding that out costs more than writing an operator.
template <class Interface, class Result>
class CLastResult {
public:
  template <class Find>
  Result* Get(Interface* resource, Find find) {
    // A null result is remembered too. On the first call a null resource equals the empty
    // m_resource, so find is not run and the answer is null. If find throws, neither member has
    // changed and the old pair still belongs together.
    if (resource != m_resource.Get()) m_result = find();
    m_resource = resource;
    return m_result;
  }

private:
  // Keeps the resource alive, so that its address can't pass to another one and match by chance.
  BSE::CObjectPtr<Interface> m_resource;
  // A bare pointer: nothing here keeps the result alive.
  Result* m_result = nullptr;
};

// Writes operator values one by one into a stream in memory. Add picks a Write method by the type
// of the value; that method first brings the writer's state to what the value asks for and then
// writes the painting operator. The content itself gets the new stream only from Store, called by
// the destructor, so it is not replaced piecemeal.
class CContentGenerator final : public BSE::CObject, public DOC::IGenerator<DOC::COperator> {
public:
  CContentGenerator(CContentBase* content, BSE::IErrorContext* context);
  ~CContentGenerator() override;

  void Add(DOC::COperator op) override;
  // Only sets a flag; the destructor then skips Store and the content keeps its stream.
  void Abandon() override { m_isAbandoned = true; }

private:
  bool Store();
  PDF::CObjectPtr RequireObject(DOC::IResource* resource) const;

  void SetTransfer(const DOC::CTransferFunctions& functions);
  void SetSoftMask(DOC::ISoftMask* mask);
  void SetTransparency(const DOC::CTransparencyState& transparency, DOC::EOverprint overprint, bool stroke = false);
  void SetColor(const DOC::CPaint& paint, bool stroke);
  void SetPaint(const DOC::CPaint& paint, bool stroke);
  void SetLine(const DOC::CLineStyle& line);
  void SetPaintState(const DOC::CPaintState& state);

  void WriteSegments(const BSE::CPath& path);
  void WriteImage(DOC::IImageBase* image);
  void WriteRun(const DOC::CTextRun& run);
  void WriteStrings(const DOC::CTextRun& run);
  void Write(const DOC::CPathPaint& path);
  void Write(const DOC::CImageOperation& image);
  void Write(const DOC::CImageMaskOperation& mask);
  void Write(const DOC::CFormOperation& form);
  void Write(const DOC::CShadingOperation& shading);
  void Write(const DOC::CTextRunList& text);

  BSE::CObjectPtr<CContentBase> m_content;
  CDocument* m_document;
  BSE::IErrorContext* m_context;
  bool m_isColored;
  bool m_isAbandoned = false;
  // Declared before m_writer, which is constructed with it and would otherwise get a pointer not
  // yet initialised.
  PDF::CStreamPtr m_data = new BSE::CMemoryStream;
  PDF::CContentGeneratorEx m_writer;
  // Of content that is written back: they hold for what they stood for before.
  PDF::CDefaultColorSpaces m_defaultSpaces;
  CLastResult<DOC::IColorSpace, PDF::CColorSpace> m_spaces[2];  // for filling and stroking
  CLastResult<DOC::IFont, PDF::CFont> m_font;
  // Serves WriteStrings only, and is a member so that its memory is used again from run to run.
  std::vector<PDF::COperand> m_elements;
};

CContentGenerator::CContentGenerator(CContentBase* content, BSE::IErrorContext* context)
    : m_content(content),
      m_document(content->GetDocument()),
      m_context(context),
      m_isColored(content->IsColored()),
      m_writer(m_document, content->GetResources(true), m_data),
      m_defaultSpaces(m_document, *content->GetResources(true)) {
  // Comes before any Add, so that whatever the content has to put at its beginning precedes the
  // operators.
  content->BeginContent(m_writer);
}

CContentGenerator::~CContentGenerator() {
  const CErrorContextPlug::CConnection connection(m_document->GetPlug(), m_context);
  // Store throws when it fails, and an exception must not leave a destructor. The shield reports
  // it to the error context instead, which is the only way to learn of it.
  if (!m_isAbandoned) BSE::ShieldAndReport(m_context, false, [this] { return Store(); });
}

bool CContentGenerator::Store() {
  // The order counts: the writer must finish its output before the stream is rewound, and the
  // content reads the stream from its start. The first failure keeps the rest from running.
  if (!m_writer.Close() || !m_data->Rewind() || !m_content->SetContent(m_data)) BSE::Throw(BSE::Code::CannotWrite);
  return true;
}

void CContentGenerator::Add(DOC::COperator op) {
  const CErrorContextPlug::CConnection connection(m_document->GetPlug(), m_context);
  // Asks for one type after the other, and the first that fits ends the call. Save and Restore
  // carry no value, so they are told apart by type further down.
  if (const auto* path = op.Get<DOC::CPathPaint>()) return Write(*path);
  if (const auto* text = op.Get<DOC::CTextRunList>()) return Write(*text);
  if (const auto* matrix = op.Get<BSE::CMatrix>()) return m_writer.ConcatMatrix(*matrix);
  if (const auto* image = op.Get<DOC::CImageOperation>()) return Write(*image);
  if (const auto* mask = op.Get<DOC::CImageMaskOperation>()) return Write(*mask);
  if (const auto* form = op.Get<DOC::CFormOperation>()) return Write(*form);
  if (const auto* shading = op.Get<DOC::CShadingOperation>()) return Write(*shading);
  // An operator of type None writes nothing. An unknown type is traced but not refused, and the
  // content goes on without it.
  if (op.GetType() == DOC::COperator::Save)
    m_writer.Save();
  else if (op.GetType() == DOC::COperator::Restore)
    m_writer.Restore();
  else if (op.GetType() != DOC::COperator::None)
    BSE::Trace("E", TraceComponent, "TODO: Content generator: %d (unknown)", int(op.GetType()));
}

// Null for none; a resource of another document is refused.
PDF::CObjectPtr CContentGenerator::RequireObject(DOC::IResource* resource) const {
  if (!resource) return nullptr;
  // Tells a resource that was given but has no object in this document, which is refused, from
  // none at all, which is allowed.
  PDF::CObjectPtr object = m_document->GetObjectOf(resource);
  Require(object);
  return object;
}

// The state.

void CContentGenerator::SetTransfer(const DOC::CTransferFunctions& functions) {
  // One entry for each of the four places, null where there is no function.
  m_writer.GetState().transfer = MakeTransferEntry({RequireObject(functions[0]), RequireObject(functions[1]),
                                                    RequireObject(functions[2]), RequireObject(functions[3])});
}

void CContentGenerator::SetSoftMask(DOC::ISoftMask* mask) {
  // Without a mask something is set only if the writer still has one, so that content without
  // masks gets no needless entries.
  if (mask)
    m_writer.SetSoftMask(RequireObject(mask), mask->GetMatrix());
  else if (m_writer.GetState().softMask)
    m_writer.SetSoftMask(nullptr);
}

// Alpha and overprint are kept apart for filling and stroking, but blend mode, shape flag and soft
// mask exist once. When both paints are set, the later call decides on those.
void CContentGenerator::SetTransparency(const DOC::CTransparencyState& transparency, DOC::EOverprint overprint,
                                        bool stroke) {
  PDF::CGraphicsState& state = m_writer.GetState();
  (stroke ? state.strokeAlpha : state.fillAlpha) = transparency.alpha;
  state.blendMode = static_cast<int>(transparency.blendMode);
  state.alphaIsShape = transparency.alphaIsShape;
  SetSoftMask(transparency.softMask);
  (stroke ? state.strokeOverprint : state.fillOverprint) = overprint != DOC::OverprintOff;
  // The mode too is shared, so a paint without overprint leaves it alone: after a fill with
  // OverprintNonZero and a stroke with OverprintOff it is still 1.
  if (overprint != DOC::OverprintOff) state.overprintMode = overprint == DOC::OverprintNonZero;
}

void CContentGenerator::SetColor(const DOC::CPaint& paint, bool stroke) {
  // Each use has its own memory, so that alternating between a fill and a stroke space doesn't
  // defeat it. The space is mapped back through the default spaces before it is written.
  PDF::CColorSpace* space = m_spaces[stroke].Get(
      paint.colorSpace, [&] { return m_defaultSpaces.Restore(m_document->GetOwnColorSpace(paint.colorSpace)); });
  const PDF::CObjectPtr pattern = RequireObject(paint.pattern);
  // Pattern and space together mean an uncoloured pattern: its colour is given in that space,
  // which becomes the base in an array such as [/Pattern /DeviceRGB].
  if (pattern && space)
    space = PDF::CColorSpace::Create(m_document, PDF::MakeArray({PDF::MakeName("Pattern"), space->GetObject()}));
  else if (pattern)
    space = m_document->GetStandardColorSpace(DOC::Pattern);
  // Reached with neither a usable space nor a pattern; writing on would paint in whatever colour
  // was set last.
  if (!space) RefuseOperator("Content generator: color space or pattern was not copied");
  if (stroke) {
    // The space has to go before the colour, because choosing a space in PDF resets the colour to
    // its initial value.
    m_writer.SetStrokeColorSpace(space);
    m_writer.SetStrokeColor(paint.color, pattern);
  } else {
    m_writer.SetFillColorSpace(space);
    m_writer.SetFillColor(paint.color, pattern);
  }
}

// Content without colours of its own is given black, and writes none.
void RequireUncolored(const DOC::CPaint& paint) {
  if (!paint.colorSpace) return;
  const auto* device = dynamic_cast<const DOC::IDeviceColorSpace*>(paint.colorSpace.Get());
  if (!device || device->GetDeviceFamily() != DOC::DeviceGray)
    RefuseOperator("Content generator: invalid color space used in uncolored content stream.");
  // Gray has a single component, and 0 is black.
  if (paint.color[0] != 0) RefuseOperator("Content generator: invalid color value used in uncolored content stream.");
}

void CContentGenerator::SetPaint(const DOC::CPaint& paint, bool stroke) {
  if (m_isColored)
    SetColor(paint, stroke);
  else
    RequireUncolored(paint);
  // Written for uncoloured content as well, which is barred only from setting colours.
  SetTransparency(paint.transparency, paint.overprint, stroke);
  // A negative value means that none was given, and the writer's smoothness stays.
  if (paint.smoothness >= 0) m_writer.GetState().smoothness = paint.smoothness;
}

void CContentGenerator::SetLine(const DOC::CLineStyle& line) {
  constexpr uint32_t MiterJoin = 0;
  m_writer.GetState().strokeAdjustment = line.strokeAdjustment;
  m_writer.SetLineWidth(line.width);
  m_writer.SetLineCap(static_cast<int>(line.cap));
  m_writer.SetLineJoin(static_cast<int>(line.join));
  // Only a miter join makes use of the limit, so it is not written for the others.
  if (line.join == MiterJoin) m_writer.SetMiterLimit(line.miterLimit);
  m_writer.SetDash(line.dash.data(), static_cast<int>(line.dash.size()), line.dashPhase);
}

// Fill and stroke have one blend mode: that of the fill, if there is one.
void CContentGenerator::SetPaintState(const DOC::CPaintState& state) {
  if (state.fill.IsPresent()) SetPaint(state.fill, false);
  // The line style is meaningful only with a stroke. A paint that is only filled leaves the
  // writer's line settings as they are.
  if (state.stroke.IsPresent()) {
    SetPaint(state.stroke, true);
    SetLine(state.stroke.line);
  }
  // Setting the stroke has just overwritten the shared mode, so the fill's is put back: with
  // Multiply for the fill and Normal for the stroke, both are painted with Multiply.
  if (state.fill.IsPresent()) m_writer.GetState().blendMode = static_cast<int>(state.fill.transparency.blendMode);
  m_writer.SetFlatness(state.flatness);
  m_writer.SetRenderingIntent(state.intent);
  SetTransfer(state.transferFunctions);
}

// Paths.

void CContentGenerator::WriteSegments(const BSE::CPath& path) {
  const std::vector<BSE::CVertex>& v = path.GetVertices();
  for (size_t i = 0; i < v.size(); ++i) {
    // The closing flag shares the field with the kind of vertex and is taken off for the
    // comparisons.
    const int kind = v[i].command & ~BSE::CVertex::Closes;
    if (kind == BSE::CVertex::Move) {
      Require(m_writer.MoveTo(v[i].x, v[i].y));
    } else if (kind == BSE::CVertex::Line) {
      Require(m_writer.LineTo(v[i].x, v[i].y));
    } else if (kind == BSE::CVertex::Cubic) {
      // A curve takes up three vertices, two control points and the end. One cut short at the end
      // of the list is refused before anything beyond it is read.
      Require(i + 2 < v.size() && m_writer.CurveTo(v[i].x, v[i].y, v[i + 1].x, v[i + 1].y, v[i + 2].x, v[i + 2].y));
      // Leaves i on the end point of the curve, and the loop adds the third step. The closing flag
      // tested below is therefore that of the end point.
      i += 2;
    } else {
      BSE::Trace("D", TraceComponent, "ERROR: Unsupported Vertex operation %i", int(v[i].command));
    }
    if (v[i].command & BSE::CVertex::Closes) Require(m_writer.ClosePath());
  }
}

// One whose path has been lost is left out.
void CContentGenerator::Write(const DOC::CPathPaint& path) {
  if (!path.path) return;
  const BSE::CPath* segments = path.path->GetStorage();
  Require(segments);
  // All state goes before the first segment, as PDF allows no state operators between the building
  // of a path and its painting.
  SetPaintState(path);
  WriteSegments(*segments);
  // The clip must stand between the last segment and the painting operator; PDF applies it once
  // the path has been painted.
  if (path.clip) {
    m_writer.SetClipEvenOdd(path.clipRule == DOC::EvenOdd);
    Require(m_writer.Clip());
  }
  m_writer.SetFillEvenOdd(path.fill.rule == DOC::EvenOdd);
  // Both paints may be absent, as for a path that only clips. The call is needed even then, since
  // it ends the path.
  m_writer.PaintPath(path.fill.IsPresent(), path.stroke.IsPresent());
}

// Images, shadings and forms.

void CContentGenerator::WriteImage(DOC::IImageBase* image) {
  const PDF::CObjectPtr object = RequireObject(image);
  const auto* own = dynamic_cast<const CImageBase*>(image);
  // An inline image goes into the content with its data, any other is referred to by name as a
  // resource. An adapter that is not this module's own can't say which it is and is refused.
  Require(own &&
          (own->IsInline() ? m_writer.PaintInlineImage(object, object->GetStream()) : m_writer.PaintXObject(object)));
}

void CContentGenerator::Write(const DOC::CImageOperation& image) {
  SetTransparency(image.transparency, image.overprint);
  m_writer.SetRenderingIntent(image.intent);
  SetTransfer(image.transferFunctions);
  WriteImage(image.image);
}

void CContentGenerator::Write(const DOC::CImageMaskOperation& mask) {
  // The mask is a stencil for the fill colour, so the fill paint is set and the stroke left alone.
  SetPaint(mask.paint, false);
  m_writer.SetRenderingIntent(mask.intent);
  SetTransfer(mask.transferFunctions);
  WriteImage(mask.imageMask);
}

void CContentGenerator::Write(const DOC::CShadingOperation& shading) {
  SetTransparency(shading.transparency, shading.overprint);
  m_writer.SetRenderingIntent(shading.intent);
  SetTransfer(shading.transferFunctions);
  // Set without a test for negative values, unlike in SetPaint: a shading operator brings its own
  // smoothness.
  m_writer.GetState().smoothness = shading.smoothness;
  Require(m_writer.PaintShading(RequireObject(shading.shading)));
}

// The values with which a plain form can be painted without loss, since it has no group to which
// others would apply.
bool HasDefaultTransparency(const DOC::CFormOperation& form) {
  const DOC::CTransparencyState& transparency = form.transparency;
  return form.overprint == DOC::OverprintOff && form.intent == DOC::RelativeColorimetric && transparency.alpha == 1 &&
         transparency.blendMode == Normal && !transparency.softMask;
}

// The form gets the state that it had where it was read, as far as its content depends on that.
void CContentGenerator::Write(const DOC::CFormOperation& operation) {
  auto* form = dynamic_cast<CForm*>(operation.form.Get());
  // Needs this module's own form, which alone knows the state it was read with and what its
  // content depends on.
  Require(form);
  const PDF::CObjectPtr object = RequireObject(form);
  SetTransfer({});  // content that does not depend on them counts on having none
  // Comes before the group's own transparency, so that the values of the operation win where both
  // set the same thing.
  ApplyInheritedState(*form->GetGraphicsState(), form->GetContextDependency(), m_writer);
  if (!form->IsPlainContent()) {
    SetTransparency(operation.transparency, operation.overprint);
    m_writer.SetStrokeAlpha(operation.transparency.alpha);  // it means nothing to a group, but some viewers heed it
    m_writer.SetRenderingIntent(operation.intent);
  } else {
    // A plain form is still painted, with the inherited state alone; settings that can't be
    // applied to it are traced and not written.
    if (!HasDefaultTransparency(operation))
      BSE::Trace("E", TraceComponent,
                 "Content generator: Non-group form XObject cannot be applied with non-default transparency "
                 "parameters.");
    if (m_content->IsKnockout() != form->GetStoredKnockout())
      BSE::Trace(
          "E", TraceComponent,
          "Content generator: Non-group form XObject must have the same knockout setting as the parent content.");
  }
  Require(m_writer.PaintXObject(object));
}

// Text.

// Knockout and soft mask can't be set within a text object.
void CContentGenerator::Write(const DOC::CTextRunList& text) {
  m_writer.GetState().textKnockout = text.knockout;
  // Sets the first run's state while the text object isn't open yet, so that its soft mask is in
  // place in time. WriteRun sets the state again for each run, the first included.
  if (!text.runs.empty()) SetPaintState(*text.runs.front());
  m_writer.BeginText();
  for (const auto& run : text.runs) WriteRun(*run);
  m_writer.EndText();
}

// A run that goes on where the last one ended needs no position; the two were only rounded in different ways.
bool IsSamePlace(const BSE::CMatrix& m, const BSE::CMatrix& n) {
  // Grows with the scale of the text: with a = 12 and b = 0 the offsets may differ by 0.000000012
  // in sum. The other four entries must be equal exactly. If a and b are both 0, only equal
  // offsets pass.
  const double tolerance = 1e-9 * (std::abs(m.a) + std::abs(m.b));
  return m.a == n.a && m.b == n.b && m.c == n.c && m.d == n.d && std::abs(m.e - n.e) + std::abs(m.f - n.f) <= tolerance;
}

void CContentGenerator::WriteRun(const DOC::CTextRun& run) {
  if (!IsSamePlace(run.textMatrix, m_writer.GetState().textMatrix)) m_writer.SetTextMatrix(run.textMatrix);
  SetPaintState(run);
  // PDF folds the three answers into one number: 0 fills, 1 strokes, 2 does both, 3 does neither,
  // and 4 more also clips.
  m_writer.SetRenderMode(PDF::CContentGenerator::GetRenderMode(run.fill.IsPresent(), run.stroke.IsPresent(), run.clip));
  m_writer.SetFontSize(run.fontSize);
  PDF::CFont* font = m_font.Get(run.font, [&] {
    // The font must be this module's adapter and belong to this document; otherwise the result is
    // null, and that too is remembered for runs with the same font.
    const auto* own = dynamic_cast<const CFont*>(run.font.Get());
    return own && own->GetFont()->GetDocument() == m_document ? own->GetFont() : nullptr;
  });
  if (font)
    m_writer.SetFont(font);
  else
    BSE::Trace("E", TraceComponent, "Content generator: font was not copied");
  m_writer.SetCharSpacing(run.charSpacing);
  m_writer.SetWordSpacing(run.wordSpacing);
  m_writer.SetHorizontalScaling(run.horizontalScaling);
  m_writer.SetRise(run.rise);
  WriteStrings(run);
}

void CContentGenerator::WriteStrings(const DOC::CTextRun& run) {
  // Strings with nothing between them show the same as one string, so AB and C are written as ABC,
  // which is shorter.
  if (run.adjustments.empty()) {
    std::string joined;
    for (const std::string& codes : run.strings) joined += codes;
    m_writer.ShowString(std::string_view(joined));
    return;
  }
  m_elements.clear();
  for (size_t i = 0; i < run.strings.size(); ++i) {
    // Only an adjustment other than zero gets an element, put before its string: A and B with 120
    // before the second give A, 120, B.
    if (const double adjustment = run.GetAdjustment(i)) {
      m_elements.emplace_back().kind = PDF::TokReal;
      m_elements.back().real = adjustment;
    }
    m_elements.emplace_back().kind = PDF::TokString;
    // Given apart from the text because character codes may contain zero bytes, at which a C
    // string would end.
    m_elements.back().length = static_cast<uint32_t>(run.strings[i].size());
    // Points into the run without copying. This is enough, as the elements are used up by
    // ShowStrings before the run can go away.
    m_elements.back().text = run.strings[i].c_str();
  }
  m_writer.ShowStrings(m_elements.data(), static_cast<int>(m_elements.size()));
}

}  // namespace

BSE::CObjectPtr<DOC::IGenerator<DOC::COperator>> CContentBase::MakeOperatorGenerator(BSE::IErrorContext* context) {
  // The generator holds a reference to the content, which thus lives at least until the new stream
  // has been stored.
  return new CContentGenerator(this, context);
}

}  // namespace PDFDOC
