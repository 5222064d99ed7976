/*
 * Keeps a verdict on a document's XMP while passing its errors on, and builds the tables of known
 * schemas on demand. A table can rest on another, which GetSchemaPool fetches by calling itself,
 * so the base tables must never form a ring.
 */
#include "meta/pdf/xmp_environment.h"

#include "meta/xmp/error_codes.h"

namespace PDF {

void CXMPErrorContext::Report(BSE::IError* error) {
  if (!error) return;
  const auto* deprecated = dynamic_cast<const BSE::CContextError*>(error);
  if (m_isStrict && deprecated && deprecated->GetCode() == XMP::Code::DeprecatedAttribute) {
    auto* forbidden = new BSE::CError(XMP::Code::ForbiddenAttribute);
    for (const auto& [name, value] : deprecated->GetProperties().GetEntries())
      forbidden->SetProperty(name.c_str(), value->GetText());
    // The properties have been copied by now; the old error is deleted only after that, and the
    // new one takes its place.
    BSE::DeleteError(std::exchange(error, forbidden));
  }
  // Judged after the exchange, so a forbidden attribute counts with its own severity and not with
  // that of a deprecated one.
  if (error->GetSeverity() > 0) m_isOk = false;
  CBasicErrorContext::Report(error);
}

XMP::CSchemaDescriptionPool* CXMPEnvironment::GetSchemaPool(unsigned table) {
  if (table >= m_schemaPools.size()) return nullptr;
  if (!m_schemaPools[table]) {
    const auto base = XMP::GetBaseTable(XMP::ESchemaTable(table));
    m_schemaPools[table] = XMP::BuildSchemaPool(XMP::ESchemaTable(table), m_uriPool,
                                                base ? GetSchemaPool(*base) : nullptr, base.has_value());
  }
  return m_schemaPools[table];
}

XMP::CSchemaDescriptionPool* CXMPEnvironment::GetSchemaPoolOfPart(int part) {
  // Part 2, for example, gives the table one after PdfA1Schemas.
  return GetSchemaPool(part >= 1 && part <= 3 ? XMP::PdfA1Schemas + part - 1 : int(XMP::LaterEditionSchemas));
}

}  // namespace PDF
