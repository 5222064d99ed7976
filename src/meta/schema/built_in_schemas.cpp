/*
 * Builds pools of schema descriptions from text tables. BuildSchemaPool picks the table, and
 * CTableReader goes through it line by line, with cells parted by "|" and the kind of row in the
 * first. The order of rows matters: a schema row opens the schema that the following rows add to,
 * and a struct row opens the type that takes the fields after it. A schema enters the pool once
 * the next one starts or the table ends.
 */
#include "meta/schema/built_in_schemas.h"

#include <algorithm>
#include <cassert>

#include "meta/xmp/meta.h"

namespace XMP {
namespace {

#include "meta/schema/built_in_schemas.inc"

// Fills a pool from the rows of a table.
class CTableReader {
public:
  CTableReader(CSchemaDescriptionPool& pool, bool isFirstEdition) : m_pool(pool), m_isFirstEdition(isFirstEdition) {}

  void Read(std::string_view utf8) {
    // m_row is a view into this string and is of use only while it lives.
    const std::u16string table = XML::FromUtf8(utf8);
    // A row has to follow a line break, the first one too; a table that starts without one yields
    // nothing.
    for (std::u16string_view rest = table; XML::Take(rest, u"\n") && !rest.empty();) {
      m_row = XML::TakeUntil(rest, u"\n");
      // A leading "<" marks a row for the first edition only, ">" one for the later editions, and
      // a row without a mark serves both.
      if (XML::Take(m_row, m_isFirstEdition ? u">" : u"<")) continue;
      XML::TakeWhile(m_row, [](char16_t c) { return c == u' ' || c == u'<' || c == u'>'; });
      ReadRow();
    }
    FinishSchema();
  }

private:
  struct SPrefixed {
    std::u16string prefix;
    bool isRequired;
    CUri* ns;
  };

  std::u16string NextCell() {
    // Past the end of the row this gives empty cells, so trailing ones can be left out. As a line
    // break ends a row, "¶" stands for it within a cell.
    std::u16string cell(XML::TakeUntil(m_row, u"|"));
    XML::Take(m_row, u"|");
    std::ranges::replace(cell, u'¶', u'\n');
    return cell;
  }

  static bool TakeMark(std::u16string& cell) {
    const bool isMarked = cell.ends_with(u'!');
    if (isMarked) cell.pop_back();
    return isMarked;
  }

  CUri* FindUsualNamespace(std::u16string_view prefix) const {
    for (const SNamespace& ns : Namespaces)
      if (ns.prefix == prefix) return m_pool.GetUriPool()->Intern(ns.uri);
    for (const SNamespace& ns : ConformanceNamespaces)
      if (ns.prefix == prefix) return m_pool.GetUriPool()->Intern(ns.uri);
    // A prefix that is in neither table has to be that of the schema being read. A schema row with
    // a new prefix must therefore give its URI, since m_schema is not yet its own.
    assert(m_schema && m_schema->GetPrefix().GetView() == prefix);
    return m_schema->GetNamespace();
  }

  SPrefixed NextNamespace() {
    std::u16string prefix = NextCell(), uri = NextCell();
    // The mark has to go before the lookup: "a!" is looked up as "a" and is required.
    const bool isRequired = TakeMark(prefix);
    if (uri.starts_with(u'/')) uri = MakeOwnNamespace(XML::ToXmlText(uri));
    return {prefix, isRequired, uri.empty() ? FindUsualNamespace(prefix) : m_pool.GetUriPool()->Intern(uri)};
  }

  SReplacement NextReplacement() {
    const std::u16string prefix = NextCell();
    if (prefix.empty()) return {};
    std::u16string name = NextCell();
    const bool isRequired = TakeMark(name);
    return {FindUsualNamespace(prefix), name, isRequired};
  }

  void ReadRow() {
    const std::u16string kind = NextCell();
    std::u16string name = NextCell();
    if (kind == u"schema") {
      // Must come before m_schema is replaced, or the schema read so far would not reach the pool.
      FinishSchema();
      const auto [prefix, isRequired, ns] = NextNamespace();
      m_schema = new CSchemaDescription(name, ns, prefix, isRequired);
    } else if (kind == u"built-in") {
      const auto& names = CBuiltinTypeDescription::Names;
      // The type is passed as its index in Names, so the name must be one of those; another would
      // give the index past the end.
      m_schema->AddBuiltinType(std::find(std::begin(names), std::end(names), name) - names);
    } else if (kind == u"simple") {
      m_schema->AddSimpleType(name, nullptr);
    } else if (kind == u"struct") {
      const auto [prefix, isRequired, ns] = NextNamespace();
      m_structType = m_schema->AddStructType(name, NextCell(), ns, prefix, isRequired);
    } else {
      ReadMember(kind, name);
    }
  }

  void ReadMember(const std::u16string& kind, const std::u16string& name) {
    // Cells are used up in reading, so type, description and replacement must be asked for in this
    // order.
    CAdHocType* type = m_schema->ParseValueType(NextCell());
    const std::u16string description = NextCell();
    // Other kinds are fields of the latest struct, which a new schema row does not reset. A kind
    // that is not known makes an optional field.
    if (kind == u"internal" || kind == u"external")
      m_schema->AddProperty(name, type, kind == u"internal" ? Internal : External, description, NextReplacement());
    else
      m_structType->AddField(name, type, description,
                             kind == u"required" ? Required
                             : kind == u"strict" ? RequiredIfStrict
                                                 : Optional);
  }

  void FinishSchema() {
    if (m_schema) m_pool.AddSchema(m_schema->GetNamespace(), m_schema);
  }

  CSchemaDescriptionPool& m_pool;
  const bool m_isFirstEdition;
  std::u16string_view m_row;  // what is left of it
  BSE::CObjectPtr<CSchemaDescription> m_schema;
  CStructTypeDescription* m_structType = nullptr;
};

}  // namespace

CPoolPtr BuildSchemaPool(ESchemaTable table, XML::CUriPool* uriPool, CSchemaDescriptionPool* base, bool overridesBase) {
  // Indexed by ESchemaTable, so the order must match the enum. The first two entries share their
  // rows and differ by the edition marks, as PdfA1Schemas does from the two after it.
  const char* const tables[SchemaTableCount] = {XmpRows,     XmpRows,          PdfARows,     PdfARows,
                                                PdfARows,    InvoiceDraftRows, Zugferd1Rows, Zugferd2Rows,
                                                FacturXRows, OcrRows,          PdfUaRows,    ProducerControlRows};
  const CPoolPtr pool =
      base ? new CSchemaDescriptionPool(base, overridesBase) : new CSchemaDescriptionPool(uriPool, overridesBase);
  CTableReader(*pool, table == FirstEditionSchemas || table == PdfA1Schemas).Read(tables[table]);
  return pool;
}

}  // namespace XMP
