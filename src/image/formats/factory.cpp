// Chooses the codec for a file: by its name for writing, by its content for reading.
#include <string>

#include "bse/shield.h"
#include "bse/stream/buffered_stream.h"
#include "bse/text/cstring.h"
#include "image/codec/codec.h"
#include "image/codec/codec_bmp.h"
#include "image/codec/codec_cals.h"
#include "image/codec/codec_eps.h"
#include "image/codec/codec_gif.h"
#include "image/codec/codec_heif.h"
#include "image/codec/codec_jbig2.h"
#include "image/codec/codec_jpeg.h"
#include "image/codec/codec_jpeg2000.h"
#include "image/codec/codec_pbm.h"
#include "image/codec/codec_png.h"
#include "image/codec/codec_tiff.h"
#include "image/formats/codec_pdf.h"

namespace PDF {

namespace {

using FMakeCodec = std::unique_ptr<CCodec> (*)(BSE::IErrorContext* errorContext);

// Closes its file while all of the codec is still there.
template <class Codec>
class CClosed final : public Codec {
public:
  using Codec::Codec;
  ~CClosed() override {
    BSE::Shield([this] { (void)this->Close(); });
  }
};

template <class Codec, auto... Options>
std::unique_ptr<CCodec> Make(BSE::IErrorContext* errorContext) {
  return std::make_unique<CClosed<Codec>>(errorContext, Options...);
}

struct SWriter {
  const char* extension;
  FMakeCodec make;
};

// The extension that a name ends in decides; else the first of these that occurs anywhere in it.
constexpr SWriter Writers[] = {
    {".bmp", Make<CCodecBMP, CCodecBMP::FileForm>},  //
    {".dib", Make<CCodecBMP, CCodecBMP::BareForm>},  //
    {".jpg", Make<CCodecJPEG>},                      //
    {".jpe", Make<CCodecJPEG>},                      //
    {".jb2", Make<CCodecJBIG2>},                     //
    {".jpx", Make<CCodecJPEG2000, true>},            //
    {".jp2", Make<CCodecJPEG2000, false>},           //
    {".tif", Make<CCodecTIFF>},                      //
    {".png", Make<CCodecPNG>},                       //
    {".pdf", Make<CCodecPDF>},                       //
    {".gif", Make<CCodecGIF>},                       //
    {".jif", Make<CCodecGIF>},                       //
    {".eps", Make<CCodecEPS>},                       //
    {".pbm", Make<CCodecPBM>},                       //
    {".pgm", Make<CCodecPBM>},                       //
    {".pnm", Make<CCodecPBM>},                       //
    {".ppm", Make<CCodecPBM>},                       //
};

// The first that recognises the data reads it.
constexpr FMakeCodec Readers[] = {
    Make<CCodecJPEG>,                      //
    Make<CCodecJPEG2000, true>,            //
    Make<CCodecTIFF>,                      //
    Make<CCodecBMP, CCodecBMP::FileForm>,  //
    Make<CCodecPNG>,                       //
    Make<CCodecGIF>,                       //
    Make<CCodecJBIG2>,                     //
    Make<CCodecPBM>,                       //
    Make<CCodecCALS>,                      //
    Make<CCodecHEIF>,                      //
};

}  // namespace

std::unique_ptr<CCodec> CCodec::CreateForOutput(BSE::IErrorContext* errorContext, const char* fileName) {
  if (!fileName) return nullptr;
  std::string name = fileName;
  name.erase(0, name.rfind('/') + 1);
  BSE::StrLwr(name.data());
  const std::string_view ending = std::string_view(name).substr(std::min(name.rfind('.'), name.size()));
  for (const SWriter& writer : Writers)
    if (ending.starts_with(writer.extension)) return writer.make(errorContext);
  for (const SWriter& writer : Writers)
    if (name.find(writer.extension) != std::string::npos) return writer.make(errorContext);
  return nullptr;
}

std::unique_ptr<CCodec> CCodec::CreateForInput(BSE::IErrorContext* errorContext, BSE::IStream* stream) {
  if (!BSE::IsValidStream(stream)) return nullptr;
  for (FMakeCodec make : Readers)
    if (std::unique_ptr<CCodec> codec = make(errorContext); codec->IsFormat(stream)) return codec;
  return nullptr;
}

std::unique_ptr<CCodec> CCodec::OpenFirstPage(BSE::IErrorContext* errorContext, BSE::IStream* stream) {
  if (!BSE::IsValidStream(stream)) return nullptr;
  const auto input = BSE::MakeObject<BSE::CBufferedInputStream>(stream);
  std::unique_ptr<CCodec> codec = CreateForInput(errorContext, input);
  if (!codec) return nullptr;
  codec->SetDecode(false);
  return codec->Open(input) && codec->ReadPage(1) ? std::move(codec) : nullptr;
}

}  // namespace PDF
