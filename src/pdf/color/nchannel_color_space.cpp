#include "pdf/color/nchannel_color_space.h"

#include <algorithm>

#include "pdf/document/document.h"
#include "pdf/object/direct_object.h"

namespace PDF {
namespace {

// The family that an ICC-based space stands for.
int GetBasicFamily(const DOC::CColorSpace* space) {
  if (space && space->GetFamily() == DOC::kICCBased) space = space->GetAlternateColorSpace();
  return space ? space->GetFamily() : -1;
}

int FindInks(std::string_view name) {
  constexpr std::string_view inks[] = {"Cyan", "Magenta", "Yellow", "Black"};
  auto ink = std::find(std::begin(inks), std::end(inks), name);
  return ink == std::end(inks) ? -1 : static_cast<int>(ink - inks);
}

int FindName(const CObjectPtr& names, const char* name) {
  for (int i = 0; i < names->GetSize(); ++i)
    if (EqualsName(names[i], name)) return i;
  return -1;
}

}  // namespace

CNChannelColorSpace::CNChannelColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()),
      CColorSpace(document, object),
      m_names(ReadColorantNames(object[1])),
      m_colorants(m_names.size()) {
  m_alternate = Create(document, object[2]);
  CObjectPtr attributes = object[4], process = attributes["Process"];
  if (CObjectPtr space = process["ColorSpace"]) m_process = Create(document, space);
  ReadColorants(attributes["Colorants"], process["Components"]);
  m_spots = PDF::ReadColorants(document, attributes["Colorants"]);

  m_mixesInks = GetBasicFamily(m_alternate) == DOC::kDeviceCMYK;
  if (!m_mixesInks && m_alternate)
    m_lightToAlternate =
        m_cms->CreateTransform(m_cms->GetXYZProfile(), m_alternate->GetProfile(), DOC::kFormatXYZ, DOC::kFormatProfile,
                               DOC::kRelativeColorimetric, m_cms->GetBlackPointCompensation(), true);
}

void CNChannelColorSpace::ReadColorants(const CObjectPtr& colorants, const CObjectPtr& components) {
  CColorSpace* process = m_process ? m_process : m_alternate;
  const int inks = GetBasicFamily(process), count = process ? process->GetNumberOfComponents() : 0;
  for (size_t i = 0; i < m_names.size(); ++i) {
    const char* name = m_names[i].c_str();
    CColorant& colorant = m_colorants[i];
    if (inks == DOC::kDeviceCMYK) colorant.component = FindInks(name);
    if (colorant.component < 0) {
      if (CObjectPtr entry = colorants[name])
        colorant.space = Create(m_document, entry);
      else
        colorant.component = FindName(components, name);
    }
    if (colorant.component >= count) colorant.component = -1;
    m_hasProcess |= colorant.component >= 0;
    if (colorant.space && colorant.space->GetNumberOfComponents() != 1) colorant.space = nullptr;
  }
  if (m_hasProcess && !m_process) m_process = m_alternate;
}

const char* CNChannelColorSpace::GetColorantName(int index) const {
  return index >= 0 && index < GetNumberOfComponents() ? m_names[index].c_str() : nullptr;
}

const char* CNChannelColorSpace::GetProcessComponentName(int index) const {
  return m_object[4]["Process"]["Components"][index]->GetName();
}

BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>>>
CNChannelColorSpace::CreateColorantExtractor() {
  return new CSpotColorantExtractor(m_spots);
}

void CNChannelColorSpace::AddColorant(DOC::ISeparationColorSpace* separation) {
  auto space = dynamic_cast<CSeparationColorSpace*>(separation);
  if (!space) return;
  m_spots[space->GetColorantName()] = space;
  CObjectPtr attributes = m_object[4];
  if (!attributes->IsDictionary()) return;
  CObjectPtr colorants = attributes["Colorants"];
  if (!colorants->IsDictionary()) {
    colorants = new CDictionaryObject;
    attributes->AddEntry("Colorants", colorants);
  }
  colorants->AddEntry(space->GetColorantName(), space->GetObject());
}

// Inks print over each other: what one lets through, the next one filters again.
bool CNChannelColorSpace::ToCMYK(const double* color, double* cmyk) {
  double rest[4] = {1, 1, 1, 1}, inks[4];
  auto print = [&] {
    for (int i = 0; i < 4; ++i) rest[i] *= 1 - inks[i];
  };
  if (m_hasProcess) {
    // Components that no colorant stands for are unprinted: 0 as an ink, 1 as light.
    double process[DOC::CColor::kMaxComponents];
    std::fill(std::begin(process), std::end(process), GetBasicFamily(m_process) == DOC::kDeviceCMYK ? 0.0 : 1.0);
    for (size_t i = 0; i < m_colorants.size(); ++i)
      if (m_colorants[i].component >= 0) process[m_colorants[i].component] = color[i];
    if (!m_process->ToCMYK(process, inks)) return false;
    print();
  }
  for (size_t i = 0; i < m_colorants.size(); ++i) {
    if (!m_colorants[i].space) continue;
    if (!m_colorants[i].space->ToCMYK(color + i, inks)) return false;
    print();
  }
  for (int i = 0; i < 4; ++i) cmyk[i] = 1 - rest[i];
  return true;
}

bool CNChannelColorSpace::ToRGB(const double* color, double* rgb) {
  double cmyk[4];
  return ToCMYK(color, cmyk) && m_document->GetStandardColorSpace(DOC::kDeviceCMYK)->ToRGB(cmyk, rgb);
}

bool CNChannelColorSpace::ToGray(const double* color, double* gray) {
  double cmyk[4];
  return ToCMYK(color, cmyk) && m_document->GetStandardColorSpace(DOC::kDeviceCMYK)->ToGray(cmyk, gray);
}

const unsigned char* CNChannelColorSpace::GetProcessRow(const unsigned char* source, int count) {
  if (!m_hasProcess) return nullptr;
  const size_t colorants = m_colorants.size(), components = m_process->GetNumberOfComponents();
  m_processRow.assign(count * components, GetBasicFamily(m_process) == DOC::kDeviceCMYK ? 0 : 255);
  for (size_t i = 0; i < colorants; ++i)
    if (int component = m_colorants[i].component; component >= 0)
      for (int pixel = 0; pixel < count; ++pixel)
        m_processRow[pixel * components + component] = source[pixel * colorants + i];
  return m_processRow.data();
}

bool CNChannelColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  const size_t colorants = m_colorants.size();
  if (const unsigned char* process = GetProcessRow(source, count)) {
    if (!m_process->SamplesToCMYK(process, target, count)) return false;
  } else {
    std::fill(target, target + 4 * size_t(count), 0);
  }
  for (size_t i = 0; i < colorants; ++i) {
    CColorant& colorant = m_colorants[i];
    if (!colorant.space) continue;
    if (colorant.inks.empty()) {
      unsigned char tints[256], inks[1024];
      for (int tint = 0; tint < 256; ++tint) tints[tint] = static_cast<unsigned char>(tint);
      if (!colorant.space->SamplesToCMYK(tints, inks, 256)) return false;
      colorant.inks.assign(inks, inks + 1024);
    }
    for (int pixel = 0; pixel < count; ++pixel) {
      const unsigned char* inks = &colorant.inks[4 * source[pixel * colorants + i]];
      unsigned char* result = target + 4 * pixel;
      for (int j = 0; j < 4; ++j) result[j] = 255 - (255 - result[j]) * (255 - inks[j]) / 255;
    }
  }
  return true;
}

const unsigned char* CNChannelColorSpace::GetInkRow(const unsigned char* source, int count) {
  m_row.resize(4 * size_t(count));
  return SamplesToCMYK(source, m_row.data(), count) ? m_row.data() : nullptr;
}

bool CNChannelColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count,
                                       DOC::ESampleFormat format) {
  const unsigned char* row = GetInkRow(source, count);
  return row && m_document->GetStandardColorSpace(DOC::kDeviceCMYK)->SamplesToRGB(row, target, count, format);
}
bool CNChannelColorSpace::SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
  const unsigned char* row = GetInkRow(source, count);
  return row && m_document->GetStandardColorSpace(DOC::kDeviceCMYK)->SamplesToGray(row, target, count);
}
bool CNChannelColorSpace::SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) {
  const unsigned char* row = GetInkRow(source, count);
  return row && m_document->GetStandardColorSpace(DOC::kDeviceCMYK)->SamplesToXYZ(row, target, count);
}

bool CNChannelColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  if (m_mixesInks) return SamplesToCMYK(source, target, count);
  return m_lightToAlternate && MixLight(source, target, count);
}

// The same in light: each colorant lets a share of the paper's XYZ through.
bool CNChannelColorSpace::MixLight(const unsigned char* source, unsigned char* target, int count) {
  const size_t colorants = m_colorants.size();
  uint16_t white[3] = {};
  const unsigned char paper = 255;
  if (!m_document->GetStandardColorSpace(DOC::kDeviceGray)
           ->SamplesToXYZ(&paper, reinterpret_cast<unsigned char*>(white), 1))
    return false;
  std::vector<uint16_t> light(3 * size_t(count));
  auto bytes = reinterpret_cast<unsigned char*>(light.data());
  if (const unsigned char* process = GetProcessRow(source, count)) {
    if (!m_process->SamplesToXYZ(process, bytes, count)) return false;
  } else {
    for (size_t i = 0; i < light.size(); ++i) light[i] = white[i % 3];
  }
  for (size_t i = 0; i < colorants; ++i) {
    CColorant& colorant = m_colorants[i];
    if (!colorant.space) continue;
    if (colorant.light.empty()) {
      unsigned char tints[256];
      std::vector<uint16_t> table(768);
      for (int tint = 0; tint < 256; ++tint) tints[tint] = static_cast<unsigned char>(tint);
      if (!colorant.space->SamplesToXYZ(tints, reinterpret_cast<unsigned char*>(table.data()), 256)) return false;
      colorant.light = std::move(table);
    }
    for (int pixel = 0; pixel < count; ++pixel) {
      unsigned char tint = source[pixel * colorants + i];
      if (tint == 0) continue;
      for (int j = 0; j < 3; ++j) {
        uint16_t& value = light[3 * pixel + j];
        value = static_cast<uint16_t>(std::min<uint32_t>(
            65535, uint32_t(value) * colorant.light[3 * tint + j] / std::max<uint32_t>(white[j], 1)));
      }
    }
  }
  return m_lightToAlternate->Transform(bytes, target, count);
}

}  // namespace PDF
