// Tells the kinds of font programs apart by their first bytes.
#include <algorithm>

#include "bse/error.h"
#include "bse/system/trace.h"
#include "font/program/font_program_opentype.h"
#include "font/program/font_program_type1.h"
#include "font/program/truetype_collection.h"

namespace PDF {

namespace {

// Where the font begins: of a collection the face of that name, or else the first one.
size_t FindStart(const FONT::CFontData& data, const BSE::WChar* faceName) {
  // Data without member offsets is no collection, so its font starts at byte 0.
  const std::vector<uint32_t> offsets = TTF::GetMemberOffsets(data.GetBytes());
  if (offsets.empty()) return 0;
  if (!faceName) return offsets.front();
  // The names of the faces are looked at just when one is asked for. A name that isn't found leads
  // to the first face and not to a failure.
  const CTrueTypeCollection collection(data);
  const CTrueTypeCollection::SEntry* face = collection.FindFace(faceName);
  return face ? face->offset : offsets.front();
}

// Picks the class by the signature and returns an object that has read nothing yet; Create has to
// call its Read. Null means that no signature fits.
std::unique_ptr<CFontProgram> CreateEmpty(const FONT::CFontData& data, const BSE::WChar* faceName) {
  const size_t offset = FindStart(data, faceName);
  // The signature tested is that of the chosen face, because a collection starts with a header of
  // its own that doesn't tell the kind of its members.
  const FONT::CBytes start = data.GetPart(offset, SIZE_MAX).GetBytes();
  if (CFontProgram::IsOpenTypeStream(start)) return std::make_unique<CFontProgramOpenType>();
  if (CFontProgram::IsSFNTStream(start)) {
    // Some fonts with CFF outlines carry the version of TrueType fonts.
    if (TTF::COffsetTable(data, offset).Find(TTF::Tag("CFF "))) return std::make_unique<CFontProgramOpenType>();
    return std::make_unique<CFontProgramTrueType>();
  }
  if (CFontProgram::IsType1Stream(start)) return std::make_unique<CFontProgramType1>();
  if (CFontProgram::IsCFFStream(start)) return std::make_unique<CFontProgramType1C>();
  return nullptr;
}

}  // namespace

bool CFontProgram::IsType1Stream(FONT::CBytes start) {
  if (start.size() >= 2 && start[0] == PFB::SegmentMarker && start[1] == PFB::TextSegment) return true;
  // White space before "%!" is skipped, so "\r\n%!PS" passes. In empty or blank data the search
  // stops at the end, the difference is 0 and no byte is read.
  const auto text = std::ranges::find_if(start, [](int c) { return c != ' ' && c != '\t' && c != '\r' && c != '\n'; });
  return start.end() - text >= 2 && text[0] == '%' && text[1] == '!';
}

bool CFontProgram::IsCFFStream(FONT::CBytes start) { return CFF::CCFF::HasHeader(start); }

bool CFontProgram::IsSFNTStream(FONT::CBytes start) {
  const uint32_t version = TTF::GetFileVersion(start);
  // The start of a whole collection counts as well, not just that of a single font.
  return version == TTF::TrueTypeVersion || version == TTF::AppleVersion || version == TTF::CollectionVersion;
}

bool CFontProgram::IsOpenTypeStream(FONT::CBytes start) { return TTF::GetFileVersion(start) == TTF::OpenTypeVersion; }

std::unique_ptr<CFontProgram> CFontProgram::Create(BSE::IStream* stream, const BSE::WChar* faceName, bool tolerant) {
  return stream ? Create(FONT::CFontData::Read(stream), faceName, tolerant) : nullptr;
}

std::unique_ptr<CFontProgram> CFontProgram::Create(const FONT::CFontData& data, const BSE::WChar* faceName,
                                                   bool tolerant) {
  try {
    // The program lives inside the try block, so a failed or interrupted Read frees it before null
    // is returned.
    std::unique_ptr<CFontProgram> program = CreateEmpty(data, faceName);
    if (program && program->Read(data, faceName, tolerant)) return program;
    BSE::Trace("E", FontProgramTrace,
               program ? "Font program is invalid and could not be read." : "Font program is of unknown type.");
  } catch (const BSE::IError* error) {
    BSE::Trace("E", FontProgramTrace, "Exception 0x%08X thrown while reading font program.", error->GetCode());
    // The error goes on to the caller with its ownership. A tolerant caller gets null instead, and
    // as the error was thrown by pointer it must be deleted here. Standard exceptions end in null
    // for both.
    if (!tolerant) throw;
    BSE::DeleteError(error);
  } catch (const std::exception&) {
    BSE::Trace("E", FontProgramTrace, "Exception thrown while reading font program.");
  }
  return nullptr;
}

}  // namespace PDF
