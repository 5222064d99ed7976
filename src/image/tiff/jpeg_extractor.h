// Puts the JPEG data of an old-style image (compression 6) together: its tables, perhaps a header and its entropy-coded
// data lie in different places of the file.
#pragma once

#include <vector>

#include "image/tiff/image.h"

namespace TIFF {

class CJPEGExtractor {
public:
  // What a scan has met.
  enum EFinding : unsigned {
    HasStart = 0x01,
    HasEnd = 0x02,
    HasHuffmanFrame = 0x04,
    HasQuantizationTables = 0x08,
    HasHuffmanTables = 0x10,
    HasRestartInterval = 0x20,
    HasScan = 0x40,
    HasDamage = 0x80,  // an empty table, interval or scan header, or half a marker at the end
    HasArithmeticFrame = 0x100,
    Complete = HasStart | HasHuffmanFrame | HasQuantizationTables | HasHuffmanTables | HasScan,
  };

  // Looks at the markers in a range of any stream. Answers the position behind the last one; 0, with no findings, when
  // the range does not begin like JPEG data.
  static int64_t ScanJPEG(BSE::IStream* input, int64_t offset, int64_t length, unsigned& findings);

  explicit CJPEGExtractor(const CImage* image) : m_image(*image) {}

  // Complete JPEG data, or null when tables are missing or the image has several tiles.
  CImage::CStreamPtr GetStream();

private:
  // The tables of one kind, of which components may share one.
  struct STables {
    unsigned GetId(size_t component) const { return ids[std::min(component, ids.size() - 1)]; }

    std::vector<uint32_t> offsets;  // by id
    std::vector<unsigned> ids;      // by component
  };

  unsigned Scan(const SBlock& block) const;
  SBlock GetHeaderBlock() const;
  STables FindTables(ETag tag) const;
  std::vector<unsigned char> ReadBytes(uint32_t offset, size_t count) const;
  SSubsampling GetSubsampling() const;
  uint32_t GetRestartInterval() const;
  bool WriteHeader(COutput& output) const;
  void WriteFrame(COutput& output, const STables& quantization) const;
  void WriteHuffmanTables(COutput& output, const STables& dc, const STables& ac) const;
  void WriteScanHeader(COutput& output, const STables& dc, const STables& ac) const;
  bool WriteBlocks(COutput& output) const;

  const CImage& m_image;
};

}  // namespace TIFF
