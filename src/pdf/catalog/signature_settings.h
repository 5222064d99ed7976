// Describes a signature: one that a document has, read from its field, or the settings for a new one.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "bse/geometry.h"
#include "bse/text/date.h"
#include "bse/text/string.h"
#include "doc/color.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

class CDocument;

struct CSignatureSettings {
  enum EKind { OtherKind, Approval, Certification, UsageRights, DocumentTimeStamp };

  CSignatureSettings();
  // What the field lacks keeps its default. The file learns where the revision ends that the signature closes.
  CSignatureSettings(CDocument& document, const CObjectPtr& field);

  // "using certificate ...", "for ..." or "from ...", by what is known; else empty.
  void GetSignerDescription(BSE::CWString& description) const;

  // Twenty pairs of small digits with spaces between. Answers 61, or 0 when the buffer is smaller than that; without a
  // buffer 60.
  int64_t GetFingerprintText(BSE::WChar* buffer, int64_t size) const;
  void SetFingerprintFromText(const BSE::WChar* text);  // passes over all that is no hexadecimal digit

  // The field.
  unsigned fieldNumber = 0;
  BSE::CWString fieldName;
  int pageNumber = -1;
  BSE::CRect rect = {0, 0, 0, 0};  // of its widget, on the page as it is shown
  bool hasValue = false;

  // The signature.
  EKind kind = OtherKind;
  int permissions = 0;  // what a certification allows
  CName filter, subFilter;
  BSE::CDate date;
  BSE::CWString name, reason, contactInfo, location;
  std::vector<int64_t> byteRange;  // two offsets, each with its length; or empty
  bool isPartial = true;           // the ranges do not cover the whole file
  int revision = 0;
  std::vector<unsigned char> contents;

  // For a new one: who signs.
  std::array<unsigned char, 20> fingerprint{};  // SHA-1 of the certificate
  BSE::CWString issuer, serialNumber;
  std::string timeStampURL;

  // For a new one: what is handed on to whoever signs and draws it. The library does not look at these.
  struct SCreation {
    bool flag = true;
    int settings[2] = {0, 1};
    double sizes[3] = {16, 8, 2};
    DOC::CColor colors[4];
    BSE::CWString texts[11];
    std::string bytes;
    CStreamPtr streams[2];
  } creation;

private:
  void ReadWidget(CDocument& document, const CObjectPtr& field);
  void ReadByteRange(CDocument& document, const CObjectPtr& range);
  void ReadKind(const CObjectPtr& signature);
};

}  // namespace PDF
