#include "pdf/object/error.h"

namespace PDF {

CError::CError(unsigned code, int objectNumber) : BSE::CError(code) {
  if (objectNumber != 0) SetProperty("Object No.", objectNumber);
}

}  // namespace PDF
