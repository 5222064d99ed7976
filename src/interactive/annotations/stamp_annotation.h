// A rubber stamp: one of eighteen standard ones, a text of the caller's, or an image. Equal stamps of a document share
// one form.
#pragma once

#include "interactive/annotations/markup_annotation.h"

namespace PDF {

class CStampAnnotation final : public CMarkupAnnotation {
public:
  static constexpr int NotStandard = 127;

  CStampAnnotation() : CMarkupAnnotation(Stamp) {}

  // A name is that of a standard stamp when it ends like one: "Draft", "SBDraft", "MyDraft".
  const char* GetStampName() const;  // "SBDraft" for all of those; it may be empty
  void SetStampName(const char* name);
  int GetStandardStamp() const;      // 0 to 17, or NotStandard
  void SetStandardStamp(int index);  // any other number changes nothing

  int GetRotation() const;
  void SetRotation(int degrees);  // quarter turns only; turns the rectangle and draws the stamp anew

  // Text, colours and image are not saved: they shape the next appearance, which is only made when there is none.
  void SetText(const BSE::WChar* text) { m_text = text; }
  void SetColorScheme(int colors) { m_colors = colors; }  // an EStampColors
  void SetImage(int objectNumber) { m_image = objectNumber; }
  double GetAspectRatio(CDocument& document) const;  // of the picture for the text that is set

  // An appearance that it has already only gets the present opacity.
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  CObjectPtr UpdateOpacity(const CObjectPtr& form) const;
  bool TakeStandardText();
  std::string GetAppearanceKey() const;
  CObjectPtr CreateAppearance() const;
  CObjectPtr CreateImageStamp() const;

  BSE::CWString m_text;
  int m_colors = 0;
  int m_image = 0;
};

}  // namespace PDF
