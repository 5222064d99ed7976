// Images and image masks behind the abstract interfaces: XObjects, and those that stand in the content.
#pragma once

#include <optional>
#include <string>

#include "doc/image.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

// It holds no data: each stream is opened when it is asked for.
class CImageBase : public CObjectAdapter, public virtual DOC::IImageBase {
public:
  bool IsInline() const { return m_isInline; }

  int GetWidth() const override;
  int GetHeight() const override;
  bool GetInterpolate() const override;
  void SetInterpolate(bool interpolate) override;
  DOC::IImageCompression* GetCompression() const override { return m_compression; }
  BSE::CObjectPtr<BSE::IStream> GetSampleStream() const override;
  // The encoded data; null for an image that was made from samples, until it has been written.
  BSE::CObjectPtr<BSE::IStream> GetDataStream() const override;

protected:
  CImageBase(const PDF::CObjectPtr& object, bool isInline, DOC::IImageCompression* compression)
      : CObjectAdapter(object), m_compression(compression), m_isInline(isInline) {}

private:
  BSE::CObjectPtr<DOC::IImageCompression> m_compression;
  bool m_isInline;
};

class CImage final : public CImageBase, public DOC::IImage {
public:
  // `matte` is the object that the entry "Matte" of a new image refers to until its value is known; it is locked.
  CImage(const PDF::CObjectPtr& object, bool isInline, DOC::IImageCompression* compression, DOC::IColorSpace* space,
         DOC::CMask* mask, const PDF::CObjectPtr& matte = nullptr)
      : CImageBase(object, isInline, compression), m_colorSpace(space), m_mask(mask), m_pendingMatte(matte) {}
  ~CImage() override { SettleMatte(nullptr); }

  DOC::IColorSpace* GetColorSpace() const override { return m_colorSpace; }
  int GetBitsPerComponent() const override;
  DOC::CMask* GetMask() const override { return m_mask; }
  bool GetMatte(DOC::CColor& matte) const override;
  bool GetDecode(DOC::CColor& minimums, DOC::CColor& maximums) const override;
  void SetDecode(const DOC::CColor& minimums, const DOC::CColor& maximums) override;
  bool GetRenderingIntent(DOC::ERenderingIntent& intent) const override;
  void SetRenderingIntent(DOC::ERenderingIntent intent) override;
  int GetSoftMaskInData() const override { return PDF::GetInteger(m_object["SMaskInData"]); }
  void SetSoftMaskInData(int kind) override { m_object->AddEntry("SMaskInData", PDF::MakeInteger(kind)); }

  // What an image refers to that has this one as its soft mask. The matte (null for none) is a property of the mask, so
  // the first use decides it: for any other one the answer is null.
  PDF::CObjectPtr GetSoftMaskObject(const DOC::CColor* matte);

private:
  void SettleMatte(const PDF::CObjectPtr& value);

  BSE::CObjectPtr<DOC::IColorSpace> m_colorSpace;
  BSE::CObjectPtr<DOC::CMask> m_mask;
  PDF::CObjectPtr m_pendingMatte;
  std::optional<std::string> m_matteKey;
};

class CImageMask final : public CImageBase, public DOC::IImageMask {
public:
  CImageMask(const PDF::CObjectPtr& object, bool isInline, DOC::IImageCompression* compression)
      : CImageBase(object, isInline, compression) {}

  bool IsInverted() const override;
};

// Pairs of minimum and maximum from an array, beginning at element `first`; and the same appended to an array.
void ReadRanges(const PDF::CObjectPtr& array, int first, int count, DOC::CColor& minimums, DOC::CColor& maximums);
PDF::CObjectPtr AppendRanges(const PDF::CObjectPtr& array, const DOC::CColor& minimums, const DOC::CColor& maximums);

}  // namespace PDFDOC
