// How the frame of an annotation looks, and what else a widget says about its looks.
#pragma once

#include <span>
#include <vector>

#include "doc/color.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

class CAnnotation;

// A new one has the width 0. Every change marks the annotation that owns it as modified.
class CBaseAnnotBorder : public BSE::CObject {
public:
  enum EStyle { Solid, Dashed, Beveled, Inset, Underline };
  static constexpr int MostDashes = 16;

  // Null gives a solid line of width 1. False: the entry is faulty, and the border draws nothing.
  virtual bool Read(const CObjectPtr& entry) = 0;
  virtual CObjectPtr Write() const = 0;

  double GetWidth() const { return m_width; }  // 0: no border
  void SetWidth(double width);
  std::span<const double> GetDashes() const { return m_dashes; }
  virtual void SetDashes(std::span<const double> lengths);  // the first 16
  virtual EStyle GetStyle() const = 0;
  bool IsDashed() const { return GetStyle() == Dashed && !m_dashes.empty(); }
  bool IsDefault() const { return m_width == UsualWidth && m_dashes.empty() && GetStyle() == Solid; }
  bool IsValid() const override { return true; }

protected:
  explicit CBaseAnnotBorder(CAnnotation* owner) : m_owner(owner) {}
  void ReadDashes(const CObjectPtr& array);
  void MarkOwner();

  static constexpr double UsualWidth = 1;

  double m_width = 0;
  std::vector<double> m_dashes;

private:
  friend class CAnnotation;
  CAnnotation* m_owner;  // null once it is gone
};

// The older form, an array. One with a dash or a gap that is not above 0 is faulty.
class CAnnotBorder final : public CBaseAnnotBorder {
public:
  explicit CAnnotBorder(CAnnotation* owner) : CBaseAnnotBorder(owner) {}

  bool Read(const CObjectPtr& array) override;
  CObjectPtr Write() const override;
  EStyle GetStyle() const override { return m_dashes.empty() ? Solid : Dashed; }
};

// The newer one, a dictionary. New widgets, free texts, lines, polygons and ink have this.
class CAnnotBorderStyle final : public CBaseAnnotBorder {
public:
  explicit CAnnotBorderStyle(CAnnotation* owner) : CBaseAnnotBorder(owner) {}

  bool Read(const CObjectPtr& dictionary) override;
  CObjectPtr Write() const override;
  EStyle GetStyle() const override { return m_style; }
  void SetStyle(EStyle style);
  void SetDashes(std::span<const double> lengths) override;  // also makes it Dashed

private:
  static constexpr double UsualDash = 3;
  EStyle m_style = Solid;
};

// A widget's "MK". In a new one everything is 0 or empty.
class CAppearanceCharacts : public CSemanticObject {
public:
  bool Load(const CObjectPtr& dictionary) override;  // false for anything but a dictionary
  PDF::CObject* Serialize(CDocument* document) override;

  int GetRotation() const;  // 0, 90, 180 or 270
  CTextString GetCaption() const { return m_object["CA"]->GetStringValue(); }
  CObjectPtr GetIcon() const { return m_object["I"]; }
  int GetTextPosition() const { return static_cast<int>(m_object["TP"]->GetIntegerValue()); }
  // Gray, RGB or CMYK; no components for none.
  const DOC::CColor& GetBackground() const { return m_background; }
  const DOC::CColor& GetBorderColor() const { return m_borderColor; }
  void SetBackground(const DOC::CColor& color) { SetColor(m_background, color); }
  void SetBorderColor(const DOC::CColor& color) { SetColor(m_borderColor, color); }

private:
  friend class CWidgetAnnotation;

  void SetColor(DOC::CColor& own, const DOC::CColor& color);

  CAnnotation* m_owner = nullptr;  // the widget that saves it; null without one
  DOC::CColor m_background, m_borderColor;
};

}  // namespace PDF
