#include "bse/text/date.h"

#include <cstdio>
#include <cstdlib>

#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "bse/text/string.h"

namespace BSE {

int CDate::DaysInMonth(int month, int year) {
  constexpr int Days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (month < 1 || month > 12) return 0;
  bool leap = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
  return Days[month - 1] + (month == 2 && leap);
}

int CDate::GetLocalOffset(const int64_t* time, int64_t* local) {
  time_t instant = time ? *time : ::time(nullptr);
  tm parts{};
  int offset = localtime_r(&instant, &parts) ? int(parts.tm_gmtoff) : 0;
  if (local) *local = instant + offset;
  return offset;
}

bool CDate::Set(int16_t aYear, int16_t aMonth, int16_t aDay, int16_t aHour, int16_t aMinute, int16_t aSecond,
                int16_t aMillisecond, int16_t zoneMinutes) {
  Clear();
  year = aYear;
  month = day = 1;
  flags = Year;
  auto take = [this](int16_t& field, int16_t value, unsigned part) {
    if (value == -1) return;
    field = value;
    flags |= part;
  };
  take(month, aMonth, Month);
  take(day, aDay, Day);
  take(hour, aHour, Hour);
  take(minute, aMinute, Minute);
  take(second, aSecond, Second);
  take(millisecond, aMillisecond, Millisecond);
  zone = int16_t(GetLocalOffset() / 60);
  take(zone, zoneMinutes, Zone);
  return true;
}

namespace {

void TakeParts(CDate& date, const tm& t, unsigned parts) {
  auto part = [&](unsigned bit, int value, int absent) { return int16_t(parts & bit ? value : absent); };
  date.month = part(CDate::Month, t.tm_mon + 1, 1);
  date.day = part(CDate::Day, t.tm_mday, 1);
  date.hour = part(CDate::Hour, t.tm_hour, 0);
  date.minute = part(CDate::Minute, t.tm_min, 0);
  date.second = part(CDate::Second, t.tm_sec, 0);
  date.weekday = part(CDate::Weekday, t.tm_wday + 1, 0);
  date.flags = uint16_t(parts & ~CDate::Millisecond);
}

}  // namespace

bool CDate::SetFromUTC(const int64_t* time, unsigned parts) {
  time_t instant = time ? *time : ::time(nullptr);
  tm t{};
  if (!gmtime_r(&instant, &t)) return false;
  year = int16_t(parts & Year ? t.tm_year + 1900 : 0);
  zone = 0;
  TakeParts(*this, t, parts);
  return true;
}

bool CDate::SetFromTime(const int64_t* time, unsigned parts) {
  time_t instant = time ? *time : ::time(nullptr);
  int64_t seconds = instant;
  tm t{};
  if (!SetFromUTC(&seconds) || !localtime_r(&instant, &t)) return false;
  if (parts & Year) year = int16_t(t.tm_year + 1900);
  zone = int16_t(parts & Zone ? t.tm_gmtoff / 60 : 0);
  TakeParts(*this, t, parts);
  return true;
}

bool CDate::ToUTC() {
  int64_t time = GetTime();
  return SetFromUTC(&time);
}

namespace {

tm ToParts(const CDate& date) {
  tm t{};
  t.tm_year = date.year - 1900;
  t.tm_mon = date.month - 1;
  t.tm_mday = date.day;
  t.tm_hour = date.hour;
  t.tm_min = date.minute;
  t.tm_sec = date.second;
  return t;
}

}  // namespace

int64_t CDate::GetTime() const {
  tm t = ToParts(*this);
  return timegm(&t) - int64_t(zone) * 60;
}

int CDate::ComputeWeekday() {
  tm t = ToParts(*this);
  timegm(&t);
  return weekday = int16_t(t.tm_wday + 1);
}

namespace {

constexpr unsigned Any = 0xFF;
constexpr unsigned In(TDateFormat format) { return 1u << format; }
constexpr unsigned Extended = In(eDateFormatISO8601) | In(eDateFormatXMP);  // the formats that insist on separators

// Reads a date text. What deviates from the format only clears `strict`; texts that make no sense end the reading.
class CDateParser {
public:
  CDateParser(CDate& date, const char* text, TDateFormat format) : m_date(date), m_text(text), m_format(format) {}

  bool Parse() {
    SkipBlanks();
    if (m_text[0] == 'D' && m_text[1] == ':') {
      m_text += 2;
      Deviates(Extended);
    }
    if (!ParseDateAndTime() || !ParseZone()) return false;
    SkipBlanks();
    if (*m_text) Deviates(Any);
    return true;
  }
  bool IsStrict() const { return m_strict; }

private:
  static bool IsBlank(char c) { return (c >= 9 && c <= 13) || c == ' '; }
  void SkipBlanks() {
    while (IsBlank(*m_text)) ++m_text;
  }
  void Deviates(unsigned formats) {
    if (formats >> m_format & 1) m_strict = false;
  }
  // Passes the character if it comes next; that is a deviation under the given formats.
  bool Skip(char c, unsigned formats = 0) {
    if (*m_text != c) return false;
    ++m_text;
    Deviates(formats);
    return true;
  }
  // Whether the next field follows without a separator; that is a deviation under the given formats.
  bool FollowsAtOnce(unsigned formats) {
    if (IsDigit(*m_text)) Deviates(formats);
    return IsDigit(*m_text);
  }

  // False when fewer are there.
  bool ReadDigits(int16_t& value, int count) {
    for (value = 0; count > 0 && IsDigit(*m_text); --count) value = int16_t(value * 10 + (*m_text++ - '0'));
    return count == 0;
  }
  bool ReadField(int16_t& field, int digits, int low, int high, unsigned part) {
    if (!ReadDigits(field, digits) || field < low || field > high) return false;
    m_date.flags |= part;
    return true;
  }

  // Whether a month or day follows the part just read.
  bool GoesOnWithDate() {
    if (FollowsAtOnce(In(eDateFormatXMP))) return true;
    if (m_format == eDateFormatTIFF) return Skip('.') || Skip(':') || Skip('-');
    return m_format != eDateFormatPDF && Skip('-');
  }
  bool GoesOnWithTime() {
    return FollowsAtOnce(Extended) || Skip('T', In(eDateFormatPDF)) || (m_format == eDateFormatTIFF && Skip(' '));
  }
  bool GoesOnWithinTime() { return Skip(':', In(eDateFormatPDF)) || FollowsAtOnce(In(eDateFormatXMP)); }

  bool ParseDateAndTime() {
    CDate& d = m_date;
    d.month = d.day = 1;
    if (!ReadField(d.year, 4, 0, 9999, CDate::Year)) return false;
    if (!GoesOnWithDate()) return true;
    if (!ReadField(d.month, 2, 1, 12, CDate::Month)) return false;
    if (!GoesOnWithDate()) return true;
    if (!ReadField(d.day, 2, 1, CDate::DaysInMonth(d.month, d.year), CDate::Day)) return false;
    if (!GoesOnWithTime()) return true;
    if (!ReadField(d.hour, 2, 0, 23, CDate::Hour)) return false;
    if (!GoesOnWithinTime()) {
      Deviates(In(eDateFormatXMP));
      return true;
    }
    if (!ReadField(d.minute, 2, 0, 59, CDate::Minute)) return false;
    if (!GoesOnWithinTime()) return true;
    if (!ReadField(d.second, 2, 0, 60, CDate::Second)) return false;
    if (Skip('.', In(eDateFormatPDF))) {
      int weight = 100, value = 0;
      for (; IsDigit(*m_text); ++m_text, weight /= 10) value += weight * (*m_text - '0');
      d.millisecond = int16_t(value);
      d.flags |= CDate::Millisecond | CDate::Second;
    }
    return true;
  }

  bool ParseZone() {
    CDate& d = m_date;
    const bool hasTime = d.flags & CDate::Hour;
    if (!*m_text || IsBlank(*m_text)) {
      d.zone = int16_t(CDate::GetLocalOffset() / 60);
      if (hasTime) Deviates(In(eDateFormatXMP));
      return true;
    }
    if (!hasTime) Deviates(In(eDateFormatXMP));
    if (Skip('Z')) {
      d.flags |= CDate::Zone;
      return true;
    }
    const bool west = *m_text == '-';
    if (!Skip('-') && !Skip('+')) Deviates(Any);
    int16_t hours = 0, minutes = 0;
    if (!ReadField(hours, 2, 0, 99, CDate::ZoneHours)) return false;
    const bool quote = Skip('\'');
    Deviates(quote ? Extended : In(eDateFormatPDF));
    if (IsDigit(*m_text) || *m_text == ':' || *m_text == '\'') {
      if (!Skip(':', In(eDateFormatPDF)) && !quote) Deviates(Extended);
      if (!ReadField(minutes, 2, 0, 59, CDate::ZoneMinutes)) return false;
      Deviates(Skip('\'') ? Extended : In(eDateFormatPDF));
    }
    d.zone = int16_t((west ? -1 : 1) * (hours * 60 + minutes));
    return true;
  }

  CDate& m_date;
  const char* m_text;
  TDateFormat m_format;
  bool m_strict = true;
};

}  // namespace

bool CDate::Parse(const char* text, TDateFormat format, bool* strict) {
  Clear();
  if (!text) return false;
  if (format == eDateFormatRFC1123) {
    Trace("D", "BSE Date", "RFC 1123 Date format parsing is not implemented yet.");
    return false;
  }
  CDateParser parser(*this, text, format);
  bool parsed = parser.Parse();
  if (strict) *strict = parser.IsStrict();
  return parsed;
}

bool CDate::Parse(const WChar* text, TDateFormat format, bool* strict) {
  CString narrow;
  for (; text && *text; ++text) narrow += *text < 0x80 ? char(*text) : '?';
  return Parse(text ? narrow.GetData() : nullptr, format, strict);
}

namespace {

// The longest text is that of RFC 1123.
struct SDateText {
  void Put(char c) { text[length++] = c; }
  void Put(const char* s) {
    while (*s) Put(*s++);
  }
  void WriteNumber(int value, int digits) {
    for (int i = digits - 1; i >= 0; --i, value /= 10) text[length + i] = char('0' + value % 10);
    length += digits;
  }
  char text[48];
  size_t length = 0;
};

void FormatRFC1123(CDate date, SDateText& out) {
  constexpr const char* Days[] = {"Unk", "Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  constexpr const char* Months[] = {"Unk", "Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                    "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  out.Put(Days[date.ComputeWeekday()]);
  out.Put(", ");
  out.WriteNumber(date.day, 2);
  out.Put(' ');
  out.Put(Months[date.month >= 1 && date.month <= 12 ? date.month : 0]);
  out.Put(' ');
  out.WriteNumber(date.year, 4);
  out.Put(' ');
  out.WriteNumber(date.hour, 2);
  out.Put(':');
  out.WriteNumber(date.minute, 2);
  out.Put(':');
  out.WriteNumber(date.second, 2);
  if (date.zone == 0) return out.Put(" GMT");
  out.Put(date.zone > 0 ? " +" : " -");
  out.WriteNumber(std::abs(date.zone) / 60, 2);
  out.WriteNumber(std::abs(date.zone) % 60, 2);
}

// A part that is present brings those above it along.
unsigned CompleteParts(unsigned flags, TDateFormat format) {
  if (flags & CDate::ZoneMinutes) flags |= CDate::ZoneHours | CDate::Year;
  for (unsigned part = CDate::Millisecond; part > CDate::Month; part >>= 1)
    if (flags & part) flags |= part >> 1;
  // A time of day needs a zone, and a mere day has none.
  if (format == eDateFormatISO8601 || format == eDateFormatXMP) {
    flags &= ~CDate::Zone;
    if (flags & CDate::Hour) flags |= CDate::Zone;
  }
  if (format == eDateFormatXMP && flags & CDate::Hour) flags |= CDate::Minute;
  if (format == eDateFormatISO8601Full) {
    flags |= CDate::Month | CDate::Day | CDate::Hour | CDate::Minute | CDate::Second;
    if (flags & CDate::Zone) flags |= CDate::Zone;
  }
  return flags;
}

void FormatParts(const CDate& date, TDateFormat format, SDateText& out) {
  const unsigned flags = CompleteParts(date.flags, format);
  const bool separated = In(format) & (Extended | In(eDateFormatISO8601Full) | In(eDateFormatLog));
  auto put = [&](unsigned part, char separator, int value) {
    if (!(flags & part)) return;
    if (separated) out.Put(separator);
    out.WriteNumber(value, 2);
  };
  if (format == eDateFormatPDF) out.Put("D:");
  out.WriteNumber(date.year, 4);
  put(CDate::Month, '-', date.month);
  put(CDate::Day, '-', date.day);
  put(CDate::Hour, format == eDateFormatLog ? ' ' : 'T', date.hour);
  put(CDate::Minute, ':', date.minute);
  put(CDate::Second, ':', date.second);
  if (flags & CDate::Millisecond && format != eDateFormatPDF && (date.millisecond || format == eDateFormatLog)) {
    out.Put('.');
    out.WriteNumber(date.millisecond, 3);
    while (format != eDateFormatLog && out.text[out.length - 1] == '0') --out.length;
  }
  if (!(flags & CDate::ZoneHours)) return;
  if (date.zone == 0) return out.Put('Z');
  out.Put(date.zone > 0 ? '+' : '-');
  out.WriteNumber(std::abs(date.zone) / 60, 2);
  if (format == eDateFormatPDF) out.Put('\'');
  if (!(flags & CDate::ZoneMinutes)) return;
  if (separated) out.Put(':');
  out.WriteNumber(std::abs(date.zone) % 60, 2);
  if (format == eDateFormatPDF) out.Put('\'');
}

template <class T>
size_t FormatDate(const CDate& date, T* buffer, size_t size, TDateFormat format) {
  SDateText text;
  format == eDateFormatRFC1123 ? FormatRFC1123(date, text) : FormatParts(date, format, text);
  if (!buffer || !size) return text.length + 1;
  const size_t fits = text.length < size ? text.length : size - 1;
  for (size_t i = 0; i < fits; ++i) buffer[i] = T(text.text[i]);
  buffer[fits] = 0;
  return fits == text.length ? fits + 1 : 0;
}

}  // namespace

size_t CDate::Format(char* buffer, size_t size, TDateFormat format) const {
  return FormatDate(*this, buffer, size, format);
}
size_t CDate::Format(WChar* buffer, size_t size, TDateFormat format) const {
  return FormatDate(*this, buffer, size, format);
}

}  // namespace BSE
