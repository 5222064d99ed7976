// Pictures into and out of image files in memory, for tests.
#pragma once

#include <optional>
#include <ostream>

#include "bse/filters/filter_test_tools.h"
#include "image/codec/codec.h"

namespace PDF {

using BSE::Bytes;
using BSE::FromHex;

struct SPicture {
  bool operator==(const SPicture&) const = default;
  // Rows begin on whole bytes, so the bits are rounded up: 3 pixels of 1 bit take 1 byte. The cast
  // comes first to keep the product from overflowing an int, since a damaged file may give large
  // sizes.
  size_t GetRowSize() const { return (size_t(width) * components * bits + 7) / 8; }

  int width = 0, height = 0;
  CCodec::EColorSpace colorSpace = CCodec::Gray;
  int components = 1, bits = 8;
  Bytes samples = {};
  Bytes palette = {};
  int transparentIndex = -1;
};

inline std::ostream& operator<<(std::ostream& out, const SPicture& picture) {
  // The sizes go out before std::hex takes effect and the samples after it, cut to 48 bytes so
  // that the message of a failed comparison stays readable.
  out << picture.width << " x " << picture.height << ", space " << picture.colorSpace << ", " << picture.components
      << " x " << picture.bits << " bits, palette of " << picture.palette.size() / 3 << ":" << std::hex;
  for (unsigned char byte : picture.samples.substr(0, 48)) out << ' ' << int(byte);
  return out << std::dec;
}

// Runs and noise. The width fills whole bytes at any depth.
inline SPicture MakePicture(CCodec::EColorSpace colorSpace, int components, int bits, int width = 40, int height = 9) {
  SPicture picture{width, height, colorSpace, components, bits};
  picture.samples = BSE::MakeSample(picture.GetRowSize() * height);
  // Three bytes for each of the 2^bits possible indexes, 48 in all for 4 bits, so no sample points
  // beyond the palette.
  if (colorSpace == CCodec::Palette) picture.palette = BSE::MakeSample(3 << bits, 7);
  return picture;
}

// The settings have to be made before BeginPage, which may refuse them. The results of WriteLine
// are not checked, because a refused row leaves the page incomplete and EndPage fails then.
inline bool WritePage(CCodec& codec, const SPicture& picture, int compression = CCodec::None, int quality = 100) {
  codec.SetWidth(picture.width);
  codec.SetHeight(picture.height);
  codec.SetColorSpace(picture.colorSpace);
  codec.SetComponents(picture.components);
  codec.SetBitsPerComponent(picture.bits);
  codec.SetPalette({picture.palette.begin(), picture.palette.end()});
  codec.SetPaletteSize(picture.palette.size() / 3);
  codec.SetTransparentIndex(picture.transparentIndex);
  codec.SetResolutionX(300);
  codec.SetResolutionY(150);
  codec.SetCompression(compression);
  codec.SetQuality(quality);
  if (!codec.BeginPage()) return false;
  for (int y = 0; y < picture.height; ++y)
    codec.WriteLine(y, reinterpret_cast<const unsigned char*>(&picture.samples[y * picture.GetRowSize()]));
  return codec.EndPage();
}

// The file that write(codec) makes; empty when that or closing fails.
template <class Write>
Bytes MakeFile(const char* name, Write&& write) {
  // This pointer keeps the stream alive until it is read, which has to wait for Close, as a codec
  // may write until then. The name must belong to a known format, since the codec is used without
  // a test for null.
  const BSE::CObjectPtr<BSE::IStream> file = new BSE::CMemoryStream;
  const std::unique_ptr<CCodec> codec = CCodec::CreateForOutput(nullptr, name);
  return codec->Create(file) && write(*codec) && codec->Close() && file->Rewind() ? BSE::ReadAll(*file) : Bytes();
}

inline Bytes WriteFile(const char* name, const SPicture& picture, int compression = CCodec::None) {
  return MakeFile(name, [&](CCodec& codec) { return WritePage(codec, picture, compression); });
}

// Null when the file can't be opened.
inline std::unique_ptr<CCodec> OpenFile(const Bytes& file) {
  const BSE::CObjectPtr<BSE::IStream> stream = BSE::MakeStream(file);
  // No name is passed, so the codec is chosen by what the stream holds.
  std::unique_ptr<CCodec> codec = CCodec::CreateForInput(nullptr, stream);
  return codec && codec->Open(stream) ? std::move(codec) : nullptr;
}

// Null when the page can't be read.
inline std::unique_ptr<CCodec> OpenPage(const Bytes& file, int page = 1) {
  std::unique_ptr<CCodec> codec = OpenFile(file);
  return codec && codec->ReadPage(page) ? std::move(codec) : nullptr;
}

// An empty picture when the page can't be read; its samples end before a row that can't.
inline SPicture ReadFile(const Bytes& file, int page = 1) {
  const std::unique_ptr<CCodec> codec = OpenPage(file, page);
  if (!codec) return {};
  SPicture picture{codec->GetWidth(), codec->GetHeight(), codec->GetColorSpace(), codec->GetComponents(),
                   codec->GetBitsPerComponent()};
  picture.palette.assign(codec->GetPalette().begin(), codec->GetPalette().end());
  picture.transparentIndex = codec->GetTransparentIndex();
  // The size is that of the rows the codec delivers, which may differ from the rows that were
  // written.
  std::vector<unsigned char> row(codec->GetBytesPerRow());
  for (int y = 0; y < picture.height && codec->ReadLine(y, row.data()); ++y)
    picture.samples.append(row.begin(), row.end());
  return picture;
}

}  // namespace PDF
