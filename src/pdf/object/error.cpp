/*
 * Tags library errors with the number of the object concerned; number 0 and errors without context
 * properties are left alone.
 */
#include "pdf/object/error.h"

namespace PDF {

CError::CError(TPDFErrorCode code, int objectNumber) : BSE::CError(code) { AddObjectNumber(this, objectNumber); }

void AddObjectNumber(BSE::IError* error, int objectNumber) {
  auto* contextError = dynamic_cast<BSE::CContextError*>(error);
  if (contextError && objectNumber != 0) contextError->SetProperty("Object No.", objectNumber);
}

}  // namespace PDF
