// The namespaces that are known by a number (CMeta::GetNamespace), with their usual prefixes.
#pragma once

namespace XMP {

enum ENamespace {
  DublinCore,
  Basic,
  JobTicket,
  MediaManagement,
  PagedText,
  Rights,
  Pdf,
  PdfAIdentification,
  Exif,
  Tiff,
  Photoshop,
  Dimensions,
  Thumbnail,
  ResourceEvent,
  ResourceRef,
  Version,
  Job,
  IdentifierQualifier,
  NamespaceCount
};

// Arrays in place of pointers: the tables then need no relocation.
struct SNamespace {
  char16_t prefix[14];
  char16_t uri[50];
};

inline constexpr SNamespace Namespaces[NamespaceCount] = {
    {u"dc", u"http://purl.org/dc/elements/1.1/"},
    {u"xmp", u"http://ns.adobe.com/xap/1.0/"},
    {u"xmpBJ", u"http://ns.adobe.com/xap/1.0/bj/"},
    {u"xmpMM", u"http://ns.adobe.com/xap/1.0/mm/"},
    {u"xmpTPg", u"http://ns.adobe.com/xap/1.0/t/pg/"},
    {u"xmpRights", u"http://ns.adobe.com/xap/1.0/rights/"},
    {u"pdf", u"http://ns.adobe.com/pdf/1.3/"},
    {u"pdfaid", u"http://www.aiim.org/pdfa/ns/id/"},
    {u"exif", u"http://ns.adobe.com/exif/1.0/"},
    {u"tiff", u"http://ns.adobe.com/tiff/1.0/"},
    {u"photoshop", u"http://ns.adobe.com/photoshop/1.0/"},
    {u"stDim", u"http://ns.adobe.com/xap/1.0/sType/Dimensions#"},
    {u"xmpGImg", u"http://ns.adobe.com/xap/1.0/g/img/"},
    {u"stEvt", u"http://ns.adobe.com/xap/1.0/sType/ResourceEvent#"},
    {u"stRef", u"http://ns.adobe.com/xap/1.0/sType/ResourceRef#"},
    {u"stVer", u"http://ns.adobe.com/xap/1.0/sType/Version#"},
    {u"stJob", u"http://ns.adobe.com/xap/1.0/sType/Job#"},
    {u"xmpidq", u"http://ns.adobe.com/xmp/Identifier/qual/1.0/"}};

// In which PDF/A has a document describe the schemas that are not predefined.
inline constexpr SNamespace ExtensionNamespace = {u"pdfaExtension", u"http://www.aiim.org/pdfa/ns/extension/"};
inline constexpr SNamespace SchemaNamespace = {u"pdfaSchema", u"http://www.aiim.org/pdfa/ns/schema#"};
inline constexpr SNamespace PropertyNamespace = {u"pdfaProperty", u"http://www.aiim.org/pdfa/ns/property#"};
inline constexpr SNamespace TypeNamespace = {u"pdfaType", u"http://www.aiim.org/pdfa/ns/type#"};
inline constexpr SNamespace FieldNamespace = {u"pdfaField", u"http://www.aiim.org/pdfa/ns/field#"};

inline constexpr SNamespace PdfUaNamespace = {u"pdfuaid", u"http://www.aiim.org/pdfua/ns/id/"};
// The namespaces of the standards for archiving and accessibility, which have no number.
inline constexpr SNamespace ConformanceNamespaces[] = {ExtensionNamespace, SchemaNamespace, PropertyNamespace,
                                                       TypeNamespace,      FieldNamespace,  PdfUaNamespace};

inline constexpr SNamespace MetaNamespace = {u"x", u"adobe:ns:meta/"};

// Our own namespaces are these paths behind the maker's address.
inline constexpr char OcrPath[] = "/xmp/ns/ocr/1#";
inline constexpr char CustomSchemaPath[] = "/ns/pdfa/schema/custom#";

}  // namespace XMP
