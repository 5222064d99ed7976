/*
 * Sets up the pattern space, using the bare name Pattern when no object is given.
 */
#include "pdf/color/pattern_color_space.h"

#include "pdf/object/direct_object.h"

namespace PDF {

CPatternColorSpace::CPatternColorSpace(CDocument* document, const CObjectPtr& object)
    : CColorSpace(document, object ? object : CObjectPtr(new CNameObject("Pattern"))) {
  m_base = CreateAlternate(object[1]);
}

}  // namespace PDF
