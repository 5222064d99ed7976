/*
 * Finds or makes the colour space for a PDF object. Create first asks the object for a space it
 * already carries, then goes by its kind: names lead to the document's standard spaces, arrays to
 * CreateFromArray, and a bare profile stream is wrapped in an array and takes the same way.
 * CreateFromArray looks for an equal definition in the document's cache before it builds anything.
 * A new space is handed to the document, which keeps it alive behind the plain pointers returned
 * here.
 */
#include "pdf/color/color_space.h"

#include "bse/error.h"
#include "bse/work_limit.h"
#include "pdf/color/calibrated_color_space.h"
#include "pdf/color/icc_based_color_space.h"
#include "pdf/color/indexed_color_space.h"
#include "pdf/color/nchannel_color_space.h"
#include "pdf/color/pattern_color_space.h"
#include "pdf/document/document.h"
#include "pdf/file/error_codes.h"
#include "pdf/function/construction.h"
#include "pdf/object/direct_object.h"

namespace PDF {
namespace {

// One for each thread, so that nesting in one thread doesn't count in another.
thread_local CConstruction construction;

void ReportInvalid(CDocument* document) {
  BSE::ReportError(document->GetErrorContext(), new BSE::CError(Code::InvalidColorSpace));
}

// Null for the device spaces and for families that don't exist.
BSE::CObjectPtr<CColorSpace> CreateOfFamily(CDocument* document, const CObjectPtr& array, std::string_view family) {
  if (family == "CalGray") return new CCalGrayColorSpace(document, array);
  if (family == "CalRGB") return new CCalRGBColorSpace(document, array);
  if (family == "Lab") return new CLabColorSpace(document, array);
  if (family == "ICCBased") return new CICCBasedColorSpace(document, array);
  if (family == "Indexed" || family == "I") return new CIndexedColorSpace(document, array);
  if (family == "Pattern") return new CPatternColorSpace(document, array);
  if (family == "Separation") return new CSeparationColorSpace(document, array);
  if (family != "DeviceN") return nullptr;
  // The subtype must be known before anything is built, as the two kinds are different classes.
  if (EqualsName(array[CDeviceNColorSpace::Attributes]["Subtype"], "NChannel"))
    return new CNChannelColorSpace(document, array);
  return new CDeviceNColorSpace(document, array);
}

CColorSpace* CreateFromArray(CDocument* document, const CObjectPtr& array, bool isShared = true) {
  const char* family = array[0]->GetName();
  if (!family) return nullptr;
  // An array that is an object of its own may still say the same as others: the same profile, most of all.
  std::string key;
  if (isShared && CColorSpace::MakeKey(GetDirect(array), key))
    if (auto known = document->FindCached<CColorSpace>(CDocument::CachedColorSpaces, key)) return known;

  // Making a space may lead back here through CreateAlternate for the space it stands on. A
  // refused level ends that with null before another constructor runs.
  const CConstruction::CLevel level(construction, array.Get());
  if (!level) return nullptr;
  constexpr int SpaceWork = 2000, SpaceBytes = 8192;
  BSE::CWorkLimit::SpendOnStep(SpaceWork);
  // Asks for room in proportion to the spaces the document has: with 1000 of them, 8,192,000
  // bytes.
  BSE::CWorkLimit::RequireRoomFor(static_cast<int64_t>(document->GetColorSpaceCount()) * SpaceBytes);
  const BSE::CObjectPtr<CColorSpace> space = CreateOfFamily(document, array, family);
  if (!space) {
    if (EqualsName(array[0], "CalCMYK")) return document->GetStandardColorSpace(DOC::DeviceCMYK);
    CColorSpace* device = CColorSpace::GetDeviceColorSpace(document, family);
    // A device space takes no parameters. [/DeviceRGB 3] still gives the space, but the error is
    // reported; [/Foo 3] gives null without a report.
    if (device && array->GetSize() > 1) ReportInvalid(document);
    return device;
  }
  // No components means that the definition was unusable. A pattern space is let through, since it
  // may have none.
  if (space->GetNumberOfComponents() < 1 && space->GetFamily() != DOC::Pattern) return nullptr;
  // Must come before the return: the local reference ends there and would take the space with it.
  document->HoldColorSpace(space);
  // The key is empty when the space is not to be shared or has no key, so such a space never
  // enters the cache.
  if (!key.empty()) document->Cache(CDocument::CachedColorSpaces, key, space);
  array->SetSemanticObject(space);
  return space;
}

CColorSpace* CreateFromProfile(CDocument* document, const CObjectPtr& stream) {
  const CObjectPtr array = new CArrayObject;
  array->Add(new CNameObject("ICCBased"));
  array->Add(stream);
  CColorSpace* space = CreateFromArray(document, array);
  if (space) ReportInvalid(document);
  return space;
}

}  // namespace

CColorSpace::CColorSpace(CDocument* document, CObjectPtr object) : m_object(std::move(object)), m_document(document) {
  m_cms = document->GetColorManagement();
}

CColorSpace::~CColorSpace() {
  // The object may carry another space by now, which must stay. If it carries this one, it would
  // be left with a pointer to what is gone.
  if (dynamic_cast<CColorSpace*>(m_object->GetSemanticObject()) == this) m_object->SetSemanticObject(nullptr);
}

void CColorSpace::Finalize() { m_object->Flush(true); }

CColorSpace* CColorSpace::GetDeviceColorSpace(CDocument* document, const char* name) {
  // A null name or document becomes an empty text, which matches none of the names below and gives
  // null.
  const std::string_view text = name && document ? name : "";
  if (text == "DeviceGray" || text == "G") return document->GetStandardColorSpace(DOC::DeviceGray);
  if (text == "DeviceRGB" || text == "RGB") return document->GetStandardColorSpace(DOC::DeviceRGB);
  if (text == "DeviceCMYK" || text == "CMYK") return document->GetStandardColorSpace(DOC::DeviceCMYK);
  return text == "Pattern" ? document->GetStandardColorSpace(DOC::Pattern) : nullptr;
}

CColorSpace* CColorSpace::GetDeviceColorSpace(CDocument* document, int components) {
  // The count is the index into the table: 1, 3 and 4 have a name, while 0 and 2 give null.
  return GetDeviceColorSpace(document,
                             GetNameAt({nullptr, "DeviceGray", nullptr, "DeviceRGB", "DeviceCMYK"}, components));
}

CColorSpace* CColorSpace::Create(CDocument* document, const CObjectPtr& object) {
  if (!document) return nullptr;
  // The quickest way, without a key. A semantic object of another type gives null in the cast and
  // is passed over.
  if (auto known = dynamic_cast<CColorSpace*>(object->GetSemanticObject())) return known;
  if (object->IsName()) return GetDeviceColorSpace(document, object->GetName());
  if (object->IsArray()) return CreateFromArray(document, object);
  return object->IsStream() ? CreateFromProfile(document, object) : nullptr;
}

CColorSpace* CColorSpace::CreateUnshared(CDocument* document, const CObjectPtr& array) {
  return CreateFromArray(document, array, false);
}

CColorSpace* CColorSpace::CreateAlternate(const CObjectPtr& object) {
  CColorSpace* space = Create(m_document, object);
  // The height is checked as well as the level of construction, because spaces that exist already
  // are returned before a level is taken. Otherwise a chain could grow by one with each call.
  if (!space || space->GetFamily() == DOC::Pattern || space->m_height >= CConstruction::MaxDepth) return nullptr;
  // The largest counts if there are several: a space on DeviceCMYK has height 1, and one on that
  // has 2.
  m_height = std::max(m_height, space->m_height + 1);
  return space;
}

CDeviceGrayColorSpace::CDeviceGrayColorSpace(CDocument* document)
    : CColorSpace(document, new CNameObject("DeviceGray")),
      DOC::CDeviceGrayColorSpace(document->GetColorManagement()) {}

CDeviceRGBColorSpace::CDeviceRGBColorSpace(CDocument* document)
    : CColorSpace(document, new CNameObject("DeviceRGB")), DOC::CDeviceRGBColorSpace(document->GetColorManagement()) {}

CDeviceCMYKColorSpace::CDeviceCMYKColorSpace(CDocument* document)
    : CColorSpace(document, new CNameObject("DeviceCMYK")),
      DOC::CDeviceCMYKColorSpace(document->GetColorManagement()) {}

}  // namespace PDF
