// From the dictionary that a font program has defined to the font's fields.
#include <algorithm>
#include <cstring>

#include "bse/trace.h"
#include "font/cff/operators.h"
#include "font/type1/cipher.h"
#include "font/type1/pfb.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PFB {

namespace {

using PDF::CObjectPtr;

// Of all glyphs and subroutines: a program can store one string any number of times.
constexpr size_t MaxProgramsSize = 64 << 20;

int GetInteger(const CObjectPtr& value, int missing) { return value ? int(value->GetIntegerValue()) : missing; }
double GetReal(const CObjectPtr& value, double missing) { return value ? value->GetRealValue() : missing; }

template <int N>
void GetReals(const CObjectPtr& array, double (&values)[N]) {
  if (!array->IsArray()) return;
  for (int i = 0; i < N; ++i) values[i] = array[i]->GetRealValue();
}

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
  values = fontValues;
  if (!array->IsArray()) return;
  values.Clear();
  for (int i = 0; i < std::min(array->GetSize(), N); ++i) values.Add(array[i][master]->GetRealValue());
}

}  // namespace

void CPFB::Load(const PDF::CObject* pFont) {
  const bool wasPFB = readAsPFB, wasHex = eexecHex;
  Reset();
  readAsPFB = wasPFB;
  eexecHex = wasHex;
  if (!pFont) return;
  const PDF::CObject& font = *pFont;

  FontName = InternName(font["FontName"]->GetName());
  const CObjectPtr encoding = font["Encoding"];
  if (encoding->IsArray())
    for (int code = 0; code < std::min(encoding->GetSize(), 256); ++code)
      if (const char* name = encoding[code]->GetName()) Encoding[code] = InternName(name);
  PaintType = GetInteger(font["PaintType"], 0);
  FontType = GetInteger(font["FontType"], 1);
  GetReals(font["FontMatrix"], FontMatrix);
  GetReals(font["FontBBox"], FontBBox);
  UniqueID = GetInteger(font["UniqueID"], 0);
  StrokeWidth = GetReal(font["StrokeWidth"], 0);
  FID = GetInteger(font["FID"], 0);

  const CObjectPtr info = font["FontInfo"];
  if (info->IsDictionary()) {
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

  const CObjectPtr privateDict = font["Private"], charStrings = font["CharStrings"], blend = font["Blend"];
  if (privateDict->IsDictionary()) LoadPrivate(privateDict.Get());
  if (charStrings->IsDictionary()) LoadCharStrings(charStrings.Get());
  // An instance of a multiple-master font may have lost everything about its masters but their weights.
  if (const CObjectPtr weights = font["WeightVector"]; weights->IsArray() && weights->GetSize() <= MaxMasters)
    for (int i = 0; i < weights->GetSize(); ++i) WeightVector.push_back(weights[i]->GetRealValue());
  if (blend->IsDictionary()) LoadBlend(pFont, privateDict.Get(), blend.Get());
}

void CPFB::LoadPrivate(const PDF::CObject* pPrivate) {
  const PDF::CObject& dict = *pPrivate;
  lenIV = GetInteger(dict["lenIV"], 4);
  const CObjectPtr subrs = dict["Subrs"];
  if (subrs->IsArray()) {
    Subrs.resize(subrs->GetSize());
    for (size_t i = 0; i < Subrs.size(); ++i) {
      const PDF::CString& bytes = subrs[int(i)]->GetStringValue();
      Subrs[i] = Decrypt({bytes.GetData(), size_t(bytes.GetLength())});
    }
  }
  UniqueID = GetInteger(dict["UniqueID"], UniqueID);
  GetReals(dict["BlueValues"], BlueValues);
  GetReals(dict["OtherBlues"], OtherBlues);
  GetReals(dict["FamilyBlues"], FamilyBlues);
  GetReals(dict["FamilyOtherBlues"], FamilyOtherBlues);
  BlueScale = GetReal(dict["BlueScale"], 0.039625);
  BlueShift = GetInteger(dict["BlueShift"], 7);
  BlueFuzz = GetInteger(dict["BlueFuzz"], 1);
  StdHW = dict["StdHW"][0]->GetRealValue();
  StdVW = dict["StdVW"][0]->GetRealValue();
  GetReals(dict["StemSnapH"], StemSnapH);
  GetReals(dict["StemSnapV"], StemSnapV);
  ForceBold = dict["ForceBold"]->GetBooleanValue();
  LanguageGroup = GetInteger(dict["LanguageGroup"], 0);
  ExpansionFactor = GetReal(dict["ExpansionFactor"], 0.06);
}

void CPFB::LoadCharStrings(const PDF::CObject* pCharStrings) {
  const PDF::CObject& dict = *pCharStrings;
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
  static constexpr unsigned char EndChar[] = {CFF::Op::EndChar};
  glyphs[0].program = EndChar;
  BSE::Trace("D", "PFB", ".notdef glyph is missing");
}

FONT::CBytes CPFB::Decrypt(FONT::CBytes stored) {
  if (stored.size() > MaxProgramsSize - m_programsSize) return {};
  m_programsSize += stored.size();
  if (lenIV < 0) return InternProgram(stored);
  if (size_t(lenIV) >= stored.size()) return {};
  CCipher cipher(CCipher::ProgramKey);
  for (int i = 0; i < lenIV; ++i) cipher.Decrypt(stored[i]);
  const size_t size = stored.size() - lenIV;
  unsigned char* program = m_arena.Allocate(size);
  cipher.Decrypt(stored.data() + lenIV, size, program);
  return {program, size};
}

void CPFB::LoadBlend(const PDF::CObject* pFont, const PDF::CObject* pPrivate, const PDF::CObject* pBlend) {
  const PDF::CObject& font = *pFont;
  const PDF::CObject& blend = *pBlend;
  const CObjectPtr info = font["FontInfo"], design = font["DesignVector"];
  const CObjectPtr axes = info["BlendAxisTypes"], positions = info["BlendDesignPositions"],
                   map = info["BlendDesignMap"];
  if (pPrivate) ForceBoldThreshold = (*pPrivate)["ForceBoldThreshold"]->GetRealValue();

  const int masterCount = positions->GetSize();
  if (masterCount > MaxMasters) {
    BSE::Trace("E", "PFB", "Too many masters");
    return;
  }
  axisCount = std::min(axes->GetSize(), MaxAxes);
  for (int i = 0; i < axisCount; ++i) {
    BlendAxisTypes.push_back(InternName(axes[i]->GetName()));
    DesignVector[i] = design[i]->GetRealValue();
    for (int pair : {0, 1})
      for (int side : {0, 1}) BlendDesignMap.push_back(map[i][pair][side]->GetRealValue());
  }

  const CObjectPtr boxes = blend["FontBBox"], masterInfo = blend["FontInfo"], masterPrivate = blend["Private"];
  masters = std::vector<CPFB>(masterCount);
  for (int j = 0; j < masterCount; ++j) {
    for (int i = 0; i < axisCount; ++i) BlendDesignPositions.push_back(positions[j][i]->GetRealValue());

    CPFB& master = masters[j];
    for (int i = 0; i < 4; ++i) master.FontBBox[i] = boxes->IsArray() ? boxes[i][j]->GetRealValue() : FontBBox[i];
    const bool hasInfo = masterInfo->IsDictionary();
    master.ItalicAngle = hasInfo ? masterInfo["ItalicAngle"][j]->GetRealValue() : ItalicAngle;
    master.UnderlinePosition = hasInfo ? masterInfo["UnderlinePosition"][j]->GetRealValue() : UnderlinePosition;
    master.UnderlineThickness = hasInfo ? masterInfo["UnderlineThickness"][j]->GetRealValue() : UnderlineThickness;
    if (!masterPrivate->IsDictionary()) continue;
    GetMasterReals(masterPrivate["BlueValues"], j, BlueValues, master.BlueValues);
    GetMasterReals(masterPrivate["OtherBlues"], j, OtherBlues, master.OtherBlues);
    GetMasterReals(masterPrivate["FamilyBlues"], j, FamilyBlues, master.FamilyBlues);
    GetMasterReals(masterPrivate["FamilyOtherBlues"], j, FamilyOtherBlues, master.FamilyOtherBlues);
    GetMasterReals(masterPrivate["StemSnapH"], j, StemSnapH, master.StemSnapH);
    GetMasterReals(masterPrivate["StemSnapV"], j, StemSnapV, master.StemSnapV);
    master.BlueScale = GetReal(masterPrivate["BlueScale"][j], BlueScale);
    master.BlueShift = GetInteger(masterPrivate["BlueShift"][j], BlueShift);
    master.BlueFuzz = GetInteger(masterPrivate["BlueFuzz"][j], BlueFuzz);
    const CObjectPtr forceBold = masterPrivate["ForceBold"][j];
    master.ForceBold = forceBold ? forceBold->GetBooleanValue() : ForceBold;
    master.StdHW = GetReal(masterPrivate["StdHW"][0][j], StdHW);
    master.StdVW = GetReal(masterPrivate["StdVW"][0][j], StdVW);
  }
}

}  // namespace PFB
