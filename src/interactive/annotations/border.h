// How the frame of an annotation looks, and what else a widget says about its looks.
#pragma once

#include <span>

#include "doc/color.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

class CBaseAnnotBorder : public BSE::CObject {
public:
  enum EStyle { Solid, Dashed, Beveled, Inset, Underline };
  static constexpr int MostDashes = 16;

  // From "BS", else from "Border"; a solid line of width 1 without both.
  static BSE::CObjectPtr<CBaseAnnotBorder> Create(const CObjectPtr& annotation);

  double GetWidth() const { return m_width; }  // 0: no border
  std::span<const double> GetDashes() const { return {m_dashes, m_dashCount}; }
  virtual EStyle GetStyle() const = 0;
  bool IsDashed() const { return GetStyle() == Dashed && m_dashCount > 0; }
  bool IsDefault() const { return m_width == UsualWidth && m_dashCount == 0 && GetStyle() == Solid; }
  bool IsValid() const override { return true; }

protected:
  void ReadDashes(const CObjectPtr& array);

  static constexpr double UsualWidth = 1;

  double m_width = 0;
  double m_dashes[MostDashes] = {};
  size_t m_dashCount = 0;
};

// The older form, an array. One with a dash or a gap that is not above 0 draws nothing.
class CAnnotBorder final : public CBaseAnnotBorder {
public:
  explicit CAnnotBorder(const CObjectPtr& array);
  EStyle GetStyle() const override { return m_dashCount > 0 ? Dashed : Solid; }
};

class CAnnotBorderStyle final : public CBaseAnnotBorder {
public:
  explicit CAnnotBorderStyle(const CObjectPtr& dictionary);
  EStyle GetStyle() const override { return m_style; }

private:
  EStyle m_style = Solid;
};

// A widget's "MK". Without a dictionary everything is 0 or empty.
class CAppearanceCharacts : public CPtrSemanticObject {
public:
  using CPtrSemanticObject::CPtrSemanticObject;

  int GetRotation() const;  // 0, 90, 180 or 270
  CTextString GetCaption() const { return Get("CA")->GetStringValue(); }
  CObjectPtr GetIcon() const { return Get("I"); }
  int GetTextPosition() const { return static_cast<int>(Get("TP")->GetIntegerValue()); }
  // Gray, RGB or CMYK; no components for anything else.
  DOC::CColor GetBackground() const { return GetDeviceColor("BG"); }
  DOC::CColor GetBorderColor() const { return GetDeviceColor("BC"); }

private:
  DOC::CColor GetDeviceColor(const char* key) const;
};

}  // namespace PDF
