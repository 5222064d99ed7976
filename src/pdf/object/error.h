// An error of the PDF library: a code of the catalog and the number of the object it was found in.
#pragma once

#include "bse/error.h"

namespace PDF {

using TPDFErrorCode = unsigned;  // one of PDF::Code

class CError : public BSE::CError {
public:
  // A number other than 0 becomes the property "Object No.".
  explicit CError(TPDFErrorCode code, int objectNumber = 0);
  CError* Clone() const override { return new CError(*this); }
};

// Gives an error of any kind that property, unless it has one.
void AddObjectNumber(BSE::IError* error, int objectNumber);

}  // namespace PDF
