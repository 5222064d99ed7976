// Windows bitmap files with one image, and their bare form without the file header (which is only written).
//
// Rows are stored from the bottom up, so they are collected in bands, each of which is written to its place. Only an
// output that can't seek makes the whole image one band.
#pragma once

#include "image/codec/codec.h"

namespace DOC {
class CCMS;
}

namespace PDF {

class CCodecBMP : public CCodec {
public:
  enum EForm { FileForm, BareForm };

  CCodecBMP(BSE::IErrorContext* errorContext, EForm form);
  ~CCodecBMP() override;

  const char* GetFormatName() const override { return m_form == FileForm ? "BMP" : "DIB"; }

private:
  enum EStorage : uint32_t { Plain, RunsOfBytes, RunsOfNibbles, BitFields };
  static constexpr uint32_t FileHeaderSize = 14, InfoHeaderSize = 40, V4HeaderSize = 108;
  static constexpr double InchesPerMetre = 39.37007874015748;
  static constexpr std::array<uint32_t, 4> ByteMasks = {0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000};

  // How the file holds the pixels.
  struct SLayout {
    int bitCount = 0;
    uint32_t storage = Plain;
    uint32_t tableEntries = 0;
    std::array<uint32_t, 4> masks{};  // red, green, blue, opacity
    bool isTopDown = false;
    int64_t start = 0;  // of the pixels
  };

  int64_t GetFileRowSize() const { return (int64_t(m_width) * m_layout.bitCount + 31) / 32 * 4; }

  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override;
  bool OnAdjustLevels() override { return AutoLevelsIfGray(); }
  bool ReadHeader(BSE::CBufferedInputStream& input);
  bool DescribePixels();
  void ReadColorTable(BSE::CBufferedInputStream& input);
  void ReadRows(BSE::CBufferedInputStream& input);
  void UnpackFields(const unsigned char* from, unsigned char* to) const;
  void ReadRuns(BSE::CBufferedInputStream& input);

  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override { return true; }
  bool ChooseLayout();
  bool PrepareInkConversion();
  bool WriteHeader();
  void WriteColorTable();
  void PackIndexes(const unsigned char* from, unsigned char* to) const;
  void PackColors(const unsigned char* from, unsigned char* to);

  EForm m_form;
  SLayout m_layout;
  std::vector<unsigned char> m_pixels;  // in the file's order of rows: the image when reading, a band when writing
  std::vector<unsigned char> m_row;
  std::unique_ptr<DOC::CCMS> m_colorManagement;  // made for the first page of inks
};

}  // namespace PDF
