// Images in files and in memory, and the conversion of whole documents.
#include "api/object.h"
#include "bse/file/file_stream.h"
#include "bse/net/http_client.h"
#include "bse/stream/memory_stream.h"
#include "image/codec/codec.h"
#include "pdf/file/error_codes.h"

#include <cstdlib>

namespace {

// Closes the image that is open, whatever is wrong with the name of the next one, and then creates that.
template <class Name, class Char>
int ReplaceImage(VorluxObject* object, const Char* name, int (*create)(VorluxObject*, const char*)) {
  return API::Run(object, 0, [&] {
    (void)object->CloseImage();
    // Drops what closing the old image reported, so that it can't be taken for a failure of the
    // new one.
    object->errors.ClearCodes();
    // The name is converted only now, after the old image is closed, and the temporary lives until
    // create has returned.
    return create(object, Name(name));
  });
}

// Opens and empties the file for an image; null when that fails. Throws when it is the file that `input` reads.
BSE::CObjectPtr<BSE::IStream> CreateOutputFile(VorluxObject* object, const char* name, BSE::IStream* input) {
  auto file = BSE::MakeObject<BSE::CFileStream>(name, BSE::CFileStream::ForOutput, &object->errors);
  if (!file->IsValid()) return nullptr;
  // The cast gives null for no input and for streams of other kinds, such as memory; then there is
  // no file to compare with.
  auto inputFile = dynamic_cast<BSE::CFileStream*>(input);
  if (inputFile && inputFile->IsSameFile(*file)) BSE::Throw(PDF::Code::CannotCreate);
  // Emptying comes last: before the comparison the file might be the one that the document is
  // still read from, and its contents would be lost.
  return file->Truncate(0) ? file : nullptr;
}

bool CreateImage(VorluxObject* object, BSE::IStream* output, std::unique_ptr<PDF::CCodec> codec) {
  // Stored even when null, which then tells VorluxCloseImage and VorluxGetImage that there is no
  // image.
  object->output = output;
  return output && object->converter.CreateImage(output, std::move(codec));
}

int CreateFileImage(VorluxObject* object, const char* name) {
  // The codec comes before the file, so a name with an unknown extension neither creates a file
  // nor empties one.
  std::unique_ptr<PDF::CCodec> codec = object->converter.CreateCodec(name);
  return codec && CreateImage(object, CreateOutputFile(object, name, object->converter.GetInput()), std::move(codec));
}

int CreateMemoryImage(VorluxObject* object, const char* name) {
  // The name serves only to choose the codec; the image goes to a new memory stream.
  std::unique_ptr<PDF::CCodec> codec = object->converter.CreateCodec(name);
  return codec && CreateImage(object, new BSE::CMemoryStream, std::move(codec));
}

bool RenderAllPages(PDF::CVorlux& converter) {
  // Pages count from 1. The first one that fails ends the loop; without pages the result is true.
  for (int page = 1; page <= converter.GetPageCount(); ++page)
    if (!converter.RenderPage(page)) return false;
  return true;
}

int Convert(VorluxObject* object, const char* inputName, const char* outputName, const PDF::CTextString& password) {
  PDF::CVorlux& converter = object->converter;
  object->Close();
  object->SetImageAside();
  object->errors.ClearCodes();
  // Chosen before either file is opened, so an unknown output extension leaves both untouched.
  std::unique_ptr<PDF::CCodec> codec = converter.CreateCodec(outputName);
  if (!codec) return 0;
  BSE::CObjectPtr<BSE::IStream> input = BSE::OpenFileOrURL(inputName, converter.GetInputContext());
  // The input has to be open by now, because CreateOutputFile compares the two files before it
  // empties the output.
  BSE::CObjectPtr<BSE::IStream> output = CreateOutputFile(object, outputName, input);
  if (!output || !input->IsValid()) return 0;
  return API::RunThen(
      [&] {
        // Each step runs only if the one before succeeded, so the codec is handed over only once
        // the document is open.
        return converter.Open(input, password) && converter.CreateImage(output, std::move(codec)) &&
               RenderAllPages(converter);
      },
      [&] {
        bool isComplete = object->FinishImage(*output);
        // Close stands first in the condition so that the document is closed even when the image
        // is incomplete.
        return object->Close() && isComplete;
      });
}

}  // namespace

int VorluxCreateImageA(VorluxHandle converter, const char* name) {
  return ReplaceImage<const char*>(converter, name, CreateFileImage);
}

int VorluxCreateImageW(VorluxHandle converter, const VorluxChar* name) {
  return ReplaceImage<API::CFileName>(converter, name, CreateFileImage);
}

int VorluxCreateImageInMemoryA(VorluxHandle converter, const char* name) {
  return ReplaceImage<const char*>(converter, name, CreateMemoryImage);
}

int VorluxCreateImageInMemoryW(VorluxHandle converter, const VorluxChar* name) {
  return ReplaceImage<API::CFileName>(converter, name, CreateMemoryImage);
}

int VorluxRenderPage(VorluxHandle converter, int page) {
  return API::Run(converter, 0, [&] { return int(converter->converter.RenderPage(page)); });
}

int VorluxCloseImage(VorluxHandle converter) {
  if (BSE::IsNull(converter) || !converter->output) return 0;
  return API::Run(converter, 0, [&] { return int(converter->CloseImage()); });
}

const VorluxByteArray* VorluxGetImage(VorluxHandle converter) {
  if (BSE::IsNull(converter) || !converter->output) return nullptr;
  return API::Run<const VorluxByteArray*>(converter, nullptr, [&]() -> const VorluxByteArray* {
    // This reference keeps the stream alive for the copying below, whatever CloseImage does with
    // the object's own.
    BSE::CObjectPtr<BSE::CMemoryStream> memory = dynamic_cast<BSE::CMemoryStream*>(converter->output.Get());
    // An image in a file gives null here and stays open, as the cast fails before CloseImage is
    // reached. For one in memory, closing completes the encoded data.
    if (!memory || !converter->CloseImage()) return nullptr;
    VorluxByteArray& image = converter->image;
    // The array from an earlier call becomes invalid here. It is reset before the allocation, so
    // if that throws, no pointer to freed memory remains to be freed again.
    BSE::Free(image.data);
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
    // The converted names and password are temporaries that live until Convert has returned.
    return Convert(converter, API::CFileName(input), API::CFileName(output), PDF::CTextString(API::ToText(password)));
  });
}
