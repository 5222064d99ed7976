// The faces of a TrueType or OpenType collection file (.ttc) and their names.
#pragma once

#include <cstdint>
#include <vector>

#include "bse/text/string.h"
#include "font/base/font_data.h"

namespace PDF {

class CTrueTypeCollection {
public:
  struct SEntry {
    uint32_t offset;  // of the face's table directory
    int index;        // among all faces of the file: FreeType's face index
    BSE::CWString name;
    std::vector<BSE::CWString> aliases;
  };

  static bool IsCollectionStream(FONT::CBytes start);
  // Lists the faces that have a name; none when the file is no collection.
  explicit CTrueTypeCollection(const FONT::CFontData& file);

  // The face of a name (blanks do not count), the first one for null; null when there is none.
  const SEntry* FindFace(const BSE::WChar* name) const;
  const std::vector<SEntry>& GetEntries() const { return m_entries; }

private:
  std::vector<SEntry> m_entries;
};

}  // namespace PDF
