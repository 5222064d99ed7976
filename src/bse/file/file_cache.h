// Named blocks of bytes, kept as files of the user from one run to the next, and handed back only when they are intact.
#pragma once

#include <shared_mutex>
#include <string>
#include <vector>

#include "bse/stream/memory_stream.h"

namespace BSE {

// Where caches may lie, the better place first: ".quill-mark" in the home directory, "quill-mark" in the temporary one.
std::vector<std::string> GetCacheRoots();

// The folder of a cache below a root; empty when it is missing. What somebody else could have put there does not count:
// it is empty too when the folder is not the user's own.
std::string GetCacheFolder(std::string root, const char* name, bool create);

// An entry is a file: the time of its making (if stamped), the SHA-1 digest of the bytes, and the bytes. None is ever
// removed. Threads may share a cache; what another process has written halfway counts as damaged.
template <bool IsStamped>
class CFileCache {
public:
  // Nothing is made on the disk yet. The name, like a key, must be the plain name of a file; nothing works with others.
  explicit CFileCache(const char* name);

  // The bytes, at their start; null when they are missing or damaged, or older than `maxAge` seconds.
  CObjectPtr<CBufferStream> Get(const char* key) const { return Read(key, nullptr); }
  CObjectPtr<CBufferStream> Get(const char* key, const int64_t* maxAge) const requires IsStamped {
    return Read(key, maxAge);
  }

  // False unless all of it was written.
  bool Put(const char* key, const void* data, size_t length);

private:
  std::string GetEntryPath(const char* key) const;  // empty when there is no place for it
  CObjectPtr<CBufferStream> Read(const char* key, const int64_t* maxAge) const;

  std::string m_root, m_name;
  mutable std::shared_mutex m_lock;
};

}  // namespace BSE
