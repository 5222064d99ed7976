// A growable block of bytes: what the CFF generators write into.
#pragma once

#include <cstddef>
#include <memory>

#include "font/base/font_data.h"

namespace CFF {

class CData {
public:
  CData() = default;
  explicit CData(FONT::CBytes bytes) { Assign(bytes); }
  CData(const CData& other) { Assign(other.GetBytes()); }
  CData(CData&& other) noexcept { swap(other); }
  CData& operator=(CData other) noexcept {
    swap(other);
    return *this;
  }

  // Sets the number of valid bytes. Existing bytes stay, new ones are not cleared; one more byte, always 0, follows
  // them.
  void SetSize(size_t size);
  void Assign(FONT::CBytes bytes);
  void Clear();

  // Room for at least this many bytes; the size stays.
  void Reserve(size_t capacity);

  unsigned char* GetData() { return m_bytes.get(); }
  const unsigned char* GetData() const { return m_bytes.get(); }
  size_t GetSize() const { return m_size; }
  FONT::CBytes GetBytes() const { return {m_bytes.get(), m_size}; }
  bool Write(BSE::IStream* stream) const;  // false unless every byte was taken

  void swap(CData& other) noexcept {
    std::swap(m_bytes, other.m_bytes);
    std::swap(m_size, other.m_size);
    std::swap(m_capacity, other.m_capacity);
  }

private:
  struct SFree {
    void operator()(void* p) const;
  };
  std::unique_ptr<unsigned char[], SFree> m_bytes;
  size_t m_size = 0;
  size_t m_capacity = 0;  // without the closing 0
};

}  // namespace CFF
