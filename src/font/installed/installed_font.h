// One face of a font file that is installed on the machine or built into the library, with what is known of its looks.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "bse/object.h"
#include "bse/text/string.h"
#include "font/base/font_data.h"
#include "font/installed/font_characteristics.h"

namespace BSE {
class IErrorContext;
}

namespace TTF {
class COffsetTable;
}

namespace PDF {

// The component that the traces about installed fonts name.
inline constexpr char FontCollectionTrace[] = "Font Collection";

class CInstalledFont : public BSE::CThreadSafeObject, public CFontCharacteristics {
public:
  CInstalledFont() = default;
  // Reads the face whose table directory lies at an offset of a font file: 0 unless that is a collection. Without a
  // path it keeps the bytes. The result has no name when the face can't be used.
  CInstalledFont(const FONT::CFontData& file, const std::string& path, uint32_t offset);

  // The font file, mapped into memory; empty when it can't be opened.
  FONT::CFontData GetData() const;

  std::string Path;         // empty when the program is in memory
  FONT::CFontData Program;  // empty when it is in a file
  BSE::CWString Family, Style;
  BSE::CWString Name;  // under which it is registered; also picks the face in a collection
  std::vector<BSE::CWString> Aliases;
  bool IsVariableSubstitute = false;  // made for one font of a document: its glyph numbers are the codes of that

private:
  void ReadTables(const TTF::COffsetTable& tables, const char* source);
  void SetFamilyClass(int16_t familyClass);
};

using CInstalledFontPtr = BSE::CObjectPtr<CInstalledFont>;

// The font's file, or else a copy of its program. Invalid when the file can't be opened; null when it has neither.
BSE::CObjectPtr<BSE::IStream> OpenInstalledFontStream(const CInstalledFont& font, BSE::IErrorContext* context);

}  // namespace PDF
