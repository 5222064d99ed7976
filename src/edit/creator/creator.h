// A document that can make new things in its file: colour spaces, functions, shadings, images, fonts, a collection.
//
// Operations answer null (or an empty image) when they fail. Colour spaces and fonts belong to the document and live
// until it is closed. Dictionaries that are direct reach the file only when the caller stores them somewhere.
// Subset fonts and the collection are completed by Commit and Close.
#pragma once

#include "doc/color.h"
#include "font/pdf/compound_font.h"
#include "image/pdf/image.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"

namespace PDF {

class CAnnotation;
class CCalGrayColorSpace;
class CCalRGBColorSpace;
class CEmbeddedFile;
class CICCBasedColorSpace;
class CIndexedColorSpace;
class CInstalledFont;
class CLabColorSpace;
class COutline;
class COutlineItem;
class CSeparationColorSpace;

class CCreator : public CDocument, public IFontCreator {
public:
  explicit CCreator(BSE::IErrorContext* context = nullptr);
  ~CCreator() override;

  bool Commit() override;
  bool Close() override;
  // Writes the collection and the subset fonts. Such a font can show no further glyphs afterwards: ask for it anew.
  bool CompletePendingObjects();

  // Colour spaces. For DOC::DeviceGray, DeviceRGB or DeviceCMYK: that space, or a calibrated one where PDF/A forbids
  // it.
  CColorSpace* GetDeviceColorSpace(int kind);
  CColorSpace* GetColorSpaceByName(const char* family);
  // Points are 3 numbers, a matrix 9, a range 4. Black point and range may be null.
  CCalGrayColorSpace* CreateCalGrayColorSpace(const double* whitePoint, const double* blackPoint, double gamma);
  CCalGrayColorSpace* CreateDefaultCalGrayColorSpace();
  CCalRGBColorSpace* CreateCalRGBColorSpace(const double* matrix, const double* whitePoint, const double* blackPoint,
                                            const double* gamma);
  CCalRGBColorSpace* CreateDefaultCalRGBColorSpace();
  CLabColorSpace* CreateLabColorSpace(const double* whitePoint, const double* blackPoint, const double* range);
  // Without an alternate the profile must be a gray, RGB or CMYK one.
  CICCBasedColorSpace* CreateICCBasedColorSpace(BSE::IStream* profile, CColorSpace* alternate = nullptr,
                                                std::span<const double> ranges = {});
  // The table has `count` entries (1 to 256) of one byte for each component of the base.
  CIndexedColorSpace* CreateIndexedColorSpace(unsigned count, const unsigned char* table, CColorSpace* base);
  CSeparationColorSpace* CreateSeparationColorSpace(const BSE::WChar* colorant, CColorSpace* alternate,
                                                    const CObjectPtr& tintTransform);
  CSeparationColorSpace* CreateSeparationFromCMYK(const BSE::WChar* colorant, const DOC::CColor& color);
  CColorSpace* CreateDeviceNColorSpace(int count, const BSE::WChar* const* colorants, CColorSpace* alternate,
                                       const CObjectPtr& tintTransform);
  // The definition with each device space in it replaced as by GetDeviceColorSpace; arrays are changed in place.
  CObjectPtr MakeColorSpaceConformant(const CObjectPtr& space);

  // Functions, written at once. A null domain or range is 0 to 1 throughout.
  CObjectPtr CreateSampledFunction(unsigned inputs, unsigned outputs, const double* domain, const double* range,
                                   const unsigned* size, unsigned bitsPerSample, BSE::IStream* samples);
  CObjectPtr CreatePostScriptFunction(unsigned inputs, unsigned outputs, const double* domain, const double* range,
                                      BSE::IStream* code);

  // Direct dictionaries.
  CObjectPtr CreateSoftMask(bool alpha, const CObjectPtr& group);
  CObjectPtr CreateFunctionShading(const BSE::CRect& box, CColorSpace* space, const DOC::CColor& background,
                                   const CObjectPtr& function);
  CObjectPtr CreateTransparencyGroup(CColorSpace* space, bool isolated, bool knockout);
  CObjectPtr CreateAlternateImage(bool defaultForPrinting, const CObjectPtr& image, const CObjectPtr& optionalContent);
  CObjectPtr CreateOPI(const char* fileName, unsigned width, unsigned height, const double (&position)[8]);

  // XObjects. Images come from the first page of an image file, which for a mask must be black and white.
  CImage CreateImage(BSE::IStream* file);
  CImage CreateImageMask(BSE::IStream* file);
  CObjectPtr CreateReferenceXObject(const BSE::CRect& box, const CObjectPtr& fileSpecification, int page);
  CObjectPtr CreatePostScriptXObject(const BSE::CRect& box, BSE::IStream* code, const CObjectPtr& level1, bool asForm);
  CObjectPtr CreateExternalFormXObject(const BSE::CRect& box, const CObjectPtr& fileSpecification, const char* filter,
                                       const CObjectPtr& decodeParameters);

  // Fonts. The face name picks a member of a collection and may be null. The encoding is "WinAnsiEncoding", the name of
  // a CMap, or that of a code-page file without its ".txt" (lines "0x80 0x20AC"; looked for in the working folder).
  // Identity fonts and symbolic TrueType fonts are embedded in any case; embedded CMap fonts are Identity fonts.
  CFont* CreateFont(BSE::IStream* data, const BSE::WChar* faceName, const char* encoding, bool subset,
                    bool embed) override;
  CFont* CreateInstalledFont(const CInstalledFont* font, const char* encoding, bool subset, bool embed);
  using CDocument::CreateInstalledFont;
  // Cut a font down to what was shown with it. False when nothing was, or when it could not be written.
  bool CompleteCIDFont(CFont* font);
  bool CompleteSimpleFont(CFont* font) override;
  // A ToUnicode stream for `count` glyph numbers; `usage` may be null. Null when there is nothing to map.
  CObjectPtr CreateToUnicodeCMap(const uint8_t* usage, int count, const BSE::WChar* unicodes, bool twoBytes,
                                 bool usedOnly, const BSE::WChar* name);
  CObjectPtr CreateType3Font(const BSE::WChar* name, const BSE::CRect& box, const BSE::CMatrix& matrix);
  // Add all glyphs before the font is used. The width is in glyph space.
  void AddType3Glyph(const CObjectPtr& font, unsigned char code, const BSE::WChar* glyphName,
                     const CObjectPtr& procedure, double width);

  // Collections. The version is a code of CConformance.
  enum ECollectionMode { DetailsView, TileView, DetailsNavigator, TileNavigator };
  enum ESchemaField { Text, Date, Number, FileName, Description, ModDate, CreationDate, Size, CompressedSize };
  enum ESortOrder { Unsorted, Ascending, Descending };
  // Adds a cover page unless there are two pages already. An existing collection is answered as it is.
  CObjectPtr CreateCollection(int version, int mode);
  bool SetInitialDocument(CEmbeddedFile* file);  // false when there is one already
  bool AddSchemaField(const BSE::WChar* name, unsigned kind, int sortOrder, bool visible);

  // Bookmarks and annotations. Destination and appearance may be null.
  COutline* GetOrCreateOutlineRoot();
  BSE::CObjectPtr<COutlineItem> CreateOutlineItem(const CString& title, const CObjectPtr& destination);
  BSE::CObjectPtr<COutlineItem> AddOutlineItem(COutline* parent, const CString& title, const CObjectPtr& destination);
  // Defined in interactive/annotations.
  BSE::CObjectPtr<CAnnotation> CreateAnnotation(const char* subtype, const BSE::CRect& rect,
                                                const CObjectPtr& appearance);

private:
  CObjectPtr CreateObject();
  CObjectPtr CreateStream(CEntries entries, BSE::IStream* data);
  CColorSpace* ChooseDeviceColorSpace(int kind);
  static CObjectPtr GetDefinition(const CColorSpace* space);
  bool ConvertSoftMaskToStencil(CImage& image);
  bool AddCoverPage();
  CObjectPtr GetCollectionToChange(const char* operation);
  bool CompleteCollection();

  std::array<BSE::CObjectPtr<CColorSpace>, 3> m_deviceColorSpaces;
  CObjectPtr m_collection;  // the one that was made here, locked until it is completed
  unsigned m_schemaFieldCount = 0;
};

}  // namespace PDF
