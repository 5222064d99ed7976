// Sticky notes and attached files: an icon of a fixed size that hangs from the upper left corner of the rectangle and
// neither zooms nor turns with the page. Equal icons of a document share one form.
#pragma once

#include "interactive/annotations/markup_annotation.h"
#include "interactive/appearance/icons.h"

namespace PDF {

class CIconAnnotation : public CMarkupAnnotation {
protected:
  explicit CIconAnnotation(ESubtype subtype) : CMarkupAnnotation(subtype) { m_flags |= NoZoom | NoRotate; }

  // Sets the normal appearance, and gives the rectangle its size.
  bool DrawIconAppearance(const char* state, const char* keyPrefix, const char* name, EIcon icon,
                          const DOC::CColor& color);
};

class CTextAnnotation final : public CIconAnnotation {
public:
  CTextAnnotation() : CIconAnnotation(Text) {}

  bool IsOpen() const { return GetEntry("Open")->GetBooleanValue(); }
  void SetOpen(bool open);
  const char* GetIconName() const;     // "Comment" is a speech bubble, anything else a sheet
  void SetIconName(const char* name);  // null: "Note"
  CString GetState() const { return GetEntry("State")->GetStringValue(); }
  void SetState(const CString& state);
  CString GetStateModel() const { return GetEntry("StateModel")->GetStringValue(); }
  void SetStateModel(const CString& model);

  bool Resize(const BSE::CRect& rect) override;  // only moves it
  // One without a colour gets one: yellow for the bubble, else white.
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  void LoadEntries() override;
  bool SaveEntries() override;
};

class CFileAttachmentAnnotation final : public CIconAnnotation {
public:
  CFileAttachmentAnnotation() : CIconAnnotation(FileAttachment) {}

  CObjectPtr GetFileSpec() const { return GetEntry("FS"); }
  // An embedded file, which is written into the annotation's document. False for null and when that fails.
  bool SetFileSpec(CSemanticObject* file);
  const char* GetIconName() const;     // "Graph", "Paperclip", "Tag"; anything else is a push-pin
  void SetIconName(const char* name);  // null: "PushPin"

  bool Resize(const BSE::CRect& rect) override;  // only moves it
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;
};

}  // namespace PDF
