/*
 * Checks the code map and the CMap parser directly, and the decoders of text and widths through a
 * font made up in memory. That font combines a CMap known by name, an optional Unicode map read
 * from a string, and a few metrics that differ from the defaults. The decoder tests put bad codes
 * between or after good ones: text decoding has to replace them and go on, while width decoding
 * has to throw.
 */
#include <gmock/gmock.h>

#include "bse/stream/memory_stream.h"
#include "doc/font.h"
#include "font/base/text_bytes.h"
#include "font/edit/error_codes.h"
#include "font/edit/unicode_decoder.h"
#include "font/edit/widths_decoder.h"
#include "pdf/document/document_test_tools.h"

namespace DOC {
namespace {

using namespace std::literals;
using FONT::ToBytes;
using testing::ElementsAre;

template <class Interface>
struct STestResource : BSE::CObject, Interface {
  void Finalize() override {}
};

BSE::CObjectPtr<BSE::IStream> OpenText(const std::string& text) {
  return new BSE::CMemoryStream(text.data(), text.size());
}

// The collection depends on the name: Identity for names that start with "Id", else Japan1. The
// font below says Japan1 in both cases, so the tests also pair an Identity CMap with a font of
// another collection.
struct SNamedCmap : STestResource<IStandardCmapEncoding> {
  void GetName(std::string& result) const override { result = name; }
  void GetCidSystemInfo(CCidSystemInfo& info) const override {
    info = {"Adobe", name.starts_with("Id") ? "Identity" : "Japan1"};
  }
  std::string name;
};

// Builds on itself.
struct SRingOfMaps : STestResource<IToUnicode> {
  // A walk along the parents that did not notice the repetition would never end.
  BSE::CObjectPtr<IToUnicode> GetUseCMap() const override { return const_cast<SRingOfMaps*>(this); }
  BSE::CObjectPtr<BSE::IStream> GetStream() const override { return OpenText(text); }
  std::string text;
};

// Without text for a map the font has no Unicode map at all, which sends the text decoder to the
// encoding.
struct SCidFont : STestResource<ICidKeyedFont> {
  explicit SCidFont(const char* cmapName, const char* map = "") {
    cmap->name = cmapName;
    toUnicode->text = map;
  }
  void GetName(std::u16string&) const override {}
  void GetDescriptor(CFontDescription&) const override {}
  void GetWidths(CWidthTable& widths) const override {
    // CIDs 1 and 2 get 300 and 600, CIDs 264 and 265 get 500, and the rest 1000.
    widths.SetDefault(1000);
    widths.AddRange(264, 2, 500);
    widths.AddWidths(1, std::array{300.0, 600.0});
  }
  BSE::CObjectPtr<IToUnicode> GetToUnicode() const override {
    return toUnicode->text.empty() ? nullptr : toUnicode.Get();
  }
  BSE::CObjectPtr<ICmapEncoding> GetEncoding() const override { return cmap.Get(); }
  void GetVerticalMetrics(CVerticalMetricsTable& metrics) const override { metrics.AddRange(2, 1, {-500, 1, 2}); }
  void GetCidSystemInfo(CCidSystemInfo& info) const override { info = {"Adobe", "Japan1"}; }
  int GetCidToGidMap(std::span<uint16_t>) const override { return -1; }

  BSE::CObjectPtr<SNamedCmap> cmap = new SNamedCmap;
  BSE::CObjectPtr<SRingOfMaps> toUnicode = new SRingOfMaps;
};

// Errors are thrown as pointers, so the handler takes ownership and frees the error once its code
// is read. The answer is 0 when nothing was thrown.
unsigned GetThrownCode(auto action) {
  try {
    action();
  } catch (const BSE::CContextError* error) {
    return std::unique_ptr<const BSE::CContextError>(error)->GetCode();
  }
  return 0;
}

TEST(CodeMap, ACountedRunCanBeSplit) {
  CCodeMap<uint32_t> map;
  map.Insert({0x8140, 0x83FF, 2}, true, 100, true);
  // Counting from 100, code 0x8205 would have 100 + 0xC5 = 297 and now has 7. Its neighbour 0x8206
  // keeps 298, because the next insertion does not overwrite.
  map.Insert({0x8205, 0x8205, 2}, false, 7, true);
  map.Insert({0x8206, 0x8206, 2}, false, 8, false);
  // Two codes of row 0x83 are emptied; 0x8302 behind them still has 100 + 0x1C2 = 550.
  map.Remove({0x8300, 0x8301, 2});
  // The greatest codes of four bytes, where a loop that counts past the high code would wrap to 0.
  map.Insert({0xFFFFFFFE, 0xFFFFFFFF, 4}, true, 1, true);
  EXPECT_FALSE(map.Insert(ToBytes("12345"), ToBytes("12345"), false, 1, true));
  const std::tuple<std::string_view, int, uint32_t> cases[] = {
      {"\x81\x41x", 2, 101}, {"\x82\x05", 2, 7}, {"\x82\x06", 2, 298}, {"\x83\x01", 0, 0},        {"\x83\x02", 2, 550},
      {"\x81", -1, 0},       {"\x81\x3F", 0, 0}, {"1", 0, 0},          {"\xFF\xFF\xFF\xFF", 4, 2}};
  for (const auto& [bytes, length, expected] : cases) {
    uint32_t value = 0;
    EXPECT_EQ(map.Lookup(ToBytes(bytes), value), length);
    EXPECT_EQ(value, expected);
  }
}

TEST(CmapParser, ReadingGoesOnAfterABadRange) {
  PDF::CTestErrors errors;
  const auto parser = BSE::MakeObject<CCmapParser>(
      OpenText("beginbfrange <20> <0022> <41> <22> <20> [<41>] <30> <30> [<41> <42>] <40> <42> [<41> <42>] "
               "endbfrange beginbfchar 1 <41>")
          .Get(),
      &errors);
  for (int code : {0x30, 0x40, 0x41}) EXPECT_THAT(parser->GetNext().low, ElementsAre(code));
  // This call first meets the bracket that closes the list for <40> to <42>, one text short, and
  // reports that. Then it throws at the integer 1, which stands where bfchar needs a code.
  EXPECT_EQ(GetThrownCode([&] { parser->GetNext(); }), Code::UnexpectedCmapToken);
  EXPECT_THAT(errors.codes, ElementsAre(Code::CodeLengthMismatch, Code::BackwardCodeRange, Code::WrongStringCount,
                                        Code::WrongStringCount));
}

TEST(UnicodeDecoder, BadBytesGiveTheReplacementCharacter) {
  // U+1D7FF counts up to U+1D800, which needs another high surrogate, so pairs can't be counted by
  // their last unit. Code 0x0011 turns "ff" into "fg". Code 0x0020 has only a code space and costs
  // one U+FFFD for two bytes, while 0x80 lies outside of it and is dropped alone.
  constexpr char Map[] =
      "begincodespacerange <0000> <7FFF> endcodespacerange beginbfrange <0001> <0003> <D835DFFF> <0010> <0011> "
      "<00660066> endbfrange";
  const struct {
    const char *cmap, *map;
    std::string_view bytes;
    std::u16string_view text;
  } cases[] = {{"90ms-RKSJ-H", "",
                "A\x82\xA0\x01"
                "B\x82",
                u"A\u3042\uFFFDB\uFFFD"},
               {"Identity-H", "", "\x00\x22\xFF\x00\x00\x23"sv, u"A\uFFFDB"},
               {"Identity-H", Map, "\x00\x02\x00\x11\x00\x20\x80\x00\x10"sv, u"\U0001D800fg\uFFFD\uFFFDff"}};
  for (const auto& [cmap, map, bytes, expected] : cases) {
    CUnicodeDecoder decoder;
    decoder.Build(*BSE::MakeObject<SCidFont>(cmap, map), nullptr);
    std::u16string text;
    decoder.DecodeAll(text, ToBytes(bytes));
    EXPECT_EQ(text, expected) << cmap;
  }
}

TEST(WidthsDecoder, BadBytesAreAnError) {
  CWidthsDecoder identity, mixed;
  identity.BuildWidths(*BSE::MakeObject<SCidFont>("Identity-V"), nullptr);
  identity.BuildVerticalMetrics(*BSE::MakeObject<SCidFont>("Identity-V"), nullptr);
  mixed.BuildWidths(*BSE::MakeObject<SCidFont>("90ms-RKSJ-H"), nullptr);
  std::vector<double> widths;
  identity.DecodeWidths(widths, ToBytes("\x00\x02\x01\x09\xFF\xFF"sv));
  mixed.DecodeWidths(widths, ToBytes("A\x82\xA0"));
  // CID 0x0109 is 265, in the range of width 500. In the mixed CMap the byte "A" stands for CID
  // 264 of the same range.
  EXPECT_THAT(widths, ElementsAre(600, 500, 1000, 500, 1000));
  std::vector<SVerticalMetrics> metrics;
  identity.DecodeVerticalMetricsList(metrics, ToBytes("\x00\x01\x00\x02"sv));
  // CID 1 has no vertical metrics of its own, so its 150 is half its width of 300; CID 2 has its
  // own.
  EXPECT_THAT(metrics, ElementsAre(SVerticalMetrics{-1000, 150, 880}, SVerticalMetrics{-500, 1, 2}));
  // The first string ends inside a code, the second has a wrong second byte.
  for (const char* bytes : {"\x82", "\x82\x01"})
    EXPECT_EQ(GetThrownCode([&] { mixed.DecodeWidths(widths, ToBytes(bytes)); }), Code::UndecodableText);
}

}  // namespace
}  // namespace DOC
