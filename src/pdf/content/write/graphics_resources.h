// What graphics are drawn with, as objects: strokes, paints, transparency, forms. Each writes itself into a builder's
// content, and only as far as it differs from what that wrote last. For paths see graphics_path.h.
#pragma once

#include <array>

#include "pdf/content/write/content_generator.h"
#include "pdf/document/resources.h"

namespace PDF {

class CForm;
class CGraphicsOutput;

class CGraphicsResource {
public:
  virtual ~CGraphicsResource() = default;
  virtual void Write(CGraphicsOutput& output) = 0;
};

class CStroke : public CGraphicsResource {
public:
  static constexpr int MaxDash = 16;

  CStroke() = default;
  CStroke(int cap, int join, int dashCount, const double* dash, double width, double miterLimit, double phase);
  void Write(CGraphicsOutput& output) override;

private:
  std::array<double, MaxDash> m_dash{};  // 0 beyond the count
  double m_phase = 0, m_miterLimit = 10, m_width = 1;
  int m_dashCount = 0, m_cap = 0, m_join = 0;
};

class CTransparency : public CGraphicsResource {
public:
  // The blend mode is numbered as by FindBlendMode.
  CTransparency(bool alphaIsShape, int blendMode, double alpha)
      : m_alpha(alpha), m_alphaIsShape(alphaIsShape), m_blendMode(blendMode) {}
  void Write(CGraphicsOutput& output) override { Write(output, false); }
  void Write(CGraphicsOutput& output, bool stroke);

private:
  double m_alpha;
  bool m_alphaIsShape;
  int m_blendMode;
  CObjectPtr m_states[2];  // the ExtGState for filling and for stroking, once made
};

class CPaint : public CGraphicsResource {
public:
  CPaint();
  // Without a colour space the number of components chooses a device space. The transparency is borrowed; null: opaque.
  CPaint(CColorSpace* space, const DOC::CColor& color, CTransparency* transparency);
  CPaint(const CPaint&);
  CPaint& operator=(const CPaint&);
  ~CPaint() override;

  virtual bool IsPattern() const { return false; }
  void Write(CGraphicsOutput& output) override { Write(output, false); }
  void Write(CGraphicsOutput& output, bool stroke);

protected:
  BSE::CObjectPtr<CColorSpace> m_space;
  DOC::CColor m_color;
  CObjectPtr m_pattern;

private:
  void WriteColor(CGraphicsOutput& output, bool stroke) const;

  CTransparency* m_transparency = nullptr;
};

class CTilingPatternPaint : public CPaint {
public:
  // Makes a pattern of the form, repeated at `step` both ways. With a colour the form is a stencil for that.
  CTilingPatternPaint(CDocument* document, const DOC::CColor& color, const CForm& form, double step);
  bool IsPattern() const override { return true; }
};

// A handle on the stream of a form XObject.
class CForm : public CObjectPtr, public CGraphicsResource {
public:
  explicit CForm(const CObjectPtr& object = nullptr) : CObjectPtr(object) {}
  void Write(CGraphicsOutput& output) override {}

  CObjectPtr GetResources() const { return Get("Resources"); }
  void SetResources(const CObjectPtr& resources) { (*this)->AddEntry("Resources", resources); }
  void SetGroup(const CObjectPtr& group) { (*this)->AddEntry("Group", group); }
  void SetOPI(const CObjectPtr& opi) { (*this)->AddEntry("OPI", opi); }
  void SetBBox(const BSE::CRect& box);
  void SetMatrix(const BSE::CMatrix& matrix);
  bool End(CGraphicsOutput& output);
};

// The part of a builder of content that graphics resources write into.
class CGraphicsOutput {
public:
  // They outlive their use here.
  struct SLastWritten {
    const CStroke* stroke = nullptr;
    const CPaint* strokePaint = nullptr;
    const CPaint* fillPaint = nullptr;
  };

  CGraphicsOutput(CDocument* document, const CObjectPtr& resources);
  virtual ~CGraphicsOutput() = default;

  CDocument* GetDocument() const { return m_document; }
  CContentGenerator& GetGenerator() { return m_generator; }
  CResources& GetResources() { return m_resources; }
  SLastWritten& GetLastWritten() { return m_lastWritten; }
  CTransparency& GetOpaque() { return m_opaque; }  // what ends the transparency of the paint before

  // Ends the content and answers it; null when it is not complete.
  CStreamPtr TakeContent();
  // Makes a form XObject of the content and its resources.
  bool EndForm(CForm& form);

private:
  CDocument* m_document;
  CContentGenerator m_generator;
  CResources m_resources;
  SLastWritten m_lastWritten;
  CTransparency m_opaque{false, 0, 1};
};

// Writes "cs" or "CS" for a space that is no device space, and names it in the resources.
void SelectColorSpace(CContentGenerator& generator, CResources& resources, const CColorSpace& space, bool stroke);

}  // namespace PDF
