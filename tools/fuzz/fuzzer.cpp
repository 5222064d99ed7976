// What libFuzzer does with each input. The variable FUZZ_TARGET is "convert" or a road of `exercise`, and the options
// to try it with ("-" is none). The length of an input chooses among the variants, so that a finding can be repeated.
// Encrypted inputs are opened with the variable PDF_PASSWORD.
#include <vorlux.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <utility>

#include "bse/error_handler.h"
#include "bse/work_limit.h"
#include "tools/exercise/road.h"

namespace {

const char* GetPassword(std::string_view input) {
  const char* password = std::getenv("PDF_PASSWORD");
  return password && input.find("/Encrypt") != input.npos ? password : "";
}

// The name of the image. Most inputs get the format that costs least.
const char* ChooseSettings(VorluxHandle converter, size_t variant) {
  const auto choose = [&variant](size_t count) {
    return static_cast<int>(std::exchange(variant, variant / count) % count);
  };
  constexpr const char* Formats[] = {".tif", ".pdf", ".png", ".jpg", ".gif", ".jb2",
                                     ".jp2", ".bmp", ".eps", ".pnm", ".jpx"};
  constexpr int ColorSpaces[] = {VORLUX_COLOR_RGB,  VORLUX_COLOR_RGB,  VORLUX_COLOR_RGB, VORLUX_COLOR_RGB,
                                 VORLUX_COLOR_GRAY, VORLUX_COLOR_RGBA, VORLUX_COLOR_CMYK};
  VorluxSetColorSpace(converter, ColorSpaces[variant % std::size(ColorSpaces)]);
  VorluxSetCompression(converter, VORLUX_COMPRESSION_NONE);
  const int kind = choose(16);
  if (kind < 3) VorluxSetOptions2(converter, choose(0x800));
  if (kind != 3) return Formats[0];
  VorluxSetDithering(converter, variant % 7);
  VorluxSetCompression(converter, variant % 9);
  return Formats[variant % std::size(Formats)];
}

// Pixels cost most of the time, so a page is fitted into few of them; its shape may be anything.
void RenderPage(VorluxHandle converter, int page, int side) {
  VorluxSetBitmapDimensions(converter, side, side);
  VorluxRenderPage(converter, page);
  VorluxHasColor(converter, page);
}

// An input behind callbacks, which have nothing more after some reads.
struct SSource {
  std::string_view bytes;
  size_t reads, place = 0;

  static SSource& Of(void* context) { return *static_cast<SSource*>(context); }
  static size_t Read(void* context, void* buffer, size_t count) {
    SSource& source = Of(context);
    if (source.reads == 0 || source.place >= source.bytes.size()) return 0;
    --source.reads;
    count = source.bytes.copy(static_cast<char*>(buffer), count, source.place);
    source.place += count;
    return count;
  }
  VorluxStreamCallbacks GetCallbacks() {
    return {.getLength = [](void* context) { return std::ssize(Of(context).bytes); },
            .seek = [](void* context, int64_t position) -> int { return Of(context).place = position, 1; },
            .tell = [](void* context) { return int64_t(Of(context).place); },
            .read = Read,
            .write = nullptr,
            .release = nullptr,
            .context = this};
  }
};

// The first two pages; with the option "all" every one, and larger. With "callbacks" the source may end early.
void Convert(const std::string& option, std::string_view input) {
  const VorluxHandle converter = VorluxCreateObject();
  SSource source{input, input.size() % 20};
  const VorluxStreamCallbacks callbacks = source.GetCallbacks();
  if ((option == "callbacks" ? VorluxOpenStreamA(converter, &callbacks, GetPassword(input))
                             : VorluxOpenMemA(converter, input.data(), input.size(), GetPassword(input))) &&
      VorluxCreateImageInMemoryA(converter, ChooseSettings(converter, input.size()))) {
    const bool takesAll = option == "all";
    const int side = takesAll ? 800 : input.size() % 13 ? 100 : 300;
    VorluxSetDPI(converter, 0);
    for (int page = 1; page <= VorluxGetPageCount(converter) && (takesAll || page <= 2); ++page)
      RenderPage(converter, page, side);
    VorluxGetImage(converter);
    for (int i = 0; i < VorluxGetOcgCount(converter); ++i) VorluxOcgGetNameA(VorluxGetOcg(converter, i));
  }
  VorluxDestroyObject(converter);
}

// Roads read and write files, some of them many.
class CWorkFolder {
public:
  CWorkFolder() {
    if (!mkdtemp(m_path.data())) std::abort();
  }
  ~CWorkFolder() { std::filesystem::remove_all(m_path); }

  std::string GetPath(const char* name) const { return m_path + "/" + name; }

private:
  std::string m_path = std::filesystem::temp_directory_path() / "fuzz-XXXXXX";
};

void RunRoad(const std::string& road, const std::string& option, std::string_view input) {
  const CWorkFolder folder;
  // Some roads tell formats by the names.
  const std::string from = folder.GetPath(input.starts_with("%PDF") ? "in.pdf" : "in"), to = folder.GetPath("out.tif");
  std::ofstream(from) << input;
  BSE::CConsoleErrorHandler errors(2, false);
  const BSE::CWorkLimit limit(std::ssize(input));  // a few bytes may ask for any amount of work
  EXERCISE::CRoad::Run(road,
                       {from.c_str(), to.c_str(), option == "-" ? "" : option.c_str(), GetPassword(input), &errors});
}

std::vector<std::string> ReadTarget() {
  const char* variable = std::getenv("FUZZ_TARGET");
  std::istringstream text(variable ? variable : "convert");
  std::vector<std::string> words(std::istream_iterator<std::string>(text), {});
  if (words.empty() || (words[0] != "convert" && !EXERCISE::CRoad::All().contains(words[0]))) {
    std::fputs("FUZZ_TARGET names no road.\n", stderr);
    std::_Exit(2);
  }
  if (words.size() == 1) words.push_back("-");
  return words;
}

}  // namespace

// With all checks work takes ten times as long as it is counted, so FUZZ_WORK_SECONDS can shorten the limit further.
extern "C" int LLVMFuzzerInitialize(int*, char***) {
  if (const char* seconds = std::getenv("FUZZ_WORK_SECONDS")) BSE::CWorkLimit::SetSeconds(std::atof(seconds));
  return 0;
}

// A slow input is not kept for further changes: all that come of it would be slow too.
extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  constexpr std::clock_t SlowInput = CLOCKS_PER_SEC / 10;
  static const std::vector<std::string> target = ReadTarget();
  const std::string& option = target[1 + size % (target.size() - 1)];
  const std::clock_t start = std::clock();
  if (target[0] == "convert")
    Convert(option, {data, size});
  else
    RunRoad(target[0], option, {data, size});
  return std::clock() - start > SlowInput ? -1 : 0;
}
