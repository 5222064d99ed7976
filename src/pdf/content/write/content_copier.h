// Writes a content stream of one document anew for another, operator by operator. The resources that the operators name
// go along under the same names; but XObjects, which the caller provides.
//
// Hidden layers are copied like all others. Misplaced operators come out in order, and every "q" gets its "Q".
#pragma once

#include "pdf/content/read/content_parser.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/content/write/graphics_path.h"

namespace PDF {

class CObjectCopier;

class CContentCopier : public CContentParser {
public:
  // The target and the copier of objects into its file outlive this one.
  CContentCopier(CDocument* source, BSE::IStream* content, const BSE::CRect& box, int rotation, CDocument* target,
                 CObjectCopier* copier);
  ~CContentCopier() override;

  // Makes content that inherits its state: parameters are written also where they have their defaults.
  void SetInvalidate() { m_invalidates = true; }
  // The context has the source's resources. False when a fault ended the content early, or not all was written; what
  // came before is in the output.
  [[nodiscard]] bool Copy(CParserContext* context, CResources* targetResources, BSE::IStream* output,
                          bool compatibility);

protected:
  virtual void OnBeginCopy() {}
  virtual void OnEndCopy() {}
  // Copies of resources: each answers the object for the target.
  virtual CObjectPtr CopyDefaultColorSpace(const char* name, const CObjectPtr& object) {
    return CopyColorSpace(object);
  }
  virtual CObjectPtr CopyExtGState(const CObjectPtr& object) { return CopyObject(object); }
  virtual CObjectPtr CopyColorSpace(const CObjectPtr& object) { return CopyObject(object); }
  virtual CObjectPtr CopyPattern(const CObjectPtr& object) { return CopyObject(object); }
  virtual CObjectPtr CopyFont(const CObjectPtr& object) { return CopyObject(object); }
  virtual CObjectPtr CopyShading(const CObjectPtr& object) { return CopyObject(object); }
  virtual CObjectPtr CopyProperties(const CObjectPtr& object) { return CopyObject(object); }

  void OnSave() override;
  void OnRestore() override;
  void OnConcatMatrix(const BSE::CMatrix& matrix) override;
  void OnSetLineWidth(double width) override;
  void OnSetLineCap(int cap) override;
  void OnSetLineJoin(int join) override;
  void OnSetMiterLimit(double limit) override;
  void OnSetDash(const double* values, int count, double phase) override;
  void OnSetRenderingIntent(const char* name) override;
  void OnSetFlatness(double flatness) override;
  void OnSetExtGState(const char* name) override;
  void OnSetStrokeColorSpaceName(const char* name) override;
  void OnSetFillColorSpaceName(const char* name) override;
  void OnSetStrokeColor(const DOC::CColor& color, const char* pattern) override;
  void OnSetFillColor(const DOC::CColor& color, const char* pattern) override;
  void OnShading(const char* name) override;

  void OnMoveTo(double x, double y) override { m_path.MoveTo(x, y); }
  void OnRectangle(double x, double y, double width, double height) override { m_path.Rectangle(x, y, width, height); }
  void OnLineTo(double x, double y) override;
  void OnCurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override;
  void OnClosePath() override;
  void OnClip() override { m_isClipPending = true; }
  void OnSetFillRule(bool evenOdd) override { m_generator->SetFillEvenOdd(evenOdd); }
  void OnSetClipRule(bool evenOdd) override { m_generator->SetClipEvenOdd(evenOdd); }
  void OnStroke() override { EmitPath().Stroke(); }
  void OnFill() override { EmitPath().Fill(); }
  void OnFillStroke() override { EmitPath().FillStroke(); }
  void OnEndPath() override { EmitPath().EndPath(); }

  void OnInlineImage(const CObjectPtr& image) override;
  void OnXObject(const char* name) override;

  void OnBeginText() override;
  void OnEndText() override;
  void OnMoveText(double x, double y) override;
  void OnSetTextMatrix(const BSE::CMatrix& matrix) override;
  void OnSetCharSpacing(double spacing) override;
  void OnSetWordSpacing(double spacing) override;
  void OnSetHorizontalScaling(double fraction) override;
  void OnSetTextLeading(double leading) override;
  void OnSetFont(const char* name, double size) override;
  void OnSetTextRenderingMode(int mode) override;
  void OnSetTextRise(double rise) override;
  void OnShowText(const COperand& string) override;
  void OnShowTextArray(const COperand* elements, int count) override;

  void OnBeginMarkedContent(const char* tag, const COperand* properties, int count) override;
  void OnMarkedContentPoint(const char* tag, const COperand* properties, int count) override;
  void OnEndMarkedContent() override;

  CDocument* m_target;
  CResources* m_targetResources = nullptr;
  CObjectCopier* m_copier;
  std::unique_ptr<CContentGeneratorEx> m_generator;  // of the last Copy

private:
  using FCopy = CObjectPtr (CContentCopier::*)(const CObjectPtr&);

  CObjectPtr CopyObject(const CObjectPtr& object);
  void CopyResource(const char* category, const char* name, FCopy copy);
  void CopyPropertiesResource(const COperand* properties, int count);
  void WriteColorSpace(const char* name, const CColorSpace* space, bool stroke);
  void WriteColor(const DOC::CColor& color, const char* pattern, const CColorSpace* space, bool stroke);
  CContentGeneratorEx& EmitPath();
  void ResumeText();

  CPath m_path{32};
  bool m_isClipPending = false;
  bool m_hasLostImage = false;
  bool m_invalidates = false;
};

}  // namespace PDF
