// Content as operator values: the interpreter runs one operator at a time, and what it would paint is put in a queue.
#include <deque>

#include "doc/operator.h"
#include "font/pdf/font.h"
#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdfdoc/adapter/form.h"
#include "pdfdoc/adapter/function.h"
#include "pdfdoc/adapter/image.h"
#include "pdfdoc/adapter/path.h"
#include "pdfdoc/adapter/shading.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {
namespace {

// The mode counts only while overprinting is on: off with mode 1 is still OverprintOff, on with
// mode 0 is OverprintOn, and on with mode 1 is OverprintNonZero.
DOC::EOverprint ConvertOverprint(bool isOn, const CRenderingParameters& rendering) {
  if (!isOn) return DOC::OverprintOff;
  return rendering.overprintMode == 0 ? DOC::OverprintOn : DOC::OverprintNonZero;
}

DOC::EFillRule ConvertRule(bool evenOdd) { return evenOdd ? DOC::EvenOdd : DOC::NonZeroWinding; }

// Turns a parser that pushes into an iterator that is pulled. GetNext lets the parser run until
// one of the private painting callbacks has put something in m_queue, then hands out the front.
// The callbacks get the complete state with each call, so most state operators leave no operator
// value behind; saves, restores and matrices do, since later operators are placed by them.
class CContentExtractor final : public BSE::CObject,
                                public DOC::IExtractor<DOC::COperator>,
                                private IGraphicsOperators {
public:
  CContentExtractor(CContentBase* content, BSE::IErrorContext* context);

  void Reset() override;
  DOC::COperator GetNext() override;
  bool HasStoppedEarly() const override { return m_progress == Stopped; }

private:
  void SaveGraphicsState() override;
  void RestoreGraphicsState() override;
  void ConcatMatrix(const BSE::CMatrix& matrix) override;
  // Nothing to queue: the mask in force comes with the rendering parameters of each painting call
  // and is converted there.
  void SetSoftMask(PDF::CResources&, const PDF::CObjectPtr&, const CGraphicsState&) override {}
  void PaintPath(PDF::CResources&, const BSE::CPath& path, const CPaintParameters& fill, bool evenOddFill,
                 const CPaintParameters& stroke, double flatness, double smoothness, const CLineParameters& line,
                 bool clip, bool evenOddClip, const CRenderingParameters& rendering) override;
  void PaintImage(PDF::CResources&, PDF::CImage& image, bool overprint, const CRenderingParameters& rendering,
                  bool inlineImage, double alpha) override;
  void PaintImageMask(PDF::CResources&, PDF::CImage& image, const CPaintParameters& paint,
                      const CRenderingParameters& rendering, bool inlineImage, double smoothness) override;
  void PaintForm(PDF::CResources&, const PDF::CObjectPtr& form, const CGraphicsState& state) override;
  void PaintTransparencyGroup(PDF::CResources&, const PDF::CObjectPtr& form, const CGraphicsState& state,
                              bool overprint, const CRenderingParameters& rendering, double alpha) override;
  void PaintShading(PDF::CResources&, const PDF::CObjectPtr& shading, bool overprint,
                    const CRenderingParameters& rendering, double alpha, double smoothness) override;
  // Opens the list that ShowText fills. The whole text object becomes a single operator value,
  // queued by EndText.
  void BeginText(bool knockout) override { m_text = std::make_unique<DOC::CTextRunList>(knockout); }
  void EndText() override;
  void ShowText(PDF::CResources&, const CGraphicsState& state, const PDF::COperand* elements, int count,
                const BSE::CMatrix& textMatrix, double flatness, double smoothness, const CTextParameters& text,
                const CPaintParameters& fill, const CPaintParameters& stroke, const CLineParameters& line, bool clip,
                const CRenderingParameters& rendering) override;
  // Records on the content which parts of the state it used, as gathered by the parser up to its
  // end.
  void EndContent(const CGraphicsState& state) override { m_content->SetContextDependency(state.GetUsedMask()); }

  void Advance();
  bool InheritsColor(bool stroke) const;
  BSE::CObjectPtr<DOC::IPattern> GetPattern(const PDF::CObjectPtr& pattern, bool stroke);
  BSE::CObjectPtr<CForm> GetForm(const PDF::CObjectPtr& form, const CGraphicsState& state, bool knockout);
  void Convert(DOC::CTransferFunctions& functions, const CRenderingParameters& rendering);
  void Convert(DOC::CTransparencyState& transparency, double alpha, const CRenderingParameters& rendering);
  void Convert(DOC::CPaint& paint, const CPaintParameters& given, bool stroke, double smoothness,
               const CRenderingParameters& rendering);
  void Convert(DOC::CPaintState& state, const CPaintParameters& fill, const CPaintParameters& stroke, double flatness,
               double smoothness, const CLineParameters& line, const CRenderingParameters& rendering);
  // What images, groups and shadings are painted with.
  template <class Operation>
  void ConvertRendering(Operation& operation, bool overprint, double alpha, const CRenderingParameters& rendering) {
    // The operation types differ but share these three members, hence the template. Transfer
    // functions are left to the callers, as groups have none.
    operation.overprint = ConvertOverprint(overprint, rendering);
    operation.intent = rendering.intent;
    Convert(operation.transparency, alpha, rendering);
  }

  BSE::CObjectPtr<CContentBase> m_content;
  CDocument* m_document;
  BSE::IErrorContext* m_context;
  PDF::CResources m_resources;  // a copy: the fonts and spaces that it gathers are not to stay with the content
  // Must stay between m_resources and m_parser. Members are initialised in the order of their
  // declaration, and both this one and the parser are built from the copied resources.
  PDF::CDefaultColorSpaces m_defaultSpaces;
  CContentStreamParser m_parser;
  std::optional<PDF::CContentParserScope> m_scope;  // by which a form that paints itself is found out

  // Says how far the parser is, not the caller: operators may still wait in m_queue after it has
  // left Reading.
  enum EProgress { Reading, Ended, Stopped } m_progress = Reading;
  std::deque<DOC::COperator> m_queue;
  std::unique_ptr<DOC::CTextRunList> m_text;  // null outside text objects
  std::vector<BSE::CMatrix> m_matrices{1};    // into the space in which the content begins; one more for each save
  // Indexed by false for filling and true for stroking. They may be kept for good, since a colour
  // that the content did not set is the same wherever it is still in force.
  BSE::CObjectPtr<DOC::IPattern> m_inheritedPatterns[2];
  // Holds a reference, not just an address to compare with: a freed font's address could be taken
  // by another font, which would then get the wrong adapter.
  BSE::CObjectPtr<PDF::CFont> m_lastFont;
  BSE::CObjectPtr<DOC::IFont> m_lastFontAdapter;
};

// Uncoloured content gets an empty set of default colour spaces, and the parser is told of it too.
// The parser starts from the state and matrix that the content was given, so inherited values are
// in place before the first operator.
CContentExtractor::CContentExtractor(CContentBase* content, BSE::IErrorContext* context)
    : m_content(content),
      m_document(content->GetDocument()),
      m_context(context),
      m_resources(*content->GetResources(false)),
      m_defaultSpaces(content->IsColored() ? PDF::CDefaultColorSpaces(m_document, m_resources)
                                           : PDF::CDefaultColorSpaces()),
      m_parser(m_document, content->GetContentStream(), m_resources, content->GetStartState(), content->IsColored(),
               content->GetMatrix()) {
  // Registers this object as the receiver of the graphics operators. The conversion to the private
  // base IGraphicsOperators is possible only inside the class.
  m_parser.BeginParseContent(*this, CContentStreamParser::FreshTextState | CContentStreamParser::EncodedInlineImages);
}

// Brings everything that depends on the position back to the start. The inherited patterns and the
// last font stay, because they hold for any position in the content.
void CContentExtractor::Reset() {
  const CErrorContextPlug::CConnection connection(m_document->GetPlug(), m_context);
  m_parser.Reset();
  m_progress = Reading;
  m_queue.clear();
  m_text = nullptr;
  // Drops the matrices of saves that were still open and leaves one fresh matrix at the bottom.
  m_matrices.assign(1, {});
  m_scope.reset();
}

// One operator of the content may yield no value, as when it only sets a colour, or several, as
// when a fault closes what is open. So the parser is advanced until something is queued or reading
// is over.
DOC::COperator CContentExtractor::GetNext() {
  const CErrorContextPlug::CConnection connection(m_document->GetPlug(), m_context);
  while (m_queue.empty() && m_progress == Reading) Advance();
  // Reading is over and all has been handed out. Further calls come here again and return the same
  // empty operator until Reset.
  if (m_queue.empty()) {
    m_scope.reset();
    return DOC::COperator();
  }
  // Moved out before pop_front destroys the element.
  DOC::COperator next = std::move(m_queue.front());
  m_queue.pop_front();
  return next;
}

// What came before a fault stays, and what it left open is closed.
void CContentExtractor::Advance() {
  // Opened by the first step and then held across calls of GetNext, as the content counts as being
  // parsed until it is used up. Reset and the end of the queue let go of it.
  if (!m_scope) m_scope.emplace(m_content->GetContentObject());
  const int result = m_parser.ReadOperands();
  // The parser can get to the end and still have met a fault on the way; that counts as Stopped,
  // so that HasStoppedEarly tells the caller.
  if (result == PDF::TokEnd) m_progress = m_parser.HasEndedWithFault() ? Stopped : Ended;
  if (result != PDF::TokInvalid) return;
  m_progress = Stopped;
  // The text goes first, because it was begun inside the innermost save. After that each open save
  // gets its Restore: with two open there are three matrices, and two Restore operators are
  // queued. A consumer thus sees balanced operators even for broken content.
  EndText();
  while (m_matrices.size() > 1) RestoreGraphicsState();
}

void CContentExtractor::SaveGraphicsState() {
  // The copy becomes the current matrix, and the one below waits unchanged for the restore.
  m_matrices.push_back(m_matrices.back());
  m_queue.emplace_back(DOC::COperator::Save);
}

void CContentExtractor::RestoreGraphicsState() {
  // The bottom matrix is never removed, so back() is valid at any time, even after a restore
  // without a save.
  if (m_matrices.size() > 1) m_matrices.pop_back();
  m_queue.emplace_back(DOC::COperator::Restore);
}

void CContentExtractor::ConcatMatrix(const BSE::CMatrix& matrix) {
  // Kept up besides being queued, because GetForm needs the sum of all matrices so far.
  m_matrices.back().Concat(matrix);
  m_queue.emplace_back(matrix);
}

// Conversions.

bool CContentExtractor::InheritsColor(bool stroke) const {
  // A bit missing from the set mask means that the content has not set this colour itself and
  // still paints with the one it was started with.
  return !(m_parser.GetState().GetSetMask() & (stroke ? CGraphicsState::StrokeColor : CGraphicsState::FillColor));
}

BSE::CObjectPtr<DOC::IPattern> CContentExtractor::GetPattern(const PDF::CObjectPtr& pattern, bool stroke) {
  // A pattern that the content has set belongs to its own space and needs no matrix.
  if (!InheritsColor(stroke)) return m_document->GetPattern(pattern, m_document, m_context, m_defaultSpaces);
  // An inherited pattern was set outside, so the matrix for its space comes from the content. The
  // result is kept for the next use; null is not, and is tried again.
  BSE::CObjectPtr<DOC::IPattern>& inherited = m_inheritedPatterns[stroke];
  if (!inherited)
    inherited =
        m_document->GetPattern(pattern, m_document, m_context, m_defaultSpaces, m_content->GetPatternSpaces()[stroke]);
  return inherited;
}

// Works out, for filling and stroking apart, where a pattern that the form may inherit lies as
// seen from within the form. Without a pattern in force the space keeps its initial value.
BSE::CObjectPtr<CForm> CContentExtractor::GetForm(const PDF::CObjectPtr& form, const CGraphicsState& state,
                                                  bool knockout) {
  CPatternSpaces spaces;
  for (const bool stroke : {false, true}) {
    if (!(stroke ? state.GetStroke() : state.GetFill()).pattern) continue;
    // Leads from the form's space to the one in which this content begins, the form's own matrix
    // being applied first. With a scale of 2 in force and a form matrix that shifts by 10, x
    // becomes 2(x + 10); inverted, as needed here, x becomes x/2 - 10.
    BSE::CMatrix toForm = BSE::CMatrix(m_matrices.back()).Concat(PDF::GetMatrix(form["Matrix"]));
    // A matrix that flattens everything has no inverse, so no pattern space can be given.
    if (!toForm.Invert()) continue;
    // If this content has itself inherited the pattern, the way on to the space where it was set
    // is added. Nested forms build up the chain one link at a time.
    spaces[stroke] = InheritsColor(stroke) ? toForm.Concat(m_content->GetPatternSpaces()[stroke]) : toForm;
  }
  return m_document->GetForm(form, m_document, m_resources, state, knockout, spaces);
}

void CContentExtractor::Convert(DOC::CTransferFunctions& functions, const CRenderingParameters& rendering) {
  // Null entries and names are passed over, which leaves no function in that place.
  for (size_t i = 0; i < functions.size(); ++i)
    if (const PDF::CObjectPtr& object = rendering.transferFunctions[i]; object && !object->IsName())
      functions[i] = m_document->GetFunction(object, m_context).Get();
}

void CContentExtractor::Convert(DOC::CTransparencyState& transparency, double alpha,
                                const CRenderingParameters& rendering) {
  transparency.alpha = alpha;
  transparency.blendMode = rendering.blendMode;
  transparency.alphaIsShape = rendering.alphaIsShape;
  // The mask is looked up with its own matrix, not the current one, as the two can differ by the
  // time something is painted.
  if (rendering.softMask)
    transparency.softMask =
        m_document->GetSoftMask(rendering.softMask, rendering.softMaskMatrix, m_document, m_resources, m_context);
}

void CContentExtractor::Convert(DOC::CPaint& paint, const CPaintParameters& given, bool stroke, double smoothness,
                                const CRenderingParameters& rendering) {
  // Leaves the paint as it was, so that it counts as absent.
  if (!given.colorSpace) return;
  if (given.colorSpace->GetFamily() != DOC::Pattern) {
    paint.colorSpace = m_document->GetColorSpace(given.colorSpace, m_context, m_defaultSpaces);
  } else if (given.pattern) {
    // Only an uncoloured pattern needs a colour, given in the base space. For a coloured one base
    // is null, and so no space is asked for.
    PDF::CColorSpace* base = PDF::IsUncoloredPattern(given.pattern) ? given.colorSpace->GetBaseColorSpace() : nullptr;
    PDF::CColorSpace* prepared = m_document->GetColorSpace(base, m_context, m_defaultSpaces);
    // The pattern needs a colour whose space can't be had. The paint is left absent rather than
    // shown in a wrong colour.
    if (base && !prepared) return;
    paint.pattern = GetPattern(given.pattern, stroke);
    // Set only along with a pattern. If the pattern failed, a base space alone would look like a
    // plain colour, and the area would be filled solid.
    if (paint.pattern) paint.colorSpace = prepared;
    paint.smoothness = smoothness;
  }
  // A paint that came to nothing gets no colour or transparency, which also saves looking up its
  // soft mask.
  if (!paint.IsPresent()) return;
  paint.color = given.color;
  paint.overprint = ConvertOverprint(given.overprint, rendering);
  Convert(paint.transparency, given.alpha, rendering);
}

void CContentExtractor::Convert(DOC::CPaintState& state, const CPaintParameters& fill, const CPaintParameters& stroke,
                                double flatness, double smoothness, const CLineParameters& line,
                                const CRenderingParameters& rendering) {
  // Each paint is converted by itself, and either may end up absent. The line style is filled in
  // regardless, so readers must ask whether the stroke is present first.
  Convert(state.fill, fill, false, smoothness, rendering);
  Convert(state.stroke, stroke, true, smoothness, rendering);
  state.stroke.line = {line.width, uint32_t(line.cap), uint32_t(line.join),  line.miterLimit,
                       line.dash,  line.dashPhase,     line.strokeAdjustment};
  state.flatness = flatness;
  state.intent = rendering.intent;
  Convert(state.transferFunctions, rendering);
}

// Painting.

void CContentExtractor::PaintPath(PDF::CResources&, const BSE::CPath& path, const CPaintParameters& fill,
                                  bool evenOddFill, const CPaintParameters& stroke, double flatness, double smoothness,
                                  const CLineParameters& line, bool clip, bool evenOddClip,
                                  const CRenderingParameters& rendering) {
  if (path.IsEmpty()) return;  // an operator that had no path before it
  auto operation = std::make_unique<DOC::CPathPaint>(new CPath(path));
  Convert(*operation, fill, stroke, flatness, smoothness, line, rendering);
  operation->fill.rule = ConvertRule(evenOddFill);
  operation->clip = clip;
  operation->clipRule = ConvertRule(evenOddClip);
  m_queue.emplace_back(std::move(operation));
}

void CContentExtractor::PaintImage(PDF::CResources&, PDF::CImage& image, bool overprint,
                                   const CRenderingParameters& rendering, bool inlineImage, double alpha) {
  auto operation =
      std::make_unique<DOC::CImageOperation>(m_document->GetImage(image, inlineImage, m_context, m_defaultSpaces));
  // Without an adapter there is nothing to paint, and no operator is queued.
  if (!operation->image) return;
  ConvertRendering(*operation, overprint, alpha, rendering);
  Convert(operation->transferFunctions, rendering);
  m_queue.emplace_back(std::move(operation));
}

void CContentExtractor::PaintImageMask(PDF::CResources&, PDF::CImage& image, const CPaintParameters& paint,
                                       const CRenderingParameters& rendering, bool inlineImage, double smoothness) {
  auto operation = std::make_unique<DOC::CImageMaskOperation>(m_document->GetImageMask(image, inlineImage, m_context));
  // A mask is painted with the fill colour, so an inherited pattern is taken from the fill's
  // place.
  Convert(operation->paint, paint, false, smoothness, rendering);
  operation->intent = rendering.intent;
  Convert(operation->transferFunctions, rendering);
  m_queue.emplace_back(std::move(operation));
}

void CContentExtractor::PaintForm(PDF::CResources&, const PDF::CObjectPtr& form, const CGraphicsState& state) {
  // A plain form paints as though its content stood here, so it takes over the knockout setting of
  // this content.
  if (const auto adapter = GetForm(form, state, m_content->IsKnockout()))
    m_queue.emplace_back(std::make_unique<DOC::CFormOperation>(adapter));
}

void CContentExtractor::PaintTransparencyGroup(PDF::CResources& resources, const PDF::CObjectPtr& form,
                                               const CGraphicsState& state, bool overprint,
                                               const CRenderingParameters& rendering, double alpha) {
  // The parser may call this for a form without a group. Such a form goes the plain way, where the
  // parameters are not lost: its content starts from the state, which is passed on.
  if (!IsTransparencyGroup(form)) return PaintForm(resources, form, state);
  // Knockout is false whatever this content has, as a group doesn't take that setting from its
  // parent.
  auto operation = std::make_unique<DOC::CFormOperation>(GetForm(form, state, false));
  if (!operation->form) return;
  ConvertRendering(*operation, overprint, alpha, rendering);
  m_queue.emplace_back(std::move(operation));
}

void CContentExtractor::PaintShading(PDF::CResources&, const PDF::CObjectPtr& shading, bool overprint,
                                     const CRenderingParameters& rendering, double alpha, double smoothness) {
  auto operation = std::make_unique<DOC::CShadingOperation>(
      m_document->GetShading(shading, m_document, m_context, m_defaultSpaces), smoothness);
  // As for images, a shading that can't be adapted is left out.
  if (!operation->shading) return;
  ConvertRendering(*operation, overprint, alpha, rendering);
  Convert(operation->transferFunctions, rendering);
  m_queue.emplace_back(std::move(operation));
}

void CContentExtractor::ShowText(PDF::CResources&, const CGraphicsState& state, const PDF::COperand* elements,
                                 int count, const BSE::CMatrix& textMatrix, double flatness, double smoothness,
                                 const CTextParameters& text, const CPaintParameters& fill,
                                 const CPaintParameters& stroke, const CLineParameters& line, bool clip,
                                 const CRenderingParameters& rendering) {
  // The state that Type 3 fonts get is always the same.
  if (m_lastFont.Get() != text.font)
    m_lastFontAdapter = m_document->GetFont(text.font, m_document, m_resources, state, false);
  // Assigned even when the font is the same, which changes nothing then.
  m_lastFont = text.font;
  // Needs an open text object: m_text is used unchecked and is null outside BeginText and EndText.
  DOC::CTextRun& run = m_text->Add(m_lastFontAdapter, text.fontSize);
  // Keeps strings and numbers in their order: A, 120, B becomes a string, an adjustment and a
  // string in one run. Elements of other kinds are passed over.
  for (const PDF::COperand& element : std::span(elements, count)) {
    if (element.IsString()) run.AddString(std::string(element.GetText()));
    if (element.IsNumber()) run.AddAdjustment(element.real);
  }
  run.textMatrix = textMatrix;
  run.charSpacing = text.charSpacing;
  run.wordSpacing = text.wordSpacing;
  run.horizontalScaling = text.horizontalScaling;
  run.rise = text.rise;
  run.clip = clip;
  // The run is a paint state itself, so colours, line and transparency are converted into it
  // directly.
  Convert(run, fill, stroke, flatness, smoothness, line, rendering);
}

void CContentExtractor::EndText() {
  // A text object that showed nothing leaves no operator. The null test matters because Advance
  // calls this after a fault whether text was open or not.
  if (m_text && !m_text->runs.empty()) m_queue.emplace_back(std::move(m_text));
  m_text = nullptr;
}

}  // namespace

// The plug is connected here as well, since the constructor already looks at resources and colour
// spaces, which can meet errors.
BSE::CObjectPtr<DOC::IExtractor<DOC::COperator>> CContentBase::MakeOperatorExtractor(BSE::IErrorContext* context) {
  const CErrorContextPlug::CConnection connection(m_document->GetPlug(), context);
  return new CContentExtractor(this, context);
}

}  // namespace PDFDOC
