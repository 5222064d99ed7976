/*
 * Runs page content, resources and metadata through the extractors and generators and compares
 * what comes out. STestSource opens a document built in memory, in which the extra streams get the
 * object numbers from 6 on, and STestTarget holds the document written to. Two of the tests walk
 * an extractor twice with a Reset after each pass, so that state left over from the first pass
 * would show in the second.
 */
#include "doc/metadata_entry.h"
#include "pdfdoc/adapter/adapter_test_tools.h"

namespace PDFDOC {
namespace {

// Each digit of types is the type of one operator: 1 for q, 2 for Q, 3 for cm, 4 for the filled
// path, 9 for text. Two open q around one text give 11922, where the extractor adds both restores
// at the end. After nonsense the second rectangle is missing and only the closing 2 follows.
TEST(ContentExtractor, ClosesWhatTheContentLeavesOpenAndTellsOfAFault) {
  const struct {
    const char* content;
    const char* types;
    bool stopsEarly;
  } cases[] = {
      {"", "", false},
      {"BT ET W n", "", false},
      {"q q BT /F 9 Tf (a) Tj", "11922", false},
      {"q 2 0 0 2 0 0 cm BT /F 9 Tf (a) Tj /Missing cs (b) Tj ET Q 0 0 1 1 re f", "1392", true},
      {"q 0 0 1 1 re f nonsense 0 0 1 1 re f", "142", true},
  };
  for (const auto& test : cases) {
    STestSource source(test.content, "/Font<</F<</Subtype/Type1/BaseFont/Courier>>>>");
    const auto extractor = source.GetPage()->CreateOperatorExtractor(nullptr);
    for (int run = 0; run < 2; ++run, extractor->Reset()) {
      std::string types;
      while (const int type = extractor->GetNext().GetType()) types += char('0' + type);
      EXPECT_EQ(types, test.types) << test.content;
      EXPECT_EQ(extractor->GetNext().GetType(), DOC::COperator::None);
      EXPECT_EQ(extractor->HasStoppedEarly(), test.stopsEarly) << test.content;
    }
  }
}

TEST(ContentGeneratorAdapter, RefusesTheResourcesOfAnotherDocument) {
  STestSource source("0 0 1 1 re f /I Do", "/XObject<</I 6 0 R>>",
                     {MakeStream("x", "/Subtype/Image/Width 1/Height 1")});
  STestTarget target;
  const auto generator = target.document->CreatePage({0, 0, 9, 9})->CreateOperatorGenerator(nullptr);
  int refused = 0;
  for (DOC::COperator& op : source.Extract(source.GetPage())) {
    try {
      generator->Add(std::move(op));
    } catch (const BSE::CContextError* error) {
      ++refused;
      BSE::DeleteError(error);
    }
  }
  // Both operators are refused, the plain filled rectangle as well as the image.
  EXPECT_EQ(refused, 2);
}

TEST(ResourceExtractor, PassesOverWhatItCannotHandOut) {
  STestSource source("",
                     "/ProcSet[/PDF]/Shading<</Bad<<>>>>/ColorSpace<</P/Pattern/Q[/Pattern/DeviceRGB]>>"
                     "/XObject<</F 6 0 R/I 7 0 R>>/Font<</T<</Subtype/Type3>>/F<</Subtype/Type1/BaseFont/Courier>>>>",
                     {MakeStream("", "/Subtype/Form"), MakeStream("x", "/Subtype/Image/ImageMask true")});
  const auto extractor = source.GetPage()->CreateResourceExtractor(nullptr);
  for (int run = 0; run < 2; ++run, extractor->Reset()) {
    // P has no base space and gives nothing, so the first result is the DeviceRGB under Q.
    EXPECT_TRUE(dynamic_cast<DOC::IDeviceColorSpace*>(extractor->GetNext().Get()));
    EXPECT_TRUE(dynamic_cast<DOC::IImageMask*>(extractor->GetNext().Get()));
    EXPECT_TRUE(dynamic_cast<DOC::ISimpleFont*>(extractor->GetNext().Get()));
    EXPECT_FALSE(extractor->GetNext());
  }
}

TEST(MetadataEntries, AreTheTextsOfTheStreamDictionary) {
  STestSource source(
      PDF::MakeFileWith({MakeStream("", "/Type/Metadata/Subtype/XML/N 3/F(file)/Note(Caf\\351)")}, "/Metadata 6 0 R"));
  STestTarget target;
  const auto entries = source.document->CreateMetadataExtractor(nullptr);
  target.document->CreateMetadataGenerator()->Add(entries->GetNext());
  // Type, Subtype, N and F gave no entry, so Note was the first and only one.
  EXPECT_EQ(entries->GetNext().kind, DOC::CMetadataEntry::None);

  const DOC::CMetadataEntry entry = STestSource(target.Close()).document->CreateMetadataExtractor(nullptr)->GetNext();
  EXPECT_EQ(entry.key, u"Note");
  EXPECT_EQ(entry.value, u"Café");
}

}  // namespace
}  // namespace PDFDOC
