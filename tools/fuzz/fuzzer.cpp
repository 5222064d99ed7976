// What libFuzzer does with each input. The variable FUZZ_TARGET is "convert", or a road of `exercise` and the options
// to try it with ("-" is none). The length of an input chooses among the variants, so that a finding can be repeated.
#include <vorlux.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>

#include "bse/error_handler.h"
#include "bse/work_limit.h"
#include "tools/exercise/road.h"

namespace {

// A huge page takes time with good reason, so it is made smaller.
void ChooseSize(VorluxHandle converter) {
  VorluxSetDPI(converter, 30);
  if (!VorluxSetPage(converter, 1) ||
      int64_t{VorluxGetBitmapWidth(converter)} * VorluxGetBitmapHeight(converter) <= 500000)
    return;
  VorluxSetDPI(converter, 0);
  VorluxSetBitmapDimensions(converter, 400, 400);
}

void Convert(std::string_view input) {
  constexpr int colorSpaces[] = {2, 2, 2, 2, 2, 0, 3, 4};  // mostly RGB, else gray, RGB with alpha or CMYK
  const VorluxHandle converter = VorluxCreateObject();
  if (VorluxOpenMemA(converter, input.data(), input.size(), nullptr)) {
    ChooseSize(converter);
    VorluxSetColorSpace(converter, colorSpaces[input.size() % std::size(colorSpaces)]);
    if (VorluxCreateImageInMemoryA(converter, input.size() % 7 ? ".tif" : ".pdf")) {
      VorluxRenderPage(converter, 1);
      VorluxGetImage(converter);
    }
    VorluxHasColor(converter, 1);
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
  EXERCISE::CRoad::Run(road, {from.c_str(), to.c_str(), option == "-" ? "" : option.c_str(), "", &errors});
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

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  static const std::vector<std::string> target = ReadTarget();
  if (target[0] == "convert")
    Convert({data, size});
  else
    RunRoad(target[0], target[1 + size % (target.size() - 1)], {data, size});
  return 0;
}
