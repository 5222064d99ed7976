// Tables of glyph metrics from the entries of font dictionaries, and into them.
#pragma once

#include "doc/glyph_metrics.h"
#include "pdf/object/object.h"

namespace PDFDOC {

// Adds one explicit range, from the lowest to the highest of the 256 codes whose width is not the default.
void ReadSimpleWidths(const double* widths, double defaultWidth, DOC::CWidthTable& table);
// The metrics that a descendant font states. Ranges that run backwards are left out.
void ReadCidWidths(const PDF::CObjectPtr& font, DOC::CWidthTable& table);
void ReadVerticalMetrics(const PDF::CObjectPtr& font, DOC::CVerticalMetricsTable& table);

// Whether the table is one explicit range of byte codes; traces why not.
bool AreSimpleWidths(const DOC::CWidthTable& table);
// Writes such a table. The default goes into the descriptor, which may be null. Assumed widths are not written.
void WriteSimpleWidths(const DOC::CWidthTable& table, const PDF::CObjectPtr& font, const PDF::CObjectPtr& descriptor);
void WriteCidWidths(const PDF::CObjectPtr& font, const DOC::CWidthTable& widths,
                    const DOC::CVerticalMetricsTable& verticalMetrics);

}  // namespace PDFDOC
