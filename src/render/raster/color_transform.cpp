#include "render/raster/color_transform.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "doc/color_space.h"
#include "render/raster/composite.h"

namespace REN {
namespace {

using Byte = unsigned char;

inline unsigned Luma(unsigned r, unsigned g, unsigned b) { return (306 * r + 601 * g + 116 * b + 512) >> 10; }

void Complement(Byte* __restrict row, int bytes) {
  for (int i = 0; i < bytes; ++i) row[i] = static_cast<Byte>(255 - row[i]);
}

class CIdentity final : public CColorTransform {
public:
  void Convert(const Byte* source, Byte* destination, int count) override {
    memcpy(destination, source, size_t(count) * GetSourceComponents());
  }
  bool IsIdentity() const override { return true; }
};

// Ink becomes light.
class CInkToLight final : public CColorTransform {
public:
  void Convert(const Byte* source, Byte* destination, int count) override {
    for (int i = 0; i < count * 4; ++i) destination[i] = static_cast<Byte>(255 - source[i]);
  }
};

class CGrayToRGB final : public CColorTransform {
public:
  void Convert(const Byte* source, Byte* destination, int count) override {
    for (int i = 0; i < count; ++i) destination[i * 3] = destination[i * 3 + 1] = destination[i * 3 + 2] = source[i];
  }
};

class CRGBToGray final : public CColorTransform {
public:
  void Convert(const Byte* source, Byte* destination, int count) override {
    for (int i = 0; i < count; ++i, source += 3)
      destination[i] = static_cast<Byte>(Luma(source[0], source[1], source[2]));
  }
};

// The colours of a CMYK surface, which are light already.
class CLightToGray final : public CColorTransform {
public:
  void Convert(const Byte* source, Byte* destination, int count) override {
    for (int i = 0; i < count; ++i, source += 4)
      destination[i] = static_cast<Byte>(Multiply(Luma(source[0], source[1], source[2]), source[3]));
  }
};

// One component: all 256 colours are known beforehand.
class CTable final : public CColorTransform {
public:
  CTable(CColorTransform& transform, int components) {
    Byte samples[256 * 4] = {};  // transforms may read whole blocks
    for (int i = 0; i < 256; ++i) samples[i] = static_cast<Byte>(i);
    m_table.resize(256 * components + 4);
    transform.Convert(samples, m_table.data(), 256);
  }
  void Convert(const Byte* source, Byte* destination, int count) override {
    const Byte* table = m_table.data();
    switch (GetDestinationComponents()) {
      case 1:
        for (int i = 0; i < count; ++i) destination[i] = table[source[i]];
        break;
      case 3:
        for (int i = 0; i < count; ++i, destination += 3) {
          const Byte* entry = table + source[i] * 3;
          destination[0] = entry[0], destination[1] = entry[1], destination[2] = entry[2];
        }
        break;
      default:
        for (int i = 0; i < count; ++i) memcpy(destination + i * 4, table + source[i] * 4, 4);
    }
  }

private:
  std::vector<Byte> m_table;
};

// Whatever the source space can do by itself. Rows of equal pixels and colours seen a moment ago are not converted
// again, since tint functions and profiles are slow.
class CSpaceTransform final : public CColorTransform {
public:
  CSpaceTransform(DOC::CColorSpace& space, int components, int target, bool additive)
      : m_space(space), m_components(components), m_target(target), m_additive(additive) {
    FindChannels();
    m_isSlow = space.GetFamily() == DOC::kDeviceN && !m_processSpace;
    if (m_isSlow && components <= kKeyBytes) m_cache.resize(kEntries);
  }

  void Convert(const Byte* source, Byte* destination, int count) override {
    constexpr int piece = 256;
    for (; count > 0; count -= piece, source += piece * m_components, destination += piece * m_target) {
      int n = std::min(count, piece);
      if (!m_cache.empty())
        ConvertCached(source, destination, n);
      else
        ConvertPiece(source, destination, n);
    }
  }

private:
  static constexpr int kKeyBytes = 8;
  static constexpr int kEntries = 4096;
  struct SEntry {
    Byte key[kKeyBytes] = {};
    Byte pixel[4] = {};
    bool used = false;
  };

  // Colorants that are the process inks themselves need no tint function.
  void FindChannels() {
    std::fill_n(m_channels, 4, -1);
    if (m_space.GetFamily() != DOC::kDeviceN) return;
    DOC::CColorSpace* alternate = m_space.GetAlternateColorSpace();
    if (alternate && alternate->GetFamily() == DOC::kICCBased && alternate->GetAlternateColorSpace())
      alternate = alternate->GetAlternateColorSpace();
    if (!alternate || alternate->GetFamily() != DOC::kDeviceCMYK) return;
    static constexpr const char* names[] = {"Cyan", "Magenta", "Yellow", "Black"};
    for (int i = 0; i < m_components; ++i) {
      const char* name = m_space.GetComponentName(i);
      if (!name) return;
      if (strcmp(name, "None") == 0) continue;
      int channel = 0;
      while (channel < 4 && strcmp(name, names[channel]) != 0) ++channel;
      if (channel == 4 || m_channels[channel] >= 0) return;
      m_channels[channel] = i;
    }
    m_processSpace = alternate;
  }

  void ConvertCached(const Byte* source, Byte* destination, int count) {
    for (int i = 0; i < count; ++i, source += m_components, destination += m_target) {
      uint32_t hash = 2166136261u;
      for (int c = 0; c < m_components; ++c) hash = (hash ^ source[c]) * 16777619u;
      SEntry& entry = m_cache[(hash ^ hash >> 15) % kEntries];
      if (!entry.used || memcmp(entry.key, source, m_components) != 0) {
        memcpy(entry.key, source, m_components);
        ConvertPiece(source, entry.pixel, 1);
        entry.used = true;
      }
      memcpy(destination, entry.pixel, m_target);
    }
  }

  void ConvertPiece(const Byte* source, Byte* destination, int count) {
    Byte inks[256 * 4];
    DOC::CColorSpace* space = &m_space;
    if (m_additive && m_components == 4) {
      memcpy(inks, source, count * 4);
      Complement(inks, count * 4);
      source = inks;
    } else if (m_processSpace) {
      for (int i = 0; i < count; ++i)
        for (int c = 0; c < 4; ++c) inks[i * 4 + c] = m_channels[c] < 0 ? 0 : source[i * m_components + m_channels[c]];
      source = inks;
      space = m_processSpace;
    }
    bool done;
    if (m_target == 3)
      done = space->SamplesToRGB(source, destination, count, DOC::kFormatRGB);
    else if (m_target == 4)
      done = space->SamplesToCMYK(source, destination, count);
    else
      done = space->SamplesToGray(source, destination, count);
    if (!done)
      memset(destination, 255, size_t(count) * m_target);
    else if (m_target == 4)
      Complement(destination, count * 4);
  }

  DOC::CColorSpace& m_space;
  int m_components;
  int m_target;
  bool m_additive;
  bool m_isSlow = false;
  int m_channels[4];
  DOC::CColorSpace* m_processSpace = nullptr;
  std::vector<SEntry> m_cache;
};

// The device space that a space stands for: an ICC profile may be the engine's own default.
int GetDeviceFamily(DOC::CColorSpace& space) {
  int family = space.GetFamily();
  if (family <= DOC::kDeviceCMYK) return family;
  const DOC::CColorProfile* profile = family == DOC::kICCBased ? space.GetProfile() : nullptr;
  DOC::CCMS* engine = space.GetCMS();
  if (!profile || !engine) return -1;
  if (engine->GetGrayProfile() && profile->IsEqual(engine->GetGrayProfile())) return DOC::kDeviceGray;
  if (engine->GetRGBProfile() && profile->IsEqual(engine->GetRGBProfile())) return DOC::kDeviceRGB;
  if (engine->GetCMYKProfile() && profile->IsEqual(engine->GetCMYKProfile())) return DOC::kDeviceCMYK;
  return -1;
}

std::unique_ptr<CColorTransform> Create(DOC::IColorSpace* from, DOC::IColorSpace* to, int components, int target,
                                        bool additive) {
  auto* source = dynamic_cast<DOC::CColorSpace*>(from);
  if (!source) return std::make_unique<CIdentity>();
  int family = GetDeviceFamily(*source);
  bool sameSpace = from == to;
  if (family == DOC::kDeviceGray && target == 1) sameSpace = true;
  if (family == DOC::kDeviceRGB && target == 3) sameSpace = true;
  if (family == DOC::kDeviceCMYK && target == 4) sameSpace = true;
  if (sameSpace) {
    if (components == 4 && !additive) return std::make_unique<CInkToLight>();
    return std::make_unique<CIdentity>();
  }
  if (family == DOC::kDeviceGray && target == 3) return std::make_unique<CGrayToRGB>();
  if (family == DOC::kDeviceRGB && target == 1) return std::make_unique<CRGBToGray>();
  if (family == DOC::kDeviceCMYK && target == 1 && additive) return std::make_unique<CLightToGray>();
  auto general = std::make_unique<CSpaceTransform>(*source, components, target, additive);
  if (components == 1) return std::make_unique<CTable>(*general, target);
  return general;
}

}  // namespace

CColorTransform::~CColorTransform() = default;

void CColorTransform::ConvertColor(const DOC::CColor& color, Byte* pixel) {
  Byte samples[DOC::CColor::kMaxComponents] = {};
  auto* space = dynamic_cast<DOC::CColorSpace*>(m_source.Get());
  auto ranges = space ? space->GetRanges() : std::span<const double>();
  for (int i = 0; i < m_sourceComponents && i < DOC::CColor::kMaxComponents; ++i) {
    double value = color[i];
    if (size_t(i) * 2 + 1 < ranges.size()) {
      double low = ranges[i * 2], high = ranges[i * 2 + 1];
      value = high > low ? (value - low) / (high - low) : 0;
    }
    samples[i] = DOC::ToByte(value);
  }
  Convert(samples, pixel, 1);
}

CColorTransformCache::CColorTransformCache() = default;
CColorTransformCache::~CColorTransformCache() = default;

CColorTransform* CColorTransformCache::GetTransform(DOC::IColorSpace* source, DOC::IColorSpace* destination,
                                                    bool additive) {
  if (!source) source = destination;
  if (!destination) destination = source;
  auto& transform = m_transforms[{source, destination, additive}];
  if (!transform) {
    int components = source ? source->GetNumberOfComponents() : 1,
        target = destination ? destination->GetNumberOfComponents() : 1;
    transform = Create(source, destination, components, target, additive);
    transform->m_sourceComponents = components;
    transform->m_destinationComponents = target;
    transform->m_source = source;
    transform->m_destination = destination;
  }
  return transform.get();
}

}  // namespace REN
