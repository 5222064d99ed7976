// A table of a TrueType or OpenType font: its bytes with a big-endian cursor.
//
// Bytes read from a font file are referred to in place until they are changed. Derived classes decode them into fields
// (Parse) and build them from the fields (Serialize); a table whose fields are to reach the file is marked by emptying
// its bytes, and the font's writer then serialises it.
#pragma once

#include <cstdint>

#include "bse/big_endian.h"
#include "font/base/font_data.h"

namespace TTF {

class CTTF;

// Tables and glyphs begin at multiples of 4.
constexpr uint64_t Align(uint64_t length) { return (length + 3) & ~uint64_t(3); }

// Traces what is wrong with a font as an error. Always false.
bool Reject(const char* message);

class CTable {
public:
  CTable() = default;
  CTable(const CTable&) = delete;
  CTable& operator=(const CTable&) = delete;
  virtual ~CTable() = default;

  // Serialize and Parse return false when there is nothing to do, as raw tables always do.
  virtual bool Serialize(CTTF* font) { return false; }
  virtual bool Parse(CTTF* font) { return false; }

  uint32_t GetLength() const { return m_length; }
  const unsigned char* GetData() const { return m_data; }
  FONT::CBytes GetBytes() const { return {m_data, m_length}; }
  FONT::CFontData Share() const;     // the bytes, kept alive and unchanged whatever becomes of the table
  unsigned char* GetWritableData();  // the bytes as the table's own

  // Keeps the bytes up to the new length and adds zeros; 0 frees them. The cursor stays.
  void SetLength(uint32_t length);
  void Clear() {
    SetLength(0);
    position = 0;
  }
  void MarkChanged() { SetLength(0); }       // the writer builds the table anew from its fields
  void Refer(const FONT::CFontData& bytes);  // uses the bytes in place

  // Reading past the end gives zeros and one trace; the cursor is spent until it is set again.
  uint8_t GetByte() { return position < m_length ? m_data[position++] : ReadPastEnd(); }
  uint16_t ReadUInt16() {
    if (uint64_t(position) + 2 > m_length) return ReadUInt16Slowly();
    position += 2;
    return BSE::GetUInt16(m_data + position - 2);
  }
  int16_t ReadInt16() { return int16_t(ReadUInt16()); }
  uint32_t ReadUInt32() {
    uint32_t high = ReadUInt16();
    return high << 16 | ReadUInt16();
  }

  // Writing never grows the table: bytes past its length are dropped.
  void PutByte(uint8_t byte);
  void WriteUInt16(uint16_t value) {
    PutByte(uint8_t(value >> 8));
    PutByte(uint8_t(value));
  }
  void WriteUInt32(uint32_t value) {
    WriteUInt16(uint16_t(value >> 16));
    WriteUInt16(uint16_t(value));
  }

  // Sum of the table's big-endian words, the last one filled up with zeros.
  uint32_t CalcChecksum() const;

  static constexpr uint32_t Spent = 0xFFFFFFFF;
  uint32_t position = 0;

private:
  uint8_t ReadPastEnd();
  uint16_t ReadUInt16Slowly() {
    uint16_t high = GetByte();
    return uint16_t(high << 8 | GetByte());
  }

  const unsigned char* m_data = nullptr;
  uint32_t m_length = 0;
  uint32_t m_capacity = 0;  // of the own buffer; 0 while the bytes belong to the font file
  struct SFree {
    void operator()(void* p) const;
  };
  std::unique_ptr<unsigned char, SFree> m_own;
  FONT::CFontData m_shared;
};

}  // namespace TTF
