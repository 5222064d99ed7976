// Converts rows of samples from any colour space into the colours of a surface.
#pragma once

#include <compare>
#include <map>
#include <memory>

#include "bse/object.h"

namespace DOC {
class CColor;
class CColorSpace;
class IColorSpace;
}  // namespace DOC

namespace REN {

class ISurface;

class CColorTransform {
public:
  virtual ~CColorTransform();

  // `count` pixels of the source space's components become pixels of a surface in the destination space. The rows may
  // not overlap.
  virtual void Convert(const unsigned char* source, unsigned char* destination, int count) = 0;

  // The samples are already what the surface stores: there is no need to call Convert.
  virtual bool IsIdentity() const { return false; }

  // The samples for a colour's components: bytes that span the ranges of the source space.
  void Quantize(const double* components, unsigned char* samples) const;

  // One colour, quantized and converted. Room for 4 bytes.
  void ConvertColorComponents(const DOC::CColor& color, unsigned char* pixel);

  int GetSourceComponents() const { return m_sourceComponents; }
  int GetDestinationComponents() const { return m_destinationComponents; }

protected:
  friend class CColorTransformCache;
  CColorTransform() = default;

  int m_sourceComponents = 0;
  int m_destinationComponents = 0;
  const DOC::CColorSpace* m_space = nullptr;  // the source, unless it has no usable colours
  // Whoever uses the transform may outlive the document's own references to the spaces.
  BSE::CObjectPtr<DOC::IColorSpace> m_source;
  BSE::CObjectPtr<DOC::IColorSpace> m_destination;
};

// One for each document that is rendered. Transforms keep their colour spaces alive, so Clear must be called when the
// document is detached.
class CColorTransformCache {
public:
  CColorTransformCache();
  ~CColorTransformCache();

  // The cache owns the result, which lives until Clear or Trim. `additive` tells that the samples come from a painted
  // surface (ISurface::IsAdditive). Never null: a missing space counts as the other one, and colours without a way give
  // white.
  CColorTransform* GetTransform(DOC::IColorSpace* source, DOC::IColorSpace* destination, bool additive = false);

  void Clear() { m_transforms.clear(); }

  // Between pages: clears a cache that has grown large.
  void Trim() {
    if (m_transforms.size() > MostKept) Clear();
  }

private:
  static constexpr size_t MostKept = 256;

  struct SKey {
    const void* source;
    const void* destination;
    bool additive;
    auto operator<=>(const SKey&) const = default;
  };
  std::map<SKey, std::unique_ptr<CColorTransform>> m_transforms;
};

// The transform into the colours of a surface, from that surface's cache.
CColorTransform& GetTransformTo(const ISurface& target, DOC::IColorSpace* source, bool additive = false);

}  // namespace REN
