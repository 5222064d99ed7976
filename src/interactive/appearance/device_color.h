// The colours of annotations name no space: the number of their components says which one is meant.
#pragma once

#include "doc/color.h"

namespace PDF {

class CColorSpace;
class CContentGeneratorEx;
class CDocument;

inline bool IsDeviceColor(const DOC::CColor& color) {
  return color.GetCount() == 1 || color.GetCount() == 3 || color.GetCount() == 4;
}
// A DOC::EColorFamily; RGB for a colour that is no device colour.
int GetDeviceFamily(const DOC::CColor& color);
// In the space of a device colour.
DOC::CColor GetBlackLike(const DOC::CColor& color);
DOC::CColor GetWhiteLike(const DOC::CColor& color);

// The document's space of a family, or what a document that is being created puts for a device space. Null without a
// document.
CColorSpace* GetWritingColorSpace(CDocument* document, int family);

void SetStroke(CContentGeneratorEx& generator, CColorSpace* space, const DOC::CColor& color);
void SetFill(CContentGeneratorEx& generator, CColorSpace* space, const DOC::CColor& color);

}  // namespace PDF
