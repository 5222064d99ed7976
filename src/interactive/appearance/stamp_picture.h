// The picture of a rubber stamp: a text in a rounded frame that is as wide as it needs.
#pragma once

#include "interactive/appearance/ap_generator.h"
#include "interactive/appearance/form_builder.h"

namespace PDF {

enum EStampColors { GreenStamp, RedStamp, BlueStamp };  // any other number is green too

BSE::CRect GetTextStampBox(CDocument& document, CTextView text);
// The frame lets the page shine through, where transparency is allowed. Null on failure.
CObjectPtr CreateTextStamp(CDocument& document, EFormUse use, CTextView text, int colors, bool allowsTransparency);

}  // namespace PDF
