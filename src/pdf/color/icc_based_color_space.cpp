#include "pdf/color/icc_based_color_space.h"

#include "bse/stream/memory_stream.h"
#include "bse/trace.h"
#include "pdf/document/document.h"

namespace PDF {
namespace {

DOC::ESampleFormat GetFormat(DOC::EProfileKind kind) {
  switch (kind) {
    case DOC::kProfileGray:
      return DOC::kFormatGray;
    case DOC::kProfileRGB:
      return DOC::kFormatRGB;
    case DOC::kProfileCMYK:
      return DOC::kFormatCMYK;
    case DOC::kProfileLab:
      return DOC::kFormatLab;
    default:
      return DOC::kFormatNone;
  }
}

}  // namespace

CICCBasedColorSpace::CICCBasedColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CColorSpace(document, object) {
  CObjectPtr stream = object[1];
  int64_t components = stream["N"]->GetIntegerValue();
  m_components = components >= 0 && components <= DOC::CColor::kMaxComponents ? static_cast<int>(components) : 0;
  m_alternate = Create(document, stream["Alternate"]);
  if (m_alternate && m_alternate->GetFamily() == DOC::kPattern) m_alternate = nullptr;
  if (m_alternate) m_components = m_alternate->GetNumberOfComponents();
  if (stream->IsStream()) ReadProfile(stream);

  if (m_alternate) return;
  if (m_sampleFormat == DOC::kFormatLab)
    m_alternate = document->GetStandardColorSpace(DOC::kLab);
  else if (m_components == 1 || m_components == 3 || m_components == 4)
    m_alternate = document->GetStandardColorSpace(m_components == 1   ? DOC::kDeviceGray
                                                  : m_components == 3 ? DOC::kDeviceRGB
                                                                      : DOC::kDeviceCMYK);
}

void CICCBasedColorSpace::ReadProfile(const CObjectPtr& stream) {
  CStreamPtr data = stream->OnGetDecodedStream();
  auto profile = m_cms->CreateICCProfile(data);
  if (!profile) return;
  int components = profile->GetNumberOfComponents();
  DOC::ESampleFormat format = GetFormat(profile->GetColorSpace());
  if (format == DOC::kFormatNone) {
    BSE::Trace("D", "CICCBasedColorSpace", "Unable to create color transform using profile.");
    return;
  }
  if (components != m_components) {
    BSE::Trace("D", "CICCBasedColorSpace", "N = %d is not equal to no. of color components %d in profile.",
               m_components, components);
    m_components = components;
    if (m_alternate && m_alternate->GetNumberOfComponents() != components) m_alternate = nullptr;
  }
  const DOC::CColorProfile* standard = m_cms->GetDefaultProfile(format);
  if (standard && standard->IsEqual(profile.get()))
    m_device = m_document->GetStandardColorSpace(components == 1   ? DOC::kDeviceGray
                                                 : components == 3 ? DOC::kDeviceRGB
                                                                   : DOC::kDeviceCMYK);
  SetProfile(std::move(profile), format);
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
  m_alternate = space;
  CObjectPtr stream = m_object[1];
  if (stream && space) stream->AddEntry("Alternate", space->GetObject());
}

CColorSpace* CICCBasedColorSpace::GetStandIn(DOC::ESampleFormat format) {
  if (m_device) return m_device;
  return m_profile && GetTransform(format) ? nullptr : m_alternate;
}

// Without a stand-in the base class converts, which answers false when there is no profile either.
bool CICCBasedColorSpace::ToRGB(const double* color, double* rgb) {
  CColorSpace* space = GetStandIn(DOC::kFormatBGRA);
  return space ? space->ToRGB(color, rgb) : DOC::CColorSpace::ToRGB(color, rgb);
}
bool CICCBasedColorSpace::ToCMYK(const double* color, double* cmyk) {
  CColorSpace* space = GetStandIn(DOC::kFormatCMYK);
  return space ? space->ToCMYK(color, cmyk) : DOC::CColorSpace::ToCMYK(color, cmyk);
}
bool CICCBasedColorSpace::ToGray(const double* color, double* gray) {
  CColorSpace* space = GetStandIn(DOC::kFormatGray);
  return space ? space->ToGray(color, gray) : DOC::CColorSpace::ToGray(color, gray);
}
bool CICCBasedColorSpace::SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) {
  CColorSpace* space = GetStandIn(DOC::kFormatXYZ);
  return space ? space->SamplesToXYZ(source, target, count) : ConvertSamples(source, target, count, DOC::kFormatXYZ);
}
bool CICCBasedColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count,
                                       DOC::ESampleFormat format) {
  CColorSpace* space = GetStandIn(format);
  return space ? space->SamplesToRGB(source, target, count, format) : ConvertSamples(source, target, count, format);
}
bool CICCBasedColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  CColorSpace* space = GetStandIn(DOC::kFormatCMYK);
  return space ? space->SamplesToCMYK(source, target, count) : ConvertSamples(source, target, count, DOC::kFormatCMYK);
}
bool CICCBasedColorSpace::SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
  CColorSpace* space = GetStandIn(DOC::kFormatGray);
  return space ? space->SamplesToGray(source, target, count) : ConvertSamples(source, target, count, DOC::kFormatGray);
}

}  // namespace PDF
