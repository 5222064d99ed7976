// Checks of a document's metadata for validators. Each reports what is wrong, and then answers false.
#pragma once

#include <span>

#include "meta/pdf/metadata.h"

namespace PDF {

// The values of the PDF/A identification; null for one that is missing. There must be no amendment and no corrigendum.
bool CheckPdfaPart(BSE::IErrorContext* context, XML::CTextRef actual, XML::CTextRef required);
bool CheckPdfaConformance(BSE::IErrorContext* context, XML::CTextRef actual, std::span<const XML::CTextRef> allowed);
bool CheckPdfaAmendment(BSE::IErrorContext* context, XML::CTextRef value);
bool CheckPdfaCorrigendum(BSE::IErrorContext* context, XML::CTextRef value);

// The property that must say the same as an entry of Info.
struct SCounterpart {
  XML::CUri* ns;
  XML::CTextRef name;
  EInfoKind kind;
  bool isSingleItem = false;     // an array must hold nothing else
  bool isRequired = false;       // a finding is an error
  bool hasPreciseDates = false;  // both dates must have the same parts
};

// True also when Info has no string under the key. The root may be null.
bool CheckInfoEntry(BSE::IErrorContext* context, const CObjectPtr& info, const char* key, XMP::CMeta* root,
                    const SCounterpart& counterpart);

}  // namespace PDF
