/*
 * Keeps the started modules and the product's name in one SModule, created on first use and
 * guarded by a recursive lock. Initialize puts a handle at the head of the list once its start
 * function has succeeded. DestroyInstance takes handles from the head until none is left, so
 * modules stop in reverse order. A later call that reaches GetModule marks the library as started
 * again.
 */
#include "bse/system/library.h"

#include "bse/file/file.h"
#include "bse/system/lock.h"
#include "bse/system/trace.h"
#include "bse/version.h"

namespace BSE {
namespace {

struct SModule {
  CCriticalSection lock;

  CLibraryHandle* handles = nullptr;  // started ones, the last first
  CWString productName;
  CString narrowProductName;
};

constinit std::atomic<bool> IsModuleThere = false;

SModule& GetModule() {
  static SModule* module = new SModule;  // outlives everything that may still use it while the process ends
  CMonitor monitor(&module->lock);
  if (!IsModuleThere.exchange(true)) {
    Trace("D", "libbse", "Module initialized.");
    Trace("D", "libbse", "Version: %s of %s", VORLUX_VERSION_TEXT, __DATE__);
    Trace("D", "libbse", "Module platform: %d-bit", int(8 * sizeof(void*)));
  }
  return *module;
}

// Runs when the process ends or the library is unloaded.
[[gnu::destructor]] void OnUnload() { CLibrary::DestroyInstance(); }

}  // namespace

CLibrary& CLibrary::GetInstance() {
  static constinit CLibrary library;
  GetModule();
  return library;
}

void CLibrary::DestroyInstance() {
  // Without this test GetModule would start the library merely to stop it.
  if (!IsModuleThere) return;
  SModule& module = GetModule();
  CMonitor monitor(&module.lock);
  while (module.handles) Uninitialize(*module.handles);
  if (IsModuleThere.exchange(false)) Trace("D", "libbse", "Module uninitialized.");
}

bool CLibrary::Initialize(CLibraryHandle& handle) {
  if (handle.m_isReady.load(std::memory_order_acquire)) return true;
  SModule& module = GetModule();
  CMonitor monitor(&module.lock);
  // Another thread may have started the module while this one waited for the lock.
  if (handle.m_isReady) return true;
  if (!handle.m_initialize || !handle.m_initialize()) return false;
  // Linked only after the start function has returned: a module started from within that function
  // is already in the list, and so is stopped after the one that needed it.
  handle.m_next = module.handles;
  module.handles = &handle;
  handle.m_isReady.store(true, std::memory_order_release);
  return true;
}

void CLibrary::Uninitialize(CLibraryHandle& handle) {
  SModule& module = GetModule();
  CMonitor monitor(&module.lock);
  if (!handle.m_isReady) return;
  if (handle.m_release) handle.m_release();
  handle.m_isReady = false;
  // The link is the pointer that leads to a handle, so the head and later entries are taken out
  // alike.
  for (CLibraryHandle** link = &module.handles; *link; link = &(*link)->m_next) {
    if (*link != &handle) continue;
    *link = handle.m_next;
    return;
  }
}

void CLibrary::SetProductName(const WChar* name) {
  SModule& module = GetModule();
  CMonitor monitor(&module.lock);
  module.productName = name;
  CWString plain = module.productName;
  constexpr WChar TradeMarkSign = 0x2122;
  // The replacement doesn't contain the sign, so each round leaves one fewer and the loop ends.
  for (size_t place; (place = plain.Find(TradeMarkSign)) != CWString::NotFound;) plain.Replace(place, 1, u"(TM)");
  module.narrowProductName = ToNarrow(plain);
  CTracer::SetProduct(module.narrowProductName);
}

CWString CLibrary::GetProductNameW() {
  CMonitor monitor(&GetModule().lock);
  return GetModule().productName;
}

CString CLibrary::GetProductNameA() {
  CMonitor monitor(&GetModule().lock);
  return GetModule().narrowProductName;
}

const char* CLibrary::GetTempDirectory() {
  static const CFile* directory = [] {
    auto file = new CFile;
    file->SetToTempDirectory();
    return file;
  }();
  return directory->GetPath();
}

void* LibraryMallocOrThrow(size_t size) {
  CLibrary::GetInstance();
  return MallocOrThrow(size);
}

void LibraryFree(void* block) {
  CLibrary::GetInstance();
  Free(block);
}

}  // namespace BSE
