/*
 * Hands out the content streams of glyphs by name, and keeps the decoded bytes of short ones so
 * that a glyph asked for again need not be decoded again.
 */
#include "font/pdf/type3_font.h"

#include "bse/stream/memory_stream.h"
#include "font/base/font_data.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Without a matrix the em has the usual thousand units; with one unit a single letter would cover the page.
BSE::CMatrix ReadFontMatrix(const CObjectPtr& array) {
  constexpr int Elements = 6;
  return array->IsArray() && array->GetSize() == Elements ? GetMatrix(array) : BSE::CMatrix(0.001, 0, 0, 0.001, 0, 0);
}

}  // namespace

CType3Font::CType3Font(CDocument* document, const PDF::CObjectPtr& dictionary)
    : CSimpleFont(document, dictionary), m_fontMatrix(ReadFontMatrix(dictionary["FontMatrix"])) {}

CStreamPtr CType3Font::GetCharProc(const char* glyphName) const {
  constexpr size_t MaxKeptSize = 16384;
  if (!glyphName) return nullptr;
  if (const auto kept = m_charProcs.find(glyphName); kept != m_charProcs.end()) return kept->second->Duplicate();
  const PDF::CObjectPtr procedure = Get("CharProcs")[glyphName];
  if (!procedure->IsStream()) return nullptr;
  const FONT::CFontData content = FONT::CFontData::Read(procedure->OnGetDecodedStream(), MaxKeptSize);
  // Content that fills the limit may have been cut off, so even a procedure of exactly 16384 bytes
  // is not kept. Read has already consumed the first stream, hence a new one here, at every such
  // call.
  if (content.GetSize() == MaxKeptSize) return procedure->OnGetDecodedStream();
  const CStreamPtr kept = BSE::MakeObject<BSE::CMemoryStream>(content.GetData(), content.GetSize());
  return m_charProcs.emplace(glyphName, kept).first->second->Duplicate();
}

}  // namespace PDF
