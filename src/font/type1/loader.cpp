// From the dictionary that a font program has defined to the font's fields.
#include <algorithm>
#include <cstring>

#include "bse/system/trace.h"
#include "font/cff/operators.h"
#include "font/type1/cipher.h"
#include "font/type1/pfb.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"
#include "pdf/object/values.h"

namespace PFB {

namespace {

using PDF::CObjectPtr;

// Of all glyphs and subroutines: a program can store one string any number of times.
constexpr size_t MaxProgramsSize = 64 << 20;

// Anything but an array leaves the defaults in `values` alone; an array overwrites all N.
template <int N>
void GetReals(const CObjectPtr& array, double (&values)[N]) {
  if (!array->IsArray()) return;
  for (int i = 0; i < N; ++i) values[i] = array[i]->GetRealValue();
}

// An array replaces the defaults even when it is empty, and elements beyond the N-th are dropped:
// StemSnapH keeps 12 of 40 numbers.
template <int N>
void GetReals(const CObjectPtr& array, FONT::SNumbers<N>& values) {
  if (!array->IsArray()) return;
  values.Clear();
  for (int i = 0; i < std::min(array->GetSize(), N); ++i) values.Add(array[i]->GetRealValue());
}

// Of a multiple-master font: the value of one master from each element, or the font's own values.
template <int N>
void GetMasterReals(const CObjectPtr& array, int master, const FONT::SNumbers<N>& fontValues,
                    FONT::SNumbers<N>& values) {
  // For [[-10 -12] [0 5]] master 1 gets -12 and 5; without an array the master repeats the font's
  // values.
  values = fontValues;
  if (!array->IsArray()) return;
  values.Clear();
  for (int i = 0; i < std::min(array->GetSize(), N); ++i) values.Add(array[i][master]->GetRealValue());
}

}  // namespace

// The order matters: Private comes before CharStrings because its lenIV decides how glyph programs
// are decrypted, and Blend comes last because masters fall back on the font's own values. A null
// dictionary leaves an empty font.
void CPFB::Load(const PDF::CObject* dictionary) {
  // These two describe the file and not the dictionary, so they have to outlast Reset, which
  // replaces the whole object, arena included.
  const bool wasPFB = readAsPFB, wasHex = eexecHex;
  Reset();
  readAsPFB = wasPFB;
  eexecHex = wasHex;
  if (!dictionary) return;
  const PDF::CObject& font = *dictionary;

  FontName = InternName(font["FontName"]->GetName());
  const CObjectPtr encoding = font["Encoding"];
  // Codes past the array's end, and elements without a name, keep the "" from the constructor.
  if (encoding->IsArray())
    for (int code = 0; code < std::min(encoding->GetSize(), 256); ++code)
      if (const char* name = encoding[code]->GetName()) Encoding[code] = InternName(name);
  PaintType = GetInteger(font["PaintType"], PaintType);
  FontType = GetInteger(font["FontType"], FontType);
  GetReals(font["FontMatrix"], FontMatrix);
  GetReals(font["FontBBox"], FontBBox);
  UniqueID = GetInteger(font["UniqueID"], UniqueID);
  StrokeWidth = GetReal(font["StrokeWidth"], StrokeWidth);
  FID = GetInteger(font["FID"], FID);

  const CObjectPtr info = font["FontInfo"];
  if (info->IsDictionary()) LoadInfo(*info);

  const CObjectPtr privateDict = font["Private"], charStrings = font["CharStrings"], blend = font["Blend"];
  if (privateDict->IsDictionary()) LoadPrivate(*privateDict);
  if (charStrings->IsDictionary()) LoadCharStrings(*charStrings);
  // An instance of a multiple-master font may have lost everything about its masters but their weights.
  if (const CObjectPtr weights = font["WeightVector"]; weights->IsArray() && weights->GetSize() <= MaxMasters)
    for (int i = 0; i < weights->GetSize(); ++i) WeightVector.push_back(weights[i]->GetRealValue());
  if (blend->IsDictionary()) LoadBlend(font);
}

void CPFB::LoadInfo(const PDF::CObject& info) {
  // An empty text ends up as null, since InternString gives that for no bytes.
  auto getText = [&](const char* key) { return InternString(info[key]->GetStringValue().GetView()); };
  version = getText("version");
  Notice = getText("Notice");
  Copyright = getText("Copyright");
  FullName = getText("FullName");
  FamilyName = getText("FamilyName");
  Weight = getText("Weight");
  ItalicAngle = info["ItalicAngle"]->GetRealValue();
  isFixedPitch = info["isFixedPitch"]->GetBooleanValue();
  UnderlinePosition = info["UnderlinePosition"]->GetRealValue();
  UnderlineThickness = info["UnderlineThickness"]->GetRealValue();
}

void CPFB::LoadPrivate(const PDF::CObject& dict) {
  // Read first, as Decrypt uses it for each subroutine below and for the glyphs later.
  lenIV = GetInteger(dict["lenIV"], lenIV);
  const CObjectPtr subrs = dict["Subrs"];
  if (subrs->IsArray()) {
    // callsubr finds a subroutine by its index, so one that can't be decrypted keeps its place as
    // an empty entry.
    Subrs.resize(subrs->GetSize());
    for (size_t i = 0; i < Subrs.size(); ++i) {
      const PDF::CString& bytes = subrs[int(i)]->GetStringValue();
      Subrs[i] = Decrypt({bytes.GetData(), size_t(bytes.GetLength())});
    }
  }
  // Falls back on the value from the font dictionary, which Load has taken before.
  UniqueID = GetInteger(dict["UniqueID"], UniqueID);
  GetReals(dict["BlueValues"], BlueValues);
  GetReals(dict["OtherBlues"], OtherBlues);
  GetReals(dict["FamilyBlues"], FamilyBlues);
  GetReals(dict["FamilyOtherBlues"], FamilyOtherBlues);
  BlueScale = GetReal(dict["BlueScale"], BlueScale);
  BlueShift = GetInteger(dict["BlueShift"], BlueShift);
  BlueFuzz = GetInteger(dict["BlueFuzz"], BlueFuzz);
  // The value is wrapped in an array, as in [80], and its first element counts.
  StdHW = dict["StdHW"][0]->GetRealValue();
  StdVW = dict["StdVW"][0]->GetRealValue();
  GetReals(dict["StemSnapH"], StemSnapH);
  GetReals(dict["StemSnapV"], StemSnapV);
  ForceBold = dict["ForceBold"]->GetBooleanValue();
  LanguageGroup = GetInteger(dict["LanguageGroup"], LanguageGroup);
  ExpansionFactor = GetReal(dict["ExpansionFactor"], ExpansionFactor);
}

// Glyph 0 is .notdef wherever the dictionary has it; the others follow in the order of iteration.
// Its slot is made first and filled when the name turns up, so no index shifts.
void CPFB::LoadCharStrings(const PDF::CObject& dict) {
  // One more than the entries, for a dictionary without .notdef.
  glyphs.reserve(dict.GetSize() + 1);
  glyphs.push_back({NotDefName, {}});
  bool hasNotDef = false;
  for (int i = dict.GetBegin(); i != dict.GetEnd(); i = dict.GetNext(i)) {
    const CObjectPtr value = dict.GetValue(i);
    const PDF::CString& bytes = value->GetStringValue();
    const FONT::CBytes program = Decrypt({bytes.GetData(), size_t(bytes.GetLength())});
    const char* name = dict.GetKey(i);
    if (strcmp(name, NotDefName) == 0) {
      glyphs[0].program = program;
      hasNotDef = true;
    } else {
      glyphs.push_back({InternName(name), program});
    }
  }
  if (hasNotDef) return;
  // Static because the glyph keeps a view of these bytes, not a copy in the arena.
  static constexpr unsigned char EndChar[] = {CFF::Op::EndChar};
  glyphs[0].program = EndChar;
  BSE::Trace("D", "PFB", ".notdef glyph is missing");
}

FONT::CBytes CPFB::Decrypt(FONT::CBytes stored) {
  // The total never exceeds the limit, so the subtraction can't wrap. Stored sizes count, lead
  // bytes included. A program that no longer fits becomes empty, while a smaller one after it may
  // still be taken.
  if (stored.size() > MaxProgramsSize - m_programsSize) return {};
  m_programsSize += stored.size();
  // A negative lenIV means that programs are stored unencrypted; at 0 they are encrypted but have
  // no lead.
  if (lenIV < 0) return InternProgram(stored);
  // Nothing would be left after the lead. With lenIV 4, a string of 4 bytes gives an empty program
  // and one of 10 bytes gives 6.
  if (size_t(lenIV) >= stored.size()) return {};
  // Each program is encrypted on its own, so the key starts anew.
  CCipher cipher(CCipher::ProgramKey);
  // The results are dropped, but the key has to pass over these bytes.
  for (int i = 0; i < lenIV; ++i) cipher.Decrypt(stored[i]);
  const size_t size = stored.size() - lenIV;
  unsigned char* program = m_arena->Allocate(size);
  cipher.Decrypt(stored.data() + lenIV, size, program);
  return {program, size};
}

// The number of masters comes from BlendDesignPositions. Too many leave the font without masters
// or axes, though with any WeightVector that Load has already taken.
void CPFB::LoadBlend(const PDF::CObject& font) {
  const CObjectPtr info = font["FontInfo"], design = font["DesignVector"];
  const CObjectPtr axes = info["BlendAxisTypes"], positions = info["BlendDesignPositions"];
  const CObjectPtr map = info["BlendDesignMap"];
  ForceBoldThreshold = font["Private"]["ForceBoldThreshold"]->GetRealValue();
  const int masterCount = positions->GetSize();
  if (masterCount > MaxMasters) return BSE::Trace("E", "PFB", "Too many masters");

  axisCount = std::min(axes->GetSize(), MaxAxes);
  for (int i = 0; i < axisCount; ++i) {
    BlendAxisTypes.push_back(InternName(axes[i]->GetName()));
    DesignVector[i] = design[i]->GetRealValue();
    // Just the first two pairs of an axis are taken: [[200 0] [900 1]] is appended as 200, 0, 900,
    // 1.
    for (int pair : {0, 1})
      for (int side : {0, 1}) BlendDesignMap.push_back(map[i][pair][side]->GetRealValue());
  }
  // All are made at once, as LoadMaster fills them by index.
  masters = std::vector<CPFB>(masterCount);
  for (int number = 0; number < masterCount; ++number) {
    // Row after row: with 2 axes, axis 1 of master 3 is at 3 * 2 + 1 = 7.
    for (int i = 0; i < axisCount; ++i) BlendDesignPositions.push_back(positions[number][i]->GetRealValue());
    LoadMaster(*font["Blend"], number);
  }
}

// Each value of the Blend dictionary is an array with an element for each master.
void CPFB::LoadMaster(const PDF::CObject& blend, int number) {
  CPFB& master = masters[number];
  const CObjectPtr boxes = blend["FontBBox"], info = blend["FontInfo"], hints = blend["Private"];
  // The box is grouped by edge and then by master: [[-1 -2] [-3 -4] [500 600] [700 800]] gives
  // master 1 the box -2, -4, 600, 800.
  for (int i = 0; i < 4; ++i) master.FontBBox[i] = boxes->IsArray() ? boxes[i][number]->GetRealValue() : FontBBox[i];
  auto getInfo = [&](const char* key, double own) {
    return info->IsDictionary() ? info[key][number]->GetRealValue() : own;
  };
  master.ItalicAngle = getInfo("ItalicAngle", ItalicAngle);
  master.UnderlinePosition = getInfo("UnderlinePosition", UnderlinePosition);
  master.UnderlineThickness = getInfo("UnderlineThickness", UnderlineThickness);
  if (!hints->IsDictionary()) return;

  GetMasterReals(hints["BlueValues"], number, BlueValues, master.BlueValues);
  GetMasterReals(hints["OtherBlues"], number, OtherBlues, master.OtherBlues);
  GetMasterReals(hints["FamilyBlues"], number, FamilyBlues, master.FamilyBlues);
  GetMasterReals(hints["FamilyOtherBlues"], number, FamilyOtherBlues, master.FamilyOtherBlues);
  GetMasterReals(hints["StemSnapH"], number, StemSnapH, master.StemSnapH);
  GetMasterReals(hints["StemSnapV"], number, StemSnapV, master.StemSnapV);
  master.BlueScale = GetReal(hints["BlueScale"][number], BlueScale);
  master.BlueShift = GetInteger(hints["BlueShift"][number], BlueShift);
  master.BlueFuzz = GetInteger(hints["BlueFuzz"][number], BlueFuzz);
  master.ForceBold = PDF::GetBoolean(hints["ForceBold"][number], ForceBold);
  // Here the array of masters is nested in the outer array, so [[80 120]] gives master 1 the value
  // 120.
  master.StdHW = GetReal(hints["StdHW"][0][number], StdHW);
  master.StdVW = GetReal(hints["StdVW"][0][number], StdVW);
}

}  // namespace PFB
