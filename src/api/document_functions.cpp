// Opening and closing documents, and questions about them.
#include "api/object.h"
#include "api/stream_adapter.h"
#include "bse/net/http_client.h"
#include "bse/stream/memory_stream.h"
#include "pdf/file/error_codes.h"

namespace {

// Opens a document from the stream that makeInput(error context) returns. With forgetWarnings, what was reported on the
// way to a document that could be opened is no longer the last error; it stays the reason why one has no pages.
template <class Char, class MakeInput>
int Open(VorluxObject* object, const Char* password, bool forgetWarnings, MakeInput makeInput) {
  return API::Run(object, 0, [&] {
    // Closing comes before ClearCodes, so codes left over from the previous document are gone and
    // the last error from here on belongs to the new one.
    object->Close();
    object->errors.ClearCodes();
    // The source reports to the converter's input context, which remembers a failed read, so that
    // a page with parts missing for that reason can't pass for a whole one later.
    BSE::CObjectPtr<BSE::IStream> input = makeInput(object->converter.GetInputContext());
    if (!BSE::IsValidStream<unsigned char>(input)) {
      // Files and addresses have given a better reason.
      if (!object->errors.GetLastCode()) BSE::ReportError(&object->errors, new BSE::CError(PDF::Code::CannotOpen));
      return 0;
    }
    // A failure here leaves the reported codes in place for the caller to ask for.
    if (!object->converter.Open(input, PDF::CTextString(API::ToText(password)))) return 0;
    // The count is asked only if warnings may be forgotten. A document with 0 pages still counts
    // as opened and returns 1, but its codes stay.
    if (forgetWarnings && VorluxGetPageCount(object) > 0) object->errors.ClearCodes();
    return 1;
  });
}

// Passes false for forgetWarnings: unlike with files, addresses and callbacks, what was reported
// while opening stays the last error even after success. The error context goes unused.
template <class Char>
int OpenMemory(VorluxObject* object, const void* data, int64_t length, const Char* password) {
  return Open(object, password, false, [&](BSE::IErrorContext*) -> BSE::IStream* {
    // Only a null pointer or a negative length is refused; a length of 0 with a valid pointer
    // still makes a stream, an empty one.
    if (!data || length < 0) return nullptr;
    return new BSE::CMemoryStream(data, length);
  });
}

// The adapter is made inside Open, after the old document has been closed, and gets the callbacks
// as they come, even a null pointer.
template <class Char>
int OpenStream(VorluxObject* object, const VorluxStreamCallbacks* callbacks, const Char* password) {
  return Open(object, password, true,
              [&](BSE::IErrorContext* context) { return new BSE::CCAPIStreamAdapter(callbacks, context); });
}

}  // namespace

int VorluxOpenA(VorluxHandle converter, const char* path, const char* password) {
  return Open(converter, password, true,
              [&](BSE::IErrorContext* context) { return BSE::OpenFileOrURL(path, context); });
}

int VorluxOpenW(VorluxHandle converter, const VorluxChar* path, const VorluxChar* password) {
  // The temporary file name lives until OpenFileOrURL has returned, so the path it converts to
  // stays valid for the whole call.
  return Open(converter, password, true,
              [&](BSE::IErrorContext* context) { return BSE::OpenFileOrURL(API::CFileName(path), context); });
}

int VorluxOpenMemA(VorluxHandle converter, const void* data, int64_t length, const char* password) {
  return OpenMemory(converter, data, length, password);
}

int VorluxOpenMemW(VorluxHandle converter, const void* data, int64_t length, const VorluxChar* password) {
  return OpenMemory(converter, data, length, password);
}

int VorluxOpenStreamA(VorluxHandle converter, const VorluxStreamCallbacks* stream, const char* password) {
  return OpenStream(converter, stream, password);
}

int VorluxOpenStreamW(VorluxHandle converter, const VorluxStreamCallbacks* stream, const VorluxChar* password) {
  return OpenStream(converter, stream, password);
}

int VorluxClose(VorluxHandle converter) {
  return API::Run(converter, 0, [&] { return int(converter->Close()); });
}

int VorluxGetPageCount(VorluxHandle converter) {
  return API::Guard(converter, 0, [&] { return converter->converter.GetPageCount(); });
}

int VorluxSetPage(VorluxHandle converter, int page) {
  return API::Run(converter, 0, [&] { return int(converter->converter.SetPage(page)); });
}

int VorluxHasColor(VorluxHandle converter, int page) {
  // This has to be settled before Run, whose failure value is 1 here: a page that can't be looked
  // through counts as coloured, but no converter means 0.
  if (BSE::IsNull(converter)) return 0;
  return API::Run(converter, 1, [&] { return int(converter->converter.HasColor(page)); });
}

unsigned int VorluxGetUnsupportedFeatures(VorluxHandle converter) {
  return API::Guard(converter, 0u, [&] { return converter->converter.m_unsupportedFeatures; });
}

int VorluxGetOcgCount(VorluxHandle converter) {
  // VorluxGetOcg relies on the 0 for a null converter.
  return BSE::IsNull(converter) ? 0 : converter->converter.GetLayerCount();
}

VorluxOcgHandle VorluxGetOcg(VorluxHandle converter, int index) {
  // Covers a null converter too: its count is 0, so an index that isn't negative is already too
  // large and the converter is not touched below.
  if (index < 0 || index >= VorluxGetOcgCount(converter)) return nullptr;
  // A converter has a single layer handle, which is only pointed at another index. After asking
  // for layer 0 and then layer 2, both results are the same pointer and both describe layer 2.
  converter->ocg.index = index;
  return &converter->ocg;
}

namespace {

// Asks the chosen layer; the failure value when there is none.
template <class Result, class Ask>
Result AskLayer(VorluxOcgObject* ocg, Result failure, Ask ask) {
  if (BSE::IsNull(ocg)) return failure;
  return API::Guard(&ocg->owner, failure, [&] {
    // The converter's AskLayer takes a callback without a result, so the answer comes out through
    // this variable. It counts only when the call says that the layer was asked.
    Result result = failure;
    const bool isAsked =
        ocg->owner.converter.AskLayer(ocg->index, [&](const PDF::COCG& group) { result = ask(group); });
    return isAsked ? result : failure;
  });
}

}  // namespace

const VorluxChar* VorluxOcgGetNameW(VorluxOcgHandle layer) {
  // The result type is written out because nullptr alone would make it std::nullptr_t.
  return AskLayer<const VorluxChar*>(layer, nullptr, [&](const PDF::COCG& group) {
    const PDF::CObjectPtr source = group.GetNameObject();
    // While the name comes from the same object, the text is left alone, so a pointer handed out
    // earlier keeps its contents.
    if (!source || source.Get() != layer->nameSource.Get()) {
      // Cleared before the text changes: if Set throws, the next call finds no matching source and
      // fills the name again.
      layer->nameSource = nullptr;
      layer->name.Set(group.GetName().GetUnicode());
    }
    layer->nameSource = source;
    return API::ToInterface(layer->name.GetWide());
  });
}

const char* VorluxOcgGetNameA(VorluxOcgHandle layer) {
  // The wide call comes first because it brings layer->name up to date; the narrow text is then
  // taken from that same name.
  return VorluxOcgGetNameW(layer) ? layer->name.GetNarrow() : nullptr;
}

int VorluxOcgGetLabel(VorluxOcgHandle layer) {
  return AskLayer(layer, 0, [](const PDF::COCG& group) { return int(group.IsLabel()); });
}

unsigned int VorluxOcgGetLevel(VorluxOcgHandle layer) {
  return AskLayer(layer, 0u, [](const PDF::COCG& group) { return static_cast<unsigned>(group.GetLevel()); });
}

int VorluxOcgGetVisible(VorluxOcgHandle layer) {
  // Visibility is kept in the converter's own list, so the document need not be asked. An index
  // beyond the list gives 0.
  return !BSE::IsNull(layer) && layer->owner.converter.IsLayerVisible(layer->index);
}

void VorluxOcgSetVisible(VorluxOcgHandle layer, int visible) {
  if (!BSE::IsNull(layer)) layer->owner.converter.SetLayerVisible(layer->index, visible);
}
