/*
 * Makes fonts for new text and finishes them when the document is saved. Get looks a request up by
 * a key of the file's digest and the options, and has CFontMaker make what isn't there. A font
 * that comes back locked waits in m_pending while text is shown with it; PrepareSave then
 * completes and writes it through CompletePending, after which the caches start empty.
 */
#include "edit/creator/created_fonts.h"

#include <algorithm>

#include "bse/system/hash.h"
#include "bse/text/digits.h"
#include "edit/creator/creator.h"
#include "edit/creator/font_completion.h"
#include "font/installed/installed_font.h"
#include "font/pdf/compound_font.h"
#include "font/pdf/font.h"
#include "pdf/content/write/text_encoder.h"
#include "pdf/file/file.h"

namespace PDF {

namespace {

SFontSource MakeFontSource(BSE::IStream* stream, FONT::CFontData data) {
  unsigned char digest[BSE::SMD5::DigestSize];
  // The digest has to be computed before data is moved into the result.
  const bool isHashed = BSE::CHashMD5().Compute(data.GetData(), data.GetSize(), digest);
  return {stream, std::move(data), isHashed ? BSE::ToHex(digest) : ""};
}

std::string GetFaceKey(const BSE::WChar* name) { return name ? BSE::WideToUtf8(name).GetData() : "none"; }

// The digest "ab12" with the face "Sans", "WinAnsiEncoding", subset and embed gives
// "ab12-Sans-WinAnsiEncoding-1-1". As the digest stands for the content, two streams with the same
// bytes share a font.
std::string MakeFontKey(const std::string& origin, const SFontRequest& request) {
  return origin + '-' + GetFaceKey(request.faceName) + '-' + request.encoding + (request.subset ? "-1" : "-0") +
         (request.embed ? "-1" : "-0");
}

}  // namespace

CFont* CCreator::CreateFont(BSE::IStream* data, const BSE::WChar* faceName, const char* encoding, bool subset,
                            bool embed) {
  if (!BSE::IsValidStream(data) || !encoding) return nullptr;
  return CCreatedFonts::Of(*this).Get(data, {faceName, encoding, subset, embed});
}

CFont* CCreator::CreateInstalledFont(const CInstalledFont* font, const char* encoding, bool subset, bool embed) {
  return font && encoding ? CCreatedFonts::Of(*this).Get(*font, {font->Name, encoding, subset, embed}) : nullptr;
}

CCreatedFonts& CCreatedFonts::Of(CDocument& document) {
  return document.GetPart<CCreatedFonts>(EDocumentPart::CreatedFonts, document);
}

CCreatedFonts::~CCreatedFonts() = default;

SFontSource CCreatedFonts::FindSource(BSE::IStream* stream) const {
  // A stream that was opened for an installed font is recognized by its pointer, which saves
  // reading and hashing it again.
  for (const auto& [name, source] : m_installed)
    if (source.stream == stream) return source;
  return MakeFontSource(stream, FONT::CFontData::Read(stream));
}

CFont* CCreatedFonts::Get(BSE::IStream* data, const SFontRequest& request) { return Get(FindSource(data), request); }

CFont* CCreatedFonts::Get(const CInstalledFont& installed, SFontRequest request) {
  SFontSource& source = m_installed[GetFaceKey(installed.Name)];
  // The lookup has added an empty entry if there was none, and missing data tells that it is still
  // to be filled.
  if (!source.data)
    source = MakeFontSource(OpenInstalledFontStream(installed, m_document.GetFile()), installed.GetData());
  return BSE::IsValidStream(source.stream.Get()) ? Get(source, request) : nullptr;
}

CFont* CCreatedFonts::Get(const SFontSource& source, const SFontRequest& request) {
  const std::string key = MakeFontKey(source.digest, request);
  if (const auto found = m_fonts.find(key); found != m_fonts.end()) return found->second;
  CFont* font = CFontMaker(m_document, source, request, m_descriptors).Make();
  // Failures are not remembered, so the same request is tried anew next time.
  if (!font) return nullptr;
  // A lock on the font's object means that it is not complete yet; other fonts need no further
  // work here.
  if (font->GetObject()->IsLocked()) m_pending.push_back(font);
  return m_fonts[key] = font;
}

bool CCreatedFonts::Complete(CFont& font) {
  // Resources may name a font in which nothing was shown: it has to be in the file all the same.
  const bool isComposite = font.IsComposite();
  const std::vector<uint8_t>& usage = font.GetUsageFlags();
  // For a simple font the search starts at code 1, so use of code 0 alone doesn't count and the
  // space is marked as well. A composite font is searched from 0, and gets 0 marked if nothing was
  // used.
  if (std::none_of(usage.begin() + !isComposite, usage.end(), std::identity()))
    MarkCodeUsed(font, isComposite ? 0 : ' ');
  if (!(isComposite ? CompleteCIDFont(m_document, font) : CompleteSimpleFont(m_document, font))) return false;
  // Completion changes the font's object, so unlocking and writing have to come after it.
  font.GetObject()->Unlock();
  return font.GetObject()->Flush(true);
}

bool CCreatedFonts::CompletePending() {
  // A font that has been unlocked in the meantime counts as done.
  const auto complete = [this](CFont* font) { return !font->GetObject()->IsLocked() || Complete(*font); };
  const auto finishMembers = [](CFont* font) { return !font->GetCompoundFont() || font->GetCompoundFont()->Finish(); };
  // Compound fonts are finished in a second pass, when all waiting fonts are complete. The first
  // failure ends the work, but everything is forgotten even then.
  const bool isComplete = std::ranges::all_of(m_pending, complete) && std::ranges::all_of(m_pending, finishMembers);
  Forget();
  return isComplete;
}

// The fonts must go from m_fonts along with m_pending: otherwise Get would hand out a font already
// written, and new text in it would miss its glyphs.
void CCreatedFonts::Forget() {
  m_pending = {};
  m_fonts.clear();
  m_installed.clear();
  m_descriptors.clear();
}

}  // namespace PDF
