// How far each code of a font's strings moves the pen, across the page or down it. In thousandths of the font size.
#pragma once

#include "doc/glyph_metrics.h"
#include "font/edit/cmap_extractors.h"

namespace DOC {

class IFont;

class CWidthsDecoder {
public:
  // The building functions throw for a CMap that can't be read; what was read before stays. The context may be null.
  void BuildWidths(const IFont& font, BSE::IErrorContext* context);
  // Only CID-keyed fonts have vertical metrics.
  void BuildVerticalMetrics(const IFont& font, BSE::IErrorContext* context);

  // Take the first code off the bytes. They throw when that is no code of the font.
  double DecodeWidth(CCodeBytes& bytes) const;
  void DecodeVerticalMetrics(CCodeBytes& bytes, SVerticalMetrics& metrics) const;
  // Append one value for each code.
  void DecodeWidths(std::vector<double>& widths, CCodeBytes bytes) const;
  void DecodeVerticalMetricsList(std::vector<SVerticalMetrics>& metrics, CCodeBytes bytes) const;

private:
  template <class T>
  struct SMaps {
    void Add(const ICmapEncoding& encoding, BSE::IErrorContext* context, const auto& getMetrics);
    T Decode(CCodeBytes& bytes) const;

    CCodeMap<T> primary;
    CCodeMap<T> fallback;  // codes that show the glyph for missing characters
  };

  SMaps<double> m_widths;
  SMaps<SVerticalMetrics> m_vertical;
};

}  // namespace DOC
