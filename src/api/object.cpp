#include "api/object.h"

#include <cerrno>
#include <cstdlib>

VorluxObject::~VorluxObject() {
  ocg.layer = nullptr;
  converter.CloseImage();
  free(image.data);
}

void VorluxObject::SetFailure(unsigned code) { errors.SetFailure(code); }

bool VorluxObject::Close() {
  ocg.layer = nullptr;
  return converter.Close();
}

namespace API {

CFileName::CFileName(const VorluxChar* name) : m_isNull(!name), m_name(BSE::ToNarrow(name)) {
  if (name && *name && m_name.IsEmpty()) BSE::Throw(new BSE::CErrnoError(EILSEQ));
}

}  // namespace API
