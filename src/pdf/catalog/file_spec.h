// The name of a file as a document writes it: a string, or a dictionary with a name for each platform.
//
// Such a name comes from outside. Nothing here opens it, and nobody may write to it.
#pragma once

#include "bse/text/string.h"
#include "pdf/object/object.h"

namespace PDF {

// Copied like a value. `key` is the entry to look at first; without it, or when it is absent, the first of "UF", "F",
// "DOS", "Mac" and "Unix" counts. What fails is traced and changes nothing.
class CFileSpec : public CObjectPtr {
public:
  CFileSpec(const CObjectPtr& object = nullptr) : CObjectPtr(object) {}
  CFileSpec(const BSE::WChar* name, const char* platform) { SetFileName(name, platform); }

  bool GetFileNameString(BSE::CWString& name, const char* key = nullptr) const;  // as it is written
  bool GetFileName(BSE::CWString& name, const char* key = nullptr) const;        // false for unknown file systems
  bool IsRelative(const char* key = nullptr) const;

  // A relative name becomes the one that it has when it is followed from the folder of the base.
  bool ResolveAgainstBase(const CFileSpec& base, const char* key);
  bool ResolveAllAgainstBase(const CFileSpec& base);

  // Takes a new dictionary. The platform is "URL", "UNIX", or null to go by the name.
  bool SetFileName(const BSE::WChar* name, const char* platform);

private:
  CObjectPtr FindName(const char* key) const;
};

inline bool IsURLFileSpec(const CObjectPtr& spec) { return EqualsName(spec["FS"], "URL"); }
inline const char* GetAFRelationship(const CObjectPtr& spec) { return spec["AFRelationship"]->GetName(); }
bool GetFileSpecDescription(const CObjectPtr& spec, BSE::CWString& description);  // always true; it may be empty

}  // namespace PDF
