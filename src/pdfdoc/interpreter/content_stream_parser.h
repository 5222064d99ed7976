// The interpreter that renders: reads one content stream (a page, a form, a pattern cell, a glyph procedure) and drives
// a painter with it.
//
// Structure that the content gets wrong is put right towards the painter: text objects are opened and closed, missing Q
// are added at the end. A wrong operand or an unknown resource ends the content; what came before it stays painted.
#pragma once

#include <memory>
#include <vector>

#include "bse/path.h"
#include "pdf/content/read/content_parser_base.h"
#include "pdf/content/read/marked_content_stack.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/content/read/path_pen.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDF {
class CImage;
class CResources;
}  // namespace PDF

namespace PDFDOC {

class IGraphicsOperators;

class CContentStreamParser : public PDF::CContentParserBase {
public:
  enum EOption : unsigned {
    AllOptionalContent = 1,   // hidden layers are painted too
    FreshTextState = 2,       // ShowText gets the document's default state instead of the current one
    EncodedInlineImages = 4,  // their data stay as the content has them
  };

  // The resources and the document must outlive the interpreter. Without an initial state the document's defaults hold.
  // Content that is not coloured (glyph procedures that are mere shapes) paints black and ignores images. The matrix is
  // concatenated into the matrix of an inherited soft mask.
  CContentStreamParser(PDF::CDocument* document, BSE::IStream* content, PDF::CResources& resources,
                       const CGraphicsState* initial = nullptr, bool colored = true,
                       const BSE::CMatrix& matrix = BSE::CMatrix());
  ~CContentStreamParser() override;

  // Interprets everything. False when a fault in the content ended it early.
  bool ParseContent(IGraphicsOperators& painter, unsigned options);

  // Interprets in slices: begin, then continue until it answers true. A slice ends with the first operator after so
  // many seconds of the process's processor time.
  bool BeginParseContent(IGraphicsOperators& painter, unsigned options);
  bool ContinueParseContent(double seconds = 2);
  bool EndParseContent() { return true; }

  void Reset() override;
  int ReadOperands() override;

  const CGraphicsState& GetState() const { return m_state; }
  const CGraphicsState& GetStartState() const { return m_start; }

protected:
  int ProcessOperator(int op) override;

private:
  int SetGeneralState(int op);
  // Report a fault that ends the content; all answer StopReading.
  int Fail(PDF::EContentError code);
  int FailWithName(PDF::EContentError code, const char* name);
  int FailWithValue(double value);
  // The last operand when it is a name, else null.
  const char* GetNameOperand() const;
  // Carries out an operator that takes a name.
  int CallWithName(int (CContentStreamParser::*operation)(const char* name));
  bool IsVisible() const { return m_marks.IsVisible(); }

  // Graphics state, paths and colours (content_painting.cpp).
  void SaveState();
  void RestoreState();
  int SetMatrix();
  int SetLineParameter(int op);
  int SetDash();
  int SetRenderingIntent(const char* name);
  int ConstructPath(int op);
  int PaintPath(int op);
  int SetColor(int op);
  int SetColorSpace(bool stroke);
  int SetDeviceColor(bool stroke, int kind, int count);
  int SetColorInSpace(bool stroke, bool patterns);
  // What paints: the state's paint, black in uncoloured content, or nothing.
  const CPaintParameters& GetPaint(bool stroke, bool wanted) const;
  const CLineParameters& GetLine(bool wanted) const;
  double GetSmoothness(const CPaintParameters& fill, const CPaintParameters& stroke) const;

  // Parameter dictionaries (content_ext_gstate.cpp).
  int SetExtGState(const char* name);
  void SetParameter(PDF::EStateKey key, const PDF::CObjectPtr& value);
  void SetDashParameter(const PDF::CObjectPtr& value);
  bool SetExtGStateFont(const PDF::CObjectPtr& value);
  void SetExtGStateSoftMask(const PDF::CObjectPtr& value);
  void SetTransferFunction(const PDF::CObjectPtr& value);
  void ReportUnlessDefault(const PDF::CObjectPtr& value, const char* feature);

  // Text (content_text.cpp).
  int DelimitText(int op);
  void BeginText();
  void EndText();
  int SetTextParameter(int op);
  int SetFont();
  int MoveText(int op);
  void MoveLine(double x, double y);
  int ShowText(int op);
  void Show(const PDF::COperand* elements, int count);
  void PaintText(const PDF::COperand* elements, int count);

  // XObjects, images, shadings, marked content (content_objects.cpp).
  int PaintXObject(const char* name);
  bool IsHidden(const PDF::CObjectPtr& layer) const;
  void PaintForm(const PDF::CObjectPtr& form);
  void PaintImage(PDF::CImage& image, bool inlineImage);
  int PaintInlineImage();
  int PaintShading(const char* name);
  int MarkContent(int op);

  PDF::CResources& m_resources;
  IGraphicsOperators* m_painter = nullptr;
  unsigned m_options = 0;

  CGraphicsState m_start;  // the state of every run's beginning
  CGraphicsState m_state;
  std::vector<std::unique_ptr<CGraphicsState>> m_saved;  // levels are kept for the next q
  size_t m_depth = 0;                                    // open q, also those too deep to be saved
  CPaintParameters m_uncoloredPaint;
  std::unique_ptr<CGraphicsState> m_freshState;
  bool m_colored;

  bool m_inText = false;
  BSE::CMatrix m_textMatrix;
  BSE::CMatrix m_textLineMatrix;

  BSE::CPath m_path;
  PDF::CPathPen m_pen;
  bool m_clip = false;
  bool m_evenOddClip = false;

  PDF::CMarkedContentStack m_marks;
  bool m_ending = false;  // the end has been reached and the closing operators are being made up
};

}  // namespace PDFDOC
