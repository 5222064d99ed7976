/*
 * Reads, resolves and writes the names in PDF file specifications. Reading goes through FindName,
 * which picks the entry, and GetFileNameString, which insists on a string; GetFileName adds the
 * check of "FS" and decodes URLs. Resolving works on the names as they are written, and puts the
 * result back into the dictionary or points this object at a new string.
 */
#include "pdf/catalog/file_spec.h"

#include "bse/net/http_client.h"
#include "bse/system/trace.h"
#include "bse/text/path_text.h"
#include "bse/text/uri.h"
#include "pdf/document/embedded_file_stream.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

bool RefuseFileSpec(const char* reason) {
  BSE::Trace("E", "CFileSpec", "%s", reason);
  return false;
}

// Only "UF" can hold every character.
CObjectPtr MakeFileName(const BSE::WChar* name, std::string_view key) {
  const CTextString text(name);
  return MakeString(key == "UF" ? CString(text) : text.ToPdfDocEncoding());
}

}  // namespace

// A plain string is its own name, so the key matters for dictionaries only.
CObjectPtr CFileSpec::FindName(const char* key) const {
  if (!(*this)->IsDictionary()) return *this;
  const CObjectPtr wanted = key ? Get(key) : nullptr;
  return wanted ? wanted : FindPlatformEntry(*this);
}

bool CFileSpec::GetFileNameString(BSE::CWString& name, const char* key) const {
  const CObjectPtr string = FindName(key);
  if (!string->IsString())
    return RefuseFileSpec("CFileSpec::GetFileName() could not retrieve a valid string from object");
  name = GetText(string);
  return true;
}

bool CFileSpec::GetFileName(BSE::CWString& name, const char* key) const {
  // Read into a variable of its own, so that the caller's name stays unchanged when "FS" is
  // refused below.
  BSE::CWString written;
  if (!GetFileNameString(written, key)) return false;
  if (IsURLFileSpec(*this))
    written = BSE::Utf8ToWide(BSE::CURI(BSE::WideToUtf8(written.GetView())).GetText());
  else if (Get("FS")->IsName())
    return RefuseFileSpec(
        "CFileSpec::GetFileName() found \"FS\" entry that is !=\"URL\". This results in unknown behaviour.");
  name = std::move(written);
  return true;
}

bool CFileSpec::IsRelative(const char* key) const {
  const BSE::CWString name = GetText(FindName(key));
  return IsURLFileSpec(*this) ? name.Find(BSE::WChar(':')) == name.NotFound : BSE::PathIsRelative(name);
}

bool CFileSpec::ResolveAgainstBase(const CFileSpec& base, const char* key) {
  if (!IsRelative(key)) return true;
  BSE::CWString baseName, name;
  if (!base.GetFileNameString(baseName, key) || !GetFileNameString(name, key))
    return RefuseFileSpec("CFileSpec::ResolveAgainstBase() could not retrieve filename");
  if (!BSE::PathResolve(name, baseName))
    return RefuseFileSpec("CFileSpec::GetFileName() could not combine relative url with base");
  // Only this pointer changes: the string object that it came from stays as it was.
  if (!(*this)->IsDictionary()) {
    *this = MakeFileName(name, "UF");
    return true;
  }
  // The search cannot miss, since GetFileNameString has just found a name under one of these keys.
  if (!key) key = *std::ranges::find_if(PlatformKeys, [this](const char* known) -> bool { return Get(known); });
  (*this)->AddEntry(key, MakeFileName(name, key));
  return true;
}

bool CFileSpec::ResolveAllAgainstBase(const CFileSpec& base) {
  if (!(*this)->IsDictionary()) {
    ResolveAgainstBase(base, nullptr);
    return true;
  }
  for (const char* key : PlatformKeys)
    if (Get(key)) ResolveAgainstBase(base, key);
  // Comes after the loop, because IsRelative judges the names by the "FS" that they were written
  // with.
  if (IsURLFileSpec(base)) (*this)->AddEntry("FS", MakeName("URL"));
  return true;
}

bool CFileSpec::SetFileName(const BSE::WChar* name, const char* platform) {
  const std::string_view form = platform ? platform : name && BSE::CURL::IsHttpURL(name) ? "URL" : "";
  // Checked before anything is assigned, so a refused platform such as "DOS" leaves the old
  // object.
  if (platform && form != "URL" && form != "UNIX")
    return RefuseFileSpec("CFileSpec::SetFileName() was used with szPlatform != Unix in Unix Environment");
  *this = MakeDictionary({{"Type", MakeName("Filespec")}, {"FS", form == "URL" ? MakeName("URL") : nullptr}});
  if (form == "UNIX")
    AddEntries(*this, {{"Unix", MakeTextString(name)}});
  else
    AddEntries(*this, {{"UF", MakeFileName(name, "UF")}, {"F", MakeFileName(name, "F")}});
  return true;
}

bool GetFileSpecDescription(const CObjectPtr& spec, BSE::CWString& description) {
  description = GetText(spec["Desc"]);
  return true;
}

}  // namespace PDF
