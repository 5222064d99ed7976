// The glyphs of a TrueType font. The table's bytes are all of them; the fields hold one at a time, decoded at the
// cursor.
#pragma once

#include <cstdint>
#include <vector>

#include "font/truetype/tables.h"

namespace TTF {

class CGlyf : public CTable {
public:
  enum EPointFlag : uint8_t { OnCurve = 0x01, XShort = 0x02, YShort = 0x04, Repeat = 0x08, XSame = 0x10, YSame = 0x20 };
  enum EComponentFlag : uint16_t {
    ArgsAreWords = 0x0001,
    ArgsAreXYValues = 0x0002,
    HasScale = 0x0008,
    MoreComponents = 0x0020,
    HasXYScale = 0x0040,
    HasTwoByTwo = 0x0080,
    HasInstructions = 0x0100,
    UseMyMetrics = 0x0200,
    OverlapCompound = 0x0400
  };
  static constexpr uint32_t HeaderSize = 10;  // of a glyph: the number of contours and the box
  static constexpr int16_t One = 0x4000;      // in the matrix of a component

  struct SComponent {
    uint16_t flags = 0, glyphIndex = 0;
    int16_t a = One, b = 0, c = 0, d = One;
    int16_t dx = 0, dy = 0;  // point numbers (unsigned) without ArgsAreXYValues
  };

  // Decodes the glyph at the cursor. False when it is damaged; it then has no contours.
  bool Parse(CTTF* font) override;
  // Writes the glyph at the cursor, which ends up behind it at a multiple of 4. The table grows as needed.
  bool Serialize(CTTF* font) override;
  // Takes over the other table's decoded glyph and leaves that without one.
  void Assign(CGlyf& other);

  bool IsComposite() const { return numberOfContours < 0; }

  int16_t numberOfContours = 0;  // -1 for composites
  int16_t xMin = 0, yMin = 0, xMax = 0, yMax = 0;
  std::vector<uint16_t> endPtsOfContours;
  std::vector<uint8_t> instructions;
  std::vector<uint8_t> flags;  // bit 0: on the curve
  std::vector<int16_t> x, y;   // absolute
  std::vector<SComponent> components;

private:
  void ClearGlyph();
  bool ParseComponents();
  bool ParseSimple();
  void ReadInstructions();
  void SerializeComponents();
  void SerializeSimple();
};

// What the data of a glyph tell without being decoded. The first two are 0 and nothing for an empty glyph.
int GetContourCount(FONT::CBytes glyph);
std::optional<SBox> GetGlyphBox(FONT::CBytes glyph);
// Where the glyph number of each component of a composite glyph stands; none for other glyphs.
std::vector<size_t> FindComponents(FONT::CBytes glyph);
// The data of a glyph without the zeros at their end, which may or may not be padding.
FONT::CBytes TrimGlyph(FONT::CBytes glyph);

struct SComposite {
  std::vector<CGlyf::SComponent> components;
  std::vector<uint8_t> instructions;
};

}  // namespace TTF
