/*
 * Takes single steps of a schema walk and checks which context comes out. Check turns the text of
 * one object into a small file, passes it to GetChild with a parent and a key or index, and
 * compares the address it gets with that of the expected instance. Two further tests look at
 * contexts themselves: whether a type of two families can be cast to both, and which places are
 * marked volatile or weak.
 */
#include "pdf/document/document_test_tools.h"
#include "schema/types.h"

namespace CTX {
namespace {

// The address that identifies T. It does not compile for a type declared with SCHEMA_BASE or
// SCHEMA_ABSTRACT, whose Instance is deleted, so such a type cannot serve as parent or
// expectation.
template <class T>
const IContext* Is() {
  return T::Instance();
}

// The value is the text of an object; null for none.
template <class Key>
struct SCase {
  const IContext* parent;
  Key key;
  const char* value;
  const IContext* expected;
};

// Key picks the overload of GetChild, const char* for dictionaries and int for arrays. The caller
// has to name it, since it cannot be deduced from nested braces.
template <class Key>
void Check(std::initializer_list<SCase<Key>> cases) {
  for (const auto& [parent, key, value, expected] : cases) {
    // A missing value still gets a file, with 0 as filler, but nullptr is passed in its place. The
    // object under test is number 6, so a case can make it refer to itself with 6 0 R.
    PDF::CTestDocument document(PDF::MakeFileWith({value ? value : "0"}));
    // Addresses are compared, so a type derived from the expected one does not pass for it.
    EXPECT_EQ(GetChild(parent, key, value ? document[6] : nullptr), expected)
        << key << ": " << (value ? value : "none");
  }
}

// The argument must be a string literal, as it is joined with its neighbours at compile time. The
// stream data is empty, which agrees with the Length of 0.
#define STREAM(entries) "<<" entries "/Length 0>>stream\n\nendstream"

// A missing value has three outcomes here: CNull for MediaBox, null for Contents, and the type
// itself for A and P. A wrong kind is not rejected at a plain entry, so a name at MediaBox still
// gets CRectangle.
TEST(Schema, TypesEntries) {
  Check<const char*>({
      // Missing values, values of the wrong kind, unknown keys.
      {Is<CPage>(), "MediaBox", nullptr, Is<CNull>()},
      {Is<CPage>(), "MediaBox", "/Name", Is<CRectangle>()},
      {Is<CPage>(), "mediabox", "[]", nullptr},
      {Is<CPage>(), "Contents", nullptr, nullptr},
      {Is<CPage>(), "Contents", "<<>>", nullptr},
      {Is<CLinkAnnot>(), "A", nullptr, Is<CAction>()},
      {Is<CLinkAnnot>(), "P", nullptr, Is<CWeakRef<CPage>>()},
      {Is<CRectangle>(), "Key", "1", nullptr},
      {nullptr, "Key", "1", nullptr},
      // A stream is a dictionary too, so the order of alternatives decides.
      {Is<CAppearance>(), "N", STREAM(""), Is<CAppearanceStream>()},
      {Is<CAppearance>(), "N", "<<>>", Is<CAppearanceSubdictionary>()},
      {Is<CContent>(), "DecodeParms", STREAM(""), Is<CDecodeParms>()},
      // A rejected value goes on to the base.
      {Is<CHideAction>(), "T", "(field)", Is<CTextString>()},
      {Is<CHideAction>(), "T", "7", Is<CTarget>()},
      // Merged types, and weak ones.
      {Is<CFormFieldWidgetAnnot>(), "Kids", "[]", Is<CWidgets>()},
      {Is<CFormFieldWidgetAnnot>(), "Parent", "<<>>", Is<CWeakRef<CFormField>>()},
      {Is<CFormFieldWidgetAnnot>(), "Rect", "[]", Is<CRectangle>()},
      {Is<CSigFieldWidgetAnnot>(), "V", "<</Reference[<<>><</TransformMethod/UR>><</TransformMethod/DocMDP>>]>>",
       Is<CUR>()},
      {Is<CFontDescriptor>(), "CIDSet", STREAM(""), Is<CCIDSet>()},
      {Is<CType0Function>(), "Range", "[]", Is<CArrayImpRep<CReal>>()},
      {Is<CWeakRef<CPage>>(), "Annots", "[]", Is<CAnnotArray>()},
      // Chosen by the value.
      {Is<CXObjectResources>(), "X", STREAM("/BBox[]/Group<</S/Transparency>>"), Is<CTransparencyGroup>()},
      {Is<CXObjectResources>(), "X", STREAM("/Width 1/ImageMask true"), Is<CMaskImage>()},
      {Is<CXObjectResources>(), "X", STREAM("/Subtype/PS/BBox[]"), nullptr},
      {Is<CImage>(), "ColorSpace", "[/Pattern]", Is<CColoredPatternColorSpace>()},
      {Is<CImage>(), "ColorSpace", "[/Pattern/DeviceRGB]", Is<CUncoloredPatternColorSpace>()},
      {Is<CImage>(), "ColorSpace", "[/DeviceRGB/More]", nullptr},
      {Is<CImage>(), "ColorSpace", "[/Pattern null]", nullptr},
      {Is<CImage>(), "ColorSpace", "[6 0 R]", nullptr},
      {Is<CType2Shading>(), "Function", "[]", Is<CType0Function>()},
      {Is<CType2Shading>(), "Function", "<</FunctionType 1>>", nullptr},
      {Is<CShadingPattern>(), "Shading", "<</ShadingType 7>>", Is<CType7Shading>()},
      {Is<CShadingPattern>(), "Shading", "<</ShadingType 2.7>>", Is<CType2Shading>()},
      {Is<CShadingPattern>(), "Shading", "<</ShadingType -1>>", nullptr},
      {Is<CFontResources>(), "F", "<</Subtype/MMType1>>", Is<CType1Font>()},
      {Is<CFileAttachmentAnnot>(), "FS", "<</EF<<>>/AFRelationship/Data>>", Is<CAssociatedFileSpec>()},
      {Is<COBJR>(), "Obj", "<</Subtype/Redact>>", Is<CUnknownAnnot>()},
      {Is<COBJR>(), "Obj", "<</Subtype/TrueType>>", nullptr},
      {Is<COBJR>(), "Obj", "<</Type/Font/Subtype/TrueType>>", Is<CTrueTypeFont>()},
      {Is<CStructElem>(), "K", "<</Type(MCR)>>", Is<CStructElem>()},
      {Is<CStructElem>(), "P", "<</Type(StructElem)>>", nullptr},
      {Is<CStructElem>(), "P", "<</Type/StructTreeRoot>>", Is<CWeakRef<CStructTreeRoot>>()},
      {Is<CInfo>(), "Title", "/Name", nullptr},
      {Is<CTextAnnot>(), "NM", "(0123abcd-ABCD-wxyz-0000-0123456789ab)",
       Is<CVolatile<VolatileOnEditing, CTextString>>()},
      {Is<CTextAnnot>(), "NM", "(0123abcd-ABCD_wxyz-0000-0123456789ab)", Is<CTextString>()},
  });
}

// CArrayImpRep wraps positions around: with two types, 1001 % 2 is 1 and gives CPage, 1002 % 2 is
// 0 and gives CString. In C++ -1 % 2 is -1, which matches no position and gives null.
TEST(Schema, TypesElements) {
  using CPairs = CArrayImpRep<CString, CPage>;
  Check<int>({
      {Is<CRectangle>(), 3, "1", Is<CReal>()},
      {Is<CRectangle>(), 4, "1", nullptr},
      {Is<CPairs>(), 1001, "<<>>", Is<CPage>()},
      {Is<CPairs>(), 1002, "(key)", Is<CString>()},
      {Is<CPairs>(), -1, "(key)", nullptr},
      {Is<CCIDWidths>(), 0, "1", nullptr},
      {Is<CCIDWidths>(), 1, "[]", Is<CCIDWidthsSlice>()},
      {Is<CIndexedColorSpace>(), 3, STREAM(""), Is<CLookupStream>()},
      {Is<CProcSet>(), 0, "/PDF", nullptr},
      {Is<COCGOrder>(), 0, "(label)", Is<CTextString>()},
      {Is<COCGOrder>(), 1, "(label)", nullptr},
      {Is<COCGOrder>(), 1, "[]", Is<COCGOrder>()},
      {Is<CPagesKids>(), 0, "<</Type/Page/Kids[]>>", Is<CPages>()},
      {Is<CAnnotArray>(), 0, nullptr, Is<CNull>()},
      {Is<CAnnotArray>(), 0, "<</Subtype/Midget>>", Is<CWidgetAnnot>()},
      {Is<CAnnotArray>(), 0, "<</Subtype/Widget/Parent<</FT/Sig>>>>", Is<CSigFieldWidgetAnnot>()},
      {Is<CAnnotArray>(), 0, "<</Subtype/Widget/Parent 6 0 R>>", Is<CFormFieldWidgetAnnot>()},
      {Is<CFormFields>(), 0, "<</Kids[<<>><</T(a)>>]>>", Is<CFormField>()},
      {Is<CFormFields>(), 0, "<</Kids[<<>>]>>", Is<CTerminalFormField>()},
      {Is<CFormFields>(), 0, "<</FT/Sig/Kids[<</T(a)>>]>>", Is<CSignatureFormField>()},
  });
}

template <class Family>
bool BelongsTo(const IContext* context) {
  return dynamic_cast<const Family*>(context) != nullptr;
}

// A type made with CMergeDict holds two IContext bases, and AsContext names the one in its first
// half. The casts must reach the family of the other half from that address too.
TEST(Schema, ATypeOfTwoFamiliesBelongsToBoth) {
  EXPECT_TRUE(BelongsTo<CTerminalFormField>(Is<CFormFieldWidgetAnnot>()));
  EXPECT_TRUE(BelongsTo<CWidgetAnnot>(Is<CFormFieldWidgetAnnot>()));
  EXPECT_TRUE(BelongsTo<CSignatureFormField>(Is<CSigFieldWidgetAnnot>()));
  EXPECT_TRUE(BelongsTo<CAnnot>(Is<CSigFieldWidgetAnnot>()));
  EXPECT_FALSE(BelongsTo<CTerminalFormField>(Is<CSigFieldWidgetAnnot>()));
  EXPECT_TRUE(BelongsTo<CStream>(Is<CType0Function>()));
  EXPECT_TRUE(BelongsTo<CFunction>(Is<CType0Function>()));
  EXPECT_TRUE(BelongsTo<CColorSpace>(Is<CDeviceColorSpace>()));
  EXPECT_TRUE(BelongsTo<CColorSpace>(Is<CIndexedColorSpace>()));
  EXPECT_FALSE(BelongsTo<CColorSpace>(Is<CName>()));
}

TEST(Schema, MarksVolatileAndWeakPlaces) {
  PDF::CTestDocument document(PDF::MakeFileWith({"(text)"}));
  const IContext* created = GetChild(Is<CEmbeddedFileParams>(), "CreationDate", document[6]);
  // The masks 0 to 7 are the combinations of the three bits. VolatileOnCreation is 2, so 2, 3, 6
  // and 7 must answer true, and 0, 1, 4 and 5 false.
  for (int mask = 0; mask < 8; ++mask) EXPECT_EQ(created->IsVolatile(mask), (mask & 2) != 0);
  EXPECT_TRUE(GetChild(Is<CImage>(), "StructParent", document[6])->IsVolatile(1));
  EXPECT_TRUE(GetChild(Is<COutlineItem>(), "Prev", document[6])->IsWeakRef());
  EXPECT_FALSE(GetChild(Is<COutlineItem>(), "Next", document[6])->IsWeakRef());
}

}  // namespace
}  // namespace CTX
