#include "doc/cms/grid_transform.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "bse/work_limit.h"

namespace DOC {
namespace {

constexpr uint32_t Whole = 1 << 15;  // what the shares of a pixel's nodes add up to
constexpr int ShareShift = 16;       // of the share within a key

// One component has a node for every byte, and is exact.
uint32_t GetPointsOnAxis(int inputs) { return inputs == 1 ? 256 : inputs == 3 ? 33 : 17; }

// Without a branch: the order is different for every other pixel.
inline void Order(uint32_t& larger, uint32_t& smaller) {
  const uint32_t exchange = (larger ^ smaller) & -uint32_t(larger < smaller);
  larger ^= exchange;
  smaller ^= exchange;
}

template <int Count>
inline void SortDescending(uint32_t (&keys)[Count]) {
  if constexpr (Count == 3) {
    Order(keys[0], keys[1]);
    Order(keys[1], keys[2]);
    Order(keys[0], keys[1]);
  } else if constexpr (Count == 4) {
    Order(keys[0], keys[1]);
    Order(keys[2], keys[3]);
    Order(keys[0], keys[2]);
    Order(keys[1], keys[3]);
    Order(keys[1], keys[2]);
  }
}

// The components of a node times a share, as bytes times 128.
inline __m128i Weigh(const void* node, uint32_t share) {
  return _mm_mulhi_epu16(_mm_loadl_epi64(static_cast<const __m128i*>(node)),
                         _mm_shufflelo_epi16(_mm_cvtsi32_si128(static_cast<int>(share)), 0));
}

}  // namespace

CGridTransform::CGridTransform(ESampleFormat source, ESampleFormat target, CExact exact)
    : m_source(source),
      m_target(target),
      m_exact(std::move(exact)),
      m_inputs(GetComponentCount(source)),
      m_points(GetPointsOnAxis(m_inputs)) {
  uint32_t nodes = 1;
  for (int axis = m_inputs - 1; axis >= 0; --axis) {
    m_strides[axis] = nodes;
    for (uint32_t byte = 0; byte < 256; ++byte) {
      const uint32_t place = byte * (m_points - 1), below = std::min(place / 255, m_points - 2);
      const uint32_t share = ((place - below * 255) * Whole + 127) / 255;
      m_positions[axis][byte] = {below * nodes, share << ShareShift | nodes};
    }
    nodes *= m_points;
  }
  m_nodes = std::make_unique_for_overwrite<CNode[]>(nodes);
  m_known = std::make_unique<EKnown[]>(nodes);
}

// A node that there is no work left for stays unknown, so that others who share the transform find it right.
void CGridTransform::FillNode(uint32_t node) const {
  constexpr int NodeWork = 500;
  m_nodes[node] = {};
  if (!BSE::CWorkLimit::Spend(NodeWork)) return;
  uint16_t source[MaxComponents] = {}, target[MaxComponents] = {};
  for (int axis = 0; axis < m_inputs; ++axis)
    source[axis] = static_cast<uint16_t>((node / m_strides[axis] % m_points * 65535 + m_points / 2) / (m_points - 1));
  m_exact(source, target);
  if (m_target == FormatBGRA) target[3] = 65535;
  for (int i = 0; i < MaxComponents; ++i) m_nodes[node].components[i] = static_cast<uint16_t>(target[i] * 256 / 257);
  m_known[node] = Node;
}

void CGridTransform::FillCell(uint32_t node) const {
  for (int corner = 0; corner < 1 << m_inputs; ++corner) {
    uint32_t neighbour = node;
    for (int axis = 0; axis < m_inputs; ++axis)
      if (corner >> axis & 1) neighbour += m_strides[axis];
    if (m_known[neighbour] == Nothing) FillNode(neighbour);
  }
  if (!BSE::CWorkLimit::IsUsedUp()) m_known[node] = Cell;
}

// Walks from the lowest to the highest corner of the cell, along the axis with the largest share first. The corners on
// that way span the simplex in which the pixel lies.
template <int Inputs>
inline uint32_t CGridTransform::Interpolate(const unsigned char* pixel) const {
  uint32_t node = 0, keys[Inputs];
  for (int axis = 0; axis < Inputs; ++axis) {
    const SPosition& position = m_positions[axis][pixel[axis]];
    node += position.offset;
    keys[axis] = position.key;
  }
  if (m_known[node] != Cell) [[unlikely]]
    FillCell(node);
  SortDescending(keys);

  __m128i sum = _mm_set1_epi16(64 + Inputs / 2);  // rounds, and makes up for what the products lose
  uint32_t rest = Whole;
  for (uint32_t key : keys) {
    const uint32_t share = key >> ShareShift;
    sum = _mm_add_epi16(sum, Weigh(&m_nodes[node], rest - share));
    node += key & ((1 << ShareShift) - 1);
    rest = share;
  }
  sum = _mm_srli_epi16(_mm_add_epi16(sum, Weigh(&m_nodes[node], rest)), 7);
  return static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(sum, sum)));
}

template <int Inputs, int SourceSize, int TargetSize>
void CGridTransform::Convert(const unsigned char* source, unsigned char* target, int count) const {
  // Print is full of flat areas.
  uint64_t last = UINT64_MAX;
  uint32_t pixel = 0;
  for (; count > 0; --count, source += SourceSize, target += TargetSize) {
    uint32_t bytes = 0;
    for (int i = 0; i < Inputs; ++i) bytes |= uint32_t(source[i]) << 8 * i;
    if (bytes != last) pixel = Interpolate<Inputs>(source);
    last = bytes;
    std::memcpy(target, &pixel, TargetSize);
  }
}

template <int Inputs, int SourceSize>
void CGridTransform::ConvertFrom(const unsigned char* source, unsigned char* target, int count) const {
  switch (GetPixelSize(m_target)) {
    case 1:
      return Convert<Inputs, SourceSize, 1>(source, target, count);
    case 3:
      return Convert<Inputs, SourceSize, 3>(source, target, count);
    default:
      return Convert<Inputs, SourceSize, 4>(source, target, count);
  }
}

bool CGridTransform::Transform(const unsigned char* source, unsigned char* target, int count) const {
  if (!source || !target) return false;
  if (m_inputs == 1)
    ConvertFrom<1, 1>(source, target, count);
  else if (m_inputs == 4)
    ConvertFrom<4, 4>(source, target, count);
  else if (m_source == FormatBGRA)
    ConvertFrom<3, 4>(source, target, count);
  else
    ConvertFrom<3, 3>(source, target, count);
  return true;
}

}  // namespace DOC
