// Reading of DICT data into the fields of a font record.
#include <cmath>
#include <cstdint>

#include "bse/trace.h"
#include "font/cff/dictionary.h"

namespace CFF {

namespace {

struct COperand {
  int32_t integer;
  double real;
};

int32_t ToInt(double value) {
  return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? int32_t(value) : value <= INT32_MIN ? INT32_MIN : 0;
}

class CDictParser {
public:
  CDictParser(CDictionary& font, bool& repaired) : m_font(font), m_repaired(repaired) {}

  bool Parse(FONT::CBytes data) {
    m_next = data.data();
    m_end = m_next + data.size();
    while (m_next != m_end) {
      const int b = *m_next++;
      if (b >= 22) {
        if (!ReadOperand(b)) return false;
        continue;
      }
      if (b == 12 && m_next == m_end) return Fail("Parser error");
      const int used = b == 12 ? Escape(*m_next++) : Operator(b);
      if (used > m_count) return Fail("Stack underflow");
      m_count -= used;
    }
    return true;
  }

private:
  static constexpr int MaxOperands = 48;
  static constexpr int Underflow = MaxOperands + 1;

  static bool Fail(const char* message) {
    BSE::Trace("E", "CFF", "%s", message);
    return false;
  }

  bool ReadOperand(int b) {
    if (m_count == MaxOperands) return Fail("Stack overflow");
    COperand& operand = m_stack[m_count++];
    if (b == 30) return ReadReal(operand);
    if (b < 28 || b == 31) {
      BSE::Trace("I", "CFF", "Operand not supported: %8d", b);
      return false;
    }
    const int more = b == 28 ? 2 : b == 29 || b == 255 ? 4 : b < 247 ? 0 : 1;
    if (m_end - m_next < more) return Fail("Parser error");
    const unsigned char* p = m_next;
    m_next += more;
    int32_t v;
    if (more == 4)
      v = int32_t(uint32_t(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3]);
    else if (b == 28)
      v = int16_t(p[0] << 8 | p[1]);
    else if (b < 247)
      v = b - 139;
    else if (b < 251)
      v = (b - 247) * 256 + p[0] + 108;
    else
      v = -(b - 251) * 256 - p[0] - 108;
    if (b == 255)
      operand = {v >> 16, v / 65536.0};
    else
      operand = {v, double(v)};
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
  int SetDeltas(FONT::CNumbers<N, T>& array, const char* key, bool pairs) {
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
      case 0:
        return Set(f.version);
      case 1:
        return Set(f.Notice);
      case 2:
        return Set(f.FullName);
      case 3:
        return Set(f.FamilyName);
      case 4:
        return Set(f.Weight);
      case 5:
        return SetReals(f.FontBBox);
      case 6:
        return SetDeltas(f.BlueValues, "BlueValues", true);
      case 7:
        return SetDeltas(f.OtherBlues, "OtherBlues", true);
      case 8:
        return SetDeltas(f.FamilyBlues, "FamilyBlues", true);
      case 9:
        return SetDeltas(f.FamilyOtherBlues, "FamilyOtherBlues", true);
      case 10:
        return Set(f.StdHW);
      case 11:
        return Set(f.StdVW);
      case 13:
        return Set(f.UniqueID);
      case 14:
        return SetXUID();
      case 15:
        return Set(f.charsetOffset);
      case 16:
        return Set(f.EncodingOffset);
      case 17:
        return Set(f.CharStringsOffset);
      case 18:
        if (m_count < 2) return Underflow;
        f.PrivateSize = Top(1).integer;
        f.PrivateOffset = Top().integer;
        return 2;
      case 19:
        return Set(f.SubrsOffset);
      case 20:
        return Set(f.defaultWidthX);
      default:
        return Set(f.nominalWidthX);  // 21
    }
  }

  int Escape(int op) {
    CDictionary& f = m_font;
    switch (op) {
      case 0:
        return Set(f.Copyright);
      case 1:
        return Set(f.isFixedPitch);
      case 2:
        return Set(f.ItalicAngle);
      case 3:
        return Set(f.UnderlinePosition);
      case 4:
        return Set(f.UnderlineThickness);
      case 5:
        return Set(f.PaintType);
      case 6:
        return Set(f.CharstringType);
      case 7:
        f.hasFontMatrix = true;
        return SetReals(f.FontMatrix);
      case 8:
        return Set(f.StrokeWidth);
      case 9:
        return Set(f.BlueScale);
      case 10:
        return Set(f.BlueShift);
      case 11:
        return Set(f.BlueFuzz);
      case 12:
        return SetDeltas(f.StemSnapH, "StemSnapH", false);
      case 13:
        return SetDeltas(f.StemSnapV, "StemSnapV", false);
      case 14:
        return Set(f.ForceBold);
      case 15:
        BSE::Trace("D", "CFF", "Ignore deprecated private DICT operator ForceBoldThreshhold (12 15).");
        return 1;
      case 16:
        BSE::Trace("D", "CFF", "Ignore deprecated private DICT operator lenIV (12 16).");
        return 1;
      case 17:
        return Set(f.LanguageGroup);
      case 18:
        return Set(f.ExpansionFactor);
      case 19:
        return Set(f.initialRandomSeed);
      case 20:
        return Set(f.SyntheticBase);
      case 21:
        return Set(f.PostScript);
      case 22:
        return Set(f.BaseFontName);
      case 23:
        return SetDeltas(f.BaseFontBlend, "BaseFontBlend", false);
      case 30:
        if (m_count < 3) return Underflow;
        f.Registry = uint16_t(Top(2).integer);
        f.Ordering = uint16_t(Top(1).integer);
        f.Supplement = Top().integer;
        return 3;
      case 31:
        return Set(f.CIDFontVersion);
      case 32:
        return Set(f.CIDFontRevision);
      case 33:
        return Set(f.CIDFontType);
      case 34:
        return Set(f.CIDCount);
      case 35:
        return Set(f.UIDBase);
      case 36:
        return Set(f.FDArrayOffset);
      case 37:
        return Set(f.FDSelectOffset);
      case 38:
        return Set(f.FontName);
      default:
        BSE::Trace("I", "CFF", "Dictionary operator not supported: 12 %8d", op);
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

bool CDictionary::ParseDict(FONT::CBytes data, bool& repaired) { return CDictParser(*this, repaired).Parse(data); }

}  // namespace CFF
