/*
 * Picks colour spaces and neutral colours by the number of components, and sets a space together
 * with its colour.
 */
#include "interactive/appearance/device_color.h"

#include "doc/color_space.h"
#include "edit/creator/creator.h"
#include "pdf/content/write/content_generator_ex.h"

namespace PDF {

int GetDeviceFamily(const DOC::CColor& color) {
  return color.GetCount() == 1 ? DOC::DeviceGray : color.GetCount() == 4 ? DOC::DeviceCMYK : DOC::DeviceRGB;
}

DOC::CColor GetBlackLike(const DOC::CColor& color) {
  // In CMYK black is full key alone and white is no ink at all, the reverse of the other two
  // families.
  return color.GetCount() == 1   ? DOC::CColor{0}
         : color.GetCount() == 4 ? DOC::CColor{0, 0, 0, 1}
                                 : DOC::CColor{0, 0, 0};
}

DOC::CColor GetWhiteLike(const DOC::CColor& color) {
  return color.GetCount() == 1   ? DOC::CColor{1}
         : color.GetCount() == 4 ? DOC::CColor{0, 0, 0, 0}
                                 : DOC::CColor{1, 1, 1};
}

CColorSpace* GetWritingColorSpace(CDocument* document, int family) {
  // The cast gives null for a null document too. The comparison relies on the device families
  // being numbered up to DeviceCMYK.
  if (auto* creator = dynamic_cast<CCreator*>(document); creator && family <= DOC::DeviceCMYK)
    return creator->GetDeviceColorSpace(family);
  return document ? document->GetStandardColorSpace(family) : nullptr;
}

void SetStroke(CContentGeneratorEx& generator, CColorSpace* space, const DOC::CColor& color) {
  // Space first: choosing it afterwards would reset the colour.
  generator.SetStrokeColorSpace(space);
  generator.SetStrokeColor(color);
}

void SetFill(CContentGeneratorEx& generator, CColorSpace* space, const DOC::CColor& color) {
  generator.SetFillColorSpace(space);
  generator.SetFillColor(color);
}

}  // namespace PDF
