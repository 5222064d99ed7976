// How the bytes of a string choose glyphs, and which text they mean. Nothing here decodes: these are descriptions from
// which the same encoding can be made in another document.
#pragma once

#include <span>
#include <string>

#include "bse/stream/stream.h"
#include "doc/font_description.h"
#include "doc/resource.h"

namespace DOC {

class ISimpleEncoding : public virtual IResource {};

class IPredefinedSimpleEncoding : public ISimpleEncoding {
public:
  enum EKind : int { MacRoman = 0, MacExpert = 1, WinAnsi = 2 };

  virtual int GetKind() const = 0;
};

class IDifferenceEncoding : public ISimpleEncoding {
public:
  static constexpr size_t CodeCount = 256;

  // Null when the differences are those to the font's own encoding.
  virtual BSE::CObjectPtr<IPredefinedSimpleEncoding> GetBaseEncoding() const = 0;
  // Sets the glyph names of the codes that differ from the base and leaves the others alone. The names live as long as
  // the encoding.
  virtual void GetDifferences(std::span<const char*, CodeCount> names) const = 0;
};

class ICmapEncoding : public virtual IResource {
public:
  virtual void GetName(std::string& name) const = 0;
  virtual void GetCidSystemInfo(CCidSystemInfo& info) const = 0;
};

// One that every reader knows by its name.
class IStandardCmapEncoding : public ICmapEncoding {};

class ICustomCmapEncoding : public ICmapEncoding {
public:
  virtual BSE::CObjectPtr<ICmapEncoding> GetUseCMap() const = 0;  // the one it builds on, or null
  virtual BSE::CObjectPtr<BSE::IStream> GetStream() const = 0;
  virtual bool GetWMode() const = 0;  // true for vertical writing
};

class IToUnicode : public virtual IResource {
public:
  virtual std::string GetName() const { return {}; }           // of one that every reader knows, which has no stream
  virtual BSE::CObjectPtr<IToUnicode> GetUseCMap() const = 0;  // the one it builds on, or null
  virtual BSE::CObjectPtr<BSE::IStream> GetStream() const = 0;
};

}  // namespace DOC
