#include "pdf/write/linearization.h"

namespace PDF {

// There is no linearizer yet: a file that asks for it is saved as usual, and closing it fails.
ELinearizerResult RunLinearizer(BSE::IStream& saved, BSE::IStream& result, const CTextString& password) {
  return ELinearizerResult::Failed;
}

}  // namespace PDF
