// Leads to a file as long as it is open. Held by what may outlive the file.
#pragma once

#include "bse/object.h"

namespace PDF {

class CFile;

class CFileLink final : public BSE::CObject {
public:
  explicit CFileLink(CFile* file) : m_file(file) {}
  CFile* m_file;  // null once the file has been closed
};

}  // namespace PDF
