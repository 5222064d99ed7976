/*
 * Checks widths, descriptions, encodings and character collections as the adapters report them.
 * The font tests write a small resource dictionary with a single font, let STestSource make a page
 * of it and take the adapter from ReadFirstFont. The last test needs no document and calls
 * GetCidSystemOfCMap directly.
 */
#include "pdfdoc/adapter/adapter_test_tools.h"
#include "pdfdoc/fonts/cid_system.h"

namespace PDFDOC {
namespace {

template <class T>
BSE::CObjectPtr<T> ReadFirstFont(const STestSource& source) {
  // Null if the first resource is not a T, so T also states which kind of adapter the test
  // expects.
  return dynamic_cast<T*>(source.GetPage()->CreateResourceExtractor(nullptr)->GetNext().Get());
}

TEST(FontAdapter, MetricsOfADamagedCidFont) {
  const STestSource source("",
                           "/Font<</F<</Subtype/Type0/Encoding/Identity-V/DescendantFonts[<</Subtype/CIDFontType0"
                           "/W[1[500 600]30 20 7 10 20 300 40]/DW2[900 -1100]/W2[5[-9 1 2 3]9 8 1 1 1]>>]>>>>");
  const auto font = ReadFirstFont<DOC::ICidKeyedFont>(source);
  DOC::CWidthTable widths;
  font->GetWidths(widths);
  // What survives of W is 1[500 600], for CIDs 1 and 2, and 10 20 300. The range 30 20 runs
  // backwards and the 40 at the end stands alone, so both are dropped, and CIDs 25 and 31 get the
  // default of 1000.
  EXPECT_EQ(widths.GetRanges().size(), 2u);
  for (auto [cid, width] : {std::pair{2, 600}, {20, 300}, {25, 1000}, {31, 1000}})
    EXPECT_EQ(widths.GetWidth(cid), width);
  DOC::CVerticalMetricsTable vertical;
  font->GetVerticalMetrics(vertical);
  EXPECT_EQ(vertical.GetWidth(5), (DOC::SVerticalMetrics{-9, 1, 2}));
  // The range 9 8 runs backwards and is dropped, so CID 9 gets the defaults of DW2.
  EXPECT_EQ(vertical.GetWidth(9), (DOC::SVerticalMetrics{-1100, 0, 900}));
  EXPECT_EQ(font->GetCidToGidMap({}), -1);
}

TEST(FontAdapter, AStandardFontDescribesItselfAndDiffersOnlyWhereItDoes) {
  const STestSource source("",
                           "/Font<</F<</Subtype/TrueType/BaseFont/Arial,Bold"
                           "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[65/A/Z]>>>>>>");
  const auto font = ReadFirstFont<DOC::ISimpleFont>(source);
  DOC::CFontDescription description;
  font->GetDescriptor(description);
  // The font has no descriptor, so the description comes from the standard font that its name
  // leads to.
  EXPECT_EQ(description.family, u"Helvetica");
  EXPECT_GT(description.weight, 400u);
  const auto encoding = font->GetEncoding();
  const auto& differences = dynamic_cast<DOC::IDifferenceEncoding&>(*encoding);
  EXPECT_EQ(differences.GetBaseEncoding()->GetKind(), DOC::IPredefinedSimpleEncoding::WinAnsi);
  const char* names[256] = {};
  differences.GetDifferences(names);
  EXPECT_STREQ(names[66], "Z");
  // Of 256 entries only 66 is filled: 65 is A in WinAnsiEncoding too, so listing it makes no
  // difference.
  EXPECT_EQ(std::ranges::count(names, nullptr), 255);
}

TEST(FontAdapter, CollectionsOfPredefinedCMaps) {
  // Each case gives name, version code, expected ordering and supplement. A name without a known
  // collection is to yield Unknown and 0, not an error.
  const std::tuple<const char*, unsigned, const char*, int> cases[] = {
      {"UniJIS-UCS2-H", 0x1300, "Japan1", 2}, {"UniJIS-UCS2-HW-V", 0x1400, "Japan1", 4}, {"V", 0, "Japan1", 1},
      {"UniCNS-UCS2-H", 0x1700, "CNS1", 3},   {"83pv-RKSJ-V", 0, "Unknown", 0},          {"", 0, "Unknown", 0}};
  for (const auto& [name, version, ordering, supplement] : cases) {
    EXPECT_EQ(GetCidSystemOfCMap(name, version).ordering, ordering) << name;
    EXPECT_EQ(GetCidSystemOfCMap(name, version).supplement, supplement) << name;
  }
}

}  // namespace
}  // namespace PDFDOC
