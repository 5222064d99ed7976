// Reading of DICT data into the fields of a font record.
#include <cmath>
#include <cstdint>

#include "bse/system/trace.h"
#include "font/cff/dictionary.h"
#include "font/cff/failure.h"
#include "font/cff/numbers.h"
#include "font/cff/operators.h"

namespace CFF {

namespace {

// Both readings of a number are kept, as only the operator that follows decides, by the type of
// its field, which one it takes.
struct SOperand {
  int32_t integer;
  double real;
};

// Decimal digits, a point, an exponent and a sign, each in half a byte.
class CRealNumber {
public:
  // False for the nibble that ends the number.
  bool Add(int nibble) {
    if (nibble <= 9) AddDigit(nibble);
    if (nibble == PointNibble) m_inFraction = true;
    if (nibble == MinusNibble) m_isNegative = true;
    if (nibble == ExponentNibble) m_exponentSign = 1;
    if (nibble == NegativeExponentNibble) m_exponentSign = -1;
    return nibble != EndNibble;
  }

  // The value is the mantissa times a power of ten that joins the shift and the written exponent.
  // 2.25 has mantissa 225 and shift -2; 1.5E3 has mantissa 15, shift -1 and exponent 3, which
  // makes 15 * 10^2. A negative power divides, since numbers like 0.01 have no exact double.
  SOperand GetValue() const {
    const int exponent = m_shift + m_exponentSign * m_exponent;
    const int64_t mantissa = m_isNegative ? -m_mantissa : m_mantissa;
    const double value = exponent < 0 ? mantissa / std::pow(10.0, -exponent) : mantissa * std::pow(10.0, exponent);
    return {ToInt(exponent ? value + 0.5 : value), value};
  }

private:
  void AddDigit(int digit) {
    constexpr int LargeExponent = 1000;
    if (m_exponentSign) {
      // Further digits are ignored once the exponent reaches 1000, so it stays below 10000 and
      // cannot overflow.
      if (m_exponent < LargeExponent) m_exponent = m_exponent * 10 + digit;
    } else if (m_mantissa < INT64_MAX / 10) {
      // The limit leaves room for one more digit in 64 bits. Each digit taken after the point
      // lowers the shift by one.
      m_mantissa = m_mantissa * 10 + digit;
      if (m_inFraction) --m_shift;
    } else if (!m_inFraction) {
      // A digit of the whole part that no longer fits is dropped but still counts as a power of
      // ten. Dropped decimals change nothing but precision.
      ++m_shift;
    }
  }

  int64_t m_mantissa = 0;
  int m_shift = 0;  // of the point against the mantissa's end
  int m_exponent = 0;
  int m_exponentSign = 0;  // 0 until the exponent begins
  bool m_isNegative = false, m_inFraction = false;
};

// Works as a stack machine: numbers pile up in m_stack until an operator takes them and empties
// it. After a failure the stack is emptied as well and reading goes on at the next unread byte, so
// that one bad entry need not cost the rest.
class CDictParser {
public:
  CDictParser(CDictionary& font, bool& repaired) : m_font(font), m_repaired(repaired) {}

  void Parse(FONT::CBytes data) {
    m_next = data.data();
    m_end = m_next + data.size();
    while (m_next != m_end) {
      const int first = *m_next++;
      // The one-byte operators end at NominalWidthX; greater bytes are tried as operands.
      if (first > Key::NominalWidthX ? ReadOperand(first) : ReadOperator(first)) continue;
      m_repaired = true;
      m_count = 0;
    }
  }

private:
  static constexpr int MaxOperands = 48;
  // Greater than m_count can ever be, so a setter that returns it fails the test in ReadOperator.
  static constexpr int Underflow = MaxOperands + 1;

  bool ReadOperator(int first) {
    if (first == EscapeByte && m_next == m_end) return Reject("Parser error");
    const int used = first == EscapeByte ? EscapedOperator(Escape(*m_next++)) : Operator(first);
    if (used > m_count) return Reject("Stack underflow");
    // Five operands before FontBBox, for example, fill it with the last four and count as
    // repaired.
    m_repaired |= used < m_count;  // other readers take the first operands, not the last
    m_count = 0;
    return true;
  }

  bool ReadOperand(int first) {
    if (first < ShortByte || (first > DictRealByte && first < FirstOperandByte)) {
      BSE::Trace("I", "CFF", "Operand not supported: %8d", first);
      return false;
    }
    SOperand operand;
    // The number is read even when the stack is full; otherwise its remaining bytes would be taken
    // for entries of their own.
    if (!(first == DictRealByte ? ReadReal(operand) : ReadInteger(first, operand))) return false;
    if (m_count == MaxOperands) return Reject("Stack overflow");
    m_stack[m_count++] = operand;
    return true;
  }

  bool ReadInteger(int first, SOperand& operand) {
    const int tail = GetOperandTail(first);
    if (m_end - m_next < tail) {
      // An operand cut off by the end of the data takes the remaining bytes with it, which ends
      // Parse.
      m_next = m_end;
      return Reject("Parser error");
    }
    const int32_t value = DecodeOperand(first, m_next);
    m_next += tail;
    // LongByte brings 16 bits before the point and 16 after it: 163840 is 2 as integer and 2.5 as
    // real.
    operand = first == LongByte ? SOperand{value >> 16, value / FixedOne} : SOperand{value, double(value)};
    return true;
  }

  bool ReadReal(SOperand& operand) {
    CRealNumber number;
    while (m_next != m_end) {
      const int byte = *m_next++;
      // When the high nibble ends the number, the low one is skipped as filler.
      if (number.Add(byte >> 4) && number.Add(byte & 15)) continue;
      operand = number.GetValue();
      return true;
    }
    return Reject("Parser error");
  }

  const SOperand& Top(int below = 0) const { return m_stack[m_count - 1 - below]; }

  // Operators with a fixed number of operands: take the topmost ones, in their order.
  template <class T>
  int Set(T& field) {
    // Without an operand the field keeps its earlier value.
    if (m_count < 1) return Underflow;
    if constexpr (std::is_same_v<T, double>)
      field = Top().real;
    else if constexpr (std::is_same_v<T, bool>)
      field = Top().integer != 0;
    else
      field = T(Top().integer);
    return 1;
  }
  template <int N>
  int SetReals(double (&fields)[N]) {
    if (m_count < N) return Underflow;
    // For the four numbers of FontBBox, i = 0 reads Top(3), the first of them.
    for (int i = 0; i < N; ++i) fields[i] = Top(N - 1 - i).real;
    return N;
  }

  // Arrays take all operands, each the difference from the one before.
  template <int N, class T>
  int SetDeltas(FONT::SNumbers<N, T>& array, const char* key, bool pairs) {
    // An empty array leaves the field as it was. For arrays of pairs that is accepted silently;
    // for the others it counts as repaired.
    if (!m_count) {
      if (!pairs) Drop("%s: Empty array.", key);
      return 0;
    }
    if (m_count > N) Drop("%s: Array overflow.", key);
    array.Clear();
    // The running sum restores absolute values: the operands -15 15 465 12 become -15, 0, 465,
    // 477.
    double sum = 0;
    for (int i = 0; i < m_count && i < N; ++i) {
      if constexpr (std::is_same_v<T, double>)
        sum += m_stack[i].real;
      else
        sum += m_stack[i].integer;
      array.Add(T(sum));
    }
    if (pairs && array.count % 2) {
      // Blue values are the two edges of zones, so a last one without a partner is removed.
      --array.count;
      Drop("Odd number of %s.", key);
    }
    // Operands beyond N count as taken too, as Drop has reported them already.
    return m_count;
  }
  void Drop(const char* message, const char* key) {
    m_repaired = true;
    BSE::Trace("I", "CFF", message, key);
  }

  // These two are tables. They answer how many operands the operator takes.
  // clang-format off
  int Operator(int op) {
    CDictionary& f = m_font;
    switch (op) {
      case Key::Version: return Set(f.version);
      case Key::Notice: return Set(f.Notice);
      case Key::FullName: return Set(f.FullName);
      case Key::FamilyName: return Set(f.FamilyName);
      case Key::Weight: return Set(f.Weight);
      case Key::FontBBox: return SetReals(f.FontBBox);
      case Key::BlueValues: return SetDeltas(f.BlueValues, "BlueValues", true);
      case Key::OtherBlues: return SetDeltas(f.OtherBlues, "OtherBlues", true);
      case Key::FamilyBlues: return SetDeltas(f.FamilyBlues, "FamilyBlues", true);
      case Key::FamilyOtherBlues: return SetDeltas(f.FamilyOtherBlues, "FamilyOtherBlues", true);
      case Key::StdHW: return Set(f.StdHW);
      case Key::StdVW: return Set(f.StdVW);
      case Key::UniqueID: return Set(f.UniqueID);
      case Key::XUID: return SetXUID();
      case Key::Charset: return Set(f.charsetOffset);
      case Key::Encoding: return Set(f.EncodingOffset);
      case Key::CharStrings: return Set(f.CharStringsOffset);
      case Key::Private: return SetPrivate();
      case Key::Subrs: return Set(f.SubrsOffset);
      case Key::DefaultWidthX: return Set(f.defaultWidthX);
      // The escape byte never gets here and the other one-byte operators are listed, so this is
      // NominalWidthX.
      default: return Set(f.nominalWidthX);
    }
  }

  int EscapedOperator(int op) {
    CDictionary& f = m_font;
    switch (op) {
      case Key::Copyright: return Set(f.Copyright);
      case Key::IsFixedPitch: return Set(f.isFixedPitch);
      case Key::ItalicAngle: return Set(f.ItalicAngle);
      case Key::UnderlinePosition: return Set(f.UnderlinePosition);
      case Key::UnderlineThickness: return Set(f.UnderlineThickness);
      case Key::PaintType: return Set(f.PaintType);
      case Key::CharstringType: return Set(f.CharstringType);
      case Key::FontMatrix: return SetFontMatrix();
      case Key::StrokeWidth: return Set(f.StrokeWidth);
      case Key::BlueScale: return Set(f.BlueScale);
      case Key::BlueShift: return Set(f.BlueShift);
      case Key::BlueFuzz: return Set(f.BlueFuzz);
      case Key::StemSnapH: return SetDeltas(f.StemSnapH, "StemSnapH", false);
      case Key::StemSnapV: return SetDeltas(f.StemSnapV, "StemSnapV", false);
      case Key::ForceBold: return Set(f.ForceBold);
      case Key::ForceBoldThreshold: return Ignore("ForceBoldThreshhold (12 15)");
      case Key::LenIV: return Ignore("lenIV (12 16)");
      case Key::LanguageGroup: return Set(f.LanguageGroup);
      case Key::ExpansionFactor: return Set(f.ExpansionFactor);
      case Key::InitialRandomSeed: return Set(f.initialRandomSeed);
      case Key::SyntheticBase: return Set(f.SyntheticBase);
      case Key::PostScript: return Set(f.PostScript);
      case Key::BaseFontName: return Set(f.BaseFontName);
      case Key::BaseFontBlend: return SetDeltas(f.BaseFontBlend, "BaseFontBlend", false);
      case Key::ROS: return SetCollection();
      case Key::CIDFontVersion: return Set(f.CIDFontVersion);
      case Key::CIDFontRevision: return Set(f.CIDFontRevision);
      case Key::CIDFontType: return Set(f.CIDFontType);
      case Key::CIDCount: return Set(f.CIDCount);
      case Key::UIDBase: return Set(f.UIDBase);
      case Key::FDArray: return Set(f.FDArrayOffset);
      case Key::FDSelect: return Set(f.FDSelectOffset);
      case Key::FontName: return Set(f.FontName);
      default:
        BSE::Trace("I", "CFF", "Dictionary operator not supported: 12 %8d", op & 0xFF);
        // Claiming all operands discards them without marking the data as repaired.
        return m_count;
    }
  }
  // clang-format on

  static int Ignore(const char* key) {
    BSE::Trace("D", "CFF", "Ignore deprecated private DICT operator %s.", key);
    return 1;
  }

  int SetPrivate() {
    if (m_count < 2) return Underflow;
    // The size comes first in the data, the offset last.
    m_font.PrivateSize = Top(1).integer;
    m_font.PrivateOffset = Top().integer;
    return 2;
  }

  int SetFontMatrix() {
    // The flag is set only when SetReals has enough operands to succeed, and a matrix read earlier
    // keeps it set.
    m_font.hasFontMatrix |= m_count >= std::ssize(m_font.FontMatrix);
    return SetReals(m_font.FontMatrix);
  }

  int SetCollection() {
    if (m_count < 3) return Underflow;
    m_font.Registry = uint16_t(Top(2).integer);
    m_font.Ordering = uint16_t(Top(1).integer);
    m_font.Supplement = Top().integer;
    return 3;
  }

  int SetXUID() {
    if (!m_count) Drop("%s: Empty array.", "XUID");
    if (m_count > m_font.XUID.Capacity) Drop("%s: Array overflow.", "XUID");
    m_font.XUID.Clear();
    // These numbers are stored as they stand, not summed up as in SetDeltas.
    for (int i = 0; i < m_count; ++i) m_font.XUID.Add(m_stack[i].integer);
    return m_count;
  }

  CDictionary& m_font;
  bool& m_repaired;
  const unsigned char* m_next = nullptr;
  const unsigned char* m_end = nullptr;
  SOperand m_stack[MaxOperands];
  int m_count = 0;
};

}  // namespace

// Fields whose operators are absent keep their values, so the defaults must be in place before.
// repaired is only ever set and not reset, so one flag can serve several DICTs if the caller
// starts it as false.
void CDictionary::ParseDict(FONT::CBytes data, bool& repaired) { CDictParser(*this, repaired).Parse(data); }

}  // namespace CFF
