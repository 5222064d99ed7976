/*
 * Translates between codes, PDF versions, PDF/A levels, names and keys, and compares or combines
 * two such records. One table is the source for nearly all of it: a code that is not listed there
 * has no name, no part and level, and version 0.0. Changes to a record end in Set, which keeps
 * part and level in step with the code, or copy a whole record.
 */
#include "pdf/file/conformance.h"

#include <algorithm>
#include <cstring>

namespace PDF {

namespace {

struct SLevel {
  int code, part, level;
  const char *name, *key;
};

// Part and level have to be read from the table, not from the digits of the code: 0x1402 is part 1
// with level 3 (A), 0x1701 is part 2, and 0x1711 is part 3.
constexpr SLevel Levels[] = {
    {0x1000, 0, 0, "PDF 1.0", "pdf1.0"},   {0x1100, 0, 0, "PDF 1.1", "pdf1.1"},   {0x1200, 0, 0, "PDF 1.2", "pdf1.2"},
    {0x1300, 0, 0, "PDF 1.3", "pdf1.3"},   {0x1400, 0, 0, "PDF 1.4", "pdf1.4"},   {0x1401, 1, 1, "PDF/A-1b", "pdfa-1b"},
    {0x1402, 1, 3, "PDF/A-1a", "pdfa-1a"}, {0x1500, 0, 0, "PDF 1.5", "pdf1.5"},   {0x1600, 0, 0, "PDF 1.6", "pdf1.6"},
    {0x1700, 0, 0, "PDF 1.7", "pdf1.7"},   {0x1701, 2, 1, "PDF/A-2b", "pdfa-2b"}, {0x1702, 2, 2, "PDF/A-2u", "pdfa-2u"},
    {0x1703, 2, 3, "PDF/A-2a", "pdfa-2a"}, {0x1711, 3, 1, "PDF/A-3b", "pdfa-3b"}, {0x1712, 3, 2, "PDF/A-3u", "pdfa-3u"},
    {0x1713, 3, 3, "PDF/A-3a", "pdfa-3a"}, {0x2000, 0, 0, "PDF 2.0", "pdf2.0"},
};

const SLevel* Find(int code) {
  for (const SLevel& level : Levels)
    if (level.code == code) return &level;
  return nullptr;
}

}  // namespace

// An unknown code is kept, so such a record counts as set although its version is 0.0.
void CConformance::Set(int code) {
  const SLevel* level = Find(code);
  m_code = code;
  m_part = level ? level->part : 0;
  m_level = level ? level->level : 0;
}

void CConformance::SetVersion(int major, int minor) {
  bool exists = (major == 1 && minor >= 0 && minor <= 7) || (major == 2 && minor == 0);
  // 1.7 gives 0x1000 | 0x700 = 0x1700.
  Set(exists ? major << 12 | minor << 8 : 0);
}

void CConformance::SetPdfA(int part, int level) {
  for (const SLevel& entry : Levels)
    if (part > 0 && entry.part == part && entry.level == level) return Set(entry.code);
  Set(0);
}

std::pair<int, int> CConformance::GetPdfVersion() const {
  return Find(m_code) ? std::pair(m_code >> 12, m_code >> 8 & 15) : std::pair(0, 0);
}

void CConformance::RaiseToVersion(int major, int minor) {
  if (std::pair(major, minor) > GetPdfVersion()) SetVersion(major, minor);
}

// Within one PDF version, two PDF/A records give the higher part and the lower level: 2a and 3b
// become 3b. Otherwise the higher version remains without PDF/A, so 1b and 2b become plain PDF
// 1.7.
void CConformance::Merge(const CConformance& other) {
  if (!IsSet()) {
    *this = other;
    return;
  }
  if (!other.IsSet()) return;
  if (GetPdfVersion() == other.GetPdfVersion() && IsPdfA() && other.IsPdfA())
    return SetPdfA(std::max(m_part, other.m_part), std::min(m_level, other.m_level));
  const auto [major, minor] = std::max(GetPdfVersion(), other.GetPdfVersion());
  SetVersion(major, minor);
}

bool CConformance::IsCompatible(const CConformance& other) const {
  if (!IsSet()) return true;
  if (!other.IsSet()) return false;
  if (IsPdfA()) {
    // Part 3 also accepts part 2, but not the reverse: 2u meets 3b, while 3b does not meet 2b.
    bool part = m_part == other.m_part || (m_part == 3 && other.m_part == 2);
    return part && other.m_level >= m_level;
  }
  const auto [major, minor] = GetPdfVersion();
  const auto [otherMajor, otherMinor] = other.GetPdfVersion();
  // A higher major version does not accept a lower one: 1.4 meets 1.7, but 1.7 does not meet 2.0.
  return major == otherMajor && minor >= otherMinor;
}

bool CConformance::HasSameMajorVersion(const CConformance& other) const {
  return !IsSet() || !other.IsSet() || m_code >> 12 == other.m_code >> 12;
}

const char* CConformance::GetName() const {
  const SLevel* level = Find(m_code);
  return level ? level->name : nullptr;
}

void CConformance::GetName(BSE::CString& name, bool append) const {
  if (GetName() && !append) name.Empty();
  if (GetName()) name += GetName();
}

void CConformance::GetName(BSE::CWString& name, bool append) const {
  if (GetName() && !append) name.Empty();
  if (GetName()) name += BSE::Utf8ToWide(GetName());
}

int CConformance::FromKey(const BSE::CWString& key) { return FromKey(BSE::WideToUtf8(key.GetView()).GetData()); }

void CConformance::GetKey(int code, BSE::CWString& key) { key = BSE::Utf8ToWide(GetKey(code)); }

int CConformance::FromKey(const char* key) {
  for (const SLevel& level : Levels)
    if (key && strcmp(level.key, key) == 0) return level.code;
  return 0;
}

const char* CConformance::GetKey(int code) {
  const SLevel* level = Find(code);
  return level ? level->key : "unk";
}

}  // namespace PDF
