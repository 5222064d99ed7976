/*
 * Answers questions about a PDF font from the wrapped PDF::CFont and its dictionary, mostly at the
 * time of asking. Control enters at CResources::GetFont, which turns away null and CID fonts,
 * passes Type 3 fonts on and finds or makes the adapter for the rest, together with its encoding.
 * Questions about the embedded program go through GetProgram, those about CIDs through the
 * descendant of the Type 0 font. The type of a program is judged by its first bytes or, if they
 * tell nothing, by the descriptor entry that holds it.
 */
#include "pdfdoc/fonts/font.h"

#include <numeric>

#include "bse/big_endian.h"
#include "font/pdf/composite_font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/standard_fonts.h"
#include "font/pdf/type3_font.h"
#include "font/program/font_program.h"
#include "font/truetype/offset_table.h"
#include "pdf/filters/filter_stage.h"
#include "pdfdoc/adapter/resources.h"
#include "pdfdoc/adapter/text.h"
#include "pdfdoc/fonts/cid_system.h"
#include "pdfdoc/fonts/to_unicode.h"
#include "pdfdoc/fonts/widths.h"

namespace PDFDOC {
namespace {

DOC::CFontDescription Describe(const PDF::CFontDescriptor& font) {
  // A negative FontWeight is raised to 0, because the cast to unsigned would turn -1 into
  // 4294967295.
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
  DOC::CFontDescription description(ToText(font.family), {}, font.weight, font.flags, box, 0, 0, font.italicAngle,
                                    font.ascent, font.descent, 0, font.capHeight, font.xHeight, font.stemV, font.stemH);
  // Marks the values as not stated by the font; GetDescriptor also goes by it, to correct the
  // flags even without a program.
  description.isAssumed = true;
  return description;
}

// The stream of the embedded program; null for none.
PDF::CObjectPtr GetProgram(const PDF::CFont& font) {
  const PDF::CFontDescriptor* descriptor = font.GetFontDescriptor();
  return descriptor ? PDF::CFontDescriptor::GetFontFileStream(*descriptor) : nullptr;
}

// The name of the filter of a program that only other readers can decode; else null.
const char* GetForeignFilter(const PDF::CObjectPtr& program) {
  // An array of one filter counts like the bare name. With two or more, filter stays an array,
  // fails the name test below, and the program is decoded in the usual way.
  const PDF::CObjectPtr entry = program["Filter"],
                        filter = entry->IsArray() && entry->GetSize() == 1 ? entry[0] : entry;
  if (!filter->IsName() || program["DecodeParms"]) return nullptr;
  return PDF::FindFilter(filter->GetName()) == PDF::EFilter::Unknown ? filter->GetName() : nullptr;
}

// What a program that we can't make out should be, by its place in the descriptor.
int GetDeclaredType(const PDF::CFont& font) {
  // The descriptor can't be null here: the type is worked out after HasFontFile has said yes, and
  // a program is found through the descriptor.
  const PDF::CFontDescriptor& descriptor = *font.GetFontDescriptor();
  if (descriptor["FontFile"]->IsStream()) return DOC::IStreamFont::Type1;
  if (descriptor["FontFile2"]->IsStream()) return DOC::IStreamFont::TrueType;
  if (!PDF::EqualsName(descriptor["FontFile3"]["Subtype"], "OpenType")) return DOC::IStreamFont::Cff;
  return font.GetFontType() == PDF::CFont::TrueType ? DOC::IStreamFont::OpenTypeTrueType
                                                    : DOC::IStreamFont::OpenTypeCff;
}

}  // namespace

int FindFontFileType(const FONT::CFontData& start) {
  using PDF::CFontProgram, DOC::IStreamFont;
  const bool isOpenType = CFontProgram::IsOpenTypeStream(start.GetBytes());
  if (isOpenType || CFontProgram::IsSFNTStream(start.GetBytes())) {
    // The table decides, not the signature: a file with a plain SFNT start that has a CFF table is
    // still OpenTypeCff. The lookup needs the table directory, not the tables, so start may be cut
    // off after it.
    if (TTF::COffsetTable(start, 0).Find(TTF::Tag("CFF "))) return IStreamFont::OpenTypeCff;
    return isOpenType ? IStreamFont::OpenTypeTrueType : IStreamFont::TrueType;
  }
  if (CFontProgram::IsType1Stream(start.GetBytes())) return IStreamFont::Type1;
  return CFontProgram::IsCFFStream(start.GetBytes()) ? IStreamFont::Cff : IStreamFont::Other;
}

void CFont::GetName(std::u16string& name) const { name = ToNameText(m_font->GetName()); }

void CFont::GetDescriptor(DOC::CFontDescription& description) const {
  // The font's own descriptor wins over the table of standard fonts. A Type 3 font without either
  // leaves description as the caller passed it; for another font there is nothing to tell, so it
  // throws.
  if (const PDF::CFontDescriptor* descriptor = m_font->GetFontDescriptor())
    description = Describe(*descriptor);
  else if (const int standard = PDF::CStandardFontTable::Find(m_font->GetUnicodeName()); standard >= 0)
    description = Describe(PDF::CStandardFontTable::Get(standard));
  else if (m_font->GetFontType() == PDF::CFont::Type3)
    return;
  else
    BSE::Throw(BSE::UnknownError);
  const PDF::CObjectPtr program = GetProgram(*m_font);
  if (const char* filter = GetForeignFilter(program)) description.programFilter = filter;
  if (!description.isAssumed && !program) return;  // readers choose another font by the very flags
  // Clears the bit before it may be set again, since IsSymbolic can say no where the descriptor
  // said yes; the other flags stay.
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
  widths.isAssumed = !m_object["Widths"];
}

BSE::CObjectPtr<DOC::IToUnicode> CFont::GetToUnicode() const { return CToUnicode::Read(m_object["ToUnicode"]); }

// The program is not taken apart for this, and leaves memory at once.
template <class Interface>
int CStreamFont<Interface>::GetEmbeddedType() const {
  if (!m_embeddedType) {
    m_embeddedType = FindFontFileType(FONT::CFontData::Read(GetFontFile(), HeaderSize));
    // The bytes may tell nothing, as when GetFontFile hands them out still encoded by a foreign
    // filter.
    if (*m_embeddedType == Interface::Other) m_embeddedType = GetDeclaredType(*m_font);
  }
  return *m_embeddedType;
}

template <class Interface>
bool CStreamFont<Interface>::HasFontFile() const {
  return GetProgram(*m_font);
}

template <class Interface>
BSE::CObjectPtr<BSE::IStream> CStreamFont<Interface>::GetFontFile() const {
  const PDF::CObjectPtr program = GetProgram(*m_font);
  if (!GetForeignFilter(program)) return program->OnGetDecodedStream();
  const PDF::CStreamPtr stored = program->GetStream();
  // The stored stream may have been read before, so it is set back to its first byte.
  if (stored) stored->Rewind();
  return stored;
}

// The kinds that PDF fonts have of their own are numbered like those of files.
template <class Interface>
int CStreamFont<Interface>::GetFontFileType() const {
  return HasFontFile() ? GetEmbeddedType() : std::max<int>(m_font->GetFontType(), Interface::Other);
}

// The template's methods are defined in this file, not in the header, so each interface it is used
// with must be instantiated here, or linking fails.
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

// Returns the number of entries in the map, which may exceed what fits in glyphs, or -1 if no map
// applies. A caller must therefore read no more than the smaller of count and span.
int CCidKeyedFont::GetCidToGidMap(std::span<uint16_t> glyphs) const {
  // 131072 bytes hold 65536 entries of two bytes, one for each 16-bit CID.
  constexpr size_t MostBytes = 2 << 16;
  const PDF::CObjectPtr stream = GetDescendant()["CIDToGIDMap"];
  // Readers follow the map of an embedded font even if it should have none.
  const bool isMapped = stream->IsStream() && HasFontFile();
  if (m_font->GetFontType() != PDF::CFont::TrueType && !isMapped) return -1;
  if (!stream->IsStream()) {
    // A CFF program might have CIDs of its own: here they are glyph indexes even so.
    if (!HasFontFile() || GetFontFileType() != OpenTypeCff) return -1;
    std::iota(glyphs.begin(), glyphs.end(), 0);
    return static_cast<int>(m_font->GetCodeCount());
  }
  const FONT::CFontData map = FONT::CFontData::Read(stream->OnGetDecodedStream(), MostBytes);
  // The division drops an odd last byte: 5 bytes give 2 entries. Each is big-endian, so the bytes
  // 01 02 mean glyph 258.
  const size_t count = map.GetSize() / 2;
  for (size_t cid = 0; cid < std::min(count, glyphs.size()); ++cid)
    glyphs[cid] = BSE::GetUInt16(map.GetData() + 2 * cid);
  return static_cast<int>(count);
}

BSE::CObjectPtr<DOC::IFont> CResources::GetFont(PDF::CFont* font, CDocument* document, const PDF::CResources& outer,
                                                const CGraphicsState& state, bool knockout) {
  if (!font || font->IsCIDFont()) return nullptr;
  // Type 3 fonts branch off before the lookup by object, because their adapters depend on outer,
  // state and knockout as well, while those made below depend on the font alone.
  if (auto* type3 = dynamic_cast<PDF::CType3Font*>(font)) return GetType3Font(type3, document, outer, state, knockout);
  return FindOrMake<DOC::IFont>(Fonts, font->GetObject(), [&]() -> CPtr<DOC::IFont> {
    if (!font->IsComposite()) return new CSimpleFont(font, GetSimpleEncoding(font, font->GetEncoding()));
    return new CCidKeyedFont(font, GetCmapEncoding(font, font->Get("Encoding"), font->GetEncoding()));
  });
}

}  // namespace PDFDOC
