// Reading of DICT data into the fields of a font record.
#include <cmath>
#include <cstdint>

#include "bse/trace.h"
#include "font/cff/dictionary.h"
#include "font/cff/numbers.h"
#include "font/cff/operators.h"

namespace CFF {

namespace {

struct COperand {
  int32_t integer;
  double real;
};

class CDictParser {
public:
  CDictParser(CDictionary& font, bool& repaired) : m_font(font), m_repaired(repaired) {}

  void Parse(FONT::CBytes data) {
    m_next = data.data();
    m_end = m_next + data.size();
    while (m_next != m_end) {
      const int first = *m_next++;
      if (first > Key::NominalWidthX ? ReadOperand(first) : ReadOperator(first)) continue;
      m_repaired = true;
      m_count = 0;
    }
  }

private:
  static constexpr int MaxOperands = 48;
  static constexpr int Underflow = MaxOperands + 1;

  static bool Fail(const char* message) {
    BSE::Trace("E", "CFF", "%s", message);
    return false;
  }

  bool ReadOperator(int first) {
    if (first == EscapeByte && m_next == m_end) return Fail("Parser error");
    const int used = first == EscapeByte ? EscapedOperator(Escape(*m_next++)) : Operator(first);
    if (used > m_count) return Fail("Stack underflow");
    m_repaired |= used < m_count;  // other readers take the first operands, not the last
    m_count = 0;
    return true;
  }

  bool ReadOperand(int first) {
    if (first < ShortByte || (first > DictRealByte && first < FirstOperandByte)) {
      BSE::Trace("I", "CFF", "Operand not supported: %8d", first);
      return false;
    }
    COperand operand;
    if (!(first == DictRealByte ? ReadReal(operand) : ReadInteger(first, operand))) return false;
    if (m_count == MaxOperands) return Fail("Stack overflow");
    m_stack[m_count++] = operand;
    return true;
  }

  bool ReadInteger(int first, COperand& operand) {
    const int tail = GetOperandTail(first);
    if (m_end - m_next < tail) {
      m_next = m_end;
      return Fail("Parser error");
    }
    const int32_t value = DecodeOperand(first, m_next);
    m_next += tail;
    operand = first == LongByte ? COperand{value >> 16, value / FixedOne} : COperand{value, double(value)};
    return true;
  }

  // Decimal digits, a point, an exponent and a sign, two in a byte.
  bool ReadReal(COperand& operand) {
    int64_t mantissa = 0;
    int adjustment = 0, exponent = 0;
    bool negative = false, inFraction = false, inExponent = false, negativeExponent = false;
    for (;;) {
      if (m_next == m_end) return Fail("Parser error");
      const int byte = *m_next++;
      for (int nibble : {byte >> 4, byte & 15}) {
        if (nibble == 0xF) {
          exponent = adjustment + (negativeExponent ? -exponent : exponent);
          if (negative) mantissa = -mantissa;
          const double value =
              exponent < 0 ? mantissa / std::pow(10.0, -exponent) : mantissa * std::pow(10.0, exponent);
          operand = {ToInt(exponent ? value + 0.5 : value), value};
          return true;
        }
        if (nibble == 0xA)
          inFraction = true;
        else if (nibble == 0xB || nibble == 0xC)
          inExponent = true, negativeExponent = nibble == 0xC;
        else if (nibble == 0xE)
          negative = true;
        else if (nibble > 9)
          continue;
        else if (inExponent)
          exponent = exponent < 1000 ? exponent * 10 + nibble : exponent;
        else if (mantissa > INT64_MAX / 10 - 1)
          adjustment += !inFraction;
        else
          mantissa = mantissa * 10 + nibble, adjustment -= inFraction;
      }
    }
  }

  const COperand& Top(int below = 0) const { return m_stack[m_count - 1 - below]; }

  // Operators with a fixed number of operands: take the topmost ones, in their order.
  template <class T>
  int Set(T& field) {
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
    for (int i = 0; i < N; ++i) fields[i] = Top(N - 1 - i).real;
    return N;
  }

  // Arrays take all operands, each the difference from the one before.
  template <int N, class T>
  int SetDeltas(FONT::SNumbers<N, T>& array, const char* key, bool pairs) {
    if (!m_count) {
      if (!pairs) Drop("%s: Empty array.", key);
      return 0;
    }
    if (m_count > N) Drop("%s: Array overflow.", key);
    array.Clear();
    double sum = 0;
    for (int i = 0; i < m_count && i < N; ++i) {
      if constexpr (std::is_same_v<T, double>)
        sum += m_stack[i].real;
      else
        sum += m_stack[i].integer;
      array.Add(T(sum));
    }
    if (pairs && array.count % 2) {
      --array.count;
      Drop("Odd number of %s.", key);
    }
    return m_count;
  }
  void Drop(const char* message, const char* key) {
    m_repaired = true;
    BSE::Trace("I", "CFF", message, key);
  }

  int Operator(int op) {
    CDictionary& f = m_font;
    switch (op) {
      case Key::Version:
        return Set(f.version);
      case Key::Notice:
        return Set(f.Notice);
      case Key::FullName:
        return Set(f.FullName);
      case Key::FamilyName:
        return Set(f.FamilyName);
      case Key::Weight:
        return Set(f.Weight);
      case Key::FontBBox:
        return SetReals(f.FontBBox);
      case Key::BlueValues:
        return SetDeltas(f.BlueValues, "BlueValues", true);
      case Key::OtherBlues:
        return SetDeltas(f.OtherBlues, "OtherBlues", true);
      case Key::FamilyBlues:
        return SetDeltas(f.FamilyBlues, "FamilyBlues", true);
      case Key::FamilyOtherBlues:
        return SetDeltas(f.FamilyOtherBlues, "FamilyOtherBlues", true);
      case Key::StdHW:
        return Set(f.StdHW);
      case Key::StdVW:
        return Set(f.StdVW);
      case Key::UniqueID:
        return Set(f.UniqueID);
      case Key::XUID:
        return SetXUID();
      case Key::Charset:
        return Set(f.charsetOffset);
      case Key::Encoding:
        return Set(f.EncodingOffset);
      case Key::CharStrings:
        return Set(f.CharStringsOffset);
      case Key::Private:
        if (m_count < 2) return Underflow;
        f.PrivateSize = Top(1).integer;
        f.PrivateOffset = Top().integer;
        return 2;
      case Key::Subrs:
        return Set(f.SubrsOffset);
      case Key::DefaultWidthX:
        return Set(f.defaultWidthX);
      default:
        return Set(f.nominalWidthX);
    }
  }

  int EscapedOperator(int op) {
    CDictionary& f = m_font;
    switch (op) {
      case Key::Copyright:
        return Set(f.Copyright);
      case Key::IsFixedPitch:
        return Set(f.isFixedPitch);
      case Key::ItalicAngle:
        return Set(f.ItalicAngle);
      case Key::UnderlinePosition:
        return Set(f.UnderlinePosition);
      case Key::UnderlineThickness:
        return Set(f.UnderlineThickness);
      case Key::PaintType:
        return Set(f.PaintType);
      case Key::CharstringType:
        return Set(f.CharstringType);
      case Key::FontMatrix:
        f.hasFontMatrix |= m_count >= int(std::size(f.FontMatrix));
        return SetReals(f.FontMatrix);
      case Key::StrokeWidth:
        return Set(f.StrokeWidth);
      case Key::BlueScale:
        return Set(f.BlueScale);
      case Key::BlueShift:
        return Set(f.BlueShift);
      case Key::BlueFuzz:
        return Set(f.BlueFuzz);
      case Key::StemSnapH:
        return SetDeltas(f.StemSnapH, "StemSnapH", false);
      case Key::StemSnapV:
        return SetDeltas(f.StemSnapV, "StemSnapV", false);
      case Key::ForceBold:
        return Set(f.ForceBold);
      case Key::ForceBoldThreshold:
        BSE::Trace("D", "CFF", "Ignore deprecated private DICT operator ForceBoldThreshhold (12 15).");
        return 1;
      case Key::LenIV:
        BSE::Trace("D", "CFF", "Ignore deprecated private DICT operator lenIV (12 16).");
        return 1;
      case Key::LanguageGroup:
        return Set(f.LanguageGroup);
      case Key::ExpansionFactor:
        return Set(f.ExpansionFactor);
      case Key::InitialRandomSeed:
        return Set(f.initialRandomSeed);
      case Key::SyntheticBase:
        return Set(f.SyntheticBase);
      case Key::PostScript:
        return Set(f.PostScript);
      case Key::BaseFontName:
        return Set(f.BaseFontName);
      case Key::BaseFontBlend:
        return SetDeltas(f.BaseFontBlend, "BaseFontBlend", false);
      case Key::ROS:
        if (m_count < 3) return Underflow;
        f.Registry = uint16_t(Top(2).integer);
        f.Ordering = uint16_t(Top(1).integer);
        f.Supplement = Top().integer;
        return 3;
      case Key::CIDFontVersion:
        return Set(f.CIDFontVersion);
      case Key::CIDFontRevision:
        return Set(f.CIDFontRevision);
      case Key::CIDFontType:
        return Set(f.CIDFontType);
      case Key::CIDCount:
        return Set(f.CIDCount);
      case Key::UIDBase:
        return Set(f.UIDBase);
      case Key::FDArray:
        return Set(f.FDArrayOffset);
      case Key::FDSelect:
        return Set(f.FDSelectOffset);
      case Key::FontName:
        return Set(f.FontName);
      default:
        BSE::Trace("I", "CFF", "Dictionary operator not supported: 12 %8d", op & 0xFF);
        return m_count;
    }
  }

  int SetXUID() {
    if (!m_count) Drop("%s: Empty array.", "XUID");
    if (m_count > m_font.XUID.Capacity) Drop("%s: Array overflow.", "XUID");
    m_font.XUID.Clear();
    for (int i = 0; i < m_count; ++i) m_font.XUID.Add(m_stack[i].integer);
    return m_count;
  }

  CDictionary& m_font;
  bool& m_repaired;
  const unsigned char* m_next = nullptr;
  const unsigned char* m_end = nullptr;
  COperand m_stack[MaxOperands];
  int m_count = 0;
};

}  // namespace

void CDictionary::ParseDict(FONT::CBytes data, bool& repaired) { CDictParser(*this, repaired).Parse(data); }

}  // namespace CFF
