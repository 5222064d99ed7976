// The segments in a JBIG2 file, or in a stream of a PDF file, which has no file header.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "bse/containers/array.h"
#include "bse/filters/jbig2/referred.h"

namespace BSE {
class IErrorContext;
}

namespace JBIG2 {

inline constexpr std::array<uint8_t, 8> FileSignature = {0x97, 'J', 'B', '2', 0x0D, 0x0A, 0x1A, 0x0A};

// Flags of the file header.
inline constexpr uint8_t SequentialFile = 1, UnknownPageCount = 2;

// What the data of every region begins with: size, place and combination operator.
inline constexpr size_t RegionInformationSize = 17;

// Each type of region is followed by two for immediate regions, which are drawn on the page: + 2 lossy, + 3 lossless.
enum class ESegmentType : uint8_t {
  SymbolDictionary = 0,
  TextRegion = 4,
  PatternDictionary = 16,
  HalftoneRegion = 20,
  GenericRegion = 36,
  LosslessGenericRegion = 39,
  RefinementRegion = 40,
  PageInformation = 48,
  EndOfPage = 49,
  EndOfStripe = 50,
  EndOfFile = 51,
  CodeTable = 53,
};

struct SSegment {
  uint32_t number = 0;
  ESegmentType type{};  // of all regions that of the intermediate one
  bool isImmediate = false;
  uint32_t page = 0;  // 0: for all pages
  std::vector<uint32_t> referred;
  std::span<const uint8_t> data;
  bool isCutOff = false;
  std::optional<uint32_t> rowCount;  // of a generic region that was written before its height was known

  std::optional<SReferred> result;  // once it has been decoded

  bool IsRegion() const;
};

// Segments that serve all pages keep their results, so a list that several images share is decoded once.
class CSegmentList {
public:
  // Damage is reported and ends the list.
  CSegmentList(BSE::CByteArray data, BSE::IErrorContext* errorContext);
  CSegmentList(const CSegmentList&) = delete;
  CSegmentList& operator=(const CSegmentList&) = delete;

  std::span<SSegment> GetSegments() { return m_segments; }
  size_t GetDataSize() const { return m_data.GetSize(); }

private:
  void ReadSequential(CSegmentReader& reader);
  void ReadRandomAccess(CSegmentReader& reader);

  BSE::CByteArray m_data;
  std::vector<SSegment> m_segments;
};

}  // namespace JBIG2
