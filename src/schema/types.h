// Every type of the object schema, as one table: a type's base, then the keys that it knows in the order in which they
// are looked up. context.h says how types are used, composites.h what the templates mean.
#pragma once

#include "schema/composites.h"

// clang-format off
namespace CTX {

// Types that are named before their line.
struct CAlternate; struct CAnnot; struct CAnnotFlags; struct CAppearance; struct CAppearanceCharacteristics;
// A name is enough here because these types serve as template arguments in fields and aliases. A
// base class is different: it must be complete, so a type has to stand above those that derive
// from it. A type that is first used in a field before its own definition needs an entry in this
// list.
struct CAppearanceSubdictionary; struct CBead; struct CBorderEffect; struct CBorderStyle; struct CBoxColorInfo;
struct CCIDFont; struct CCIDSet; struct CCIDSystemInfo; struct CCIDToGIDMap; struct CCIDWidths; struct CCRL;
struct CCatalogPiece; struct CCert; struct CCharProcs; struct CCharSet; struct CCollection; struct CCollectionFolder;
struct CCollectionSchema; struct CColorKeyMask; struct CColorSpace; struct CColorSpaceResources; struct CDefaultOCConf;
struct CDescendantFonts; struct CDestinationArray; struct CDeviceNAttrs; struct CDifferenceEncoding; struct CEF;
struct CEmbeddedCMap; struct CEmbeddedFile; struct CEmbeddedFileParams; struct CEncryptionCF; struct CEncryptionF;
struct CEncryptionLength; struct CEncryptionV; struct CExtGState; struct CExtGStateResources; struct CFieldFlags;
struct CFileSpecDict; struct CFileSpecString; struct CFixedPrint; struct CFont; struct CFontBBox; struct CFontDescFlags;
struct CFontDescriptor; struct CFontDictionary; struct CFontFile; struct CFontName; struct CFontResources;
struct CFormField; struct CFormFields; struct CFunction; struct CGroupAttrs; struct CICCProfile; struct CJBIG2Globals;
struct CLookupStream; struct CMarkInfo; struct CMaskImage; struct CMovie; struct CMovieActivation;
struct CNamedDestinationName; struct CNamedDestinationString; struct CNames; struct COC; struct COCConf;
struct COCGOrder; struct COCProperties; struct COCSP; struct COPI; struct COutline; struct COutlineItem;
struct COutputIntent; struct CPage; struct CPageCount; struct CPageLabels; struct CPagePiece; struct CPages;
struct CPagesKids; struct CParentTreeNextKey; struct CPatternResources; struct CPopupAnnot; struct CPredefinedCMap;
struct CPredefinedEncoding; struct CProcSet; struct CProperties; struct CPropertiesResources; struct CQMAPieceInfo;
struct CQMAPrivate; struct CQMAStamp; struct CRF; struct CReference; struct CResources; struct CRichMediaContent;
struct CRichTextStream; struct CRichTextString; struct CRoleMap; struct CSMaskDict; struct CSMaskImage;
struct CSeparation; struct CShading; struct CShadingResources; struct CSig; struct CSigByteRange; struct CSigContents;
struct CSigM; struct CSigPropBuild; struct CSigPropBuildApp; struct CSigRef; struct CSound; struct CStructElem;
struct CStructElemKids; struct CStructElemParents; struct CStructParent; struct CStructParents; struct CStructTreeRoot;
struct CStyle; struct CTarget; struct CThread; struct CTransition; struct CTransparencyGroupAttrs; struct CUCSCMap;
struct CViewerPreferences; struct CWebCaptureInfo; struct CXFA; struct CXObjectResources;

// Places whose type is chosen from the value, among types that have no base in common.
struct CTypedObject { SCHEMA_ABSTRACT; };  // anything that says what it is
// Has no SCHEMA_ line, so it takes what CTypedObject has. StmOwn in CMCR and Obj in COBJR lead
// here, while Data in CSigRef leads to CTypedObject itself, so the two kinds of place stay
// distinct by type.
struct CStructTreeObjRef : CTypedObject {};
// CTilingPattern and CShadingPattern do not derive from this type, so a pointer to one of them
// does not convert to CPattern. It names the place in the Pattern resources, not a base of what is
// found there.
struct CPattern { SCHEMA_ABSTRACT; };
struct CAnnotName { SCHEMA_ABSTRACT; };
// The parent of a structure element is either another element or the root of the tree. CStructElem
// and CStructTreeRoot share no base but a dictionary, so P needs a type of its own.
struct CStructElemP { SCHEMA_ABSTRACT; };
// One child of a structure element: a marked-content number (CMCID) or a dictionary, which may be
// a CMCR, a COBJR or a nested CStructElem.
struct CStructElemKid {
  SCHEMA_ABSTRACT;
  // The shapes accepted here are those of a single kid. An array is neither a dictionary nor an
  // integer, so for K in CStructElem it is left to the other alternative, CStructElemKids. With K
  // = 7 or K = << ... >> this returns true, with K = [7 8] it returns false.
  static bool IsOfKind(CValue value) { return value->IsDictionary() || value->IsInteger(); }
};
using CFileSpec = CAltType<CFileSpecString, CFileSpecDict>;
using CDestination = CAltType<CNamedDestinationName, CNamedDestinationString, CDestinationArray>;

// Numbers and arrays of them.

struct CRectangle : CArrayImp<CReal, CReal, CReal, CReal> { SCHEMA_PLAIN(CRectangle); };
// Six numbers a b c d e f, of which the last two are the translation: [1 0 0 1 72 144] moves by 72
// and 144 and leaves the scale alone. The order of the elements carries the meaning.
struct CMatrix : CArrayImp<CReal, CReal, CReal, CReal, CReal, CReal> { SCHEMA_PLAIN(CMatrix); };

// Streams.

struct CFilter : CName { SCHEMA_PLAIN(CFilter); };
struct CFilterArray : CArrayImpRep<CFilter> { SCHEMA_PLAIN(CFilterArray); };
struct CDecodeParms : CDict { SCHEMA_CHOSEN(CDecodeParms); };
// The one set of parameters here that leads to a further object. JBIG2Globals is a stream that
// several images may share, so it must be reached through this key and not treated as part of one
// image.
struct CJBIG2DecodeParms : CDictImp<CDecodeParms,
    CField<"JBIG2Globals", CJBIG2Globals>> { SCHEMA_PLAIN(CJBIG2DecodeParms); };
// Runs parallel to CFilterArray: element i holds the parameters of filter i. Where a filter has
// none the file has a null at that index, so an element must not be dropped without shifting the
// pairing.
struct CDecodeParmsArray : CArrayImpRep<CDecodeParms> { SCHEMA_PLAIN(CDecodeParmsArray); };
// Filter and DecodeParms describe the bytes in the PDF itself; F names an external file that takes
// the place of those bytes, and FFilter and FDecodeParms are their counterparts for that file.
// Each filter key takes a lone name or an array, and each parameter key a lone dictionary or an
// array, so a reader has to handle both shapes.
struct CStream : CDictImp<CStmObj,
    CField<"Filter", CAltType<CFilter, CFilterArray>>, CField<"DecodeParms", CAltType<CDecodeParms, CDecodeParmsArray>>,
    CField<"F", CFileSpec>, CField<"FFilter", CAltType<CFilter, CFilterArray>>,
    CField<"FDecodeParms", CAltType<CDecodeParms, CDecodeParmsArray>>> { SCHEMA_PLAIN(CStream); };
struct CJBIG2Globals : CStream { SCHEMA_PLAIN(CJBIG2Globals); };
struct CContent : CStream { SCHEMA_PLAIN(CContent); };
struct CContents : CArrayImpRep<CContent> { SCHEMA_PLAIN(CContents); };
// Type and Subtype are listed to give their values the context of a name. The remaining stream
// keys, such as Filter, come from CStream.
struct CMetadata : CDictImp<CStream, CField<"Type", CName>, CField<"Subtype", CName>> { SCHEMA_PLAIN(CMetadata); };
// Adds no key to CMetadata. The type itself is the difference: the catalog's Metadata leads here,
// the other Metadata fields in this table lead to CMetadata, so the metadata of the document can
// be told from that of a part.
struct CDocumentMetadata : CMetadata { SCHEMA_PLAIN(CDocumentMetadata); };

// Files.

struct CFileSpecString : CString { SCHEMA_PLAIN(CFileSpecString); };
// F and UF are two spellings of the same file name, the first a plain string and the second a text
// string, so a change of one usually calls for a change of the other. EF and RF use the same key
// names again inside their own dictionaries.
struct CFileSpecDict : CDictImp<CDict,
    CField<"F", CFileSpecString>, CField<"UF", CTextString>, CField<"EF", CEF>, CField<"RF", CRF>>
    { SCHEMA_CHOSEN(CFileSpecDict); };
// Same keys as CFileSpecDict. It marks the places where the file is expected to be carried in the
// document: the EmbeddedFiles name tree, the assets of rich media, and, through
// CAssociatedFileSpec, the AF arrays.
struct CEmbeddedFileSpec : CFileSpecDict { SCHEMA_CHOSEN(CEmbeddedFileSpec); };
struct CAssociatedFileSpec : CDictImp<CEmbeddedFileSpec,
    CField<"AFRelationship", CName>> { SCHEMA_PLAIN(CAssociatedFileSpec); };
struct CAssociatedFilesArray : CArrayImpRep<CAssociatedFileSpec> { SCHEMA_PLAIN(CAssociatedFilesArray); };
// The keys match those of the file specification, but here each leads to a stream and not to a
// name. Two of them, say F and UF, may refer to the same stream object.
struct CEF : CDictImp<CDict,
    CField<"F", CEmbeddedFile>, CField<"UF", CEmbeddedFile>, CField<"DOS", CEmbeddedFile>, CField<"Mac", CEmbeddedFile>,
    CField<"Unix", CEmbeddedFile>> { SCHEMA_PLAIN(CEF); };
// The element types repeat in pairs, a file name and then its stream. In an array of four,
// elements 0 and 2 are strings and elements 1 and 3 are embedded files, so entries have to be
// added or removed two at a time.
struct CRF : CDictImp<CDict,
    CField<"F", CArrayImpRep<CString, CEmbeddedFile>>, CField<"UF", CArrayImpRep<CString, CEmbeddedFile>>,
    CField<"DOS", CArrayImpRep<CString, CEmbeddedFile>>, CField<"Mac", CArrayImpRep<CString, CEmbeddedFile>>,
    CField<"Unix", CArrayImpRep<CString, CEmbeddedFile>>> { SCHEMA_PLAIN(CRF); };
struct CEmbeddedFile : CDictImp<CStream, CField<"Params", CEmbeddedFileParams>> { SCHEMA_PLAIN(CEmbeddedFile); };
// The modification date, the checksum and the size go with the saved content and carry
// VolatileOnSave, whereas the creation date carries VolatileOnCreation. The distinction has to be
// kept if a key is added.
struct CEmbeddedFileParams : CDictImp<CDict,
    CField<"ModDate", CVolatile<VolatileOnSave, CDate>>, CField<"CreationDate", CVolatile<VolatileOnCreation, CDate>>,
    CField<"CheckSum", CVolatile<VolatileOnSave, CString>>, CField<"Size", CVolatile<VolatileOnSave, CInteger>>>
    { SCHEMA_PLAIN(CEmbeddedFileParams); };

// Images and forms.

struct CXObject : CDictImp<CStream,
    CField<"Metadata", CMetadata>, CField<"OPI", COPI>, CField<"StructParent", CStructParent>,
    CField<"StructParents", CStructParents>, CField<"Name", CVolatile<VolatileOnSave, CName>>, CField<"OC", COC>,
    CField<"AF", CAssociatedFilesArray>> { SCHEMA_ABSTRACT; };
struct COPI : CDict { SCHEMA_PLAIN(COPI); };
// Holds what the three image types below share. Mask, SMask and Alternates are kept out of it on
// purpose of structure: CMaskImage and CSMaskImage derive from this type and not from CImage, so
// the schema offers no path from a mask to a further mask.
struct CImageBase : CXObject { SCHEMA_BASE; };
// Mask has two unrelated forms. A stream is a stencil mask, and an array is a colour key, which
// gives a range of sample values to leave unpainted; the shape of the value tells them apart.
struct CImage : CDictImp<CImageBase,
    CField<"ColorSpace", CColorSpace>, CField<"Mask", CAltType<CMaskImage, CColorKeyMask>>,
    CField<"Alternates", CArrayImpRep<CAlternate>>, CField<"SMask", CSMaskImage>> { SCHEMA_CHOSEN(CImage); };
struct CMaskImage : CDictImp<CImageBase, CField<"ImageMask", CBoolean>> { SCHEMA_PLAIN(CMaskImage); };
struct CSMaskImage : CDictImp<CImageBase, CField<"ColorSpace", CColorSpace>> { SCHEMA_PLAIN(CSMaskImage); };
// Derives from CImage, so a thumbnail has the image keys as well, ColorSpace among them. It is
// used for Thumb in a page and in a collection folder.
struct CThumbnail : CImage { SCHEMA_PLAIN(CThumbnail); };
// The integers come in pairs, a minimum and a maximum for each colour component: an RGB image has
// six of them. [250 255 250 255 250 255] leaves out samples whose three components all lie between
// 250 and 255.
struct CColorKeyMask : CArrayImpRep<CInteger> { SCHEMA_PLAIN(CColorKeyMask); };
// Image is a full CImage, which has Alternates of its own. The types therefore set no bound on the
// depth, and code that walks them must not rely on the schema to stop.
struct CAlternate : CDictImp<CDict,
    CField<"Image", CImage>, CField<"DefaultsForPrinting", CBoolean>, CField<"OC", COC>> { SCHEMA_PLAIN(CAlternate); };
// Metadata is listed here although CXObject has it too. Both entries give CMetadata, so it makes
// no difference which one is met first; if one is changed the other has to follow.
struct CForm : CDictImp<CXObject,
    CField<"BBox", CRectangle>, CField<"Matrix", CMatrix>, CField<"Resources", CResources>, CField<"Ref", CReference>,
    CField<"Metadata", CMetadata>, CField<"PieceInfo", CPagePiece>> { SCHEMA_CHOSEN(CForm); };
struct CReference : CDict { SCHEMA_PLAIN(CReference); };
struct CGroup : CDictImp<CForm, CField<"Group", CGroupAttrs>> { SCHEMA_CHOSEN(CGroup); };
// Repeats the key Group with a narrower type than CGroup gives it. CTransparencyGroupAttrs adds
// CS, the colour space in which the group is blended, which is reached only if this entry is found
// before that of the base.
struct CTransparencyGroup : CDictImp<CGroup,
    CField<"Group", CTransparencyGroupAttrs>> { SCHEMA_PLAIN(CTransparencyGroup); };
struct CGroupAttrs : CDictImp<CDict, CField<"S", CName>> { SCHEMA_CHOSEN(CGroupAttrs); };
struct CTransparencyGroupAttrs : CDictImp<CGroupAttrs,
    CField<"CS", CColorSpace>> { SCHEMA_PLAIN(CTransparencyGroupAttrs); };

// Colour spaces and functions.

struct CColorSpace { SCHEMA_ABSTRACT; };  // the family; each member is a name or an array besides
struct CDeviceColorSpace : CColorSpace, CName { SCHEMA_PLAIN(CDeviceColorSpace); };
// The bare name Pattern, for patterns that bring their own colours. A pattern that takes its
// colour from outside needs an underlying space as well, hence the array form in the next type.
struct CColoredPatternColorSpace : CColorSpace, CName { SCHEMA_PLAIN(CColoredPatternColorSpace); };
// Element 0 is the name Pattern and element 1 the space in which the colour is given, as in
// [/Pattern /DeviceRGB]. Element 1 is again a CColorSpace, so the types are recursive.
struct CUncoloredPatternColorSpace : CColorSpace, CArrayImp<CName, CColorSpace>
    { SCHEMA_PLAIN(CUncoloredPatternColorSpace); };
struct CABCBasedColorSpace : CColorSpace, CArrayImp<CName, CDict> { SCHEMA_PLAIN(CABCBasedColorSpace); };
struct CICCBasedColorSpace : CColorSpace, CArrayImp<CName, CICCProfile> { SCHEMA_PLAIN(CICCBasedColorSpace); };
// The elements are the family name, the base space, the highest index and the table. An index of
// 255 over an RGB base means 256 entries of 3 bytes, so a table of 768 bytes. The table may be a
// string or a stream, and both have to be handled wherever it is read.
struct CIndexedColorSpace : CColorSpace, CArrayImp<CName, CColorSpace, CInteger, CAltType<CString, CLookupStream>>
    { SCHEMA_PLAIN(CIndexedColorSpace); };
// The elements are the family name, the name of the colorant, the space to fall back on and the
// function that converts a tint to that space. The second CName is data and not a family, so
// position matters.
struct CSeparationColorSpace : CColorSpace, CArrayImp<CName, CName, CColorSpace, CFunction>
    { SCHEMA_PLAIN(CSeparationColorSpace); };
// Like CSeparationColorSpace, but with an array of colorant names at index 1 and an attributes
// dictionary at index 4. That last element may be absent, so an array of four elements is complete
// too.
struct CDeviceNColorSpace : CColorSpace, CArrayImp<CName, CArrayImpRep<CName>, CColorSpace, CFunction, CDeviceNAttrs>
    { SCHEMA_PLAIN(CDeviceNColorSpace); };
// Colorants is keyed by colorant name, which is free, so the entry is a CDictOf and the value type
// is the same whatever the key. The values are separation arrays and may lead back to CFunction
// and CColorSpace.
struct CDeviceNAttrs : CDictImp<CDict,
    CField<"Subtype", CName>, CField<"Colorants", CDictOf<CSeparationColorSpace>>> { SCHEMA_PLAIN(CDeviceNAttrs); };
struct CLookupStream : CStream { SCHEMA_PLAIN(CLookupStream); };
// Alternate is a colour space for readers that cannot use the profile. Output intents use this
// type as well, through DestOutputProfile.
struct CICCProfile : CDictImp<CStream,
    CField<"Metadata", CMetadata>, CField<"Alternate", CColorSpace>> { SCHEMA_PLAIN(CICCProfile); };
struct CFunction : CDictImp<CDict, CField<"Range", CArrayImpRep<CReal>>> { SCHEMA_ABSTRACT; };
// A sampled function keeps its table in stream data, so it needs the stream keys and the function
// keys together. CFunction is based on CDict, since types 2 and 3 are plain dictionaries, and the
// merge adds CStream to it.
struct CType0Function : CMergeDict<CStream,
    CDictImp<CFunction, CField<"Encode", CArrayImpRep<CReal>>, CField<"Decode", CArrayImpRep<CReal>>>>
    { SCHEMA_PLAIN(CType0Function); };
struct CType2Function : CFunction { SCHEMA_PLAIN(CType2Function); };
struct CType3Function : CFunction { SCHEMA_PLAIN(CType3Function); };
// The function's program is the data of the stream, hence the same merge with CStream as in
// CType0Function, here without keys of its own.
struct CType4Function : CMergeDict<CStream, CFunction> { SCHEMA_PLAIN(CType4Function); };

// Resources.

struct CResources : CDictImp<CDict,
    CField<"ExtGState", CExtGStateResources>, CField<"ColorSpace", CColorSpaceResources>,
    CField<"Pattern", CPatternResources>, CField<"Shading", CShadingResources>, CField<"XObject", CXObjectResources>,
    CField<"Font", CFontResources>, CField<"ProcSet", CProcSet>, CField<"Properties", CPropertiesResources>>
    { SCHEMA_PLAIN(CResources); };
// Resource names such as GS0 are chosen by whoever wrote the file, so the categories from here to
// CPropertiesResources give one type for the values and list no keys.
struct CExtGStateResources : CDictOf<CExtGState> { SCHEMA_PLAIN(CExtGStateResources); };
struct CColorSpaceResources : CDictOf<CColorSpace> { SCHEMA_PLAIN(CColorSpaceResources); };
struct CPatternResources : CDictOf<CPattern> { SCHEMA_PLAIN(CPatternResources); };
struct CShadingResources : CDictOf<CShading> { SCHEMA_PLAIN(CShadingResources); };
struct CXObjectResources : CDictOf<CXObject> { SCHEMA_PLAIN(CXObjectResources); };
struct CFontResources : CDictOf<CFont> { SCHEMA_PLAIN(CFontResources); };
struct CPropertiesResources : CDictOf<CProperties> { SCHEMA_PLAIN(CPropertiesResources); };
struct CProcSetName : CName { SCHEMA_PLAIN(CProcSetName); };
struct CProcSet : CDictOf<CProcSetName> { SCHEMA_PLAIN(CProcSet); };
struct CProperties : CDictImp<CDict,
    CField<"Metadata", CMetadata>, CField<"AF", CAssociatedFilesArray>> { SCHEMA_CHOSEN(CProperties); };
using CTransfer = CAltType<CName, CFunction>;
using CTransfers = CAltType<CTransfer, CArrayImp<CTransfer, CTransfer, CTransfer, CTransfer>>;
// Font is an array of a font and its size, as in [font 12]: element 0 is a CFont, element 1 a
// CReal. In the other fields a name stands for a preset, such as None for SMask or Default for
// TR2, so a value that is no dictionary there is not an error.
struct CExtGState : CDictImp<CDict,
    CField<"Font", CArrayImp<CFont, CReal>>, CField<"BG", CAltType<CFunction, CName>>,
    CField<"BG2", CAltType<CFunction, CName>>, CField<"UCR", CAltType<CFunction, CName>>,
    CField<"UCR2", CAltType<CFunction, CName>>, CField<"TR", CTransfers>, CField<"TR2", CTransfers>,
    CField<"SMask", CAltType<CSMaskDict, CName>>> { SCHEMA_PLAIN(CExtGState); };
// TR takes a single CTransfer, a function or a name, and not the CTransfers of CExtGState: a mask
// has one channel, so there is no array of four.
struct CSMaskDict : CDictImp<CDict,
    CField<"G", CXObject>, CField<"TR", CTransfer>> { SCHEMA_PLAIN(CSMaskDict); };
struct CTilingPattern : CDictImp<CDict,
    CField<"BBox", CRectangle>, CField<"Resources", CResources>, CField<"Matrix", CMatrix>>
    { SCHEMA_PLAIN(CTilingPattern); };
struct CShadingPattern : CDictImp<CDict,
    CField<"Shading", CShading>, CField<"ExtGState", CExtGState>> { SCHEMA_PLAIN(CShadingPattern); };
// The common base lets the Shading resources and the Shading key of CShadingPattern accept the
// types 1 to 7 alike. ColorSpace stands here because it applies to each of them; Function is
// listed in each derived type.
struct CShading : CDictImp<CDict, CField<"ColorSpace", CColorSpace>> { SCHEMA_ABSTRACT; };
struct CType1Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType1Shading); };
struct CType2Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType2Shading); };
struct CType3Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType3Shading); };
struct CType4Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType4Shading); };
struct CType5Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType5Shading); };
struct CType6Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType6Shading); };
struct CType7Shading : CDictImp<CShading, CField<"Function", CFunction>> { SCHEMA_PLAIN(CType7Shading); };

// Fonts.

struct CFont : CDictImp<CDict,
    CField<"BaseFont", CFontName>, CField<"ToUnicode", CUCSCMap>, CField<"Name", CVolatile<VolatileOnSave, CName>>>
    { SCHEMA_ABSTRACT; };
struct CFontName : CName { SCHEMA_PLAIN(CFontName); };
struct CUCSCMap : CStream { SCHEMA_PLAIN(CUCSCMap); };
// Encoding is a stream if the CMap is embedded and a name if it is a predefined one. The
// descendants are CCIDFont, which does not derive from CFont, so a descendant never passes for a
// font that can be selected by itself.
struct CType0Font : CDictImp<CFont,
    CField<"Encoding", CAltType<CEmbeddedCMap, CPredefinedCMap>>, CField<"DescendantFonts", CDescendantFonts>>
    { SCHEMA_PLAIN(CType0Font); };
struct CDescendantFonts : CArrayImpRep<CCIDFont> { SCHEMA_PLAIN(CDescendantFonts); };
struct CCIDFont : CDictImp<CDict,
    CField<"BaseFont", CFontName>, CField<"CIDSystemInfo", CCIDSystemInfo>, CField<"FontDescriptor", CFontDescriptor>,
    CField<"W", CCIDWidths>, CField<"W2", CCIDWidths>, CField<"CIDToGIDMap", CCIDToGIDMap>> { SCHEMA_ABSTRACT; };
struct CCIDFontType0 : CCIDFont { SCHEMA_PLAIN(CCIDFontType0); };
struct CCIDFontType2 : CCIDFont { SCHEMA_PLAIN(CCIDFontType2); };
struct CWidths : CArray { SCHEMA_PLAIN(CWidths); };
struct CCIDWidthsSlice : CWidths { SCHEMA_PLAIN(CCIDWidthsSlice); };
// Numbers and arrays mix in one list. In [10 [500 600] 20 30 700], element 1 is a CCIDWidthsSlice
// and elements 0, 2, 3 and 4 are CReal. It gives CID 10 a width of 500, CID 11 a width of 600, and
// CIDs 20 to 30 a width of 700. What a number means depends on what precedes it, which the element
// type does not tell.
struct CCIDWidths : CArrayImpRep<CAltType<CReal, CCIDWidthsSlice>> { SCHEMA_PLAIN(CCIDWidths); };
struct CCIDSystemInfo : CDict { SCHEMA_PLAIN(CCIDSystemInfo); };
struct CCIDToGIDMap : CStream { SCHEMA_PLAIN(CCIDToGIDMap); };
struct CEmbeddedCMap : CDictImp<CStream, CField<"CIDSystemInfo", CCIDSystemInfo>> { SCHEMA_PLAIN(CEmbeddedCMap); };
struct CPredefinedCMap : CName { SCHEMA_PLAIN(CPredefinedCMap); };
struct CSimpleFont : CDictImp<CFont,
    CField<"Encoding", CAltType<CDifferenceEncoding, CPredefinedEncoding>>, CField<"Widths", CWidths>,
    CField<"FontDescriptor", CFontDescriptor>> { SCHEMA_ABSTRACT; };
struct CType1Font : CSimpleFont { SCHEMA_PLAIN(CType1Font); };
struct CTrueTypeFont : CSimpleFont { SCHEMA_PLAIN(CTrueTypeFont); };
// Adds keys that the other simple fonts do not have, because its glyphs are content streams:
// CharProcs holds them, Resources serves them, and FontMatrix maps their space to text space.
// Widths are in that glyph space too, so they cannot be read as thousandths of an em.
struct CType3Font : CDictImp<CSimpleFont,
    CField<"FontBBox", CFontBBox>, CField<"FontMatrix", CMatrix>, CField<"CharProcs", CCharProcs>,
    CField<"Resources", CResources>> { SCHEMA_PLAIN(CType3Font); };
struct CFontBBox : CRectangle { SCHEMA_PLAIN(CFontBBox); };
struct CCharProc : CDict { SCHEMA_PLAIN(CCharProc); };
struct CCharProcs : CDictOf<CCharProc> { SCHEMA_PLAIN(CCharProcs); };
// A plain CArray, so the elements get no types from this table. A number sets the code and the
// names after it take consecutive codes: [65 /A /B 97 /a] maps 65 to A, 66 to B and 97 to a.
// Removing one name shifts those that follow up to the next number.
struct CDifferences : CArray { SCHEMA_PLAIN(CDifferences); };
struct CDifferenceEncoding : CDictImp<CDict,
    CField<"BaseEncoding", CPredefinedEncoding>, CField<"Differences", CDifferences>>
    { SCHEMA_PLAIN(CDifferenceEncoding); };
struct CPredefinedEncoding : CName { SCHEMA_PLAIN(CPredefinedEncoding); };
struct CSimpleFontDescriptor : CDictImp<CDict, CField<"CharSet", CCharSet>> { SCHEMA_BASE; };
struct CCIDFontDescriptor : CDictImp<CDict,
    CField<"Style", CStyle>, CField<"Lang", CName>, CField<"FD", CFontDictionary>, CField<"CIDSet", CCIDSet>>
    { SCHEMA_BASE; };
// Simple fonts and CID fonts both refer to this one type, so it merges the keys special to either
// kind. A key that is known here, such as CIDSet, need not make sense for the font that owns the
// descriptor.
struct CFontDescriptor : CDictImp<CMergeDict<CSimpleFontDescriptor, CCIDFontDescriptor>,
    CField<"Flags", CFontDescFlags>, CField<"FontName", CFontName>, CField<"FontBBox", CFontBBox>,
    CField<"FontFile", CFontFile>, CField<"FontFile2", CFontFile>, CField<"FontFile3", CFontFile>>
    { SCHEMA_PLAIN(CFontDescriptor); };
struct CFontDescFlags : CInteger { SCHEMA_PLAIN(CFontDescFlags); };
struct CCharSet : CString { SCHEMA_PLAIN(CCharSet); };
struct CStyle : CDict { SCHEMA_PLAIN(CStyle); };
struct CFontDictionary : CDict { SCHEMA_PLAIN(CFontDictionary); };
struct CCIDSet : CStream { SCHEMA_PLAIN(CCIDSet); };
// FontFile, FontFile2 and FontFile3 share this type, so the context alone does not tell the font
// format; the key does, and for FontFile3 the Subtype of the stream.
struct CFontFile : CDictImp<CStream,
    CField<"Metadata", CMetadata>, CField<"Length1", CVolatile<VolatileOnSave, CInteger>>,
    CField<"Length2", CVolatile<VolatileOnSave, CInteger>>> { SCHEMA_PLAIN(CFontFile); };

// Actions and destinations.

struct CAction : CDictImp<CDict,
    CField<"T", CTarget>, CField<"F", CFileSpec>, CField<"D", CDestination>,
    CField<"Next", CAltType<CAction, CArrayImpRep<CAction>>>> { SCHEMA_CHOSEN(CAction); };
// The keys of an embedded go-to, T for the target and F and D for file and destination, already
// stand in CAction, so nothing is added here. CAction can name itself in Next without a forward
// declaration, because a class name is known from its own base clause onwards.
struct CGoToEAction : CAction { SCHEMA_PLAIN(CGoToEAction); };
struct CURIAction : CAction { SCHEMA_PLAIN(CURIAction); };
struct CJavaScriptAction : CAction { SCHEMA_PLAIN(CJavaScriptAction); };
// Here T says what to hide: an annotation, a field name, or an array that mixes both. CAction has
// T as a CTarget, so this entry must win over that of the base, or an annotation would be taken
// for a target.
struct CHideAction : CDictImp<CAction,
    CField<"T", CAltType<CAnnot, CTextString, CArrayImpRep<CAltType<CAnnot, CTextString>>>>>
    { SCHEMA_PLAIN(CHideAction); };
// A field is given either as a reference to its dictionary or as a text string with its full name.
// Renaming a field therefore affects the strings in this array, while references hold.
struct CSubmitFormAction : CDictImp<CAction,
    CField<"Fields", CArrayImpRep<CAltType<CFormField, CTextString>>>> { SCHEMA_PLAIN(CSubmitFormAction); };
struct CResetFormAction : CDictImp<CAction,
    CField<"Fields", CArrayImpRep<CAltType<CFormField, CTextString>>>> { SCHEMA_PLAIN(CResetFormAction); };
// The keys are the trigger events, and they differ between pages, annotations, fields and the
// catalog. One value type for any key lets these owners share the type.
struct CAdditionalActions : CDictOf<CAction> { SCHEMA_PLAIN(CAdditionalActions); };
struct CTarget : CDict { SCHEMA_PLAIN(CTarget); };
struct CNamedDestinationString : CString { SCHEMA_PLAIN(CNamedDestinationString); };
struct CNamedDestinationName : CName { SCHEMA_PLAIN(CNamedDestinationName); };
// Six places are the maximum, as used by FitR with its four edges. Other forms are shorter: [page
// /Fit] ends after element 1 and [page /XYZ 0 792 1.5] after element 4. Coordinates may also be
// null, which means that the current value is kept.
struct CDestinationArray : CArrayImp<CPage, CName, CReal, CReal, CReal, CReal> { SCHEMA_PLAIN(CDestinationArray); };
// Wraps the destination array in a dictionary under D. The Dests name tree accepts this form and
// the bare array side by side.
struct CDestinationDict : CDictImp<CDict, CField<"D", CDestinationArray>> { SCHEMA_PLAIN(CDestinationDict); };
struct CDests : CDict { SCHEMA_PLAIN(CDests); };

// Annotations.

struct CAnnot : CDictImp<CDict,
    CField<"Rect", CRectangle>, CField<"StructParent", CStructParent>, CField<"Contents", CTextString>,
    CField<"P", CAlways<CWeakRef<CPage>>>, CField<"M", CAlways<CVolatile<VolatileOnEditing, CDate>>>,
    CField<"F", CAnnotFlags>, CField<"AP", CAppearance>, CField<"OC", COC>,
    CField<"AF", CAlways<CAssociatedFilesArray>>, CField<"NM", CAnnotName>> { SCHEMA_ABSTRACT; };
struct CAnnotArray : CArrayImpRep<CAnnot> { SCHEMA_PLAIN(CAnnotArray); };
struct CAnnotFlags : CInteger { SCHEMA_PLAIN(CAnnotFlags); };
// CreationDate carries VolatileOnEditing here, unlike the creation dates of files, folders and the
// Info dictionary, which carry VolatileOnCreation. IRT leads to another annotation without a
// CWeakRef, so a chain of replies can be followed from this end.
struct CMarkupAnnot : CDictImp<CAnnot,
    CField<"Popup", CPopupAnnot>, CField<"RC", CAltType<CRichTextString, CRichTextStream>>,
    CField<"CreationDate", CVolatile<VolatileOnEditing, CDate>>, CField<"IRT", CAnnot>> { SCHEMA_BASE; };
struct CRichTextString : CTextString { SCHEMA_PLAIN(CRichTextString); };
struct CRichTextStream : CStream { SCHEMA_PLAIN(CRichTextStream); };
struct CTextMarkupAnnot : CMarkupAnnot { SCHEMA_BASE; };
// Only what polylines and polygons share. BE is added by CPolygonAnnot, since a border effect
// applies to a closed shape.
struct CPolyAnnot : CDictImp<CMarkupAnnot, CField<"BS", CBorderStyle>> { SCHEMA_BASE; };
struct CRectAnnot : CDictImp<CMarkupAnnot, CField<"BS", CBorderStyle>, CField<"BE", CBorderEffect>> { SCHEMA_BASE; };
struct CTextAnnot : CMarkupAnnot { SCHEMA_PLAIN(CTextAnnot); };
struct CStampAnnot : CMarkupAnnot { SCHEMA_PLAIN(CStampAnnot); };
struct CCaretAnnot : CMarkupAnnot { SCHEMA_PLAIN(CCaretAnnot); };
struct CHighlightAnnot : CTextMarkupAnnot { SCHEMA_PLAIN(CHighlightAnnot); };
struct CUnderlineAnnot : CTextMarkupAnnot { SCHEMA_PLAIN(CUnderlineAnnot); };
struct CSquigglyAnnot : CTextMarkupAnnot { SCHEMA_PLAIN(CSquigglyAnnot); };
struct CStrikeOutAnnot : CTextMarkupAnnot { SCHEMA_PLAIN(CStrikeOutAnnot); };
struct CLineAnnot : CDictImp<CMarkupAnnot, CField<"BS", CBorderStyle>> { SCHEMA_PLAIN(CLineAnnot); };
struct CInkAnnot : CDictImp<CMarkupAnnot, CField<"BS", CBorderStyle>> { SCHEMA_PLAIN(CInkAnnot); };
struct CPolyLineAnnot : CPolyAnnot { SCHEMA_PLAIN(CPolyLineAnnot); };
struct CPolygonAnnot : CDictImp<CPolyAnnot, CField<"BE", CBorderEffect>> { SCHEMA_PLAIN(CPolygonAnnot); };
struct CSquareAnnot : CRectAnnot { SCHEMA_PLAIN(CSquareAnnot); };
struct CCircleAnnot : CRectAnnot { SCHEMA_PLAIN(CCircleAnnot); };
struct CFreeTextAnnot : CDictImp<CMarkupAnnot,
    CField<"BE", CBorderEffect>, CField<"BS", CBorderStyle>> { SCHEMA_PLAIN(CFreeTextAnnot); };
struct CFileAttachmentAnnot : CDictImp<CMarkupAnnot, CField<"FS", CFileSpec>> { SCHEMA_PLAIN(CFileAttachmentAnnot); };
struct CSoundAnnot : CDictImp<CMarkupAnnot, CField<"Sound", CSound>> { SCHEMA_PLAIN(CSoundAnnot); };
struct CPrinterMarkAnnot : CAnnot { SCHEMA_PLAIN(CPrinterMarkAnnot); };
struct CTrapNetAnnot : CAnnot { SCHEMA_PLAIN(CTrapNetAnnot); };
struct C3DAnnot : CAnnot { SCHEMA_PLAIN(C3DAnnot); };
struct CUnknownAnnot : CAnnot { SCHEMA_PLAIN(CUnknownAnnot); };
// A and Dest are two ways to say where the link goes, and a link has one or the other. PA is typed
// as CURIAction directly, with no choice among the kinds of action.
struct CLinkAnnot : CDictImp<CAnnot,
    CField<"A", CAction>, CField<"Dest", CDestination>, CField<"PA", CURIAction>> { SCHEMA_PLAIN(CLinkAnnot); };
// Parent points back to the annotation whose Popup leads here. The two keys form a cycle, and the
// CWeakRef marks this side as the back link.
struct CPopupAnnot : CDictImp<CAnnot, CField<"Parent", CWeakRef<CMarkupAnnot>>> { SCHEMA_PLAIN(CPopupAnnot); };
// A is a CMovieActivation here and not a CAction as in links, screens and widgets. This is why A
// is listed in the derived types and not in CAnnot.
struct CMovieAnnot : CDictImp<CAnnot,
    CField<"Movie", CMovie>, CField<"A", CMovieActivation>> { SCHEMA_PLAIN(CMovieAnnot); };
struct CScreenAnnot : CDictImp<CAnnot,
    CField<"MK", CAppearanceCharacteristics>, CField<"A", CAction>, CField<"AA", CAdditionalActions>>
    { SCHEMA_PLAIN(CScreenAnnot); };
struct CWatermarkAnnot : CDictImp<CAnnot, CField<"FixedPrint", CFixedPrint>> { SCHEMA_PLAIN(CWatermarkAnnot); };
struct CRichMediaAnnot : CDictImp<CAnnot,
    CField<"RichMediaContent", CRichMediaContent>> { SCHEMA_PLAIN(CRichMediaAnnot); };
struct CWidgetAnnot : CDictImp<CAnnot,
    CField<"MK", CAppearanceCharacteristics>, CField<"A", CAction>, CField<"AA", CAdditionalActions>,
    CField<"Dest", CDestination>, CField<"BS", CBorderStyle>, CField<"I", CAltType<CForm, CArrayImpRep<CInteger>>>,
    CField<"RI", CForm>, CField<"IX", CForm>> { SCHEMA_CHOSEN(CWidgetAnnot); };
struct CSound : CStream { SCHEMA_PLAIN(CSound); };
struct CMovie : CDictImp<CDict,
    CField<"F", CFileSpec>, CField<"Poster", CAltType<CBoolean, CImage>>> { SCHEMA_PLAIN(CMovie); };
struct CMovieActivation : CDict { SCHEMA_PLAIN(CMovieActivation); };
struct CFixedPrint : CDict { SCHEMA_PLAIN(CFixedPrint); };
struct CRichMediaContent : CDictImp<CDict,
    CField<"Assets", CNameTree<CEmbeddedFileSpec>>> { SCHEMA_PLAIN(CRichMediaContent); };
struct CAppearanceStream : CForm { SCHEMA_PLAIN(CAppearanceStream); };
// Each of the three states takes a single appearance or a dictionary of them. A check box uses the
// second form, with N holding one stream for Off and one for the checked state, and the
// annotation's AS key picks between them.
struct CAppearance : CDictImp<CDict,
    CField<"N", CAltType<CAppearanceStream, CAppearanceSubdictionary>>,
    CField<"R", CAltType<CAppearanceStream, CAppearanceSubdictionary>>,
    CField<"D", CAltType<CAppearanceStream, CAppearanceSubdictionary>>> { SCHEMA_PLAIN(CAppearance); };
struct CAppearanceSubdictionary : CDictOf<CAppearanceStream> { SCHEMA_PLAIN(CAppearanceSubdictionary); };
struct CAppearanceCharacteristics : CDictImp<CDict,
    CField<"I", CForm>, CField<"RI", CForm>, CField<"IX", CForm>> { SCHEMA_PLAIN(CAppearanceCharacteristics); };
struct CBorderStyle : CDict { SCHEMA_PLAIN(CBorderStyle); };
struct CBorderEffect : CDict { SCHEMA_PLAIN(CBorderEffect); };

// Form fields and signatures.

struct CAcroForm : CDictImp<CDict,
    CField<"Fields", CFormFields>, CField<"CO", CFormFields>, CField<"DR", CResources>,
    CField<"XFA", CAltType<CXFA, CArrayImpRep<CXFA>>>> { SCHEMA_PLAIN(CAcroForm); };
struct CXFA : CStream { SCHEMA_PLAIN(CXFA); };
// Serves for Fields and Kids, which make up the field tree, and for CO, which lists fields of that
// tree again in the order of calculation. A field removed from the tree has to leave CO as well.
struct CFormFields : CArrayImpRep<CFormField> { SCHEMA_PLAIN(CFormFields); };
struct CWidgets : CArrayImpRep<CWidgetAnnot> { SCHEMA_PLAIN(CWidgets); };
// V and DV take the same four shapes because a default is a value of the same field: text, a name
// for buttons, a stream for long text, or an array for several selected options. Parent is a
// CWeakRef, as Kids is the way down the tree.
struct CFormField : CDictImp<CDict,
    CField<"Parent", CAlways<CWeakRef<CFormField>>>, CField<"Kids", CFormFields>, CField<"T", CTextString>,
    CField<"Ff", CFieldFlags>, CField<"V", CAltType<CTextString, CName, CStream, CArrayImpRep<CTextString>>>,
    CField<"DV", CAltType<CTextString, CName, CStream, CArrayImpRep<CTextString>>>, CField<"AA", CAdditionalActions>,
    CField<"DA", CString>, CField<"RV", CAltType<CRichTextString, CRichTextStream>>> { SCHEMA_CHOSEN(CFormField); };
struct CFieldFlags : CInteger { SCHEMA_PLAIN(CFieldFlags); };
// Kids hold widgets here, where CFormField has further fields. The key is the same in the file, so
// the choice between the two types has to come from looking at the dictionary.
struct CTerminalFormField : CDictImp<CFormField, CField<"Kids", CWidgets>> { SCHEMA_CHOSEN(CTerminalFormField); };
struct CSignatureFormField : CDictImp<CFormField, CField<"V", CSig>> { SCHEMA_PLAIN(CSignatureFormField); };
// A field with a single widget may be merged with it into one dictionary, so the keys of both are
// known. AA is the one key that both sides list, and both give it CAdditionalActions, so the order
// of the merge does not alter its type.
struct CFormFieldWidgetAnnot : CMergeDict<CTerminalFormField, CWidgetAnnot> { SCHEMA_PLAIN(CFormFieldWidgetAnnot); };
// As CFormFieldWidgetAnnot, for a signature field. It merges CSignatureFormField, so that V leads
// to a CSig and not to text, a name or an array.
struct CSigFieldWidgetAnnot : CMergeDict<CSignatureFormField, CWidgetAnnot> { SCHEMA_PLAIN(CSigFieldWidgetAnnot); };
struct CSig : CDictImp<CDict,
    CField<"Reference", CArrayImpRep<CSigRef>>, CField<"Contents", CSigContents>, CField<"M", CSigM>,
    CField<"Prop_Build", CSigPropBuild>, CField<"ByteRange", CSigByteRange>> { SCHEMA_ABSTRACT; };
struct CDocMDP : CSig { SCHEMA_PLAIN(CDocMDP); };
struct CUR : CSig { SCHEMA_PLAIN(CUR); };
struct CDocumentSig : CSig { SCHEMA_PLAIN(CDocumentSig); };
// The time of signing is fixed when the signature is made, hence VolatileOnCreation and not the
// VolatileOnSave of the modification dates. CSigContents and CSigByteRange carry the same tag.
struct CSigM : CVolatile<VolatileOnCreation, CDate> { SCHEMA_PLAIN(CSigM); };
struct CSigContents : CVolatile<VolatileOnCreation, CString> { SCHEMA_PLAIN(CSigContents); };
struct CSigRef : CDictImp<CDict, CField<"Data", CTypedObject>> { SCHEMA_PLAIN(CSigRef); };
// Pairs of offset and length that name the signed bytes. [0 1000 3000 500] covers bytes 0 to 999
// and 3000 to 3499; the 2000 bytes between hold the signature value itself. The tag is on the
// single numbers, not on the array.
struct CSigByteRange : CArrayImpRep<CVolatile<VolatileOnCreation, CInteger>> { SCHEMA_PLAIN(CSigByteRange); };
struct CSigPropBuild : CDictImp<CDict, CField<"App", CSigPropBuildApp>> { SCHEMA_PLAIN(CSigPropBuild); };
struct CSigPropBuildApp : CDictImp<CDict,
    CField<"REx", CVolatile<VolatileOnCreation, CTextString>>> { SCHEMA_PLAIN(CSigPropBuildApp); };
// A dictionary of signatures, reached from the catalog. The Perms of CEncryptStandard is a string
// and has nothing in common with it but the key.
struct CPerms : CDictImp<CDict,
    CField<"DocMDP", CDocMDP>, CField<"UR", CUR>, CField<"UR3", CUR>> { SCHEMA_PLAIN(CPerms); };
// The three arrays hold streams that have the same keys, those of CStream. Distinct element types
// keep a certificate, a revocation list and a response apart once the array has been left.
struct CDSS : CDictImp<CDict,
    CField<"Certs", CArrayImpRep<CCert>>, CField<"CRLs", CArrayImpRep<CCRL>>, CField<"OCSPs", CArrayImpRep<COCSP>>>
    { SCHEMA_PLAIN(CDSS); };
struct CCert : CStream { SCHEMA_PLAIN(CCert); };
struct CCRL : CStream { SCHEMA_PLAIN(CCRL); };
struct COCSP : CStream { SCHEMA_PLAIN(COCSP); };

// The catalog and the pages.

struct CCatalog : CDictImp<CDict,
    CField<"Pages", CPages>, CField<"PageLabels", CPageLabels>, CField<"Names", CNames>, CField<"Dests", CDests>,
    CField<"ViewerPreferences", CViewerPreferences>, CField<"Outlines", COutline>,
    CField<"Threads", CArrayImpRep<CThread>>, CField<"OpenAction", CAltType<CAction, CDestination>>,
    CField<"AA", CAdditionalActions>, CField<"AcroForm", CAcroForm>, CField<"Metadata", CDocumentMetadata>,
    CField<"StructTreeRoot", CStructTreeRoot>, CField<"MarkInfo", CMarkInfo>, CField<"SpiderInfo", CWebCaptureInfo>,
    CField<"OutputIntents", CArrayImpRep<COutputIntent>>, CField<"PieceInfo", CCatalogPiece>,
    CField<"OCProperties", COCProperties>, CField<"Perms", CPerms>, CField<"Collection", CCollection>,
    CField<"AF", CAssociatedFilesArray>, CField<"DSS", CDSS>> { SCHEMA_PLAIN(CCatalog); };
// The catch-all CFieldAnyName has to come last: keys are looked up in order, so ahead of the
// others it would take Creator or ModDate as ordinary text. Title has no entry and falls through
// to it, as does a custom key. Trapped is listed because its value is a name and not text.
struct CInfo : CDictImp<CDict,
    CField<"Creator", CVolatile<VolatileOnCreation, CTextString>>,
    CField<"Producer", CVolatile<VolatileOnSave, CTextString>>,
    CField<"CreationDate", CVolatile<VolatileOnCreation, CDate>>, CField<"ModDate", CVolatile<VolatileOnSave, CDate>>,
    CField<"Trapped", CName>, CFieldAnyName<CAltType<CTextString>>> { SCHEMA_PLAIN(CInfo); };
// Each tree maps strings to one type of value. Only Dests needs a CAltType, as a named destination
// may be an array or a dictionary with D.
struct CNames : CDictImp<CDict,
    CField<"Dests", CNameTree<CAltType<CDestinationArray, CDestinationDict>>>,
    CField<"AP", CNameTree<CAppearanceStream>>, CField<"Pages", CNameTree<CPage>>,
    CField<"Templates", CNameTree<CPage>>, CField<"EmbeddedFiles", CNameTree<CEmbeddedFileSpec>>>
    { SCHEMA_PLAIN(CNames); };
struct CViewerPreferences : CDict { SCHEMA_PLAIN(CViewerPreferences); };
struct CMarkInfo : CDict { SCHEMA_PLAIN(CMarkInfo); };
struct CWebCaptureInfo : CDict { SCHEMA_PLAIN(CWebCaptureInfo); };
struct COutputIntent : CDictImp<CDict, CField<"DestOutputProfile", CICCProfile>> { SCHEMA_PLAIN(COutputIntent); };
// Resources, MediaBox and CropBox stand in the common base because a page may inherit them from a
// node above it. A page without MediaBox is therefore not broken: the value is to be sought along
// Parent.
struct CPageNode : CDictImp<CDict,
    CField<"Parent", CWeakRef<CPages>>, CField<"Resources", CResources>, CField<"MediaBox", CRectangle>,
    CField<"CropBox", CRectangle>> { SCHEMA_ABSTRACT; };
// Count is the number of pages below this node and not the length of Kids. With two kids that are
// nodes of 3 and 4 pages it is 7, so adding a page alters Count in each node up to the root.
struct CPages : CDictImp<CPageNode,
    CField<"Type", CName>, CField<"Kids", CPagesKids>, CField<"Count", CPageCount>> { SCHEMA_PLAIN(CPages); };
// The elements are CPageNode, since a kid may be a page or a further node and both may occur in
// one array.
struct CPagesKids : CArrayImpRep<CPageNode> { SCHEMA_PLAIN(CPagesKids); };
struct CPageCount : CInteger { SCHEMA_PLAIN(CPageCount); };
// Contents may be split over an array of streams that are read as one. A split can fall between an
// operand and its operator, so a single CContent is not always complete by itself. BleedBox,
// TrimBox and ArtBox stand here and not in CPageNode because they are not inherited.
struct CPage : CDictImp<CPageNode,
    CField<"LastModified", CVolatile<VolatileOnSave, CString>>, CField<"BleedBox", CRectangle>,
    CField<"TrimBox", CRectangle>, CField<"ArtBox", CRectangle>, CField<"BoxColorInfo", CBoxColorInfo>,
    CField<"Contents", CAltType<CContent, CContents>>, CField<"Group", CGroupAttrs>, CField<"Thumb", CThumbnail>,
    CField<"B", CArrayImpRep<CBead>>, CField<"Trans", CTransition>, CField<"Annots", CAnnotArray>,
    CField<"AA", CAdditionalActions>, CField<"Metadata", CMetadata>, CField<"PieceInfo", CPagePiece>,
    CField<"SeparationInfo", CSeparation>, CField<"AF", CAssociatedFilesArray>, CField<"StructParent", CStructParent>,
    CField<"StructParents", CStructParents>> { SCHEMA_PLAIN(CPage); };
struct CBoxColorInfo : CDict { SCHEMA_PLAIN(CBoxColorInfo); };
struct CTransition : CDict { SCHEMA_PLAIN(CTransition); };
// Separation data of a page: which pages carry the plates of the same original. It is unrelated to
// the colour space CSeparationColorSpace despite the similar name.
struct CSeparation : CDictImp<CDict,
    CField<"Pages", CArrayImpRep<CPage>>, CField<"ColorSpace", CColorSpace>> { SCHEMA_PLAIN(CSeparation); };
struct CPageLabel : CDict { SCHEMA_PLAIN(CPageLabel); };
// The numbers are page indices from 0, and a label holds from its index up to the next entry. With
// entries at 0 and 4, the pages with index 0 to 3 follow the first label and page 4 begins the
// second.
struct CPageLabels : CNumberTree<CPageLabel> { SCHEMA_PLAIN(CPageLabels); };
struct COutline : CDictImp<CDict,
    CField<"Type", CName>, CField<"First", COutlineItem>, CField<"Last", CWeakRef<COutlineItem>>,
    CField<"Count", CInteger>> { SCHEMA_PLAIN(COutline); };
// First and Next are the forward links, by which each item can be reached once; Prev and Last lead
// to items that those links reach too and are wrapped in CWeakRef. Moving an item means updating
// both sets, as well as the neighbours.
struct COutlineItem : CDictImp<CDict,
    CField<"Prev", CWeakRef<COutlineItem>>, CField<"Next", COutlineItem>, CField<"First", COutlineItem>,
    CField<"Last", CWeakRef<COutlineItem>>, CField<"Dest", CDestination>, CField<"A", CAction>,
    CField<"SE", CStructElem>> { SCHEMA_PLAIN(COutlineItem); };
struct CThread : CDictImp<CDict, CField<"F", CBead>> { SCHEMA_PLAIN(CThread); };
// The beads of a thread form a ring: N of the last bead leads to the first again. A walk along N
// must stop when it is back at its start, as there is no null at the end. V, T and P are back
// links in CWeakRef.
struct CBead : CDictImp<CDict,
    CField<"T", CWeakRef<CThread>>, CField<"N", CBead>, CField<"V", CWeakRef<CBead>>, CField<"P", CWeakRef<CPage>>>
    { SCHEMA_PLAIN(CBead); };

// Layers.

struct COC : CDict { SCHEMA_CHOSEN(COC); };
struct COCGroup : CDict { SCHEMA_PLAIN(COCGroup); };
// OCGs takes one group or an array, so that content can depend on several layers at once. A lone
// dictionary is to be read as an array of one.
struct COCMD : CDictImp<CDict, CField<"OCGs", CAltType<COCGroup, CArrayImpRep<COCGroup>>>> { SCHEMA_PLAIN(COCMD); };
struct COCProperties : CDictImp<CDict,
    CField<"OCGs", CAltType<COCGroup, CArrayImpRep<COCGroup>>>, CField<"D", CDefaultOCConf>,
    CField<"Configs", CArrayImpRep<COCConf>>> { SCHEMA_PLAIN(COCProperties); };
// RBGroups is an array of arrays: each inner one lists layers of which at most one is to be on at
// a time. [[a b] [c d]] lets a and c be on together, but not a and b.
struct COCConf : CDictImp<CDict,
    CField<"Order", COCGOrder>, CField<"ON", CArrayImpRep<COCGroup>>, CField<"OFF", CArrayImpRep<COCGroup>>,
    CField<"RBGroups", CArrayImpRep<CArrayImpRep<COCGroup>>>, CField<"Locked", CArrayImpRep<COCGroup>>>
    { SCHEMA_PLAIN(COCConf); };
struct CDefaultOCConf : COCConf { SCHEMA_PLAIN(CDefaultOCConf); };
struct COCGOrder : CArray {  // groups and nested lists, after a label
  SCHEMA_PLAIN(COCGOrder);
  // The value is needed besides the index, as groups, strings and arrays have no fixed places. In
  // [g1 [(Plans) g2 g3]], element 0 is a group and element 1 a nested list, whose own element 0 is
  // its label.
  const IContext* GetChild(int index, CValue value) const override;
};

// The structure tree.

struct CStructParent : CVolatile<VolatileOnSave, CInteger> { SCHEMA_PLAIN(CStructParent); };
struct CStructParents : CVolatile<VolatileOnSave, CInteger> { SCHEMA_PLAIN(CStructParents); };
// ParentTree has two kinds of value. For the StructParents of a page it is an array indexed by
// marked-content number: with StructParents 3, content number 2 belongs to element 2 of the array
// at key 3. For a StructParent it is the structure element itself. ParentTreeNextKey must stay
// above the keys in use.
struct CStructTreeRoot : CDictImp<CDict,
    CField<"Type", CName>, CField<"K", CAltType<CStructElem, CArrayImpRep<CStructElem>>>,
    CField<"IDTree", CNameTree<CStructElem>>,
    CField<"ParentTree", CNumberTree<CAltType<CStructElem, CStructElemParents>>>,
    CField<"ParentTreeNextKey", CParentTreeNextKey>, CField<"RoleMap", CRoleMap>> { SCHEMA_PLAIN(CStructTreeRoot); };
// K takes a single kid or an array of them. A kid that is a bare number refers to content on the
// page in Pg, so a change of Pg also changes what such numbers mean.
struct CStructElem : CDictImp<CDict,
    CField<"P", CStructElemP>, CField<"Pg", CPage>, CField<"Ref", CArrayImpRep<CStructElem>>,
    CField<"K", CAltType<CStructElemKid, CStructElemKids>>, CField<"AF", CAssociatedFilesArray>,
    CField<"Metadata", CMetadata>> { SCHEMA_PLAIN(CStructElem); };
struct CStructElemKids : CArrayImpRep<CStructElemKid> { SCHEMA_PLAIN(CStructElemKids); };
struct CStructElemParents : CArrayImpRep<CStructElem> { SCHEMA_PLAIN(CStructElemParents); };
struct CMCID : CInteger { SCHEMA_PLAIN(CMCID); };
// Used where a bare number does not do: the content is on another page than the element's Pg, or
// inside a form, which Stm then names. In that case the number counts within the form and not
// within the page.
struct CMCR : CDictImp<CDict,
    CField<"Pg", CPage>, CField<"Stm", CForm>, CField<"StmOwn", CStructTreeObjRef>> { SCHEMA_PLAIN(CMCR); };
// Refers to a whole object, such as an annotation, and not to marked content. The way back from
// that object is its StructParent key, looked up in ParentTree.
struct COBJR : CDictImp<CDict, CField<"Pg", CPage>, CField<"Obj", CStructTreeObjRef>> { SCHEMA_PLAIN(COBJR); };
struct CParentTreeNextKey : CInteger { SCHEMA_PLAIN(CParentTreeNextKey); };
struct CRoleMap : CDict { SCHEMA_PLAIN(CRoleMap); };

// Encryption.

struct CEncrypt : CDictImp<CDict,
    CField<"V", CEncryptionV>, CField<"Length", CEncryptionLength>, CField<"CF", CDictOf<CEncryptionCF>>,
    CField<"StmF", CEncryptionF>, CField<"StrF", CEncryptionF>> { SCHEMA_CHOSEN(CEncrypt); };
// StmF and StrF are names that select an entry of CF, so renaming an entry there must be matched
// here. Identity is predefined, means no encryption and has no entry in CF.
struct CEncryptionF : CName { SCHEMA_PLAIN(CEncryptionF); };
struct CEncryptionV : CInteger { SCHEMA_PLAIN(CEncryptionV); };
struct CEncryptionLength : CInteger { SCHEMA_PLAIN(CEncryptionLength); };
struct CEncryptionR : CInteger { SCHEMA_PLAIN(CEncryptionR); };
struct CEncryptionP : CInteger { SCHEMA_PLAIN(CEncryptionP); };
struct CEncryptionCF : CDict { SCHEMA_PLAIN(CEncryptionCF); };
// O, U, OE and UE carry VolatileOnSave, Perms carries VolatileOnCreation, and the permission bits
// in P have a type of their own without a tag. These strings are binary data, so they are CString
// and not CTextString.
struct CEncryptStandard : CDictImp<CEncrypt,
    CField<"R", CEncryptionR>, CField<"O", CVolatile<VolatileOnSave, CString>>,
    CField<"U", CVolatile<VolatileOnSave, CString>>, CField<"OE", CVolatile<VolatileOnSave, CString>>,
    CField<"UE", CVolatile<VolatileOnSave, CString>>, CField<"P", CEncryptionP>,
    CField<"Perms", CVolatile<VolatileOnCreation, CString>>> { SCHEMA_PLAIN(CEncryptStandard); };

// Collections, and the private data of applications.

struct CCollectionField : CDict { SCHEMA_PLAIN(CCollectionField); };
struct CCollectionSort : CDict { SCHEMA_PLAIN(CCollectionSort); };
struct CCollection : CDictImp<CDict,
    CField<"Schema", CCollectionSchema>, CField<"Sort", CCollectionSort>, CField<"Folders", CCollectionFolder>>
    { SCHEMA_PLAIN(CCollection); };
struct CCollectionSchema : CDictOf<CCollectionField> { SCHEMA_PLAIN(CCollectionSchema); };
// Child leads to the first folder inside this one and Next to its sibling, so the tree is walked
// by these two. Parent is the back link and therefore a CWeakRef.
struct CCollectionFolder : CDictImp<CDict,
    CField<"Parent", CWeakRef<CCollectionFolder>>, CField<"Child", CCollectionFolder>,
    CField<"Next", CCollectionFolder>, CField<"CreationDate", CVolatile<VolatileOnCreation, CDate>>,
    CField<"ModDate", CVolatile<VolatileOnSave, CDate>>, CField<"Thumb", CThumbnail>>
    { SCHEMA_PLAIN(CCollectionFolder); };
struct CPagePiece : CDict { SCHEMA_PLAIN(CPagePiece); };
// The key contains spaces and has to match in full. In the syntax of a PDF name a space is written
// as #20, so a search of the raw file for the text as it stands here may find nothing.
struct CCatalogPiece : CDictImp<CDict, CField<"Quill Mark AG", CQMAPieceInfo>> { SCHEMA_PLAIN(CCatalogPiece); };
struct CQMAPieceInfo : CDictImp<CDict,
    CField<"LastModified", CVolatile<VolatileOnSave, CDate>>, CField<"Private", CQMAPrivate>>
    { SCHEMA_PLAIN(CQMAPieceInfo); };
// Both dictionaries have free keys, the names of the single stamps and fonts. The fonts are
// ordinary CFont objects, so they are treated like those in page resources.
struct CQMAPrivate : CDictImp<CDict,
    CField<"Stamps", CDictOf<CQMAStamp>>, CField<"Fonts", CDictOf<CFont>>> { SCHEMA_PLAIN(CQMAPrivate); };
// X and XObject both lead to a CForm, so code that collects the forms of a stamp has to look at
// both keys. M carries VolatileOnEditing, as the M of an annotation does.
struct CQMAStamp : CDictImp<CDict,
    CField<"X", CForm>, CField<"XObject", CForm>, CField<"M", CVolatile<VolatileOnEditing, CDate>>>
    { SCHEMA_PLAIN(CQMAStamp); };

}  // namespace CTX
// clang-format on
