// The resources of a PDF document as the abstract interfaces show them. Asking twice for an object gives the same
// adapter; for those whose look depends on where they are painted, one for each context that makes a difference.
//
// Every reader answers null for what it can't make sense of, and is defined beside the adapter that it makes.
#pragma once

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

#include "bse/geometry.h"
#include "doc/resource.h"
#include "pdf/color/default_color_spaces.h"
#include "pdf/function/construction.h"
#include "pdf/object/object.h"

namespace DOC {
class ICmapEncoding;
class IFont;
class IImageCompression;
class IPattern;
class ISimpleEncoding;
class ISoftMask;
}  // namespace DOC

namespace PDF {
class CColorSpace;
class CEncoding;
class CFont;
class CImage;
class CResources;
class CType3Font;
}  // namespace PDF

namespace PDFDOC {

class CCharProc;
class CDocument;
class CForm;
class CFunction;
class CGraphicsState;
class CImage;
class CImageMask;
class CShading;

// A pattern stays where the content that has selected it puts it, also when a form inherits it. These lead from there
// to the space in which the form begins: for filling, and for stroking.
using CPatternSpaces = std::array<BSE::CMatrix, 2>;

class CResources {
public:
  template <class T>
  using CPtr = BSE::CObjectPtr<T>;
  using CContext = BSE::IErrorContext*;
  using CDefaults = PDF::CDefaultColorSpaces;

  // A colour space, made fit to be shown through the interfaces; for an ICC-based one without a profile its alternate.
  PDF::CColorSpace* GetColorSpace(PDF::CColorSpace* space, CContext context);
  // What stands for a colour space in content with such defaults, made fit too. Images and shadings have one adapter
  // for each space that they are shown in.
  PDF::CColorSpace* GetColorSpace(PDF::CColorSpace* space, CContext context, const CDefaults& defaults);
  CPtr<CFunction> GetFunction(const PDF::CObjectPtr& object, CContext context);
  CPtr<CShading> GetShading(const PDF::CObjectPtr& object, CDocument* document, CContext context,
                            const CDefaults& defaults);

  // Inline images are not remembered.
  CPtr<CImage> GetImage(const PDF::CObjectPtr& object, bool isInline, CContext context, const CDefaults& defaults = {});
  CPtr<CImageMask> GetImageMask(const PDF::CObjectPtr& object, bool isInline, CContext context);
  // The compression that the last filter of an image stands for. Null when that is none to be carried between
  // documents: the image's data then go through it too.
  CPtr<DOC::IImageCompression> GetImageCompression(const char* filter, const PDF::CObjectPtr& parameters);

  // A pattern that is moved into another space is not remembered.
  CPtr<DOC::IPattern> GetPattern(const PDF::CObjectPtr& object, CDocument* document, CContext context,
                                 const CDefaults& defaults, const BSE::CMatrix& space = {});
  // `outer` and `state` are those of the content that paints the resource.
  CPtr<CForm> GetForm(const PDF::CObjectPtr& object, CDocument* document, const PDF::CResources& outer,
                      const CGraphicsState& state, bool knockout, const CPatternSpaces& spaces = {});
  CPtr<DOC::ISoftMask> GetSoftMask(const PDF::CObjectPtr& object, const BSE::CMatrix& matrix, CDocument* document,
                                   const PDF::CResources& outer, CContext context);

  // Defined in pdfdoc/fonts. All but the font only matters to Type 3 fonts.
  CPtr<DOC::IFont> GetFont(PDF::CFont* font, CDocument* document, const PDF::CResources& outer,
                           const CGraphicsState& state, bool knockout);
  CPtr<DOC::IFont> GetType3Font(PDF::CType3Font* font, CDocument* document, const PDF::CResources& outer,
                                const CGraphicsState& state, bool knockout);
  CPtr<CCharProc> GetCharProc(const char* name, const PDF::CObjectPtr& stream, const PDF::CResources& resources,
                              CDocument* document, const CGraphicsState& state, bool knockout,
                              const BSE::CRect& fontBox);
  // The encoding belongs to the font, which the result keeps.
  CPtr<DOC::ISimpleEncoding> GetSimpleEncoding(PDF::CFont* font, const PDF::CEncoding* encoding);
  CPtr<DOC::ICmapEncoding> GetCmapEncoding(PDF::CFont* font, const PDF::CObjectPtr& object,
                                           const PDF::CEncoding* encoding);

  // Lets the objects that were read since the last call leave memory; their adapters stay, and read them anew if asked.
  void UnloadObjects();

protected:
  void ClearAdapters();

  unsigned m_versionCode = 0;  // of the document as it was opened; 0 for a new one

private:
  enum EKind { Functions, Shadings, Images, ImageMasks, Globals, Patterns, Forms, SoftMasks, Fonts, Glyphs, KindCount };
  using CAdapters = std::vector<CPtr<DOC::IResource>>;

  // Numbered objects count by what they are, direct ones by what they say: those come and go with their pages.
  struct SCache {
    struct SEntry {
      PDF::CObjectPtr object;
      CAdapters adapters;
    };
    std::unordered_map<const PDF::CObject*, SEntry> numbered;
    std::unordered_map<std::string, CAdapters> direct;
  };
  struct SPreparedSpace {
    CPtr<DOC::IResource> given, held;
    PDF::CColorSpace* result;
  };

  // The adapters made for the object so far. The list stays where it is.
  CAdapters& GetAdapters(EKind kind, const PDF::CObjectPtr& object);

  // The first of the object's adapters that fits; one from `make` joins them if there is none yet.
  template <class T, class Fits, class Make>
  CPtr<T> FindOrMake(EKind kind, const PDF::CObjectPtr& object, Fits fits, Make make) {
    CAdapters& adapters = GetAdapters(kind, object);
    for (const auto& known : adapters)
      if (T* adapter = dynamic_cast<T*>(known.Get()); adapter && fits(*adapter)) return adapter;
    CPtr<T> adapter = make();
    if (adapter) adapters.emplace_back(adapter);
    return adapter;
  }
  template <class T, class Make>
  CPtr<T> FindOrMake(EKind kind, const PDF::CObjectPtr& object, Make make) {
    return FindOrMake<T>(
        kind, object, [](const T&) { return true; }, make);
  }

  PDF::CColorSpace* PrepareColorSpace(PDF::CColorSpace* space, CContext context);
  CPtr<CFunction> MakeFunction(const PDF::CObjectPtr& object, CContext context);
  CPtr<CImage> MakeImage(const PDF::CObjectPtr& object, bool isInline, CContext context);

  SCache m_caches[KindCount];
  std::unordered_map<const PDF::CColorSpace*, SPreparedSpace> m_spaces;
  std::vector<PDF::CObjectPtr> m_loaded;
  PDF::CConstruction m_construction;  // of functions and images, whose parts may lead back to them
};

}  // namespace PDFDOC
