/*
 * Presents image dictionaries, whether XObjects or inline, through adapters that read and write
 * the entries on demand. CResources::GetImage builds an image through MakeImage, which reads the
 * last filter, the colour space and the mask; a mask that is itself an image goes back through
 * GetImage or GetImageMask. Adapters of images that are not inline are kept by object and shared.
 * Where default colour spaces replace the image's own, a second adapter is made for the same
 * object.
 */
#include "pdfdoc/adapter/image.h"

#include "bse/limits.h"
#include "bse/system/trace.h"
#include "bse/text/cstring.h"
#include "image/pdf/image.h"
#include "pdf/color/color_array.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/object/indirect_object.h"
#include "pdfdoc/adapter/resources.h"

namespace PDFDOC {
namespace {

// The filters of an image, in the order in which they decode.
class CFilterList {
public:
  explicit CFilterList(const PDF::CObjectPtr& image)
      : m_names(PDF::GetImageEntry(image, "Filter", "F")),
        m_parameters(PDF::GetImageEntry(image, "DecodeParms", "DP")) {}

  int GetCount() const { return m_names->IsArray() ? m_names->GetSize() : m_names->IsName(); }
  const char* GetName(int index) const { return (m_names->IsArray() ? m_names[index] : m_names)->GetName(); }
  // With a single filter, writers mix the forms with and without an array.
  PDF::CObjectPtr GetParameters(int index) const {
    // A lone dictionary belongs to a filter only if there is just one; with two filters and no
    // array, neither gets parameters.
    return m_parameters->IsArray() ? m_parameters[index] : GetCount() == 1 ? m_parameters : nullptr;
  }

private:
  PDF::CObjectPtr m_names, m_parameters;
};

// The last filter alone counts as the compression, as those before it only undo outer wrappings.
// For [ASCII85Decode DCTDecode] `last` is 1, which gives the JPEG adapter.
BSE::CObjectPtr<DOC::IImageCompression> ReadCompression(CResources& resources, const PDF::CObjectPtr& image) {
  const CFilterList filters(image);
  const int last = filters.GetCount() - 1;
  return last < 0 ? nullptr : resources.GetImageCompression(filters.GetName(last), filters.GetParameters(last));
}

// Splits the pairs into lower and upper limits: for three components, [10 20 30 40 50 60] gives
// 10, 30, 50 and 20, 40, 60. Surplus elements are ignored, and negative ones become 0 because the
// limits are unsigned.
BSE::CObjectPtr<DOC::CMask> ReadColorKey(const PDF::CObjectPtr& array, int components) {
  if (array->GetSize() < 2 * components) {
    BSE::Trace("E", TraceComponent, "Invalid color key mask.");
    return nullptr;
  }
  std::vector<uint32_t> limits[2];
  for (int i = 0; i < 2 * components; ++i) limits[i % 2].push_back(std::max(PDF::GetInteger(array[i]), 0));
  return new DOC::CMask(std::move(limits[0]), std::move(limits[1]));
}

// SMask wins over Mask. If the soft mask cannot be made, Mask is not tried instead: control
// reaches the trace at the end and the image goes unmasked.
BSE::CObjectPtr<DOC::CMask> ReadMask(CResources& resources, const PDF::CImage& image, int components,
                                     BSE::IErrorContext* context) {
  const PDF::CObjectPtr soft = image.GetSMask(), mask = image.GetMask();
  if (soft->IsStream()) {
    if (const auto adapter = resources.GetImage(soft, false, context)) return new DOC::CMask(DOC::CMask::Soft, adapter);
  } else if (mask->IsStream()) {
    return new DOC::CMask(DOC::CMask::Stencil, resources.GetImageMask(mask, false, context));
  } else if (mask->IsArray()) {
    return ReadColorKey(mask, components);
  }
  if (soft || mask) BSE::Trace("E", TraceComponent, "Invalid Mask or SMask value");
  return nullptr;
}

// A palette of device colours becomes one of the space that stands for them.
PDF::CColorSpace* ReplaceInPalette(PDF::CColorSpace* space, const PDF::CDefaultColorSpaces& defaults) {
  PDF::CColorSpace* base = space && space->GetFamily() == DOC::Indexed ? space->GetBaseColorSpace() : nullptr;
  PDF::CColorSpace* standIn = defaults.Replace(base);
  if (standIn == base) return space;
  const PDF::CObjectPtr& palette = space->GetObject();
  // Elements 2 and 3, the highest index and the table, are kept, so samples stay valid and the
  // table is read as colours of the new base.
  return PDF::CColorSpace::Create(
      space->GetDocument(), PDF::MakeArray({PDF::MakeName("Indexed"), standIn->GetObject(), palette[2], palette[3]}));
}

// The components as text, so that mattes can be compared by value. A null matte gives a key
// without numbers, which differs from that of black.
std::string MakeMatteKey(const DOC::CColor* matte) {
  std::string key;
  for (int i = 0; matte && i < matte->GetCount(); ++i) {
    char number[64];
    BSE::FormatReal(number, sizeof number, -1, -1, (*matte)[i]);
    key.append(i ? " " : "").append(number);
  }
  return key;
}

}  // namespace

// With `first` 0 and the array [0 1 0.2 0.8], component 1 gets the minimum 0.2 and the maximum
// 0.8.
void ReadRanges(const PDF::CObjectPtr& array, int first, int count, DOC::CColor& minimums, DOC::CColor& maximums) {
  minimums.SetCount(count);
  maximums.SetCount(count);
  for (int i = 0; i < minimums.GetCount(); ++i) {
    minimums.Set(i, array[first + 2 * i]->GetRealValue());
    maximums.Set(i, array[first + 2 * i + 1]->GetRealValue());
  }
}

PDF::CObjectPtr AppendRanges(const PDF::CObjectPtr& array, const DOC::CColor& minimums, const DOC::CColor& maximums) {
  for (int i = 0; i < minimums.GetCount(); ++i) {
    array->Add(PDF::MakeReal(minimums[i]));
    array->Add(PDF::MakeReal(maximums[i]));
  }
  return array;
}

int CImageBase::GetWidth() const { return PDF::CImage(m_object).GetWidth(); }
int CImageBase::GetHeight() const { return PDF::CImage(m_object).GetHeight(); }
bool CImageBase::GetInterpolate() const { return PDF::CImage(m_object).GetInterpolate(); }

void CImageBase::SetInterpolate(bool interpolate) {
  PDF::CDocument* document = PDF::GetDocument(m_object);
  // PDF/A forbids interpolation, so there a request for it is treated like false. An object
  // without a document is not restricted.
  const bool isAllowed = !document || !document->GetVersion().IsPdfA();
  PDF::SetOrDeleteEntry(m_object, m_isInline ? "I" : "Interpolate", PDF::Entry::Flag(interpolate && isAllowed));
}

BSE::CObjectPtr<BSE::IStream> CImageBase::GetSampleStream() const { return PDF::CImage(m_object).GetSampleStream(); }

BSE::CObjectPtr<BSE::IStream> CImageBase::GetDataStream() const {
  const CFilterList filters(m_object);
  PDF::CStreamPtr data = m_object->GetStream();
  if (!data || filters.GetCount() > BSE::MaxNesting) return nullptr;
  data->Rewind();
  // With a known compression the last filter is left undecoded, since its adapter describes the
  // data returned; of two filters, one then runs. Without a compression all of them run. A stage
  // that yields null ends the loop with null.
  for (int i = 0; data && i < filters.GetCount() - (m_compression ? 1 : 0); ++i)
    data = PDF::CIndirectObject::OpenDecodedStream(m_object, filters.GetName(i), filters.GetParameters(i), data);
  return data;
}

int CImage::GetBitsPerComponent() const { return PDF::CImage(m_object).GetBitsPerComponent(); }

bool CImage::GetMatte(DOC::CColor& matte) const {
  return m_mask && m_mask->kind == DOC::CMask::Soft && PDF::CImage(m_object).GetSMask().GetMatte(matte);
}

// An array that is too short would turn the missing components black.
bool CImage::GetDecode(DOC::CColor& minimums, DOC::CColor& maximums) const {
  const PDF::CObjectPtr decode = PDF::CImage(m_object).GetDecode();
  if (!m_colorSpace || !decode->IsArray() || decode->GetSize() < 2) return false;
  ReadRanges(decode, 0, m_colorSpace->GetNumberOfComponents(), minimums, maximums);
  // With three components and four elements, size / 2 is 2, so component 2 gets the maximum 1.
  for (int i = decode->GetSize() / 2; i < maximums.GetCount(); ++i) maximums.Set(i, 1.0);
  return true;
}

void CImage::SetDecode(const DOC::CColor& minimums, const DOC::CColor& maximums) {
  m_object->AddEntry(IsInline() ? "D" : "Decode", AppendRanges(PDF::MakeArray(), minimums, maximums));
}

bool CImage::GetRenderingIntent(DOC::ERenderingIntent& intent) const {
  const PDF::CObjectPtr name = m_object["Intent"];
  const int found = PDF::FindRenderingIntent(name->GetName());
  if (found >= 0)
    intent = static_cast<DOC::ERenderingIntent>(found);
  else if (name)
    BSE::Trace("E", TraceComponent, "Invalid rendering intent");
  return found >= 0;
}

void CImage::SetRenderingIntent(DOC::ERenderingIntent intent) {
  if (const char* name = PDF::GetRenderingIntentName(intent)) PDF::CImage(m_object).SetIntent(name);
}

// Without a value the object is written as null, which is as good as no entry.
void CImage::SettleMatte(const PDF::CObjectPtr& value) {
  // The object is taken out of the member so that the destructor's call finds nothing pending
  // after the matte is settled. The lock is released even without a value.
  const PDF::CObjectPtr pending = std::move(m_pendingMatte);
  if (!pending) return;
  pending->Unlock();
  if (!value) return;
  pending->SetValueObject(value);
  pending->Flush(true);
}

// The first call stores the key and settles the matte; later ones only compare. After a first use
// without a matte, one with black is refused, since a single mask object cannot serve both.
PDF::CObjectPtr CImage::GetSoftMaskObject(const DOC::CColor* matte) {
  const std::string key = MakeMatteKey(matte);
  if (m_matteKey == key) return m_object;
  if (m_matteKey) {
    BSE::Trace("E", TraceComponent, "SMask image used with different matte colors");
    return nullptr;
  }
  m_matteKey = key;
  if (m_pendingMatte)
    SettleMatte(matte ? PDF::CreateColorArray(*matte) : nullptr);
  else if (matte)
    PDF::CImage(m_object).SetMatte(PDF::CreateColorArray(*matte));
  else if (m_object["Matte"]->IsArray())
    m_object->DeleteEntry("Matte");
  return m_object;
}

bool CImageMask::IsInverted() const {
  // [1 0] counts as inverted, [0 1] does not.
  const PDF::CObjectPtr decode = PDF::CImage(m_object).GetDecode();
  return decode[0]->GetRealValue() > decode[1]->GetRealValue();
}

BSE::CObjectPtr<CImage> CResources::GetImage(const PDF::CObjectPtr& object, bool isInline, CContext context,
                                             const CDefaults& defaults) {
  const auto make = [&] { return MakeImage(object, isInline, context); };
  const CPtr<CImage> image = isInline ? make() : FindOrMake<CImage>(Images, object, make);
  auto* own = image ? dynamic_cast<PDF::CColorSpace*>(image->GetColorSpace()) : nullptr;
  PDF::CColorSpace* space = GetColorSpace(ReplaceInPalette(own, defaults), context, defaults);
  if (!space || space == own) return image;
  // Compression and mask are taken over from the first adapter, so the two differ only in colour
  // space.
  const auto makeInSpace = [&] {
    return BSE::MakeObject<CImage>(object, isInline, image->GetCompression(), space, image->GetMask());
  };
  if (isInline) return makeInSpace();
  // One object can have several images in the list, so the space has to match as well.
  const auto isInSpace = [space](const CImage& known) { return known.GetColorSpace() == space; };
  return FindOrMake<CImage>(Images, object, isInSpace, makeInSpace);
}

BSE::CObjectPtr<CImage> CResources::MakeImage(const PDF::CObjectPtr& object, bool isInline, CContext context) {
  // ReadMask calls GetImage for a soft mask, so masks that refer to each other would recurse. A
  // refused level gives null, which ReadMask then reports as an invalid mask.
  const PDF::CConstruction::CLevel level(m_construction, object.Get());
  if (!level) return nullptr;
  PDF::CImage image(object);
  const auto compression = ReadCompression(*this, object);
  // JPEG 2000 data may be alone in knowing their depth. Opening them enters it into the dictionary.
  if (dynamic_cast<DOC::IJpeg2000Compression*>(compression.Get()) && !object["BitsPerComponent"])
    image.GetSampleStream();
  PDF::CColorSpace* space = GetColorSpace(image.GetColorSpace(), context);
  // Without a colour space, a colour key is read as a single pair.
  return new CImage(object, isInline, compression, space,
                    ReadMask(*this, image, space ? space->GetNumberOfComponents() : 1, context));
}

BSE::CObjectPtr<CImageMask> CResources::GetImageMask(const PDF::CObjectPtr& object, bool isInline, CContext) {
  const auto make = [&] { return BSE::MakeObject<CImageMask>(object, isInline, ReadCompression(*this, object)); };
  return isInline ? make() : FindOrMake<CImageMask>(ImageMasks, object, make);
}

}  // namespace PDFDOC
