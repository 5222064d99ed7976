// Sampled images, stencil masks, and what masks an image.
#pragma once

#include <cstdint>
#include <vector>

#include "doc/color_space.h"
#include "doc/image_compression.h"

namespace DOC {

class IImageBase : public virtual IResource {
public:
  virtual int GetWidth() const = 0;
  virtual int GetHeight() const = 0;
  virtual bool GetInterpolate() const = 0;
  virtual void SetInterpolate(bool interpolate) = 0;
  // Null when the data are plain samples.
  virtual IImageCompression* GetCompression() const = 0;
  // Both from their first byte, or null. The samples are fully decoded, and decode ranges that merely reverse every
  // component have been applied to them; the data are as the compression says.
  virtual BSE::CObjectPtr<BSE::IStream> GetSampleStream() const = 0;
  virtual BSE::CObjectPtr<BSE::IStream> GetDataStream() const = 0;
};

class CMask : public BSE::CObject {
public:
  enum EKind : int { ColorKey = 0, Stencil = 1, Soft = 2 };

  CMask(std::vector<uint32_t> minimums, std::vector<uint32_t> maximums)
      : kind(ColorKey), minimums(std::move(minimums)), maximums(std::move(maximums)) {}
  CMask(EKind kind, IImageBase* image) : kind(kind), image(image) {}

  const EKind kind;
  const BSE::CObjectPtr<IImageBase> image;         // an image mask, or for Soft a grey image
  const std::vector<uint32_t> minimums, maximums;  // of the samples that are left out, for each component
};

class IImage : public virtual IImageBase {
public:
  virtual IColorSpace* GetColorSpace() const = 0;
  virtual int GetBitsPerComponent() const = 0;
  virtual CMask* GetMask() const = 0;  // null for none
  // The colour that the samples were blended with in advance; only an image with a soft mask can have one.
  virtual bool GetMatte(CColor& matte) const = 0;
  // What the lowest and the highest sample of each component stand for. False: the colour space's own ranges.
  virtual bool GetDecode(CColor& minimums, CColor& maximums) const = 0;
  virtual void SetDecode(const CColor& minimums, const CColor& maximums) = 0;
  // False when the image leaves that to the graphics state.
  virtual bool GetRenderingIntent(ERenderingIntent& intent) const = 0;
  virtual void SetRenderingIntent(ERenderingIntent intent) = 0;
  // Of JPEG 2000 data: 0 an opacity channel is ignored, 1 it is the soft mask, 2 and the colours are blended already.
  virtual int GetSoftMaskInData() const = 0;
  virtual void SetSoftMaskInData(int kind) = 0;
};

class IImageMask : public virtual IImageBase {
public:
  // True when the samples that are 1 paint.
  virtual bool IsInverted() const = 0;
};

}  // namespace DOC
