// The streams of a page's array of contents, read as one with a space between them. Each is open only during its turn:
// there may be many thousands, and an open one holds buffers and a decoder.
#pragma once

#include "bse/stream/compound_stream.h"
#include "pdf/object/met_objects.h"
#include "pdf/object/object.h"

namespace PDF {

class CJoinedContents final : public BSE::CCompoundStream {
public:
  explicit CJoinedContents(const CObjectPtr& array);

  bool IsValid() const override { return true; }
  bool IsSeekable() override { return false; }

private:
  void AddParts(const CObjectPtr& array, CMetObjects& entered, int depth);
};

}  // namespace PDF
