/*
 * Turns the two kinds of border entry and a widget's colours into values and back. For borders,
 * Read takes width, style and dashes from the file's object, the setters change them and mark the
 * owner as modified, and Write builds a fresh object. CAppearanceCharacts instead keeps the
 * dictionary it was loaded from; its colour setter raises a flag, on which Serialize rewrites the
 * two colour entries in place.
 */
#include "interactive/annotations/border.h"

#include <algorithm>

#include "interactive/annotations/annotation.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/device_color.h"
#include "pdf/color/color_array.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr const char* BorderStyles[] = {"S", "D", "B", "I", "U"};

DOC::CColor ReadDeviceColor(const CObjectPtr& array) {
  // A colour of any other kind counts as none.
  const DOC::CColor color = GetColorFromArray(array);
  return IsDeviceColor(color) ? color : DOC::CColor();
}

}  // namespace

void CBaseAnnotBorder::MarkOwner() {
  if (m_owner) m_owner->MarkModified();
}

void CBaseAnnotBorder::SetWidth(double width) {
  m_width = width;
  MarkOwner();
}

void CBaseAnnotBorder::SetDashes(std::span<const double> lengths) {
  m_dashes = std::vector(lengths.begin(), lengths.begin() + std::min<size_t>(lengths.size(), MostDashes));
  MarkOwner();
}

void CBaseAnnotBorder::ReadDashes(const CObjectPtr& array) {
  m_dashes.resize(array->IsArray() ? std::min(array->GetSize(), MostDashes) : 0);
  for (size_t i = 0; i < m_dashes.size(); ++i) m_dashes[i] = array[static_cast<int>(i)]->GetRealValue();
}

// The array begins with two radii for the corners, which nobody draws.
bool CAnnotBorder::Read(const CObjectPtr& array) {
  m_width = GetReal(array[2], UsualWidth);
  // Dashes count only in an array of exactly four elements, so [0 0 2] has none.
  ReadDashes(array->GetSize() == 4 ? array[3] : nullptr);
  // [0 0 2 [3 0]] has a gap of 0 and ends with the width 0. An empty list passes.
  if (std::ranges::all_of(m_dashes, [](double length) { return length > 0; })) return true;
  m_width = 0;
  m_dashes.clear();
  return false;
}

CObjectPtr CAnnotBorder::Write() const {
  const double values[] = {0, 0, m_width};
  CObjectPtr array = MakeRealArray(values);
  if (!m_dashes.empty()) array->Add(MakeRealArray(m_dashes));
  return array;
}

bool CAnnotBorderStyle::Read(const CObjectPtr& dictionary) {
  m_width = GetReal(dictionary["W"], UsualWidth);
  m_style = EStyle(FindName(dictionary["S"], BorderStyles, Solid));
  ReadDashes(dictionary["D"]);
  // Only a missing D gives the usual dash. An empty one leaves no dashes, and IsDashed is then
  // false.
  if (m_style == Dashed && !dictionary["D"]) m_dashes = {UsualDash};
  return true;
}

CObjectPtr CAnnotBorderStyle::Write() const {
  CObjectPtr dictionary = MakeDictionary();
  SetOrDeleteEntry(dictionary, "W", Entry::Real(m_width, UsualWidth));
  if (m_style != Solid) dictionary->AddEntry("S", Entry::Name(BorderStyles[m_style]));
  // The usual dash is left out, since Read puts it back. An empty list is written, or Read would
  // take it for the usual dash.
  if (m_style == Dashed && m_dashes != std::vector{UsualDash}) dictionary->AddEntry("D", MakeRealArray(m_dashes));
  return dictionary;
}

void CAnnotBorderStyle::SetStyle(EStyle style) {
  m_style = style;
  MarkOwner();
}

void CAnnotBorderStyle::SetDashes(std::span<const double> lengths) {
  CBaseAnnotBorder::SetDashes(lengths);
  m_style = Dashed;
}

bool CAppearanceCharacts::Load(const CObjectPtr& dictionary) {
  if (!CSemanticObject::Load(dictionary) || !dictionary->IsDictionary()) return false;
  m_background = ReadDeviceColor(dictionary["BG"]);
  m_borderColor = ReadDeviceColor(dictionary["BC"]);
  m_needsUpdate = false;
  return true;
}

PDF::CObject* CAppearanceCharacts::Serialize(CDocument* document) {
  if (m_object && !m_needsUpdate) return m_object;
  if (!m_object && document) m_object = MakeNumbered(*document->GetFile(), MakeDictionary());
  if (!m_object) return nullptr;
  // Other entries, such as R or CA, stay as they were loaded.
  SetOrDeleteEntry(m_object, "BG", Entry::Color(m_background));
  SetOrDeleteEntry(m_object, "BC", Entry::Color(m_borderColor));
  m_needsUpdate = false;
  return m_object;
}

int CAppearanceCharacts::GetRotation() const {
  // An angle that is no multiple of 90, such as 45, counts as 0.
  const int angle = BSE::NormalizeDegrees(m_object["R"]->GetIntegerValue());
  return angle % 90 == 0 ? angle : 0;
}

void CAppearanceCharacts::SetColor(DOC::CColor& own, const DOC::CColor& color) {
  // Setting the same colour again marks neither this object nor its owner.
  if (color == own) return;
  own = color;
  m_needsUpdate = true;
  if (m_owner) m_owner->MarkForUpdate();
}

}  // namespace PDF
