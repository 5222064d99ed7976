// The content writer to program against: set parameters, then draw. Only what differs from the state that the stream is
// in gets written, just before something is painted, and the resources that this needs get names of their own.
//
// Set the state before a path is begun. Colour spaces and fonts are held until Close; close or destroy the generator
// before its document.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "bse/text/cstring.h"
#include "pdf/content/read/graphics_state.h"
#include "pdf/content/write/content_generator.h"
#include "pdf/document/resources.h"
#include "pdf/file/conformance.h"

namespace PDF {

struct SEncodedCharacter;

// The resources that several generators write into.
class CGeneratorContext {
public:
  explicit CGeneratorContext(const CObjectPtr& resources) : m_resources(resources) {}
  virtual ~CGeneratorContext() = default;
  CResources& GetResources() { return m_resources; }

private:
  CResources m_resources;
};

class CContentGeneratorEx : public CContentGenerator {
public:
  // Document and stream may be null: one can measure text without them.
  CContentGeneratorEx(CDocument* document, const CObjectPtr& resources, BSE::IStream* stream);
  // The resources outlive the generator.
  CContentGeneratorEx(CDocument* document, CResources* resources, BSE::IStream* stream);
  ~CContentGeneratorEx() override;
  bool Close() override;

  CDocument* GetDocument() const { return m_document; }
  CResources& GetResources() const { return *m_resources; }
  // Numbers of text matrices are kept within the limits of PDF/A; on at first for such documents.
  void SetCheckNumberLimits(bool check) { m_checksNumberLimits = check; }

  // The requested state; its leading is the operand of "TL". Parameters without a setter may be changed in it.
  // Halftone, black generation, undercolour removal, smoothness and stroke adjustment are kept but never written; nor
  // are transfer functions in PDF/A, which forbids them.
  CGraphicsState& GetState() { return m_requested; }
  const CGraphicsState& GetState() const { return m_requested; }
  void SetLineWidth(double width) { m_requested.lineWidth = width; }
  void SetLineCap(int cap) { m_requested.lineCap = cap; }
  void SetLineJoin(int join) { m_requested.lineJoin = join; }
  void SetMiterLimit(double limit) { m_requested.miterLimit = std::max(limit, 1.0); }
  void SetDash(const double* values, int count, double phase);  // at most CGraphicsState::MaxDash values
  void SetFlatness(double flatness) { m_requested.flatness = flatness; }
  void SetRenderingIntent(int intent) { m_requested.renderingIntent = intent; }
  void SetRenderingIntent(const char* name) { m_requested.SetRenderingIntent(name); }
  void SetStrokeAlpha(double alpha) { m_requested.strokeAlpha = alpha; }
  void SetFillAlpha(double alpha) { m_requested.fillAlpha = alpha; }
  void SetStrokeColorSpace(CColorSpace* space);
  void SetFillColorSpace(CColorSpace* space);
  void SetStrokeColor(const DOC::CColor& color, const CObjectPtr& pattern = nullptr);
  void SetFillColor(const DOC::CColor& color, const CObjectPtr& pattern = nullptr);
  void SetFont(CFont* font);
  void SetFontSize(double size) { m_requested.fontSize = size; }
  void SetCharSpacing(double spacing) { m_requested.charSpacing = spacing; }
  void SetWordSpacing(double spacing) { m_requested.wordSpacing = spacing; }
  void SetHorizontalScaling(double fraction) { m_requested.horizontalScaling = fraction; }
  void SetLeading(double leading) { m_requested.negativeLeading = leading; }
  void SetRenderMode(int mode) { m_requested.textRenderingMode = mode; }
  void SetRise(double rise) { m_requested.textRise = rise; }
  // Takes over one entry of an ExtGState dictionary; of "Font" only the size is taken, unknown keys are ignored.
  void SetGraphicsStateParameter(const char* key, const CObjectPtr& value);
  // Begins content that inherits its state: whatever is set from now on is written, also when it is the default.
  void InvalidateGraphicsState(bool keepTransparency);

  void ConcatMatrix(const BSE::CMatrix& matrix) { m_matrixAfterMask.Concat(matrix); }
  BSE::CMatrix GetCTM() const;
  // The mask (null for none) lies in the user space of now; or in the one that was current before `matrix` was
  // concatenated. User space stays as it is. Setting the same mask in the same space again writes nothing.
  void SetSoftMask(const CObjectPtr& mask);
  void SetSoftMask(const CObjectPtr& mask, const BSE::CMatrix& matrix);
  // What was concatenated since the soft mask was set, as far as it is not written yet.
  const BSE::CMatrix& GetMatrixAfterSoftMask() const { return m_matrixAfterMask; }

  // Writes what differs now. Text mode also begins a text object and brings the text position into line; any other
  // ends the text object.
  void WriteGraphicsState(bool textMode = false, bool withLeading = false);
  bool MoveTo(double x, double y) override;
  bool Rectangle(double x, double y, double width, double height) override;
  bool Save();
  bool Restore();
  int GetSaveDepth() const { return static_cast<int>(m_saved.size()); }
  // Applies an ExtGState of the resources at once; its parameters replace the requested ones.
  void SetExtGState(const char* name);

  // Paints a resource by its name, or an object, which gets a name in the resources.
  bool PaintShading(const char* name);
  bool PaintShading(const CObjectPtr& shading);
  bool PaintXObject(const char* name);
  bool PaintXObject(const CObjectPtr& object);
  // Paints the unit square of the object into a rectangle.
  bool DrawXObject(const CObjectPtr& object, double x, double y, double width, double height);
  // `data` are encoded as the dictionary says. A colour space that refers to other objects is named in the resources;
  // an image that can't stand inline (masks, JBIG2, JPEG 2000) becomes an XObject.
  bool PaintInlineImage(const CObjectPtr& dictionary, BSE::IStream* data);

  // Text position. All four begin a text object when none is open.
  void BeginText();
  void MoveText(double tx, double ty);  // as "Td" does
  void SetTextMatrix(const BSE::CMatrix& matrix);
  void SetTextPosition(double x, double y);     // the translation of the line matrix
  void MoveTextPosition(double dx, double dy);  // adds to that

  // Codes of the current font as they are; and such strings with numbers between them, as for "TJ".
  bool ShowString(const CString& codes);
  bool ShowStrings(const COperand* elements, int count);

  // Text of UTF-16 units, or of codes (CIDs); a length below 0: up to the terminator. A character that the font lacks
  // is taken from another member of its compound font, which stays the current font; else it is replaced and the answer
  // is false. `widths`, one for each unit or null, are the distances in text space at which the glyphs follow each
  // other.
  bool ShowText(const BSE::WChar* text, const double* widths = nullptr, int length = -1, bool isUnicode = true);
  // The distances that ShowText would give by itself, with spacing and scaling.
  bool GetTextWidths(const BSE::WChar* text, double* widths, int length = -1, bool isUnicode = true);
  double GetTextWidth(const BSE::WChar* text, int length = -1, bool isUnicode = true);

private:
  using CUnits = std::span<const BSE::WChar>;

  struct SSavedState {
    CGraphicsState state;
    BSE::CMatrix maskSpace;
  };

  void Hold(BSE::IObject* object);
  void AdoptExtGState(const CObjectPtr& dictionary);
  bool IsSoftMaskWritten() const;

  // The steps of WriteGraphicsState.
  void WritePendingMatrix(BSE::CMatrix& pending);
  void WriteOverprint();
  void WriteTransfer();
  void WriteTransparency();
  void WriteLineState();
  void WritePaint(bool stroke);
  void WriteTextKnockout();
  void WriteTextState(bool withLeading);
  void WriteTextPosition();
  bool WriteLineMove();
  void WriteTextMatrixClamped(BSE::CMatrix matrix);

  void PrepareObject();
  bool PaintAsXObject(const CObjectPtr& dictionary, BSE::IStream* data);

  const BSE::CMatrix& GetTextLine();
  bool ForbidsMissingGlyph() const { return m_version.GetPart() >= 2; }
  template <class Run>
  bool ForEachRun(CUnits text, bool isUnicode, Run run);
  bool ShowTextRun(CUnits text, const double* widths, bool isUnicode);
  double WriteAdjustedText(std::span<const SEncodedCharacter> characters, const double* widths);
  void AdvanceOver(const COperand* elements, int count);
  void Advance(double dx, double dy);

  CDocument* m_document;
  CResources m_ownResources;
  CResources* m_resources;
  CConformance m_version;
  CGraphicsState m_requested, m_written;
  BSE::CMatrix m_requestedMaskSpace, m_writtenMaskSpace;  // the CTM when the soft mask was set
  // Requested but not written, in this order: a matrix, the soft mask, a matrix.
  BSE::CMatrix m_matrixBeforeMask, m_matrixAfterMask;
  std::vector<SSavedState> m_saved;
  std::unordered_map<const BSE::IObject*, BSE::CObjectPtr<BSE::IObject>> m_held;
  std::map<std::array<const CObject*, 4>, std::string> m_transferNames;  // the resources hold these functions
  std::vector<double> m_widths;
  bool m_isTextInterrupted = false;  // a "cm" has ended the text object: the next one goes on at the same place
  bool m_checksNumberLimits;
};

}  // namespace PDF
