#include "pdf/color/indexed_color_space.h"

#include <algorithm>

#include "bse/stream/stream.h"
#include "bse/trace.h"
#include "pdf/color/lookup.h"
#include "pdf/document/document.h"
#include "pdf/object/string.h"

namespace PDF {

CIndexedColorSpace::CIndexedColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CColorSpace(document, object) {
  m_base = Create(document, object[1]);
  if (m_base && (m_base->GetFamily() == DOC::kIndexed || m_base->GetFamily() == DOC::kPattern)) m_base = nullptr;
  m_highest = static_cast<int>(std::clamp<int64_t>(object[2]->GetIntegerValue(), 0, 255));
  const size_t size = m_base ? m_base->GetNumberOfComponents() : 0;
  m_table.resize((m_highest + 1) * size);

  CObjectPtr lookup = object[3];
  if (lookup->IsString()) {
    const CString& bytes = lookup->GetStringValue();
    std::copy_n(bytes.GetData(), std::min<size_t>(bytes.GetLength(), m_table.size()), m_table.data());
  } else if (lookup->IsStream()) {
    if (CStreamPtr stream = lookup->OnGetDecodedStream(); BSE::IsValidStream<unsigned char>(stream.Get())) {
      stream->ReadBlock(m_table.data(), m_table.size());
    } else {
      for (size_t i = 0; i < m_table.size(); ++i) m_table[i] = static_cast<unsigned char>(i / size);
      BSE::Trace("E", "PDF Color", "Invalid lookup table");
    }
  } else {
    BSE::Trace("E", "PDF Color", "Missing lookup table");
  }
  constexpr double ranges[2] = {0, 255};
  SetRanges(ranges);
}

void CIndexedColorSpace::SetBaseColorSpace(CColorSpace* space) {
  m_base = space;
  m_object->SetAt(1, space ? space->GetObject() : nullptr);
  for (auto& table : m_converted) table.clear();
}

bool CIndexedColorSpace::HasOnlyGrayEntries() const {
  for (size_t i = 0; i + 2 < m_table.size(); i += 3)
    if (m_table[i] != m_table[i + 1] || m_table[i] != m_table[i + 2]) return false;
  return true;
}

bool CIndexedColorSpace::IsGray() const {
  if (!m_base) return false;
  if (m_highest == 1) return true;
  return m_base->GetFamily() == DOC::kDeviceRGB ? HasOnlyGrayEntries() : m_base->IsGray();
}

bool CIndexedColorSpace::IsColor() const {
  if (!m_base) return false;
  if (m_base->GetFamily() == DOC::kDeviceRGB) return !HasOnlyGrayEntries();
  return m_highest != 1 && m_base->IsColor();
}

DOC::CColor CIndexedColorSpace::GetEntry(double index) const {
  int entry = index > 0 ? static_cast<int>(std::min(index + 0.5, double(m_highest))) : 0;
  DOC::CColor color;
  m_base->GetColor(m_table.data() + entry * m_base->GetNumberOfComponents(), color);
  return color;
}

bool CIndexedColorSpace::ToRGB(const double* color, double* rgb) {
  return m_base && m_base->ToRGB(GetEntry(*color).GetComponents(), rgb);
}
bool CIndexedColorSpace::ToCMYK(const double* color, double* cmyk) {
  return m_base && m_base->ToCMYK(GetEntry(*color).GetComponents(), cmyk);
}
bool CIndexedColorSpace::ToGray(const double* color, double* gray) {
  return m_base && m_base->ToGray(GetEntry(*color).GetComponents(), gray);
}

bool CIndexedColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  if (!m_base) return false;
  const int size = m_base->GetNumberOfComponents();
  for (int i = 0; i < count; ++i, target += size)
    std::memcpy(target, m_table.data() + size * std::min<int>(source[i], m_highest), size);
  return true;
}

bool CIndexedColorSpace::Convert(const unsigned char* source, unsigned char* target, int count,
                                 DOC::ESampleFormat format, int size) {
  if (!m_base) return false;
  auto& table = m_converted[format];
  if (table.empty()) {
    std::vector<unsigned char> converted(256 * size);
    const int entries = m_highest + 1;
    unsigned char* result = converted.data();
    bool done = format == DOC::kFormatCMYK   ? m_base->SamplesToCMYK(m_table.data(), result, entries)
                : format == DOC::kFormatGray ? m_base->SamplesToGray(m_table.data(), result, entries)
                : format == DOC::kFormatXYZ  ? m_base->SamplesToXYZ(m_table.data(), result, entries)
                                             : m_base->SamplesToRGB(m_table.data(), result, entries, format);
    if (!done) return false;
    for (int i = entries; i < 256; ++i) std::copy_n(result + m_highest * size, size, result + i * size);
    table = std::move(converted);
  }
  LookUp(table.data(), size, source, target, count);
  return true;
}

bool CIndexedColorSpace::SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) {
  return Convert(source, target, count, DOC::kFormatXYZ, 6);
}
bool CIndexedColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count,
                                      DOC::ESampleFormat format) {
  return Convert(source, target, count, format, format == DOC::kFormatRGB ? 3 : 4);
}
bool CIndexedColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  return Convert(source, target, count, DOC::kFormatCMYK, 4);
}
bool CIndexedColorSpace::SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
  return Convert(source, target, count, DOC::kFormatGray, 1);
}

}  // namespace PDF
