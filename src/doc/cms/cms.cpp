/*
 * Chooses the colour engine, converts rows between simple pixel layouts and keeps the engine's
 * default transforms. Create tries the ICC engine and falls back to the one of closed formulas, so
 * that callers get an engine in any case. The derived engine supplies the default profiles and
 * CreateTransform; the getters here combine them on first use and cache the result. Pixels are put
 * together as 32-bit values for a little-endian machine.
 */
#include "doc/cms/cms.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdio>
#include <cstring>

#include "bse/memory_watch.h"
#include "doc/cms/default_cms.h"
#include "doc/cms/lcms.h"

namespace DOC {
namespace {

constexpr uint32_t Opaque = 0xFF000000;  // in a BGRA pixel
constexpr size_t MaxEngineName = 39;

// Up to 16 lines "r, g, b". False only when there is no such file.
bool ReadInks(const char* path, SNeugebauerTable& inks) {
  std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, "r"), std::fclose);
  if (!file) BSE::CMemoryWatch::NoteFailure(errno);
  if (!file) return false;
  char line[160];
  for (auto& row : inks.rows) {
    // A file that ends early leaves the remaining rows at zero.
    if (!std::fgets(line, sizeof line, file.get())) break;
    float values[3];
    const char *text = line, *end = line + std::strlen(line);
    for (int i = 0; i < 3; ++i) {
      // A malformed line ends the reading, and the rows before it count. The comma must follow its
      // number directly, while blanks may follow the comma.
      if (i > 0 && *text++ != ',') return true;
      text += std::strspn(text, " \t");
      // from_chars takes no plus sign. It also ignores the locale, so the decimal separator is a
      // point everywhere.
      if (*text == '+') ++text;
      auto [rest, error] = std::from_chars(text, end, values[i]);
      if (error != std::errc()) return true;
      text = rest;
    }
    // Copied only when all three values could be read, so no row is half filled.
    std::copy(values, values + 3, row);
  }
  return true;
}

}  // namespace

void CopyPixels(const unsigned char* source, ESampleFormat from, unsigned char* target, ESampleFormat to, int count) {
  if (from == to) {
    if (source != target) std::memmove(target, source, size_t(count) * GetPixelSize(from));
  } else if (to == FormatBGRA) {
    for (; count > 0; --count, source += 3, target += 4) {
      // R 1, G 2, B 3 give 0xFF010203, which lies in memory as 3, 2, 1, 255.
      const uint32_t pixel = source[2] | source[1] << 8 | source[0] << 16 | Opaque;
      std::memcpy(target, &pixel, 4);
    }
  } else {
    for (; count > 0; --count, source += 4, target += 3) {
      // All three samples are read before one is written, which allows a row to be narrowed in
      // place: the target starts with the source and falls behind it.
      const unsigned char pixel[] = {source[2], source[1], source[0]};
      std::memcpy(target, pixel, 3);
    }
  }
}

void GrayToRGB(const unsigned char* source, unsigned char* target, ESampleFormat to, int count) {
  if (to == FormatRGB) {
    for (; count > 0; --count, target += 3) target[0] = target[1] = target[2] = *source++;
    return;
  }
  for (; count > 0; --count, target += 4) {
    // The product repeats the grey in three bytes: 0x80 gives 0x808080, and 0xFF808080 with alpha.
    const uint32_t pixel = *source++ * 0x010101u | Opaque;
    std::memcpy(target, &pixel, 4);
  }
}

void GrayToBlackInk(const unsigned char* source, unsigned char* target, int count) {
  for (; count > 0; --count, target += 4) {
    // Ink is the inverse of light: grey 55 gives 200 in the highest byte, which is K, and leaves
    // C, M and Y at 0.
    const uint32_t pixel = (255u - *source++) << 24;
    std::memcpy(target, &pixel, 4);
  }
}

CCMS::~CCMS() = default;

std::unique_ptr<CCMS> CCMS::Create(const char* engine, const char* rgbProfilePath, const char* cmykProfilePath) {
  auto createLcms = [&]() -> std::unique_ptr<CCMS> {
    auto lcms = std::make_unique<Clcms>(rgbProfilePath, cmykProfilePath);
    return lcms->IsValid() ? std::move(lcms) : nullptr;
  };
  if (engine && *engine) {
    // The shortened, lower-case copy serves only to compare names; the path of a table is used as
    // it was given.
    std::string name(engine, strnlen(engine, MaxEngineName));
    for (char& c : name)
      if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    if (name == "lcms" || name == "msicm")
      if (auto lcms = createLcms()) return lcms;
    SNeugebauerTable inks;
    // The file is tried before the next two names, so an existing file called "none" is read as a
    // table.
    if (ReadInks(engine, inks)) return std::make_unique<CDefaultCMS>(inks);
    if (name == "neugebauer") return std::make_unique<CDefaultCMS>(OffsetInks);
    if (name == "none") return std::make_unique<CDefaultCMS>();
  }
  // Reached without a name, with an unknown one, and when the ICC engine was asked for but didn't
  // work.
  if (auto lcms = createLcms()) return lcms;
  return std::make_unique<CDefaultCMS>();
}

const CColorProfile* CCMS::GetDefaultProfile(ESampleFormat format) const {
  switch (format) {
    case FormatGray:
      return m_gray.get();
    case FormatRGB:
    case FormatBGRA:
      return m_rgb.get();
    case FormatCMYK:
      return m_cmyk.get();
    case FormatXYZ:
      return m_xyz.get();
    default:
      return nullptr;
  }
}

const CColorTransform* CCMS::GetTransform(std::unique_ptr<CColorTransform>& cached, const CColorProfile* source,
                                          const CColorProfile* target, ESampleFormat from, ESampleFormat to) {
  // A transform keeps the compensation that was set when it was made. After a failure the cache
  // stays null, and the next call tries again.
  if (!cached) cached = CreateTransform(source, target, from, to, RelativeColorimetric, m_blackPointCompensation, true);
  return cached.get();
}

const CColorTransform* CCMS::GetRGBToCMYKTransform() {
  return GetTransform(m_rgbToCmyk, m_rgb.get(), m_cmyk.get(), FormatRGB, FormatCMYK);
}
const CColorTransform* CCMS::GetCMYKToRGBTransform() {
  return GetTransform(m_cmykToRgb, m_cmyk.get(), m_rgb.get(), FormatCMYK, FormatRGB);
}
const CColorTransform* CCMS::GetBGRAToCMYKTransform() {
  return GetTransform(m_bgraToCmyk, m_rgb.get(), m_cmyk.get(), FormatBGRA, FormatCMYK);
}
const CColorTransform* CCMS::GetCMYKToBGRATransform() {
  return GetTransform(m_cmykToBgra, m_cmyk.get(), m_rgb.get(), FormatCMYK, FormatBGRA);
}

void CCMS::SetBlackPointCompensation(bool on) {
  if (on == m_blackPointCompensation) return;
  // Pointers that GetCMYKToBGRATransform returned earlier are invalid from here on. Setting the
  // same value again returns above and keeps them.
  m_cmykToBgra.reset();
  m_blackPointCompensation = on;
}

}  // namespace DOC
