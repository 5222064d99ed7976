/*
 * Calls the polygon library through functions looked up by their linker names, so the program
 * needs no link to it. Each operation finds its functions at its first call and keeps them in
 * static variables. Clipping and growing build a library object in local storage, add the paths
 * and execute; simplifying is a single free function. The polygon vectors are handed over by
 * address as if they were the library's own types.
 */
#include "render/path/clipper_library.h"

#include <dlfcn.h>

namespace REN {
namespace {

// The library reads and resizes our vectors as its own, so the allocator must not add to their
// size.
static_assert(sizeof(CPolygons) == sizeof(ClipperLib::Paths) && sizeof(CPolygon) == sizeof(ClipperLib::Path));

// An object of one of the library's classes, made and destroyed by the functions that were looked up.
template <class T>
class CClipperObject {
public:
  // The function's type is deduced from the arguments, so these must have exactly the types of the
  // library's parameters; an int in place of a double would be passed wrongly.
  template <class... Arguments>
  CClipperObject(void* construct, void* destroy, Arguments... arguments)
      : m_destroy(reinterpret_cast<void (*)(void*)>(destroy)) {
    reinterpret_cast<void (*)(void*, Arguments...)>(construct)(m_bytes, arguments...);
  }
  ~CClipperObject() { m_destroy(m_bytes); }
  CClipperObject(const CClipperObject&) = delete;

  T* Get() { return reinterpret_cast<T*>(m_bytes); }

private:
  void (*const m_destroy)(void*);
  // Raw bytes, so that the compiler emits no constructor or destructor call of T, which would have
  // to be linked.
  alignas(T) unsigned char m_bytes[sizeof(T)];
};

// A member function takes its object first, and a reference is passed as a pointer.
template <class Result = void, class... Arguments>
Result CallClipper(void* function, Arguments... arguments) {
  return reinterpret_cast<Result (*)(Arguments...)>(function)(arguments...);
}

// The program's own definition of a function goes before that of a library.
template <class Function>
Function* PreferProgram(const char* name, void* ofLibrary) {
  // Blocks pass between the program and the library, so both must use the same pair of new and
  // delete.
  void* const own = dlsym(RTLD_DEFAULT, name);
  return reinterpret_cast<Function*>(own ? own : ofLibrary);
}

}  // namespace

// How the linker spells a vector of vectors of points, as the first argument of a member function and of a free one.
#define PATHS_OF_MEMBER "St6vectorIS1_INS_8IntPointESaIS2_EESaIS4_EE"
// The numbers are one lower than above because a free function has no class name for the linker's
// back references to count.
#define PATHS_OF_FUNCTION "St6vectorIS0_INS_8IntPointESaIS1_EESaIS3_EE"

CClipperLibrary::CClipperLibrary()
    : CLazyLibrary("libpolyclipping.so.22", "Clipper"),
      m_new(PreferProgram<void*(size_t)>("_Znwm", Find("_Znwm"))),
      m_delete(PreferProgram<void(void*)>("_ZdlPv", Find("_ZdlPv"))) {}

const CClipperLibrary& CClipperLibrary::Get() {
  // Built at the first call; if the constructor throws, the next call tries again.
  static const CClipperLibrary library;
  return library;
}

bool CClipperLibrary::Intersect(const CPolygons& a, ClipperLib::PolyFillType fillA, const CPolygons& b,
                                ClipperLib::PolyFillType fillB, CPolygons& result) const {
  static void* const construct = Find("_ZN10ClipperLib7ClipperC1Ei");
  static void* const destroy = Find("_ZN10ClipperLib7ClipperD1Ev");
  static void* const addPaths = Find("_ZN10ClipperLib11ClipperBase8AddPathsERK" PATHS_OF_MEMBER "NS_8PolyTypeEb");
  static void* const execute = Find(
      "_ZN10ClipperLib7Clipper7ExecuteENS_8ClipTypeERSt6vectorIS2_INS_8IntPointESaIS3_EESaIS5_EENS_12PolyFillTypeES9_");
  constexpr int NoOptions = 0;
  constexpr bool Closed = true;
  CClipperObject<ClipperLib::Clipper> clipper(construct, destroy, NoOptions);
  // AddPaths belongs to the base class, whose address may differ from the object's. The conversion
  // comes after construction, as it may depend on the finished object.
  ClipperLib::ClipperBase* const base = clipper.Get();
  CallClipper<bool>(addPaths, base, &a, ClipperLib::ptSubject, Closed);
  CallClipper<bool>(addPaths, base, &b, ClipperLib::ptClip, Closed);
  return CallClipper<bool>(execute, clipper.Get(), ClipperLib::ctIntersection, &result, fillA, fillB);
}

void CClipperLibrary::Simplify(const CPolygons& polygons, CPolygons& result, ClipperLib::PolyFillType fill) const {
  static void* const simplify = Find("_ZN10ClipperLib16SimplifyPolygonsERK" PATHS_OF_FUNCTION "RS5_NS_12PolyFillTypeE");
  CallClipper(simplify, &polygons, &result, fill);
}

void CClipperLibrary::Grow(CPolygons& polygons, ClipperLib::JoinType join, double distance) const {
  static void* const construct = Find("_ZN10ClipperLib13ClipperOffsetC1Edd");
  static void* const destroy = Find("_ZN10ClipperLib13ClipperOffsetD1Ev");
  static void* const addPaths =
      Find("_ZN10ClipperLib13ClipperOffset8AddPathsERK" PATHS_OF_MEMBER "NS_8JoinTypeENS_7EndTypeE");
  static void* const execute = Find("_ZN10ClipperLib13ClipperOffset7ExecuteER" PATHS_OF_MEMBER "d");
  constexpr double MiterLimit = 2, ArcTolerance = 0.25;
  CClipperObject<ClipperLib::ClipperOffset> offset(construct, destroy, MiterLimit, ArcTolerance);
  CallClipper(addPaths, offset.Get(), &polygons, join, ClipperLib::etClosedPolygon);
  // The paths were copied into the offset object by AddPaths, so the result may overwrite them. A
  // negative distance shrinks the polygons.
  CallClipper(execute, offset.Get(), &polygons, distance);
}

#undef PATHS_OF_MEMBER
#undef PATHS_OF_FUNCTION

}  // namespace REN
