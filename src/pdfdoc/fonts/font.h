// PDF fonts behind the abstract interfaces.
#pragma once

#include "doc/font.h"
#include "font/base/font_data.h"
#include "font/pdf/font.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

// IFont is a virtual base so that CStreamFont, which adds Interface, has a single IFont, whose
// general methods CFont implements.
class CFont : public CObjectAdapter, public virtual DOC::IFont {
public:
  PDF::CFont* GetFont() const { return m_font; }

  void GetName(std::u16string& name) const override;
  void GetDescriptor(DOC::CFontDescription& description) const override;
  void GetWidths(DOC::CWidthTable& widths) const override;
  BSE::CObjectPtr<DOC::IToUnicode> GetToUnicode() const override;

protected:
  explicit CFont(PDF::CFont* font) : CObjectAdapter(font->GetObject()), m_font(font) {}
  // The descendant of a Type 0 font; else null.
  PDF::CObjectPtr GetDescendant() const;

  // Shares its object with the base class: m_object gives the entries as written, m_font what is
  // worked out from them.
  BSE::CObjectPtr<PDF::CFont> m_font;
};

template <class Interface>
class CStreamFont : public CFont, public Interface {
public:
  bool HasFontFile() const override;
  BSE::CObjectPtr<BSE::IStream> GetFontFile() const override;
  int GetFontFileType() const override;

protected:
  using CFont::CFont;

private:
  // An SFNT table directory takes 12 bytes and 16 more for each table, so 4096 bytes reach 255
  // tables: 12 + 16 * 255 = 4092.
  static constexpr size_t HeaderSize = 4096;

  int GetEmbeddedType() const;

  // Empty until GetEmbeddedType first runs; mutable because that happens in const methods.
  mutable std::optional<int> m_embeddedType;
};

class CSimpleFont final : public CStreamFont<DOC::ISimpleStreamFont> {
public:
  CSimpleFont(PDF::CFont* font, DOC::ISimpleEncoding* encoding);

  bool IsSymbolic() const override { return m_font->IsSymbolic(); }
  BSE::CObjectPtr<DOC::ISimpleEncoding> GetEncoding() const override { return m_encoding; }

private:
  // Null for a font that uses its own encoding.
  BSE::CObjectPtr<DOC::ISimpleEncoding> m_encoding;
};

class CCidKeyedFont final : public CStreamFont<DOC::ICidKeyedStreamFont> {
public:
  CCidKeyedFont(PDF::CFont* font, DOC::ICmapEncoding* encoding);

  BSE::CObjectPtr<DOC::ICmapEncoding> GetEncoding() const override { return m_encoding; }
  void GetVerticalMetrics(DOC::CVerticalMetricsTable& metrics) const override;
  void GetCidSystemInfo(DOC::CCidSystemInfo& info) const override;
  int GetCidToGidMap(std::span<uint16_t> glyphs) const override;

private:
  // Null for an intrinsic encoding, or for one that GetCmapEncoding can't make out.
  BSE::CObjectPtr<DOC::ICmapEncoding> m_encoding;
};

// What the first bytes of a font program show, as a DOC::IStreamFont::EFileType.
int FindFontFileType(const FONT::CFontData& start);

}  // namespace PDFDOC
