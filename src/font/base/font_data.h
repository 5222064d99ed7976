// Bytes of a font program: read or mapped once, then shared by everything that refers into them.
#pragma once

#include <cstddef>
#include <memory>
#include <span>

namespace BSE {
template <class T>
class IBasicStream;
using IStream = IBasicStream<unsigned char>;
}  // namespace BSE

namespace FONT {

using CBytes = std::span<const unsigned char>;

// A counted reference to a block of bytes that never changes. Copies are cheap and keep the block alive.
class CFontData {
public:
  CFontData() = default;
  // Refers to bytes that live as long as their owner, such as a mapped file.
  CFontData(std::shared_ptr<const void> owner, CBytes bytes) : m_owner(std::move(owner)), m_bytes(bytes) {}

  // The whole stream from its start. Empty when it cannot be rewound or holds nothing; what arrived when reading stops
  // early. Streams longer than the limit are cut there.
  static CFontData Read(BSE::IStream* stream, size_t limit = size_t(128) << 20);
  // A file, of which only what is looked at is read. Empty when it cannot be opened or is no regular file.
  static CFontData Map(const char* path);
  static CFontData Copy(CBytes bytes);

  const unsigned char* GetData() const { return m_bytes.data(); }
  size_t GetSize() const { return m_bytes.size(); }
  CBytes GetBytes() const { return m_bytes; }
  // The part from an offset on, cut to what there is.
  CFontData GetPart(size_t offset, size_t size) const;
  explicit operator bool() const { return !m_bytes.empty(); }

private:
  std::shared_ptr<const void> m_owner;
  CBytes m_bytes;
};

}  // namespace FONT
