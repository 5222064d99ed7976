/*
 * Packs runs of numbers into bit fields, and joins the hint tables in the order of their enum into
 * one stream object, deflated where that succeeds.
 */
#include "linearizer/hint_stream.h"

#include <algorithm>
#include <bit>

#include "bse/big_endian.h"
#include "bse/containers/bit_vector.h"
#include "linearizer/core/file.h"

PDBitStream::PDBitStream(std::span<const int64_t> values, bool isRelative, int width) {
  if (values.empty()) return;
  m_minimum = isRelative ? std::ranges::min(values) : 0;
  m_maximum = std::ranges::max(values);
  // A width above 32 asks for the least that fits: the relative run 3, 7, 10 has the largest
  // difference 7 and takes 3 bits. Equal values in a relative run take 0 bits.
  m_width = width <= 32 ? width : static_cast<int>(std::bit_width(static_cast<uint32_t>(m_maximum - m_minimum)));
  BSE::CBitVector bits;
  for (int64_t value : values) bits.AppendBits(static_cast<uint32_t>(value - m_minimum), m_width);
  m_data.assign(bits.GetBytes(), bits.GetBytes() + (bits.GetSize() + 7) / 8);
}

void PDHintStream::PutUInt16(Table table, int64_t value) { BSE::AppendNumber(m_tables[table], value, 2); }

void PDHintStream::PutUInt32(Table table, int64_t value) { BSE::AppendNumber(m_tables[table], value, 4); }

int64_t PDHintStream::Write(PDFile& file, int64_t number) const {
  constexpr char KeyLetters[TableCount + 1] = "PSTOAEVICL";
  if (!number) number = file.NewObjectNumber();
  if (!file.BeginObject(number)) return number;
  file.WriteLine({"<<"});
  PDString data;
  for (int table = 0; table < TableCount; ++table) {
    // The first table with content starts at 0 and needs no entry. The offsets count bytes before
    // deflating, and an empty table gets no entry.
    if (!data.empty() && !m_tables[table].empty()) file.WriteEntry(std::string{'/', KeyLetters[table]}, data.size());
    data += m_tables[table];
  }
  if (PDString deflated = PDStream::Deflate(data); !deflated.empty()) {
    file.WriteLine({"/Filter /FlateDecode"});
    data = std::move(deflated);
  }
  const int64_t stored = file.GetStoredLength(data.GetLength());
  file.WriteEntry("/Length", stored);
  file.WriteToken(">>");
  file.EndStreamObject(data, stored, true);
  return number;
}
