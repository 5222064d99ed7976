// Calendar dates whose parts may each be absent, and the texts that PDF, XMP, TIFF and trace files use for them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>

#include "bse/text/cstring.h"

namespace BSE {

enum TDateFormat {
  eDateFormatCompact = 0,      // YYYYMMDDHHmmSS
  eDateFormatISO8601 = 1,      // YYYY-MM-DDTHH:mm:SS.f+HH:mm, as far as the parts are present
  eDateFormatXMP = 2,          // the same, stricter when parsing
  eDateFormatPDF = 3,          // D:YYYYMMDDHHmmSS+HH'mm'
  eDateFormatISO8601Full = 4,  // as 1, always down to the second
  eDateFormatLog = 5,          // YYYY-MM-DD HH:mm:SS.mmm+HH:mm
  eDateFormatRFC1123 = 6,      // Wdy, DD Mon YYYY HH:mm:SS GMT; only written
  eDateFormatTIFF = 7          // YYYY:MM:DD HH:mm:SS; only read
};

class CDate {
public:
  enum EParts : uint16_t {
    Year = 0x001,
    Month = 0x002,
    Day = 0x004,
    Hour = 0x008,
    Minute = 0x010,
    Second = 0x020,
    Millisecond = 0x040,
    ZoneHours = 0x080,
    ZoneMinutes = 0x100,
    Zone = 0x180,
    Weekday = 0x200,
    AllParts = 0x3BF
  };

  bool Clear() { return *this = CDate(), true; }
  bool IsSet() const { return year || month || day || hour || minute || second || zone; }

  // -1 stands for an absent part; an absent zone is the local one.
  bool Set(int16_t year, int16_t month, int16_t day, int16_t hour, int16_t minute, int16_t second, int16_t millisecond,
           int16_t zoneMinutes);
  bool SetOrClear(int16_t aYear, int16_t aMonth, int16_t aDay, int16_t aHour, int16_t aMinute, int16_t aSecond,
                  int16_t aMillisecond, int16_t zoneMinutes) {
    return Set(aYear, aMonth, aDay, aHour, aMinute, aSecond, aMillisecond, zoneMinutes) || Clear();
  }
  // From seconds since 1970, or now; `parts` says which to take.
  bool SetFromUTC(const int64_t* time = nullptr, unsigned parts = AllParts);
  bool SetFromTime(const int64_t* time = nullptr, unsigned parts = AllParts);
  bool ToUTC();
  int64_t GetTime() const;  // seconds since 1970
  int ComputeWeekday();     // 1 Sunday to 7 Saturday

  static int GetLocalOffset(const int64_t* time = nullptr, int64_t* local = nullptr);  // seconds east of UTC
  static int DaysInMonth(int month, int year);

  // Reads any of the forms above whatever the format says; `strict` tells whether the text follows it exactly.
  bool Parse(const char* text, TDateFormat format, bool* strict = nullptr);
  bool Parse(const WChar* text, TDateFormat format, bool* strict = nullptr);
  // Characters written or, without a buffer, needed, each with the terminator; 0 when the buffer is too small.
  size_t Format(char* buffer, size_t size, TDateFormat format) const;
  size_t Format(WChar* buffer, size_t size, TDateFormat format) const;

  int16_t year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
  int16_t zone = 0;     // minutes east of UTC
  int16_t weekday = 0;  // 0: not computed
  uint16_t flags = 0;   // EParts that are present
};

// Processor time of the process, in seconds.
class CStopWatch {
public:
  bool Start() { return m_running = true, m_start = clock(), true; }
  bool Stop() {
    if (m_running) m_ticks += clock() - m_start;
    return m_running = false, true;
  }
  bool Reset() { return m_ticks = m_start = 0, true; }
  double GetElapsed() const { return double(m_ticks + (m_running ? clock() - m_start : 0)) / CLOCKS_PER_SEC; }

private:
  bool m_running = false;
  clock_t m_ticks = 0, m_start = 0;
};

}  // namespace BSE
