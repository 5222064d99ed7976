/*
 * Sorts the colorants once, in the constructor, into components of a process space and spot
 * colours with a space of their own; the conversions work from these two lists. The process
 * components are gathered into one colour and converted together, then each spot colour is laid
 * over the result. Without spots the process result is final, except in CopySamples, which has to
 * deliver samples of the alternate space: it mixes in CMYK if that space is CMYK, and otherwise in
 * XYZ.
 */
#include "pdf/color/nchannel_color_space.h"

#include <algorithm>

#include "pdf/document/document.h"

namespace PDF {
namespace {

using CRow = std::vector<unsigned char>;

// An ICC based space counts as CMYK by its alternate, because its own family doesn't tell which
// inks it has.
bool IsCMYK(const CColorSpace* space) {
  if (space && space->GetFamily() == DOC::ICCBased) space = space->GetAlternateColorSpace();
  return space && space->GetFamily() == DOC::DeviceCMYK;
}

// -1 for any other name.
int FindProcessInk(std::string_view name) {
  constexpr std::string_view inks[] = {"Cyan", "Magenta", "Yellow", "Black"};
  const auto ink = std::ranges::find(inks, name);
  return ink == std::end(inks) ? -1 : static_cast<int>(ink - inks);
}

int FindInArray(const CObjectPtr& names, const char* name) {
  for (int i = 0; i < names->GetSize(); ++i)
    if (EqualsName(names[i], name)) return i;
  return -1;
}

}  // namespace

CNChannelColorSpace::CNChannelColorSpace(CDocument* document, const CObjectPtr& object)
    : CDeviceNColorSpace(document, object, nullptr),
      m_namedProcess(CreateAlternate(object[Attributes]["Process"]["ColorSpace"])),
      m_process(m_namedProcess ? m_namedProcess : m_alternate) {
  SortColorants(object[Attributes]);
  // With spot colours alone, the process part has to be blank paper. DeviceCMYK gives that, since
  // GetUnprinted then fills all four components with zero. It can't be set earlier, because
  // SortColorants compares the names with the original m_process.
  if (m_processColorants.empty()) m_process = document->GetStandardColorSpace(DOC::DeviceCMYK);
}

void CNChannelColorSpace::SortColorants(const CObjectPtr& attributes) {
  for (int i = 0; i < GetNumberOfComponents(); ++i) {
    const char* name = GetColorantName(i);
    const CObjectPtr spot = attributes["Colorants"][name];
    // In a CMYK process space the four ink names are recognised even if the attributes list no
    // components, and they win over a spot description. For other names it is the reverse: the
    // component list counts only when no spot entry exists. With Cyan and a described Orange, Cyan
    // becomes the pair {0, 0} and Orange a spot with index 1.
    int component = IsCMYK(m_process) ? FindProcessInk(name) : -1;
    if (component < 0 && !spot) component = FindInArray(attributes["Process"]["Components"], name);
    if (component >= 0) {
      // ConvertProcess writes to this position without a check, so a component beyond the process
      // space is dropped here.
      if (m_process && component < m_process->GetNumberOfComponents()) m_processColorants.push_back({i, component});
    } else if (CColorSpace* space = CreateAlternate(spot); space && space->GetNumberOfComponents() == 1) {
      // ConvertSpot hands over a single tint for each pixel, which is why the space must have
      // exactly one component.
      m_spots.push_back({i, space});
    }
  }
}

const char* CNChannelColorSpace::GetProcessComponentName(int index) const {
  return m_object[Attributes]["Process"]["Components"][index]->GetName();
}

void CNChannelColorSpace::ReplaceParts(const std::function<CColorSpace*(CColorSpace*)>& replace) {
  m_namedProcess = replace(m_namedProcess);
  CDeviceNColorSpace::ReplaceParts(replace);
}

// What a process component is when no colorant stands for it: no ink, or full light.
double CNChannelColorSpace::GetUnprinted() const { return IsCMYK(m_process) ? 0.0 : 1.0; }

bool CNChannelColorSpace::ConvertProcess(const double* color, double* result, DOC::ESampleFormat format) {
  double process[DOC::CColor::MaxComponents];
  std::ranges::fill(process, GetUnprinted());
  // Moves values from the order of the colorants to that of the process space. For the colorants
  // Black and Cyan, color {0.2, 0.7} becomes {0.7, 0, 0, 0.2}.
  for (const auto [index, component] : m_processColorants) process[component] = color[index];
  return m_process->ConvertColor(process, result, format);
}

bool CNChannelColorSpace::ConvertProcess(const unsigned char* source, unsigned char* target, int count,
                                         DOC::ESampleFormat format) {
  const size_t colorants = GetNumberOfComponents(), components = m_process->GetNumberOfComponents();
  // Starts as unprinted pixels, so that components without a colorant have a defined value; the
  // loops then overwrite the others.
  CRow row(count * components, DOC::ToByte(GetUnprinted()));
  for (const auto [index, component] : m_processColorants)
    for (int pixel = 0; pixel < count; ++pixel) row[pixel * components + component] = source[pixel * colorants + index];
  return m_process->ConvertSamples(row.data(), target, count, format);
}

bool CNChannelColorSpace::ConvertSpot(const SSpotColorant& spot, const unsigned char* source, unsigned char* target,
                                      int count, DOC::ESampleFormat format) {
  const size_t colorants = GetNumberOfComponents();
  CRow tints(count);
  // Picks one colorant out of interleaved pixels: with four colorants and index 2, the tint of
  // pixel 1 is byte 6.
  for (int pixel = 0; pixel < count; ++pixel) tints[pixel] = source[pixel * colorants + spot.index];
  return spot.space->ConvertSamples(tints.data(), target, count, format);
}

// Inks print over each other: what one lets through, the next one filters again.
bool CNChannelColorSpace::ConvertColor(const double* color, double* result, DOC::ESampleFormat format) {
  if (m_spots.empty()) return ConvertProcess(color, result, format);
  double mixed[4], inks[4];
  if (!ConvertProcess(color, mixed, DOC::FormatCMYK)) return false;
  for (const auto& [index, space] : m_spots) {
    if (!space->ToCMYK(color + index, inks)) return false;
    // Multiplies what is left of the light: 0.5 under an ink of 0.4 gives 1 - 0.5 * 0.6 = 0.7. The
    // result stays within 0..1 if both values do, and the order of the spots doesn't matter.
    for (int i = 0; i < 4; ++i) mixed[i] = 1 - (1 - mixed[i]) * (1 - inks[i]);
  }
  return m_document->GetStandardColorSpace(DOC::DeviceCMYK)->ConvertColor(mixed, result, format);
}

// The target holds the running mixture and needs four bytes for each pixel, whatever the number of
// colorants.
bool CNChannelColorSpace::MixInks(const unsigned char* source, unsigned char* target, int count) {
  if (!ConvertProcess(source, target, count, DOC::FormatCMYK)) return false;
  CRow inks(4 * size_t(count));
  for (const SSpotColorant& spot : m_spots) {
    if (!ConvertSpot(spot, source, inks.data(), count, DOC::FormatCMYK)) return false;
    // The same product in bytes: 128 under 51 gives 255 - 127 * 204 / 255 = 154. An ink of 0
    // leaves the target exactly as it was.
    for (size_t i = 0; i < inks.size(); ++i) target[i] = 255 - (255 - target[i]) * (255 - inks[i]) / 255;
  }
  return true;
}

bool CNChannelColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                         DOC::ESampleFormat format) {
  if (m_spots.empty()) return ConvertProcess(source, target, count, format);
  // The mixture needs a buffer of its own, because pixels of the wanted format may be smaller than
  // four bytes.
  CRow inks(4 * size_t(count));
  return MixInks(source, inks.data(), count) &&
         m_document->GetStandardColorSpace(DOC::DeviceCMYK)->ConvertSamples(inks.data(), target, count, format);
}

// The same in light: each spot colour lets a share of the paper's XYZ through.
bool CNChannelColorSpace::MixLight(const unsigned char* source, unsigned char* target, int count) {
  // The XYZ samples are 16 bits wide but the converters take bytes, so the vectors hold uint16_t
  // and are passed as bytes.
  auto bytes = [](std::vector<uint16_t>& values) { return reinterpret_cast<unsigned char*>(values.data()); };
  std::vector<uint16_t> paper(3), light(3 * size_t(count)), filter(light.size());
  const unsigned char white = 255;
  // The paper is the XYZ of full white in DeviceGray; each spot colour is measured against it.
  if (!m_document->GetStandardColorSpace(DOC::DeviceGray)->SamplesToXYZ(&white, bytes(paper), 1) ||
      !ConvertProcess(source, bytes(light), count, DOC::FormatXYZ))
    return false;
  const size_t colorants = GetNumberOfComponents();
  for (const SSpotColorant& spot : m_spots) {
    if (!ConvertSpot(spot, source, bytes(filter), count, DOC::FormatXYZ)) return false;
    // Here i / 3 is the pixel and i % 3 the X, Y or Z. Light 30000 with filter 16000 on paper
    // 32000 becomes 15000. A zero tint changes nothing, and a filter not darker than the paper is
    // skipped, so light never increases and a paper value of 0 is never a divisor. The product of
    // two 16-bit values fits into uint32_t.
    for (size_t i = 0; i < light.size(); ++i)
      if (source[i / 3 * colorants + spot.index] != 0 && filter[i] < paper[i % 3])
        light[i] = static_cast<uint16_t>(uint32_t(light[i]) * filter[i] / paper[i % 3]);
  }
  return m_lightToAlternate->Transform(bytes(light), target, count);
}

bool CNChannelColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  // MixInks already produces the samples of a CMYK alternate, so no transform is needed.
  if (IsCMYK(m_alternate)) return MixInks(source, target, count);
  if (!m_lightToAlternate && m_alternate)
    m_lightToAlternate =
        m_cms->CreateTransform(m_cms->GetXYZProfile(), m_alternate->GetProfile(), DOC::FormatXYZ, DOC::FormatProfile,
                               DOC::RelativeColorimetric, m_cms->GetBlackPointCompensation(), true);
  // The transform is made once and kept. If there is no alternate or it couldn't be created, the
  // answer is false.
  return m_lightToAlternate && MixLight(source, target, count);
}

}  // namespace PDF
