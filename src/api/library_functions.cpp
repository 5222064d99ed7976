// Start and end of the library, its version, and the settings for the whole process.
#include "api/object.h"
#include "bse/system/library.h"
#include "bse/system/lock.h"
#include "bse/version.h"
#include "pdf/library.h"

namespace {

// The lock guards the count and the setting of the text, which is shared by the whole process.
struct SVersion {
  BSE::CCriticalSection lock;
  unsigned count = 0;
  BSE::CAPIStringPair text;
};

// The initialization of a local static runs once even when several threads arrive together, so the
// lock inside needs no protection of its own.
SVersion& GetVersion() {
  static SVersion* version = new SVersion;  // callers may keep the text to the very end
  return *version;
}

// Calls a member function of the one PDF::CLibrary and answers 1 once it has returned. Its own
// result, if any, is dropped.
template <class Setter>
int SetForProcess(Setter setter, const char* value) {
  return BSE::Shield(0, [&] {
    (PDF::CLibrary::GetInstance().*setter)(value);
    return 1;
  });
}

}  // namespace

void VorluxInitialize() {
  BSE::Shield([] {
    SVersion& version = GetVersion();
    BSE::CMonitor monitor(&version.lock);
    // The count rises on every call. The text is set only while it is still empty, so starting
    // again after a complete end leaves alone the pointers that callers got earlier.
    if (version.count++ == 0 && !*version.text.GetNarrow()) {
      BSE::CLibrary::SetProductName(u"Oakhollow\u2122 Vorlux");
      version.text.Set(VORLUX_VERSION_TEXT);
    }
  });
}

void VorluxUnInitialize() {
  BSE::Shield([] {
    SVersion& version = GetVersion();
    BSE::CMonitor monitor(&version.lock);
    // A surplus call stops at 0 instead of wrapping the unsigned count around, which would keep
    // the next start from being seen as the first. The text stays.
    if (version.count > 0) --version.count;
  });
}

const char* VorluxGetProductVersionA() {
  return BSE::Shield("", [] { return GetVersion().text.GetNarrow(); });
}

const VorluxChar* VorluxGetProductVersionW() {
  return BSE::Shield(API::ToInterface(u""), [] { return API::ToInterface(GetVersion().text.GetWide()); });
}

int VorluxSetsRGBProfileA(const char* path) { return SetForProcess(&PDF::CLibrary::SetRGBProfile, path); }

int VorluxSetsRGBProfileW(const VorluxChar* path) {
  // CFileName throws for a name that can't be converted, and that happens before the narrow
  // function's own Shield, so this one is needed too. The temporary lives until the call returns.
  return BSE::Shield(0, [&] { return VorluxSetsRGBProfileA(API::CFileName(path)); });
}

int VorluxSetCMYKProfileA(const char* path) { return SetForProcess(&PDF::CLibrary::SetCMYKProfile, path); }

int VorluxSetCMYKProfileW(const VorluxChar* path) {
  return BSE::Shield(0, [&] { return VorluxSetCMYKProfileA(API::CFileName(path)); });
}

int VorluxSetCMSEngineA(const char* name) { return SetForProcess(&PDF::CLibrary::SetCMSEngine, name); }

int VorluxSetCMSEngineW(const VorluxChar* name) {
  return BSE::Shield(0, [&] { return VorluxSetCMSEngineA(API::CFileName(name)); });
}

VorluxHandle VorluxCreateObject() {
  return BSE::Shield<VorluxObject*>(nullptr, [] { return new VorluxObject; });
}

void VorluxDestroyObject(VorluxHandle converter) {
  if (!BSE::IsNull(converter)) delete converter;
}

unsigned int VorluxGetErrorCode(VorluxHandle converter) {
  // Null is what VorluxCreateObject answers on failure, so it is reported as an error before the
  // next test would turn it into 0.
  if (!converter) return BSE::UnknownError;
  return BSE::IsNull(converter) ? 0 : converter->errors.GetLastCode();
}

const VorluxChar* VorluxGetErrorMessageW(VorluxHandle converter) {
  if (BSE::IsNull(converter)) return nullptr;
  return BSE::Shield<const VorluxChar*>(nullptr, [&]() -> const VorluxChar* {
    const BSE::WChar* message = converter->errors.GetErrorMessage();
    if (!message) return nullptr;
    // The text is put into the object's own pair, so the returned pointer is good at most as long
    // as the object.
    converter->message.Set(message);
    return API::ToInterface(converter->message.GetWide());
  });
}

const char* VorluxGetErrorMessageA(VorluxHandle converter) {
  // The wide function fills the pair that the narrow text is taken from, so it has to run first.
  // It also answers null for a null object, which keeps `converter` from being used.
  return VorluxGetErrorMessageW(converter) ? converter->message.GetNarrow() : nullptr;
}
