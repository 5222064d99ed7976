// Making the packet fit the schemas.
#include "meta/pdf/metadata.h"
#include "meta/schema/repair.h"
#include "meta/schema/schema_parser.h"
#include "meta/schema/schema_xmp_generator.h"
#include "meta/schema/validator.h"
#include "meta/xmp/error_codes.h"

namespace PDF {

void CMetadata::Store() {
  // Brings what only Info knows into the packet, so that the repair and the validation see it too.
  SyncInfo();
  if (!GetRoot()) return;
  Invalidate();
  const CConformance version = GetVersion();
  m_environment->GetErrorContext()->SetStrict(version.IsPdfA());
  XMP::CSchemaDescriptionPool* base = m_environment->GetSchemaPoolOfPart(version.GetPart());
  // Stacks the schemas that the packet itself describes on those predefined for the part.
  XMP::CPoolPtr pool = XMP::CSchemaParser::Stack(GetRoot(), base);
  if (version.IsPdfA()) DescribeKnownSchemas(pool, base);

  XMP::CRepair repair;
  // The pool must be complete by now, since the repair removes properties whose schemas it does
  // not know.
  m_packet->SetMeta(
      repair.Repair(GetRoot(), pool, version.IsPdfA() ? XMP::CRepair::ForPdfA : XMP::CRepair::ForAnyDocument, false));
  m_isChanged |= repair.HasLostValues();

  if (version.IsPdfA() && !Validate()) {
    m_packet = nullptr;
    m_isChanged = true;
    m_environment->GetErrorContext()->Report(new BSE::CError(XMP::Code::Unreadable));
  } else if (version.IsPdfA()) {
    // Joining comes before the last SyncInfo, which then writes the joined name to Info. After a
    // dropped packet that call returns at once and Info stays as it is.
    JoinAuthors();
  }
  SyncInfo();
}

// Schemas that are not predefined, but that we know: the repair would remove their properties.
void CMetadata::DescribeKnownSchemas(XMP::CPoolPtr& pool, XMP::CSchemaDescriptionPool* base) {
  XMP::CMeta* root = GetRoot();
  const auto describe = [&](XML::CUri* ns, CTextRef name, XMP::ESchemaTable table) {
    // A description is added only if the property is in use and its schema unknown. The pool is
    // then stacked anew, as the old one lacks the addition.
    if (!root->GetProperty(ns, name) || pool->GetSchema(ns)) return;
    XMP::CSchemaXMPGenerator().Generate(m_environment->GetSchemaPool(table)->GetSchemaMap(), root);
    pool = XMP::CSchemaParser::Stack(root, base);
  };
  describe(root->GetUri(XMP::PdfUaNamespace.uri), u"part", XMP::PdfUaSchema);
  describe(root->GetUri(XMP::MakeOwnNamespace(XMP::OcrPath)), u"Barcode", XMP::OcrSchema);
}

bool CMetadata::Validate(BSE::IErrorContext* findings) {
  using XMP::CValidator;
  XMP::CMeta* root = GetRoot();
  if (!root) return false;
  // Findings raised on the root go to the witness while the diversion lives, so its verdict covers
  // this run alone.
  CXMPErrorContext witness(findings);
  const BSE::CErrorDiversion diversion(*root, &witness);
  CValidator().Validate(root, m_environment->GetSchemaPoolOfPart(GetVersion().GetPart()),
                        CValidator::RequireSchemas | CValidator::RequireProperties | CValidator::RequireFields, true);
  return witness.IsOk();
}

// PDF/A wants the one author of Info to be the only one in XMP.
void CMetadata::JoinAuthors() {
  XMP::CMeta* root = GetRoot();
  auto* authors = dynamic_cast<XMP::CArray*>(root->GetProperty(XMP::DublinCore, u"creator"));
  if (!authors || authors->GetCount() < 2) return;
  std::u16string joined;
  for (size_t i = 0; i < authors->GetCount(); ++i)
    joined.append(i ? u", " : u"").append(XMP::GetValue(authors->GetAt(i)).GetView());
  // The names are gathered before the array is emptied: "Ann" and "Ben" become the one item "Ann,
  // Ben".
  authors->SetSize(0);
  authors->Append(root->CreateLiteral(joined));
}

}  // namespace PDF
