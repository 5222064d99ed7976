/*
 * Manages the open image and its stream. An image is either still being encoded, or was set aside
 * already finished, with its result in `isOutputComplete` until CloseImage collects it.
 */
#include "api/object.h"

#include "bse/file/file_stream.h"

#include <cerrno>
#include <cstdlib>

VorluxObject::~VorluxObject() {
  // Each step has a Shield of its own, so that a failing image doesn't keep the document from
  // being closed.
  BSE::Shield([&] { CloseImage(); });
  BSE::Shield([&] { Close(); });
  BSE::Free(image.data);
}

bool VorluxObject::CloseImage() {
  BSE::CObjectPtr<BSE::IStream> stream = std::move(output);
  if (const std::optional<bool> isComplete = std::exchange(isOutputComplete, std::nullopt)) return *isComplete;
  return stream && FinishImage(*stream);
}

bool VorluxObject::FinishImage(BSE::IStream& stream) {
  // The encoder ends first, as it may still write to the stream. The stream is then closed even if
  // the encoder failed.
  bool isEncoded = converter.CloseImage();
  auto file = dynamic_cast<BSE::CFileStream*>(&stream);
  return (file ? file->Close() : stream.Finish()) && isEncoded;
}

void VorluxObject::SetImageAside() {
  if (!output || isOutputComplete) return;
  // CloseImage empties `output`, so this second reference keeps a stream in memory alive to be put
  // back.
  const BSE::CObjectPtr<BSE::IStream> stream = output;
  const bool isComplete = CloseImage();
  if (stream->IsFile()) return;
  output = stream;
  isOutputComplete = isComplete;
}

bool VorluxObject::Close() {
  ocg.index = -1;
  ocg.nameSource = nullptr;
  return converter.Close();
}

namespace API {

CFileName::CFileName(const VorluxChar* name) : m_isNull(!name), m_name(BSE::ToNarrow(ToText(name))) {
  // An empty result from a name that wasn't empty is the sign of a failed conversion.
  if (name && *name && m_name.IsEmpty()) BSE::Throw(new BSE::CErrnoError(EILSEQ));
}

}  // namespace API
