// Finds out whether content leaves the graphics state as it found it, so that more can be put behind it.
// CDocument::BalancePageContent mends what it counts.
#pragma once

#include "pdf/content/read/content_parser.h"

namespace PDF {

class CContentqQChecker : public CContentParser {
public:
  CContentqQChecker(CDocument* document, BSE::IStream* content, const BSE::CRect& box);

  int64_t GetUnmatchedRestores() const { return m_unmatchedRestores; }
  int64_t GetDepth() const { return m_depth; }          // "q" operators that are still open
  bool ChangesState() const { return m_changesState; }  // outside all pairs of "q" and "Q"

protected:
  void OnSave() override;
  void OnRestore() override;

  void OnConcatMatrix(const BSE::CMatrix&) override { NoteChange(); }
  void OnSetLineWidth(double) override { NoteChange(); }
  void OnSetLineCap(int) override { NoteChange(); }
  void OnSetLineJoin(int) override { NoteChange(); }
  void OnSetMiterLimit(double) override { NoteChange(); }
  void OnSetDash(const double*, int, double) override { NoteChange(); }
  void OnSetRenderingIntent(const char*) override { NoteChange(); }
  void OnSetFlatness(double) override { NoteChange(); }
  void OnSetExtGState(const char*) override { NoteChange(); }
  void OnClip() override { NoteChange(); }

  void OnSetStrokeColorSpaceName(const char* name) override;
  void OnSetFillColorSpaceName(const char* name) override;
  void OnSetStrokeColor(const DOC::CColor& color, const char* pattern) override { NoteColor(color, pattern); }
  void OnSetFillColor(const DOC::CColor& color, const char* pattern) override { NoteColor(color, pattern); }

  // Text that clips at the outermost level has had its mode set there.
  void OnSetCharSpacing(double) override { NoteChange(); }
  void OnSetWordSpacing(double) override { NoteChange(); }
  void OnSetHorizontalScaling(double) override { NoteChange(); }
  void OnSetFont(const char*, double) override { NoteChange(); }
  void OnSetTextRenderingMode(int) override { NoteChange(); }
  void OnSetTextRise(double) override { NoteChange(); }

  void OnShowString(const COperand&) override { m_hasPainted = true; }
  void OnShading(const char*) override { m_hasPainted = true; }
  void OnXObject(const char*) override { m_hasPainted = true; }
  void OnBeginMarkedContent(const char*, const COperand*, int) override {}
  void OnEndMarkedContent() override {}

private:
  void NoteChange() { m_changesState |= m_depth == 0; }
  void NoteColorSpace(std::string_view name);
  void NoteColor(const DOC::CColor& color, const char* pattern);

  int64_t m_depth = 0, m_unmatchedRestores = 0;
  bool m_changesState = false;
};

}  // namespace PDF
