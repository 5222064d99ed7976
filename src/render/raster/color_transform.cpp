/*
 * Chooses a converter for a pair of colour spaces and keeps it for later rows and single colours.
 * GetTransform looks in its map and otherwise asks Create, which tries cheap ways first (copying,
 * complementing, gray arithmetic) before it turns to tables, the colour engine or the space's own
 * conversion. Four-component pixels are stored as light, 255 minus the ink, so converters that
 * yield inks complement them last, and those that expect inks get painted pixels complemented
 * first. Converters nest, and some change their own state while converting, so two threads may not
 * use one transform at once.
 */
#include "render/raster/color_transform.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <string_view>
#include <vector>

#include "bse/filters/invert_filter.h"
#include "doc/color_space.h"
#include "render/raster/composite.h"
#include "render/raster/surface.h"

namespace REN {
namespace {

using CTransformPtr = std::unique_ptr<CColorTransform>;

constexpr int BufferPixels = 512;  // pixels that go through a buffer at a time
constexpr int Inks = 4;

class CIdentity final : public CColorTransform {
public:
  explicit CIdentity(int components) : m_components(components) {}
  void Convert(const Byte* source, Byte* destination, int count) override {
    // The size is computed as size_t, so a long row cannot overflow an int.
    memcpy(destination, source, size_t(count) * m_components);
  }
  bool IsIdentity() const override { return true; }

private:
  int m_components;
};

// A transform of a function (source, destination, count).
template <class Function>
CTransformPtr MakeTransform(Function function) {
  // Function is deduced from a parameter taken by value, so the callable and whatever it captured,
  // even a move-only pointer to another transform, live inside this object.
  struct CTransform final : CColorTransform {
    explicit CTransform(Function&& f) : function(std::move(f)) {}
    void Convert(const Byte* source, Byte* destination, int count) override { function(source, destination, count); }
    Function function;
  };
  return std::make_unique<CTransform>(std::move(function));
}

// Turns the source's pixels into four other components first: toFour(source, buffer, count).
template <class ToFour>
CTransformPtr Precede(CTransformPtr next, int components, int target, ToFour toFour) {
  return MakeTransform([=, next = std::move(next)](const Byte* source, Byte* destination, int count) {
    Byte buffer[BufferPixels * Inks];
    // A row of 1201 pixels goes through as 512, 512 and 177. The next transform therefore never
    // gets more than BufferPixels at once, and the buffer can stay on the stack.
    for (size_t at = 0; at < size_t(count); at += BufferPixels) {
      const int n = static_cast<int>(std::min<size_t>(BufferPixels, count - at));
      toFour(source + at * components, buffer, n);
      next->Convert(buffer, destination + at * target, n);
    }
  });
}

// The same step leads from inks to light and back. Callers also run it in place, with one row as
// both source and destination.
void ComplementInks(const Byte* source, Byte* destination, int count) {
  BSE::InvertBytes(source, destination, count * Inks);
}

// One component: each of the 256 colours is converted once. Single colours do not wait for the whole table.
class CTable final : public CColorTransform {
public:
  CTable(CTransformPtr transform, int target) : m_transform(std::move(transform)), m_target(target) {}

  void Convert(const Byte* source, Byte* destination, int count) override {
    // The first 31 calls for one colour go straight to the wrapped transform; the 32nd, or any
    // call of another length, fills the table. Longer calls are not counted because count is
    // tested before the increment.
    if (m_transform && count == 1 && ++m_singleColors < Size / 8) return m_transform->Convert(source, destination, 1);
    if (m_transform) Fill();
    LookUpColors(m_table, source, destination, count, m_target);
  }

private:
  static constexpr int Size = 256;

  void Fill() {
    Byte samples[Size], colors[Size * MostComponents];
    for (int i = 0; i < Size; ++i) samples[i] = static_cast<Byte>(i);
    m_transform->Convert(samples, colors, Size);
    // The converted colours lie m_target bytes apart, while LookUpColors expects entries of
    // MostComponents bytes, so they are spread out here.
    for (int i = 0; i < Size; ++i) memcpy(m_table[i], colors + i * m_target, m_target);
    // A null transform is also the sign that the table is complete, so this must come after the
    // last use of it.
    m_transform.reset();
  }

  CTransformPtr m_transform;  // until the table is filled
  int m_target;
  int m_singleColors = 0;
  Byte m_table[Size][MostComponents] = {};
};

// Tint functions are slow: a bounded number of the colours seen last are not converted again.
class CRememberingTransform final : public CColorTransform {
public:
  // A key holds one byte for each component in 64 bits, so CreateForDeviceN must not use this
  // class for more than eight.
  static constexpr int MostSourceComponents = sizeof(uint64_t);

  CRememberingTransform(CTransformPtr transform, int components, int target)
      : m_transform(std::move(transform)), m_components(components), m_target(target) {}

  void Convert(const Byte* source, Byte* destination, int count) override {
    // Until a longer row arrives, single colours pass through and the 16384 entries are not
    // allocated. Once they exist, single colours use them too.
    if (m_entries.empty() && count == 1) return m_transform->Convert(source, destination, 1);
    m_entries.resize(1 << HashBits);
    WithConstant<2, 3, 4>(m_components, [&](auto components) {
      WithComponents(m_target, [&](auto target) {
        for (size_t at = 0; at < size_t(count); at += BufferPixels)
          ConvertPiece(source + at * components, components, destination + at * target, target,
                       static_cast<int>(std::min<size_t>(BufferPixels, count - at)));
      });
    });
  }

private:
  static constexpr int HashBits = 14;
  static constexpr uint64_t GoldenRatio = 0x9E3779B97F4A7C15;
  struct SEntry {
    uint64_t key = 0;
    Byte pixel[MostComponents] = {};
    // A colour whose samples are all 0 has the key 0, just like an empty entry; this flag tells
    // them apart.
    bool used = false;
  };

  // The product wraps at 64 bits and its top 14 bits pick the slot. Each key has a single slot, so
  // a colour that collides with another simply replaces it, which bounds the memory.
  SEntry& GetEntry(uint64_t key) { return m_entries[key * GoldenRatio >> (64 - HashBits)]; }

  // The colours that are not known are gathered and converted as one row.
  void ConvertPiece(const Byte* source, auto components, Byte* destination, auto target, int count) {
    Byte unknown[BufferPixels * MostSourceComponents], converted[BufferPixels * MostComponents];
    struct {
      uint64_t key;
      Byte* place;
    } misses[BufferPixels];
    int missed = 0;
    for (int i = 0; i < count; ++i, source += components, destination += target) {
      uint64_t key = 0;
      // The first component lands in the lowest byte: samples 1 and 2 give 0x0201.
      for (int c = 0; c < components; ++c) key |= uint64_t(source[c]) << 8 * c;
      if (const SEntry& entry = GetEntry(key); entry.used && entry.key == key) {
        memcpy(destination, entry.pixel, target);
      } else {
        // Nothing enters the table during this loop, so a new colour that occurs twice in a piece
        // is gathered twice. Later pieces find it.
        memcpy(unknown + missed * components, source, components);
        misses[missed++] = {key, destination};
      }
    }
    if (missed > 0) m_transform->Convert(unknown, converted, missed);
    for (int i = 0; i < missed; ++i) {
      // Two misses may share a slot. Each pixel is copied to its place before the next miss can
      // overwrite the entry, so both still come out right.
      SEntry& entry = GetEntry(misses[i].key) = {misses[i].key, {}, true};
      memcpy(entry.pixel, converted + i * target, target);
      memcpy(misses[i].place, entry.pixel, target);
    }
  }

  CTransformPtr m_transform;
  int m_components, m_target;
  std::vector<SEntry> m_entries;
};

// The device space that a space stands for: an ICC profile may be the engine's own default.
std::optional<DOC::EColorFamily> GetDeviceFamily(const DOC::CColorSpace& space) {
  const DOC::EColorFamily family = space.GetFamily();
  // This relies on the order of the enumeration: the device families come first, up to DeviceCMYK.
  if (family <= DOC::DeviceCMYK) return family;
  const DOC::CColorProfile* profile = family == DOC::ICCBased ? space.GetProfile() : nullptr;
  DOC::CCMS* engine = space.GetCMS();
  if (!profile || !engine) return std::nullopt;
  // A default profile that the engine lacks matches nothing, so the space then counts as having no
  // device family.
  auto is = [profile](const DOC::CColorProfile* usual) { return usual && profile->IsEqual(usual); };
  switch (space.GetNumberOfComponents()) {
    case 1:
      return is(engine->GetGrayProfile()) ? std::optional(DOC::DeviceGray) : std::nullopt;
    case 3:
      return is(engine->GetRGBProfile()) ? std::optional(DOC::DeviceRGB) : std::nullopt;
    default:
      return is(engine->GetCMYKProfile()) ? std::optional(DOC::DeviceCMYK) : std::nullopt;
  }
}

// Device colours are painted as they are into any space with as many components.
bool NeedsNoConversion(const DOC::CColorSpace& source, const DOC::CColorSpace& destination) {
  if (source.GetNumberOfComponents() != destination.GetNumberOfComponents()) return false;
  if (&source == &destination || GetDeviceFamily(source)) return true;
  if (source.GetFamily() != DOC::ICCBased) return false;  // the formula engine compares only the kinds of profiles
  return source.GetProfile() && destination.GetProfile() && source.GetProfile()->IsEqual(destination.GetProfile());
}

// Where the colorants of a DeviceN space are the process inks themselves: the component for each ink, -1 for none.
using CInkChannels = std::array<int, Inks>;
std::optional<CInkChannels> FindInkChannels(const DOC::CColorSpace& space) {
  constexpr std::array<std::string_view, Inks> Names{"Cyan", "Magenta", "Yellow", "Black"};
  constexpr CInkChannels None{-1, -1, -1, -1};
  // Colorants may come in any order: Black followed by Cyan gives {1, -1, -1, 0}. A colorant named
  // None is passed over; an unknown name or a repeated ink gives no result, and the caller falls
  // back to the tint function.
  CInkChannels channels = None;
  for (int i = 0; i < space.GetNumberOfComponents(); ++i) {
    const std::string_view name = space.GetComponentName(i) ? space.GetComponentName(i) : "";
    const size_t ink = std::ranges::find(Names, name) - Names.begin();
    // All feeds its one component to the four inks, but only while no ink has been assigned. Next
    // to another ink it ends in nullopt, whichever comes first.
    if (name == "All" && channels == None)
      channels.fill(i);
    else if (ink < Inks && channels[ink] < 0)
      channels[ink] = i;
    else if (name != "None")
      return std::nullopt;
  }
  return channels;
}

// The DeviceCMYK space below a DeviceN space, or null.
DOC::CColorSpace* GetProcessSpace(const DOC::CColorSpace& space) {
  DOC::CColorSpace* alternate = space.GetAlternateColorSpace();
  // One ICC space in between is looked through, by way of its own alternate.
  if (alternate && alternate->GetFamily() == DOC::ICCBased) alternate = alternate->GetAlternateColorSpace();
  return alternate && alternate->GetFamily() == DOC::DeviceCMYK ? alternate : nullptr;
}

// Inks of a press that the destination describes by a profile of its own; null where the engine's default is meant.
CTransformPtr CreateForPress(const DOC::CColorSpace& source, const DOC::CColorSpace& destination) {
  const bool hasOwnInks = destination.GetNumberOfComponents() == Inks && !GetDeviceFamily(destination);
  // Null is no failure here: Create then uses CreateBySpace. The comparison of families again
  // depends on the order of the enumeration.
  if (!hasOwnInks || source.GetFamily() > DOC::ICCBased || source.GetNumberOfComponents() == 1 || !source.GetCMS())
    return nullptr;
  auto transform = source.GetCMS()->CreateTransform(source.GetProfile(), destination.GetProfile(), DOC::FormatProfile,
                                                    DOC::FormatProfile, DOC::RelativeColorimetric, true, true);
  if (!transform) return nullptr;
  return MakeTransform([transform = std::move(transform)](const Byte* from, Byte* to, int count) {
    transform->Transform(from, to, count);
    // The engine leaves inks in the destination row; they are turned into light where they lie.
    ComplementInks(to, to, count);
  });
}

// What the source space can do by itself.
CTransformPtr CreateBySpace(DOC::CColorSpace& source, int target) {
  // The space is captured by reference, so it must outlive the transform. GetTransform sees to
  // that for its source by storing a counted pointer in the finished transform.
  return MakeTransform([&source, target](const Byte* from, Byte* to, int count) {
    const bool done = target == 3      ? source.SamplesToRGB(from, to, count, DOC::FormatRGB)
                      : target == Inks ? source.SamplesToCMYK(from, to, count)
                                       : source.SamplesToGray(from, to, count);
    // A failed conversion gives white for any target, since 255 means no ink in four-component
    // pixels as well.
    if (!done)
      memset(to, 255, size_t(count) * target);
    else if (target == Inks)
      ComplementInks(to, to, count);
  });
}

// Declared early because CreateForDeviceN and Create call each other. The recursion ends after one
// step, as the process space is DeviceCMYK and not DeviceN.
CTransformPtr Create(DOC::CColorSpace& source, DOC::CColorSpace& destination, bool additive);

CTransformPtr CreateForDeviceN(DOC::CColorSpace& source, DOC::CColorSpace& destination) {
  const int components = source.GetNumberOfComponents(), target = destination.GetNumberOfComponents();
  DOC::CColorSpace* process = GetProcessSpace(source);
  if (const auto channels = process ? FindInkChannels(source) : std::nullopt) {
    auto toInks = [components, channels = *channels](const Byte* from, Byte* inks, int count) {
      // Picks the inks out of each source pixel in the order cyan, magenta, yellow, black. An ink
      // without a colorant gets 0, which is no ink.
      for (int i = 0; i < count; ++i, from += components)
        for (int channel : channels) *inks++ = channel < 0 ? 0 : from[channel];
    };
    // The gathered values are inks, hence false for `additive`.
    return Precede(Create(*process, destination, false), components, target, toInks);
  }
  CTransformPtr tint = CreateBySpace(source, target);
  if (components == 1) return std::make_unique<CTable>(std::move(tint), target);
  if (components > CRememberingTransform::MostSourceComponents) return tint;
  return std::make_unique<CRememberingTransform>(std::move(tint), components, target);
}

CTransformPtr Create(DOC::CColorSpace& source, DOC::CColorSpace& destination, bool additive) {
  const int components = source.GetNumberOfComponents(), target = destination.GetNumberOfComponents();
  // Only four-component samples can be inks. With any other count, or from a painted surface, they
  // already count as light.
  const bool isLight = additive || components != Inks;
  if (NeedsNoConversion(source, destination))
    return isLight ? std::make_unique<CIdentity>(components) : MakeTransform(ComplementInks);
  // ConvertToGray expects light, so inks are complemented first: {255, 0, 0, 0} becomes {0, 255,
  // 255, 255} and then gray 179.
  if (GetDeviceFamily(source) && target == 1) {
    auto toGray = MakeTransform([=](const Byte* from, Byte* to, int n) { ConvertToGray(from, to, n, components); });
    return isLight ? std::move(toGray) : Precede(std::move(toGray), Inks, target, ComplementInks);
  }
  if (GetDeviceFamily(source) == DOC::DeviceGray && target == 3) return MakeTransform(ConvertGrayToRGB);
  // DeviceN is handled before the test for one component, so that a single process ink can take
  // the way through the inks instead of a table.
  if (source.GetFamily() == DOC::DeviceN) return CreateForDeviceN(source, destination);
  if (components == 1) return std::make_unique<CTable>(CreateBySpace(source, target), target);

  CTransformPtr transform = CreateForPress(source, destination);
  if (!transform) transform = CreateBySpace(source, target);
  // The conversions above read four components as inks, so pixels from a surface are complemented
  // before they get there.
  if (additive && components == Inks) return Precede(std::move(transform), Inks, target, ComplementInks);
  return transform;
}

}  // namespace

CColorTransform::~CColorTransform() = default;

void CColorTransform::Quantize(const double* components, Byte* samples) const {
  // Without m_space the samples stay as they were. ConvertColorComponents zeroes its array first,
  // so nothing uninitialized is passed on.
  if (m_space) m_space->GetSamples(components, samples);
}

void CColorTransform::ConvertColorComponents(const DOC::CColor& color, Byte* pixel) {
  Byte samples[DOC::CColor::MaxComponents] = {};
  Quantize(color.GetComponents(), samples);
  Convert(samples, pixel, 1);
}

CColorTransformCache::CColorTransformCache() = default;
CColorTransformCache::~CColorTransformCache() = default;

CColorTransform* CColorTransformCache::GetTransform(DOC::IColorSpace* source, DOC::IColorSpace* destination,
                                                    bool additive) {
  if (!source) source = destination;
  if (!destination) destination = source;
  // The key consists of addresses. They stay unambiguous because the stored transform holds
  // references to both spaces, so no new space can take the address of one in the map. The
  // reference into the map remains valid, as its nodes do not move.
  auto& transform = m_transforms[{source, destination, additive}];
  if (transform) return transform.get();

  auto* from = dynamic_cast<DOC::CColorSpace*>(source);
  auto* to = dynamic_cast<DOC::CColorSpace*>(destination);
  const int components = from ? from->GetNumberOfComponents() : 1, target = to ? to->GetNumberOfComponents() : 1;
  // The upper bound matches the sample array in ConvertColorComponents. Anything else gets the
  // white transform, including a call in which both spaces are null.
  if (from && to && components >= 1 && components <= DOC::CColor::MaxComponents) {
    transform = Create(*from, *to, additive);
    transform->m_space = from;
  } else {
    transform = MakeTransform([target](const Byte*, Byte* white, int n) { memset(white, 255, size_t(n) * target); });
  }
  // Only the outermost transform is filled in. Those nested inside it keep counts of 0 and hold no
  // spaces.
  transform->m_sourceComponents = components;
  transform->m_destinationComponents = target;
  transform->m_source = source;
  transform->m_destination = destination;
  return transform.get();
}

CColorTransform& GetTransformTo(const ISurface& target, DOC::IColorSpace* source, bool additive) {
  return *target.GetColorTransformCache()->GetTransform(source, target.GetColorSpace(), additive);
}

}  // namespace REN
