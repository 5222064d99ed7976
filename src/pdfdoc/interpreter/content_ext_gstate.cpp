// The interpreter's operator for graphics-state parameter dictionaries.
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "font/pdf/font.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/object/values.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {

// Works in two passes: the loop applies the entries that stand alone in the order of the
// dictionary and keeps each value by its key; the lines after it settle the keys of which one
// takes precedence over another.
int CContentStreamParser::SetExtGState(const char* name) {
  using enum PDF::EStateKey;
  const PDF::CObjectPtr dictionary = m_resources.GetExtGState(name);
  PDF::CObjectPtr values[static_cast<int>(Other) + 1];
  // When the work limit refuses, the remaining entries are skipped, but those read so far still
  // take effect, including the ones settled after the loop.
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd() && BSE::CWorkLimit::Spend(PDF::FindingWork);
       i = dictionary->GetNext(i)) {
    const PDF::EStateKey key = PDF::FindStateKey(dictionary->GetKey(i));
    const PDF::CObjectPtr& value = values[static_cast<int>(key)] = dictionary->GetValue(i);
    // The font is handled here because it is the one entry that can make the operator fail.
    // Entries that came before it stay applied.
    if (key == Font && !SetExtGStateFont(value)) return FailWithName(PDF::UnknownFont, name);
    SetParameter(key, value);
  }

  // These depend on each other, whatever their order.
  auto either = [&values](PDF::EStateKey first, PDF::EStateKey second) -> const PDF::CObjectPtr& {
    return values[static_cast<int>(values[static_cast<int>(first)] ? first : second)];
  };
  // OP stands in for a missing op. With OP true alone, stroke and fill both overprint; with op
  // false beside it only strokes do, whichever comes first.
  if (const PDF::CObjectPtr& overprint = either(op, OP)) m_state.SetFillOverprint(overprint->GetBooleanValue());
  ReportUnlessDefault(either(BG2, BG), "black generation");
  ReportUnlessDefault(either(UCR2, UCR), "undercolor removal");
  if (const PDF::CObjectPtr& transfer = either(TR2, TR)) SetTransferFunction(transfer);
  return 1;
}

void CContentStreamParser::SetParameter(PDF::EStateKey key, const PDF::CObjectPtr& value) {
  using enum PDF::EStateKey;
  // Taken for values of any type, even a dictionary or an array, before the key picks the reading
  // that it needs.
  const double number = value->GetRealValue();
  const int integer = PDF::GetInteger(value);
  const bool flag = value->GetBooleanValue();
  // clang-format off
  switch (key) {
    case LW: return m_state.SetLineWidth(number);
    // Any other number leaves the present cap, as it does the present join below.
    case LC: if (PDF::IsLineStyle(integer)) m_state.SetLineCap(integer); return;
    case LJ: if (PDF::IsLineStyle(integer)) m_state.SetLineJoin(integer); return;
    case ML: return m_state.SetMiterLimit(number);
    case D: return SetDashParameter(value);
    case RI: return m_state.SetRenderingIntent(value->GetName());
    case OP: return m_state.SetStrokeOverprint(flag);
    case OPM: return m_state.SetOverprintMode(integer);
    case HT: return ReportUnlessDefault(value, "half tone");
    case FL: return m_state.SetFlatness(number);
    case SM: return m_state.SetSmoothness(number);
    case SA: return m_state.SetStrokeAdjustment(flag);
    case BM: return m_state.SetBlendMode(value);
    case SMask: return SetExtGStateSoftMask(value);
    case CA: return m_state.SetStrokeAlpha(number);
    case ca: return m_state.SetFillAlpha(number);
    case AIS: return m_state.SetAlphaIsShape(flag);
    case TK: return m_state.SetTextKnockout(flag);
    // Font, op and the keys for transfer, black generation and undercolor removal end here too;
    // SetExtGState sees to them.
    default: return;
  }
  // clang-format on
}

// The value is a pair of lengths and phase: [[3 2] 1] gives two lengths and the phase 1. Anything
// but an array of two entries leaves the dash as it is.
void CContentStreamParser::SetDashParameter(const PDF::CObjectPtr& value) {
  if (!value->IsArray() || value->GetSize() != 2) return;
  const PDF::CObjectPtr lengths = value[0];
  constexpr int64_t EntryWork = 8;
  // Paid for before SetDash makes room for the lengths; if the limit refuses, the old pattern
  // stays.
  if (!BSE::CWorkLimit::Spend(lengths->GetSize() * EntryWork)) return;
  // If the first entry is no array, -1 changes the phase alone, and the null that comes back keeps
  // the loop from running.
  double* dash = m_state.SetDash(lengths->IsArray() ? lengths->GetSize() : -1, value[1]->GetRealValue());
  for (int i = 0; dash && i < lengths->GetSize(); ++i) dash[i] = lengths[i]->GetRealValue();
}

void CContentStreamParser::ReportUnlessDefault(const PDF::CObjectPtr& value, const char* feature) {
  if (value && !PDF::EqualsName(value, "Default")) Report(PDF::FeatureNotImplemented, "feature", feature);
}

// False only when no font can be found, which makes the operator fail. A value that is not an
// array is merely traced, and the present font stays.
bool CContentStreamParser::SetExtGStateFont(const PDF::CObjectPtr& value) {
  if (!value->IsArray()) {
    BSE::Trace("E", "doc pdf", "Expected array");
    return true;
  }
  const PDF::CObjectPtr entry = value[0];
  PDF::CFont* font = PDF::CFont::Create(m_document, entry);
  // The entry may also be a name, which is then looked up among the font resources.
  if (!font && entry->GetName()) font = m_resources.GetFont(m_document, entry->GetName());
  if (font) m_state.SetFont(font, value[1]->GetRealValue());
  return font != nullptr;
}

// The mask stays null for None and also for any value that is not a dictionary, so an unusable
// entry removes the present mask instead of keeping it.
void CContentStreamParser::SetExtGStateSoftMask(const PDF::CObjectPtr& value) {
  PDF::CObjectPtr mask;
  if (value->IsDictionary())
    mask = value;
  else if (!value->IsName())
    BSE::Trace("D", "doc pdf", "GS: Soft mask is not dictionary.");
  else if (!PDF::EqualsName(value, "None"))
    BSE::Trace("D", "doc pdf", "GS: Soft mask %s.", value->GetName());
  // The painter comes first: it receives the state as it was before the new mask, and the next
  // line moves the mask away. Since it sees the whole record, every group not yet set counts as
  // used.
  m_painter->SetSoftMask(m_resources, mask, m_state.MarkAllUsed());
  m_state.SetSoftMask(std::move(mask));
}

void CContentStreamParser::SetTransferFunction(const PDF::CObjectPtr& value) {
  if (PDF::EqualsName(value, "Identity") || PDF::EqualsName(value, "Default")) {
    // Four null functions stand for the identity; Default is treated alike.
    m_state.SetTransferFunctions({});
  } else if (value->IsArray() && value->GetSize() == 4) {
    m_state.SetTransferFunctions({value[0], value[1], value[2], value[3]});
  } else if (value->IsDictionary()) {
    m_state.SetTransferFunctions({value, value, value, value});
  } else {
    BSE::Trace("E", "doc pdf", "Invalid transfer function (TR/TR2) parameter");
    // An invalid value resets to the identity rather than leaving the functions set before.
    m_state.SetTransferFunctions({});
  }
}

}  // namespace PDFDOC
