// Images in files and in memory, and the conversion of whole documents.
#include "api/object.h"
#include "bse/file/file_stream.h"
#include "bse/net/http_client.h"
#include "bse/stream/memory_stream.h"
#include "image/codec/codec.h"

#include <cstdlib>

namespace {

constexpr unsigned CannotCreateFile = 0x80410102;

// Finishes a stream that an image was written to. False when something didn't arrive: the reason is then the last
// error.
bool FinishOutput(BSE::IStream* stream) {
  auto file = dynamic_cast<BSE::CFileStream*>(stream);
  return file ? file->Close() : stream->Finish();
}

bool CloseImage(VorluxObject* object) {
  BSE::CObjectPtr<BSE::IStream> output = std::move(object->output);
  bool isEncoded = object->converter.CloseImage();
  return FinishOutput(output) && isEncoded;
}

// Opens a file to write an image to, but leaves its content alone: it may be the document.
BSE::CObjectPtr<BSE::CFileStream> OpenOutput(VorluxObject* object, const char* name) {
  return new BSE::CFileStream(name, BSE::CFileStream::ForOutput, &object->errors);
}

int CreateFileImage(VorluxObject* object, const char* name) {
  if (object->output) CloseImage(object);
  object->errors.ClearCodes();
  std::unique_ptr<PDF::CCodec> codec = object->converter.CreateCodec(name);
  if (!codec) return 0;
  BSE::CObjectPtr<BSE::CFileStream> file = OpenOutput(object, name);
  if (!file->IsValid()) return 0;
  if (object->converter.IsOpenFile(*file)) BSE::Throw(CannotCreateFile);
  if (!file->Truncate(0)) return 0;
  object->output = file.Get();
  return object->converter.CreateImage(file, std::move(codec));
}

int CreateMemoryImage(VorluxObject* object, const char* name) {
  if (object->output) CloseImage(object);
  object->errors.ClearCodes();
  std::unique_ptr<PDF::CCodec> codec = object->converter.CreateCodec(name);
  if (!codec) return 0;
  object->output = new BSE::CMemoryStream;
  return object->converter.CreateImage(object->output, std::move(codec));
}

bool RenderAllPages(PDF::CVorlux& converter) {
  for (int page = 1; page <= converter.GetPageCount(); ++page)
    if (!converter.RenderPage(page)) return false;
  return true;
}

int Convert(VorluxObject* object, const char* inputName, const char* outputName, const PDF::CTextString& password) {
  PDF::CVorlux& converter = object->converter;
  object->Close();
  if (object->output) CloseImage(object);
  object->errors.ClearCodes();

  std::unique_ptr<PDF::CCodec> codec = converter.CreateCodec(outputName);
  if (!codec) return 0;
  BSE::CObjectPtr<BSE::IStream> input = BSE::OpenFileOrURL(inputName, &object->errors);
  unsigned inputError = object->errors.GetLastCode();
  BSE::CObjectPtr<BSE::CFileStream> output = OpenOutput(object, outputName);
  if (!output->IsValid()) return 0;
  auto inputFile = dynamic_cast<BSE::CFileStream*>(input.Get());
  if (inputFile && inputFile->IsSameFile(*output)) BSE::Throw(CannotCreateFile);
  if (!output->Truncate(0)) return 0;
  if (!input->IsValid()) return object->errors.SetLastCode(inputError), 0;

  if (!converter.Open(input, password)) return 0;
  bool isDone = converter.CreateImage(output, std::move(codec)) && RenderAllPages(converter);
  isDone &= converter.CloseImage();
  isDone &= FinishOutput(output);
  return object->Close() && isDone;
}

}  // namespace

int VorluxCreateImageA(VorluxHandle converter, const char* name) {
  return API::Run(converter, 0, [&] { return CreateFileImage(converter, name); });
}

int VorluxCreateImageW(VorluxHandle converter, const VorluxChar* name) {
  return API::Run(converter, 0, [&] { return CreateFileImage(converter, API::CFileName(name)); });
}

int VorluxCreateImageInMemoryA(VorluxHandle converter, const char* name) {
  return API::Run(converter, 0, [&] { return CreateMemoryImage(converter, name); });
}

int VorluxCreateImageInMemoryW(VorluxHandle converter, const VorluxChar* name) {
  return API::Run(converter, 0, [&] { return CreateMemoryImage(converter, API::CFileName(name)); });
}

int VorluxRenderPage(VorluxHandle converter, int page) {
  return API::Run(converter, 0, [&] { return int(converter->converter.RenderPage(page)); });
}

int VorluxCloseImage(VorluxHandle converter) {
  if (BSE::IsNull(converter) || !converter->output) return 0;
  return API::Run(converter, 0, [&] { return int(CloseImage(converter)); });
}

const VorluxByteArray* VorluxGetImage(VorluxHandle converter) {
  if (BSE::IsNull(converter) || !converter->output) return nullptr;
  return API::Run<const VorluxByteArray*>(converter, nullptr, [&]() -> const VorluxByteArray* {
    BSE::CObjectPtr<BSE::CMemoryStream> memory = dynamic_cast<BSE::CMemoryStream*>(converter->output.Get());
    if (!memory || !CloseImage(converter)) return nullptr;
    VorluxByteArray& image = converter->image;
    free(image.data);
    image = {};
    size_t size = memory->GetLength();
    image.data = static_cast<unsigned char*>(BSE::MallocOrThrow(size));
    image.size = image.capacity = size;
    memory->MoveTo(image.data, size);
    return &image;
  });
}

int VorluxConvertFileA(VorluxHandle converter, const char* input, const char* output, const char* password) {
  return API::Run(converter, 0, [&] { return Convert(converter, input, output, PDF::CTextString(password)); });
}

int VorluxConvertFileW(VorluxHandle converter, const VorluxChar* input, const VorluxChar* output,
                       const VorluxChar* password) {
  return API::Run(converter, 0, [&] {
    return Convert(converter, API::CFileName(input), API::CFileName(output), PDF::CTextString(password));
  });
}
