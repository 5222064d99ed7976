// What a name stands for: an "http:" or "https:" address, or the files that a CFileFinder finds for it.
#pragma once

#include <optional>
#include <string>

#include "bse/file/file_finder.h"
#include "bse/net/http_client.h"
#include "bse/text/string.h"

namespace BSE {

class CFileOrURLFinder {
public:
  CFileOrURLFinder(const char* name, IErrorContext* context) {
    if (name && CURL::IsHttpURL(ToWide(name)))
      m_url = name;
    else
      m_files.emplace(CFile(name, context));
  }

  bool IsURL() const { return !m_files; }
  bool HasFile() const { return m_files ? m_files->HasFile() : !m_isAtEnd; }
  const char* GetName() const { return m_files ? m_files->GetFile().GetPath() : m_url.c_str(); }
  bool FindNext() {
    m_isAtEnd = true;
    return m_files && m_files->FindNext();
  }

private:
  std::optional<CFileFinder> m_files;
  std::string m_url;
  bool m_isAtEnd = false;
};

}  // namespace BSE
