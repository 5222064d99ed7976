#include "api/object.h"

#include "bse/file/file_stream.h"

#include <cerrno>
#include <cstdlib>

VorluxObject::~VorluxObject() {
  BSE::Shield([&] { CloseImage(); });
  BSE::Shield([&] { Close(); });
  free(image.data);
}

bool VorluxObject::CloseImage() {
  BSE::CObjectPtr<BSE::IStream> stream = std::move(output);
  if (!stream) return false;
  bool isEncoded = converter.CloseImage();
  auto file = dynamic_cast<BSE::CFileStream*>(stream.Get());
  return (file ? file->Close() : stream->Finish()) && isEncoded;
}

bool VorluxObject::Close() {
  ocg.layer = nullptr;
  return converter.Close();
}

namespace API {

CFileName::CFileName(const VorluxChar* name) : m_isNull(!name), m_name(BSE::ToNarrow(name)) {
  if (name && *name && m_name.IsEmpty()) BSE::Throw(new BSE::CErrnoError(EILSEQ));
}

}  // namespace API
