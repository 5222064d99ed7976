// Finds the objects of a file whose cross references can't be trusted, by reading it from end to end.
//
// A header is two numbers and "obj", however damaged its surroundings are. The data of streams, strings and comments
// may hold anything and are passed over, but none of them reaches beyond an "endobj".
#pragma once

#include <cstdint>
#include <vector>

#include "pdf/file/cross_reference_table.h"

namespace PDF {

class CScanner;

// Positions count from the start of the input, not from the header. Lists are in the order of the file.
struct SFoundObjects {
  explicit SFoundObjects(CFile* file) : table(file) {}

  CXRefTable table;               // the last header of each number
  std::vector<int64_t> trailers;  // behind the keyword
  // Objects in which the name of that type stands: likely, but not certainly, such objects.
  std::vector<int> objectStreams, xrefStreams, catalogs;
  bool hasUnreadStreams = false;  // of objects: nobody knows which
};

void SearchObjects(CScanner& scanner, SFoundObjects& found);

}  // namespace PDF
