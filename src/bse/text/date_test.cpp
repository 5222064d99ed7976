/*
 * Checks that a date text survives the way through Parse and Format, and that GetTime goes by the
 * zone stored in the date while SetFromTime takes the local one. The first test runs a table of
 * texts, each with the format asked for and the text expected back. The second changes the zone of
 * the whole process and takes the setting back at its end.
 */
#include "bse/text/date.h"

#include <gtest/gtest.h>

namespace {

using BSE::CDate;

TEST(Date, ParsesLenientlyAndTellsWhatIsStrict) {
  const struct {
    const char* text;
    BSE::TDateFormat format;
    bool parses, strict;
    const char* again;  // written with the same format
  } cases[] = {
      {"D:20230115103000+01'00'", BSE::eDateFormatPDF, true, true, "D:20230115103000+01'00'"},
      {"D:20230115103000+01'00", BSE::eDateFormatPDF, true, false, "D:20230115103000+01'00'"},
      {"D:2023", BSE::eDateFormatPDF, true, true, "D:2023"},
      {"20230115103000Z", BSE::eDateFormatPDF, true, true, "D:20230115103000Z"},
      {"2023-01-15T10:30:00Z", BSE::eDateFormatXMP, true, true, "2023-01-15T10:30:00Z"},
      {"20230115T103000Z", BSE::eDateFormatISO8601, true, true, "2023-01-15T10:30:00Z"},
      {"20230115T103000Z", BSE::eDateFormatXMP, true, false, "2023-01-15T10:30:00Z"},
      {"2023-01-15T10:30:00.050-08:30", BSE::eDateFormatXMP, true, true, "2023-01-15T10:30:00.05-08:30"},
      {"2023-01-15 10:30:00", BSE::eDateFormatISO8601, true, false, "2023-01-15"},
      {"2023:01:15 10:30:00", BSE::eDateFormatTIFF, true, true, "20230115103000"},
      {"2023:01:15 10:30:00", BSE::eDateFormatISO8601, false, false, nullptr},
      {"2024-02-29", BSE::eDateFormatISO8601, true, true, "2024-02-29"},
      {"1900-02-29", BSE::eDateFormatISO8601, false, false, nullptr},
      {"2023-01-15T10:30:61Z", BSE::eDateFormatISO8601, false, false, nullptr},
      {"", BSE::eDateFormatPDF, false, false, nullptr},
  };
  for (const auto& c : cases) {
    CDate date;
    bool strict = false;
    EXPECT_EQ(c.parses, date.Parse(c.text, c.format, &strict)) << c.text;
    // A refused text has null in `again`, so the checks below can't run for it.
    if (!c.parses) continue;
    EXPECT_EQ(c.strict, strict) << c.text;
    char buffer[40];
    EXPECT_EQ(strlen(c.again) + 1, date.Format(buffer, sizeof buffer, c.format));
    EXPECT_STREQ(c.again, buffer);
    // One character short: the text would fit but its terminator wouldn't.
    EXPECT_EQ(0u, date.Format(buffer, strlen(c.again), c.format));
  }
}

TEST(Date, TimeIsIndependentOfTheLocalZone) {
  setenv("TZ", "Europe/Zurich", 1);
  // Without tzset the C library may go on using the zone it read before.
  tzset();
  CDate date;
  // Zone 0 makes this 02:30 UTC. Zurich's clocks jump from 02:00 to 03:00 at 01:00 UTC on this
  // day, so the local time is 04:30 with an offset of 120 minutes.
  date.Set(2023, 3, 26, 2, 30, 0, 0, 0);  // an hour that the local clock skips
  EXPECT_EQ(1679797800, date.GetTime());
  int64_t time = date.GetTime();
  date.SetFromTime(&time);
  EXPECT_EQ(4, date.hour);
  EXPECT_EQ(120, date.zone);
  EXPECT_EQ(time, date.GetTime());
  char buffer[40];
  date.Format(buffer, sizeof buffer, BSE::eDateFormatRFC1123);
  EXPECT_STREQ("Sun, 26 Mar 2023 04:30:00 +0200", buffer);
  unsetenv("TZ");
  tzset();
}

}  // namespace
