// A shared library that is loaded while the program runs, and unloaded with this object.
#pragma once

#include "bse/object.h"
#include "bse/text/string.h"

namespace BSE {

class CDynamicLibrary : public CObject {
public:
  // A library that cannot be loaded leaves the object invalid; nothing is thrown.
  explicit CDynamicLibrary(const char* fileName);
  ~CDynamicLibrary() override { Close(); }
  CDynamicLibrary(const CDynamicLibrary&) = delete;
  CDynamicLibrary& operator=(const CDynamicLibrary&) = delete;

  bool IsValid() const override { return m_handle != nullptr; }
  const CWString& GetMessage() const { return m_message; }  // why loading failed

  void* GetSymbol(const char* name) const;  // null when the library has none of that name
  void Close();

private:
  void* m_handle;
  CWString m_message;
};

}  // namespace BSE
