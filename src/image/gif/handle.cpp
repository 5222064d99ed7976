// Making a handle, and describing what is to be written with it.
#include <algorithm>
#include <new>

#include "bse/stream/filter_base.h"
#include "image/gif/gif.h"
#include "image/gif/syntax.h"

namespace GIF {

namespace {

class CCallbackStream : public BSE::CFilter {
public:
  CCallbackStream(void* user, FGifRead read, FGifWrite write)
      : CFilter(nullptr, nullptr), m_user(user), m_read(read), m_write(write) {}

  bool IsValid() const override { return true; }
  int64_t GetLength() override { return -1; }
  size_t GetBufferSize() override { return BSE::AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override { return m_read ? m_read(m_user, buffer, count) : 0; }
  size_t Write(const unsigned char* buffer, size_t count) override {
    return m_write ? m_write(m_user, buffer, count) : 0;
  }

private:
  void* m_user;
  FGifRead m_read;
  FGifWrite m_write;
};

size_t GifFileRead(void* file, unsigned char* buffer, size_t count) {
  return std::fread(buffer, 1, count, static_cast<FILE*>(file));
}

size_t GifFileWrite(void* file, const unsigned char* buffer, size_t count) {
  return std::fwrite(buffer, 1, count, static_cast<FILE*>(file));
}

// One pixel when there are none.
SGifRect FindOpaquePixels(const GifHandle& gif) {
  int left = gif.width, top = gif.height, right = 0, bottom = 0;
  for (int y = 0; y < gif.height; ++y) {
    for (int x = 0; x < gif.width; ++x) {
      if (gif.canvas[size_t(y) * gif.width + x] == gif.transparentIndex) continue;
      left = std::min(left, x);
      right = std::max(right, x + 1);
      top = std::min(top, y);
      bottom = y + 1;
    }
  }
  return right > 0 ? SGifRect{left, top, right - left, bottom - top} : SGifRect{0, 0, 1, 1};
}

}  // namespace

EGifStatus GifCreate(GifHandle** gif) {
  *gif = new (std::nothrow) GifHandle;
  if (!*gif) GifPrintStatus(GifOutOfMemory);
  return *gif ? GifSuccess : GifOutOfMemory;
}

void GifDestroy(GifHandle* gif) {
  if (!gif) GifPrintStatus(GifInvalidHandle);
  delete gif;
}

EGifStatus GifSetCallbacks(GifHandle& gif, void* user, FGifRead read, FGifWrite write) {
  gif.stream = new CCallbackStream(user, read, write);
  return GifSetStatus(gif, GifSuccess);
}

EGifStatus GifSetFile(GifHandle& gif, FILE* file) { return GifSetCallbacks(gif, file, GifFileRead, GifFileWrite); }

void GifSetWidth(GifHandle& gif, int width) {
  gif.width = gif.image.width = width;
  gif.image.left = 0;
}

void GifSetHeight(GifHandle& gif, int height) {
  gif.height = gif.image.height = height;
  gif.image.top = 0;
}

void GifSetComment(GifHandle& gif, std::string_view text) { gif.comment = text.substr(0, LongestComment); }

void GifSetColorMap(GifHandle& gif, int bits, GifColorMap table) {
  table.resize(size_t(3) << std::clamp(bits, 1, 8));
  gif.codeBits = std::clamp(bits, 1, 8);
  gif.localTable.clear();
  if (!gif.isHeaderWritten)
    gif.globalTable = std::move(table);
  else if (std::ranges::mismatch(table, gif.globalTable).in1 != table.end())
    gif.localTable = std::move(table);
}

EGifStatus GifSetImage(GifHandle& gif, std::vector<unsigned char> canvas) {
  if (canvas.empty() || canvas.size() != size_t(gif.width) * gif.height) return GifSetStatus(gif, GifInvalidDescriptor);
  gif.canvas = std::move(canvas);
  gif.disposal = RestoreBackground;
  const bool isCut = gif.transparentIndex >= 0 && gif.localTable.empty();
  gif.image = isCut ? FindOpaquePixels(gif) : SGifRect{0, 0, gif.width, gif.height};
  return GifSetStatus(gif, GifSuccess);
}

}  // namespace GIF
