// Reads the metrics at the beginning of a glyph procedure.
#pragma once

#include "pdf/content/read/content_parser.h"

namespace PDF {

class CCharProcParser : public CContentParser {
public:
  CCharProcParser(CDocument* document, BSE::IStream* content) : CContentParser(document, content, {}, 0) {}

  // False when the procedure begins to draw before it gives its metrics.
  bool ReadGlyphMetrics();

  bool IsColored() const { return m_isColored; }  // d0, also before anything was read
  // wx, wy and, for a shape (d1), the box.
  const double* GetMetrics() const { return m_metrics; }

protected:
  void OnSetCharWidth(double wx, double wy) override;
  void OnSetCacheDevice(double wx, double wy, double llx, double lly, double urx, double ury) override;

private:
  bool m_hasMetrics = false;
  bool m_isColored = true;
  double m_metrics[6] = {};
};

}  // namespace PDF
