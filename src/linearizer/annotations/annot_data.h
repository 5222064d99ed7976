// The entries of the annotations that the older object library writes, a class for each kind.
#pragma once

#include "linearizer/annotations/action.h"
#include "linearizer/pages/rect.h"

struct PDColor {
  static PDColor Read(const PDValue& array, PDFile* file);  // what is missing is 0; all lie between 0 and 1
  static PDColor Unpack(int32_t packed);
  int32_t Pack(float scale, float offset) const;  // a byte each, red in the lowest

  float red, green, blue;
};

// The border of an annotation. As it is made, no border at all.
struct Border {
  // The low 24 bits of a style. From 7 on they are read as decimal digits; from the right: red, green and blue (9 is
  // full), then the lengths of a dash and of a gap.
  enum Style : uint32_t { Plain, DashedRed, SolidRed, DashedGreen, SolidGreen, DashedBlue, SolidBlue };

  void Write(PDFile& output) const;

  int32_t horizontalRadius = -1, verticalRadius = -1, width = -1;
  uint32_t style = Plain;
  PDString extra = {};  // further entries, written as they are
};

class PDAnnotData {
public:
  enum Kind { Link, Text, Action, GoTo, Launch, Weblink, Widget, Other, FileAttachment, Mp3Attachment, ButtonLink };

  PDAnnotData(Kind kind, const PDRect& rect, Border border = {}, std::shared_ptr<PDAction> action = nullptr)
      : rect(rect), border(std::move(border)), m_kind(kind), m_action(std::move(action)) {}
  virtual ~PDAnnotData() = default;

  Kind GetKind() const { return m_kind; }
  virtual void WriteEntries(PDFile& output) const;
  virtual std::string_view GetSubtype() const;
  virtual const PDAction* GetAction() const { return m_action.get(); }  // may be null

  PDRect rect;
  Border border;
  PDString subtype;  // with its "/"; when it is empty, the kind decides

private:
  Kind m_kind;
  std::shared_ptr<PDAction> m_action;
};

// Leads to the point (left, top) unless top is 0; else to the rectangle, or to the height y0 if only that is set.
class PDLinkData final : public PDAnnotData {
public:
  PDLinkData(const PDRect& rect, Border border, int64_t page, bool isPageReference)
      : PDAnnotData(Link, rect, std::move(border)), page(page), isPageReference(isPageReference) {}
  void WriteEntries(PDFile& output) const override;

  int64_t page;  // an index
  int32_t left = 0, top = 0;
  PDRect fitRect;
  bool isPageReference;
  PDString name;  // of an imported target that could not be followed
};

class PDTextData final : public PDAnnotData {
public:
  PDTextData(const PDRect& rect, PDString title, PDString contents)
      : PDAnnotData(Text, rect), title(std::move(title)), contents(std::move(contents)) {}
  void WriteEntries(PDFile& output) const override;

  PDString title, contents;
};

// Leads into this document when the file is empty.
class PDGoToData final : public PDAnnotData {
public:
  PDGoToData(const PDRect& rect, Border border, const PDString& file, int64_t page, PDDest dest);

  const PDString file;
  const int64_t page;
};

class PDLaunchData final : public PDAnnotData {
public:
  PDLaunchData(const PDRect& rect, Border border, const PDString& target)
      : PDAnnotData(Launch, rect, std::move(border), std::make_shared<PDLaunchAction>(target)), target(target) {}

  const PDString target;
};

class PDWeblinkData final : public PDAnnotData {
public:
  PDWeblinkData(const PDRect& rect, Border border, const PDString& target)
      : PDAnnotData(Weblink, rect, std::move(border), std::make_shared<PDURIAction>(target)), target(target) {}

  const PDString target;
};

// Only to be looked at: widgets reach an output with their page.
class PDWidgetData final : public PDAnnotData {
public:
  PDWidgetData(const PDRect& rect, PDString fullName, PDString value)
      : PDAnnotData(Widget, rect), fullName(std::move(fullName)), value(std::move(value)) {}
  void WriteEntries(PDFile&) const override {}

  PDString fullName, value;
};

class PDButtonLinkData final : public PDAnnotData {
public:
  PDButtonLinkData(const PDRect& rect, Border border, std::shared_ptr<PDAction> action, PDString text)
      : PDAnnotData(ButtonLink, rect, std::move(border), std::move(action)), text(std::move(text)) {}
  std::string_view GetSubtype() const override { return "/Widget"; }

  PDString text;
};
