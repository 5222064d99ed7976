/*
 * Attaches an XML invoice to a PDF/A-3 document and announces it in the XMP metadata. AddInvoice
 * lets AttachInvoice do the work: RecognizeInvoice reads from the XML the set of profiles that it
 * can be of, this is cut down to those that the caller allows, and SelectInvoiceProfile must be
 * left with one. That single bit then picks the rows of two tables, which give file name,
 * description, relationship and metadata. The checks come before the first change to the file's
 * properties or the document, and the metadata is written last, once the file is attached.
 */
#include "pdf/catalog/invoice.h"

#include <bit>

#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "meta/pdf/metadata.h"
#include "meta/schema/built_in_schemas.h"
#include "meta/schema/schema_xmp_generator.h"
#include "meta/xml/document.h"
#include "meta/xml/element.h"
#include "pdf/catalog/embedded_file.h"
#include "pdf/document/document.h"
#include "pdf/file/error_codes.h"

namespace PDF {

namespace {

constexpr char InvoiceTrace[] = "eInvoice";

// One row for each standard. The masks do not overlap and together make up AllInvoiceProfiles, so
// each profile has exactly one row.
struct SInvoiceStandard {
  unsigned profiles;
  const char16_t *fileName, *description, *ns, *prefix, *version;
  XMP::ESchemaTable schema;
};

constexpr char16_t FacturXNamespace[] = u"urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#";
constexpr SInvoiceStandard InvoiceStandards[] = {
    {Zugferd10Profiles, u"ZUGFeRD-invoice.xml", u"ZUGFeRD 1.0 Rechnung",
     u"urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#", u"zf", u"1.0", XMP::Zugferd1Schema},
    {Zugferd20Profiles, u"zugferd-invoice.xml", u"ZUGFeRD 2.0 Rechnung",
     u"urn:zugferd:pdfa:CrossIndustryDocument:invoice:2p0#", u"zf", u"2p0", XMP::Zugferd2Schema},
    {FacturXProfiles, u"factur-x.xml", u"Factur-X 1.0 Invoice", FacturXNamespace, u"fx", u"1.0", XMP::FacturXSchema},
    {Zugferd21Profiles, u"factur-x.xml", u"ZUGFeRD/Factur-X-Rechnung", FacturXNamespace, u"fx", u"1.0",
     XMP::FacturXSchema},
    {XRechnungProfile, u"xrechnung.xml", u"XRechnung Rechnung", FacturXNamespace, u"fx", nullptr, XMP::FacturXSchema}};

struct SInvoiceLevel {
  unsigned profiles;
  const char16_t* name;
  const char* relationship;
};

// A level gathers the bits that it has in the various standards. Basic is 0x8000 | 0x400 | 0x20 |
// 0x1, for ZUGFeRD 2.1, Factur-X, ZUGFeRD 2.0 and 1.0. Intersected with the mask of one standard
// it leaves a single bit or, when that standard lacks the level, 0.
constexpr unsigned Minimum = 0x2108, BasicWithoutLines = 0x4210, Basic = 0x8421, Comfort = 0x2, EN16931 = 0x10840,
                   Extended = 0x21084;
constexpr SInvoiceLevel InvoiceLevels[] = {{Minimum, u"MINIMUM", "Data"},
                                           {BasicWithoutLines, u"BASIC WL", "Data"},
                                           {Basic, u"BASIC", "Alternative"},
                                           {Comfort, u"COMFORT", "Alternative"},
                                           {EN16931, u"EN 16931", "Alternative"},
                                           {Extended, u"EXTENDED", "Alternative"},
                                           {XRechnungProfile, u"XRECHNUNG", "Source"}};

// The profile must have a bit in some row, as the result of the search is used without a check.
// Callers pass the one bit that SelectInvoiceProfile has chosen.
template <class Row, size_t Count>
const Row& FindRowOf(unsigned profile, const Row (&rows)[Count]) {
  return *std::ranges::find_if(rows, [profile](const Row& row) -> bool { return row.profiles & profile; });
}

unsigned TraceInvoiceText(const char* component, const char* format, XML::CTextRef text, unsigned answer) {
  BSE::Trace("E", component, format, XML::ToXmlText(text.GetView()).c_str());
  return answer;
}

// Accepts a null parent, so that lookups can be nested and a missing step ends in null.
XML::CElement* FindChildNamed(const XML::CElement* parent, XML::CTextRef name) {
  XML::CElement* child = parent ? parent->GetFirstChildElement() : nullptr;
  while (child && !child->NameEquals(name)) child = child->GetNextElementSibling();
  return child;
}

XML::CElement* FindChildIn(const XML::CElement* parent, const XML::CUri* ns, XML::CTextRef name) {
  return parent ? parent->FindFirstChildElement(ns, name) : nullptr;
}

// The root is null when the XML could not be parsed; the lookups then run through to the missing
// ID, and the answer is 0.
unsigned RecognizeZugferd1(const XML::CElement* root, std::u16string& guideline) {
  const auto* context =
      FindChildIn(root, root ? root->GetNamespaceUri() : nullptr, u"SpecifiedExchangedDocumentContext");
  const auto* id = FindChildNamed(FindChildNamed(context, u"GuidelineSpecifiedDocumentContextParameter"), u"ID");
  if (!id) {
    BSE::Trace("E", InvoiceTrace,
               "ID not found at CrossIndustryDocument/SpecifiedExchangedDocumentContext/"
               "GuidelineSpecifiedDocumentContextParameter/ID.");
    return 0;
  }
  // Blanks and line breaks around the identifier are ignored here; for the later standards they
  // count.
  BSE::CWString text(id->GetTextContent());
  text.Trim();
  guideline = XML::CTextRef(text).ToString();
  std::u16string_view rest = guideline;
  if (!XML::Take(rest, u"urn:ferd:CrossIndustryDocument:invoice:1p0:"))
    return TraceInvoiceText("ZUGFeRD", "Unsuported ID \"%s\".", guideline, 0);
  // For an identifier that ends in ":1p0:comfort" this is "comfort", which gives 0x2. What follows
  // a further colon is ignored.
  const std::u16string_view name = XML::TakeUntil(rest, u":");
  const unsigned level = name == u"basic" ? Basic : name == u"comfort" ? Comfort : name == u"extended" ? Extended : 0;
  // An unknown level of the right standard leaves its three profiles open, so that the caller's
  // choice can decide; a foreign prefix above gives 0 instead.
  return level ? level & Zugferd10Profiles
               : TraceInvoiceText(InvoiceTrace, "Unknown profile ID \"%s\".", guideline, Zugferd10Profiles);
}

// "2.3"; empty when the identifier is not one of XRechnung.
std::u16string_view GetXRechnungVersion(std::u16string_view guideline) {
  if (!XML::Take(guideline, u"urn:cen.eu:en16931:2017#compliant#")) return {};
  if (!XML::Take(guideline, u"urn:xoev-de:kosit:standard:xrechnung_") &&
      !XML::Take(guideline, u"urn:xeinkauf.de:kosit:xrechnung_"))
    return {};
  // A copy is consumed for the check while guideline keeps the whole version. "2.3.1" leaves ".1"
  // over and is refused. The answer is a view into the caller's text, which must outlive it.
  std::u16string_view rest = guideline;
  const bool isVersion = !XML::TakeWhile(rest, BSE::IsDigit).empty() && XML::Take(rest, u".") &&
                         !XML::TakeWhile(rest, BSE::IsDigit).empty();
  return isVersion && rest.empty() ? guideline : std::u16string_view();
}

unsigned RecognizeGuideline(const std::u16string& guideline) {
  // Factur-X and ZUGFeRD 2.1 share their identifiers, so the XML alone cannot tell them apart. The
  // plain identifier of EN 16931 fits ZUGFeRD 2.0 as well.
  constexpr unsigned FacturX = FacturXProfiles | Zugferd21Profiles;
  constexpr struct {
    char16_t text[68];
    unsigned profiles;
  } Guidelines[] = {{u"urn:factur-x.eu:1p0:minimum", Minimum & FacturX},
                    {u"urn:zugferd.de:2p0:minimum", Minimum & Zugferd20Profiles},
                    {u"urn:factur-x.eu:1p0:basicwl", BasicWithoutLines & FacturX},
                    {u"urn:zugferd.de:2p0:basicwl", BasicWithoutLines & Zugferd20Profiles},
                    {u"urn:cen.eu:en16931:2017#compliant#urn:factur-x.eu:1p0:basic", Basic & FacturX},
                    {u"urn:cen.eu:en16931:2017:compliant:urn:factur-x.eu:1p0:basic", Basic & FacturX},
                    {u"urn:cen.eu:en16931:2017:compliant:factur-x.eu:1p0:basic", Basic & FacturX},
                    {u"urn:cen.eu:en16931:2017#compliant#urn:zugferd.de:2p0:basic", Basic & Zugferd20Profiles},
                    {u"urn:cen.eu:en16931:2017", EN16931},
                    {u"urn:cen.eu:en16931:2017#conformant#urn:factur-x.eu:1p0:extended", Extended & FacturX},
                    {u"urn:cen.eu:en16931:2017:conformant:urn:factur-x.eu:1p0:extended", Extended & FacturX},
                    {u"urn:cen.eu:en16931:2017:conformant:factur-x.eu:1p0:extended", Extended & FacturX},
                    {u"urn:cen.eu:en16931:2017#conformant#urn:zugferd.de:2p0:extended", Extended & Zugferd20Profiles}};
  for (const auto& [text, profiles] : Guidelines)
    if (guideline == text) return profiles;
  if (!GetXRechnungVersion(guideline).empty()) return XRechnungProfile;
  // The namespace of the root has ruled out ZUGFeRD 1.0 by now. The other profiles remain,
  // 0x7FFF8, and the caller's choice may still narrow them down to one.
  return TraceInvoiceText(InvoiceTrace, "Unknown profile ID \"%s\".", guideline,
                          AllInvoiceProfiles & ~Zugferd10Profiles);
}

unsigned RecognizeCrossIndustryInvoice(const XML::CElement& root, XML::CUriPool& uris, std::u16string& guideline) {
  if (!root.NameEquals(u"CrossIndustryInvoice")) {
    BSE::Trace("E", InvoiceTrace, "Root element must be rsm:CrossIndustryInvoice");
    return 0;
  }
  const XML::CUri* entities =
      uris.Intern(u"urn:un:unece:uncefact:data:standard:ReusableAggregateBusinessInformationEntity:100");
  const auto* context = FindChildIn(&root, root.GetNamespaceUri(), u"ExchangedDocumentContext");
  const auto* id =
      FindChildIn(FindChildIn(context, entities, u"GuidelineSpecifiedDocumentContextParameter"), entities, u"ID");
  if (!id) {
    BSE::Trace("E", InvoiceTrace,
               "ID not found at rsm:CrossIndustryInvoice/rsm:ExchangedDocumentContext/"
               "ram:GuidelineSpecifiedDocumentContextParameter/ram:ID.");
    return 0;
  }
  guideline = id->GetTextContent().ToString();
  return RecognizeGuideline(guideline);
}

// Finds out whether the packet already describes this namespace, so that a second invoice of the
// same standard does not add another description. The casts give null for an entry that is missing
// or built differently, which counts as not described.
bool DescribesSchema(XMP::CMeta& root, XML::CTextRef ns) {
  const auto* schemas =
      dynamic_cast<XMP::CArray*>(root.GetProperty(root.GetUri(XMP::ExtensionNamespace.uri), u"schemas"));
  return schemas && std::ranges::any_of(schemas->GetItems(), [&](const XMP::CNodePtr& item) {
           const auto* schema = dynamic_cast<XMP::CStructure*>(item.Get());
           return schema &&
                  XMP::GetValue(schema->GetProperty(root.GetUri(XMP::SchemaNamespace.uri), u"namespaceURI")) == ns;
         });
}

bool AnnounceInvoice(CDocument& document, unsigned profile, const std::u16string& guideline) {
  CMetadata* metadata = document.GetMetadata();
  XMP::CPacket* packet = metadata ? metadata->GetMeta(true) : nullptr;
  XMP::CMeta* root = packet ? packet->GetMeta() : nullptr;
  if (!root) return false;
  const SInvoiceStandard& standard = FindRowOf(profile, InvoiceStandards);
  XML::CUri* ns = root->GetUri(standard.ns);
  root->SetPrefix(ns, standard.prefix);
  root->SetLiteralProperty(ns, u"DocumentType", u"INVOICE");
  root->SetLiteralProperty(ns, u"DocumentFileName", standard.fileName);
  // XRechnung has no version in the table; it comes from the identifier, "2.3" for one that ends
  // in "xrechnung_2.3".
  root->SetLiteralProperty(ns, u"Version",
                           std::u16string(standard.version ? standard.version : GetXRechnungVersion(guideline)));
  root->SetLiteralProperty(ns, u"ConformanceLevel", FindRowOf(profile, InvoiceLevels).name);
  // PDF/A wants properties outside the predefined schemas to be described in the packet itself, by
  // an extension schema.
  if (!DescribesSchema(*root, standard.ns))
    XMP::CSchemaXMPGenerator().Generate(document.GetXMPMetadata()->GetSchemaPool(standard.schema)->GetSchemaMap(),
                                        root);
  // The properties were set in the packet directly, so the metadata object has to be told.
  metadata->Invalidate();
  return true;
}

// Answers the reason of a failure, or null.
const char* AttachInvoice(CDocument& document, unsigned allowed, CEmbeddedFile& file, const char* relationship) {
  auto traced = [](const char* trace, const char* reason) {
    BSE::Trace("E", InvoiceTrace, "%s", trace);
    return reason;
  };
  if (document.GetVersion().GetPart() != 3) {
    BSE::Trace("E", InvoiceTrace, "Unsupported compliance 0x%x.", document.GetConformanceCode());
    return "XML invoices are only supported with PDF/A-3";
  }
  std::u16string guideline;
  const unsigned possible = RecognizeInvoice(file, *document.GetXMPMetadata(), guideline);
  if (!possible) return traced("The XML is not a valid invoice.", "The XML is not a valid invoice");
  const char* conflict = "The chosen invoice type and/or profile conflicts with the information in the XML.";
  if (!(possible & allowed)) return traced(conflict, conflict);
  // For the EN 16931 identifier and "zf", 0x10840 & 0x7E0FF is 0x10040, from which 0x10000 is
  // selected, the later ZUGFeRD. For an unknown identifier and "fx", 0x1F00 remains, which is five
  // profiles, and the answer is 0.
  const unsigned profile = SelectInvoiceProfile(possible & allowed);
  if (!profile)
    return traced("Unable to automatically determine the XML invoice type and/or profile.",
                  "Unable to determine the XML invoice type and/or profile");

  const SInvoiceStandard& standard = FindRowOf(profile, InvoiceStandards);
  // From here on the file is changed: its name, description, type and page are replaced, whatever
  // the caller had set.
  file.SetFileName(standard.fileName);
  file.SetDescription(standard.description);
  file.SetSubtype("text/xml");
  file.SetAssociatedPage(CEmbeddedFile::NoAssociation);
  // A relationship given by the caller wins; else MINIMUM and BASIC WL are "Data", XRechnung is
  // "Source" and the rest are "Alternative".
  file.SetAFRelationship(relationship ? relationship : FindRowOf(profile, InvoiceLevels).relationship);
  if (!document.AddEmbeddedFile(&file)) return "Unable to create associated file";
  return AnnounceInvoice(document, profile, guideline) ? nullptr : "Unable to create XMP metadata";
}

}  // namespace

unsigned RecognizeInvoice(CEmbeddedFile& file, CXMPEnvironment& environment, std::u16string& guideline) {
  const CStreamPtr& data = file.GetStream();
  if (!BSE::IsValidStream(data.Get()) || !data->Rewind()) return 0;
  // A document type is refused, and with it the declaration of entities.
  const auto xml = BSE::MakeObject<XML::CDocument>(data.Get(), nullptr, false, environment.GetUriPool(), nullptr,
                                                   XML::CDocument::RefuseDocumentType);
  const XML::CElement* root = xml->IsValid() ? xml->GetDocumentElement() : nullptr;
  const XML::CTextRef ns = root ? XML::GetText(root->GetNamespaceUri()) : nullptr;
  if (!root || ns == u"urn:ferd:CrossIndustryDocument:invoice:1p0") return RecognizeZugferd1(root, guideline);
  if (ns == u"urn:un:unece:uncefact:data:standard:CrossIndustryInvoice:100")
    return RecognizeCrossIndustryInvoice(*root, *environment.GetUriPool(), guideline);
  return TraceInvoiceText(InvoiceTrace, "Unknown namespace \"%s\".", ns, 0);
}

unsigned ParseInvoiceProfile(const char* name) {
  constexpr unsigned Zugferd21 = Zugferd21Profiles | XRechnungProfile;
  constexpr struct {
    char text[5];
    unsigned profiles;
  } Standards[] = {{"zf1", Zugferd10Profiles},
                   {"zf2", Zugferd20Profiles | Zugferd21},
                   {"zf20", Zugferd20Profiles},
                   {"zf21", Zugferd21},
                   {"fx1", FacturXProfiles}},
    Levels[] = {{"min", Minimum}, {"bwl", BasicWithoutLines}, {"bas", Basic},          {"com", Comfort},
                {"en", EN16931},  {"ext", Extended},          {"xr", XRechnungProfile}};
  const std::string_view wanted = name ? name : "";
  if (wanted == "zf") return AllInvoiceProfiles & ~FacturXProfiles;
  if (wanted == "fx") return FacturXProfiles;
  // A name is a standard followed by a level: "zf2en" gives 0x7E0F8 & 0x10840, which is 0x10040,
  // and "fx1bas" gives 0x400. No level starts with a digit, so "zf2" and "zf20" cannot be
  // confused. A level that the standard lacks, as in "zf1min", gives 0 like an unknown name.
  for (const auto& standard : Standards) {
    for (const auto& level : Levels)
      if (wanted == std::string(standard.text) + level.text) return standard.profiles & level.profiles;
  }
  return 0;
}

unsigned SelectInvoiceProfile(unsigned profiles) {
  // The first group with a bit in the set decides, even when it is ambiguous and a later one would
  // not be.
  for (const unsigned preferred :
       {unsigned(FacturXProfiles), unsigned(Zugferd21Profiles | XRechnungProfile), unsigned(AllInvoiceProfiles)})
    if (profiles & preferred) return std::has_single_bit(profiles & preferred) ? profiles & preferred : 0;
  return 0;
}

bool CDocument::AddInvoice(unsigned allowedProfiles, CEmbeddedFile* file, const char* relationship) {
  // A null file gives false without a reason. Success clears the error of an earlier call.
  const char* reason = file ? AttachInvoice(*this, allowedProfiles, *file, relationship) : nullptr;
  BSE::SetLastError(reason ? new BSE::CError(Code::CannotAddInvoice, "reason", reason) : nullptr);
  return file && !reason;
}

}  // namespace PDF
