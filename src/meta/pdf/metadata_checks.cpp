/*
 * Compares a document's PDF/A identification and Info entries with what a validator demands, and
 * reports every mismatch to the caller's error context. The identification checks share one
 * reporter that returns false, so a failed test and its report fit in one `||` expression.
 * CheckInfoEntry looks up the property that matches an Info entry, lets CompareWithInfo grade how
 * well the two agree, and turns the grade into an error code. No state is kept between calls.
 */
#include "meta/pdf/metadata_checks.h"

#include "meta/xmp/error_codes.h"

namespace PDF {
namespace {

bool RejectIdentification(BSE::IErrorContext* context, unsigned code, const char* name, XML::CTextRef actual,
                          XML::CTextRef required) {
  // A missing value is reported as MissingIdentification whatever code the caller passed, and
  // without the required value.
  BSE::ReportError(
      context, actual
                   ? new BSE::CError(code, "prefix", "pdfaid", "propname", name, "invval", actual, "reqval", required)
                   : new BSE::CError(XMP::Code::MissingIdentification, "prefix", "pdfaid", "propname", name));
  return false;
}

enum class EAgreement { Same, OtherPrecision, Different };

// Gives a fresh date when parsing fails, so that nothing a failed Parse may have set enters the
// comparison.
BSE::CDate ParseOrClear(XML::CTextRef text, BSE::TDateFormat format) {
  BSE::CDate date;
  return !text.IsEmpty() && date.Parse(text, format) ? date : BSE::CDate();
}

EAgreement CompareWithInfo(XML::CTextRef info, const XMP::CNode* value, const SCounterpart& counterpart) {
  const XML::CTextRef text = GetInfoText(value, counterpart.kind);
  const auto* array = dynamic_cast<const XMP::CArray*>(value);
  // With isSingleItem, a matching first author is not enough: "Ann" in Info against the items
  // "Ann" and "Ben" is Different.
  if (!text ||
      (counterpart.isSingleItem && counterpart.kind == EInfoKind::FirstItem && array && array->GetCount() != 1))
    return EAgreement::Different;
  if (counterpart.kind != EInfoKind::Date)
    return text.GetView() == info.GetView() ? EAgreement::Same : EAgreement::Different;
  const BSE::CDate a = ParseOrClear(info, BSE::eDateFormatPDF), b = ParseOrClear(text, BSE::eDateFormatXMP);
  const auto hasZone = [](const BSE::CDate& date) { return (date.flags & BSE::CDate::Zone) != 0; };
  if (a.GetTime() != b.GetTime() || hasZone(a) != hasZone(b)) return EAgreement::Different;
  // The exclusive or leaves the parts that only one date states; the weekday is masked out because
  // it does not count as precision.
  return counterpart.hasPreciseDates && (a.flags ^ b.flags) & ~BSE::CDate::Weekday ? EAgreement::OtherPrecision
                                                                                   : EAgreement::Same;
}

}  // namespace

bool CheckPdfaPart(BSE::IErrorContext* context, XML::CTextRef actual, XML::CTextRef required) {
  return (actual && actual == required) ||
         RejectIdentification(context, XMP::Code::WrongIdentification, "part", actual, required);
}

bool CheckPdfaConformance(BSE::IErrorContext* context, XML::CTextRef actual, std::span<const XML::CTextRef> allowed) {
  // Collects the allowed values for the report, so that A and B read "A or B"; it is used only
  // when none matches.
  std::u16string choices;
  for (const XML::CTextRef choice : allowed) {
    if (actual && actual == choice) return true;
    if (!choices.empty()) choices += u" or ";
    choices += choice.GetView();
  }
  return RejectIdentification(context, XMP::Code::WrongIdentification, "conformance", actual, choices);
}

bool CheckPdfaAmendment(BSE::IErrorContext* context, XML::CTextRef value) {
  return !value || RejectIdentification(context, XMP::Code::StrictlyWrongIdentification, "amd", value, u"");
}

bool CheckPdfaCorrigendum(BSE::IErrorContext* context, XML::CTextRef value) {
  return !value || RejectIdentification(context, XMP::Code::WrongIdentification, "corr", value, u"");
}

bool CheckInfoEntry(BSE::IErrorContext* context, const CObjectPtr& info, const char* key, XMP::CMeta* root,
                    const SCounterpart& counterpart) {
  if (!info[key]->IsString()) return true;
  unsigned code = counterpart.isRequired ? XMP::Code::MissingRequiredCounterpart : XMP::Code::MissingCounterpart;
  if (const XMP::CNode* value = root ? root->GetProperty(counterpart.ns, counterpart.name) : nullptr) {
    const EAgreement agreement =
        CompareWithInfo(CTextString(info[key]->GetStringValue()).GetUnicode(), value, counterpart);
    if (agreement == EAgreement::Same) return true;
    // Only a required counterpart tells a difference in precision from one in value; an optional
    // one gets OutOfStep for both.
    code = !counterpart.isRequired              ? XMP::Code::OutOfStep
           : agreement == EAgreement::Different ? XMP::Code::RequiredOutOfStep
                                                : XMP::Code::RequiredPrecisionOutOfStep;
  }
  BSE::ReportError(context, new BSE::CError(code, "prefix", root ? root->GetPrefix(counterpart.ns) : nullptr,
                                            "propname", counterpart.name, "infoentry", key));
  return false;
}

}  // namespace PDF
