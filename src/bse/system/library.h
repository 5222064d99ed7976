// The process-wide state of the base library: modules that need starting and stopping, and the product's name.
#pragma once

#include "bse/text/string.h"

#include <atomic>
#include <cstddef>

namespace BSE {

// A module with something to do before its first use and at the end. A constant object of the module:
//
//   constinit BSE::CLibraryHandle Handle(Start, Stop);
//   if (!BSE::CLibrary::Initialize(Handle)) ...
class CLibraryHandle {
public:
  using FInitialize = bool (*)();
  using FRelease = void (*)();

  constexpr CLibraryHandle(FInitialize initialize, FRelease release) : m_initialize(initialize), m_release(release) {}

private:
  friend class CLibrary;

  std::atomic<bool> m_isReady = false;
  FInitialize m_initialize;
  FRelease m_release;
  CLibraryHandle* m_next = nullptr;  // the one started before
};

class CLibrary {
public:
  // Starts the base library itself, as each of the operations below does.
  static CLibrary& GetInstance();

  // Starts a module unless it runs already. A failed start is tried again by the next call.
  static bool Initialize(CLibraryHandle& handle);

  static void Uninitialize(CLibraryHandle& handle);
  // Stops the modules that still run, the last one first. Happens by itself when the library is unloaded.
  static void DestroyInstance();

  // The name that traces show; a trade mark sign becomes "(TM)" there.
  static void SetProductName(const WChar* name);
  static CWString GetProductNameW();
  static CString GetProductNameA();

  // The folder for temporary files, chosen once. Null when its name is too long.
  static const char* GetTempDirectory();
};

// MallocOrThrow and Free for memory that belongs to the library as a whole: they start it first.
void* LibraryMallocOrThrow(size_t size);
void LibraryFree(void* block);

}  // namespace BSE
