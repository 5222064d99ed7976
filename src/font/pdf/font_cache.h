// What a document keeps of its fonts: one object for each font dictionary, descriptor and embedded program.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "font/pdf/font_base.h"

namespace PDF {

class CFont;

class CFontCache : public BSE::CObject {
public:
  enum EKind { Fonts, Descriptors, FontFiles, KindCount };  // each may hold those of the kinds after it

  // The document's cache, made by the first call.
  static CFontCache* Get(CDocument* document);
  // A key that is the same for the same numbered object, and for direct objects that are equal.
  static std::string MakeKey(const PDF::CObject& object);

  // The object of a key; `make` is called for it when there is none yet, and may answer null.
  template <class T, class Make>
  T* FindOrMake(EKind kind, const std::string& key, Make make) {
    if (CFontBase* found = Find(kind, key)) return static_cast<T*>(found);
    T* made = make();
    if (made) m_entries[kind][key] = {made, ++m_clock};
    return made;
  }

  // Drops unchanged fonts that nobody else holds until at most `count` are left, those unused for longest first. Call
  // it only between pages: fonts are handed out without a reference of their own.
  void Trim(size_t count);
  std::vector<CFont*> GetFonts() const;
  size_t GetCount(EKind kind) const { return m_entries[kind].size(); }
  // Bytes of all embedded programs that have been read.
  size_t GetProgramBytes() const;

private:
  struct SEntry {
    BSE::CObjectPtr<CFontBase> object;
    uint64_t lastUse;
  };

  CFontBase* Find(EKind kind, const std::string& key);
  void Trim(EKind kind, size_t count);

  std::unordered_map<std::string, SEntry> m_entries[KindCount];
  uint64_t m_clock = 0;
};

}  // namespace PDF
