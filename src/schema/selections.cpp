// The rules that choose a type by looking at the value.
#include <initializer_list>
#include <string_view>

#include "bse/text/digits.h"
#include "pdf/object/inherited.h"
#include "pdf/object/values.h"
#include "schema/types.h"

namespace CTX {

namespace {

// Empty for anything but a name.
std::string_view NameOf(CValue value) { return value->IsName() ? value->GetName() : ""; }

// Pairs a name with the function that finds the context, not with a finished context, so that the
// chosen type can apply a rule of its own to the value. The view does not own its text; the names
// are literals.
struct SChoice {
  std::string_view name;
  const IContext* (*getContext)(CValue);
};

template <class T>
constexpr SChoice When(std::string_view name) {
  return {name, &T::GetContext};
}

// What the choice with this name makes of the value; `otherwise` when there is no such choice.
const IContext* Choose(CValue name, CValue value, std::initializer_list<SChoice> choices,
                       const IContext* otherwise = nullptr) {
  // A missing value or one that is not a name matches no choice. A match is final: if its function
  // returns null, that is the result. Callers' arguments for `otherwise` are evaluated even when a
  // choice matches.
  const auto found = std::ranges::find(choices, NameOf(name), &SChoice::name);
  return found == choices.end() ? otherwise : found->getContext(value);
}

// The types are numbered from 0 on.
template <class... Types>
const IContext* ChooseByNumber(CValue value, const char* key) {
  // The number is used as an index into the list of types, so one outside it, such as -1, gives
  // null. A missing number counts as 0, and 2.7 as 2.
  return CArrayImp<Types...>().GetChild(PDF::GetInteger(value[key]), value);
}
using CNoType = CAltType<>;

// The fallback for an object whose Type does not settle the matter. TrueType is not among the
// names, so a dictionary with just that Subtype gets null, while Type Font beside it leads to
// CTrueTypeFont.
const IContext* ChooseBySubtype(CValue value) {
  constexpr std::string_view Annotations[] = {
      "Text",        "Link",      "FreeText",       "Line",     "Square",    "Circle",     "Polygon",
      "PolyLine",    "Highlight", "Underline",      "Squiggly", "StrikeOut", "Caret",      "Stamp",
      "Ink",         "Popup",     "FileAttachment", "Sound",    "Movie",     "Screen",     "Widget",
      "PrinterMark", "TrapNet",   "Watermark",      "3D",       "Redact",    "Projection", "RichMedia"};
  const PDF::CObjectPtr subtype = value["Subtype"];
  // The list is needed because CAnnot falls back to CUnknownAnnot and would otherwise claim
  // unrelated subtypes. Redact is listed here but has no choice in CAnnot, so it ends as
  // CUnknownAnnot.
  if (std::ranges::count(Annotations, NameOf(subtype))) return CAnnot::GetContext(value);
  return Choose(subtype, value,
                {When<CImage>("Image"), When<CForm>("Form"), When<CType1Font>("Type1"), When<CType3Font>("Type3"),
                 When<CCIDFont>("CIDFontType0"), When<CCIDFont>("CIDFontType2"), When<CType0Font>("Type0"),
                 When<CMetadata>("XML")});
}

// Laid out like a UUID, with any letters.
bool IsIdentifier(std::string_view text) {
  // A dot stands for a letter or digit, a hyphen for itself. The comparison covers the length too,
  // so the text must have 36 characters. The group wxyz passes although it is not hexadecimal; an
  // underscore in place of a hyphen does not.
  constexpr std::string_view Layout = "........-....-....-....-............";
  return std::ranges::equal(text, Layout,
                            [](char c, char wanted) { return wanted == '-' ? c == '-' : BSE::IsLetterOrDigit(c); });
}

}  // namespace

const IContext* CTypedObject::GetContext(CValue value) {
  constexpr SChoice Types[] = {When<CCatalog>("Catalog"),
                               When<CPages>("Pages"),
                               When<CPage>("Page"),
                               When<CFileSpecDict>("Filespec"),
                               When<CEmbeddedFile>("EmbeddedFile"),
                               When<CExtGState>("ExtGState"),
                               When<CPattern>("Pattern"),
                               When<CXObject>("XObject"),
                               When<CGroupAttrs>("Group"),
                               When<COCGroup>("OCG"),
                               When<COCMD>("OCMD"),
                               When<CFont>("Font"),
                               When<CDifferenceEncoding>("Encoding"),
                               When<CEmbeddedCMap>("CMap"),
                               When<CFontDescriptor>("FontDescriptor"),
                               When<CSMaskDict>("Mask"),
                               When<COutline>("Outlines"),
                               When<CThread>("Thread"),
                               When<CBead>("Bead"),
                               When<CAnnot>("Annot"),
                               When<CBorderStyle>("Border"),
                               When<CAction>("Action"),
                               When<CSig>("Sig"),
                               When<CSig>("DocTimeStamp"),
                               When<CSigRef>("SigRef"),
                               When<CDSS>("DSS"),
                               When<CMetadata>("Metadata"),
                               When<CStructTreeRoot>("StructTreeRoot"),
                               When<CStructElem>("StructElem"),
                               When<CMCR>("MCR"),
                               When<COBJR>("OBJR"),
                               When<COutputIntent>("OutputIntent"),
                               When<COPI>("OPI")};
  // A Type found in the table decides, even if the chosen type then returns null. The Subtype is
  // consulted just for a missing or unlisted Type.
  const auto found = std::ranges::find(Types, NameOf(value["Type"]), &SChoice::name);
  return found == std::end(Types) ? ChooseBySubtype(value) : found->getContext(value);
}

// Streams and files.

const IContext* CDecodeParms::GetContext(CValue value) {
  // The fallback is Instance(), as GetContext() would call itself without end. Other rules below
  // do the same for their own type.
  return value["JBIG2Globals"]->IsStream() ? CJBIG2DecodeParms::Instance() : Instance();
}

const IContext* CFileSpecDict::GetContext(CValue value) {
  // An empty EF is enough. With AFRelationship Data beside it, the next rule makes it a
  // CAssociatedFileSpec; without EF, AFRelationship is not looked at and the type stays
  // CFileSpecDict.
  return value["EF"]->IsDictionary() ? CEmbeddedFileSpec::GetContext(value) : Instance();
}

const IContext* CEmbeddedFileSpec::GetContext(CValue value) {
  return value["AFRelationship"]->IsName() ? CAssociatedFileSpec::Instance() : Instance();
}

// Resources.

const IContext* CXObject::GetContext(CValue value) {
  const PDF::CObjectPtr subtype = value["Subtype"];
  // A name as Subtype settles it: PS with a BBox gives null, not a form. The keys below are
  // consulted when there is no such name, BBox before Width, so an object with both becomes a
  // form.
  if (subtype->IsName()) return Choose(subtype, value, {When<CForm>("Form"), When<CImage>("Image")});
  if (value["BBox"]->IsArray()) return CForm::GetContext(value);
  return value["Width"]->IsInteger() ? CImage::GetContext(value) : nullptr;
}

const IContext* CImage::GetContext(CValue value) {
  return PDF::GetBoolean(value["ImageMask"], false) ? CMaskImage::Instance() : Instance();
}

const IContext* CForm::GetContext(CValue value) {
  // A stream with a BBox and a Group whose S is Transparency passes from CXObject through this
  // rule to CGroup, and comes out as CTransparencyGroup.
  return value["Group"]->IsDictionary() ? CGroup::GetContext(value) : Instance();
}

const IContext* CGroup::GetContext(CValue value) {
  return NameOf(value["Group"]["S"]) == "Transparency" ? CTransparencyGroup::Instance() : Instance();
}

const IContext* CGroupAttrs::GetContext(CValue value) {
  return NameOf(value["S"]) == "Transparency" ? CTransparencyGroupAttrs::Instance() : Instance();
}

const IContext* CColorSpace::GetContext(CValue value) {
  if (!value->IsArray()) {
    using CDevice = CDeviceColorSpace;
    return Choose(value, value,
                  {When<CDevice>("DeviceGray"), When<CDevice>("G"), When<CDevice>("DeviceRGB"), When<CDevice>("RGB"),
                   When<CDevice>("DeviceCMYK"), When<CDevice>("CMYK"), When<CColoredPatternColorSpace>("Pattern")});
  }
  const PDF::CObjectPtr family = value[0];
  // This also ends the recursion below: an array whose one element is the array itself would
  // otherwise be asked about again and again.
  if (!family->IsName()) return nullptr;
  // Pattern is not among the choices below, so [/Pattern null], with no second value but a size of
  // 2, gets null.
  if (NameOf(family) == "Pattern" && value[1]) return CUncoloredPatternColorSpace::Instance();
  using CABC = CABCBasedColorSpace;
  // An array of one element can stand for the bare name: [/DeviceRGB] is asked again as
  // /DeviceRGB, and [/Pattern] becomes the colored kind. With a further element, as in
  // [/DeviceRGB/More], the result is null.
  return Choose(
      family, value,
      {When<CABC>("CalGray"), When<CABC>("CalRGB"), When<CABC>("CalCMYK"), When<CABC>("Lab"),
       When<CICCBasedColorSpace>("ICCBased"), When<CIndexedColorSpace>("Indexed"), When<CIndexedColorSpace>("I"),
       When<CSeparationColorSpace>("Separation"), When<CDeviceNColorSpace>("DeviceN")},
      value->GetSize() == 1 ? GetContext(family) : nullptr);
}

const IContext* CFunction::GetContext(CValue value) {
  // CNoType fills the gap at 1 and keeps the later types at their numbers. A missing FunctionType
  // counts as 0 and so gives CType0Function.
  return ChooseByNumber<CType0Function, CNoType, CType2Function, CType3Function, CType4Function>(value, "FunctionType");
}

const IContext* CPattern::GetContext(CValue value) {
  // Position 0 is empty, so a missing PatternType gives null instead of a default type.
  return ChooseByNumber<CNoType, CTilingPattern, CShadingPattern>(value, "PatternType");
}

const IContext* CShading::GetContext(CValue value) {
  return ChooseByNumber<CNoType, CType1Shading, CType2Shading, CType3Shading, CType4Shading, CType5Shading,
                        CType6Shading, CType7Shading>(value, "ShadingType");
}

const IContext* CProperties::GetContext(CValue value) {
  return Choose(value["Type"], value, {When<COCGroup>("OCG"), When<COCMD>("OCMD")},
                NameOf(value["Subtype"]) == "XML" ? CMetadata::Instance() : Instance());
}

const IContext* CFont::GetContext(CValue value) {
  return Choose(value["Subtype"], value,
                {When<CType0Font>("Type0"), When<CCIDFont>("CIDFontType0"), When<CCIDFont>("CIDFontType2")},
                CSimpleFont::GetContext(value));
}

const IContext* CSimpleFont::GetContext(CValue value) {
  // There is no fallback, so an unlisted Subtype gives null, here and through CFont, which ends in
  // this rule.
  return Choose(value["Subtype"], value,
                {When<CType1Font>("Type1"), When<CType1Font>("MMType1"), When<CTrueTypeFont>("TrueType"),
                 When<CType3Font>("Type3")});
}

const IContext* CCIDFont::GetContext(CValue value) {
  // A CID font with another Subtype stays a plain dictionary, whose entries have no types.
  return Choose(value["Subtype"], value, {When<CCIDFontType0>("CIDFontType0"), When<CCIDFontType2>("CIDFontType2")},
                CDict::GetContext(value));
}

// Actions, annotations and fields.

const IContext* CAction::GetContext(CValue value) {
  return Choose(value["S"], value,
                {When<CGoToEAction>("GoToE"), When<CURIAction>("URI"), When<CJavaScriptAction>("JavaScript"),
                 When<CHideAction>("Hide"), When<CSubmitFormAction>("SubmitForm"), When<CResetFormAction>("ResetForm")},
                Instance());
}

const IContext* CAnnot::GetContext(CValue value) {
  // Widget is not settled by its name: CWidgetAnnot goes on to look for a form field in the same
  // dictionary.
  return Choose(value["Subtype"], value,
                {When<CTextAnnot>("Text"),
                 When<CLinkAnnot>("Link"),
                 When<CFreeTextAnnot>("FreeText"),
                 When<CLineAnnot>("Line"),
                 When<CSquareAnnot>("Square"),
                 When<CCircleAnnot>("Circle"),
                 When<CPolygonAnnot>("Polygon"),
                 When<CPolyLineAnnot>("PolyLine"),
                 When<CHighlightAnnot>("Highlight"),
                 When<CUnderlineAnnot>("Underline"),
                 When<CSquigglyAnnot>("Squiggly"),
                 When<CStrikeOutAnnot>("StrikeOut"),
                 When<CStampAnnot>("Stamp"),
                 When<CCaretAnnot>("Caret"),
                 When<CInkAnnot>("Ink"),
                 When<CPopupAnnot>("Popup"),
                 When<CFileAttachmentAnnot>("FileAttachment"),
                 When<CSoundAnnot>("Sound"),
                 When<CMovieAnnot>("Movie"),
                 When<CWidgetAnnot>("Widget"),
                 When<CWidgetAnnot>("Midget"),
                 When<CScreenAnnot>("Screen"),
                 When<CPrinterMarkAnnot>("PrinterMark"),
                 When<CTrapNetAnnot>("TrapNet"),
                 When<CWatermarkAnnot>("Watermark"),
                 When<C3DAnnot>("3D"),
                 When<CRichMediaAnnot>("RichMedia")},
                CUnknownAnnot::GetContext(value));
}

const IContext* CAnnotName::GetContext(CValue value) {
  const bool isGenerated = value->IsString() && IsIdentifier(value->GetStringValue().GetView());
  // The two contexts differ just in what IsVolatile answers. A missing value gets CTextString
  // here, not CNull.
  return isGenerated ? CVolatile<VolatileOnEditing, CTextString>::Instance() : CTextString::Instance();
}

const IContext* CWidgetAnnot::GetContext(CValue value) {
  // FT may stand in a parent: a widget whose Parent has FT Sig is a signature field. This comes
  // first, since such a widget would also pass the test below.
  if (NameOf(PDF::FindInheritedFieldEntry(value, "FT")) == "Sig") return CSigFieldWidgetAnnot::Instance();
  // One sign is enough. The widget's own FT suffices here, as an inherited one implies a Parent. A
  // widget that names itself as Parent counts too.
  const bool belongsToField = value["T"]->IsString() || value["FT"]->IsName() || value["Parent"]->IsDictionary();
  return belongsToField ? CFormFieldWidgetAnnot::Instance() : Instance();
}

const IContext* CFormField::GetContext(CValue value) {
  if (NameOf(value["Subtype"]) == "Widget") return CWidgetAnnot::GetContext(value);
  // Asked before the kids, so that a signature field remains one even if a kid has a T. Unlike in
  // CWidgetAnnot, an inherited FT does not count.
  if (NameOf(value["FT"]) == "Sig") return CSignatureFormField::Instance();
  const PDF::CObjectPtr kids = value["Kids"];
  for (int i = 0; kids->IsArray() && i < kids->GetSize(); ++i) {
    // A kid with a T is a field itself, which makes this one an inner node. One is enough: if just
    // the second of two kids has a T, the result is CFormField; if none has, the kids are mere
    // widgets and the field is terminal.
    if (kids[i]["T"]->IsString()) return Instance();
  }
  return CTerminalFormField::GetContext(value);
}

const IContext* CTerminalFormField::GetContext(CValue value) {
  return NameOf(value["Subtype"]) == "Widget" ? CFormFieldWidgetAnnot::Instance() : Instance();
}

const IContext* CSig::GetContext(CValue value) {
  const PDF::CObjectPtr references = value["Reference"];
  for (int i = 0; references->IsArray() && i < references->GetSize(); ++i) {
    // The method is read from the reference, but the signature is what is handed on. The first
    // known method wins: an empty reference, then UR, then DocMDP gives CUR.
    const IContext* type = Choose(references[i]["TransformMethod"], value, {When<CDocMDP>("DocMDP"), When<CUR>("UR")});
    if (type) return type;
  }
  return CDocumentSig::GetContext(value);
}

// The document.

const IContext* CPageNode::GetContext(CValue value) {
  // Kids outweighs Type: a node with Type Page and an array of Kids is taken for CPages.
  return value["Kids"]->IsArray() ? CPages::GetContext(value) : CPage::GetContext(value);
}

const IContext* COC::GetContext(CValue value) {
  return Choose(value["Type"], value, {When<COCGroup>("OCG"), When<COCMD>("OCMD")}, Instance());
}

const IContext* COCGOrder::GetChild(int index, CValue value) const {
  // A label is accepted just as the first element. At index 1 a string is neither dictionary nor
  // array and gets null, while a nested array is a COCGOrder again, with room for its own label.
  if (index == 0 && value->IsString()) return CTextString::Instance();
  return CAltType<COCGroup, COCGOrder>::GetContext(value);
}

const IContext* CStructElemKid::GetContext(CValue value) {
  if (value->IsInteger()) return CMCID::Instance();
  if (!value->IsDictionary()) return nullptr;
  const PDF::CObjectPtr type = value["Type"];
  // A Type that is missing or is no name, such as the string (MCR), is taken for a structure
  // element. An unknown name gives null.
  if (!type->IsName()) return CStructElem::Instance();
  return Choose(type, value, {When<CStructElem>("StructElem"), When<CMCR>("MCR"), When<COBJR>("OBJR")});
}

const IContext* CStructElemP::GetContext(CValue value) {
  if (!value->IsDictionary()) return nullptr;
  const PDF::CObjectPtr type = value["Type"];
  // Stricter than the rule for kids: a Type that is present but not a name gives null. The
  // contexts are weak because P leads back up to the owner.
  if (!type) return CWeakRef<CStructElem>::Instance();
  return Choose(type, value,
                {When<CWeakRef<CStructElem>>("StructElem"), When<CWeakRef<CStructTreeRoot>>("StructTreeRoot")});
}

const IContext* CEncrypt::GetContext(CValue value) {
  return NameOf(value["Filter"]) == "Standard" ? CEncryptStandard::Instance() : Instance();
}

}  // namespace CTX
