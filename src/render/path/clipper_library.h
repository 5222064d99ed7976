// The operations of the polygon library. Few pages need it, and it brings the whole shared C++ library along, so it is
// loaded when it is first needed. All throw std::exception for what the library refuses.
#pragma once

#include <polyclipping/clipper.hpp>
#include <vector>

#include "bse/system/lazy_library.h"

namespace REN {

// The library resizes the vectors that it is given, so their memory comes from the `new` that it is bound to.
template <class T>
struct SClipperAllocator {
  using value_type = T;
  SClipperAllocator() = default;
  template <class Other>
  SClipperAllocator(const SClipperAllocator<Other>&) {}
  bool operator==(const SClipperAllocator&) const = default;

  T* allocate(size_t count);
  void deallocate(T* block, size_t);
};

using CPolygon = std::vector<ClipperLib::IntPoint, SClipperAllocator<ClipperLib::IntPoint>>;
using CPolygons = std::vector<CPolygon, SClipperAllocator<CPolygon>>;

class CClipperLibrary : BSE::CLazyLibrary {
public:
  // Throws an error object when the library is not installed.
  static const CClipperLibrary& Get();

  [[nodiscard]] bool Intersect(const CPolygons& a, ClipperLib::PolyFillType fillA, const CPolygons& b,
                               ClipperLib::PolyFillType fillB, CPolygons& result) const;
  // Bounds the area of the polygons by outlines that don't cross.
  void Simplify(const CPolygons& polygons, CPolygons& result, ClipperLib::PolyFillType fill) const;
  void Grow(CPolygons& polygons, ClipperLib::JoinType join, double distance) const;

private:
  template <class T>
  friend struct SClipperAllocator;

  CClipperLibrary();

  void* (*const m_new)(size_t);
  void (*const m_delete)(void*);
};

inline const CClipperLibrary& Clipper() { return CClipperLibrary::Get(); }

template <class T>
T* SClipperAllocator<T>::allocate(size_t count) {
  return static_cast<T*>(Clipper().m_new(count * sizeof(T)));
}

template <class T>
void SClipperAllocator<T>::deallocate(T* block, size_t) {
  Clipper().m_delete(block);
}

}  // namespace REN
