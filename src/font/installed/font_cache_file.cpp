/*
 * Stores the faces of a font folder in a file and loads them from it again. The constructor
 * derives the file's name from the format and the folder's path, and a digest from the list of
 * font files. Write puts the digest ahead of the faces; Read gives faces only if the header, the
 * digest, the change time and every record pass, and otherwise nothing at all. SWriter and CReader
 * mirror each other field by field, so a change to one needs the same change to the other and a
 * new version number.
 */
#include "font/installed/font_cache_file.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <climits>
#include <cstddef>
#include <cstdio>
#include <string_view>

#include "bse/byte_reader.h"
#include "bse/file/file_cache.h"
#include "bse/file/file_stream.h"
#include "bse/system/hash.h"
#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "font/base/text_bytes.h"
#include "font/installed/font_folder.h"

namespace PDF {

namespace {

constexpr uint8_t Version = 7;
constexpr uint32_t RecordSize = 72;
// The characteristics are written as raw memory, so the format depends on their size and on the
// byte order.
static_assert(sizeof(CFontCharacteristics) == RecordSize && std::endian::native == std::endian::little);

struct SWriter {
  template <class T>
  void Put(const T& value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
  }
  // The length, then the units with their terminator unless there are none.
  template <class T>
  void PutText(std::basic_string_view<T> text) {
    // The text "abc" takes 8 bytes: 4 for the length, which leaves out the terminator, then 3
    // letters and the 0. An empty text takes just the 4.
    Put(uint32_t(text.size()));
    if (text.empty()) return;
    bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(T));
    Put(T(0));
  }
  void PutFace(const CInstalledFont& face) {
    Put<CFontCharacteristics>(face);
    PutText(std::string_view(face.Path));
    for (const BSE::CWString* text : {&face.Family, &face.Style, &face.Name}) PutText(text->GetView());
    Put(uint32_t(face.Aliases.size()));
    for (const BSE::CWString& alias : face.Aliases) PutText(alias.GetView());
  }

  std::string bytes;
};

// Once the bytes have run out, everything reads as empty or 0.
class CReader {
public:
  explicit CReader(FONT::CBytes bytes) : m_bytes(bytes) {}

  bool HasFailed() const { return m_hasInvalidFlag || m_bytes.HasOverrun(); }
  // A failure counts as the end, so a loop over the faces stops there.
  bool IsAtEnd() const { return HasFailed() || m_bytes.GetLeft() == 0; }

  std::string_view Take(uint64_t size) {
    const FONT::CBytes taken = m_bytes.TakeBytes(size);
    return HasFailed() ? std::string_view() : FONT::ToText(taken);
  }
  template <class T>
  T Get() {
    T value{};
    // A failed Take copies nothing, and the value stays 0.
    Take(sizeof(T)).copy(reinterpret_cast<char*>(&value), sizeof(T));
    return value;
  }
  CInstalledFontPtr GetFace() {
    auto face = BSE::MakeObject<CInstalledFont>();
    const std::string_view record = Take(RecordSize);
    if (HasFailed()) return face;
    // The bytes from IsBold to the end of the record are all taken as flags. A bool holding
    // anything but 0 or 1 would be undefined behaviour, so such a record fails before it is copied
    // into the face.
    m_hasInvalidFlag = !std::ranges::all_of(record.substr(offsetof(CFontCharacteristics, IsBold)),
                                            [](uint8_t flag) { return flag <= 1; });
    if (!HasFailed()) memcpy(static_cast<CFontCharacteristics*>(face.Get()), record.data(), RecordSize);
    face->Path = TakeText(1);
    for (BSE::CWString* text : {&face->Family, &face->Style, &face->Name}) *text = GetWideText();
    // A count that is far too large ends the loop as soon as the bytes run out.
    for (uint32_t count = Get<uint32_t>(); count > 0 && !HasFailed(); --count) face->Aliases.push_back(GetWideText());
    return face;
  }

private:
  std::string_view TakeText(uint64_t unitSize) {
    // The product is formed in 64 bits: a length of 4294967295 with units of 2 bytes gives
    // 8589934590, where 32 bits would wrap to a smaller size.
    const std::string_view text = Take(Get<uint32_t>() * unitSize);
    if (!text.empty()) Take(unitSize);
    return text;
  }
  BSE::CWString GetWideText() {
    const std::string_view bytes = TakeText(sizeof(BSE::WChar));  // at any address
    const size_t length = bytes.size() / sizeof(BSE::WChar);
    BSE::CWString text(length);
    bytes.copy(reinterpret_cast<char*>(text.GetData()), bytes.size());
    text.GetData()[length] = 0;
    text.SetLength(length);
    return text;
  }

  BSE::CByteReader m_bytes;
  bool m_hasInvalidFlag = false;
};

std::string GetSha1(const std::string& bytes) {
  std::string digest(BSE::SSHA1::DigestSize, 0);
  BSE::Sha1(bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(digest.data()));
  return digest;
}

constexpr char CacheName[] = "Installed Fonts";

// The bytes go to a temporary file in the same folder, which is then renamed over the old one.
// Whoever opens the path finds the old file or the new one, never one half written.
bool ReplaceFile(const std::string& folder, const std::string& path, const std::string& bytes) {
  char temporary[PATH_MAX];
  const int descriptor = BSE::CreateTempFile(temporary, sizeof(temporary), folder.c_str(), "new");
  if (descriptor < 0) return false;
  const auto file = BSE::MakeObject<BSE::CFileStream>(descriptor, BSE::CFileStream::ForWriting, true);
  const bool isWritten = file->WriteAll(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  // Close stands first so that it runs even after a failed write, and its own failure also keeps
  // the old file in place.
  if (file->Close() && isWritten && rename(temporary, path.c_str()) == 0) return true;
  BSE::Trace("E", FontCollectionTrace, "Error writing to font cache.");
  unlink(temporary);
  return false;
}

std::nullopt_t Refuse(const char* level, const char* reason) {
  BSE::Trace(level, FontCollectionTrace, reason);
  return std::nullopt;
}

}  // namespace

CFontCacheFile::CFontCacheFile(const CFontFolder& folder) : m_folder(folder) {
  SWriter name;
  name.Put(uint32_t(Version));
  name.Put(uint64_t(RecordSize));
  // The version and the record size are part of the name, so programs with different formats use
  // different files.
  m_name = BSE::ToHex(FONT::ToBytes(GetSha1(name.bytes + folder.GetPath()))) + ".dat";
  SWriter list;
  for (const std::string& path : folder.GetFiles()) {
    // The length before each path keeps the lists "ab", "c" and "a", "bc" from giving the same
    // digest.
    list.Put(uint32_t(path.size()));
    list.bytes += path;
  }
  m_digest = GetSha1(list.bytes);
}

std::optional<std::vector<CInstalledFontPtr>> CFontCacheFile::Read() const {
  for (const std::string& root : BSE::GetCacheRoots()) {
    const std::string folder = BSE::GetCacheFolder(root, CacheName, false);
    if (folder.empty()) continue;
    if (auto faces = Read(folder + '/' + m_name)) return faces;
    if (access(folder.c_str(), W_OK) == 0) break;  // it will be written anew here
  }
  return std::nullopt;
}

std::optional<std::vector<CInstalledFontPtr>> CFontCacheFile::Read(const std::string& path) const {
  const clock_t start = clock();
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  BSE::Trace("D", FontCollectionTrace, "Reading font cache from file %s ...", path.c_str());
  const FONT::CFontData file = FONT::CFontData::Map(path.c_str());
  CReader reader(file.GetBytes());
  if (reader.Get<uint8_t>() != Version) return Refuse("E", "Font cache has incompatible version.");
  if (reader.Get<uint32_t>() != RecordSize)
    return Refuse("E", "Font cache has incompatible size of font characteristics structure.");
  if (reader.Get<uint32_t>() != m_digest.size()) return Refuse("E", "Font cache has incompatible digest length.");
  if (reader.Take(m_digest.size()) != m_digest) return Refuse("I", "Font cache is outdated (different digest).");
  // The digest covers only the paths, so a font file replaced under its old name shows up only by
  // its time.
  if (m_folder.GetChangeTime() > ToNanoseconds(status.st_mtim))
    return Refuse("I", "Font cache is outdated (a font file is newer).");
  const uint32_t count = reader.Get<uint32_t>();
  if (reader.HasFailed()) return Refuse("E", "Error reading from font cache.");

  std::vector<CInstalledFontPtr> faces;
  // Reads to the end of the file instead of up to `count`, so that missing and surplus faces both
  // show in the comparison after the loop.
  while (!reader.IsAtEnd()) {
    faces.push_back(reader.GetFace());
    // The search relies on GetFiles being sorted. A face whose path isn't in the folder's list
    // makes the whole file refused.
    if (!reader.HasFailed() && !std::ranges::binary_search(m_folder.GetFiles(), faces.back()->Path))
      return Refuse("E", "Error reading from font cache.");
  }
  if (reader.HasFailed() || faces.size() != count) return Refuse("E", "Invalid number of fonts in cache.");
  BSE::Trace("D", FontCollectionTrace, "Loaded %d fonts from cache: %f sec\n", int(count),
             double(clock() - start) / CLOCKS_PER_SEC);
  return faces;
}

void CFontCacheFile::Write(const std::vector<CInstalledFontPtr>& faces) const {
  SWriter file;
  file.Put(Version);
  file.Put(RecordSize);
  file.Put(uint32_t(m_digest.size()));
  file.bytes += m_digest;
  file.Put(uint32_t(faces.size()));
  for (const CInstalledFontPtr& face : faces) file.PutFace(*face);

  for (const std::string& root : BSE::GetCacheRoots()) {
    const std::string folder = BSE::GetCacheFolder(root, CacheName, true),
                      path = (folder.empty() ? root : folder) + '/' + m_name;
    BSE::Trace("D", FontCollectionTrace, "Creating font cache %s ...", path.c_str());
    // The first root that takes the file ends the loop. Without a cache folder, `path` serves only
    // the messages.
    if (!folder.empty() && ReplaceFile(folder, path, file.bytes))
      return BSE::Trace("D", FontCollectionTrace, "Successfully created font cache %s", path.c_str());
    BSE::Trace("E", FontCollectionTrace, "Error creating font cache %s.", path.c_str());
  }
}

}  // namespace PDF
