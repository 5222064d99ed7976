// The schemas that are known without being described in a document.
#pragma once

#include <optional>

#include "meta/schema/schema_description_pool.h"

namespace XMP {

enum ESchemaTable : unsigned {
  FirstEditionSchemas,  // of XMP, as PDF/A-1 knows it
  LaterEditionSchemas,
  PdfA1Schemas,
  PdfA2Schemas,
  PdfA3Schemas,
  InvoiceDraftSchema,
  Zugferd1Schema,
  Zugferd2Schema,
  FacturXSchema,
  OcrSchema,
  PdfUaSchema,
  ProducerControlSchema,
  SchemaTableCount
};

// The table whose pool must lie below this one's.
constexpr std::optional<ESchemaTable> GetBaseTable(ESchemaTable table) {
  if (table == PdfA1Schemas) return FirstEditionSchemas;
  if (table == PdfA2Schemas || table == PdfA3Schemas) return LaterEditionSchemas;
  return std::nullopt;
}

// A new pool each time. The base may be null.
CPoolPtr BuildSchemaPool(ESchemaTable table, XML::CUriPool* uriPool, CSchemaDescriptionPool* base, bool overridesBase);

}  // namespace XMP
