// Copies JPEG data into a TIFF file, without its application and comment segments, and notes what the directory has to
// say about it.
#pragma once

#include <array>
#include <vector>

#include "image/samples/jpeg_segments.h"
#include "image/tiff/image.h"

namespace TIFF {

class CJPEGCopier {
public:
  static constexpr unsigned TableCount = 4;

  struct SComponent {
    uint32_t id;
    uint32_t across, down;  // sampling factors
    uint32_t quantizationTable, dcTable, acTable;
  };

  // Reads the input from its position. Without an output only the findings are filled in, and no offsets. False when
  // the input can't be read or names a table that can't exist; failed writes show when the output is finished.
  bool Copy(COutput* output, BSE::IStream& input);

  // The findings. Offsets are those in the output.
  SBlock whole{};              // from SOI to EOI
  std::vector<SBlock> strips;  // the entropy-coded data between the markers
  std::vector<SComponent> components;
  std::array<uint32_t, TableCount> quantizationTables{}, dcTables{}, acTables{};  // where their values begin
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t precision = 0;
  uint32_t restartInterval = 0;
  int colorTransform = 0;  // 0 none or unknown, 1 YCbCr, 2 YCCK

private:
  bool Note(const DCT::SSegment& segment, uint32_t payloadOffset);
  bool NoteFrame(const DCT::SSegment& segment);
  bool NoteScan(const DCT::SSegment& segment);
  bool NoteTables(const DCT::SSegment& segment, uint32_t payloadOffset);
};

}  // namespace TIFF
