/*
 * Gives the codes in a font's strings their widths and vertical metrics. The Build methods index
 * the font's table by CID, go through the entries of its encoding and store the metrics by code,
 * so that decoding needs no CIDs any more. CID ranges fill the primary map and notdef ranges the
 * fallback, which is asked only about codes unknown to the primary one. A font without CIDs uses
 * its byte codes directly as keys of the table. Bytes that neither map can decode throw.
 */
#include "font/edit/widths_decoder.h"

#include <ranges>

#include "doc/font.h"
#include "font/edit/error_codes.h"
#include "font/encoding/encoding.h"

namespace DOC {

namespace {

// Finds the CIDs of a table quickly, in whatever order its ranges stand.
template <class T>
class CMetricsIndex {
public:
  // The pieces point into the table, so it must outlive the index and stay as it is.
  explicit CMetricsIndex(const CMetricsTable<T>& table) {
    for (const auto& range : table.GetRanges()) {
      // An empty range has no last CID, and one that starts beyond MaxCID can't be asked for.
      // Ranges that only reach beyond it are cut there.
      if (!range.count || range.first > PDF::MaxCID) continue;
      const SPiece piece = {uint32_t(range.first), uint32_t(std::min<uint64_t>(range.GetEnd() - 1, PDF::MaxCID)),
                            &range};
      m_pieces.push_back(piece);
    }
    // The search in Find needs sorted pieces that don't overlap. Most work is saved when no piece
    // reaches the start of the next one, as the list can then stay as it is.
    if (std::ranges::adjacent_find(m_pieces, [](auto& a, auto& b) { return a.last >= b.first; }) == m_pieces.end())
      return;
    const std::vector<SPiece> overlapping = std::exchange(m_pieces, {});
    // The ranges go in from the last to the first; this order decides which one a CID gets that
    // lies in several.
    for (const SPiece& piece : overlapping | std::views::reverse) PDF::OverlayRange(m_pieces, piece);
  }

  // Null for one that has the default.
  const T* Find(uint32_t cid) const {
    const SPiece* piece = PDF::FindRange(m_pieces, cid);
    if (!piece) return nullptr;
    // The place is counted from the start of the whole range, not of the piece, which may have
    // lost its beginning. With widths 300 and 600 from CID 1 on, CID 2 takes the second.
    return piece->range->kind == CMetricsTable<T>::Constant ? &piece->range->value
                                                            : &piece->range->values[cid - piece->range->first];
  }

private:
  struct SPiece {
    SPiece From(uint32_t cid) const { return {cid, last, range}; }

    uint32_t first, last;
    const typename CMetricsTable<T>::SRange* range;
  };
  std::vector<SPiece> m_pieces;
};

class CWidthsOfFont {
public:
  explicit CWidthsOfFont(const IFont& font) : m_table(Read(font)), m_index(m_table) {}

  double operator()(uint32_t cid) const {
    const double* width = m_index.Find(cid);
    return width ? *width : m_table.GetDefault();
  }

private:
  static CWidthTable Read(const IFont& font) {
    CWidthTable table;
    font.GetWidths(table);
    return table;
  }

  // Members are initialized in the order of their declaration, and the index points into the
  // table, so the table has to stand first.
  const CWidthTable m_table;
  const CMetricsIndex<double> m_index;
};

// Codes in a row that have the same metrics become one run.
template <class T>
void InsertRuns(CCodeMap<T>& map, const SCodeRun& codes, uint32_t firstCid, const auto& getMetrics) {
  // The loop counts distances, not codes, so it also ends when the high code is the greatest
  // 32-bit number.
  for (uint32_t first = 0, count = codes.high - codes.low + 1, end; first < count; first = end) {
    const T metrics = getMetrics(firstCid + first);
    for (end = first + 1; end < count && getMetrics(firstCid + end) == metrics;) ++end;
    // Not counted, since in a counted run of widths each code would be 1 wider than the one
    // before.
    map.Insert({codes.low + first, codes.low + end - 1, codes.length}, false, metrics, true);
  }
}

}  // namespace

template <class T>
void CWidthsDecoder::SMaps<T>::Add(const ICmapEncoding& encoding, BSE::IErrorContext* context, const auto& getMetrics) {
  ForEachEntry(encoding, context, [&](const CCmapEntry& entry, const SCodeRun& codes) {
    if (entry.kind == CCmapEntry::CidRange)
      InsertRuns(primary, codes, entry.cid, getMetrics);
    else if (entry.kind == CCmapEntry::NotdefRange)
      fallback.Insert(codes, false, getMetrics(entry.cid), true);
    else if (entry.kind != CCmapEntry::CodeSpace)
      TraceInvalidEntry(entry);
  });
}

template <class T>
T CWidthsDecoder::SMaps<T>::Decode(CCodeBytes& bytes) const {
  T metrics{};
  int length = primary.Lookup(bytes, metrics);
  // Only unknown codes get a second try; bytes that end inside a code of the primary map are an
  // error at once.
  if (length == primary.Unknown) length = fallback.Lookup(bytes, metrics);
  if (length <= 0) {
    BSE::Trace("E", "Widths decoder", "Error decoding text fragment: %s code sequence.",
               length == primary.Unknown ? "Invalid" : "Incomplete");
    // This has to come before the bytes are moved on, because the length is 0 or -1 here. The
    // caller's bytes still begin with the bad code.
    BSE::Throw(Code::UndecodableText);
  }
  bytes = bytes.subspan(length);
  return metrics;
}

void CWidthsDecoder::BuildWidths(const IFont& font, BSE::IErrorContext* context) {
  const CWidthsOfFont widths(font);
  const auto* composite = dynamic_cast<const ICidKeyedFont*>(&font);
  // The 256 codes of one byte stand for themselves in the table, and no CMap is read.
  if (!composite) return InsertRuns(m_widths.primary, {0, UINT8_MAX, 1}, 0, widths);
  if (const auto encoding = composite->GetEncoding()) m_widths.Add(*encoding, context, widths);
}

void CWidthsDecoder::BuildVerticalMetrics(const IFont& font, BSE::IErrorContext* context) {
  const auto* composite = dynamic_cast<const ICidKeyedFont*>(&font);
  const auto encoding = composite ? composite->GetEncoding() : nullptr;
  // Without an encoding, or for a font without CIDs, the map stays empty, and decoding vertical
  // metrics from any code throws.
  if (!encoding) return;
  const CWidthsOfFont widths(font);
  CVerticalMetricsTable table;
  composite->GetVerticalMetrics(table);
  const CMetricsIndex index(table);
  m_vertical.Add(*encoding, context, [&](uint32_t cid) {
    const SVerticalMetrics* own = index.Find(cid);
    // A CID without metrics of its own takes the default advance and height, but its horizontal
    // origin is half its own width: 150 for a width of 300.
    return own ? *own : SVerticalMetrics{table.GetDefault().w1y, widths(cid) / 2, table.GetDefault().vy};
  });
}

double CWidthsDecoder::DecodeWidth(CCodeBytes& bytes) const { return m_widths.Decode(bytes); }

void CWidthsDecoder::DecodeVerticalMetrics(CCodeBytes& bytes, SVerticalMetrics& metrics) const {
  metrics = m_vertical.Decode(bytes);
}

// The widths are appended. When a bad code throws, those of the codes before it stay in the list.
void CWidthsDecoder::DecodeWidths(std::vector<double>& widths, CCodeBytes bytes) const {
  while (!bytes.empty()) widths.push_back(m_widths.Decode(bytes));
}

void CWidthsDecoder::DecodeVerticalMetricsList(std::vector<SVerticalMetrics>& metrics, CCodeBytes bytes) const {
  while (!bytes.empty()) metrics.push_back(m_vertical.Decode(bytes));
}

}  // namespace DOC
