// What the fields of a form fall back on when they name no font, size or colour of their own.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

class CDocument;

inline constexpr char UsualDefaultAppearance[] = "/Helv 0 Tf 0 g";

// Gives the document's "AcroForm" what it lacks of a default appearance, and of the font "Helv" in its default
// resources. One that has both stays unchanged.
void ProvideFormDefaults(CDocument& document, const CObjectPtr& form);

}  // namespace PDF
