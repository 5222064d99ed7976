// Base of the tables of functions of those libraries that are loaded only when they are first needed. They then stay
// for the life of the process.
#pragma once

namespace BSE {

class CLazyLibrary {
protected:
  // Both throw when the library or the symbol is not installed. The component is that of the trace.
  CLazyLibrary(const char* fileName, const char* component);
  void* Find(const char* name) const;

private:
  void* Require(void* found) const;

  const char* const m_component;
  void* const m_handle;
};

// A member of the same name as a function of the library.
#define BSE_LAZY_SYMBOL(name) decltype(&::name) const name = reinterpret_cast<decltype(&::name)>(Find(#name))

}  // namespace BSE
