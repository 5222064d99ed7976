/*
 * Lets a FILE of the C library serve as a stream of callbacks, with the FILE itself as the context
 * that each callback gets back. Results of stdio are turned into those of the interface.
 */
#include "api/file_stream_descriptor.h"

#include "bse/stream/stream.h"

namespace BSE {

namespace {

FILE* ToStdioFile(void* context) { return static_cast<FILE*>(context); }

int64_t GetStdioLength(void* context) {
  FILE* file = ToStdioFile(context);
  // Measuring means seeking to the end, so the position is noted first and restored; a pipe has
  // none and gives -1.
  const long position = std::ftell(file);
  if (position < 0 || std::fseek(file, 0, SEEK_END) != 0) return -1;
  const long length = std::ftell(file);
  return std::fseek(file, position, SEEK_SET) == 0 ? length : -1;
}

size_t ReadStdio(void* context, void* buffer, size_t count) {
  const size_t read = std::fread(buffer, 1, count, ToStdioFile(context));
  // A short count is a failure only if ferror says so; at the end of the file it stands.
  return read < count && std::ferror(ToStdioFile(context)) ? ReadError : read;
}

size_t WriteStdio(void* context, const void* buffer, size_t count) {
  // A partial write counts as failed altogether.
  return std::fwrite(buffer, 1, count, ToStdioFile(context)) == count ? count : SIZE_MAX;
}

void CloseStdio(void* context) { std::fclose(ToStdioFile(context)); }

}  // namespace

auto InitFileStreamDescriptor(VorluxStreamCallbacks* descriptor, FILE* file, bool takesOwnership) -> void (*)(void*) {
  *descriptor = {
      .getLength = GetStdioLength,
      .seek = [](void* context, int64_t to) -> int { return std::fseek(ToStdioFile(context), to, SEEK_SET) == 0; },
      .tell = [](void* context) -> int64_t { return std::ftell(ToStdioFile(context)); },
      .read = ReadStdio,
      .write = WriteStdio,
      .release = takesOwnership ? CloseStdio : nullptr,
      .context = file,
  };
  return descriptor->release;
}

}  // namespace BSE
