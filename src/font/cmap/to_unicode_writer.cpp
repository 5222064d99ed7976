// Writes a Unicode map as the CMap of a /ToUnicode stream.
#include <string>

#include "bse/stream/buffered_stream.h"
#include "bse/system/trace.h"
#include "font/cmap/to_unicode.h"
#include "font/encoding/unicode.h"
#include "pdf/object/string.h"

namespace PDF {

namespace {

// Codes of one length whose texts count up in their last unit.
struct SWrittenRange {
  // Both ends belong to the range; a single code comes in with first equal to last.
  uint16_t first, last;
  // UTF-16 text of first; the code first + n stands for the same text with n added to its last
  // unit. It must not be empty, because IsContinuedBy reads its last unit.
  std::u16string text;

  // Readers count in the last byte alone, both of the code and of the text.
  bool IsContinuedBy(const SWrittenRange& next) const {
    // Measured from first, not last, because text belongs to first. The range 0x41 to 0x42 with
    // text U+0041 is continued by 0x43 with U+0043: the distance is 2, and 0x41 + 2 = 0x43.
    const int distance = next.first - first;
    // The row checks split runs that count on across a byte: 0x00FF and 0x0100 end up in two
    // ranges even when their texts follow each other.
    return next.first == last + 1 && next.first >> 8 == first >> 8 && next.text.size() == text.size() &&
           std::equal(text.begin(), text.end() - 1, next.text.begin()) && next.text.back() == text.back() + distance &&
           next.text.back() >> 8 == text.back() >> 8;
  }
};
using CWrittenRanges = std::vector<SWrittenRange>;

// From single codes.
CWrittenRanges JoinCodes(CWrittenRanges codes) {
  // Being stable, the sort leaves entries with the same code in order of their CIDs, so the text
  // of the lowest CID is the one that gets written.
  std::ranges::stable_sort(codes, {}, &SWrittenRange::first);
  CWrittenRanges ranges;
  for (size_t i = 0; i < codes.size(); ++i) {
    const SWrittenRange& next = codes[i];
    // Duplicates are sought in codes, not in ranges, because the last range may have grown and its
    // text is then that of an earlier code. A repeated code is dropped, and traced if its text
    // differs.
    if (i && next.first == codes[i - 1].first) {
      if (next.text != codes[i - 1].text)
        BSE::Trace("D", "Ranges", "Conflicting range 0x%04X - 0x%04X: '%S' vs. '%S'", next.first, next.last,
                   codes[i - 1].text.c_str(), next.text.c_str());
    } else if (!ranges.empty() && ranges.back().IsContinuedBy(next)) {
      // The text stays that of the first code; readers count up from there.
      ranges.back().last = next.last;
    } else {
      ranges.push_back(next);
    }
  }
  return ranges;
}

class CToUnicodeWriter {
public:
  CToUnicodeWriter(BSE::IStream* stream, CWrittenRanges oneByte, CWrittenRanges twoBytes)
      : m_out(BSE::MakeObject<BSE::CBufferedOutputStream>(stream)),
        m_short(JoinCodes(std::move(oneByte))),
        m_long(JoinCodes(std::move(twoBytes))) {}

  bool Write(const BSE::WChar* fontName, int codeLength) {
    PutHeader(fontName);
    // Length 0 stands for an encoding that mixes codes of one and two bytes.
    if (codeLength == 0)
      PutMixedCodeSpace();
    else
      PutCodeSpace(codeLength == 1 ? m_short : m_long, codeLength);
    // An empty list writes nothing, so both can be put out whatever the code length is.
    PutRanges(m_short, 1);
    PutRanges(m_long, 2);
    m_out->WriteString("endcmap CMapName\ncurrentdict /CMap defineresource pop\nend\nend\n");
    return m_out->Finish();
  }

private:
  void PutHeader(const BSE::WChar* fontName) {
    constexpr size_t MaxNameLength = 255;
    const CString encoded = CTextString(fontName ? fontName : u"").ToPdfDocEncoding();
    // Cut before escaping, so that the buffer below can be sized from the number of bytes left
    // here.
    const std::string name(encoded.GetView().substr(0, MaxNameLength));
    m_out->WriteString("/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo << /Registry (");
    for (char c : name) {
      // These three have a meaning inside a PostScript string; an unescaped parenthesis would
      // change where the string ends.
      if (c == '(' || c == ')' || c == '\\') m_out->PutByte('\\');
      m_out->PutByte(c);
    }
    // Room for 255 bytes that each grow to an escape of three characters, such as #20 for a space,
    // and for two more characters: 767 in all.
    char escaped[3 * MaxNameLength + 2];
    CName::Escape(escaped, sizeof(escaped), name.c_str());
    m_out->Printf(") /Ordering (UCS) /Supplement 0 >> def\n/CMapName %s def\n/CMapType 2 def\n", escaped);
  }

  void PutCodes(int first, int last, int length) {
    // The number of digits tells the reader the code length: 0x41 is <41> as one byte and <0041>
    // as two.
    m_out->Printf(length == 1 ? "<%02X> <%02X>" : "<%04X> <%04X>", first, last);
  }

  void PutCodeSpace(const CWrittenRanges& ranges, int length) {
    m_out->WriteLine("1 begincodespacerange");
    // The bounds hold for each byte by itself: beyond the first row the low byte must have all of its range.
    const int last = ranges.empty() ? UINT8_MAX : ranges.back().last;
    // With 0x0123 as the last code the space ends at <01FF>; ending it at <0123> would shut out
    // 0x0045, whose low byte lies above 0x23. Up to 0xFF the last code is taken as it is.
    PutCodes(0, last > UINT8_MAX ? last | UINT8_MAX : last, length);
    m_out->WriteLine("\nendcodespacerange");
  }

  // Whole rows for the long codes; the short ones are joined as far as no first byte of a row lies between them.
  void PutMixedCodeSpace() {
    // First bytes of the long codes. No range crosses a row and the ranges are sorted, so looking
    // at range.first and at the last entry is enough to get each row once.
    std::vector<int> rows;
    for (const SWrittenRange& range : m_long)
      if (rows.empty() || rows.back() != range.first >> 8) rows.push_back(range.first >> 8);
    std::vector<std::pair<int, int>> runs;
    for (const SWrittenRange& range : m_short) {
      // Finds the first row above the start of the current run; if it is not above the end of this
      // range, the run must be broken. With short codes 20 to 7E and A1 to DF and a row 81,
      // joining would cover 81, so two runs are written.
      const auto row = runs.empty() ? rows.end() : std::ranges::upper_bound(rows, runs.back().first);
      if (runs.empty() || (row != rows.end() && *row <= range.last)) runs.emplace_back(range.first, 0);
      runs.back().second = range.last;
    }
    m_out->Printf("%d begincodespacerange\n", int(runs.size() + rows.size()));
    for (const auto& [first, last] : runs) m_out->Printf("  <%02X> <%02X>\n", first, last);
    for (int row : rows) m_out->Printf("  <%04X> <%04X>\n", row << 8, row << 8 | UINT8_MAX);
    m_out->WriteLine("endcodespacerange");
  }

  void PutRanges(std::span<const SWrittenRange> ranges, int length) {
    // CMap operators take at most 100 entries between begin and end, so 250 ranges become blocks
    // of 100, 100 and 50.
    constexpr size_t MaxBlockSize = 100;
    while (!ranges.empty()) {
      const auto block = ranges.first(std::min(ranges.size(), MaxBlockSize));
      ranges = ranges.subspan(block.size());
      m_out->Printf("%d beginbfrange\n", int(block.size()));
      for (const SWrittenRange& range : block) {
        PutCodes(range.first, range.last, length);
        m_out->WriteString(" <");
        // Four digits for each UTF-16 unit, so a character written as a surrogate pair takes
        // eight.
        for (BSE::WChar unit : range.text) m_out->Printf("%04X", unit);
        m_out->WriteLine(">");
      }
      m_out->WriteLine("endbfrange");
    }
  }

  const BSE::CObjectPtr<BSE::CBufferedOutputStream> m_out;
  const CWrittenRanges m_short, m_long;
};

}  // namespace

bool CToUnicode::Write(BSE::IStream* stream, const BSE::WChar* fontName, std::span<const uint8_t> usedCodes, int count,
                       bool skipPlaceholders) const {
  const auto* encoding = dynamic_cast<const CEncoding*>(m_base);
  // Without a stream nothing is written, and the result just tells whether the base is an encoding
  // that could be written.
  if (!encoding || !stream) return encoding;
  if (!stream->IsValid()) return false;
  // A count of zero or less means as many as the encoding has. One-byte identity ends at 256 CIDs,
  // since one byte reaches no further.
  size_t end = std::min<size_t>(count > 0 ? count : encoding->GetCodeCount(),
                                encoding->GetCodeLength() == 1 && encoding->IsIdentity() ? UINT8_MAX + 1 : MaxCID + 1);
  // The flags are indexed by CID, so a shorter list also ends the loop; an empty list means that
  // no CID is filtered out.
  if (!usedCodes.empty()) end = std::min(end, usedCodes.size());
  CWrittenRanges byLength[2];
  for (uint32_t cid = 0; cid < end; ++cid) {
    if (!usedCodes.empty() && !usedCodes[cid]) continue;
    BSE::WChar units[MaxTextLength];
    const size_t length = GetUnicode(cid, units, std::size(units));
    // Leaving out CIDs without text also keeps empty texts away from the joining of ranges.
    if (!length || (skipPlaceholders && length == 1 && Unicode::IsPlaceholder(cid, units[0]))) continue;
    unsigned char bytes[2] = {};
    const int size = encoding->GetCodeBytes(cid, bytes);
    const uint16_t code = size == 2 ? bytes[1] << 8 | bytes[0] : bytes[0];
    // Size 0 means that no code leads to this CID, so there is nothing to map.
    if (size) byLength[size - 1].push_back({code, code, {units, length}});
  }
  return CToUnicodeWriter(stream, std::move(byLength[0]), std::move(byLength[1]))
      .Write(fontName, encoding->GetCodeLength());
}

}  // namespace PDF
