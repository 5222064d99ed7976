/*
 * Hands out descriptor and font file objects through the document's cache, under keys that join
 * the PDF object with the way the font uses it. A descriptor finds its stream under one of three
 * entries and keeps the file object made for it. The file object parses the program at the first
 * request and remembers the outcome, until a program is set from outside or given away.
 */
#include "font/pdf/font_descriptor.h"

#include "bse/work_limit.h"
#include "font/pdf/font.h"
#include "font/pdf/font_cache.h"
#include "font/program/font_program.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr const char* FontFileKeys[] = {"FontFile", "FontFile2", "FontFile3"};

// Fonts with the same key make the same use of the object.
std::string MakeKey(const CObjectPtr& object, const CFont* font) {
  std::string key = CFontCache::MakeKey(*object);
  // The key of the object is followed by C or S and the key of /Encoding, so a composite and a
  // simple font with the same stream get separate objects.
  if (font) key += (font->IsComposite() ? "C" : "S") + CFontCache::MakeKey(*font->Get("Encoding"));
  return key;
}

}  // namespace

CFontFile::CFontFile(CDocument* document, const PDF::CObjectPtr& stream) : CFontBase(document, stream) {}
CFontFile::~CFontFile() = default;

CFontFile* CFontFile::Create(CDocument* document, const CFont* font, const PDF::CObjectPtr& stream) {
  std::string key = MakeKey(stream, font);
  if (font) key += font->GetDescriptorFlags() & FontFlag::Symbolic ? 's' : 'n';
  return CFontCache::Get(document)->FindOrMake<CFontFile>(CFontCache::FontFiles, key,
                                                          [&] { return new CFontFile(document, stream); });
}

CFontProgram* CFontFile::GetProgram() {
  // The flag is set before the read, so a stream that failed is not read again: later calls answer
  // the null left here.
  if (std::exchange(m_isLoaded, true)) return m_program.get();
  constexpr int WorkForEachByte = 20;
  const FONT::CFontData data = FONT::CFontData::Read(GetObject()->OnGetDecodedStream());
  m_size = data.GetSize();
  // The size stays recorded when a limit refuses the program. A program of 50,000 bytes asks for
  // 1,000,000 units of work.
  if (BSE::CWorkLimit::TakeRoom(m_size) && BSE::CWorkLimit::Spend(WorkForEachByte * m_size))
    m_program = CFontProgram::Create(data, nullptr, true);
  return m_program.get();
}

void CFontFile::SetFontProgram(std::unique_ptr<CFontProgram> program) {
  m_program = std::move(program);
  // Setting null clears both flags, so the next GetProgram goes back to the stream.
  m_isLoaded = m_isGiven = m_program != nullptr;
}

std::unique_ptr<CFontProgram> CFontFile::DetachProgram() {
  // Loads first, so that a program nobody has asked for yet can be handed over too.
  GetProgram();
  m_isLoaded = m_isGiven = false;
  return std::move(m_program);
}

bool CFontFile::IsChanged() const { return m_isGiven || (m_program && m_program->IsChanged()); }

CFontDescriptor* CFontDescriptor::Create(CDocument* document, const CFont* font, const PDF::CObjectPtr& descriptor) {
  return CFontCache::Get(document)->FindOrMake<CFontDescriptor>(
      CFontCache::Descriptors, MakeKey(descriptor, font), [&] { return new CFontDescriptor(document, descriptor); });
}

BSE::CRect CFontDescriptor::GetFontBBox() const { return GetRect(Get("FontBBox")); }

CFontFile* CFontDescriptor::GetFontFile(const CFont* font) {
  // The font matters just for the call that makes the file; later calls get the stored one
  // whatever font they pass.
  if (!m_fontFile) {
    if (const PDF::CObjectPtr stream = GetFontFileStream(*this))
      m_fontFile = CFontFile::Create(m_document, font, stream);
  }
  return m_fontFile;
}

int CFontDescriptor::GetFontFileKind() const {
  for (size_t i = 0; i < std::size(FontFileKeys); ++i) {
    if (Get(FontFileKeys[i])) return static_cast<int>(i) + 1;
  }
  return 0;
}

// The kind must be 1 to 3, as 2 for "FontFile2". The 0 that GetFontFileKind answers for none would
// index before the table.
const char* CFontDescriptor::GetFontFileKey(int kind) { return FontFileKeys[kind - 1]; }

PDF::CObjectPtr CFontDescriptor::GetFontFileStream(const PDF::CObjectPtr& descriptor) {
  for (const char* key : FontFileKeys) {
    // An entry that is not a stream is passed over, and the next key is tried.
    if (PDF::CObjectPtr stream = descriptor[key]; stream->IsStream()) return stream;
  }
  return nullptr;
}

}  // namespace PDF
