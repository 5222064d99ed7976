/*
 * Checks the schema code from the parsing of value types to validation and repair, mostly through
 * tables of cases. BuildWithBase makes pools from the built-in tables, ReadProperties turns
 * snippets of XMP into documents, and DescribeSchema supplies an extension schema for such a
 * snippet. Findings are gathered in a CReportList and compared as a whole, so their order and
 * number count too. Pools and documents of a test share one CUriPool, since schemas are keyed by
 * CUri*.
 */
#include <gmock/gmock.h>

#include "meta/schema/built_in_schemas.h"
#include "meta/schema/literal_forms.h"
#include "meta/schema/repair.h"
#include "meta/schema/schema_parser.h"
#include "meta/schema/schema_xmp_generator.h"
#include "meta/schema/validator.h"
#include "meta/xmp/error_codes.h"
#include "meta/xmp/xmp_test_tools.h"

namespace XMP {
namespace {

using CCodes = std::vector<unsigned>;

// Strict is left out; the test of the built-in schemas adds it itself.
constexpr unsigned RequireAll = CValidator::RequireSchemas | CValidator::RequireProperties | CValidator::RequireFields;

// Recursion builds the lowest table first. A table without a base gets a null pool below it and
// may override nothing.
CPoolPtr BuildWithBase(ESchemaTable table, XML::CUriPool* uris) {
  const auto base = GetBaseTable(table);
  return BuildSchemaPool(table, uris, base ? BuildWithBase(*base, uris) : nullptr, base.has_value());
}

// Describes one property; an empty type is left out.
std::string DescribeSchema(const std::string& ns, const std::string& name, const std::string& type) {
  // The quote that closes the name comes with the type if there is one, else from the last piece,
  // so p without a type still ends as name='p'.
  return "<pdfaExtension:schemas><rdf:Bag><rdf:li pdfaSchema:schema='S' pdfaSchema:prefix='a' "
         "pdfaSchema:namespaceURI='" +
         ns +
         "' rdf:parseType='Resource'><pdfaSchema:property><rdf:Seq><rdf:li pdfaProperty:category='internal' "
         "pdfaProperty:description='' pdfaProperty:name='" +
         name + (type.empty() ? "" : "' pdfaProperty:valueType='" + type) +
         "'/></rdf:Seq></pdfaSchema:property></rdf:li></rdf:Bag></pdfaExtension:schemas>";
}

// The printed form has keywords in small letters, no "of" after bag, but one after choice even if
// the text had none. A leading blank goes and a trailing one stays: " Text " gives "Text ".
TEST(XmpSchemas, ValueTypesAreParsedAndPrinted) {
  CSchemaDescription schema(nullptr, nullptr, nullptr, false);
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"  BAG   of Text", "bag Text"},
      {u"Lang Alt of any", "lang alt"},
      {u"closed choice seq Integer", "closed choice of seq Integer"},
      {u"bag", "bag"},
      {u" Text ", "Text "}};
  for (auto [text, printed] : cases) EXPECT_EQ(XML::ToXmlText(schema.ParseValueType(text)->GetText()), printed);
  // Nesting 100000 deep must still give a type, which one call per level might not manage on a
  // usual stack.
  EXPECT_TRUE(schema.ParseValueType(XML::FromUtf8(Repeated("bag ", 100000))));
}

TEST(XmpSchemas, BuiltInOnesAreCompleteAndDescribeThemselvesValidly) {
  const auto uris = BSE::MakeObject<XML::CUriPool>();
  const CPoolPtr pdfA = BuildWithBase(PdfA2Schemas, uris);
  // Properties per table, counted at the table's own level without its base. A change to a table
  // needs its number changed here.
  const int counts[SchemaTableCount] = {182, 287, 5, 5, 5, 4, 4, 4, 4, 1, 3, 1};
  for (unsigned table = 0; table < SchemaTableCount; ++table) {
    const CPoolPtr pool = BuildWithBase(ESchemaTable(table), uris);
    int count = 0;
    for (auto [ns, schema] : pool->GetSchemaMap()) count += schema->GetProperties().GetCount();
    EXPECT_EQ(count, counts[table]) << table;
    XML::CReportList reports;
    const auto meta = BSE::MakeObject<CMeta>(nullptr, uris, &reports);
    // Tables before InvoiceDraftSchema are checked just for references to undefined types. The
    // later ones are written out as XMP, which must be strictly valid under pdfA and, read back,
    // add exactly one schema to it.
    if (table < InvoiceDraftSchema) {
      EXPECT_TRUE(CSchemaValidator().Validate(pool->GetSchemaMap(), pool, meta));
    } else {
      CSchemaXMPGenerator().Generate(pool->GetSchemaMap(), meta);
      EXPECT_TRUE(CValidator().Validate(meta, pdfA, RequireAll | CValidator::Strict, true));
      EXPECT_EQ(CSchemaParser::Stack(meta, pdfA)->GetSchemas().size(), pdfA->GetSchemas().size() + 1);
    }
    EXPECT_EQ(reports.codes, CCodes()) << table;
  }
}

TEST(XmpSchemas, TextsAreCheckedAndBroughtIntoForm) {
  using K = CBuiltinTypeDescription;
  // A row has the kind, the text, the verdict of CheckLiteral and the outcome of NormalizeLiteral.
  // The two need not agree: "-.5" is accepted yet becomes "-0.5", and "-1/3" is strictly wrong yet
  // stays as it is.
  const std::tuple<K::EKind, const char16_t*, EVerdict, const char*> cases[] = {
      {K::Boolean, u" true false", EVerdict::Wrong, "True"},
      {K::Boolean, u"yes", EVerdict::Wrong, "invalid"},
      {K::Integer, u" +42", EVerdict::StrictlyWrong, "42"},
      {K::Integer, u"-4.000", EVerdict::Wrong, "-4"},
      {K::Integer, u"4.2", EVerdict::Wrong, "invalid"},
      {K::Real, u"1.50", EVerdict::Accepted, "1.50"},
      {K::Real, u"1e3", EVerdict::Wrong, "invalid"},
      {K::Locale, u" en-US ", EVerdict::Wrong, "en-US"},
      {K::Locale, u"en-", EVerdict::Wrong, "hopeless"},
      {K::Locale, u"en_US", EVerdict::Wrong, "invalid"},
      {K::Date, u"D:20200102", EVerdict::Wrong, "2020-01-02"},
      {K::URL, u"www.a", EVerdict::StrictlyWrong, "http://www.a"},
      {K::URI, u"12345678-9abc-def0-1234-56789ABCDEF0", EVerdict::StrictlyWrong,
       "urn:uuid:12345678-9abc-def0-1234-56789ABCDEF0"},
      {K::Rational, u" 3", EVerdict::StrictlyWrong, "3/1"},
      {K::Rational, u"-1/3", EVerdict::StrictlyWrong, "-1/3"},
      {K::Real, u"-.5", EVerdict::Accepted, "-0.5"},
      {K::Point, u"( 1,2 )", EVerdict::StrictlyWrong, "1, 2"}};
  for (auto [kind, text, verdict, normal] : cases) {
    const auto [outcome, result] = NormalizeLiteral(kind, text, true);
    EXPECT_EQ(CheckLiteral(kind, text, true), verdict) << XML::ToXmlText(text);
    EXPECT_EQ(outcome == SNormalText::Valid     ? XML::ToXmlText(result)
              : outcome == SNormalText::Invalid ? "invalid"
                                                : "hopeless",
              normal);
  }
}

TEST(XmpSchemas, ValidationNamesWhatIsWrong) {
  // A finding need not make a document invalid: tiff:Artist is merely deprecated. Nor does a wrong
  // container end the check: the Bag in dc:title gives WrongType, then its item MissingLanguage.
  // In the last row the extension describes pdfaid:part as Text with prefix a, which makes pdfaid
  // unusual, yet x stays a WrongType as the type from below still holds.
  const std::tuple<std::string, bool, CCodes> cases[] = {
      {"<a:p/><dc:none/><pdf:Title/>",
       false,
       {Code::UndescribedSchema, Code::UndefinedProperty, Code::ForbiddenProperty}},
      {"<tiff:Artist/><d:source xmlns:d='http://purl.org/dc/elements/1.1/'/>",
       true,
       {Code::DeprecatedProperty, Code::UnusualPrefix}},
      {"<i:part xmlns:i='http://www.aiim.org/pdfa/ns/id/'>x</i:part>", false, {Code::WrongPrefix, Code::WrongType}},
      {"<dc:title><rdf:Bag><rdf:_2/></rdf:Bag></dc:title>", false, {Code::WrongType, Code::MissingLanguage}},
      {"<xmpTPg:MaxPageSize stRef:w='1' stRef:none=''/>",
       false,
       {Code::WrongFieldNamespace, Code::UnusualPrefix, Code::UndefinedField}},
      {"<xmpMM:InstanceID/><xmpMM:DocumentID/>", true, {}},
      {"<a:p>1</a:p>" + DescribeSchema("u:a/", "p", "Integer"), true, {}},
      {"<a:p>x</a:p>" + DescribeSchema("u:a/", "p", "Unknown"), false, {Code::UndefinedType}},
      {DescribeSchema("u:a/", "p", ""), true, {Code::PropertyWithoutType, Code::MissingField}},
      {"<pdfaid:part>x</pdfaid:part>" + DescribeSchema("http://www.aiim.org/pdfa/ns/id/", "part", "Text"),
       false,
       {Code::UnusualPrefix, Code::WrongType}}};
  const auto uris = BSE::MakeObject<XML::CUriPool>();
  const CPoolPtr pool = BuildWithBase(PdfA1Schemas, uris);
  for (const auto& [properties, isValid, codes] : cases) {
    XML::CReportList reports;
    EXPECT_EQ(CValidator().Validate(ReadProperties(properties, &reports, uris)->GetMeta(), pool, RequireAll, true),
              isValid)
        << properties;
    EXPECT_EQ(reports.codes, codes) << properties;
  }
}

TEST(XmpSchemas, RepairSaysWhatItChangesAndLoses) {
  // ValueRemoved marks a value that another one already holds, ValueLost one that is gone:
  // pdf:Title and photoshop:Title both say A and end up as one dc:title, whereas B next to the
  // x-default A is lost. In the last row a lone structure is wrapped into a bag, and the empty
  // lists put in for missing fields bring no finding.
  const std::tuple<const char*, const char*, CCodes> cases[] = {
      {"<a:p/><xmp:Rating>x</xmp:Rating><dc:source a:f=''/>",
       "{}",
       {Code::ValueLost, Code::ValueLost, Code::ValueLost}},
      {"<pdf:Title>A</pdf:Title><photoshop:Title>A</photoshop:Title>",
       "{dc:title=alt(A@x-default)}",
       {Code::LanguageAdded, Code::ValueWrapped, Code::PrefixChanged, Code::PropertyRenamed, Code::ValueRemoved}},
      {"<dc:creator><rdf:Bag><rdf:_2>A</rdf:_2></rdf:Bag></dc:creator><pdf:Author>B</pdf:Author>",
       "{dc:creator=seq(A)}",
       {Code::ArrayKindChanged, Code::ValueLost}},
      {"<dc:title><rdf:Alt><rdf:li>A</rdf:li><rdf:li "
       "xml:lang='x-default'>A</rdf:li><rdf:li>B</rdf:li></rdf:Alt></dc:title>",
       "{dc:title=alt(A@x-default)}",
       {Code::ItemsReordered, Code::ValueRemoved, Code::ValueLost}},
      {"<xmp:CreatorTool>A</xmp:CreatorTool><tiff:Software>B</tiff:Software>",
       "{xmp:CreatorTool=A tiff:Software=B}",
       {}},
      {"<xmpTPg:MaxPageSize a:w='+1.0'/>",
       "{xmpTPg:MaxPageSize={stDim:w=1}}",
       {Code::TextChanged, Code::FieldNamespaceChanged, Code::PrefixChanged}},
      {"<tiff:YCbCrSubSampling><rdf:Seq><rdf:li>2</rdf:li></rdf:Seq></tiff:YCbCrSubSampling>",
       "{tiff:YCbCrSubSampling=seq(2)}",
       {}},
      {"<pdfaExtension:schemas pdfaSchema:prefix='a'/>",
       "{pdfaExtension:schemas=bag({pdfaSchema:prefix=a pdfaSchema:property=seq() pdfaSchema:valueType=seq()})}",
       {Code::ValueWrapped}}};
  const auto uris = BSE::MakeObject<XML::CUriPool>();
  const CPoolPtr pool = BuildWithBase(PdfA2Schemas, uris);
  for (const auto& [properties, result, codes] : cases) {
    XML::CReportList reports;
    CRepair repair;
    EXPECT_EQ(
        Describe(repair.Repair(ReadProperties(properties, &reports, uris)->GetMeta(), pool, CRepair::ForPdfA, false)),
        result);
    EXPECT_EQ(reports.codes, codes) << properties;
    // HasLostValues has to agree with the findings, and a ValueRemoved alone is no loss. Each case
    // has its own CRepair, so nothing carries over.
    EXPECT_EQ(repair.HasLostValues(), std::ranges::count(codes, Code::ValueLost) > 0) << properties;
  }
}

}  // namespace
}  // namespace XMP
