#include "bse/file/file_cache.h"

#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <ctime>
#include <mutex>

#include "bse/file/file_stream.h"
#include "bse/system/hash.h"
#include "bse/system/trace.h"

namespace BSE {
namespace {

using CEntryDigest = std::array<unsigned char, SSHA1::DigestSize>;

constexpr size_t StampSize = 15;

bool IsOwn(const std::string& path) {
  struct stat status;
  if (lstat(path.c_str(), &status) != 0 || status.st_uid != geteuid()) return false;
  return S_ISLNK(status.st_mode) || !(status.st_mode & S_IWOTH);
}

bool IsPlainName(std::string_view name) {
  return !name.empty() && name != "." && name != ".." && name.find('/') == name.npos;
}

std::string MakeStamp() {
  const time_t now = time(nullptr);
  tm parts;
  char stamp[StampSize + 1] = {};
  strftime(stamp, sizeof stamp, "%Y%m%d%H%M%SZ", gmtime_r(&now, &parts));
  return stamp;
}

bool IsYoungEnough(const char* stamp, int64_t maxAge) {
  tm t = {};
  if (sscanf(stamp, "%04d%02d%02d%02d%02d%02dZ", &t.tm_year, &t.tm_mon, &t.tm_mday, &t.tm_hour, &t.tm_min, &t.tm_sec) !=
      6)
    return false;
  t.tm_year -= 1900;
  t.tm_mon -= 1;
  return std::abs(time(nullptr) - timegm(&t)) <= maxAge;
}

}  // namespace

std::vector<std::string> GetCacheRoots() {
  std::vector<std::string> roots;
  CFile folder;
  folder.SetToHomeDirectory();
  if (folder.HasPath()) roots.push_back(folder.GetPath() + std::string("/.quill-mark"));
  folder.SetToTempDirectory();
  if (folder.HasPath()) roots.push_back(folder.GetPath() + std::string("/quill-mark"));
  return roots;
}

std::string GetCacheFolder(std::string path, const char* name, bool create) {
  for (const std::string& step : {std::string(), std::string("/Caches"), std::string("/") + name}) {
    path += step;
    if (create) mkdir(path.c_str(), S_IRWXU);
    if (!IsOwn(path)) return {};
  }
  return path;
}

template <bool IsStamped>
CFileCache<IsStamped>::CFileCache(const char* name) : m_name(name ? name : "") {
  const std::vector<std::string> roots = GetCacheRoots();
  if (!roots.empty() && IsPlainName(m_name)) m_root = roots.front();
}

template <bool IsStamped>
std::string CFileCache<IsStamped>::GetEntryPath(const char* key) const {
  if (m_root.empty() || !key || !IsPlainName(key) || !CFile(m_root.c_str()).CreateParentDirectories()) return {};
  const std::string folder = GetCacheFolder(m_root, m_name.c_str(), true);
  return folder.empty() ? folder : folder + '/' + key;
}

template <bool IsStamped>
bool CFileCache<IsStamped>::Put(const char* key, const void* data, size_t length) {
  const std::string path = GetEntryPath(key), stamp = IsStamped ? MakeStamp() : "";
  CEntryDigest digest;
  if (path.empty() || !CHashSHA1().Compute(data, length, digest.data())) return false;

  const std::unique_lock lock(m_lock);
  const auto file = MakeObject<CFileStream>(path.c_str(), CFileStream::ForWriting);
  if (!file->IsValid()) {
    Trace("E", "File Cache", "Unable to add data to cache: %s", path.c_str());
    return false;
  }
  const auto write = [&](const void* bytes, size_t count) {
    return count == 0 || file->WriteAll(static_cast<const unsigned char*>(bytes), count);
  };
  return write(stamp.data(), stamp.size()) && write(digest.data(), digest.size()) && write(data, length) &&
         file->Close();
}

template <bool IsStamped>
CObjectPtr<CBufferStream> CFileCache<IsStamped>::Read(const char* key, const int64_t* maxAge) const {
  const std::string path = GetEntryPath(key);
  if (path.empty()) return nullptr;

  const std::shared_lock lock(m_lock);
  const auto file = MakeObject<CFileStream>(path.c_str(), CFileStream::ForReading);
  const auto read = [&](void* bytes, size_t count) {
    return file->ReadBlock(static_cast<unsigned char*>(bytes), count) == count;
  };
  char stamp[StampSize + 1] = {};
  CEntryDigest stored, actual;
  if (!file->IsValid() || (IsStamped && !read(stamp, StampSize)) || !read(stored.data(), stored.size())) return nullptr;
  if (maxAge && !IsYoungEnough(stamp, *maxAge)) return nullptr;
  const auto bytes = MakeObject<CBufferStream>();
  const bool isIntact =
      bytes->CopyFrom(file, CopyAll) && CHashSHA1().ComputeFromStream(bytes, actual.data()) && actual == stored;
  return isIntact && bytes->Rewind() ? bytes : nullptr;
}

template class CFileCache<true>;
template class CFileCache<false>;

}  // namespace BSE
