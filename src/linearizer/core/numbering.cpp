#include "linearizer/core/numbering.h"

int64_t PDNumbering::NewNumber() {
  if (m_released.empty()) return PDOutputBase + m_next++;
  const int64_t number = m_released.back();
  m_released.pop_back();
  return number;
}

int64_t PDNumbering::Find(int64_t number, int section) const {
  if (number >= PDOutputBase) return number;
  return HasSection(section) ? m_sections[section].Get(number) : 0;
}

int64_t PDNumbering::Map(int64_t number, int section) {
  if (const int64_t known = Find(number, section)) return known;
  return number > 0 && HasSection(section) ? m_sections[section][number] = NewNumber() : 0;
}

void PDNumbering::Forget(int64_t number, int section) {
  if (number < PDOutputBase && Find(number, section)) m_sections[section][number] = 0;
}

int PDNumbering::NewSection() {
  m_sections.emplace_back();
  return static_cast<int>(m_sections.size()) - 1;
}

void PDNumbering::FreeSection(int section) {
  if (HasSection(section)) m_sections[section].Clear();
}
