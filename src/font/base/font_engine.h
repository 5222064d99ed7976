// An instance of FreeType, whose memory comes from the library's own heap. It and its faces belong to one thread at a
// time.
#pragma once

struct FT_LibraryRec_;

namespace FONT {

class CFontEngine {
public:
  CFontEngine() = default;
  // Closes the faces that are still open.
  ~CFontEngine();
  CFontEngine(const CFontEngine&) = delete;
  CFontEngine& operator=(const CFontEngine&) = delete;

  // Starts it on the first call. Null when that fails.
  FT_LibraryRec_* Get();

private:
  FT_LibraryRec_* m_library = nullptr;
};

}  // namespace FONT
