// The C interface: handles, sources of documents, and failures that must reach the caller.
#include <fcntl.h>
#include <unistd.h>
#include <cstring>
#include <thread>

#include "api/stream_adapter.h"
#include "test_files.h"
#include "test_page.h"
#include "test_server.h"

namespace {

// The red square reaches from (10, 10) to (40, 40), so a test can look for red at (20, 20).
const std::string Square = MakePages(3, "0 0 100 100", "1 0 0 rg 10 10 30 30 re f");

// This merely casts, so the result is valid as long as the string. A temporary string lasts until
// the call it is passed to has returned.
const VorluxChar* Wide(const std::u16string& text) { return reinterpret_cast<const VorluxChar*>(text.c_str()); }

// A document behind callbacks, which can be told to misbehave.
struct SSource {
  // ReadFails returns size_t(-1), and ClaimsTooMuch reports one byte more than was asked for
  // without filling the buffer. SeekFails refuses every seek, SeekFailsBeyondEnd just those past
  // the real end; the end itself is still allowed.
  enum EFault { None, ReadFails, ClaimsTooMuch, SeekFails, SeekFailsBeyondEnd };

  std::string bytes;
  EFault fault = None;
  int64_t surplus = 0;  // by which it overstates its length
  size_t place = 0;
  // Must be 1 after the document is closed, and also after an open that failed.
  int releases = 0;

  static SSource& Of(void* context) { return *static_cast<SSource*>(context); }
  // At the end it returns 0. The comparison with the size matters because std::string::copy throws
  // when it starts beyond the end, and place can lie there after a seek or after bytes was
  // shortened.
  static size_t Read(void* context, void* buffer, size_t count) {
    SSource& source = Of(context);
    if (source.fault == ReadFails || source.fault == ClaimsTooMuch)
      return source.fault == ReadFails ? size_t(-1) : count + 1;
    count = source.place < source.bytes.size() ? source.bytes.copy(static_cast<char*>(buffer), count, source.place) : 0;
    source.place += count;
    return count;
  }
  // The context is this object, so it must stay at its address while a converter may still call
  // back. Fault, surplus and bytes are looked up at each call, which lets a test change them after
  // opening. The null entry is write: the source can only be read.
  VorluxStreamCallbacks GetCallbacks() {
    return {[](void* context) { return std::ssize(Of(context).bytes) + Of(context).surplus; },
            [](void* context, int64_t position) {
              SSource& source = Of(context);
              const bool isBeyond = position > std::ssize(source.bytes);
              if (source.fault == SeekFails || (source.fault == SeekFailsBeyondEnd && isBeyond)) return 0;
              source.place = position;
              return 1;
            },
            [](void* context) { return int64_t(Of(context).place); },
            Read,
            nullptr,
            [](void* context) { ++Of(context).releases; },
            this};
  }
};

TEST(Interface, HandlesThatAreNoneGiveTheFailureValues) {
  // One handle is null, the other a pointer that no function of the interface has given out.
  for (VorluxHandle none : {VorluxHandle(nullptr), reinterpret_cast<VorluxHandle>(1)}) {
    // Null has an error code of its own, while the invented pointer gives 0. A code of 0 therefore
    // does not prove that a handle is good.
    EXPECT_EQ(VorluxGetErrorCode(none), none ? 0 : 0x8030FFFF);
    EXPECT_EQ(VorluxGetErrorMessageA(none), nullptr);
    EXPECT_EQ(VorluxGetColorSpace(none), 11);
    EXPECT_EQ(VorluxGetPageBoxType(none), 2);
    EXPECT_EQ(VorluxGetBilevelThreshold(none), -1);
    EXPECT_FALSE(VorluxOpenA(none, "x.pdf", nullptr) || VorluxRenderPage(none, 1) || VorluxCloseImage(none) ||
                 VorluxGetImage(none) || VorluxGetOcg(none, 0) || VorluxFaxHSetting(none));
    // These two have no result to check; it is enough that they return.
    VorluxSetDPI(none, 300);
    VorluxDestroyObject(none);
  }
}

TEST(Interface, EverySourceGivesTheSameImage) {
  CTestFolder folder;
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(Square));
  // This image is the measure: the other sources must give the same bytes.
  const std::string expected = converter.Encode(".png");
  ASSERT_FALSE(expected.empty());

  std::string path = folder.Write("é.pdf", Square), prefix = folder.Path("");
  // Widening the folder's path byte by byte works for ASCII. The é is given as UTF-16, so the
  // library has to turn it into the name under which the file was written.
  ASSERT_TRUE(VorluxOpenW(converter, Wide(std::u16string(prefix.begin(), prefix.end()) + u"é.pdf"), nullptr));
  ASSERT_TRUE(VorluxCreateImageA(converter, folder.Path("a.png").c_str()) && VorluxRenderPage(converter, 1));
  // The image goes to a file, so there is none in memory to hand out.
  EXPECT_EQ(VorluxGetImage(converter), nullptr);
  // The file is compared after this call, which completes it.
  ASSERT_TRUE(VorluxCloseImage(converter));
  EXPECT_TRUE(folder.Read("a.png") == expected);

  CTestServer server("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(Square.size()) + "\r\n\r\n" + Square);
  ASSERT_TRUE(VorluxOpenA(converter, ("http://" + server.GetHost() + "/a.pdf").c_str(), nullptr));
  EXPECT_TRUE(converter.Encode(".png") == expected);

  for (bool seekable : {true, false}) {
    // The seekable source claims 5000 bytes too many and refuses to go beyond its real end, so
    // whoever searches for the end of the document must cope with both. Without length, place and
    // seek it has to be read from front to back.
    SSource source{.bytes = Square, .fault = SSource::SeekFailsBeyondEnd, .surplus = 5000};
    VorluxStreamCallbacks callbacks = source.GetCallbacks();
    if (!seekable) {
      callbacks.getLength = callbacks.tell = nullptr;
      callbacks.seek = nullptr;
    }
    ASSERT_TRUE(VorluxOpenStreamA(converter, &callbacks, nullptr)) << seekable;
    EXPECT_TRUE(converter.Encode(".png") == expected);
    EXPECT_TRUE(VorluxClose(converter));
    EXPECT_EQ(source.releases, 1);
  }
}

TEST(Interface, AFailingSourceIsAnErrorAndNoBlankPage) {
  for (SSource::EFault fault : {SSource::ReadFails, SSource::ClaimsTooMuch}) {
    // The drawing stands behind a megabyte of blanks, so that a fault set after opening still
    // strikes while the page is read.
    SSource source{MakePages(1, "0 0 100 100", std::string(1 << 20, ' ') + "0 0 9 9 re f"), fault};
    VorluxStreamCallbacks callbacks = source.GetCallbacks();
    CTestConverter converter;
    EXPECT_FALSE(VorluxOpenStreamA(converter, &callbacks, nullptr));
    EXPECT_EQ(VorluxGetErrorCode(converter), 0x80300060);
    EXPECT_EQ(source.releases, 1);

    // The source recovers for the opening and fails again for the rendering. The same table
    // serves, since the callbacks look up the fault through the context.
    source.fault = SSource::None;
    ASSERT_TRUE(VorluxOpenStreamA(converter, &callbacks, nullptr));
    source.fault = fault;
    // An empty result is required, since a blank page would hide that the content could not be
    // read.
    EXPECT_EQ(converter.Encode(".png"), "");
    EXPECT_EQ(converter.GetRenderError(), 0x80300060);
  }
}

TEST(Interface, ADocumentThatIsCutShortWhileItIsOpenIsAnError) {
  const CTestFolder folder;
  // The 5000 surplus bytes remain when the source is cut, so the length it reports is wrong before
  // and after.
  SSource source{.bytes = MakePages(1, "0 0 100 100", std::string(1 << 20, ' ') + "0 0 9 9 re f"), .surplus = 5000};
  const VorluxStreamCallbacks callbacks = source.GetCallbacks();
  const std::string path = folder.Write("in.pdf", source.bytes);
  for (bool isFile : {true, false}) {
    CTestConverter converter;
    ASSERT_TRUE(isFile ? VorluxOpenA(converter, path.c_str(), nullptr)
                       : VorluxOpenStreamA(converter, &callbacks, nullptr));
    // 100000 bytes end among the blanks, so the drawing and what follows it are lost. The file and
    // the memory source are separate copies, and each round cuts its own.
    isFile ? std::filesystem::resize_file(path, 100000) : source.bytes.resize(100000);
    // Colour cannot be ruled out on a page that cannot be read in full, so the answer must be yes.
    EXPECT_TRUE(VorluxHasColor(converter, 1)) << "for all that is known";
    EXPECT_EQ(converter.Encode(".png"), "");
    EXPECT_EQ(converter.GetRenderError(), 0x80300060) << isFile;
  }
}

TEST(Interface, ASourceWithoutFunctionsIsRefusedWithAReason) {
  const VorluxStreamCallbacks none = {};
  // A table of null functions and no table at all must end with the same code. The cast gives both
  // list elements one type, which the loop needs.
  for (const VorluxStreamCallbacks* callbacks : {&none, static_cast<const VorluxStreamCallbacks*>(nullptr)}) {
    CTestConverter converter;
    EXPECT_FALSE(VorluxOpenStreamA(converter, callbacks, nullptr));
    EXPECT_EQ(VorluxGetErrorCode(converter), 0x80410101);
  }
}

TEST(Interface, AFailingSeekIsNoBlankPageEither) {
  SSource source{MakePages(1, "0 0 100 100", std::string(1 << 20, ' ') + "0 0 9 9 re f")};
  VorluxStreamCallbacks callbacks = source.GetCallbacks();
  CTestConverter converter;
  // The page is chosen before the fault is set, so that the failure falls into the rendering. A
  // failed seek has code 0x80300062, a failed read 0x80300060.
  ASSERT_TRUE(VorluxOpenStreamA(converter, &callbacks, nullptr) && VorluxSetPage(converter, 1));
  source.fault = SSource::SeekFails;
  EXPECT_EQ(converter.Encode(".png"), "");
  EXPECT_EQ(converter.GetRenderError(), 0x80300062);
}

TEST(Interface, AnImageIsCompleteOnlyWithAPage) {
  const CTestFolder folder;
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(Square) && VorluxCreateImageA(converter, folder.Path("x.png").c_str()));
  // 100 units at this resolution would be about 1.4e10 pixels, so the page is refused. The image
  // then has no page, and closing it must fail too.
  VorluxSetDPI(converter, 1e10);
  EXPECT_FALSE(VorluxRenderPage(converter, 1));
  EXPECT_EQ(VorluxGetErrorCode(converter), 0x80410407);
  EXPECT_FALSE(VorluxCloseImage(converter));
}

TEST(Interface, ANameThatCannotBeConvertedStillClosesTheImageBefore) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(Square) && VorluxCreateImageInMemoryA(converter, ".tif"));
  // 0xD800 is half of a surrogate pair and has no conversion. The image in memory must be closed
  // all the same, which the next call shows: it finds nothing to render into.
  EXPECT_FALSE(VorluxCreateImageW(converter, Wide(char16_t(0xD800) + std::u16string(u".tif"))));
  EXPECT_FALSE(VorluxRenderPage(converter, 1));
}

TEST(Interface, AnImageInMemoryOutlastsAConversion) {
  const CTestFolder folder;
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(Square));
  const std::string expected = converter.Encode(".tif");
  ASSERT_TRUE(VorluxCreateImageInMemoryA(converter, ".tif") && VorluxRenderPage(converter, 1));
  // The conversion has a document and an output of its own. The image rendered before is fetched
  // after it and must be unchanged.
  EXPECT_TRUE(
      VorluxConvertFileA(converter, folder.Write("in.pdf", Square).c_str(), folder.Path("out.tif").c_str(), ""));
  const VorluxByteArray* image = VorluxGetImage(converter);
  ASSERT_TRUE(image);
  EXPECT_EQ(std::string(image->data, image->data + image->size), expected);
}

TEST(Interface, TellsWhyADocumentDoesNotOpen) {
  CTestConverter converter;
  EXPECT_FALSE(VorluxOpenA(converter, "/no/such.pdf", nullptr));
  // Errors of the system come through as plain errno values, and the message contains the system's
  // text.
  EXPECT_EQ(VorluxGetErrorCode(converter), unsigned(ENOENT));
  EXPECT_THAT(VorluxGetErrorMessageA(converter), testing::HasSubstr(strerror(ENOENT)));
  EXPECT_FALSE(VorluxOpenW(converter, Wide(u"\xD800.pdf"), nullptr));
  EXPECT_EQ(VorluxGetErrorCode(converter), unsigned(EILSEQ));

  // Portfolios and forms that exist only as XFA are refused, each with its own code.
  for (auto [catalog, code] : {std::pair{"/Collection<<>>", 0x8041011Au},
                               std::pair{"/NeedsRendering true/AcroForm<</Fields[]/XFA 3 0 R>>", 0x80410117u}}) {
    EXPECT_FALSE(converter.Open(MakePages(1, "0 0 9 9", "", "", catalog)));
    EXPECT_EQ(VorluxGetErrorCode(converter), code);
    // A refused document must not stay half open.
    EXPECT_EQ(VorluxGetPageCount(converter), 0);
  }
  EXPECT_TRUE(converter.Open(Square));
  // Success clears the code of the failure before.
  EXPECT_EQ(VorluxGetErrorCode(converter), 0u);
}

TEST(Interface, AFailedCallDestroysNoFile) {
  CTestFolder folder;
  CTestConverter converter;
  // The input is a PDF under the name of an image, so the same file can be given as input and as
  // output.
  std::string input = folder.Write("in.png", Square), other = folder.Write("notes.txt", "notes");
  std::filesystem::create_symlink(input, folder.Path("link.png"));
  // The link has another name but leads to the input, so comparing the names would not be enough
  // to protect it.
  EXPECT_FALSE(VorluxConvertFileA(converter, input.c_str(), folder.Path("link.png").c_str(), nullptr));
  EXPECT_EQ(VorluxGetErrorCode(converter), 0x80410102);
  // The ending .txt names no image format. The call must fail before it opens the file for
  // writing, which would empty it.
  EXPECT_FALSE(VorluxConvertFileA(converter, input.c_str(), other.c_str(), nullptr));
  ASSERT_TRUE(VorluxOpenA(converter, input.c_str(), nullptr));
  // The document is still being read from this file, so it must not become the output.
  EXPECT_FALSE(VorluxCreateImageA(converter, input.c_str()));
  EXPECT_FALSE(VorluxCreateImageA(converter, other.c_str()));
  EXPECT_EQ(folder.Read("in.png"), Square);
  EXPECT_EQ(folder.Read("notes.txt"), "notes");

  EXPECT_FALSE(VorluxConvertFileA(converter, "/no/such.pdf", folder.Path("new.png").c_str(), nullptr));
  EXPECT_EQ(VorluxGetErrorCode(converter), unsigned(ENOENT));
  // The output did not exist before and is left empty. file_size would throw if it were missing.
  EXPECT_EQ(std::filesystem::file_size(folder.Path("new.png")), 0u);
}

TEST(Interface, AFullDiskIsReportedAfterTheDocumentHasGone) {
  CTestFolder folder;
  CTestConverter converter;
  std::string input = folder.Write("in.pdf", MakePages(1, "0 0 9 9", "")), full = folder.Path("full.png");
  // Linux answers writes to /dev/full with ENOSPC. The link gives the device a name that ends like
  // an image.
  std::filesystem::create_symlink("/dev/full", full);
  EXPECT_FALSE(VorluxConvertFileA(converter, input.c_str(), full.c_str(), nullptr));
  EXPECT_EQ(VorluxGetErrorCode(converter), unsigned(ENOSPC));

  ASSERT_TRUE(converter.Open(Square) && VorluxCreateImageA(converter, full.c_str()));
  // The results here are not checked, since buffered output may fail only later. CloseImage has to
  // report the failure, even with the document closed before it.
  VorluxRenderPage(converter, 1);
  VorluxClose(converter);
  EXPECT_FALSE(VorluxCloseImage(converter));
  EXPECT_EQ(VorluxGetErrorCode(converter), unsigned(ENOSPC));
}

TEST(Interface, ALayerHandleEndsWithItsDocument) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 9 9", "", "", "/OCProperties<</OCGs[6 0 R]/D<</Order[6 0 R]>>>>",
                                       {"<</Type/OCG/Name(Ink)>>"})));
  VorluxOcgHandle layer = VorluxGetOcg(converter, 0);
  EXPECT_EQ(VorluxGetOcg(converter, 1), nullptr);
  EXPECT_STREQ(VorluxOcgGetNameA(layer), "Ink");
  VorluxClose(converter);
  // The handle is still accepted but has lost its layer: it has no name, setting it does nothing,
  // and it counts as not visible.
  EXPECT_EQ(VorluxOcgGetNameA(layer), nullptr);
  VorluxOcgSetVisible(layer, 1);
  EXPECT_FALSE(VorluxOcgGetVisible(layer));
}

TEST(Interface, OpensObjectsBeyondFourGigabytes) {
  // The page and the table lie behind a hole in the file.
  constexpr int64_t Hole = 6'000'000'000;
  std::string start = "%PDF-1.7\n", objects, table;
  for (std::string object : {"1 0 obj<</Type/Catalog/Pages 2 0 R>>", "2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>",
                             "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R>>",
                             "4 0 obj<</Length 12>>stream\n0 0 9 9 re f\nendstream"}) {
    // The place is taken before the object is appended, so it is where the object begins. Beyond
    // 6'000'000'000 it has the ten digits that a table entry needs, without padding.
    table += std::to_string(Hole + objects.size()) + " 00000 n \n";
    objects += object + "\nendobj\n";
  }
  CTestFolder folder;
  std::string path = folder.Write("large.pdf", start);
  // Growing the file leaves a gap that takes no space where the file system supports holes.
  // Appending then starts right at Hole, and the temporary stream is closed at the end of its
  // statement, before the file is opened.
  std::filesystem::resize_file(path, Hole);
  std::ofstream(path, std::ios::app) << objects << "xref\n0 5\n0000000000 65535 f \n"
                                     << table << "trailer<</Size 5/Root 1 0 R>>\nstartxref\n"
                                     << Hole + objects.size() << "\n%%EOF\n";
  CTestConverter converter;
  ASSERT_TRUE(VorluxOpenA(converter, path.c_str(), nullptr));
  EXPECT_EQ(converter.Render().At(4, 4), Black);
}

TEST(Interface, OptionsHoldAlsoForWhatEarlierPagesHaveUsed) {
  const std::string pdf =
      MakePages(1, "0 0 100 100", "BT /F 9.3 Tf 5 60 Td (a) Tj ET",
                "/Font<</F<</Type/Font/Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FontBBox[0 0 1 1]/FirstChar 97/LastChar 97"
                "/Widths[1]/Encoding<</Differences[97/a]>>/CharProcs<</a 6 0 R>>>>>>",
                "", {MakeStream("1 0 0 0 1 1 d1 0.13 0.13 0.5 0.5 re f")});
  for (int options : {0x1, 0x40}) {
    CTestConverter used, fresh;
    ASSERT_TRUE(used.Open(pdf) && fresh.Open(pdf));
    // This rendering makes the converter keep what it needs for the glyph, before the options
    // change.
    const CPicture before = used.Render();
    VorluxSetOptions2(used, options);
    VorluxSetOptions2(fresh, options);
    const CPicture expected = fresh.Render();
    // Without this check an option that changes nothing would pass the comparison below.
    EXPECT_NE(expected, before) << options;
    EXPECT_EQ(used.Render(), expected) << options;
  }
}

// The sample has fonts, patterns and colour conversions: everything that converters share.
TEST(Interface, ConvertersInEightThreadsGiveTheSameBytes) {
  std::vector<std::string> images(8);
  {
    // The threads are joined when this vector goes at the end of the block, so the images are
    // complete before they are compared. Each thread writes to its own string, and the vector of
    // images does not grow meanwhile.
    std::vector<std::jthread> threads;
    for (std::string& image : images)
      threads.emplace_back([&image] {
        CTestConverter converter;
        if (VorluxOpenA(converter, ProjectFile("examples/sample.pdf").c_str(), nullptr))
          image = converter.Encode(".png");
      });
  }
  // Eight failures would also be equal, as eight empty strings.
  EXPECT_FALSE(images[0].empty());
  EXPECT_EQ(std::count(images.begin(), images.end(), images[0]), 8);
}

TEST(Interface, ADocumentWithoutANameComesFromAPipe) {
  int ends[2];
  // Keeps the real standard input, which is put back at the end for the tests that follow.
  const int input = dup(STDIN_FILENO);
  ASSERT_EQ(pipe(ends), 0);
  // Nobody reads yet, so the document must fit into the buffer of the pipe, or this would block.
  ASSERT_EQ(write(ends[1], Square.data(), Square.size()), std::ssize(Square));
  dup2(ends[0], STDIN_FILENO);
  // The writing end must be closed too, or the reader would wait for more and not see the end.
  for (int end : ends) close(end);
  CTestConverter converter;
  EXPECT_TRUE(VorluxOpenA(converter, nullptr, nullptr));
  EXPECT_EQ(converter.Render(3).At(20, 20), Red);
  VorluxClose(converter);
  EXPECT_NE(fcntl(STDIN_FILENO, F_GETFD), -1) << "it is still the caller's";
  dup2(input, STDIN_FILENO);
  close(input);
}

TEST(Interface, DuplicatesOfACallersStreamHavePlacesOfTheirOwn) {
  SSource source{"0123456789"};
  const VorluxStreamCallbacks callbacks = source.GetCallbacks();
  BSE::CObjectPtr<BSE::IStream> first = new BSE::CCAPIStreamAdapter(&callbacks, nullptr);
  ASSERT_TRUE(first->Skip(2));
  BSE::CObjectPtr<BSE::IStream> second = first->Duplicate();
  // The fifth byte stays zero and ends the text for the comparison.
  unsigned char read[5] = {};
  // The first stream stands at 2, the duplicate at the start, and they take turns: 2, 0, 3, 1.
  // Both use the one place of the source, so the adapter must seek when the turn changes.
  for (int i = 0; i < 4; ++i) (i % 2 ? second : first)->ReadRaw(read + i, 1);
  EXPECT_STREQ(reinterpret_cast<char*>(read), "2031");
  EXPECT_EQ(first->Write(read, 1), 0u);
  first = nullptr;
  // The duplicate still needs the source, so the release waits for the last of the two.
  EXPECT_EQ(source.releases, 0);
  second = nullptr;
  EXPECT_EQ(source.releases, 1);
}

}  // namespace
