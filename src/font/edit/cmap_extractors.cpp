/*
 * Lists the entries of a CMap for a visitor, whether the CMap is embedded or predefined.
 * ForEachEntry starts a walk that visits a parent CMap before the one that uses it, so that later
 * entries can override earlier ones. Embedded CMaps are parsed from their streams, while
 * predefined ones are read from the built-in CJK tables, and both are drained in the same way.
 * GetCmapCollection stands apart: it finds the character collection on which a font and its
 * encoding agree.
 */
#include "font/edit/cmap_extractors.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "doc/encoding.h"
#include "font/edit/error_codes.h"
#include "font/encoding/encoding.h"

namespace DOC {

namespace {

// Of CMaps that build on each other; this also ends a ring of them.
constexpr int MaxCmapChain = 16;

class CEntryWalk {
public:
  CEntryWalk(BSE::IErrorContext* context, const CEntryVisitor& visit) : m_context(context), m_visit(visit) {}

  void Walk(const ICmapEncoding& encoding, int depth) {
    if (const auto* custom = dynamic_cast<const ICustomCmapEncoding*>(&encoding)) return WalkStream(*custom, depth);
    std::string name;
    encoding.GetName(name);
    Drain(*BSE::MakeObject<CStandardCmapExtractor>(name.c_str()));
  }
  void Walk(const IToUnicode& map, int depth) { WalkStream(map, depth); }

private:
  void WalkStream(const auto& cmap, int depth) {
    // The walk starts at depth 1, so at most 16 CMaps of a chain are read; a parent beyond that is
    // left out without an error.
    if (const auto parent = cmap.GetUseCMap(); parent && depth < MaxCmapChain) Walk(*parent, depth + 1);
    Drain(*BSE::MakeObject<CCmapParser>(cmap.GetStream().Get(), m_context));
  }

  void Drain(CCmapExtractor& extractor) {
    for (CCmapEntry entry; (entry = extractor.GetNext()).kind != CCmapEntry::End;) {
      std::optional<SCodeRun> codes = SCodeRun::Make(entry.low, entry.high);
      if (!codes) continue;
      if (entry.kind == CCmapEntry::CidRange) {
        if (entry.cid > PDF::MaxCID) continue;
        // Cuts the codes so that no CID passes MaxCID: a range starting 10 below it keeps 11 codes
        // at most. The check above keeps the difference from falling below zero.
        codes->high = codes->low + std::min(codes->high - codes->low, PDF::MaxCID - entry.cid);
        // The budget is shared by the whole chain and bounds the work for wide ranges that
        // overlap. A single code costs nothing, as high - low is 0.
        if ((m_cidsLeft -= codes->high - codes->low) < 0) BSE::Throw(Code::UndecodableText);
      }
      m_visit(entry, *codes);
    }
  }

  BSE::IErrorContext* m_context;
  // Just a reference, so the visitor must outlive the walk.
  const CEntryVisitor& m_visit;
  int64_t m_cidsLeft = 64 * PDF::MaxCID;
};

}  // namespace

void CCmapExtractor::Reset() { BSE::Throw(BSE::Code::FeatureNotImplemented, "feature", "Reset"); }

CStandardCmapExtractor::CStandardCmapExtractor(const char* name) {
  // GetNext takes lists from the back, so they go in reversed: the CMap itself before its parents,
  // and .notdef ranges before CIDs. Parents thus come out first.
  for (auto* cmap = PDF::CCJKTables::FindCMap(name); cmap; cmap = PDF::CCJKTables::FindCMap(cmap->parent)) {
    for (size_t length : {2, 1})
      m_lists.push_back({CCmapEntry::NotdefRange, length, cmap->notdefs[length - 1].GetRanges()});
    for (size_t length : {2, 1}) m_lists.push_back({CCmapEntry::CidRange, length, cmap->cids[length - 1].GetRanges()});
  }
}

CCmapEntry CStandardCmapExtractor::GetNext() {
  while (!m_lists.empty() && m_lists.back().ranges.empty()) m_lists.pop_back();
  // The empty entry is what ends the loop of the caller.
  if (m_lists.empty()) return {};
  SList& list = m_lists.back();
  const PDF::SCodeRange range = list.ranges.front();
  const bool counts = list.kind == CCmapEntry::CidRange;
  // CID ranges are handed out row by row: 0x8140 to 0x827E comes as 0x8140 to 0x81FF, then as
  // 0x8200 to 0x827E. Ranges for .notdef have one value throughout and stay whole.
  const uint32_t low = std::max<uint32_t>(range.first, m_nextRow),
                 high = counts ? std::min<uint32_t>(range.last, low | UINT8_MAX) : range.last;
  // Zero means that the range is used up; it cannot be mistaken for a row, as high + 1 is at least
  // 1 here.
  m_nextRow = high < range.last ? high + 1 : 0;
  if (!m_nextRow) list.ranges = list.ranges.subspan(1);
  BSE::PutNumber(m_low, low, int(list.codeLength));
  BSE::PutNumber(m_high, high, int(list.codeLength));
  // The value is asked for low, since a later part of a split range starts at a later CID.
  return {list.kind, {m_low, list.codeLength}, {m_high, list.codeLength}, counts ? range.GetValue(low) : range.value};
}

void ForEachEntry(const ICmapEncoding& encoding, BSE::IErrorContext* context, const CEntryVisitor& visit) {
  CEntryWalk(context, visit).Walk(encoding, 1);
}

void ForEachEntry(const IToUnicode& map, BSE::IErrorContext* context, const CEntryVisitor& visit) {
  CEntryWalk(context, visit).Walk(map, 1);
}

void TraceInvalidEntry(const CCmapEntry& entry) {
  BSE::Trace("E", "CMap Extractor", "Invalid range type %d.", entry.kind);
}

const PDF::SCharacterCollection* GetCmapCollection(const ICmapEncoding& encoding, const CCidSystemInfo& font,
                                                   BSE::IErrorContext* context) {
  const auto conflict = [&](const char* property, const std::string& ofFont, const std::string& ofEncoding) {
    BSE::ReportError(context, new BSE::CError(Code::ConflictingCidSystem, "property", property, "font", ofFont.c_str(),
                                              "encoding", ofEncoding.c_str()));
    return nullptr;
  };
  CCidSystemInfo system;
  encoding.GetCidSystemInfo(system);
  if (system.registry != font.registry) return conflict("registry", font.registry, system.registry);
  // An Identity encoding says nothing about the characters, so the font decides. In the other
  // direction, a font with Identity accepts the ordering of any encoding with its registry.
  if (system.ordering == "Identity") system = font;
  if (font.ordering != "Identity" && font.ordering != system.ordering)
    return conflict("ordering", font.ordering, system.ordering);
  const auto* collection =
      system.registry == "Adobe" ? PDF::CCJKTables::FindCollection(system.ordering.c_str()) : nullptr;
  // A collection without a Unicode table is reported as unknown too.
  if (collection && collection->unicodes.count) return collection;
  BSE::ReportError(
      context, new BSE::CError(Code::UnknownCidSystem, "registry", system.registry.c_str(), "ordering",
                               system.ordering.c_str(), "supplement", std::min(system.supplement, font.supplement)));
  return nullptr;
}

}  // namespace DOC
