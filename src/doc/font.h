// Fonts, by what it takes to show their text or to make them again in another document.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "doc/content_stream.h"
#include "doc/encoding.h"
#include "doc/glyph_metrics.h"

namespace DOC {

class IFont : public virtual IResource {
public:
  virtual void GetName(std::u16string& name) const = 0;
  // Throws for a font that is neither described nor one of the standard fonts; Type 3 fonts then change nothing.
  virtual void GetDescriptor(CFontDescription& description) const = 0;
  // Into an empty table: by code for simple fonts, else by CID.
  virtual void GetWidths(CWidthTable& widths) const = 0;
  virtual BSE::CObjectPtr<IToUnicode> GetToUnicode() const = 0;  // null for none
};

// One whose glyphs are in a font program, embedded or not.
class IStreamFont : public virtual IFont {
public:
  enum EFileType : int { Other = 0, Type1 = 1, TrueType = 2, Cff = 3, OpenTypeTrueType = 4, OpenTypeCff = 5 };

  virtual bool HasFontFile() const = 0;
  // Null when it is not embedded or can't be had. One in a filter that the description names comes as it is stored.
  virtual BSE::CObjectPtr<BSE::IStream> GetFontFile() const = 0;
  virtual int GetFontFileType() const = 0;
};

// One byte for each character.
class ISimpleFont : public virtual IFont {
public:
  virtual bool IsSymbolic() const = 0;
  virtual BSE::CObjectPtr<ISimpleEncoding> GetEncoding() const = 0;  // null for the font's own
};

class ICidKeyedFont : public virtual IFont {
public:
  virtual BSE::CObjectPtr<ICmapEncoding> GetEncoding() const = 0;
  virtual void GetVerticalMetrics(CVerticalMetricsTable& metrics) const = 0;
  virtual void GetCidSystemInfo(CCidSystemInfo& info) const = 0;
  // Fills as much as there is room for and answers the number of CIDs; -1 when the program itself knows its CIDs.
  virtual int GetCidToGidMap(std::span<uint16_t> glyphs) const = 0;
};

class ISimpleStreamFont : public IStreamFont, public ISimpleFont {};
class ICidKeyedStreamFont : public IStreamFont, public ICidKeyedFont {};

// The content that draws one glyph of a Type 3 font.
class ICharProc : public IContentStream, public virtual IResource {
public:
  virtual void GetName(std::string& name) = 0;
  // False for a mere shape, which takes the colour of the text.
  virtual bool IsColored() = 0;
  virtual double GetWidth() = 0;
  virtual void GetBBox(BSE::CRect& box) = 0;
};

class IType3Font : public virtual ISimpleFont {
public:
  // False when the font has none, or one without an area.
  virtual bool GetFontBBox(BSE::CRect& box) const = 0;
  virtual BSE::CMatrix GetFontMatrix() const = 0;
  // For a font that is being made; the procedure must be of the same document.
  virtual void AddCharProc(ICharProc* procedure) = 0;
  virtual BSE::CObjectPtr<IExtractor<BSE::CObjectPtr<ICharProc>>> CreateCharProcExtractor() = 0;
};

}  // namespace DOC
