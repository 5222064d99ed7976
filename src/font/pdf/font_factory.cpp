// Chooses the class for a font dictionary. Files often name the wrong subtype, so an embedded program has the last
// word.
#include <string_view>

#include "bse/system/trace.h"
#include "font/pdf/composite_font.h"
#include "font/pdf/font_cache.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/type3_font.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

// Unknown leads to the same classes as Type1, except that a simple font must then show other signs
// of being a font.
enum class EOutlines { Unknown, Type1, TrueType, CFF };

// CFF is not among the results, since a subtype does not tell it from Type 1; just the embedded
// program does. Type0 and Type3 would give Unknown, but MakeFont deals with them before it asks.
EOutlines GetDeclaredOutlines(std::string_view subtype) {
  if (subtype == "Type1" || subtype == "MMType1" || subtype == "CIDFontType0") return EOutlines::Type1;
  if (subtype == "TrueType" || subtype == "CIDFontType2") return EOutlines::TrueType;
  return EOutlines::Unknown;
}

// Tells the format from the first bytes, whichever key of the descriptor holds the stream. Without
// a readable stream, or with one of no known format, the result is Unknown and the declared
// subtype decides.
EOutlines GetEmbeddedOutlines(const CObjectPtr& font) {
  constexpr size_t HeaderSize = 256;
  const CObjectPtr stream = CFontDescriptor::GetFontFileStream(font["FontDescriptor"]);
  const FONT::CFontData header = FONT::CFontData::Read(stream->OnGetDecodedStream(), HeaderSize);
  if (!header) return EOutlines::Unknown;
  if (CFontProgram::IsSFNTStream(header.GetBytes())) return EOutlines::TrueType;
  if (CFontProgram::IsType1Stream(header.GetBytes())) return EOutlines::Type1;
  return CFontProgram::IsCFFStream(header.GetBytes()) ? EOutlines::CFF : EOutlines::Unknown;
}

CFont* MakeCIDFont(CDocument* document, const CObjectPtr& dictionary, EOutlines outlines) {
  if (outlines == EOutlines::TrueType) return new CCIDType2Font(document, dictionary);
  if (outlines == EOutlines::CFF) return new CCIDType0CFont(document, dictionary);
  return new CCIDType0Font(document, dictionary);
}

// Null if nothing suggests a font: <</Subtype/Foo>> gives none, while a /BaseFont name or an
// /Encoding of any kind is enough for a Type 1 font.
CFont* MakeSimpleFont(CDocument* document, const CObjectPtr& dictionary, EOutlines outlines) {
  if (outlines == EOutlines::TrueType) return new CTrueTypeFont(document, dictionary);
  if (outlines == EOutlines::CFF) return new CType1CFont(document, dictionary);
  const bool looksLikeFont = outlines == EOutlines::Type1 || dictionary["BaseFont"]->IsName() || dictionary["Encoding"];
  return looksLikeFont ? new CType1Font(document, dictionary) : nullptr;
}

// Some writers give the descendant itself an empty list of them.
bool HasDescendants(const CObjectPtr& font, std::string_view subtype) {
  const CObjectPtr descendants = font["DescendantFonts"];
  // For the two descendant subtypes the entry counts only if it leads to a dictionary. With
  // /DescendantFonts[] a CIDFontType2 thus stays a descendant and does not become a Type 0 font.
  if (subtype != "CIDFontType0" && subtype != "CIDFontType2") return bool(descendants);
  return descendants->IsDictionary() || descendants[0]->IsDictionary();
}

CFont* MakeFont(CDocument* document, const CObjectPtr& dictionary) {
  const CObjectPtr subtypeName = dictionary["Subtype"];
  const char* subtype = subtypeName->IsName() ? subtypeName->GetName() : "";
  // This comes before the outlines are looked at, because a Type 0 font has its program in the
  // descendant and its subtype would be traced as unimplemented.
  if (EqualsName(subtypeName, "Type0") || HasDescendants(dictionary, subtype))
    return new CType0Font(document, dictionary);
  if (EqualsName(subtypeName, "Type3")) return new CType3Font(document, dictionary);
  const EOutlines declared = GetDeclaredOutlines(subtype), embedded = GetEmbeddedOutlines(dictionary);
  // Only a trace: the embedded program or the other entries may still lead to a class.
  if (declared == EOutlines::Unknown) BSE::Trace("E", "PDF Font", "Unimplemented font type %s", subtype);
  const EOutlines outlines = embedded != EOutlines::Unknown ? embedded : declared;
  // The program chooses the kind of outlines but not between simple and descendant. A TrueType
  // program turns /Type1 into CTrueTypeFont and /CIDFontType0 into CCIDType2Font. Only with an
  // unknown subtype does /CIDSystemInfo mark a descendant.
  const bool isDescendant =
      declared != EOutlines::Unknown ? std::string_view(subtype).starts_with("CID") : bool(dictionary["CIDSystemInfo"]);
  return isDescendant ? MakeCIDFont(document, dictionary, outlines) : MakeSimpleFont(document, dictionary, outlines);
}

}  // namespace

// Null without a document or for anything but a dictionary. Otherwise the font comes from the
// cache of the document, which calls MakeFont when it has none for the key.
CFont* CFont::Create(CDocument* document, const PDF::CObjectPtr& dictionary) {
  if (!document || !dictionary->IsDictionary()) return nullptr;
  // A direct dictionary that has been edited would have another key.
  if (auto* font = dynamic_cast<CFont*>(dictionary->GetSemanticObject());
      font && !dictionary->IsIndirect() && font->m_document == document)
    return font;
  return CFontCache::Get(document)->FindOrMake<CFont>(CFontCache::Fonts, CFontCache::MakeKey(*dictionary),
                                                      [&] { return MakeFont(document, dictionary); });
}

}  // namespace PDF
