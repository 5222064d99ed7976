// The requested state, and the operators that paint.
#include "pdf/content/write/content_generator_ex.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Derives what the font decides in the state. An encoding counts for composite fonts alone, so a
// simple font or null means one-byte codes and horizontal writing. Without a font the glyph scale
// is 0.001, the usual 1000 units to the em.
void SetStateFont(CGraphicsState& state, CFont* font) {
  const CEncoding* encoding = font && font->IsComposite() ? font->GetEncoding() : nullptr;
  state.font = font;
  state.multiByteFont = encoding != nullptr;
  state.verticalWriting = encoding && encoding->GetWMode() != 0;
  state.glyphScale = font ? font->GetGlyphScale() : 0.001;
}

// The entry is an array of the dash values and the phase. If the first element is no array, the
// count is 0 and the line solid; values beyond MaxDash are dropped.
void SetStateDash(CGraphicsState& state, const CObjectPtr& entry) {
  const CObjectPtr values = entry[0];
  state.dashCount = values->IsArray() ? std::min(values->GetSize(), CGraphicsState::MaxDash) : 0;
  for (int i = 0; i < state.dashCount; ++i) state.dash[i] = GetReal(values[i], 0);
  state.dashPhase = GetReal(entry[1], 0);
}

void SetStateParameter(CGraphicsState& state, EStateKey key, const CObjectPtr& value) {
  using enum EStateKey;
  switch (key) {
    case LW:
      state.lineWidth = GetReal(value, 0);
      break;
    case LC:
      state.lineCap = GetInteger(value);
      break;
    case LJ:
      state.lineJoin = GetInteger(value);
      break;
    case ML:
      state.miterLimit = GetReal(value, 0);
      break;
    case D:
      SetStateDash(state, value);
      break;
    case RI:
      state.SetRenderingIntent(value->GetName());
      break;
    case FL:
      state.flatness = GetReal(value, 0);
      break;
    case SMask:
      state.softMask = value->IsDictionary() ? value : nullptr;
      break;
    case Font:
      // Element 0, the font itself, is left alone: making a CFont takes a document, which
      // AdoptExtGState has and this function doesn't.
      state.fontSize = GetReal(value[1], 0);
      break;
    default:
      state.SetPlainParameter(key, value);
  }
}

void TraceStateParameter(EStateKey key, const CObjectPtr& value) {
  if (key == EStateKey::Font) {
    const char* name = value[0]["BaseFont"]->GetName();
    BSE::Trace("D", "CContentGeneratorEx::SetGraphicsStateParameter", "The entry 'Font' (%s) is not implemented",
               name ? name : "");
  } else if (key == EStateKey::SMask && value->IsDictionary()) {
    BSE::Trace("E", "PDF GS", "SMask not supported.");
  } else if (key == EStateKey::SMask && value->IsName() && !EqualsName(value, "None")) {
    BSE::Trace("E", "PDF GS", "GS: Soft mask %s.", value->GetName());
  }
}

}  // namespace

CContentGeneratorEx::CContentGeneratorEx(CDocument* document, const CObjectPtr& resources, BSE::IStream* stream)
    : CContentGeneratorEx(document, nullptr, stream) {
  // The other constructor got null and so points m_resources at m_ownResources; attaching fills in
  // what that pointer already sees.
  m_ownResources.Attach(resources);
}

// m_written begins as a copy of m_requested, so the defaults count as in force until a request
// departs from them.
CContentGeneratorEx::CContentGeneratorEx(CDocument* document, CResources* resources, BSE::IStream* stream)
    : CContentGenerator(stream),
      m_document(document),
      m_resources(resources ? resources : &m_ownResources),
      m_version(document ? document->GetVersion() : CConformance()),
      m_requested(document),
      m_written(m_requested),
      m_checksNumberLimits(m_version.IsPdfA()) {}

CContentGeneratorEx::~CContentGeneratorEx() = default;

// Requests that nothing was painted with are dropped, not written. The states are cleared before
// m_held lets go of the fonts and colour spaces they refer to.
bool CContentGeneratorEx::Close() {
  m_requested = m_written = CGraphicsState();
  m_saved.clear();
  m_held.clear();
  return CContentGenerator::Close();
}

// The requested state.

void CContentGeneratorEx::Hold(BSE::IObject* object) {
  if (object) m_held.try_emplace(object, object);
}

void CContentGeneratorEx::SetDash(const double* values, int count, double phase) {
  m_requested.dashCount = std::clamp(count, 0, CGraphicsState::MaxDash);
  std::copy_n(values, m_requested.dashCount, m_requested.dash.begin());
  m_requested.dashPhase = phase;
}

void CContentGeneratorEx::SetStrokeColorSpace(CColorSpace* space) { Hold(m_requested.strokeSpace = space); }
void CContentGeneratorEx::SetFillColorSpace(CColorSpace* space) { Hold(m_requested.fillSpace = space); }

void CContentGeneratorEx::SetStrokeColor(const DOC::CColor& color, const CObjectPtr& pattern) {
  m_requested.strokeColor = color;
  m_requested.strokePattern = pattern;
}

void CContentGeneratorEx::SetFillColor(const DOC::CColor& color, const CObjectPtr& pattern) {
  m_requested.fillColor = color;
  m_requested.fillPattern = pattern;
}

void CContentGeneratorEx::SetFont(CFont* font) {
  Hold(font);
  SetStateFont(m_requested, font);
}

void CContentGeneratorEx::SetGraphicsStateParameter(const char* name, const CObjectPtr& value) {
  const EStateKey key = FindStateKey(name ? name : "");
  TraceStateParameter(key, value);
  SetStateParameter(m_requested, key, value);
  // SetStateParameter has stored the mask, but its place matters too: SetSoftMask also records the
  // current matrix and sorts the pending ones around the mask.
  if (key == EStateKey::SMask) SetSoftMask(m_requested.softMask);
}

void CContentGeneratorEx::InvalidateGraphicsState(bool keepTransparency) {
  m_requested.Invalidate(keepTransparency);
  m_written.Invalidate(keepTransparency);
}

BSE::CMatrix CContentGeneratorEx::GetCTM() const {
  return BSE::CMatrix(m_requested.matrix).Concat(m_matrixBeforeMask).Concat(m_matrixAfterMask);
}

void CContentGeneratorEx::SetSoftMask(const CObjectPtr& mask) {
  // The new mask replaces the one requested before, so the matrices on both sides of that can be
  // merged. After a shift by 10, a mask and a scaling by 2, the shift waits before the mask and
  // the scaling after it.
  m_matrixBeforeMask.Concat(std::exchange(m_matrixAfterMask, {}));
  m_requested.softMask = mask;
  m_requestedMaskSpace = GetCTM();
}

// Steps back through the inverse, sets the mask there and concatenates the matrix again, so that
// user space ends where it was. For a scaling by 2 that is 0.5, the mask, then 2. A matrix without
// an inverse offers no way back, and the mask is set in the current space.
void CContentGeneratorEx::SetSoftMask(const CObjectPtr& mask, const BSE::CMatrix& matrix) {
  BSE::CMatrix inverse = matrix;
  if (!inverse.Invert()) return SetSoftMask(mask);
  ConcatMatrix(inverse);
  SetSoftMask(mask);
  ConcatMatrix(matrix);
}

void CContentGeneratorEx::SetExtGState(const char* name) {
  if (!name) return;
  const CObjectPtr dictionary = m_resources->GetExtGState(name);
  if (dictionary["SMask"]->IsDictionary()) WriteGraphicsState(IsInText());  // the mask must meet the current matrix
  WriteExtGState(name);
  AdoptExtGState(dictionary);
}

// Else an earlier request would be written over these parameters, or a later one be taken for written.
void CContentGeneratorEx::AdoptExtGState(const CObjectPtr& dictionary) {
  if (!dictionary->IsDictionary()) return;
  CFont* font = m_document && dictionary["Font"] ? CFont::Create(m_document, dictionary["Font"][0]) : nullptr;
  Hold(font);
  for (CGraphicsState* state : {&m_requested, &m_written}) {
    // OP holds for filling too unless op is there, so it is stored as op first and the loop may
    // replace it: OP true with op false ends as false for filling, OP true alone as true for both.
    if (const CObjectPtr both = dictionary["OP"]) SetStateParameter(*state, EStateKey::op, both);
    for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i))
      SetStateParameter(*state, FindStateKey(dictionary->GetKey(i)), dictionary->GetValue(i));
    if (font) SetStateFont(*state, font);
  }
  if (dictionary["SMask"]) m_requestedMaskSpace = m_writtenMaskSpace = GetCTM();
}

bool CContentGeneratorEx::Save() {
  // All requests, the leading included, go out before the operator, so that the state Restore
  // brings back is the one the stream returns to. Written later, inside the pair, they would be
  // undone by the stream while still counted as written.
  WriteGraphicsState(false, true);
  m_saved.push_back({m_requested, m_requestedMaskSpace});
  return CContentGenerator::Save();
}

bool CContentGeneratorEx::Restore() {
  if (!m_saved.empty()) {
    m_requested = m_written = m_saved.back().state;
    m_requestedMaskSpace = m_writtenMaskSpace = m_saved.back().maskSpace;
    m_saved.pop_back();
  }
  // Matrices concatenated since Save and not yet written end with the saved state; if kept, they
  // would shift what is painted next.
  m_matrixBeforeMask = m_matrixAfterMask = {};
  return CContentGenerator::Restore();
}

// Painting.

bool CContentGeneratorEx::MoveTo(double x, double y) {
  // State operators can't stand inside a path, so the state goes out before its first part; a
  // request made while the path is open waits for the next.
  if (!IsPathOpen()) WriteGraphicsState();
  return CContentGenerator::MoveTo(x, y);
}

bool CContentGeneratorEx::Rectangle(double x, double y, double width, double height) {
  if (!IsPathOpen()) WriteGraphicsState();
  return CContentGenerator::Rectangle(x, y, width, height);
}

// No state may be written inside a path.
void CContentGeneratorEx::PrepareObject() {
  // A path still open is ended unpainted, though a clip waiting for it takes effect.
  EndPath();
  WriteGraphicsState();
}

bool CContentGeneratorEx::PaintShading(const char* name) {
  PrepareObject();
  return CContentGenerator::PaintShading(name);
}

bool CContentGeneratorEx::PaintShading(const CObjectPtr& shading) {
  return shading && *m_resources && PaintShading(m_resources->AddShading(m_document, shading).c_str());
}

bool CContentGeneratorEx::PaintXObject(const char* name) {
  PrepareObject();
  return CContentGenerator::PaintXObject(name);
}

bool CContentGeneratorEx::PaintXObject(const CObjectPtr& object) {
  return object && *m_resources && PaintXObject(m_resources->AddXObject(m_document, object).c_str());
}

bool CContentGeneratorEx::DrawXObject(const CObjectPtr& object, double x, double y, double width, double height) {
  // Maps the unit square to the rectangle: with x 50, y 100, width 200 and height 80 the corner
  // (1, 1) lands at (250, 180).
  const BSE::CMatrix placement(width, 0, 0, height, x, y);
  if (placement.IsIdentity()) return PaintXObject(object);
  // Save writes the state and its operator, which a path can't contain.
  EndPath();
  Save();
  ConcatMatrix(placement);
  const bool isPainted = PaintXObject(object);
  // Needed after a failure too: it closes the pair and drops the placement, which may still be
  // pending.
  Restore();
  return isPainted;
}

}  // namespace PDF
