/*
 * Decodes the glyph at the cursor of the table's bytes into fields, and writes such fields back as
 * bytes. Parse empties the fields, reads the header and goes on to an outline or to components by
 * the number of contours. Serialize branches on the same number, so it must agree with what the
 * vectors hold. Both work from the cursor, which has to stand at the start of a glyph beforehand.
 * The free functions answer simple questions from a glyph's bytes alone, without the cursor or the
 * fields.
 */
#include "font/truetype/glyf.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "font/truetype/ttf.h"

namespace TTF {

namespace {

constexpr int MaxRepeat = 255;
constexpr int KeptFlags = 0xC1;  // those of a point that say nothing about how it is stored

}  // namespace

int GetContourCount(FONT::CBytes glyph) {
  return glyph.size() < CGlyf::HeaderSize ? 0 : int16_t(BSE::GetUInt16(glyph.data()));
}

std::optional<SBox> GetGlyphBox(FONT::CBytes glyph) {
  // A count other than 0 also proves that the 10 bytes of the header are there, so the four fields
  // can be read.
  if (!GetContourCount(glyph)) return std::nullopt;
  const auto get = [&](int field) { return int16_t(BSE::GetUInt16(&glyph[2 * field])); };
  return SBox{get(1), get(2), get(3), get(4)};
}

std::vector<size_t> FindComponents(FONT::CBytes glyph) {
  std::vector<size_t> places;
  bool hasMore = GetContourCount(glyph) < 0;
  for (size_t at = CGlyf::HeaderSize; hasMore && at + 4 <= glyph.size();) {
    const int flags = BSE::GetUInt16(&glyph[at]);
    places.push_back(at + 2);
    // Flags and glyph number take 4 bytes, the arguments 4 or 2, the matrix up to 8: words with
    // two scales make 8 + 4 = 12.
    at += flags & CGlyf::ArgsAreWords ? 8 : 6;
    at += flags & CGlyf::HasScale ? 2 : flags & CGlyf::HasXYScale ? 4 : flags & CGlyf::HasTwoByTwo ? 8 : 0;
    hasMore = flags & CGlyf::MoreComponents;
  }
  return places;
}

FONT::CBytes TrimGlyph(FONT::CBytes glyph) {
  while (!glyph.empty() && !glyph.back()) glyph = glyph.first(glyph.size() - 1);
  return glyph;
}

void CGlyf::ClearGlyph() {
  numberOfContours = xMin = yMin = xMax = yMax = 0;
  endPtsOfContours.clear();
  instructions.clear();
  flags.clear();
  x.clear();
  y.clear();
  components.clear();
}

bool CGlyf::Parse(CTTF* font) {
  ClearGlyph();
  // No bytes left means an empty glyph, which is no error. The test also keeps the subtraction
  // below from wrapping.
  if (position >= GetLength()) return true;
  if (GetLength() - position < HeaderSize) return false;
  numberOfContours = ReadInt16();
  for (int16_t* field : {&xMin, &yMin, &xMax, &yMax}) *field = ReadInt16();
  if (numberOfContours > 0 && numberOfContours > font->maxp.maxContours) {
    BSE::Trace("E", "TTF", "numberOfContours > maxContours.");
    font->maxp.maxContours = uint16_t(numberOfContours);
    font->maxp.MarkChanged();
    font->repaired = true;
  }
  const bool sound =
      numberOfContours == -1 ? ParseComponents() : numberOfContours >= 0 && (!numberOfContours || ParseSimple());
  if (numberOfContours < -1) BSE::Trace("E", "TTF", "Invalid numberOfContours.");
  // The vectors may still hold what was read before the damage. Serialize goes by this count and
  // then writes no outline.
  if (!sound) numberOfContours = 0;
  return sound;
}

void CGlyf::ReadInstructions() {
  const uint16_t length = ReadUInt16();
  if (position > GetLength() || length > GetLength() - position) {
    BSE::Trace("I", "TTF", "Instruction length exceeds table length.");
    return;
  }
  instructions.assign(GetData() + position, GetData() + position + length);
  position += length;
}

bool CGlyf::ParseComponents() {
  uint16_t all = 0, more = MoreComponents;
  while (more && position < GetLength()) {
    SComponent& c = components.emplace_back();
    c.flags = ReadUInt16();
    c.glyphIndex = ReadUInt16();
    all |= c.flags;
    more = c.flags & MoreComponents;
    // Numbers of points are unsigned, offsets are not.
    const bool isOffset = c.flags & ArgsAreXYValues;
    // The byte 200 is -56 as an offset and 200 as the number of a point.
    for (int16_t* argument : {&c.dx, &c.dy})
      *argument = c.flags & ArgsAreWords ? ReadInt16() : isOffset ? int8_t(GetByte()) : GetByte();
    if (c.flags & HasScale) {
      c.a = c.d = ReadInt16();
    } else if (c.flags & HasXYScale) {
      c.a = ReadInt16();
      c.d = ReadInt16();
    } else if (c.flags & HasTwoByTwo) {
      for (int16_t* field : {&c.a, &c.b, &c.c, &c.d}) *field = ReadInt16();
    }
  }
  // The flag counts on whichever component it stands; the instructions follow the last one.
  if (all & HasInstructions) ReadInstructions();
  return true;
}

bool CGlyf::ParseSimple() {
  endPtsOfContours.resize(numberOfContours);
  uint16_t last = 0;
  for (uint16_t& end : endPtsOfContours) {
    end = ReadUInt16();
    if (end < last) {
      BSE::Trace("E", "TTF", "Invalid end points.");
      return false;
    }
    last = end;
  }
  ReadInstructions();
  // The last end is the number of the last point, counted from 0: ends of 3 and 7 make 8 points.
  const size_t count = size_t(last) + 1;
  flags.reserve(count);
  while (flags.size() < count) {
    const uint8_t flag = GetByte();
    size_t repeats = flag & Repeat ? GetByte() : 0;
    // Tested before the insertion, so that flags ends with exactly count entries, which
    // readCoordinates relies on.
    if (flags.size() + 1 + repeats > count) {
      BSE::Trace("E", "TTF", "Invalid repeat count");
      return false;
    }
    flags.insert(flags.end(), repeats + 1, flag);
  }
  auto readCoordinates = [&](std::vector<int16_t>& values, int isShort, int isSame) {
    values.resize(count);
    int value = 0;
    for (size_t i = 0; i < count; ++i) {
      // A short step is one byte, with its sign in the other flag: 10 is +10 with it and -10
      // without. For a long step that flag means no change, and no bytes are read.
      if (flags[i] & isShort)
        value += flags[i] & isSame ? GetByte() : -int(GetByte());
      else if (!(flags[i] & isSame))
        value += ReadInt16();
      values[i] = int16_t(value);
    }
  };
  readCoordinates(x, XShort, XSame);
  readCoordinates(y, YShort, YSame);
  return true;
}

bool CGlyf::Serialize(CTTF*) {
  const uint32_t length = GetLength();
  if (numberOfContours < 0) {
    if (components.empty()) return true;
    // Room for the longest case: 16 bytes for a component with its matrix, and 15 for the header,
    // the length of the instructions and the padding. What is not needed is cut off at the end.
    SetLength(std::max<uint32_t>(length, uint32_t(position + 16 * components.size() + instructions.size() + 15)));
    SerializeComponents();
  } else if (numberOfContours > 0) {
    SetLength(std::max<uint32_t>(
        length, uint32_t(position + instructions.size() + 2 * numberOfContours + 12 + 5 * x.size() + 3)));
    SerializeSimple();
  }
  while (position % 4) {
    if (position >= GetLength()) SetLength(position + 1);
    PutByte(0);
  }
  SetLength(std::max(length, position));
  return true;
}

void CGlyf::SerializeComponents() {
  WriteUInt16(0xFFFF);
  for (int16_t field : {xMin, yMin, xMax, yMax}) WriteUInt16(uint16_t(field));
  for (const SComponent& c : components) {
    const bool last = &c == &components.back();
    // Whichever form a matrix was read in, it goes out as four values, or not at all when it
    // changes nothing.
    const bool scaled = c.a != One || c.b || c.c || c.d != One;
    int f = (c.flags & (UseMyMetrics | OverlapCompound | ArgsAreXYValues)) | ArgsAreWords;
    if (!last)
      f |= MoreComponents;
    else if (!instructions.empty())
      f |= HasInstructions;
    if (scaled) f |= HasTwoByTwo;
    for (int field : {f, int(c.glyphIndex), int(c.dx), int(c.dy)}) WriteUInt16(uint16_t(field));
    if (scaled)
      for (int16_t field : {c.a, c.b, c.c, c.d}) WriteUInt16(uint16_t(field));
  }
  if (instructions.empty()) return;
  WriteUInt16(uint16_t(instructions.size()));
  for (uint8_t byte : instructions) PutByte(byte);
}

void CGlyf::SerializeSimple() {
  WriteUInt16(uint16_t(numberOfContours));
  for (int16_t field : {xMin, yMin, xMax, yMax}) WriteUInt16(uint16_t(field));
  for (uint16_t end : endPtsOfContours) WriteUInt16(end);
  WriteUInt16(uint16_t(instructions.size()));
  for (uint8_t byte : instructions) PutByte(byte);

  const size_t count = x.size();
  flags.resize(count);
  // A step of 0 takes no byte, one of up to 255 either way takes one, others two: -7 gives
  // isShort, 7 both flags, 300 neither.
  auto getFlag = [](int delta, int isShort, int isSame) {
    return delta == 0 ? isSame : delta < -255 || delta > 255 ? 0 : delta > 0 ? isShort | isSame : isShort;
  };
  for (size_t i = 0; i < count; ++i) {
    const int dx = x[i] - (i ? x[i - 1] : 0), dy = y[i] - (i ? y[i - 1] : 0);
    flags[i] = uint8_t((flags[i] & KeptFlags) | getFlag(dx, XShort, XSame) | getFlag(dy, YShort, YSame));
  }
  for (size_t i = 0; i < count;) {
    size_t run = 1;
    while (i + run < count && run <= MaxRepeat && flags[i + run] == flags[i]) ++run;
    // A repeated flag takes two bytes, so it pays from three on: a run of 5 is the flag and a 4.
    // Runs end at 256, which keeps run - 1 within a byte.
    if (run > 2) {
      PutByte(flags[i] | Repeat);
      PutByte(uint8_t(run - 1));
    } else {
      run = 1;
      PutByte(flags[i]);
    }
    i += run;
  }
  auto writeCoordinates = [&](const std::vector<int16_t>& values, int isShort) {
    int last = 0;
    for (size_t i = 0; i < count; ++i) {
      // A step too large for 16 bits wraps, and wraps back in ParseSimple: from -20000 to 20000 it
      // is stored as -25536, and -45536 cut to 16 bits is 20000 again.
      const int delta = values[i] - last;
      last = values[i];
      if (flags[i] & isShort)
        PutByte(uint8_t(std::abs(delta)));
      else if (delta)
        WriteUInt16(uint16_t(delta));
    }
  };
  writeCoordinates(x, XShort);
  writeCoordinates(y, YShort);
}

void CGlyf::Assign(CGlyf& other) {
  // Cleared first, so that the swaps hand empty fields to the other table. The cursors and bytes
  // of both tables stay as they are.
  ClearGlyph();
  std::swap(numberOfContours, other.numberOfContours);
  std::swap(xMin, other.xMin);
  std::swap(yMin, other.yMin);
  std::swap(xMax, other.xMax);
  std::swap(yMax, other.yMax);
  endPtsOfContours.swap(other.endPtsOfContours);
  instructions.swap(other.instructions);
  flags.swap(other.flags);
  x.swap(other.x);
  y.swap(other.y);
  components.swap(other.components);
}

}  // namespace TTF
