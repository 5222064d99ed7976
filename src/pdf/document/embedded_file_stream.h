// Finding the data of a file that is carried inside a document.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

// The keys under which the names and the data of a file may stand, the best one first.
inline constexpr char PlatformKeys[][5] = {"UF", "F", "DOS", "Mac", "Unix"};

inline CObjectPtr FindPlatformEntry(const CObjectPtr& dictionary) {
  for (const char* key : PlatformKeys)
    if (CObjectPtr value = dictionary[key]) return value;
  return nullptr;
}

// Of a file specification: under this key or, without one, under the best that it has. Null when there is none.
inline CObjectPtr GetEmbeddedFileStream(const CObjectPtr& spec, const char* key = nullptr) {
  return key ? spec["EF"][key] : FindPlatformEntry(spec["EF"]);
}

}  // namespace PDF
