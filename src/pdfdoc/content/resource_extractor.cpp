// The resources of a content that mean the same wherever they are used: colour spaces, shadings, images and fonts.
// Those that can't be read are passed over.
#include "bse/system/trace.h"
#include "doc/font.h"
#include "font/pdf/font.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdfdoc/adapter/content_stream.h"
#include "pdfdoc/adapter/image.h"
#include "pdfdoc/adapter/shading.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDFDOC {
namespace {

using CResourcePtr = BSE::CObjectPtr<DOC::IResource>;

void TraceLeftOut(const char* what) { BSE::Trace("E", TraceComponent, "TODO: Resource extractor: %s", what); }

// Null for a parameter that is no resource.
const char* GetResourceOfParameter(const char* key) {
  using enum PDF::EStateKey;
  const PDF::EStateKey found = PDF::FindStateKey(key);
  if (found == Font) return "Font";
  if (found == BG || found == BG2) return "Black generation";
  if (found == UCR || found == UCR2) return "Undercolor removal";
  if (found == TR || found == TR2) return "Transfer function";
  return found == HT ? "Halftone" : nullptr;
}

// Walks a dictionary of dictionaries with two positions: m_category in the resources and m_entry
// in that category's entries, held in m_entries. Enter changes all three together, and GetNext
// moves m_entry on in between.
class CResourceExtractor final : public BSE::CObject, public DOC::IExtractor<CResourcePtr> {
public:
  CResourceExtractor(CDocument* document, const PDF::CResources& resources, BSE::IErrorContext* context)
      : m_document(document), m_resources(resources), m_context(context) {
    Reset();
  }

  void Reset() override { Enter(m_resources->GetBegin()); }
  CResourcePtr GetNext() override;

private:
  void Enter(int category);
  CResourcePtr Read(std::string_view category, const char* name);
  CResourcePtr ReadXObject(const PDF::CObjectPtr& object);

  // Plain pointers here and in m_context keep nothing alive, so both objects must outlast the
  // extractor; the context may be null.
  CDocument* m_document;
  PDF::CResources m_resources;
  // Built from m_document and m_resources, so it must stay declared after them.
  PDF::CDefaultColorSpaces m_defaultSpaces{m_document, m_resources};
  BSE::IErrorContext* m_context;
  int m_category = 0, m_entry = 0;  // positions
  PDF::CObjectPtr m_entries;
};

void CResourceExtractor::Enter(int category) {
  m_category = category;
  // Past the last category there are no entries; GetNext tests m_category first and doesn't look
  // at m_entry then.
  m_entries = category == m_resources->GetEnd() ? nullptr : m_resources->GetValue(category);
  m_entry = m_entries->GetBegin();
}

CResourcePtr CResourceExtractor::GetNext() {
  const CErrorContextPlug::CConnection connection(m_document->GetPlug(), m_context);
  for (; m_category != m_resources->GetEnd(); Enter(m_resources->GetNext(m_category))) {
    while (m_entry != m_entries->GetEnd()) {
      // The position moves on before the entry is read, so a returned resource isn't handed out
      // again and an unreadable one can't hold up the loop.
      const char* name = m_entries->GetKey(std::exchange(m_entry, m_entries->GetNext(m_entry)));
      if (CResourcePtr resource = Read(m_resources->GetKey(m_category), name)) return resource;
    }
  }
  return nullptr;
}

// Null means there is nothing to hand out, and GetNext goes on to the next entry. The category
// comes from a C string, which is why its data() can go to a %s.
CResourcePtr CResourceExtractor::Read(std::string_view category, const char* name) {
  if (category == "ColorSpace") {
    PDF::CColorSpace* space = m_resources.GetColorSpace(m_document, name);
    // A pattern space is replaced by the space under it: [/Pattern/DeviceRGB] gives DeviceRGB, and
    // plain /Pattern gives null.
    if (space && space->GetFamily() == DOC::Pattern) space = space->GetBaseColorSpace();
    return m_document->GetColorSpace(space, m_context);
  }
  if (category == "Shading")
    return m_document->GetShading(m_resources.GetShading(name), m_document, m_context, m_defaultSpaces);
  if (category == "XObject") return ReadXObject(m_resources.GetXObject(name));
  if (category == "Font") {
    PDF::CFont* font = m_resources.GetFont(m_document, name);
    // Type 3 glyphs are content streams of their own rather than a font program, so no font is
    // handed out.
    if (!font || font->GetFontType() == PDF::CFont::Type3) return nullptr;
    return m_document->GetFont(font, m_document, m_resources, CGraphicsState(m_document), false);
  }
  if (category == "ExtGState") {
    // Gives no resource itself; it only logs the parameters that would be one, so a dictionary
    // with HT and LW logs Halftone alone.
    const PDF::CObjectPtr state = m_resources.GetExtGState(name);
    for (int i = state->GetBegin(); i != state->GetEnd(); i = state->GetNext(i))
      if (const char* what = GetResourceOfParameter(state->GetKey(i))) TraceLeftOut(what);
  } else if (category == "Pattern" || category == "Properties") {
    TraceLeftOut(category.data());
  } else if (category != "ProcSet") {
    // ProcSet is a list of names without resources and is dropped without a trace.
    BSE::Trace("E", TraceComponent, "Resource extractor: Skipped %s", category.data());
  }
  return nullptr;
}

CResourcePtr CResourceExtractor::ReadXObject(const PDF::CObjectPtr& object) {
  if (PDF::EqualsName(object["Subtype"], "PS")) TraceLeftOut("PostScript XObjects");
  if (!PDF::EqualsName(object["Subtype"], "Image")) return nullptr;
  // A mask has no colours of its own, so the default colour spaces don't go along.
  if (object["ImageMask"]->GetBooleanValue()) return m_document->GetImageMask(object, false, m_context);
  return m_document->GetImage(object, false, m_context, m_defaultSpaces);
}

}  // namespace

BSE::CObjectPtr<DOC::IExtractor<CResourcePtr>> CContentBase::MakeResourceExtractor(BSE::IErrorContext* context) {
  return new CResourceExtractor(m_document, *GetResources(false), context);
}

}  // namespace PDFDOC
