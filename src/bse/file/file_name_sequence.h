// Numbered names like a given one: for "/out/page.png" and "-%u", "/out/page-1.png", "/out/page-2.png" and so on.
#pragma once

#include "bse/file/file.h"

namespace BSE {

class CFileNameSequence {
public:
  // The format is for printf and has one conversion, of the counter: d, u, x or X, with digits for a width. Its text
  // goes before the extension when that is to be kept, else to the end.
  CFileNameSequence(const CFile& model, const char* format, bool keepExtension, unsigned start);

  // The present name; the empty path when the format is none of that kind.
  const CFile& GetFile() const { return m_file; }
  void Next();

private:
  CFile m_stem, m_file;
  std::string m_format, m_extension;  // with its dot
  unsigned m_counter;
};

}  // namespace BSE
