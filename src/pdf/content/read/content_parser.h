// Reads a content stream and calls one virtual operation for each operator, with typed operands and the graphics state
// kept up to date. What checks, measures or copies content derives from it.
//
// The base operations do what keeps the state right (a form's content is read too) and otherwise nothing, so a subclass
// overrides only what it is interested in. Misplaced operators are put in order: text objects are opened and closed and
// paths begun where the content forgot to; every such repair is reported and reading goes on.
#pragma once

#include <memory>
#include <vector>

#include "pdf/content/read/content_parser_base.h"
#include "pdf/content/read/graphics_state.h"
#include "pdf/content/read/marked_content_stack.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/content/read/path_pen.h"
#include "pdf/document/resources.h"

namespace PDF {

// What a content stream is read against.
class CParserContext {
public:
  CParserContext(CDocument* document, const CObjectPtr& resources) : resources(resources), state(document) {}
  virtual ~CParserContext() = default;

  CObjectPtr owner;  // the form or pattern the content belongs to; null for a page
  CResources resources;
  CGraphicsState state;  // in force when the content begins
};

class CContentParser : public CContentParserBase {
public:
  // The box and the rotation (degrees) are those of the page.
  CContentParser(CDocument* document, BSE::IStream* content, const BSE::CRect& box, int rotation);
  ~CContentParser() override;

  // Reads everything. False without a context, or when a subclass stopped it.
  virtual bool Parse(CParserContext* context, bool compatibility);

  const CGraphicsState& GetState() const { return m_state; }
  CGraphicsState& GetState() { return m_state; }
  // Hidden layers are read like all others.
  void SetIgnoreOptionalContent(bool ignore) { m_ignoreOptionalContent = ignore; }
  // Numbers beyond the limits of PDF are cut to them.
  void SetCheckNumbers(bool check) { m_checkNumbers = check; }
  bool ChecksNumbers() const { return m_checkNumbers; }
  bool HasPainted() const { return m_hasPainted; }

protected:
  // The objects of a content stream that an operator can be in.
  enum EState { Page, Path, ClippingPath, Text };

  // The parser and the context for the content of a form.
  virtual std::unique_ptr<CContentParser> CreateParser(CDocument* document, BSE::IStream* content,
                                                       const BSE::CRect& box, int rotation);
  virtual std::unique_ptr<CParserContext> CreateContext(CDocument* document, const CObjectPtr& resources);
  // Installs a context (null: none) and takes over its state.
  virtual void SetContext(CParserContext* context);

  virtual void OnSave();
  virtual void OnRestore();
  virtual void OnConcatMatrix(const BSE::CMatrix& matrix) { m_state.matrix.Concat(matrix); }
  virtual void OnSetLineWidth(double width) { m_state.lineWidth = width; }
  virtual void OnSetLineCap(int cap) { m_state.lineCap = cap; }
  virtual void OnSetLineJoin(int join) { m_state.lineJoin = join; }
  virtual void OnSetMiterLimit(double limit) { m_state.miterLimit = limit; }
  virtual void OnSetDash(const double* values, int count, double phase);
  virtual void OnSetRenderingIntent(const char* name) { m_state.SetRenderingIntent(name); }
  virtual void OnSetFlatness(double flatness) { m_state.flatness = flatness; }
  virtual void OnSetExtGState(const char* name);
  virtual void OnSetStrokeColorSpaceName(const char* name);
  virtual void OnSetFillColorSpaceName(const char* name);
  // The pattern's name, or null.
  virtual void OnSetStrokeColor(const DOC::CColor& color, const char* pattern);
  virtual void OnSetFillColor(const DOC::CColor& color, const char* pattern);
  virtual void OnShading(const char* name) {}

  virtual void OnMoveTo(double x, double y) {}
  virtual void OnLineTo(double x, double y) {}
  virtual void OnCurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {}
  virtual void OnRectangle(double x, double y, double width, double height) {}
  virtual void OnClip() {}
  virtual void OnClosePath() {}
  virtual void OnSetFillRule(bool evenOdd) {}
  virtual void OnSetClipRule(bool evenOdd) { OnSetFillRule(evenOdd); }
  virtual void OnStroke() {}
  virtual void OnFill() {}
  virtual void OnFillStroke() {}
  virtual void OnEndPath() {}  // also when painting is hidden

  // The image has its dictionary and its data as they stand in the content.
  virtual void OnInlineImage(const CObjectPtr& image) {}
  virtual void OnXObject(const char* name);
  virtual void OnForm(const char* name);
  virtual void OnImage(const char* name);

  virtual void OnBeginText();
  virtual void OnEndText();
  virtual void OnMoveText(double x, double y);
  virtual void OnSetTextMatrix(const BSE::CMatrix& matrix) { m_state.textMatrix = m_state.textLineMatrix = matrix; }
  virtual void OnSetCharSpacing(double spacing) { m_state.charSpacing = spacing; }
  virtual void OnSetWordSpacing(double spacing) { m_state.wordSpacing = spacing; }
  virtual void OnSetHorizontalScaling(double fraction) { m_state.horizontalScaling = fraction; }
  virtual void OnSetTextLeading(double leading) { m_state.negativeLeading = -leading; }
  virtual void OnSetFont(const char* name, double size);
  virtual void OnSetTextRenderingMode(int mode) { m_state.textRenderingMode = mode; }
  virtual void OnSetTextRise(double rise) { m_state.textRise = rise; }
  virtual void OnShowText(const COperand& string) { OnShowString(string); }
  virtual void OnShowString(const COperand& string);
  virtual void OnTextAdjustment(double number);
  virtual void OnShowTextArray(const COperand* elements, int count);
  virtual void OnSetCharWidth(double wx, double wy) {}
  virtual void OnSetCacheDevice(double wx, double wy, double llx, double lly, double urx, double ury) {}

  // Properties are the entries of a flat dictionary, a single name, or none.
  virtual void OnBeginMarkedContent(const char* tag, const COperand* properties, int count);
  virtual void OnMarkedContentPoint(const char* tag, const COperand* properties, int count) {}
  virtual void OnEndMarkedContent();
  virtual void OnStructParent(int64_t key) {}
  virtual void OnStructParents(int64_t key) {}

  int ProcessOperator(int op) override;
  // To the start of the content; placePage also turns and moves the page to its place.
  void InitializeState(bool placePage);
  bool RunLoop();
  // Reads a form or pattern with a parser of the same kind.
  std::unique_ptr<CContentParser> ParseForm(const CObjectPtr& form);

  CGraphicsState m_state;
  CParserContext* m_context = nullptr;
  BSE::CRect m_box;
  int m_rotation;
  bool m_hasPainted = false;
  bool m_ignoreOptionalContent = false;

private:
  struct SPathCalls;

  bool PutInOrder(int op);
  bool PutInOrderOnPage(int op, EOperatorClass kind);
  bool PutInOrderInPath(int op, EOperatorClass kind);
  bool PutInOrderInText(int op, EOperatorClass kind);
  bool BeginPath(int op);
  void BeginTextImplicitly();
  void EndTextImplicitly();
  void ReportMisplaced(EContentError code, int op) const;
  void ReportIfValidating(int op) const;

  int Dispatch(int op);
  int DispatchPath(int op);
  int DispatchPainting(int op);
  int DispatchState(int op);
  int DispatchLineParameter(int op);
  int DispatchDash();
  int DispatchDeviceColor(bool stroke, const char* space, int count);
  int DispatchColorInSpace(bool stroke, bool patterns);
  int DispatchTextParameter(int op);
  int DispatchTextArray();
  int DispatchColor(int op);
  int DispatchText(int op);
  int DispatchShowing(int op);
  int DispatchMarkedContent(int op);
  int ReadInlineImage();
  // Paints through one of the operations above, or ends the path when the content is hidden.
  void Paint(void (CContentParser::*paint)());
  int TooFewOperands();
  int CallWithName(void (CContentParser::*operation)(const char*));
  bool ReadNumbers(double* values, int count);
  double CheckNumber(double value);
  bool IsVisible() const { return m_marks.IsVisible(); }
  bool ShowsText() const { return m_state.font && m_state.fontSize != 0 && IsVisible(); }
  void SetParameter(EStateKey key, const CObjectPtr& value);
  void SetDashParameter(const CObjectPtr& value);
  void MoveOver(const COperand& element);  // the text matrix, over a string or a number
  void SetSoftMaskParameter(const CObjectPtr& value);
  CObjectPtr FindResource(const char* category, const char* name, EContentError missing) const;

  std::vector<CGraphicsState> m_saved;
  int m_unsaved = 0;  // levels above the ones that were saved
  EState m_object = Page;
  CPathPen m_pen;
  bool m_isPathOpen = false;     // begun and not yet painted
  bool m_hasTextMatrix = false;  // a text object was closed by force; the next one goes on from there
  BSE::CMatrix m_pendingTextMatrix, m_pendingLineMatrix;
  CMarkedContentStack m_marks;
  bool m_checkNumbers = false;
};

// Lets the pen draw into the parser's operations.
struct CContentParser::SPathCalls {
  void MoveTo(double x, double y) const { parser.OnMoveTo(x, y); }
  void LineTo(double x, double y) const { parser.OnLineTo(x, y); }
  void Bezier3To(double x1, double y1, double x2, double y2, double x3, double y3) const {
    parser.OnCurveTo(x1, y1, x2, y2, x3, y3);
  }
  void AddRect(double x, double y, double width, double height) const { parser.OnRectangle(x, y, width, height); }
  void ClosePath() const { parser.OnClosePath(); }

  CContentParser& parser;
};

}  // namespace PDF
