// A CMap that a file spells out in a stream. Later entries replace earlier ones; codes of more than two bytes are left
// out.
#pragma once

#include <string>
#include <string_view>

#include "font/cmap/cmap_encoding.h"

namespace PDF {

class CCMapScanner;

class CEmbeddedCMapEncoding : public CCMapEncoding {
public:
  // Reads the stream and the CMaps that it builds on. It attaches no character collection: the font knows which.
  explicit CEmbeddedCMapEncoding(CObject& stream) : CEmbeddedCMapEncoding(stream, 1) {}
  // A CMap without codes, to be filled by the two functions below.
  CEmbeddedCMapEncoding(const char* name, int writingMode, const char* ordering);
  // A CMap with ready ranges, of one-byte and of two-byte codes.
  CEmbeddedCMapEncoding(const char* name, const CCodeRanges (&cids)[2], const CCodeRanges (&notdefs)[2],
                        int writingMode, const char* ordering);
  CEmbeddedCMapEncoding(const CEmbeddedCMapEncoding&) = delete;

  void AddCIDRange(ECodeLength length, const SCodeRange& range);
  // All codes of the range get its one value, unless they have a CID of their own.
  void AddNotdefRange(ECodeLength length, const SCodeRange& range);
  // Adding ranges whose codes are given as texts such as "<8140>". `high` is null for a single code.
  void AddCIDRange(const char* low, const char* high, uint16_t cid);
  void AddNotdefRange(const char* low, const char* high, uint16_t cid);

  const char* GetName() const override { return m_name.c_str(); }
  int GetWMode() const override { return m_writingMode; }
  uint32_t GetCID1(uint32_t code) const override;
  int GetCodeCount() const override;

  double GetVersion() const { return m_version; }
  // What the stream says of its character collection.
  const std::string& GetRegistry() const { return m_registry; }
  const std::string& GetDeclaredOrdering() const { return m_ordering; }
  int GetSupplement() const { return m_supplement; }

private:
  enum EBlock { CIDChars, CIDRanges, NotdefRanges };

  CEmbeddedCMapEncoding(CObject& stream, int depth);
  void Read(CObject& stream);
  void ReadKey(CCMapScanner& scanner, std::string_view key);
  void ReadBlock(CCMapScanner& scanner, EBlock block, CObject& stream);
  void UseCMap(const std::string& name, CObject& stream);

  CRangeArray m_ownCIDs[2];
  std::vector<SCodeRange> m_ownNotdefs[2];
  std::string m_name = "Unknown", m_registry, m_ordering;
  double m_version = 1;
  int m_writingMode = 0, m_supplement = 0;
};

// Packs the digits of a text such as "<8140>" into units, four to each; those left over at the end make a smaller
// number. Answers how many bytes they stand for, at most `capacity`.
int ParseHexText(const char* text, uint16_t* units, int capacity);

}  // namespace PDF
