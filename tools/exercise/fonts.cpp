// Copies the document with each embedded font program cut down to the glyphs that are shown with it. With
// "unicode" the Unicode maps of those fonts are written anew as well.
#include <deque>
#include <set>

#include "edit/copy/document_copier.h"
#include "font/cmap/to_unicode.h"
#include "font/pdf/font_cache.h"
#include "font/pdf/font_descriptor.h"
#include "font/program/font_program.h"
#include "pdf/content/read/content_parser.h"
#include "pdf/content/read/text_layout.h"
#include "pdf/document/page.h"
#include "pdf/file/file.h"
#include "tools/exercise/road.h"

namespace EXERCISE {
namespace {

using PDF::CFontProgram;
using PDF::CObjectPtr;

// Fonts with different encodings read the same stream each for itself; the glyphs of all go to the first one.
class CShownGlyphs {
public:
  explicit CShownGlyphs(PDF::CDocument& document) : m_document(document) {}

  bool ReadDocument(const SJob& job);

  // Marks the glyph that a code selects in the usage list of the font's embedded program. A font
  // without such a program has nothing to cut and is passed over.
  void Add(PDF::CFont& font, uint32_t code) {
    CFontProgram* program = font.GetFontProgram();
    if (!program) return;
    PDF::CFontFile* file = font.GetFontDescriptor()->GetFontFile(&font);
    // The key is the object number of the font file, so fonts that share a program meet in one
    // entry and their uses add up. Cutting for one of them alone would lose glyphs of the others.
    SProgram& entry = m_programs.try_emplace(file->GetObject()->GetObjNumber(), file).first->second;
    // Readers differ in the character map of a simple font that they go by.
    entry.uses |=
        font.IsComposite() ? +CFontProgram::ForCIDFont : CFontProgram::ForUnicodeFont | CFontProgram::ForSymbolicFont;
    entry.staysWhole |= font.IsComposite() && program->GetProgramType() == CFontProgram::Type1Program;
    const uint16_t* table = font.GetGlyphIndexTable();
    // Without a table the code is the glyph itself. With one, code 65 and table[65] = 36 mark
    // glyph 36, and a code past the end of the table marks glyph 0.
    const size_t glyph = !table ? code : code < font.GetCodeCount() ? table[code] : 0;
    if (std::vector<uint8_t>& usage = entry.file->GetProgram()->GetGlyphUsage(); glyph < usage.size()) usage[glyph] = 1;
  }

  // Needs the marks of all pages, so it comes after ReadDocument. A program that Subset declines
  // stays embedded as it is and is no failure; a failed Embed is.
  bool CutAndEmbed() {
    for (const auto& [number, entry] : m_programs) {
      CFontProgram& program = *entry.file->GetProgram();
      if (entry.staysWhole || m_ofFields.contains(number) || !program.IsWhole()) continue;
      program.CompleteGlyphUsage();
      if (program.Subset(entry.uses) && !entry.file->Embed(entry.uses, "FlateDecode")) return false;
    }
    return true;
  }

private:
  struct SProgram {
    explicit SProgram(PDF::CFontFile* first) : file(first) {}

    BSE::CObjectPtr<PDF::CFontFile> file;
    uint32_t uses = 0;
    bool staysWhole = false;
  };

  static void ForEachValue(const CObjectPtr& dictionary, auto visit) {
    for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i))
      visit(dictionary->GetValue(i));
  }
  void Parse(BSE::IStream* content, const CObjectPtr& resources);
  void Find(const CObjectPtr& content, const CObjectPtr& outerResources);
  void ReadPage(const PDF::CPage& page, const CObjectPtr& fieldResources);

  PDF::CDocument& m_document;
  std::map<int, SProgram> m_programs;
  // m_found keeps a stream from being queued twice, which also ends cycles of content that leads
  // back to itself.
  std::set<int> m_found, m_ofFields;                        // numbers of streams
  std::map<const void*, CObjectPtr> m_searched;             // resources; held, so that no others get their address
  // Parse holds a reference into the front entry while Find appends. Appending to a deque leaves
  // references to its elements valid; a vector would lose them when it grows.
  std::deque<std::pair<CObjectPtr, CObjectPtr>> m_waiting;  // content and its resources
};

class CGlyphFinder : public PDF::CContentParser {
public:
  CGlyphFinder(CShownGlyphs& glyphs, PDF::CDocument* document, BSE::IStream* content)
      : CContentParser(document, content, {}, 0), m_glyphs(glyphs) {
    SetIgnoreOptionalContent(true);
  }

protected:
  std::unique_ptr<CContentParser> CreateParser(PDF::CDocument* document, BSE::IStream* content, const BSE::CRect&,
                                               int) override {
    // A nested parser reports to the same CShownGlyphs, so text inside forms counts like that of
    // the page.
    return std::make_unique<CGlyphFinder>(m_glyphs, document, content);
  }
  void OnImage(const char*) override {}
  void OnShowString(const PDF::COperand& string) override {
    if (m_state.font)
      PDF::CTextLayout(*m_state.font, {}).Walk(&string, 1, [this](uint32_t code, double, double) {
        m_glyphs.Add(*m_state.font, code);
      });
  }

private:
  CShownGlyphs& m_glyphs;
};

// The parser enters forms itself, but not the other content that resources lead to.
void CShownGlyphs::Parse(BSE::IStream* content, const CObjectPtr& resources) {
  PDF::CParserContext context(&m_document, resources);
  if (BSE::IsValidStream(content)) CGlyphFinder(*this, &m_document, content).Parse(&context, true);
  // The content is parsed before this check, because pages that share resources still show
  // different text. The resources themselves need only one search.
  if (!m_searched.emplace(resources.Get(), resources).second) return;
  for (const char* category : {"Pattern", "XObject"})
    ForEachValue(resources[category], [&](const CObjectPtr& item) {
      // Forms and tiling patterns must have a BBox. Images and shading patterns have none, and no
      // text operators either.
      if (item["BBox"]) Find(item, resources);
    });
  // The group of a soft mask is a form that can show text. SMask may also be the name None, which
  // leads to no stream.
  ForEachValue(resources["ExtGState"], [&](const CObjectPtr& state) { Find(state["SMask"]["G"], resources); });
  ForEachValue(resources["Font"], [&](const CObjectPtr& font) {
    // The glyphs of a Type 3 font are content streams that may show text in other fonts. Names in
    // them resolve in their own Resources, else in the font's, else in those around the font.
    ForEachValue(font["CharProcs"],
                 [&](const CObjectPtr& glyph) { Find(glyph, font["Resources"] ? font["Resources"] : resources); });
  });
}

// Only queues the stream, and ReadPage parses it later, so deep nesting lengthens the queue and
// not the call stack. A stream that is reached twice keeps the resources of its first finding.
void CShownGlyphs::Find(const CObjectPtr& content, const CObjectPtr& outerResources) {
  if (content->IsStream() && m_found.insert(content->GetObjNumber()).second)
    m_waiting.emplace_back(content, content["Resources"] ? content["Resources"] : outerResources);
}

void CShownGlyphs::ReadPage(const PDF::CPage& page, const CObjectPtr& fieldResources) {
  Parse(page.GetContents(), page.GetResources());
  for (int i = 0; i < page["Annots"]->GetSize(); ++i)
    ForEachValue(page["Annots"][i]["AP"], [&](const CObjectPtr& appearance) {
      // An entry of AP is either one stream or a dictionary with a stream for each state, as for a
      // check box. Find ignores the dictionary, and its values are visited next.
      Find(appearance, fieldResources);
      if (!appearance->IsStream())
        ForEachValue(appearance, [&](const CObjectPtr& state) { Find(state, fieldResources); });
    });
  // Parse may append more content, so this runs until nothing new turns up. The entry is popped
  // only when Parse is done with it.
  for (; !m_waiting.empty(); m_waiting.pop_front())
    Parse(m_waiting.front().first->OnGetDecodedStream(), m_waiting.front().second);
}

bool CShownGlyphs::ReadDocument(const SJob& job) {
  // Readers set the values of fields anew, in any glyph of these fonts.
  const CObjectPtr fieldResources = m_document.GetCatalog()["AcroForm"]["DR"];
  ForEachValue(fieldResources["Font"], [&](const CObjectPtr& font) {
    // The descriptor of a composite font belongs to its descendant font.
    const CObjectPtr owner = font["DescendantFonts"] ? font["DescendantFonts"][0] : font;
    m_ofFields.insert(PDF::CFontDescriptor::GetFontFileStream(owner["FontDescriptor"])->GetObjNumber());
  });
  // Each page has a work limit of its own. A page that is not read to the end stops the road,
  // since cutting with incomplete marks would drop glyphs that are shown.
  for (int number = 1; number <= m_document.GetPageCount(); ++number)
    if (!job.DoWithinLimit([&] { return ReadPage(m_document.GetPage(number), fieldResources), true; })) return false;
  return true;
}

bool RewriteUnicodeMaps(PDF::CDocument& document) {
  for (PDF::CFont* font : PDF::CFontCache::Get(&document)->GetFonts()) {
    // The cast also gives null for a font without a map, so maps are replaced but none are added.
    if (!dynamic_cast<const PDF::CToUnicode*>(font->GetToUnicode())) continue;
    const CObjectPtr stream = document.GetFile()->CreateObject();
    const PDF::CStreamPtr encoder = stream->OnGetEncodeFilter("FlateDecode", nullptr);
    if (!font->CreateToUnicode()->Write(encoder, font->GetUnicodeName()) || !encoder->Finish()) return false;
    font->GetObject()->SetDirty(true);
    // Comes after the encoder has finished, so a failed write leaves the font with its old map.
    font->GetObject()->AddEntry("ToUnicode", stream);
  }
  return true;
}

bool CopyWithSubsets(const SJob& job) {
  PDF::CDocumentCopier copier(job.errors);
  if (!job.OpenSource(copier)) return false;
  CShownGlyphs glyphs(*copier.GetSourceDocument());
  if (!glyphs.ReadDocument(job)) return false;
  if (job.option == std::string_view("unicode") && !RewriteUnicodeMaps(*copier.GetSourceDocument())) return false;
  return glyphs.CutAndEmbed() && job.CopyDocument(copier);
}

const CRoad FontsRoad("fonts", CopyWithSubsets);

}  // namespace
}  // namespace EXERCISE
