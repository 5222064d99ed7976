/*
 * Runs the scanner over short PostScript texts and compares what it leaves in its public fields
 * with the tokens expected. The tokens of a text are written out and joined, each followed by a
 * bar, so a missing, extra or wrongly split one changes the result. The second test switches from
 * tokens to raw bytes on one scanner.
 */
#include "font/ps/scanner.h"

#include <gtest/gtest.h>

#include <sstream>

#include "font/base/text_bytes.h"
#include "font/ps/operators.h"

namespace {

using namespace std::string_literals;

std::string Describe(const PS::CScanner& scanner) {
  std::ostringstream out;
  switch (scanner.kind) {
    case PS::Integer:
      return "int " + std::to_string(scanner.integer);
    case PS::Real:
      out << "real " << scanner.real;
      return out.str();
    case PS::String:
      // Built from the length, not up to the first 0, since a string may hold zero bytes, as the
      // four that z stands for in base 85.
      return "(" + std::string(scanner.string, scanner.string + scanner.stringLength) + ")";
    case PS::LiteralName:
      return "/"s + scanner.name;
    case PS::ExecutableName:
      return "name "s + scanner.name;
    default:
      // Brackets, operators and Invalid show as their number: [ is 6.
      return "#" + std::to_string(scanner.kind);
  }
}

TEST(PostScriptScanner, Tokens) {
  const std::pair<std::string, std::string> cases[] = {
      {"1 2.5 -3 .5 16#FF 1E3 -2.5e-2 1E+2", "int 1|real 2.5|int -3|real 0.5|int 255|real 1000|real -0.025|real 100|"},
      {"16#FE 8#9 - 5 .", "int 254|int 9|int 0|int 5|real 0|"},
      {"1x.5 -| 1Ex RD setbbox )", "name 1x.5|name -||name 1Ex|name RD|name setbbox|name )|"},
      {"(a(b)c)(a\\101\\0619)(\\q\\t)(x\\\ny)(a\r\nb)(open", "(a(b)c)|(aA19)|(q\t)|(xy)|(a\nb)|(open)|"},
      {"<48 65 6C6c6F><414><41G><41G00#><41GH>1", "(Hello)|(A@)|(A)|(A)|#12|int 1|"},
      {"<~87cURDZ~><~zG^0~><~8~>", "(Hello)|(\0\0\0\0xy)|#12|"s},
      {"/A#20B/ /x#zz", "/A B|/|#12|"},
      {"FontDirectory def currentfile yshow", "#14|#105|#72|#346|"},
      {"[1]{}<<>> >", "#6|int 1|#7|#8|#9|#10|#11|#12|"},
      {"% one\r1 %two", "int 1|"},
      {"", ""},
      {"/" + std::string(200, 'n') + " 1", "/" + std::string(127, 'n') + "|int 1|"},
      {"(" + std::string(70000, 's') + ")1", "(" + std::string(65535, 's') + ")|int 1|"},
  };
  for (const auto& [text, expected] : cases) {
    PS::CScanner scanner(FONT::ToBytes(text));
    std::string tokens;
    while (scanner.GetToken()) tokens += Describe(scanner) + "|";
    EXPECT_EQ(tokens, expected) << text;
    EXPECT_EQ(scanner.kind, PS::EndOfInput);
  }
}

TEST(PostScriptScanner, RawDataMayFollowAName) {
  PS::CScanner scanner(FONT::ToBytes("RD (%"));
  ASSERT_TRUE(scanner.GetToken());
  unsigned char bytes[8];
  // The blank that ended RD comes first, and % starts no comment here: 3 bytes of the 8 asked for.
  ASSERT_EQ(scanner.ReadRaw(bytes, sizeof(bytes)), 3u);
  EXPECT_EQ(FONT::ToText({bytes, 3}), " (%");
}

}  // namespace
