#include "meta/schema/literal_forms.h"

#include <algorithm>

#include "bse/text/date.h"
#include "bse/text/digits.h"

namespace XMP {
namespace {

using CKind = CBuiltinTypeDescription;
using CView = std::u16string_view;
using XML::Take;

bool IsBlank(char16_t c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool HasScheme(CTextRef text) { return !CUri(text).IsRelative(); }
CView TakeDigits(CView& text) { return XML::TakeWhile(text, BSE::IsDigit); }
CView& SkipBlanks(CView& text) {
  XML::TakeWhile(text, IsBlank);
  return text;
}

std::u16string TakeSign(CView& text) { return !Take(SkipBlanks(text), u"+") && Take(text, u"-") ? u"-" : u""; }

// False when a part of the tag is empty or too long.
bool TakeLanguageTag(CView& text) {
  const auto fits = [](CView part) { return !part.empty() && part.size() <= 8; };
  bool isSound = fits(XML::TakeWhile(text, BSE::IsLetter));
  while (isSound && Take(text, u"-")) isSound = fits(XML::TakeWhile(text, BSE::IsLetterOrDigit));
  return isSound;
}

EVerdict CheckNumber(CView text, bool isReal, bool strict) {
  size_t spaces = XML::TakeWhile(text, XML::IsWhiteSpace).size();
  if (!Take(text, u"+")) Take(text, u"-");
  const bool hasDigits = !TakeDigits(text).empty();
  if (isReal && Take(text, u".")) TakeDigits(text);
  spaces += XML::TakeWhile(text, XML::IsWhiteSpace).size();
  if (!text.empty() || (!hasDigits && !isReal)) return EVerdict::Wrong;
  return strict && spaces ? EVerdict::StrictlyWrong : EVerdict::Accepted;
}

bool IsPairOfNumbers(CView text, CView separator) {
  return !TakeDigits(text).empty() && Take(text, separator) && !TakeDigits(text).empty() && text.empty();
}

bool IsBareUuid(CView text) {
  constexpr std::string_view Form = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
  return std::ranges::equal(text, Form,
                            [](char16_t c, char form) { return form == '-' ? c == '-' : BSE::GetHexDigit(c) >= 0; });
}

// Valid when the condition holds and only blanks are left.
SNormalText ValidIf(bool condition, CView rest, std::u16string text) {
  return {condition && SkipBlanks(rest).empty() ? SNormalText::Valid : SNormalText::Invalid, std::move(text)};
}

SNormalText NormalizeBoolean(CView text) {
  const CView word = XML::TakeWhile(SkipBlanks(text), [](char16_t c) { return !IsBlank(c); });
  const bool isTrue = XML::EqualsIgnoringCase(word, u"True");
  return ValidIf(isTrue || XML::EqualsIgnoringCase(word, u"False"), {}, isTrue ? u"True" : u"False");
}

SNormalText NormalizeDate(CTextRef text) {
  BSE::CDate date;
  bool isStrict = false;
  BSE::WChar formatted[40] = {};
  const bool isDate = date.Parse(text, BSE::eDateFormatXMP, &isStrict) &&
                      (isStrict || date.Format(formatted, std::size(formatted), BSE::eDateFormatXMP));
  return ValidIf(isDate, {}, (isStrict ? text : CTextRef(formatted)).ToString());
}

SNormalText NormalizeNumber(CView text, bool isReal) {
  std::u16string number = TakeSign(text);
  const CView whole = TakeDigits(text), fraction = Take(text, u".") ? TakeDigits(text) : CView();
  const bool hasFraction = fraction.find_first_not_of(u'0') != CView::npos;
  number += whole.empty() ? u"0" : whole;
  if (hasFraction) number.append(u".").append(fraction);
  return ValidIf(isReal ? !whole.empty() || !fraction.empty() : !whole.empty() && !hasFraction, text, number);
}

SNormalText NormalizeLocale(CView text) {
  const CView start = SkipBlanks(text);
  if (!TakeLanguageTag(text)) return {SNormalText::Hopeless};
  return ValidIf(true, text, std::u16string(start.substr(0, start.size() - text.size())));
}

SNormalText NormalizeUrl(CTextRef text) {
  if (HasScheme(text)) return {SNormalText::Valid, text.ToString()};
  const bool isWeb = text.GetView().starts_with(u"www.");
  return ValidIf(isWeb || text.GetView().starts_with(u"ftp."), {}, (isWeb ? u"http://" : u"ftp://") + text.ToString());
}

// Cameras write an exposure bias of "-1/3".
SNormalText NormalizeRational(CView text) {
  std::u16string sign = TakeSign(text);
  const CView numerator = TakeDigits(text);
  const CView denominator = Take(SkipBlanks(text), u"/") ? TakeDigits(SkipBlanks(text)) : u"1";
  return ValidIf(!numerator.empty() && !denominator.empty(), text,
                 sign.append(numerator).append(u"/").append(denominator));
}

SNormalText NormalizePoint(CView text) {
  Take(SkipBlanks(text), u"(");
  const CView x = TakeDigits(SkipBlanks(text));
  const CView y = Take(SkipBlanks(text), u",") ? TakeDigits(SkipBlanks(text)) : CView();
  Take(SkipBlanks(text), u")");
  return ValidIf(!x.empty() && !y.empty(), text, std::u16string(x).append(u", ").append(y));
}

}  // namespace

EVerdict CheckLiteral(CKind::EKind kind, CTextRef text, bool strict) {
  const auto always = [](bool isRight) { return isRight ? EVerdict::Accepted : EVerdict::Wrong; };
  const auto strictly = [strict](bool isRight) {
    return isRight || !strict ? EVerdict::Accepted : EVerdict::StrictlyWrong;
  };
  CView view = text.GetView();
  switch (kind) {
    case CKind::Boolean:
      return always(view == u"True" || view == u"False");
    case CKind::Date: {
      bool isStrict = false;
      return always(BSE::CDate().Parse(text, BSE::eDateFormatXMP, &isStrict) && isStrict);
    }
    case CKind::Integer:
    case CKind::Real:
      return CheckNumber(view, kind == CKind::Real, strict);
    case CKind::Locale:
      return always(TakeLanguageTag(view) && view.empty());
    case CKind::URI:
    case CKind::URL:
      return strictly(HasScheme(text));
    case CKind::Rational:
      return strictly(IsPairOfNumbers(view, u"/"));
    case CKind::Point:
      return strictly(IsPairOfNumbers(view, u",") || IsPairOfNumbers(view, u", "));
    default:
      return EVerdict::Accepted;
  }
}

SNormalText NormalizeLiteral(CKind::EKind kind, CTextRef text, bool completeUuids) {
  switch (kind) {
    case CKind::Boolean:
      return NormalizeBoolean(text.GetView());
    case CKind::Date:
      return NormalizeDate(text);
    case CKind::Integer:
    case CKind::Real:
      return NormalizeNumber(text.GetView(), kind == CKind::Real);
    case CKind::Locale:
      return NormalizeLocale(text.GetView());
    case CKind::URI:
      return {SNormalText::Valid, (completeUuids && IsBareUuid(text.GetView()) ? u"urn:uuid:" : u"") + text.ToString()};
    case CKind::URL:
      return NormalizeUrl(text);
    case CKind::Rational:
      return NormalizeRational(text.GetView());
    case CKind::Point:
      return NormalizePoint(text.GetView());
    default:
      return {SNormalText::Valid, text.ToString()};
  }
}

}  // namespace XMP
