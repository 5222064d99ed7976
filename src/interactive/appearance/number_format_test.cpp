/*
 * Checks ApplyNumberFormat through complete calls, one table row for each case. The rows cover
 * spaces in the call, separator and negative styles, currency escapes, rounding, and calls or
 * values that must be refused.
 */
#include "interactive/appearance/number_format.h"

#include <gmock/gmock.h>

namespace PDF {
namespace {

TEST(NumberFormat, ShowsAmountsAsAViewerWould) {
  const struct {
    std::u16string arguments, value, shown;
    // Rows that name no result expect the number in the field's own colour.
    ENumberFormat result = NumberInOwnColor;
  } cases[] = {{uR"(2, 0, 0, 0, "", true)", u"1234.5", u"1,234.50"},
               {uR"( 2 , 0 , 3 , 0 , "$" , true )", u"-1234.5", u"($1,234.50)", NumberInRed},
               {uR"(0,1,1,0,"",t)", u"1234.6", u"1235", NumberInBlack},
               {uR"(2,0,0,0,"",t)", u"25000000", u"25,000,000.00"},
               {uR"(2,0,0,0,"",t)", u"0.05", u"0.05"},
               {uR"(2,0,0,0,"",t)", u"-0.004", u"0.00"},
               {uR"(2,0,0,0,"",t)", u"-", u"0.00"},
               {uR"(2,2,0,0,"",t)", u"1.234,5", u"1.234,50"},
               {uR"(2,2,0,0,"",t)", u"1234.5", u"1.234,50"},
               {uR"(2,3,0,0,"",t)", u"1.234", u"1234,00"},
               {u",0,0,0,\" \\u20aC\\244\",f", u"-12-34", u"-1,234 €¤"},
               {uR"(2,4,0,0,"",t)", u"1", u"", NotANumberFormat},
               {uR"(999999999,0,0,0,"",t)", u"1", u"", NotANumberFormat},
               {u"2,0,0,0,\"\\u20\",t", u"1", u"", NotANumberFormat},
               {uR"(2,0,0,0,",t)", u"1", u"", NotANumberFormat},
               {uR"(2,0,0,0,"",t)", std::u16string(400, '9'), u"", NotANumberFormat}};
  for (const auto& c : cases) {
    // Shows the index of the row when an expectation fails.
    SCOPED_TRACE(&c - cases);
    std::u16string shown;
    EXPECT_EQ(ApplyNumberFormat(shown, c.value, u"AFNumber_Format(" + c.arguments + u");"), c.result);
    // Refused rows expect an empty text, so the output must stay untouched until the call and the
    // amount have been accepted.
    EXPECT_EQ(shown, c.shown);
  }
}

}  // namespace
}  // namespace PDF
