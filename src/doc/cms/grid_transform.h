// Converts rows of pixels by interpolating between the nodes of a grid whose colours an exact, slow conversion gives.
//
// A node is converted when the first pixel falls near it. The few colours of an ordinary page so cost a few nodes and a
// photograph a tenth of them, where converting all in advance would take longer than rendering the page.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "doc/cms/cms.h"

namespace DOC {

class CGridTransform : public CColorTransform {
public:
  // Converts one colour. Components are 0..65535 and stand in the order of the format's bytes, without alpha.
  using CExact = std::function<void(const uint16_t* source, uint16_t* target)>;

  // Both formats have one byte for each component.
  CGridTransform(ESampleFormat source, ESampleFormat target, CExact exact);

  bool IsValid() const override { return true; }
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override;

private:
  static constexpr int MaxComponents = 4;

  // Each component is its byte times 256.
  struct CNode {
    uint16_t components[MaxComponents];
  };
  enum EKnown : unsigned char { Nothing, Node, Cell };  // the cell of a node lies above it on every axis

  // Where a byte falls on an axis: the offset of the node below it, and a key that holds the share of the next node
  // above the offset of that one from it. Sorted keys give the order in which to walk the axes.
  struct SPosition {
    uint32_t offset, key;
  };

  template <int Inputs, int SourceSize>
  void ConvertFrom(const unsigned char* source, unsigned char* target, int count) const;
  template <int Inputs, int SourceSize, int TargetSize>
  void Convert(const unsigned char* source, unsigned char* target, int count) const;
  template <int Inputs>
  uint32_t Interpolate(const unsigned char* pixel) const;
  void FillCell(uint32_t node) const;
  void FillNode(uint32_t node) const;

  ESampleFormat m_source, m_target;
  CExact m_exact;
  int m_inputs;
  uint32_t m_points;  // on each axis
  uint32_t m_strides[MaxComponents];
  SPosition m_positions[MaxComponents][256];
  std::unique_ptr<CNode[]> m_nodes;
  std::unique_ptr<EKnown[]> m_known;
};

}  // namespace DOC
