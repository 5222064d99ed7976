// Content as a sequence of values: each changes the transformation or paints one thing, and carries all that it needs.
#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "doc/font.h"
#include "doc/image.h"
#include "doc/paint.h"
#include "doc/path.h"

namespace DOC {

// Filled, stroked and clipped with as its state says; with none of the three it paints nothing.
class CPathPaint : public CPaintState {
public:
  // What fill and stroke each have of their own.
  struct SPaint {
    IColorSpace* colorSpace = nullptr;
    CColor color;
    IPattern* pattern = nullptr;
    bool alphaIsShape = false;
    EOverprint overprint = OverprintOff;
    double alpha = 1.0;
  };

  explicit CPathPaint(IPath* path = nullptr) : path(path) {}
  CPathPaint(IPath* path, const SPaint& fill, EFillRule fillRule, const SPaint& stroke, CLineStyle line, bool clip,
             EFillRule clipRule, ERenderingIntent intent, uint32_t blendMode, double flatness);

  BSE::CObjectPtr<IPath> path;  // in user space
};

class CImageOperation {
public:
  BSE::CObjectPtr<IImage> image;
  EOverprint overprint = OverprintOff;
  ERenderingIntent intent = RelativeColorimetric;
  CTransparencyState transparency;
  CTransferFunctions transferFunctions;
};

class CImageMaskOperation {
public:
  BSE::CObjectPtr<IImageMask> imageMask;
  CPaint paint;
  ERenderingIntent intent = RelativeColorimetric;
  CTransferFunctions transferFunctions;
};

// A form that is no group has the defaults here: its content carries what it inherits.
class CFormOperation {
public:
  BSE::CObjectPtr<ITransparencyGroup> form;
  EOverprint overprint = OverprintOff;
  ERenderingIntent intent = RelativeColorimetric;
  CTransparencyState transparency;
};

class CShadingOperation {
public:
  BSE::CObjectPtr<IShading> shading;
  double smoothness = NoSmoothness;
  EOverprint overprint = OverprintOff;
  ERenderingIntent intent = RelativeColorimetric;
  CTransparencyState transparency;
  CTransferFunctions transferFunctions;
};

// What one text-showing operator shows. The rendering mode follows from which paints are present, and from `clip`.
class CTextRun : public CPaintState {
public:
  CTextRun(IFont* font, double fontSize) : font(font), fontSize(fontSize) {}

  void AddString(std::string codes) { strings.push_back(std::move(codes)); }
  // Adds to the adjustment before the string that comes next.
  void AddAdjustment(double adjustment);
  // Before string `index`; after the last string for the index behind it.
  double GetAdjustment(size_t index) const { return index < adjustments.size() ? adjustments[index] : 0.0; }

  std::vector<std::string> strings;  // character codes
  // In thousandths of text space, against the direction of writing. May be shorter than the strings, or one longer.
  std::vector<double> adjustments;
  BSE::CMatrix textMatrix;
  BSE::CObjectPtr<IFont> font;
  double fontSize;
  double charSpacing = 0.0, wordSpacing = 0.0;
  double horizontalScaling = 1.0;  // a fraction: 1 for 100 percent
  double rise = 0.0;
};

// One text object.
class CTextRunList {
public:
  explicit CTextRunList(bool knockout = true) : knockout(knockout) {}
  CTextRunList(const CTextRunList& other);
  CTextRunList(CTextRunList&&) = default;
  CTextRunList& operator=(const CTextRunList& other) { return *this = CTextRunList(other); }
  CTextRunList& operator=(CTextRunList&&) = default;

  CTextRun& Add(IFont* font, double fontSize) { return *runs.emplace_back(std::make_unique<CTextRun>(font, fontSize)); }
  void Clear() { runs.clear(); }

  bool knockout;
  std::vector<std::unique_ptr<CTextRun>> runs;  // none is null
};

// Owns its payload. It is moved, which leaves None behind; a copy takes Clone.
class COperator {
public:
  enum EType : uint32_t {
    None = 0,  // the end of the content, or an operator that was dropped
    Save = 1,
    Restore = 2,
    Concat = 3,     // BSE::CMatrix
    Path = 4,       // CPathPaint
    Image = 5,      // CImageOperation
    ImageMask = 6,  // CImageMaskOperation
    Form = 7,       // CFormOperation
    Shading = 8,    // CShadingOperation
    Text = 9,       // CTextRunList
  };

  // One without a payload.
  explicit COperator(EType type = None) : m_type(type) {}
  explicit COperator(const BSE::CMatrix& matrix) : COperator(Concat, std::make_unique<BSE::CMatrix>(matrix)) {}
  explicit COperator(std::unique_ptr<CPathPaint> path) : COperator(Path, std::move(path)) {}
  explicit COperator(std::unique_ptr<CImageOperation> image) : COperator(Image, std::move(image)) {}
  explicit COperator(std::unique_ptr<CImageMaskOperation> mask) : COperator(ImageMask, std::move(mask)) {}
  explicit COperator(std::unique_ptr<CFormOperation> form) : COperator(Form, std::move(form)) {}
  explicit COperator(std::unique_ptr<CShadingOperation> shading) : COperator(Shading, std::move(shading)) {}
  explicit COperator(std::unique_ptr<CTextRunList> text) : COperator(Text, std::move(text)) {}
  COperator(COperator&& other) noexcept;
  COperator& operator=(COperator&& other) noexcept;
  ~COperator();

  // With a payload of its own, which shares the resources (the path too) with this one's.
  COperator Clone() const;

  EType GetType() const { return m_type; }
  // The payload if it is of this class, else null.
  template <class T>
  T* Get() {
    auto* payload = std::get_if<std::unique_ptr<T>>(&m_payload);
    return payload ? payload->get() : nullptr;
  }
  template <class T>
  const T* Get() const {
    return const_cast<COperator*>(this)->Get<T>();
  }

private:
  template <class... T>
  using COneOf = std::variant<std::unique_ptr<T>...>;
  // A null matrix stands for none.
  using CPayload = COneOf<BSE::CMatrix, CPathPaint, CImageOperation, CImageMaskOperation, CFormOperation,
                          CShadingOperation, CTextRunList>;

  COperator(EType type, CPayload payload) : m_type(type), m_payload(std::move(payload)) {}

  EType m_type;
  CPayload m_payload;
};

}  // namespace DOC
