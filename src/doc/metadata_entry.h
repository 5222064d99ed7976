// One named text of a document's or a page's metadata.
#pragma once

#include <cstdint>
#include <string>

namespace DOC {

class CMetadataEntry {
public:
  enum EKind : uint32_t {
    None = 0,  // what an extractor gives after the last entry
    Text = 1,
  };

  std::u16string key;
  EKind kind = None;
  std::u16string value;
};

}  // namespace DOC
