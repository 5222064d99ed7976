// One face of a font file that is installed on the machine or built into the library, with what is known of its looks.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "bse/object.h"
#include "bse/string.h"
#include "font/font_data.h"

namespace BSE {
class IErrorContext;
}

namespace PDF {

class CFont;

// By these a substitute is compared with what a document asks for. Metrics are in 1/1000 em; 0 means unknown.
struct CFontCharacteristics {
  uint32_t CodePageRange1 = 0, CodePageRange2 = 0;  // as in the OS/2 table
  double Ascent = 0, Descent = 0, XHeight = 0, CapHeight = 0;
  double AvgWidth = 600;
  double Weight = 400;
  double ItalicAngle = 0;
  bool IsBold = false, IsItalic = false, IsFixedPitch = false, IsSerif = false, IsScript = false, IsSymbolic = false;
  bool HasOldstyleClass = false, HasOtherClass = false;

  // What a font of a document asks for. Nothing for a null font.
  void SetFromFont(const CFont* font);
  bool HasCodePages(const CFontCharacteristics& requested) const;
  // How far this face is from what is asked for; 65000 and more means that it only serves when there is no other.
  double GetDistance(const CFontCharacteristics& requested) const;
};

class CInstalledFont : public BSE::CThreadSafeObject, public CFontCharacteristics {
public:
  CInstalledFont() = default;
  // Reads a face of a font file: the named one of a collection, or the first. The result has no name when the file
  // can't be used.
  CInstalledFont(const FONT::CFontData& file, const std::string& path, const BSE::WChar* faceName);

  // The font file, mapped into memory; empty when it can't be opened.
  FONT::CFontData GetData() const;
  // The same as a stream; null then.
  BSE::CObjectPtr<BSE::IStream> OpenStream(BSE::IErrorContext* context) const;
  bool IsUsable() const { return !Path.empty() || Program; }

  std::string Path;         // empty when the program is in memory
  FONT::CFontData Program;  // empty when it is in a file
  BSE::CWString Family, Style;
  BSE::CWString Name;  // under which it is registered; also picks the face in a collection
  std::vector<BSE::CWString> Aliases;
  bool IsVariableSubstitute = false;  // made for one font of a document
};

using CInstalledFontPtr = BSE::CObjectPtr<CInstalledFont>;

}  // namespace PDF
