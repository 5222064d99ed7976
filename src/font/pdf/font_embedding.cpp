// What fonts and their files do to write their programs.
#include "bse/stream/memory_stream.h"
#include "font/encoding/encoding.h"
#include "font/pdf/composite_font.h"
#include "font/pdf/font_descriptor.h"
#include "font/program/font_program_opentype.h"
#include "font/program/font_program_type1.h"
#include "pdf/object/direct_object.h"

namespace PDF {

namespace {

void DescribeProgram(CObject& stream, const CFontProgram& program, uint32_t uses) {
  using enum CFontProgram::EUse;
  // The old entries go first, since the new program may be of another kind: a /Length2 left from a
  // Type 1 program would be wrong beside CFF data.
  for (const char* key : {"Length1", "Length2", "Length3", "Subtype"}) stream.DeleteEntry(key);
  if (program.GetFontFileType() == CFontProgram::CFFProgram) {
    // True when ForCIDFont is the only one set of these three uses. Together with ForUnicodeFont,
    // a bare CFF program is labelled Type1C.
    const bool isForCIDs = (uses & (ForCIDFont | ForUnicodeFont | ForSymbolicFont)) == ForCIDFont;
    const bool isOpenType = dynamic_cast<const CFontProgramOpenType*>(&program);
    stream.AddEntry("Subtype", new CNameObject(isOpenType ? "OpenType" : isForCIDs ? "CIDFontType0C" : "Type1C"));
    return;
  }
  stream.AddEntry("Length1", new CIntegerObject(program.GetLength1()));
  // A Type 1 program has three parts, and a reader needs the lengths of the encrypted part and the
  // trailer to find their borders.
  if (const auto* type1 = dynamic_cast<const CFontProgramType1*>(&program)) {
    stream.AddEntry("Length2", new CIntegerObject(type1->GetFont().encryptedLength));
    stream.AddEntry("Length3", new CIntegerObject(type1->GetFont().trailerLength));
  }
}

void SetName(const CObjectPtr& dictionary, const char* key, const BSE::WChar* name) {
  dictionary->SetDirty(true);
  dictionary->AddEntry(key, new CNameObject(name));
}

BSE::CWString RemoveSubsetTags(BSE::CWString name) {
  // Repeats until the length stays the same, so "ABCDEF+GHIJKL+Foo" loses both tags. An empty name
  // skips the loop.
  for (size_t length = 0; length != name.GetLength(); name = RemoveSubsetTag(name)) length = name.GetLength();
  return name;
}

}  // namespace

bool CFontFile::Embed(uint32_t uses, const char* filter) {
  CFontProgram* program = GetProgram();
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  // The program is written to memory first, so one that can't be cleaned or written leaves the
  // stream untouched.
  if (!program || !program->IsWhole() || !program->Clean(uses) || !program->Write(file)) return false;
  PDF::CObject& stream = *GetObject();
  stream.SetDirty(true);
  const CStreamPtr encoder = stream.OnGetEncodeFilter(filter, nullptr);
  if (!encoder || !encoder->WriteAll(file->GetArray().GetData(), file->GetArray().GetSize()) || !encoder->Finish())
    return false;
  DescribeProgram(stream, *program, uses);
  return true;
}

bool CFont::ExportFontProgram(BSE::IStream* stream, bool installable, bool byUnicode) {
  CFontProgram* program = GetFontProgram();
  return program && BSE::IsValidStream(stream) &&
         program->Export(stream, this, stream->GetName(), installable, byUnicode);
}

void CFont::UpdateSubsetName() {
  m_unicodeName.reset();
  BSE::CWString name = RemoveSubsetTags(GetUnicodeName()), suffix;
  CFontProgram* program = GetFontProgram();
  // The old tags are gone by now, so a repeated call replaces the tag instead of stacking another
  // in front.
  if (const BSE::WChar* tag = program ? program->MakeSubsetTag() : nullptr) name = BSE::CWString(tag) + u"+" + name;

  const auto* composite = dynamic_cast<const CType0Font*>(this);
  CFont* descendant = composite ? composite->GetDescendant() : nullptr;
  // For "Foo-Identity-H" the CMap part is cut off and put back on the outer font alone: that
  // becomes "ABCDEF+Foo-Identity-H", while descendant, descriptor and program become "ABCDEF+Foo".
  // Without the cut, the suffix would be doubled.
  if (descendant && descendant->IsSubtype("CIDFontType0") && GetEncoding()->GetName()) {
    suffix = BSE::CWString(u"-") + BSE::Utf8ToWide(GetEncoding()->GetName());
    if (name.GetView().ends_with(suffix.GetView()))
      name = BSE::CWString(name.GetData(), name.GetLength() - suffix.GetLength());
  }
  m_unicodeName = name + suffix;
  SetName(*this, "BaseFont", *m_unicodeName);
  if (descendant) {
    SetName(*descendant, "BaseFont", name);
    descendant->m_unicodeName = name;
  }
  if (const CFontDescriptor* descriptor = GetFontDescriptor()) SetName(*descriptor, "FontName", name);
  if (program) program->SetFontName(name);
}

bool CFont::MergeFontPrograms(CFont& other, uint32_t uses) {
  CFontProgram *program = GetFontProgram(), *otherProgram = other.GetFontProgram();
  if (!program || !otherProgram) return false;
  // Fonts that share a program already have nothing to merge, and going on would detach the
  // program they both use.
  if (program == otherProgram) return true;
  // Taken before the merge, which may change them; the loop at the end compares them with the new
  // counts.
  const uint32_t oldCounts[] = {GetCodeCount(), other.GetCodeCount()};
  if (program->Merge(otherProgram, uses) == CFontProgram::NotMerged) return false;

  CFontDescriptor* otherDescriptor = other.GetFontDescriptor();
  // The returned pointer is not kept, so the detached program is freed with this statement. Don't
  // use `otherProgram` below it.
  otherDescriptor->GetFontFile(&other)->DetachProgram();
  // From here both descriptors hold the same file object, and the other one counts as changed.
  otherDescriptor->SetFontFile(GetFontDescriptor()->GetFontFile(this));
  for (const auto& [font, oldCount] : {std::pair(this, oldCounts[0]), std::pair(&other, oldCounts[1])}) {
    // Tables made before the merge may hold glyph numbers that no longer fit the joined program.
    font->ForgetGlyphTable();
    if (const uint32_t count = font->GetCodeCount(); count != oldCount) font->SetCodeCount(oldCount, count);
  }
  return true;
}

}  // namespace PDF
