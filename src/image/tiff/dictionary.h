// One image file directory (IFD) of a TIFF file: its entries, sorted by tag, and the link to the next one.
//
// Values that do not fit into an entry stay in the file and are fetched or written when they are asked for or set. The
// streams carry the file's byte order. A write that fails shows when the output is finished.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "bse/stream/buffered_stream.h"
#include "image/tiff/tags.h"

namespace BSE {
class CDate;
}

namespace TIFF {

using CInput = BSE::CBufferedInputStream;
using COutput = BSE::CBufferedOutputStream;

// Everything that an offset points to begins at an even one: pads the output and returns its position.
int64_t AlignOutput(COutput& output);
// Turns numbers of `size` bytes each into the other byte order.
void SwapBytes(std::span<unsigned char> numbers, size_t size);

class CDictionary {
public:
  // The getters return at most `most` values and no more than the file has room for. Asked for the wrong type they
  // report an error and return nothing.
  struct SEntry {
    std::vector<uint32_t> GetValues(CInput& input, size_t most = SIZE_MAX) const;       // signed ones extended
    std::vector<uint32_t> GetRationalPairs(CInput& input, size_t most) const;           // numerator, denominator, ...
    std::vector<double> GetRationals(CInput& input, size_t most) const;                 // 0 for a denominator of 0
    bool GetRational(CInput& input, uint32_t& numerator, uint32_t& denominator) const;  // the first; unreported
    double GetRationalValue(CInput& input) const;                                       // 0 for other types, unreported
    std::optional<std::string> GetString(CInput& input) const;                          // up to its first zero
    bool GetDate(CInput& input, BSE::CDate& date) const;

    // False for a type that holds no integers.
    bool SetValues(COutput& output, std::span<const uint32_t> values);
    void SetRationals(COutput& output, std::span<const double> values);  // sets the type too
    void SetRational(COutput& output, double number) { SetRationals(output, {&number, 1}); }

    int64_t GetByteCount() const;
    bool IsInline() const { return GetByteCount() <= 4; }

    ETag tag;
    EType type;
    uint32_t count = 1;
    // The one value; or several small ones, the first in the highest bits; or the offset of those that don't fit.
    uint32_t value = 0;
    BSE::IErrorContext* errorContext = nullptr;
  };

  explicit CDictionary(BSE::IErrorContext* errorContext) : m_errorContext(errorContext) {}

  // The link of the directory at the offset: 0 when it is the last, nothing when there is no directory.
  static std::optional<int64_t> ReadNextOffset(CInput& input, int64_t offset);

  bool Read(CInput& input, int64_t offset);
  // At the output's position. False when anything written to the output so far has not arrived.
  bool Write(COutput& output);
  // Takes over the entries of a page of another file, copies their values and its data as it is, and writes the
  // directory, which is then to be linked. Directories below the page stay behind, and a page number below 0 keeps the
  // page's own. False when something lies outside the input, and for compressed samples of several bytes, which can't
  // change their byte order undecoded.
  bool CopyPage(const CDictionary& source, COutput* output, CInput& input, int pageNumber,
                BSE::EByteOrder outputOrder = BSE::EByteOrder::LittleEndian);

  // Entries stay valid until the next one is added. Adding one replaces that with the same tag.
  const SEntry* Find(ETag tag) const;
  SEntry& AddEntry(ETag tag, EType type);
  std::span<const SEntry> GetEntries() const { return m_entries; }
  int GetCount() const { return static_cast<int>(m_entries.size()); }

  int64_t GetIFDOffset() const { return m_offset; }  // 0 until it is read or written
  int64_t GetNextIFDOffset() const { return m_nextOffset; }
  void SetNextIFDOffset(int64_t offset) { m_nextOffset = offset; }

private:
  void Sort();

  std::vector<SEntry> m_entries;
  BSE::IErrorContext* m_errorContext;
  int64_t m_offset = 0;
  int64_t m_nextOffset = 0;
};

}  // namespace TIFF
