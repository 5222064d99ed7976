#include "pdf/catalog/signature_settings.h"

#include <algorithm>

#include "bse/net/http_client.h"
#include "bse/text/digits.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

CObjectPtr FindSignatureWidget(const CObjectPtr& field) {
  const CObjectPtr kids = field["Kids"];
  if (EqualsName(field["Subtype"], "Widget") || !kids->IsArray()) return field;
  for (int i = 0; i < kids->GetSize(); ++i)
    if (kids[i]["P"]) return kids[i];
  return field;
}

std::string FormatFingerprint(std::span<const unsigned char> bytes) {
  std::string text;
  for (const unsigned char& byte : bytes)
    text += (text.empty() ? "" : " ") + BSE::ToHex({&byte, 1}, BSE::SmallHexDigits);
  return text;
}

}  // namespace

CSignatureSettings::CSignatureSettings() {
  creation.colors[0].SetRGB(0x804040);
  creation.colors[1].SetRGB(0xFFC0C0);
}

CSignatureSettings::CSignatureSettings(CDocument& document, const CObjectPtr& field) : CSignatureSettings() {
  fieldNumber = field->IsIndirect() ? field->GetObjNumber() : 0;
  fieldName = GetText(field["T"]);
  date = GetDate(field["M"]);
  ReadWidget(document, field);
  const CObjectPtr signature = field["V"];
  if (!signature->IsDictionary()) return;
  hasValue = true;
  filter = signature["Filter"]->GetName();
  subFilter = signature["SubFilter"]->GetName();
  name = GetText(signature["Name"]);
  reason = GetText(signature["Reason"]);
  contactInfo = GetText(signature["ContactInfo"]);
  location = GetText(signature["Location"]);
  date = GetDate(signature["M"]);
  ReadByteRange(document, signature["ByteRange"]);
  ReadKind(signature);
}

void CSignatureSettings::ReadWidget(CDocument& document, const CObjectPtr& field) {
  const CObjectPtr widget = FindSignatureWidget(field);
  const CPage page(widget["P"]);
  pageNumber = document.GetPageNumber(page);
  page.TransformRect(GetRect(widget["Rect"]), rect, false);
}

void CSignatureSettings::ReadByteRange(CDocument& document, const CObjectPtr& range) {
  if (!range->IsArray() || range->GetSize() != 4) return;
  for (int i = 0; i < 4; ++i) byteRange.push_back(range[i] ? range[i]->GetIntegerValue() : -1);
  CFile& file = *document.GetFile();
  const int64_t length = file.GetInputStream() ? file.GetInputStream()->GetLength() : 0;
  int64_t end;
  if (__builtin_add_overflow(byteRange[2], byteRange[3], &end)) return;
  isPartial = end < length || byteRange[0] != 0;
  for (int i = 0; i < file.GetRevisionCount(); ++i) {
    if (file.GetRevisionEnd(i) <= byteRange[1]) continue;
    revision = i;
    if (end > byteRange[1] && end <= length) file.SetRevisionEnd(i, end);
    break;
  }
  if (!document.ReadSignatureContents(*this, &file, contents)) contents.clear();
}

void CSignatureSettings::ReadKind(const CObjectPtr& signature) {
  kind = EqualsName(signature["Type"], "DocTimeStamp") ? DocumentTimeStamp : Approval;
  const CObjectPtr references = signature["Reference"];
  for (int i = 0; kind == Approval && references->IsArray() && i < references->GetSize(); ++i) {
    const CObjectPtr method = references[i]["TransformMethod"];
    if (EqualsName(method, "FieldMDP")) continue;
    kind = EqualsName(method, "DocMDP") ? Certification : EqualsName(method, "UR") ? UsageRights : OtherKind;
    if (kind == Certification) permissions = GetInteger(references[i]["TransformParams"]["P"]);
  }
}

void CSignatureSettings::GetSignerDescription(BSE::CWString& description) const {
  description = nullptr;
  auto say = [&](const std::string& text) -> BSE::CWString& { return description += BSE::Utf8ToWide(text); };
  if (fingerprint != decltype(fingerprint){}) {
    say("using certificate with fingerprint \"" + FormatFingerprint(fingerprint) + "\"");
  } else if (!issuer.IsEmpty() && !serialNumber.IsEmpty()) {
    say("using certificate from ") += issuer;
    say(" with serial number ") += serialNumber;
  } else if (!name.IsEmpty()) {
    say("for ") += name;
  } else if (kind == DocumentTimeStamp && !timeStampURL.empty()) {
    say("from " + BSE::CURL(timeStampURL.c_str()).GetHost());
  }
}

int64_t CSignatureSettings::GetFingerprintText(BSE::WChar* buffer, int64_t size) const {
  const std::string text = FormatFingerprint(fingerprint);
  const int64_t units = std::ssize(text) + 1;
  if (!buffer || size == 0) return units;
  if (size <= units) return 0;
  std::copy_n(text.c_str(), units, buffer);
  return units + 1;
}

void CSignatureSettings::SetFingerprintFromText(const BSE::WChar* text) {
  fingerprint = {};
  for (size_t digits = 0; text && *text && digits < 2 * fingerprint.size(); ++text) {
    const int digit = BSE::GetHexDigit(*text);
    if (digit < 0) continue;
    fingerprint[digits / 2] |= digits % 2 ? digit : digit << 4;
    ++digits;
  }
}

}  // namespace PDF
