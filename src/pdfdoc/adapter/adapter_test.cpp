/*
 * Checks the adapters through the abstract interfaces, on documents that live in memory. Some
 * tests read the text of a small file, others create objects in a new document and look at the PDF
 * objects behind them. Much of it concerns identity: when two requests must give the same adapter,
 * when they must not, and what a result still holds once a cache is gone.
 */
#include "pdf/color/color_space.h"
#include "pdfdoc/adapter/adapter_test_tools.h"
#include "pdfdoc/adapter/form.h"
#include "pdfdoc/adapter/function.h"
#include "pdfdoc/adapter/image.h"
#include "pdfdoc/adapter/page.h"

namespace PDFDOC {
namespace {

using testing::ElementsAre;

TEST(DocumentAdapter, AFailedOpeningThrowsItsReason) {
  try {
    CDocument::OpenDocument(PDF::MakeInput("no file of this kind"), {});
    FAIL();
  } catch (const BSE::CContextError* error) {
    EXPECT_TRUE(error->GetCode() & BSE::ErrorBit);
    // The error is caught by pointer, so the handler has to dispose of it.
    BSE::DeleteError(error);
  }
}

// The page is opened for an update and gets one more operator, `q`. Read back, the old `/G gs`
// must still come first, and `G` must still be found through the page's resources.
TEST(PageAdapter, AppendedContentLeavesTheOldItsInheritedResources) {
  const PDF::CStreamPtr file = new BSE::CMemoryStream;
  file->CopyFrom(PDF::MakeInput(MakePages(2, "0 0 9 9", "/G gs", "/ExtGState<</G<</LW 2>>>>")), BSE::CopyAll);
  const auto document = CDocument::NewDocument();
  ASSERT_TRUE(document->Open(file, {}, true));
  document->CreatePageExtractor()->GetNext()->CreateOperatorGenerator(nullptr)->Add(
      DOC::COperator(DOC::COperator::Save));
  ASSERT_TRUE(document->Close());

  // Closing leaves the stream at no particular position to rely on, so it is rewound before it is
  // read back.
  file->Rewind();
  PDF::CTestDocument saved(PDF::ReadAll(file));
  EXPECT_EQ(PDF::ReadAll(saved.GetPage(1).GetContents()), "/G gs q\n");
  EXPECT_TRUE(saved.GetPage(1)["Resources"]["ExtGState"]["G"]);
}

// Object 6 is the stitching function and object 7 an exponential one. The middle entry of
// `Functions` is object 6 itself, which makes the ring.
TEST(FunctionAdapter, GivesWhatThereIsRoomForAndSurvivesRings) {
  STestSource source("", "",
                     {"<</FunctionType 3/Domain[0 9]/Bounds[2 5]/Encode[0 1 1 0 2 3]/Functions[7 0 R 6 0 R 7 0 R]>>",
                      "<</FunctionType 2/Domain[0 1]/N 2/C0[.1 .2]/C1[.3 .4]>>"});
  const auto function = source.document->GetFunction(source[6], &source.errors);
  const auto* stitching = dynamic_cast<DOC::IStitchingFunction*>(function.Get());
  ASSERT_TRUE(stitching);
  EXPECT_EQ(source.document->GetFunction(source[6], nullptr), function);
  double first[2] = {}, second[3] = {};
  // The three pairs of `Encode` are (0,1), (1,0) and (2,3). `first` has room for two of the starts
  // 0, 1, 2, and `second` takes the ends 1, 0, 3; the answer is the full count, 3, all the same.
  EXPECT_EQ(stitching->GetEncode(first, second), 3);
  EXPECT_THAT(first, ElementsAre(0, 1));
  EXPECT_THAT(second, ElementsAre(1, 0, 3));
  EXPECT_EQ(stitching->GetBounds(first), 2);
  EXPECT_THAT(first, ElementsAre(2, 5));
  DOC::IFunction::CList members;
  EXPECT_EQ(stitching->GetFunctions(members), 3);
  // The ring leaves a null in its place, so that the other members keep their positions, and both
  // mentions of object 7 give one adapter.
  EXPECT_TRUE(members[0] && !members[1] && members[2] == members[0]);
  EXPECT_EQ(members[0]->GetRange({}, {}), 0);
  EXPECT_EQ(source.errors.codes.size(), 1u);
}

// Index 1 looks up the byte FF, which is a tint of 1. The exponential function has the default
// ends 0 and 1 and the exponent 1, so it passes the tint on unchanged, and the gray comes out near
// 1. The base space and the function are needed for that after the cache was emptied.
TEST(ColorSpaceAdapter, WhatItHoldsOutlivesTheDocumentsCache) {
  STestSource source("", "", {"[/Indexed[/Separation/A[/CalGray<<>>]<</FunctionType 2/Domain[0 1]/N 1>>]1<00FF>]"});
  const PDF::CColorSpacePtr space =
      source.document->GetColorSpace(PDF::CColorSpace::Create(source.document, source[6]), nullptr);
  source.document->ForgetColorSpaces();
  const double index = 1;
  double gray = 0;
  EXPECT_TRUE(space->ToGray(&index, &gray));
  EXPECT_NEAR(gray, 1, 0.02);
}

// Both spaces are made from the same arguments. If they were one object, the colorant added to the
// second would show up in the first.
TEST(ColorSpaceAdapter, NewSpacesAreNeverShared) {
  STestTarget target;
  DOC::IResourceContainer& container = *target.document;
  const double unit[] = {0, 1};
  const char* const names[] = {"Spot"};
  const auto gray = container.GetDeviceColorSpace(DOC::DeviceGray);
  const auto tint = container.CreateExponentialFunction(unit, {}, {}, {}, 1);
  const auto first = container.CreateDeviceNColorSpace(names, gray, tint, nullptr, {});
  const auto second = container.CreateDeviceNColorSpace(names, gray, tint, nullptr, {});
  second->AddColorant(container.CreateSeparationColorSpace("Spot", gray, tint));
  EXPECT_FALSE(first->CreateColorantExtractor()->GetNext());
  EXPECT_TRUE(second->CreateColorantExtractor()->GetNext());
}

TEST(ImageAdapter, OnlyWhatContentCanHoldIsInline) {
  STestTarget target;
  CDocument& document = *target.document;
  const auto gray = document.GetDeviceColorSpace(DOC::DeviceGray);
  const auto create = [&](size_t bytes, DOC::IImageCompression* compression, DOC::CMask* mask) {
    return document.GetObjectOf(document.CreateImage(1, 1, 8, gray, compression, PDF::MakeInput(std::string(bytes, 0)),
                                                     nullptr, mask, nullptr, false));
  };
  const auto flate = document.CreateGenericDataCompression(0, 1, 1, 8, 1, true);
  // The short key and filter name are those of an inline image. One byte more, at 256, and the
  // full names of an image object are expected.
  EXPECT_TRUE(PDF::EqualsName(create(255, flate, nullptr)["F"], "Fl"));
  EXPECT_TRUE(PDF::EqualsName(create(256, flate, nullptr)["Filter"], "FlateDecode"));
  // Content can't hold these two compressions inline, so even 9 bytes make an image object with
  // the full key `Width`. The same goes for the colour key mask below, whose range 1 to 2 becomes
  // the second entry of `Mask`.
  EXPECT_TRUE(create(9, document.CreateJpeg2000Compression(), nullptr)["Width"]);
  EXPECT_TRUE(create(9, document.CreateJbig2Compression(nullptr), nullptr)["Width"]);
  EXPECT_EQ(create(9, flate, new DOC::CMask({1}, {2}))["Mask"][1]->GetIntegerValue(), 2);
}

TEST(ImageAdapter, ASoftMaskGetsItsMatteAfterItWasWritten) {
  STestTarget target;
  const auto image = target.document->CreateImage(1, 1, 8, target.document->GetDeviceColorSpace(DOC::DeviceGray),
                                                  nullptr, nullptr, PDF::MakeInput("x"), nullptr, nullptr, true);
  image->Finalize();
  auto& mask = dynamic_cast<CImage&>(*image);
  const DOC::CColor matte{0.5, 0.25, 1};
  // The first request after `Finalize` brings the matte in. The same matte is then accepted again,
  // while a request without one is refused, since the mask can serve only one of them.
  EXPECT_EQ(mask.GetSoftMaskObject(&matte)["Matte"][1]->GetRealValue(), 0.25);
  EXPECT_TRUE(mask.GetSoftMaskObject(&matte));
  EXPECT_FALSE(mask.GetSoftMaskObject(nullptr));
}

// The form reads the fill colour but not the line width. So `5 w` between the first two uses
// changes nothing, and the new colour before the third calls for another adapter.
TEST(FormAdapter, ContextsCountAsFarAsTheContentReadsThem) {
  STestSource source("1 0 0 rg /F Do 5 w /F Do 0 1 0 rg /F Do", "/XObject<</F 6 0 R>>",
                     {MakeStream("0 0 1 1 re f", "/Subtype/Form/BBox[0 0 1 1]")});
  std::vector<BSE::CObjectPtr<DOC::ITransparencyGroup>> forms;
  const auto extractor = source.GetPage()->CreateOperatorExtractor(nullptr);
  for (DOC::COperator op; (op = extractor->GetNext()).GetType();) {
    forms.push_back(op.Get<DOC::CFormOperation>()->form);
    // Each form is read to its end before the page goes on. Only then is it known what the form
    // depends on; until then the changed line width would count as a difference too.
    source.Extract(forms.back());
  }
  ASSERT_EQ(forms.size(), 3u);
  EXPECT_EQ(forms[0], forms[1]);
  EXPECT_NE(forms[0], forms[2]);
  EXPECT_EQ(source.Extract(forms[2]).at(0).Get<DOC::CPathPaint>()->fill.color, (DOC::CColor{0, 1, 0}));
}

}  // namespace
}  // namespace PDFDOC
