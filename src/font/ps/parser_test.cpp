#include "font/ps/parser.h"

#include <gtest/gtest.h>

#include "font/base/text_bytes.h"

namespace {

std::string Describe(const PDF::CObjectPtr& object) {
  if (!object) return "null";
  if (object->IsDictionary()) return "dict" + std::to_string(object->GetSize());
  if (const char* name = object->GetName()) return name;
  if (object->IsBoolean()) return object->GetBooleanValue() ? "true" : "false";
  if (!object->IsArray()) return std::to_string(object->GetIntegerValue());
  std::string text = "[";
  for (int i = 0; i < object->GetSize(); ++i) text += (i ? " " : "") + Describe(object[i]);
  return text + "]";
}

// Knows one more operator, "=", which prints the top of the stack.
class CPrinter : public PS::CParser {
public:
  using CParser::CParser;
  std::string output;

protected:
  bool ExecuteOperator(int code, const char* name) override {
    if (name != std::string_view("=")) return false;
    output += Describe(Pop()) + ";";
    return true;
  }
};

TEST(PostScriptParser, Programs) {
  const struct {
    const char *program, *output;
    bool result = true;
  } cases[] = {
      {"{1 2 add} = [1 null [true]] = << /A 1 /B [2 3] >> /B get = ", "[1 2 add];[1 null [true]];[2 3];"},
      {"1 2 exch = = = ", "1;2;null;"},
      {"1 2 3 2 index 2 index = = ", "1;3;"},
      {"3 array dup 1 /x put dup 3 /y put = ", "[null x null];"},
      {"9 dict begin /a 1 def 9 dict begin /a where = = end currentdict /b known = ", "true;dict1;false;"},
      {"7 true {1} {2} ifelse 0 1 9 {} for = (text) cvn = ", "7;text;"},
      {"9 dict begin /K 7 systemdict /x get def currentdict /K get = ", "7;"},
      {"1 = currentfile closefile 2 = ", "1;"},
      {"1 = moveto 2 = ", "1;"},
      {"1 = foo 2 = ", "1;", false},
  };
  for (const auto& [program, output, result] : cases) {
    CPrinter parser(FONT::ToBytes(program));
    EXPECT_EQ(parser.Parse(), result) << program;
    EXPECT_EQ(parser.output, output) << program;
  }
}

}  // namespace
