// The encodings of composite fonts. A CMap turns codes of one or two bytes into CIDs; the character collection that is
// attached to it turns CIDs into Unicode. So the "code" of the IToUnicode operations is a CID here.
#pragma once

#include <memory>

#include "font/cmap/cjk_tables.h"
#include "font/encoding/encoding.h"

namespace PDF {

class CCMapEncoding : public CEncoding {
public:
  bool HasUnicode() const override;
  int GetUnicode(uint32_t cid, BSE::WChar* units, int capacity) const override;
  bool GetUnicodeTable(uint32_t* values, int count) const override;
  void GetUnicodeRanges(CUnicodeRangeBits& bits) const override;
  uint32_t GetCode(BSE::WChar unicode) const override;

  bool IsIdentity() const override;
  uint32_t GetCID1(uint32_t code) const override { return GetCID(OneByte, code); }
  uint32_t GetCID2(uint32_t code) const override { return GetCID(TwoBytes, code); }
  int GetCodeBytes(uint32_t cid, unsigned char (&bytes)[2]) const override;
  void SetOrdering(const char* name) override { m_collection = CCJKTables::FindCollection(name); }
  const char* GetOrdering() const override { return m_collection ? m_collection->ordering : "Identity"; }
  int GetCodeLength() const override;

  enum ECodeLength { OneByte, TwoBytes };
  // The CMap's own codes, without those of its parent.
  CCodeRanges GetCIDRanges(ECodeLength length) const { return m_cids[length]; }
  // The CMap that is asked for the codes which this one lacks; null for none.
  const CCMapEncoding* GetParent() const { return m_parent.get(); }

protected:
  CCMapEncoding() = default;
  int GetCollectionSize() const;

  CCodeRanges m_cids[2], m_notdefs[2];  // by ECodeLength
  std::unique_ptr<CCMapEncoding> m_parent;

private:
  uint32_t GetCID(ECodeLength length, uint32_t code) const;

  const SCharacterCollection* m_collection = nullptr;
};

// A CMap that is known by name.
class CStandardCMapEncoding : public CCMapEncoding {
public:
  // Identity-H for a null or unknown name.
  explicit CStandardCMapEncoding(const char* name);
  // The encoding of a CMap; null for a null or unknown name.
  static std::unique_ptr<CStandardCMapEncoding> Create(const char* name);

  const char* GetName() const override { return m_record.name; }
  int GetWMode() const override { return m_record.writingMode; }
  int GetCodeCount() const override;

private:
  const SPredefinedCMap& m_record;
};

// Parts of the Unicode tables and range bits that ranges of codes contribute.
void FillUnicodeTable(std::span<uint32_t> values, uint32_t first, uint32_t last, uint32_t firstValue);
void AddUnicodeRangeBits(CCodeRanges ranges, CUnicodeRangeBits& bits);
uint32_t GetFirstCodePoint(const BSE::WChar* text);

}  // namespace PDF
