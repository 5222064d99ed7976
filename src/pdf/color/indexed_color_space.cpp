/*
 * Turns palette indexes into colours of a base space. The constructor reads the base, the highest
 * index and a table with the base's components for each entry, and the conversions all start from
 * that table. Single colours are looked up and converted one at a time, while rows of samples go
 * through m_converted, which keeps a finished table for each format. Without a base, the
 * conversions and the questions about gray and colour answer false.
 */
#include "pdf/color/indexed_color_space.h"

#include <algorithm>
#include <cstring>

#include "bse/stream/stream.h"
#include "bse/system/trace.h"
#include "pdf/object/string.h"
#include "pdf/object/values.h"

namespace PDF {

CIndexedColorSpace::CIndexedColorSpace(CDocument* document, const CObjectPtr& object)
    : CColorSpace(document, object),
      m_base(CreateAlternate(object[1])),
      m_highest(std::clamp(GetInteger(object[2]), 0, 255)) {
  // Operands are the indexes themselves and not shares of one, so the range goes to 255 even for a
  // shorter palette.
  constexpr double ranges[2] = {0, 255};
  SetRanges(ranges);
  if (m_base) ReadTable(object[3]);
}

// Entries that the file leaves out are zero.
void CIndexedColorSpace::ReadTable(const CObjectPtr& lookup) {
  const size_t size = m_base->GetNumberOfComponents();
  // The full size is set before reading because later lookups rely on m_highest and don't check
  // the table's length. With m_highest 15 and three components it is 16 * 3 = 48 bytes.
  m_table.resize((m_highest + 1) * size);
  if (lookup->IsString()) {
    const CString& bytes = lookup->GetStringValue();
    std::copy_n(bytes.GetData(), std::min<size_t>(bytes.GetLength(), m_table.size()), m_table.data());
  } else if (!lookup->IsStream()) {
    BSE::Trace("E", "PDF Color", "Missing lookup table");
  } else if (CStreamPtr stream = lookup->OnGetDecodedStream(); BSE::IsValidStream<unsigned char>(stream.Get())) {
    stream->ReadBlock(m_table.data(), m_table.size());
  } else {
    // An unreadable stream becomes a ramp in which all components of entry n are n: with three
    // components, bytes 3 to 5 are 1.
    for (size_t i = 0; i < m_table.size(); ++i) m_table[i] = static_cast<unsigned char>(i / size);
    BSE::Trace("E", "PDF Color", "Invalid lookup table");
  }
}

void CIndexedColorSpace::SetBaseColorSpace(CColorSpace* space) {
  if (!space || size_t(m_highest + 1) * space->GetNumberOfComponents() != m_table.size()) return;
  m_base = space;
  m_object->SetAt(1, space->GetObject());
  // The converted tables were filled through the old base and would go on giving its colours.
  m_converted = {};
}

// Steps in threes, so it suits only bases with three components; both callers check for DeviceRGB
// first.
bool CIndexedColorSpace::HasOnlyGrayEntries() const {
  for (size_t i = 0; i + 2 < m_table.size(); i += 3)
    if (m_table[i] != m_table[i + 1] || m_table[i] != m_table[i + 2]) return false;
  return true;
}

bool CIndexedColorSpace::IsGray() const {
  if (!m_base) return false;
  if (m_highest == 1) return true;
  return m_base->GetFamily() == DOC::DeviceRGB ? HasOnlyGrayEntries() : m_base->IsGray();
}

bool CIndexedColorSpace::IsColor() const {
  if (!m_base) return false;
  if (m_base->GetFamily() == DOC::DeviceRGB) return !HasOnlyGrayEntries();
  return m_highest != 1 && m_base->IsColor();
}

bool CIndexedColorSpace::ConvertColor(const double* color, double* result, DOC::ESampleFormat format) {
  if (!m_base) return false;
  // Rounds to the nearest index, and limits the value before the cast so that a huge operand can't
  // overflow the int. With m_highest 3, 1.6 gives 2 and 7 gives 3.
  const int index = *color > 0 ? static_cast<int>(std::min(*color + 0.5, double(m_highest))) : 0;
  DOC::CColor entry;
  return m_base->GetColor(&m_table[index * m_base->GetNumberOfComponents()], entry) &&
         m_base->ConvertColor(entry.GetComponents(), result, format);
}

// Bytes above m_highest take the last entry, as the table ends there: with m_highest 3 and three
// components, 200 copies from offset 9.
bool CIndexedColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  if (!m_base) return false;
  const int size = m_base->GetNumberOfComponents();
  for (int i = 0; i < count; ++i, target += size)
    std::memcpy(target, m_table.data() + size * std::min<int>(source[i], m_highest), size);
  return true;
}

bool CIndexedColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                        DOC::ESampleFormat format) {
  return m_base &&
         m_converted.Convert(source, target, count, format, [&](const unsigned char* all, unsigned char* table) {
           // Runs only while the format has no table yet. Every byte value is expanded to the
           // base's components and converted in one call; since CopySamples limits the index,
           // bytes above m_highest get a valid entry too.
           unsigned char entries[CSampleTables::Entries * DOC::CColor::MaxComponents];
           CopySamples(all, entries, CSampleTables::Entries);
           return m_base->ConvertSamples(entries, table, CSampleTables::Entries, format);
         });
}

}  // namespace PDF
