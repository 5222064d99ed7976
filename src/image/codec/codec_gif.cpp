/*
 * Reads and writes GIF through m_gif, which holds the stream, the decoded canvas and the state of
 * the encoder, and is reset before either use. For reading, ReadHeader always starts at the
 * beginning of the file, so a page can be read again. For writing, an opaque page is encoded row
 * by row, while one with a transparent index is gathered in the canvas and encoded in OnEndPage.
 * OnClose completes a written file with comment and trailer.
 */
#include "image/codec/codec_gif.h"

#include "bse/maker.h"
#include "bse/stream/buffered_stream.h"

namespace PDF {

bool CCodecGIF::OnIsFormat(BSE::IStream* stream) {
  GIF::GifHandle gif;
  gif.stream = stream;
  return GifProbeHeader(gif) == GIF::GifSuccess;
}

bool CCodecGIF::OnOpen(BSE::IStream*) {
  m_pageCount = 1;
  return ReadHeader();
}

bool CCodecGIF::ReadHeader() {
  m_gif = {};
  if (!m_input->Rewind()) return false;
  m_gif.stream = new BSE::CBufferedInputStream(m_input);
  return GifReadHeader(m_gif) == GIF::GifSuccess;
}

// Of damaged pixel data, what could be decoded is kept.
bool CCodecGIF::OnReadPage(int) {
  ClearImage();
  if (!ReadHeader()) return false;
  GIF::EGifSeparator separator;
  while ((separator = GifReadSeparator(m_gif)) == GIF::GifExtension) GifReadExtension(m_gif);
  if (separator != GIF::GifImage) return false;
  // The result is not looked at; whether there is a canvas decides below.
  GifReadImage(m_gif);
  m_width = m_gif.width;
  m_height = m_gif.height;
  m_resolutionX = m_resolutionY = m_defaultResolution;
  m_bitsPerComponent = 8;
  m_components = 1;
  m_palette = GifGetColorMap(m_gif);
  m_paletteSize = m_palette.size() / 3;
  m_colorSpace = m_palette.empty() ? Gray : Palette;
  m_transparentIndex = m_gif.transparentIndex;
  return !m_gif.canvas.empty() && SetRowSize();
}

bool CCodecGIF::WriteExtension(GIF::EGifLabel label) {
  return GifWriteSeparator(m_gif, GIF::GifExtension) == GIF::GifSuccess &&
         GifWriteExtension(m_gif, label) == GIF::GifSuccess;
}

bool CCodecGIF::OnBeginPage() {
  constexpr int Entries = 256;
  if (m_pageCount != 0 || (m_colorSpace != Gray && m_colorSpace != Palette)) return false;
  if (m_bitsPerComponent != 8 || m_components != 1) return false;
  m_gif = {};
  m_gif.stream = m_output.Get();
  GifSetWidth(m_gif, m_width);
  GifSetHeight(m_gif, m_height);
  GifSetTransparent(m_gif, m_transparentIndex);
  GIF::GifColorMap table = m_palette;
  if (m_palette.empty())
    for (int gray = 0; gray < Entries; ++gray) table.insert(table.end(), 3, gray);
  GifSetColorMap(m_gif, m_bitsPerComponent, std::move(table));
  // GifBeginImage is left out for a page with transparency. The encoder then stays unset, by which
  // OnWriteLine and OnEndPage tell the two ways apart.
  return GifWriteHeader(m_gif, true) == GIF::GifSuccess && WriteExtension(GIF::GifGraphicControl) &&
         GifWriteSeparator(m_gif, GIF::GifImage) == GIF::GifSuccess &&
         (m_transparentIndex >= 0 || GifBeginImage(m_gif) == GIF::GifSuccess);
}

// A page with transparency is collected, since its borders are cut off.
bool CCodecGIF::OnWriteLine(int, const unsigned char* bytes) {
  if (m_gif.encoder) return GifWriteRow(m_gif, bytes) == GIF::GifSuccess;
  m_gif.canvas.insert(m_gif.canvas.end(), bytes, bytes + m_width);
  return true;
}

bool CCodecGIF::OnEndPage() {
  if (m_gif.encoder) return GifEndImage(m_gif) == GIF::GifSuccess;
  return GifSetImage(m_gif, std::move(m_gif.canvas)) == GIF::GifSuccess && GifWriteImage(m_gif) == GIF::GifSuccess;
}

bool CCodecGIF::OnClose() {
  GifSetComment(m_gif, MakerAddress);
  // After reading, or without a finished page, there is nothing to complete.
  const bool needsEnd = m_output && m_pageCount > 0;
  const bool isComplete =
      !needsEnd || (WriteExtension(GIF::GifComment) && GifWriteSeparator(m_gif, GIF::GifTrailer) == GIF::GifSuccess);
  m_gif = {};
  return isComplete;
}

}  // namespace PDF
