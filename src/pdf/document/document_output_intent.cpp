// The device that a PDF/A document was made for.
#include "bse/file/file_stream.h"
#include "bse/stream/memory_stream.h"
#include "doc/cms/lcms_profile.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

// Kinds of profile other than these three become NoIntent.
static CDocument::EOutputIntentKind ToOutputIntentKind(int profileKind) {
  return profileKind == DOC::ProfileGray   ? CDocument::GrayIntent
         : profileKind == DOC::ProfileRGB  ? CDocument::RGBIntent
         : profileKind == DOC::ProfileCMYK ? CDocument::CMYKIntent
                                           : CDocument::NoIntent;
}

// Part 0 sets no limit, part 1 allows profile versions up to 2.x and later parts up to 4.x. A
// profile of version 0x04200000 is thus above 0x02FFFFFF and refused for part 1, but within
// 0x04FFFFFF for part 2. Gray profiles are refused for every part.
bool CDocument::AllowsOutputIntent(uint32_t profileVersion, int profileKind) {
  const int part = GetVersion().GetPart();
  const uint32_t highest = part == 0 ? UINT32_MAX : part == 1 ? 0x02FFFFFF : 0x04FFFFFF;
  return IsOpen() && profileVersion <= highest && (profileKind == DOC::ProfileRGB || profileKind == DOC::ProfileCMYK);
}

// The check comes before any change, so a refusal leaves the document and its modified flag
// untouched. The intent is added to those already in the array.
bool CDocument::AddOutputIntent(const CObjectPtr& intent, uint32_t profileVersion, int profileKind) {
  if (!AllowsOutputIntent(profileVersion, profileKind)) return false;
  m_outputIntentKind = ToOutputIntentKind(profileKind);
  m_isModified = true;
  ProvideArray(m_catalog, "OutputIntents")->Add(intent);
  return true;
}

CObjectPtr CDocument::CreateOutputIntent(BSE::IStream* data) {
  const DOC::ClcmsProfile profile(data);
  // Tested before the first CreateObject, so that an unfit profile leaves no unused objects in the
  // file. AddOutputIntent repeats the test for callers that bring an intent of their own.
  if (!profile.IsValid() || !AllowsOutputIntent(profile.GetVersion(), profile.GetColorSpace())) return nullptr;
  const CObjectPtr stream = m_file->CreateObject();
  const std::string& bytes = profile.GetBytes();
  stream->Encode(BSE::MakeObject<BSE::CMemoryStream>(bytes.data(), bytes.size()), "FlateDecode", nullptr);
  stream->AddEntry("N", MakeInteger(profile.GetNumberOfComponents()));
  const CObjectPtr description = MakeTextString(profile.GetDescription().c_str());
  const CObjectPtr intent = AddEntries(m_file->CreateObject(), {{"Type", MakeName("OutputIntent")},
                                                                {"S", MakeName("GTS_PDFA1")},
                                                                {"OutputCondition", description},
                                                                {"OutputConditionIdentifier", description},
                                                                {"Info", description},
                                                                {"DestOutputProfile", stream}});
  return AddOutputIntent(intent, profile.GetVersion(), profile.GetColorSpace()) ? stream : nullptr;
}

CObjectPtr CDocument::CreateOutputIntent(const char* path) {
  if (!path || !*path) return nullptr;
  return CreateOutputIntent(BSE::MakeObject<BSE::CFileStream>(path, BSE::CFileStream::ForReading, m_file).Get());
}

void CDocument::ReadOutputIntentKind() {
  // Set first, so that the optional holds a value on each way out; GetOutputIntentKind
  // dereferences it without another test.
  m_outputIntentKind = NoIntent;
  const CObjectPtr intents = m_catalog["OutputIntents"];
  for (int i = 0, size = intents->GetSize(); i < size; ++i) {
    if (!EqualsName(intents[i]["S"], "GTS_PDFA1")) continue;
    const DOC::ClcmsProfile profile(intents[i]["DestOutputProfile"]->OnGetDecodedStream().Get());
    if (profile.IsValid()) m_outputIntentKind = ToOutputIntentKind(profile.GetColorSpace());
    // The first "GTS_PDFA1" entry decides. If its profile is invalid the answer stays NoIntent,
    // and later entries aren't tried.
    return;
  }
}

CDocument::EOutputIntentKind CDocument::GetOutputIntentKind() {
  // ReleaseContents resets the value, so the next document is read anew.
  if (!m_outputIntentKind) ReadOutputIntentKind();
  return *m_outputIntentKind;
}

}  // namespace PDF
