#include "pdf/color/icc_based_color_space.h"

#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "pdf/color/color_array.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"

namespace PDF {
namespace {

constexpr char Component[] = "CICCBasedColorSpace";

// It stands in for the profile, here and in copies, so it has to know the ranges of a and b too.
CColorSpace* GetLabAlternate(CDocument& document, const DOC::CColor& ranges) {
  CColorSpace* standard = document.GetStandardColorSpace(DOC::Lab);
  if (ranges.GetCount() != 6) return standard;
  DOC::CColor white;
  standard->GetWhitePoint(white);
  const CObjectPtr parameters = MakeDictionary({{"WhitePoint", MakeRealArray({white.GetComponents(), 3})},
                                                {"Range", MakeRealArray({ranges.GetComponents() + 2, 4})}});
  CColorSpace* own = CColorSpace::Create(&document, MakeArray({MakeName("Lab"), parameters}));
  return own ? own : standard;
}

}  // namespace

CICCBasedColorSpace::CICCBasedColorSpace(CDocument* document, const CObjectPtr& object)
    : CColorSpace(document, object) {
  const CObjectPtr stream = object[1];
  const int64_t components = stream["N"]->GetIntegerValue();
  m_components = components >= 0 && components <= DOC::CColor::MaxComponents ? static_cast<int>(components) : 0;
  m_alternate = CreateAlternate(stream["Alternate"]);
  if (m_alternate) m_components = m_alternate->GetNumberOfComponents();
  if (stream->IsStream()) ReadProfile(stream);
  if (!m_alternate)
    m_alternate = m_sampleFormat == DOC::FormatLab ? GetLabAlternate(*document, GetColorFromArray(stream["Range"]))
                                                   : GetDeviceColorSpace(document, m_components);
  ChooseRanges(stream);
}

// Whether the profile works is found out when the first colour is converted, unless the number of components hangs on
// it. Samples and operands are written for the number that the file states: some writers attach their RGB profile to
// grey images too.
void CICCBasedColorSpace::ReadProfile(const CObjectPtr& stream) {
  auto profile = m_cms->CreateICCProfile(stream->OnGetDecodedStream());
  if (!profile) return;
  const int components = profile->GetNumberOfComponents();
  DOC::ESampleFormat format = DOC::GetSampleFormat(profile->GetColorSpace());
  if (format == DOC::FormatXYZ) format = DOC::FormatNone;
  SetProfile(std::move(profile), format);
  if (components != m_components) {
    BSE::Trace("D", Component, "N = %d is not equal to no. of color components %d in profile.", m_components,
               components);
    const bool isStated =
        stream["N"]->GetIntegerValue() == m_components && GetDeviceColorSpace(m_document, m_components);
    if (isStated || !CanConvertTo(DOC::FormatRGB)) return SetProfile(nullptr, DOC::FormatNone);
    m_components = components;
    m_alternate = nullptr;
  }
  const DOC::CColorProfile* standard = m_cms->GetDefaultProfile(format);
  if (standard && standard->IsEqual(m_profile.get())) m_device = GetDeviceColorSpace(m_document, components);
}

// Only Lab has ranges other than 0..1 that the engine can be told about.
void CICCBasedColorSpace::ChooseRanges(const CObjectPtr& stream) {
  const DOC::CColor range = GetColorFromArray(stream["Range"]);
  const bool isLab = m_sampleFormat == DOC::FormatLab;
  if (isLab && range.GetCount() == 6)
    SetRanges({range.GetComponents(), 6});
  else if (m_alternate && (isLab || !m_profile))
    SetRanges(m_alternate->GetRanges());
}

const DOC::CColorProfile* CICCBasedColorSpace::GetProfile() const {
  return m_profile ? m_profile.get() : m_alternate ? m_alternate->GetProfile() : nullptr;
}

BSE::CObjectPtr<BSE::IStream> CICCBasedColorSpace::GetProfileStream() const {
  BSE::CObjectPtr<BSE::IStream> stream = new BSE::CMemoryStream;
  if (!m_profile || !m_profile->SaveToStream(stream)) return nullptr;
  stream->Rewind();
  return stream;
}

void CICCBasedColorSpace::SetAlternateColorSpace(CColorSpace* space) {
  if (space && space->GetNumberOfComponents() != m_components) return;
  m_alternate = space;
  if (const CObjectPtr stream = m_object[1]; stream && space) stream->AddEntry("Alternate", space->GetObject());
}

bool CICCBasedColorSpace::CanConvertTo(DOC::ESampleFormat format) {
  if (!m_profile) return false;
  if (m_sampleFormat != DOC::FormatNone && GetTransform(format)) return true;
  BSE::Trace("D", Component, "Unable to create color transform using profile.");
  return false;
}

CColorSpace* CICCBasedColorSpace::GetStandIn(DOC::ESampleFormat format) {
  return m_device ? m_device : CanConvertTo(format) ? nullptr : m_alternate.Get();
}

// Without a stand-in the base class converts, which answers false when there is no profile either.
bool CICCBasedColorSpace::ConvertColor(const double* color, double* result, DOC::ESampleFormat format) {
  CColorSpace* space = GetStandIn(format);
  return space ? space->ConvertColor(color, result, format) : CColorSpace::ConvertColor(color, result, format);
}

bool CICCBasedColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                         DOC::ESampleFormat format) {
  CColorSpace* space = GetStandIn(format);
  return space ? space->ConvertSamples(source, target, count, format)
               : CColorSpace::ConvertSamples(source, target, count, format);
}

}  // namespace PDF
