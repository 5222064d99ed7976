// What a PDF image dictionary says, and its samples.
//
// Works on image XObjects and on the dictionaries of inline images with their short keys. A view is made where it is
// needed and thrown away afterwards; the samples and the colour space are opened on first use and kept while it lives.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "bse/stream/stream.h"
#include "doc/color.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CCodec;
class CColorSpace;
struct CImageParams;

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
  // Whether the sample stream gives the highest sample for 0, and so on.
  bool HasReversedSamples();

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

  // All operations from here on are defined in image/convert.

  // From the first page of an image file, or the current one of a codec, into an object of a document. Compressed data
  // that PDF can hold is kept (from a codec after SetDecode(false)), and read from the file when the object is written.
  // Rows that are missing are reported then, and white. After false the dictionary may be partly filled.
  bool CreateFromStream(BSE::IStream* file);
  bool CreateFromCodec(CCodec* codec);

  // As a file of the format that the name asks for, with a CCodec::ECompression; plain JPEG data is copied. A soft mask
  // of the image's size becomes opacity. False when anything has not arrived.
  bool Export(BSE::IStream* file, const char* name, int compression);
  bool WriteToCodec(CCodec* codec);

  // Chooses a filter for an image that has none, and for its masks: JPEG where that can serve. False when
  // one of them has no samples that can be read; that one stays as it is.
  bool Compress();
  int GetCompressionType() const;  // a CCodec::ECompression
  bool GetBlackIs1() const;

  // Conversions. True when the image has the form that was asked for; after false it is as it was. The samples are
  // converted row by row when they are read, and have no filter. Transparency that hangs on their values becomes a mask
  // image; mask images keep their size. Algorithms are those of CDitherer.
  bool Invert();
  bool ConvertToGray() { return ConvertToDevice(1); }  // these three give 8 bits; 16 can't change their space
  bool ConvertToRGB() { return ConvertToDevice(3); }
  bool ConvertToCMYK() { return ConvertToDevice(4); }
  bool ConvertToBitonal(int algorithm);
  bool ConvertIndexedToBase();  // of device spaces only; to gray where the palette has nothing else
  bool ConvertPaletteToGray() { return ConvertPalette(1); }
  bool ConvertPaletteToRGB() { return ConvertPalette(3); }
  bool ConvertPaletteToCMYK() { return ConvertPalette(4); }
  bool Antialias(int factor);  // a bitonal image into a gray one that is so many times smaller
  bool Resample(int algorithm, double scaleX, double scaleY);  // reduces; neither indexes nor DeviceN
  bool Crop(int left, int top, int bottom, int right);         // of 8 bits; rows count from the bottom
  // Gives the opacity that stands among the channels of JPEG 2000 data a soft mask of its own. False when there is
  // some and it can't be stored.
  bool DetachOpacity();

  // For bitonal images, and those of 8 bits in or over a device space. The colours, which may be null, receive the
  // first one (for the first three answers) and the second (of two).
  enum EColors { OneColor, TwoColors, GrayShades, ManyColors, NotAnalyzed };
  EColors AnalyzeColors(DOC::CColor* first, DOC::CColor* second);
  // To one pixel, to black and white or to gray, where that loses nothing.
  bool Simplify();

  // Dots per inch under a matrix, if asked of the finer of image and mask.
  void GetResolution(const BSE::CMatrix& matrix, double& x, double& y, bool includeMasks) const;

private:
  enum EDecode { Plain, Reversed, Other };

  // The samples from their beginning, and what they are; null when there are none. OpenColors applies any Decode array.
  CStreamPtr OpenSamples(CImageParams& params);
  CStreamPtr OpenColors(CImageParams& params);
  CStreamPtr OpenStoredSamples(CImageParams& params);  // as they are before any Decode array
  CStreamPtr OpenAsDeviceBytes(CImageParams& params, int components);
  // Both answer false for an invalid stream, and where the transparency would be lost. Replace takes what was made of
  // OpenColors, with its space, or of OpenSamples, without.
  bool Replace(const CStreamPtr& samples, const CImageParams& params, const CObjectPtr& space = nullptr);
  bool ReplaceStoredSamples(const CStreamPtr& samples, const CImageParams& params, const char* filter,
                            const CObjectPtr& parameters);
  bool DetachColorKey();
  void ConvertMatte(const CObjectPtr& space);
  void ReplaceMatte(const DOC::CColor& matte);
  bool InvertPalette(const CColorSpace& indexed, const CColorSpace& base);
  bool InvertSamples();
  void InvertMatte(const CColorSpace& space);
  bool HasDeviceBytes(int components);
  bool ConvertToDevice(int components);
  bool ConvertPalette(int components);
  bool ReduceToPixel(const DOC::CColor& color);

  bool TakeEncodedData(CCodec& codec);
  bool TakeSamples(CCodec& codec);
  void TakeMasks(CCodec& codec);
  bool CompressSamples(bool onlyDeflate);
  CStreamPtr OpenPlainJPEG();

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
