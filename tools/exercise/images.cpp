// images: a PDF with one page for each image of a raster file. The option changes each image on the way: "gray", "rgb",
// "cmyk", "bitonal", "base", "invert", "half", "antialias", "simplify" or "compress".
// export-images: the images of a PDF as the files OUT-<object number>.png, or with the option as their extension.
#include <cstdio>

#include "bse/stream/memory_stream.h"
#include "edit/creator/creator.h"
#include "image/codec/codec.h"
#include "image/samples/bilevel.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/file/file.h"
#include "pdf/object/met_objects.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool ChangeImage(PDF::CImage& image, std::string_view how) {
  if (how == "gray") return image.ConvertToGray();
  if (how == "rgb") return image.ConvertToRGB();
  if (how == "cmyk") return image.ConvertToCMYK();
  if (how == "bitonal") return image.ConvertToBitonal(PDF::CDitherer::FloydSteinberg);
  if (how == "base") return image.ConvertIndexedToBase();
  if (how == "invert") return image.Invert();
  if (how == "half") return image.Resample(PDF::CDitherer::FloydSteinberg, 0.5, 0.5);
  if (how == "antialias") return image.Antialias(4);
  if (how == "simplify") return image.Simplify();
  if (how == "compress") return image.Compress();
  return how.empty();
}

// The page has the size of the image at its resolution. A matrix turns it upright, so that its data stays as it is.
static bool AddImagePage(PDF::CCreator& document, const PDF::CImage& image, const PDF::CCodec& codec) {
  constexpr double Upright[8][6] = {{1, 0, 0, 1, 0, 0},  {-1, 0, 0, 1, 1, 0},  {-1, 0, 0, -1, 1, 1},
                                    {1, 0, 0, -1, 0, 1}, {0, -1, -1, 0, 1, 1}, {0, -1, 1, 0, 0, 1},
                                    {0, 1, 1, 0, 0, 0},  {0, 1, -1, 0, 1, 0}};
  const double* m = Upright[std::clamp(codec.GetOrientation(), 1, 8) - 1];
  double width = PDF::PointsPerInch * codec.GetWidth() / codec.GetResolutionX(),
         height = PDF::PointsPerInch * codec.GetHeight() / codec.GetResolutionY();
  if (m[0] == 0) std::swap(width, height);
  const PDF::CObjectPtr resources = PDF::MakeDictionary();
  const PDF::CStreamPtr content = new BSE::CMemoryStream;
  PDF::CContentGeneratorEx generator(&document, resources, content);
  generator.ConcatMatrix({m[0] * width, m[1] * height, m[2] * width, m[3] * height, m[4] * width, m[5] * height});
  if (!generator.DrawXObject(image, 0, 0, 1, 1) || !generator.Close()) return false;
  PDF::CPage page = document.CreatePage();
  page.SetMediaBox({0, 0, width, height});
  return page.AppendContents(content) && page.SetResources(resources) && document.AddPage(page);
}

static bool ImportImages(const SJob& job) {
  const auto input = BSE::MakeObject<BSE::CFileStream>(job.input, BSE::CFileStream::ForReading, job.errors);
  const std::unique_ptr<PDF::CCodec> codec = PDF::CCodec::OpenFirstPage(job.errors, input);
  const auto output = codec ? job.CreateOutput() : nullptr;
  PDF::CCreator document(job.errors);
  document.SetVersion(PDF::CConformance::Pdf15);
  if (!output || !document.Create(output.Get(), {.writeDirectly = true})) return false;
  bool isWhole = true;
  for (int number = 1; number <= codec->GetPageCount(); ++number) {
    if (!codec->ReadPage(number)) return false;
    if (number > 1) codec->SetDecode(false);
    PDF::CImage image(document.GetFile()->CreateObject());
    if (!image.CreateFromCodec(codec.get()) || !ChangeImage(image, job.option)) return false;
    if ((image.IsBitonal() && !image.Compress()) || !AddImagePage(document, image, *codec)) return false;
    isWhole = isWhole && codec->GetMissingRows() == 0;
  }
  return document.Close() && output->Close() && isWhole;
}

// Objects that damaged cross references leave out are found only by a reference to them.
static void FollowReferences(const PDF::CObjectPtr& root) {
  PDF::CMetObjects met;
  for (std::vector<PDF::CObjectPtr> waiting = {root}; !waiting.empty();) {
    const PDF::CObjectPtr object = std::move(waiting.back());
    waiting.pop_back();
    if (!met.IsNew(object)) continue;
    for (int i = 0; object->IsArray() && i < object->GetSize(); ++i) waiting.push_back(object[i]);
    if (!object->IsDictionary()) continue;
    for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
      waiting.push_back(object->GetValue(i));
  }
}

// A second word in the option, as in "png,gray", changes each image first.
static bool ExportImages(const SJob& job) {
  PDF::CDocument document(job.errors);
  if (!job.OpenInput(document)) return false;
  const std::string option = *job.option ? job.option : "png", extension = option.substr(0, option.find(','));
  const std::string how = option.substr(std::min(extension.size() + 1, option.size()));
  FollowReferences(document.GetCatalog());
  bool isWhole = true;
  for (int number = 1, end = document.GetFile()->GetXRefTable().GetSize(); number < end; ++number) {
    PDF::CImage image(document.GetFile()->GetObject(number));
    if (!image->IsStream() || !image.IsImage()) continue;
    const std::string name = job.output + ("-" + std::to_string(number)) + "." + extension;
    const auto file = BSE::MakeObject<BSE::CFileStream>(name.c_str(), BSE::CFileStream::ForWriting, job.errors);
    const auto write = [&] {
      return ChangeImage(image, how) && image.Export(file, name.c_str(), PDF::CCodec::DefaultCompression);
    };
    if (job.DoWithinLimit(write) && file->Close()) continue;
    std::fprintf(stderr, "image %d is not exported\n", number);
    isWhole = false;
  }
  return isWhole;
}

static const CRoad ImagesRoad("images", ImportImages), ExportImagesRoad("export-images", ExportImages);

}  // namespace EXERCISE
