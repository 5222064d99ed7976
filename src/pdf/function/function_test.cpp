/*
 * Builds functions from PDF text and compares their outputs with values worked out by hand, to
 * within 1e-9. Parse and MakeStreamObject supply the objects, Evaluate and ExpectNear run and
 * compare. The tables of cases also hold faulty input, marked by an empty list of expected values.
 * The last two tests run calculator programs directly and make sure that an object containing
 * itself comes to an end.
 */
#include "pdf/function/function.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "bse/filters/filter_test_tools.h"
#include "bse/stream/memory_stream.h"
#include "pdf/content/read/inline_image.h"
#include "pdf/function/calculator.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/stream_object.h"

namespace PDF {
namespace {

// An object from PDF text, read as an entry of an inline image.
CObjectPtr Parse(const std::string& text) {
  // The text becomes the value of a made-up key, so that the reader for inline images does the
  // parsing and the value can be fetched by that key.
  CContentScanner scanner(BSE::MakeStream("/Value " + text));
  CInlineImageReader reader(scanner, nullptr, nullptr);
  reader.Read(CInlineImageReader::AsWritten);
  return reader.GetImage()["Value"];
}

// The parsed text becomes the object's value and the bytes its stream, as a sampled function needs
// both.
CObjectPtr MakeStreamObject(const std::string& dictionary, const std::string& data) {
  CObjectPtr object = new CIndirectObject(-1, nullptr, -1);
  object->SetValueObject(Parse(dictionary));
  object->SetStreamObject(new CStreamObject(BSE::MakeStream(data)));
  return object;
}

std::vector<double> Evaluate(const CFunction& function, std::vector<double> input) {
  std::vector<double> output(function.GetOutputCount());
  // Evaluate reads as many values as the function has inputs. Padding with zeros to 32 keeps it
  // inside the vector even if a case gives fewer.
  input.resize(32);
  function.Evaluate(input.data(), output.data());
  return output;
}

void ExpectNear(const std::vector<double>& actual, const std::vector<double>& expected, const std::string& what) {
  // Ends the comparison when the lengths differ, so the loop can't read past the shorter list.
  ASSERT_EQ(actual.size(), expected.size()) << what;
  for (size_t i = 0; i < actual.size(); ++i) EXPECT_NEAR(actual[i], expected[i], 1e-9) << what;
}

TEST(Function, ExponentialAndStitched) {
  // The ranges of the two don't meet, 1 down to 0 and 5 up to 7, so a result tells which part it
  // came from.
  const std::string red = "<</FunctionType 2/Domain[0 1]/C0[1]/C1[0]/N 1>>",
                    blue = "<</FunctionType 2/Domain[0 1]/C0[5]/C1[7]/N 1>>";
  // In the first case 0.5 squared is 0.25, which scales C1. The second has no type and is known by
  // N; its input 3 is cut to 1. In the stitched ones 0.25 lies halfway through the first part and
  // gives 0.5, the bound 0.5 already belongs to the second part and gives 5, and the domain's end
  // 1 still belongs to it and gives 7. The refused ones mix one and two inputs, mix one and two
  // outputs, or have an unknown type.
  const struct {
    std::string text;
    double x;
    std::vector<double> expected;  // empty: no function
  } cases[] = {
      {"<</FunctionType 2/Domain[0 1]/C0[0 0 0]/C1[1 0.5 0.25]/N 2>>", 0.5, {0.25, 0.125, 0.0625}},
      {"<</Domain[0 1]/N 1>>", 3, {1}},
      {"<</FunctionType 3/Domain[0 1]/Functions[" + red + blue + "]/Bounds[0.5]/Encode[0 1 0 1]>>", 0.25, {0.5}},
      {"<</FunctionType 3/Domain[0 1]/Functions[" + red + blue + "]/Bounds[0.5]/Encode[0 1 0 1]>>", 0.5, {5}},
      {"<</FunctionType 3/Domain[0 1]/Functions[" + red + blue + "]/Bounds[0.5]/Encode[0 1 0 1]>>", 1, {7}},
      {"[" + red + blue + "]", 1, {0, 7}},
      {"[" + red + "<</FunctionType 2/Domain[0 1 0 1]/N 1>>]", 1, {}},
      {"<</FunctionType 3/Domain[0 1]/Functions[" + red +
           "<</FunctionType 2/C0[0 0]/C1[1 1]/N 1>>]/Bounds[0.5]/Encode[0 1 0 1]>>",
       1,
       {}},
      {"<</FunctionType 7>>", 0, {}},
  };
  for (const auto& c : cases) {
    auto function = CFunction::Create(Parse(c.text));
    ASSERT_EQ(function != nullptr, !c.expected.empty()) << c.text;
    if (function) ExpectNear(Evaluate(*function, {c.x}), c.expected, c.text);
  }
}

TEST(Function, Sampled) {
  // Without a FunctionType, the Size array marks the stream as sampled. The bytes 0 and 255 stand
  // for 0 and 1.
  auto linear = CFunction::Create(
      MakeStreamObject("<</Size[2]/BitsPerSample 8/Domain[0 1]/Range[0 1]>>", std::string("\0\xFF", 2)));
  ASSERT_TRUE(linear);
  ExpectNear(Evaluate(*linear, {0.5}), {0.5}, "half");
  ExpectNear(Evaluate(*linear, {2}), {1}, "beyond");

  // f(x, y) = x + 2 y on a grid of 2 x 2, with two outputs of 4 bits.
  auto plane = CFunction::Create(MakeStreamObject(
      "<</FunctionType 0/Size[2 2]/BitsPerSample 4/Domain[0 1 0 1]/Range[0 15 0 15]>>", "\x0F\x1F\x2F\x3F"));
  ASSERT_TRUE(plane);
  // The first output is 0.25 + 2 * 0.5 = 1.25; the second is 15 at each grid point and so in
  // between as well.
  ExpectNear(Evaluate(*plane, {0.25, 0.5}), {1.25, 15}, "plane");

  const std::vector<double> unit = {0, 1, 0, 1}, wide = {0, 15, 0, 15};
  std::vector<unsigned char> source, target(600);
  // The first input wraps after 255, so the row has 300 pixels but 256 different ones; the second
  // stays at 255, which is y = 1.
  for (int i = 0; i < 300; ++i) source.insert(source.end(), {static_cast<unsigned char>(i), 255});
  plane->EvaluateSamples(source.data(), unit, target.data(), wide, 300);
  // One byte covers 15 / 255 of the output, hence the factor 17: pixel 255 gives (1 + 2) * 17 =
  // 51.
  for (int i = 0; i < 300; ++i) ASSERT_EQ(target[2 * i], int((i % 256 / 255.0 + 2) * 17 + 1e-9)) << i;

  auto deep = CFunction::Create(
      MakeStreamObject("<</Size[2]/BitsPerSample 32/Domain[0 1]/Range[0 8]>>", std::string(8, '\xFF')));
  // All bits set is the top of the range at both grid points, whatever the input.
  ExpectNear(Evaluate(*deep, {0.3}), {8}, "32 bits");
  // 60000 * 60000 samples are far above the limit for a table, so the two bytes of data don't
  // matter.
  EXPECT_FALSE(
      CFunction::Create(MakeStreamObject("<</Size[60000 60000]/BitsPerSample 8/Domain[0 1 0 1]/Range[0 1]>>", "ab")));
}

TEST(Function, ThatContainsItselfEnds) {
  CObjectPtr self = new CIndirectObject(-1, nullptr, -1);
  self->SetValueObject(Parse("<</FunctionType 3/Domain[0 1]/Bounds[]/Encode[0 1]>>"));
  CObjectPtr functions = new CArrayObject;
  functions->Add(self);
  // Closes the circle: the object's Functions array now holds the object itself.
  self->AddEntry("Functions", functions);
  auto function = CFunction::Create(self);
  // Both outcomes are accepted, no function or one that gives 0; what counts is that Create and
  // Evaluate return.
  if (function) ExpectNear(Evaluate(*function, {0.5}), {0}, "self");
  // Emptying the array breaks the circle of references, which would otherwise keep the objects
  // alive.
  functions->SetSize(0);
}

TEST(Calculator, Programs) {
  // Some results worth knowing: atan answers degrees from 0 up to 360, idiv and mod cut towards
  // zero, a division by 0 leaves 5, rolling four values by 6 equals rolling by 2, and 2147483647
  // plus 1 wraps to the negative end.
  const struct {
    const char* program;
    std::vector<double> input, expected;  // expected empty: the run fails
  } cases[] = {
      {"{2 mul}", {0.25}, {0.5}},
      {"{dup mul}", {3}, {9}},
      {"2 3 exp", {}, {8}},
      {"{-1 1 atan}", {}, {315}},
      {"{1 -1 atan}", {}, {135}},
      {"{-1.5 round}", {}, {-2}},
      {"{7 -2 idiv -7 2 mod}", {}, {-3, -1}},
      {"{5 0 idiv}", {}, {5}},
      {"{1 2 3 3 1 roll}", {}, {3, 1, 2}},
      {"{1 2 3 3 -1 roll}", {}, {2, 3, 1}},
      {"{1 2 3 4 4 6 roll}", {}, {3, 4, 1, 2}},
      {"{2147483647 1 add 1 -1 bitshift 3 2 bitshift 5 not}", {}, {-2147483648.0, 0, 12, -6}},
      {"{1 2 3 roll}", {}, {}},
      {"{1 1 index}", {}, {}},
      {"{1 -1 copy}", {}, {}},
      {"{1 2 3 1 index}", {}, {1, 2, 3, 2}},
      {"{4 5 2 copy}", {}, {4, 5, 4, 5}},
      {"{0.7 0.5 gt {1} {2} ifelse}", {}, {1}},
      {"{false {2} {3} ifelse 1 true {4} if}", {}, {3, 1, 4}},
      {"{ % comment }\n 360 sin 1e-1 add .5 sub}", {}, {-0.4}},
      {"{pop pop}", {1}, {}},
      {"{ {dup true exch if} dup true exch if }", {}, {}},
      {"{0 {1 add dup 5 lt} pop}", {}, {0}},
  };
  for (const auto& c : cases) {
    std::vector<double> output(c.expected.size());
    const bool done = CCalculator(c.program).Evaluate(c.input.data(), c.input.size(), output.data(), output.size());
    if (c.expected.empty())
      EXPECT_FALSE(done) << c.program;
    else
      ExpectNear(output, c.expected, c.program);
  }
  // Deep nesting must not exhaust the stack. The test passes when the call returns; its result is
  // not looked at.
  std::string deep(100000, '{');
  double value = 0;
  CCalculator(deep).Evaluate(&value, 1, &value, 1);
}

}  // namespace
}  // namespace PDF
