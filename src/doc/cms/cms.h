// Colour management: engines make colour profiles, and transforms that convert rows of pixels between two of them.
//
// Two engines exist: one of closed formulas, and one for ICC profiles. An engine and what it made are used by one
// thread at a time; profiles and transforms are owned by whoever asked for them and may outlive the engine.
#pragma once

#include <memory>
#include <string>

#include "bse/stream/stream.h"

namespace DOC {

// Pixel layouts that a transform reads or writes.
enum ESampleFormat : int {
  FormatNone = 0,
  FormatGray = 1,     // 1 byte
  FormatRGB = 2,      // R G B
  FormatBGRA = 3,     // B G R A; A is written as 255
  FormatCMYK = 4,     // C M Y K, 255 is full ink
  FormatLab = 5,      // L * 255 / 100, a + 128, b + 128
  FormatXYZ = 6,      // three 16-bit values in host order; the scale is the engine's
  FormatProfile = 7,  // whatever the profile's own layout is
};
constexpr int FormatCount = 8;
constexpr int MaxPixelSize = 6;

constexpr bool IsRGB(ESampleFormat format) { return format == FormatRGB || format == FormatBGRA; }
// Alpha is no component.
constexpr int GetComponentCount(ESampleFormat format) {
  return format <= FormatGray ? 1 : format == FormatCMYK ? 4 : 3;
}
// In bytes.
constexpr int GetPixelSize(ESampleFormat format) {
  return format == FormatXYZ ? 6 : format == FormatBGRA ? 4 : GetComponentCount(format);
}

// Copies a row between equal formats, or between RGB and BGRA.
void CopyPixels(const unsigned char* source, ESampleFormat from, unsigned char* target, ESampleFormat to, int count);
// Rows of grey as RGB or BGRA, and as CMYK with nothing but black.
void GrayToRGB(const unsigned char* source, unsigned char* target, ESampleFormat to, int count);
void GrayToBlackInk(const unsigned char* source, unsigned char* target, int count);

// What a profile describes.
enum EProfileKind : int {
  ProfileOther = 0,
  ProfileGray = 1,
  ProfileRGB = 2,
  ProfileCMYK = 3,
  ProfileXYZ = 4,
  ProfileLab = 5,
};

// The natural layout of a kind's pixels.
constexpr ESampleFormat GetSampleFormat(EProfileKind kind) {
  constexpr ESampleFormat formats[] = {FormatNone, FormatGray, FormatRGB, FormatCMYK, FormatXYZ, FormatLab};
  return formats[kind];
}

enum ERenderingIntent : int {
  AbsoluteColorimetric = 0,
  RelativeColorimetric = 1,
  Saturation = 2,
  Perceptual = 3,
};

// RGB (0..1) of the 16 corners of the CMYK cube, in the order: none, C, M, Y, K, CM, CY, CK, MY, MK, YK, CMY, CMK, CYK,
// MYK, CMYK. A table whose first value is 0 counts as none.
struct SNeugebauerTable {
  double rows[16][3] = {};
  bool IsSet() const { return rows[0][0] != 0.0; }
};

class CColorProfile {
public:
  virtual ~CColorProfile() = default;
  virtual bool IsValid() const = 0;
  virtual bool IsEqual(const CColorProfile* other) const = 0;
  virtual int GetNumberOfComponents() const = 0;
  virtual EProfileKind GetColorSpace() const = 0;
  // The profile's natural layout: 8 bits per sample, 16 for XYZ.
  virtual ESampleFormat GetColorFormat() const = 0;
  // Write the profile as an ICC file; false when it has no such form.
  virtual bool SaveToStream(BSE::IStream* stream) const { return false; }
  virtual bool SaveToFile(const char* path) const { return false; }
};

class CColorTransform {
public:
  virtual ~CColorTransform() = default;
  virtual bool IsValid() const = 0;
  // Converts a row of pixels. Source and target may be the same buffer when their pixels are equally wide.
  virtual bool Transform(const unsigned char* source, unsigned char* target, int count) const = 0;
};

class CCMS {
public:
  virtual ~CCMS();
  CCMS(const CCMS&) = delete;
  CCMS& operator=(const CCMS&) = delete;

  // The engine for a name: "lcms", "neugebauer", "none", or a text file with a Neugebauer table. Null or empty names
  // choose the ICC engine when it works. The paths of the default RGB and CMYK profiles may be null. Never null.
  static std::unique_ptr<CCMS> Create(const char* engine, const char* rgbProfilePath, const char* cmykProfilePath);

  virtual bool IsValid() const = 0;
  virtual std::unique_ptr<CColorProfile> CreateGrayProfile() = 0;
  virtual std::unique_ptr<CColorProfile> CreateRGBProfile() = 0;
  virtual std::unique_ptr<CColorProfile> CreateCMYKProfile() = 0;
  virtual std::unique_ptr<CColorProfile> CreateXYZProfile() = 0;
  virtual std::unique_ptr<CColorProfile> CreateCalGrayProfile(const double whitePoint[3], double gamma) = 0;
  // The matrix is in the order of the PDF entry: XA YA ZA XB YB ZB XC YC ZC.
  virtual std::unique_ptr<CColorProfile> CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                             const double gamma[3]) = 0;
  virtual std::unique_ptr<CColorProfile> CreateCMYKNeugebauerProfile(const SNeugebauerTable& table) = 0;
  virtual std::unique_ptr<CColorProfile> CreateLabProfile(const double whitePoint[3]) = 0;
  // Null when the engine has no ICC support or the data are no valid profile.
  virtual std::unique_ptr<CColorProfile> CreateICCProfile(BSE::IStream* stream) = 0;
  // Between pages. True when the ICC profiles in use take so much memory that their users had better let go of them;
  // the engine itself has done so then.
  virtual bool DropLargeProfiles() { return false; }
  // Null when a profile is missing or the engine refuses the pair.
  virtual std::unique_ptr<CColorTransform> CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                           ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                           ERenderingIntent intent, bool blackPointCompensation,
                                                           bool optimise) = 0;

  // The engine's default profiles; owned by the engine.
  const CColorProfile* GetGrayProfile() const { return m_gray.get(); }
  const CColorProfile* GetRGBProfile() const { return m_rgb.get(); }
  const CColorProfile* GetCMYKProfile() const { return m_cmyk.get(); }
  const CColorProfile* GetXYZProfile() const { return m_xyz.get(); }
  // The default profile that a format belongs to; null for Lab and for formats without one.
  const CColorProfile* GetDefaultProfile(ESampleFormat format) const;

  // Transforms between the default profiles, made on first use and owned by the engine; null when they can't be made.
  const CColorTransform* GetRGBToCMYKTransform();
  const CColorTransform* GetCMYKToRGBTransform();
  const CColorTransform* GetBGRAToCMYKTransform();
  const CColorTransform* GetCMYKToBGRATransform();

  bool GetBlackPointCompensation() const { return m_blackPointCompensation; }
  // Applies to transforms made from now on; of the four above only CMYK to BGRA is made anew.
  void SetBlackPointCompensation(bool on);

protected:
  CCMS() = default;

  std::unique_ptr<CColorProfile> m_gray, m_rgb, m_cmyk, m_xyz;  // made by the derived engine's constructor

private:
  const CColorTransform* GetTransform(std::unique_ptr<CColorTransform>& cached, const CColorProfile* source,
                                      const CColorProfile* target, ESampleFormat from, ESampleFormat to);

  std::unique_ptr<CColorTransform> m_rgbToCmyk, m_cmykToRgb, m_bgraToCmyk, m_cmykToBgra;
  bool m_blackPointCompensation = true;
};

}  // namespace DOC
