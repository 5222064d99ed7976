/*
 * Translates between names and numbers by their place in fixed tables, so the order of each table
 * is its numbering. Searches are linear and exact in case; the way back indexes the same table.
 */
#include "pdf/content/read/parameter_names.h"

#include <algorithm>
#include <span>

namespace PDF {
namespace {

constexpr std::string_view StateKeys[] = {"LW",   "LC", "LJ",  "ML",    "D",    "RI", "OP",  "op", "OPM",
                                          "Font", "BG", "BG2", "UCR",   "UCR2", "TR", "TR2", "HT", "FL",
                                          "SM",   "SA", "BM",  "SMask", "CA",   "ca", "AIS", "TK"};
// This compares only the count. The order must follow EStateKey by hand, since FindStateKey casts
// the index.
static_assert(std::size(StateKeys) == size_t(EStateKey::Other));

constexpr std::string_view Intents[] = {"AbsoluteColorimetric", "RelativeColorimetric", "Saturation", "Perceptual"};
constexpr std::string_view BlendModes[] = {
    "Normal",    "Multiply",  "Screen",     "Overlay",   "Darken", "Lighten",    "ColorDodge", "ColorBurn",
    "HardLight", "SoftLight", "Difference", "Exclusion", "Hue",    "Saturation", "Color",      "Luminosity"};

int Find(std::span<const std::string_view> names, std::string_view name) {
  const auto found = std::ranges::find(names, name);
  return found == names.end() ? -1 : static_cast<int>(found - names.begin());
}

const char* GetNameAt(std::span<const std::string_view> names, int index) {
  // The cast turns -1 into a huge number, so one comparison rejects both ends. The tables hold
  // literals, so data() ends in a NUL.
  return size_t(index) < names.size() ? names[index].data() : nullptr;
}

}  // namespace

EStateKey FindStateKey(std::string_view key) {
  const int index = Find(StateKeys, key);
  return index < 0 ? EStateKey::Other : static_cast<EStateKey>(index);
}

int FindRenderingIntent(const char* name) { return name ? Find(Intents, name) : -1; }

int FindBlendMode(const char* name) {
  if (!name) return -1;
  // "Compatible" shares number 0 with "Normal", so GetBlendModeName(0) answers "Normal".
  return name == std::string_view("Compatible") ? 0 : Find(BlendModes, name);
}

const char* GetRenderingIntentName(int intent) { return GetNameAt(Intents, intent); }
const char* GetBlendModeName(int mode) { return GetNameAt(BlendModes, mode); }

}  // namespace PDF
