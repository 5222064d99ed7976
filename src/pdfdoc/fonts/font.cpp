#include "pdfdoc/fonts/font.h"

#include "bse/big_endian.h"
#include "bse/system/trace.h"
#include "font/pdf/composite_font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/standard_fonts.h"
#include "font/pdf/type3_font.h"
#include "font/program/font_program.h"
#include "font/truetype/offset_table.h"
#include "pdfdoc/adapter/resources.h"
#include "pdfdoc/adapter/text.h"
#include "pdfdoc/fonts/cid_system.h"
#include "pdfdoc/fonts/to_unicode.h"
#include "pdfdoc/fonts/widths.h"

namespace PDFDOC {
namespace {

DOC::CFontDescription Describe(const PDF::CFontDescriptor& font) {
  return {ToText(font["FontFamily"]->GetStringValue()),
          ToText(font["FontStretch"]->GetName()),
          uint32_t(std::max(PDF::GetInteger(font["FontWeight"]), 0)),
          font.GetFlags(),
          font.GetFontBBox(),
          font.GetAvgWidth(),
          font.GetMaxWidth(),
          font.GetItalicAngle(),
          font.GetAscent(),
          font.GetDescent(),
          font.GetLeading(),
          font.GetCapHeight(),
          font.GetXHeight(),
          font.GetStemV(),
          font.GetStemH()};
}

DOC::CFontDescription Describe(const PDF::SStandardFont& font) {
  const BSE::CRect box(font.box[0], font.box[1], font.box[2], font.box[3]);
  return DOC::CFontDescription(ToText(font.family), {}, font.weight, font.flags, box, 0, 0, font.italicAngle,
                               font.ascent, font.descent, 0, font.capHeight, font.xHeight, font.stemV, font.stemH);
}

PDF::CStreamPtr OpenProgram(const PDF::CFont& font) {
  const PDF::CFontDescriptor* descriptor = font.GetFontDescriptor();
  return descriptor ? PDF::CFontDescriptor::GetFontFileStream(*descriptor)->OnGetDecodedStream() : nullptr;
}

}  // namespace

int FindFontFileType(const FONT::CFontData& start) {
  using PDF::CFontProgram, DOC::IStreamFont;
  const bool isOpenType = CFontProgram::IsOpenTypeStream(start.GetBytes());
  if (isOpenType || CFontProgram::IsSFNTStream(start.GetBytes())) {
    if (TTF::COffsetTable(start, 0).Find(TTF::Tag("CFF "))) return IStreamFont::OpenTypeCff;
    return isOpenType ? IStreamFont::OpenTypeTrueType : IStreamFont::TrueType;
  }
  if (CFontProgram::IsType1Stream(start.GetBytes())) return IStreamFont::Type1;
  return CFontProgram::IsCFFStream(start.GetBytes()) ? IStreamFont::Cff : IStreamFont::Other;
}

void CFont::GetName(std::u16string& name) const { name = ToText(m_font->GetUnicodeName().GetData()); }

void CFont::GetDescriptor(DOC::CFontDescription& description) const {
  if (const PDF::CFontDescriptor* descriptor = m_font->GetFontDescriptor())
    description = Describe(*descriptor);
  else if (const int standard = PDF::CStandardFontTable::Find(m_font->GetUnicodeName()); standard >= 0)
    description = Describe(PDF::CStandardFontTable::Get(standard));
  else if (m_font->GetFontType() == PDF::CFont::Type3)
    return;
  else
    BSE::Throw(BSE::UnknownError);
  description.flags &= ~uint32_t(PDF::FontFlag::Symbolic);
  if (m_font->IsSymbolic()) description.flags |= PDF::FontFlag::Symbolic;
}

PDF::CObjectPtr CFont::GetDescendant() const {
  const auto* composite = dynamic_cast<const PDF::CType0Font*>(m_font.Get());
  return composite && composite->GetDescendant() ? composite->GetDescendant()->GetObject() : nullptr;
}

void CFont::GetWidths(DOC::CWidthTable& widths) const {
  if (m_font->IsComposite()) return ReadCidWidths(GetDescendant(), widths);
  const PDF::CFontDescriptor* descriptor = m_font->GetFontDescriptor();
  ReadSimpleWidths(m_font->GetWidths(), descriptor ? descriptor->GetMissingWidth() : 0, widths);
}

BSE::CObjectPtr<DOC::IToUnicode> CFont::GetToUnicode() const {
  const PDF::CObjectPtr map = m_object["ToUnicode"];
  if (map->IsName()) BSE::Trace("E", TraceComponent, "TODO: Predefined ToUnicode entry not yet supported.");
  return map->IsStream() ? new CToUnicode(map) : nullptr;
}

// The program is not taken apart for this, and leaves memory at once.
template <class Interface>
int CStreamFont<Interface>::GetEmbeddedType() const {
  if (!m_embeddedType) m_embeddedType = FindFontFileType(FONT::CFontData::Read(OpenProgram(*m_font), HeaderSize));
  return *m_embeddedType;
}

template <class Interface>
bool CStreamFont<Interface>::HasFontFile() const {
  return GetEmbeddedType() != Interface::Other;
}

template <class Interface>
BSE::CObjectPtr<BSE::IStream> CStreamFont<Interface>::GetFontFile() const {
  return HasFontFile() ? OpenProgram(*m_font) : nullptr;
}

// The kinds that PDF fonts have of their own are numbered like those of files.
template <class Interface>
int CStreamFont<Interface>::GetFontFileType() const {
  return HasFontFile() ? GetEmbeddedType() : std::max<int>(m_font->GetFontType(), Interface::Other);
}

template class CStreamFont<DOC::ISimpleStreamFont>;
template class CStreamFont<DOC::ICidKeyedStreamFont>;

CSimpleFont::CSimpleFont(PDF::CFont* font, DOC::ISimpleEncoding* encoding) : CStreamFont(font), m_encoding(encoding) {}

CCidKeyedFont::CCidKeyedFont(PDF::CFont* font, DOC::ICmapEncoding* encoding)
    : CStreamFont(font), m_encoding(encoding) {}

void CCidKeyedFont::GetVerticalMetrics(DOC::CVerticalMetricsTable& metrics) const {
  ReadVerticalMetrics(GetDescendant(), metrics);
}

void CCidKeyedFont::GetCidSystemInfo(DOC::CCidSystemInfo& info) const {
  info = ReadCidSystemInfo(GetDescendant()["CIDSystemInfo"]);
}

int CCidKeyedFont::GetCidToGidMap(std::span<uint16_t> glyphs) const {
  constexpr size_t MostBytes = 2 << 16;
  const PDF::CObjectPtr stream = GetDescendant()["CIDToGIDMap"];
  if (m_font->GetFontType() != PDF::CFont::TrueType || !stream->IsStream()) return -1;
  const FONT::CFontData map = FONT::CFontData::Read(stream->OnGetDecodedStream(), MostBytes);
  const size_t count = map.GetSize() / 2;
  for (size_t cid = 0; cid < std::min(count, glyphs.size()); ++cid)
    glyphs[cid] = BSE::GetUInt16(map.GetData() + 2 * cid);
  return static_cast<int>(count);
}

BSE::CObjectPtr<DOC::IFont> CResources::GetFont(PDF::CFont* font, CDocument* document, const CGraphicsState& state,
                                                bool knockout) {
  if (!font || font->IsCIDFont()) return nullptr;
  if (auto* type3 = dynamic_cast<PDF::CType3Font*>(font)) return GetType3Font(type3, document, state, knockout);
  return FindOrMake<DOC::IFont>(Fonts, font->GetObject(), [&]() -> CPtr<DOC::IFont> {
    if (!font->IsComposite()) return new CSimpleFont(font, GetSimpleEncoding(font, font->GetEncoding()));
    return new CCidKeyedFont(font, GetCmapEncoding(font, font->Get("Encoding"), font->GetEncoding()));
  });
}

}  // namespace PDFDOC
