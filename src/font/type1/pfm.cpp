/*
 * Lays a CPFM out as the bytes of a PFM file and takes it back from them. The visiting functions
 * hold one order of the fields for both ways: SFieldWriter appends the numbers to a string,
 * SFieldReader fills them from the file. Writing builds the texts and widths first, because the
 * header that stands before them needs their offsets. Reading begins with the header and then
 * jumps to offsets found there.
 */
#include "font/type1/pfm.h"

#include <algorithm>

#include "bse/stream/stream.h"

namespace PFM {

namespace {

// The header takes 147 bytes and the 26 text metrics of two bytes take 52, so the texts begin at
// 147 + 52 = 199. A field added to either visit moves this.
constexpr int TextsOffset = 199;

// The fields in the order of the file, each group with the bytes of its numbers.
void VisitHeader(CPFM& m, auto& visit) {
  visit(2, m.dfVersion);
  visit(4, m.dfSize);
  visit(m.notice);
  visit(2, m.dfType, m.dfPoints, m.dfVertRes, m.dfHorizRes, m.dfAscent, m.dfInternalLeading, m.dfExternalLeading);
  visit(1, m.dfItalic, m.dfUnderline, m.dfStrikeOut);
  visit(2, m.dfWeight);
  visit(1, m.dfCharSet);
  visit(2, m.dfPixWidth, m.dfPixHeight);
  visit(1, m.dfPitchAndFamily);
  visit(2, m.dfAvgWidth, m.dfMaxWidth);
  visit(1, m.dfFirstChar, m.dfLastChar, m.dfDefaultChar, m.dfBreakChar);
  visit(2, m.dfWidthBytes);
  visit(4, m.dfDevice, m.dfFace, m.dfBitsPointer, m.dfBitsOffset);
  visit(2, m.dfSizeFields);
  visit(4, m.dfExtMetricsOffset, m.dfExtentTable, m.dfOriginTable, m.dfPairKernTable, m.dfTrackKernTable,
        m.dfDriverInfo, m.dfReserved);
}

void VisitTextMetrics(CPFM& m, auto& visit) {
  visit(2, m.etmSize, m.etmPointSize, m.etmOrientation, m.etmMasterHeight, m.etmMinScale, m.etmMaxScale,
        m.etmMasterUnits, m.etmCapHeight, m.etmXHeight, m.etmLowerCaseAscent, m.etmLowerCaseDescent, m.etmSlant,
        m.etmSuperScript, m.etmSubScript, m.etmSuperScriptSize, m.etmSubScriptSize, m.etmUnderlineOffset,
        m.etmUnderlineWidth, m.etmDoubleUpperUnderlineOffset, m.etmDoubleLowerUnderlineOffset,
        m.etmDoubleUpperUnderlineWidth, m.etmDoubleLowerUnderlineWidth, m.etmStrikeOutOffset, m.etmStrikeOutWidth,
        m.etmKernPairs, m.etmKernTracks);
}

void VisitWidths(CPFM& m, auto& visit) {
  // The codes stay inside the 256 widths whatever the file says. From 32 to 255 there are 224
  // widths, or 448 bytes; with a last code of -1 none is visited.
  for (int code = std::max(m.dfFirstChar, 0); code <= std::min<int>(m.dfLastChar, UINT8_MAX); ++code)
    visit(2, m.widths[code]);
}

struct SFieldWriter {
  void operator()(int size, const auto&... fields) {
    // Low byte first: 300 in two bytes gives 2C 01.
    for (int32_t field : {fields...})
      for (int i = 0; i < size; ++i) bytes += char(field >> 8 * i);
  }
  void operator()(const unsigned char (&text)[60]) { bytes.append(std::begin(text), std::end(text)); }

  std::string bytes;
};

struct SFieldReader {
  void operator()(int size, auto&... fields) { ((fields = ReadNumber(size)), ...); }
  void operator()(unsigned char (&text)[60]) {
    for (unsigned char& byte : text) byte = uint8_t(ReadNumber(1));
  }
  int32_t ReadNumber(int size) {
    // The position moves on even when too few bytes are left, so numbers read on from there are
    // missing too.
    position += size;
    if (position > bytes.size()) return -1;
    uint32_t value = 0;
    for (int i = 1; i <= size; ++i) value = value << 8 | bytes[position - i];
    return int32_t(value);
  }
  std::string ReadText(size_t maxLength) {
    std::string text;
    // Reads up to the zero even when only the start is kept, so that the next text begins at the
    // right place.
    for (int byte; (byte = ReadNumber(1)) > 0;)
      if (text.size() < maxLength) text += char(byte);
    return text;
  }

  FONT::CBytes bytes;
  size_t position = 0;
};

std::string Cut(const std::string& text, size_t maxLength) {
  return text.substr(0, std::min(text.find('\0'), maxLength));
}

}  // namespace

bool CPFM::Write(BSE::IStream* stream) {
  if (!BSE::IsValidStream(stream)) return false;
  SFieldWriter tail;
  const auto addText = [&](const std::string& text, size_t maxLength) {
    // Taken before the text is added: "PostScript" and its zero put the face name at 199 + 11 =
    // 210.
    const size_t start = TextsOffset + tail.bytes.size();
    tail.bytes += Cut(text, maxLength) + '\0';
    return int32_t(start);
  };
  dfDevice = addText(deviceName, MaxDeviceLength);
  dfFace = addText(faceName, MaxNameLength);
  dfDriverInfo = addText(driverInfo, MaxNameLength);
  dfExtentTable = int32_t(TextsOffset + tail.bytes.size());
  VisitWidths(*this, tail);
  dfSize = int32_t(TextsOffset + tail.bytes.size());

  SFieldWriter file;
  VisitHeader(*this, file);
  VisitTextMetrics(*this, file);
  file.bytes += tail.bytes;
  return stream->WriteAll(reinterpret_cast<const unsigned char*>(file.bytes.data()), file.bytes.size());
}

bool CPFM::Read(BSE::IStream* stream) {
  if (!BSE::IsValidStream(stream) || !stream->Rewind()) return false;
  const FONT::CFontData file = FONT::CFontData::Read(stream);
  SFieldReader reader{file.GetBytes()};
  VisitHeader(*this, reader);
  // The cast turns a missing offset, -1, into 4294967295, far behind the file. With its sign
  // extended to 64 bits it would wrap round to the start at the next addition.
  reader.position = uint32_t(dfExtMetricsOffset);
  VisitTextMetrics(*this, reader);
  etmKernPairs = etmKernTracks = 0;
  reader.position = uint32_t(dfDevice);
  deviceName = reader.ReadText(MaxDeviceLength);
  faceName = reader.ReadText(MaxNameLength);
  driverInfo = reader.ReadText(MaxNameLength);
  reader.position = uint32_t(dfExtentTable);
  VisitWidths(*this, reader);
  return true;
}

}  // namespace PFM
