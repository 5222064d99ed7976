// What a PDF image dictionary says, and its samples.
//
// Works on image XObjects and on the dictionaries of inline images with their short keys. A view is made where it is
// needed and thrown away afterwards; the samples and the colour space are opened on first use and kept while it lives.
#pragma once

#include <vector>

#include "bse/stream/stream.h"
#include "doc/color.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CColorSpace;

class CImage : public CTypedObject {
public:
  explicit CImage(const CObjectPtr& object = nullptr) : CTypedObject(object) {}

  bool IsImage() const { return IsSubtype("Image"); }
  int GetWidth() const;
  int GetHeight() const;
  int GetBitsPerComponent() const;  // 1 when nothing is said
  bool GetImageMask() const;
  bool GetInterpolate() const;

  // The colour space of the samples; DeviceGray for masks and for images that name none. Belongs to the document: null
  // only without one.
  CColorSpace* GetColorSpace();

  CObjectPtr GetDecode() const;  // the array, or null
  CObjectPtr GetMask() const;    // an array of colour ranges, a mask image, or null
  CImage GetSMask() const;
  // The colour that the samples were blended with in advance, at most 32 values; false without one.
  bool GetMatte(DOC::CColor& matte) const;
  CObjectPtr GetAlternates() const;

  // Lets a decoder that is quicker at smaller sizes (JPEG, JPEG 2000) deliver as few samples as it can without going
  // below this size. To be called before the samples are asked for; GetWidth and GetHeight then tell what is delivered.
  void AllowReduction(int leastWidth, int leastHeight);

  // The decoded samples, in rows of GetBytesPerRow() bytes; null when there are none. Always the same stream, which
  // keeps its place between calls: rewind it before reading. A Decode array that exactly reverses every component is
  // applied.
  BSE::IStream* GetSampleStream();
  // The pairs (minimum, maximum) of a Decode array that the reader has to apply; false when it has nothing to do.
  bool GetDecodeToApply(std::vector<double>& pairs);

  // For a JPEG 2000 image whose opacity stands among its channels: the other channels, and the opacity with one byte
  // for each pixel. Both share one decoder: read one to its end, then rewind the other.
  bool GetSMaskInData(CStreamPtr& color, CStreamPtr& alpha);

  // 0 when the sizes in the dictionary make no sense.
  int64_t GetBytesPerRow();
  int64_t GetDataSize();
  bool IsBitonal();
  bool IsGray();
  bool IsColor();

  double GetResolutionX() const { return m_resolutionX; }
  double GetResolutionY() const { return m_resolutionY; }
  void SetResolutionX(double resolution) { m_resolutionX = resolution; }
  void SetResolutionY(double resolution) { m_resolutionY = resolution; }

  // Writing into the dictionary.
  void SetXObjectImageType();
  void SetWidth(int width);
  void SetHeight(int height);
  void SetBitsPerComponent(int bits);
  void SetImageMask(bool mask);  // removes the colour space in any case
  void SetInterpolate(bool interpolate);
  void SetIntent(const char* intent);
  void SetColorSpace(const CObjectPtr& colorSpace);
  void SetMask(const CObjectPtr& mask);
  void SetSMask(const CObjectPtr& mask);
  void SetMatte(const CObjectPtr& matte);
  void SetOPI(const CObjectPtr& opi);
  void AddAlternate(const CObjectPtr& alternate);
  // Replaces the samples and removes "Decode". Filter and parameters may be null.
  void SetData(BSE::IStream* data, const char* filter, const CObjectPtr& parameters);
  bool Invert();

private:
  enum EDecode { Plain, Reversed, Other };

  bool HasLastFilter(const char* name) const;
  CObjectPtr GetEntry(const char* key, const char* abbreviation) const;
  void SetEntry(const char* key, const CObjectPtr& value);
  int GetComponentCount();
  bool IsJPEG2000() const;
  std::vector<double> GetDefaultDecode();
  EDecode ClassifyDecode(std::vector<double>& pairs);
  CStreamPtr InvertIfReversed(const CStreamPtr& samples);
  CStreamPtr TakeDecodedStream();

  CColorSpace* m_colorSpace = nullptr;  // the document's
  CStreamPtr m_decoded;                 // opened ahead of its use
  CStreamPtr m_samples;
  int m_decodedWidth = 0, m_decodedHeight = 0;  // 0: as the dictionary says
  double m_resolutionX = 72;
  double m_resolutionY = 72;
};

// One entry of "Alternates".
class CAlternateImage : public CTypedObject {
public:
  using CTypedObject::CTypedObject;

  CObjectPtr GetImage() const { return Get("Image"); }
  bool GetDefaultForPrinting() const { return Get("DefaultForPrinting")->GetBooleanValue(); }
};

}  // namespace PDF
