// The steps of cutting down and merging that are the same for all kinds of font programs.
#include "bse/stream/stream.h"
#include "font/subset/fingerprint.h"
#include "font/subset/merging.h"

namespace PDF {

namespace {

bool WritePrint(BSE::IStream* stream, const CFingerprint& print) {
  return BSE::IsValidStream(stream) && stream->WriteAll(print.GetBytes().data(), print.GetBytes().size());
}

}  // namespace

// Works on a copy, so m_usage stays as it is. Resizing gives glyphs without a flag a 0. Glyph 0 is
// needed in any case, and MarkParts then adds what the flagged glyphs are built from.
std::vector<uint8_t> CFontProgram::GetNeededGlyphs() {
  std::vector<uint8_t> needed = m_usage;
  needed.resize(GetGlyphCount());
  if (needed.empty()) return needed;
  needed[0] = 1;
  MarkParts(needed);
  return needed;
}

bool CFontProgram::CompleteGlyphUsage() {
  if (!HasGlyphUsage()) return false;
  m_usage = GetNeededGlyphs();
  return true;
}

int CFontProgram::Merge(CFontProgram* other, uint32_t uses) {
  if (!other || !IsWhole() || !other->IsWhole()) return NotMerged;
  // A program merged with itself succeeds with nothing to add, whatever its kind.
  return other == this ? NothingToAdd : MergeProgram(*other, uses);
}

void TakeOverUsage(CFontProgram& target, const CFontProgram& other, const CGlyphPlaces& places) {
  // A target without usage flags gets none here.
  if (!target.HasGlyphUsage()) return;
  std::vector<uint8_t>& usage = target.GetGlyphUsage();
  // Unplaced is -1, which as size_t exceeds any size, so a glyph without a counterpart is skipped.
  for (size_t glyph = 0; glyph < places.size(); ++glyph)
    if (size_t(places[glyph]) < usage.size() && other.IsGlyphUsed(int(glyph))) usage[places[glyph]] = 1;
}

bool CFontProgram::WriteFingerprint(BSE::IStream* stream) {
  CFingerprint print;
  AddFingerprint(print);
  return WritePrint(stream, print);
}

bool CFontProgram::WriteGlyphFingerprint(BSE::IStream* stream, int glyph, bool withMetrics) {
  // Nothing is written for a number out of range.
  if (glyph < 0 || glyph >= GetGlyphCount()) return false;
  CFingerprint print;
  AddGlyphFingerprint(print, glyph, withMetrics);
  return WritePrint(stream, print);
}

}  // namespace PDF
