// Documents that the creator makes, as other programs and our own renderer see them.

#include "bse/file/file_stream.h"
#include "bse/filters/filter_test_tools.h"
#include "doc/cms/lcms_profile.h"
#include "edit/creator/creator.h"
#include "edit/creator/error_codes.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "image/codec/codec_test_tools.h"
#include "pdf/catalog/embedded_file.h"
#include "pdf/catalog/outline.h"
#include "pdf/color/calibrated_color_space.h"
#include "pdf/color/icc_based_color_space.h"
#include "pdf/color/indexed_color_space.h"
#include "pdf/color/tint_color_space.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/file/file.h"
#include "test_files.h"
#include "test_fonts.h"
#include "test_memory.h"
#include "test_page.h"
#include "test_tools.h"

namespace PDF {
namespace {

using BSE::MakeStream;
using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// Documents are written to a file with the creator and then looked at from outside, by tools such
// as qpdf, pdftotext, pdffonts, pdftoppm and mutool, and by our own renderer. A test usually makes
// a CNewDocument, draws through the writer that DrawPage hands to its callback, calls Finish and
// only then reads the file. The sheet in LooksTheSameEverywhere has cells of colours, shadings and
// images in its lower half and lines of text in its upper half. The pages are 400 points wide and
// high, a multiple of the cell, so that they divide into 8 x 8 cells.
constexpr int Side = 400, Cell = 50;

// A new document in a file, and the page that is being drawn.
class CNewDocument : public CCreator {
public:
  // The base class is constructed before the members, so the recorder it gets must be static. For
  // the same reason Create waits for the body, when the folder and the path exist.
  explicit CNewDocument(const char* version = "pdf1.7") : CCreator(&errors) {
    SetVersion(CConformance::FromKey(version));
    EXPECT_TRUE(Create(BSE::MakeObject<BSE::CFileStream>(path.c_str(), BSE::CFileStream::ForWriting)));
  }

  template <class Draw>
  void DrawPage(Draw draw) {
    // The content is drawn first, with the dictionary that then becomes the page's resources. The
    // order of the && matters, and a step that fails leaves out those behind it.
    CScopedPage page = CreatePage();
    page.SetMediaBox({0, 0, Side, Side});
    const CObjectPtr resources = MakeDictionary();
    EXPECT_TRUE(page.AppendContents(DrawContent(resources, draw)) && page.SetResources(resources) && AddPage(page));
  }

  template <class Draw>
  CStreamPtr DrawContent(const CObjectPtr& resources, Draw draw) {
    const CStreamPtr content = new BSE::CMemoryStream;
    CContentGeneratorEx writer(this, resources, content);
    draw(writer);
    EXPECT_TRUE(writer.Close());
    return content;
  }

  template <class Draw>
  CObjectPtr DrawForm(const CObjectPtr& group, Draw draw) {
    // The form is a unit square, so it fills whatever cell it is painted into.
    const CObjectPtr resources = MakeDictionary(), form = CreateFormXObject({0, 0, 1, 1});
    form->Encode(DrawContent(resources, draw), "FlateDecode", nullptr);
    return AddEntries(form, {{"Resources", resources}, {"Group", group}});
  }

  CFont* Installed(const char16_t* name, const char* encoding, bool subset = true, bool embed = true) {
    // The fonts are looked up among those installed, so the machine that runs the tests needs the
    // Liberation and Droid fonts named below.
    return CreateInstalledFont(CInstalledFontCollection::Get().FindFont(name), encoding, subset, embed);
  }

  void Finish() {
    EXPECT_TRUE(Close());
    // The recorder is shared by all documents of the process. A test that provokes errors must
    // therefore take them out, or a later Finish fails.
    EXPECT_THAT(errors.codes, testing::IsEmpty());
    RunTool("qpdf --check " + path);
  }
  std::string GetText() const { return RunTool("pdftotext -raw " + path + " -"); }
  // Blanks, line ends and quotes are removed, so the patterns in the tests are written without
  // them. The u: in them is how qpdf marks a text string.
  std::string GetObjects() const { return RunTool("qpdf --json=2 --json-key=qpdf " + path + " | tr -d ' \\n\"'"); }

  static inline BSE::CCodeRecorder errors;
  const CTestFolder folder;
  const std::string path = folder.Path("new.pdf");
};

bool ShowLine(CContentGeneratorEx& writer, CFont* font, int line, const char16_t* text) {
  writer.SetFont(font);
  writer.SetFontSize(20);
  writer.SetTextPosition(10, Side - 25 * line);
  return writer.ShowText(text);
}

// The corner serves as both x and y, so the squares lie on the diagonal.
void FillSquare(CContentGeneratorEx& writer, CColorSpace* space, const DOC::CColor& color, double corner = 0,
                double side = 1) {
  writer.SetFillColorSpace(space);
  writer.SetFillColor(color);
  writer.Rectangle(corner, corner, side, side);
  writer.Fill();
}

// Hands out the cells of a page's lower half, each as a unit square.
class CCells {
public:
  explicit CCells(CContentGeneratorEx& writer) : m_writer(writer) {}

  template <class Draw>
  void Next(Draw draw) {
    m_writer.Save();
    // The cells run from the lower left to the right and then upwards, with a margin of 5: the
    // ninth, count 8, begins at 5 55. There is room for 32 before they would run into the text.
    m_writer.ConcatMatrix({40, 0, 0, 40, 5. + Cell * (m_count % 8), 5. + Cell * (m_count / 8)});
    // It is raised before drawing, so a failure in Paint names a number one higher than the same
    // cell has in Fill.
    ++m_count;
    draw();
    // Restoring takes back the matrix and also everything the callback set, such as a colour or a
    // soft mask, so that the next cell starts afresh.
    m_writer.Restore();
  }
  void Fill(CColorSpace* space, const DOC::CColor& color) {
    ASSERT_TRUE(space) << m_count;
    Next([&] { FillSquare(m_writer, space, color); });
  }
  void Paint(const CObjectPtr& object) {
    Next([&] { EXPECT_TRUE(m_writer.PaintXObject(object)) << m_count; });
  }

private:
  CContentGeneratorEx& m_writer;
  int m_count = 0;
};

void DrawColors(CNewDocument& document, CCells& cells) {
  constexpr double White[] = {0.9642, 1, 0.8249};
  CColorSpace* rgb = document.GetDeviceColorSpace(DOC::DeviceRGB);
  cells.Fill(document.GetDeviceColorSpace(DOC::DeviceGray), {0.5});
  cells.Fill(rgb, {0.9, 0.3, 0.2});
  cells.Fill(document.GetDeviceColorSpace(DOC::DeviceCMYK), {0, 0.3, 0.8, 0});
  cells.Fill(document.CreateDefaultCalGrayColorSpace(), {0.7});
  cells.Fill(document.CreateDefaultCalRGBColorSpace(), {0.3, 0.7, 0.4});
  cells.Fill(document.CreateLabColorSpace(White, nullptr, nullptr), {50, 30, -40});
  cells.Fill(document.CreateICCBasedColorSpace(MakeStream(DOC::ClcmsProfile::CreateSRGB().GetBytes())),
             {0.2, 0.4, 0.9});
  cells.Fill(document.CreateICCBasedColorSpace(MakeStream(DOC::ClcmsProfile::CreateSGray().GetBytes())), {0.3});
  const unsigned char table[] = {0, 0, 0, 60, 200, 200};
  // Index 1 takes the second triple of the table, 60 200 200.
  cells.Fill(document.CreateIndexedColorSpace(2, table, rgb), {1});
  cells.Fill(document.CreateSeparationFromCMYK(u"Crème", {0, 0.2, 0.4, 0.1}), {1});
  const BSE::WChar* inks[] = {u"A", u"B"};
  // The function only pushes 0.5 on top of its two inputs, so the inks 0.9 and 0.5 become the RGB
  // colour 0.9 0.5 0.5.
  const CObjectPtr mix = document.CreatePostScriptFunction(2, 3, nullptr, nullptr, MakeStream("{0.5}"));
  cells.Fill(document.CreateDeviceNColorSpace(2, inks, rgb, mix), {0.9, 0.5});
}

void DrawShadingsAndGroups(CNewDocument& document, CContentGeneratorEx& writer, CCells& cells) {
  CColorSpace *rgb = document.GetDeviceColorSpace(DOC::DeviceRGB),
              *gray = document.GetDeviceColorSpace(DOC::DeviceGray);
  const unsigned size[] = {2, 2};
  // The first input varies fastest: red is at 0 0, green at 1 0, blue at 0 1 and yellow at 1 1.
  const CObjectPtr corners = document.CreateSampledFunction(2, 3, nullptr, nullptr, size, 8,
                                                            MakeStream(BSE::FromHex("ff0000 00ff00 0000ff ffff00")));
  cells.Next([&] { writer.PaintShading(document.CreateFunctionShading({0, 0, 1, 1}, rgb, {}, corners)); });
  // PDF/A-1 allows no transparency, so the groups and soft masks below are left to the other
  // versions.
  if (document.GetVersion().GetPart() == 1) return;

  // The two squares overlap from 0.3 to 0.7. There the blue mixes with the red in an ordinary
  // group and replaces it in a knockout group, so the two cells must differ.
  const auto overlapping = [&](CContentGeneratorEx& form) {
    form.SetFillAlpha(0.6);
    FillSquare(form, rgb, {0.9, 0.1, 0.1}, 0, 0.7);
    FillSquare(form, rgb, {0.1, 0.1, 0.9}, 0.3, 0.7);
  };
  for (bool knockout : {false, true})
    cells.Paint(document.DrawForm(document.CreateTransparencyGroup(rgb, true, knockout), overlapping));
  for (bool alpha : {false, true}) {
    // The mask is a gray square in the middle. Read as alpha it lets the green through in full,
    // read as luminosity only in part.
    const CObjectPtr group = document.DrawForm(document.CreateTransparencyGroup(gray, true, false),
                                               [&](auto& form) { FillSquare(form, gray, {0.5}, 0.25, 0.5); });
    cells.Next([&] {
      writer.SetSoftMask(document.CreateSoftMask(alpha, group));
      FillSquare(writer, rgb, {0, 0.4, 0});
    });
  }
}

// 16 x 16 pixels: the upper half has one value, the lower another.
CStreamPtr MakeImageFile(const char* name, CCodec::EColorSpace space, int components, int bits, const char* upper,
                         const char* lower) {
  SPicture picture{16, 16, space, components, bits};
  // This is the size of eight rows. The bytes given are repeated until each half is full, so their
  // number has to divide this size: for 16 RGB pixels a row has 48 bytes and a half 384.
  const size_t half = picture.GetRowSize() * 8;
  while (picture.samples.size() < 2 * half) picture.samples += FromHex(picture.samples.size() < half ? upper : lower);
  return MakeStream(WriteFile(name, picture));
}

void DrawImages(CNewDocument& document, CContentGeneratorEx& writer, CCells& cells) {
  CImage photo = document.CreateImage(MakeImageFile(".jpg", CCodec::RGB, 3, 8, "e08020", "2080e0"));
  // The lower half is fully transparent, so what lies beneath has to show through.
  const CImage cutOut = document.CreateImage(MakeImageFile(".png", CCodec::RGBAlpha, 4, 8, "c02080ff", "00000000"));
  cells.Paint(cutOut);
  cells.Next([&] {
    writer.SetFillColorSpace(document.GetDeviceColorSpace(DOC::DeviceRGB));
    writer.SetFillColor({0.1, 0.5, 0.5});
    EXPECT_TRUE(writer.PaintXObject(document.CreateImageMask(MakeImageFile(".tif", CCodec::Gray, 1, 1, "ff", "00"))));
  });
  // A mask needs one bit for each pixel, so the same picture with eight bits is refused.
  EXPECT_FALSE(document.CreateImageMask(MakeImageFile(".tif", CCodec::Gray, 1, 8, "ff", "00")));
  // Alternates, OPI entries and the references and PostScript below are not allowed in PDF/A,
  // which gets the plain photo.
  if (document.GetVersion().IsPdfA()) return cells.Paint(photo);

  photo.AddAlternate(document.CreateAlternateImage(false, cutOut, nullptr));
  photo.SetOPI(document.CreateOPI("photo.tif", 16, 16, {0, 0, 0, 1, 1, 1, 1, 0}));
  cells.Paint(photo);
  // What only other programs than viewers show.
  cells.Paint(document.CreateReferenceXObject({0, 0, 1, 1}, MakeString("other.pdf"), 0));
  cells.Paint(document.CreatePostScriptXObject({0, 0, 1, 1}, MakeStream("% nothing"), nullptr, false));
  cells.Paint(document.CreateExternalFormXObject({0, 0, 1, 1}, MakeString("form.txt"), nullptr, nullptr));
}

CFont* MakeBarFont(CNewDocument& document) {
  // The glyphs are drawn in units of a tenth, so a height of 8 is 0.8 of the font size.
  const CObjectPtr font = document.CreateType3Font(u"Bars", {0, 0, 10, 10}, {0.1, 0, 0, 0.1, 0, 0});
  for (const auto& [letter, height] : {std::pair(u"c", 8), {u"a", 4}}) {
    const CObjectPtr procedure = document.GetFile()->CreateObject();
    const auto draw = [&](CContentGeneratorEx& glyph) {
      // The width of 8 must be the same as the one given to AddType3Glyph, since a PDF states it
      // in both places.
      glyph.WriteGlyphWidthAndBox(8, 0, 0, 0, 6, height);
      glyph.Rectangle(0, 0, 6, height);
      glyph.Fill();
    };
    // The glyphs only fill a rectangle in the current colour, so they need no resources.
    procedure->Encode(document.DrawContent(nullptr, draw), "FlateDecode", nullptr);
    document.AddType3Glyph(font, *letter, letter, procedure, 8);
  }
  // The font is created from its dictionary after all the glyphs are in it.
  return CFont::Create(&document, font);
}

void DrawText(CNewDocument& document, CContentGeneratorEx& writer) {
  const STestGlyph wedge{"W", "0 900 hsbw 0 hmoveto 800 hlineto 700 vlineto closepath endchar"};
  const auto set = MakeFontSet({{"V", "900 0 hmoveto 800 0 -400 700 rlineto endchar"}});
  // The encoding "greek" is found as greek.txt in the working directory. That is moved to the
  // test's folder just while the font is created and then put back, as it belongs to the whole
  // process.
  const std::filesystem::path working = std::filesystem::current_path();
  // The table may have remarks, and blanks or tabs between a code and its character. The third
  // entry is not used by the text.
  document.folder.Write("greek.txt", "# from a table\n0xE1 0x03B1\n0xE2\t0x03B2\n0xE3 0x03B3\n");
  std::filesystem::current_path(document.folder.Path(""));
  CFont* greek = document.Installed(u"LiberationSerif", "greek");
  std::filesystem::current_path(working);

  // Asking the document for the space, and not naming it, gives PDF/A its calibrated one. Choosing
  // a space also sets its first colour, black.
  writer.SetFillColorSpace(document.GetDeviceColorSpace(DOC::DeviceGray));
  EXPECT_TRUE(ShowLine(writer, document.Installed(u"LiberationSans", "WinAnsiEncoding"), 1, u"Simple Aß€"));
  EXPECT_TRUE(ShowLine(writer, document.Installed(u"LiberationSerif", "Identity-H"), 2, u"Composite Привет é"));
  EXPECT_TRUE(ShowLine(writer, greek, 3, u"Code page αβ"));
  EXPECT_TRUE(ShowLine(writer, document.Installed(u"DroidSansFallback", "UniJIS-UCS2-H"), 4, u"日本"));
  EXPECT_TRUE(ShowLine(writer, MakeBarFont(document), 5, u"acca"));
  EXPECT_TRUE(ShowLine(writer, document.CreateFont(MakeStream(MakeType1({wedge})), nullptr, "Identity-H", true, true),
                       6, u"WW"));
  for (const char* encoding : {"WinAnsiEncoding", "Identity-H"}) {
    writer.SetFont(document.CreateFont(MakeStream(WriteFontSet(*set)), nullptr, encoding, true, true));
    EXPECT_TRUE(writer.ShowText(u"VV"));
  }
  // PDF/A demands that all fonts are embedded, and the next two are not.
  if (document.GetVersion().IsPdfA()) return;
  EXPECT_TRUE(
      ShowLine(writer, document.Installed(u"LiberationMono", "WinAnsiEncoding", true, false), 7, u"Set é Жук λ"));
  writer.SetFont(document.CreateStandardFont(u"Helvetica", "WinAnsiEncoding"));
  EXPECT_TRUE(writer.ShowText(u" Standard"));
}

// The largest difference between the mean colours of two cells.
int CompareCells(const CPicture& a, const CPicture& b) {
  int largest = 0;
  for (int cell = 0; cell < Side * Side / (Cell * Cell); ++cell)
    for (int SRGB::*component : {&SRGB::r, &SRGB::g, &SRGB::b}) {
      int sum = 0;
      for (int i = 0; i < Cell * Cell; ++i) {
        const int x = cell % (Side / Cell) * Cell + i % Cell, y = cell / (Side / Cell) * Cell + i / Cell;
        // The differences are added with their signs, so edges that two renderers smooth
        // differently cancel out, while a missing or wrongly coloured object remains. If 250 of
        // the 2500 pixels are off by 255, the cell yields 25.
        sum += a.At(x, y).*component - b.At(x, y).*component;
      }
      largest = std::max(largest, std::abs(sum) / (Cell * Cell));
    }
  return largest;
}

TEST(CreatedDocument, LooksTheSameEverywhere) {
  for (const std::string version : {"pdf1.7", "pdfa-1b", "pdf2.0"}) {
    SCOPED_TRACE(version);
    CNewDocument document(version.c_str());
    document.DrawPage([&](CContentGeneratorEx& writer) {
      CCells cells(writer);
      DrawColors(document, cells);
      DrawShadingsAndGroups(document, writer, cells);
      DrawImages(document, writer, cells);
      DrawText(document, writer);
    });
    document.Finish();
    EXPECT_THAT(document.GetText(), HasSubstr("Simple Aß€\nComposite Привет é\nCode page αβ\n日本\n"));
    const CPicture ours = RenderPDF(document.folder.Read("new.pdf"));
    // Thin text hardly changes the mean of a cell, so a page without it might pass the comparison
    // below. This makes sure that the upper half is not empty.
    EXPECT_GT(ours.CountPainted(0, Side / 2, Side, Side), 3000);
    // At 72 dots per inch a point is a pixel, so all the pictures are 400 x 400 and can be
    // compared cell by cell.
    for (const char* viewer : {"pdftoppm -r 72 ", "mutool draw -q -O 0 -F ppm -o - "})
      EXPECT_LT(CompareCells(ours, CPicture::FromPPM(RunTool("(" + (viewer + document.path) + " 2>/dev/null)"))), 24)
          << viewer;
    if (version != "pdfa-1b") continue;
    // The picture with alpha is in this document too, yet no soft mask may be written for it. The
    // CharSet names the one glyph that was used of the Type 1 font.
    EXPECT_THAT(document.GetObjects(),
                AllOf(HasSubstr("/CIDSet"), HasSubstr("/CharSet:u:/W,"), Not(HasSubstr("/SMask"))));
    // The first of the three columns says whether a font is embedded, and none may say no.
    EXPECT_THAT(RunTool("pdffonts " + document.path), Not(ContainsRegex(" no +(no|yes) +(no|yes) ")));
  }
}

TEST(CreatedDocument, FontsAreMadeOnceAndAnewAfterACommit) {
  CNewDocument document;
  CFont* first = document.Installed(u"LiberationSans", "Identity-H");
  // The same arguments must give the same object, or each use would add a font to the file.
  EXPECT_EQ(document.Installed(u"LiberationSans", "Identity-H"), first);
  document.DrawPage([&](auto& writer) { ShowLine(writer, first, 1, u"один"); });
  document.DrawPage([&](auto& writer) {
    // ShowLine sets the other font again before any text, so no character of this one is ever
    // used.
    writer.SetFont(document.Installed(u"LiberationMono", "WinAnsiEncoding"));  // named, but never shown
    writer.BeginText();
    ShowLine(writer, first, 1, u"два");
  });
  ASSERT_TRUE(document.Commit());
  document.DrawPage([&](auto& writer) {
    // After the commit the font can still show letters its subset already has. All of this word
    // occur in the two earlier ones, but я does not.
    EXPECT_TRUE(ShowLine(writer, first, 1, u"вода"));
    double width;
    EXPECT_FALSE(writer.GetTextWidths(u"я", &width)) << "it is no longer in the font";
    // Asking again after the commit gives a font that can take new letters.
    EXPECT_TRUE(ShowLine(writer, document.Installed(u"LiberationSans", "Identity-H"), 2, u"три"));
  });
  document.Finish();
  EXPECT_EQ(document.GetText(), "один\n\fдва\n\fвода\nтри\n\f");
  // The last three fonts listed must all be embedded subsets with a map to Unicode.
  EXPECT_THAT(RunTool("pdffonts " + document.path), ContainsRegex("([A-Z]{6}\\+[^\n]* yes yes yes [^\n]*\n){3}$"));
  // Whole fonts would make the file far larger, so the size shows that only subsets were written.
  EXPECT_LT(document.folder.Read("new.pdf").size(), 40'000u);
}

TEST(CreatedDocument, CodesAsTheyAreReachTheSubsetToo) {
  CNewDocument document;
  document.DrawPage([&](auto& writer) {
    // The empty text only sets the font and the position. The code that follows is then the only
    // thing that can bring M into the subset.
    ShowLine(writer, document.Installed(u"LiberationSans", "WinAnsiEncoding"), 1, u"");
    writer.ShowString("M");
  });
  document.Finish();
  EXPECT_GT(RenderPDF(document.folder.Read("new.pdf")).CountPainted(), 80);
  // 77 is the code of M, and a single width means that nothing else was taken along.
  EXPECT_THAT(document.GetObjects(), AllOf(HasSubstr("/FirstChar:77,"), HasSubstr("/Widths:[833]")));
}

TEST(CreatedDocument, WholeFontsAreWrittenAtOnce) {
  CNewDocument document;
  for (const char* encoding : {"WinAnsiEncoding", "Identity-H"})
    document.DrawPage([&](auto& writer) {
      EXPECT_TRUE(ShowLine(writer, document.Installed(u"LiberationSans", encoding, false), 1, u"Größe"));
    });
  document.Finish();
  EXPECT_EQ(document.GetText(), "Größe\n\fGröße\n\f");
  // Embedded, but no subset, in both cases. Only the composite font needs a map to Unicode. The
  // dot also matches the end of a line, so the pattern spans both fonts.
  EXPECT_THAT(RunTool("pdffonts " + document.path), ContainsRegex("yes no  no .*yes no  yes "));
}

TEST(CreatedDocument, SymbolicFontsAreEmbeddedAndReachedByCode) {
  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(100), SquareGlyph(500)});
  // In a symbolic font the codes lie at F000 and above, so B, 42, must be found at F042 and show
  // glyph 2. Glyph 1, which belongs to A, is much smaller and would fail the count of pixels.
  tables["cmap"] = MakeCharacterMap({{3, 0, MakeFormat4({{0xF041, 1}, {0xF042, 2}})}});
  for (bool embed : {false, true}) {
    CNewDocument document;
    CFont* font = document.CreateFont(MakeStream(MakeSfnt(tables)), nullptr, "WinAnsiEncoding", true, embed);
    // Without embedding the font stays simple only if its program is in the file, so here it
    // becomes composite.
    EXPECT_EQ(font->IsComposite(), !embed);
    document.DrawPage([&](auto& writer) { EXPECT_TRUE(ShowLine(writer, font, 1, u"B")) << embed; });
    document.Finish();
    EXPECT_NEAR(CPicture::FromPPM(RunTool("pdftoppm -r 72 " + document.path)).CountPainted(), 110, 12) << embed;
  }
}

TEST(CreatedDocument, PdfA2LeavesOutWhatTheFontLacks) {
  CNewDocument document("pdfa-2b");
  const std::string program = MakeType1({{"A", "0 500 hsbw 0 hmoveto 400 hlineto 400 vlineto closepath endchar"}});
  CFont* font = document.CreateFont(MakeStream(program), nullptr, "WinAnsiEncoding", true, true);
  // These are the advances wanted for each character at size 20. A is 500 wide, which makes 10, so
  // it needs no correction. The missing x and y leave a gap of 7 + 3 = 10, or 500 thousandths of
  // the size, written as -500 because positive numbers in TJ move back.
  const double widths[] = {10, 7, 3, 10};
  const CStreamPtr content = document.DrawContent(MakeDictionary(), [&](auto& writer) {
    ShowLine(writer, font, 1, u"");
    // The result is false because characters were left out, although the rest is written.
    EXPECT_FALSE(writer.ShowText(u"AxyA", widths));
  });
  content->Rewind();
  EXPECT_THAT(BSE::ReadAll(*content), HasSubstr("[(A)-500(A)] TJ"));
}

TEST(CreatedDocument, RefusesWhatIsNoFontAndPathsForEncodings) {
  CNewDocument document;
  EXPECT_FALSE(document.CreateFont(MakeStream("no font"), nullptr, "WinAnsiEncoding", true, true));
  // Taking the codes out also empties the shared recorder for the tests that follow.
  EXPECT_THAT(std::exchange(document.errors.codes, {}), testing::ElementsAre(Code::UnreadableFontProgram));
  document.folder.Write("page.txt", "0x41 0x03B1\n");
  // The table exists and would be found by its path, but only a bare name is looked up. The font
  // falls back to WinAnsiEncoding.
  CFont* font = document.Installed(u"LiberationSans", document.folder.Path("page").c_str());
  EXPECT_TRUE(EqualsName(font->Get("Encoding"), "WinAnsiEncoding"));
}

TEST(CreatedDocument, PdfAGetsCalibratedColorsUnlessItsIntentFits) {
  const auto families = [](const char* version, const DOC::ClcmsProfile* intent) {
    CNewDocument document(version);
    // The intent has to be there before the first colour space is asked for, as it decides which
    // ones may stay as they are.
    EXPECT_TRUE(!intent || document.CreateOutputIntent(MakeStream(intent->GetBytes())));
    std::string names;
    for (int kind = 0; kind < 3; ++kind) names += document.GetDeviceColorSpace(kind)->GetName() + std::string(" ");
    // The palette has one entry of three bytes. Element 1 of the result is its base, which must be
    // replaced just as a space used directly.
    const CObjectPtr palette =
        MakeArray({MakeName("Indexed"), MakeName("DeviceRGB"), MakeInteger(0), MakeString("abc")});
    return names + CColorSpace::Create(&document, document.MakeColorSpaceConformant(palette)[1])->GetName();
  };
  const auto rgb = DOC::ClcmsProfile::CreateSRGB(), cmyk = DOC::ClcmsProfile::CreateBuiltInCMYK();
  EXPECT_EQ(families("pdf1.7", nullptr), "DeviceGray DeviceRGB DeviceCMYK DeviceRGB");
  EXPECT_EQ(families("pdfa-2b", nullptr), "CalGray CalRGB ICCBased CalRGB");
  // An RGB intent covers gray and RGB, a CMYK intent gray and CMYK. What it does not cover is
  // replaced.
  EXPECT_EQ(families("pdfa-2b", &rgb), "DeviceGray DeviceRGB ICCBased DeviceRGB");
  EXPECT_EQ(families("pdfa-2b", &cmyk), "DeviceGray CalRGB DeviceCMYK CalRGB");
}

TEST(CreatedDocument, ACollectionTakesFieldsUntilItIsClosed) {
  CNewDocument document("pdf1.4");
  // Without a collection there is nothing to add a field to. The refusal records no error, or
  // Finish would fail.
  EXPECT_FALSE(document.AddSchemaField(u"Name", CCreator::FileName, CCreator::Unsorted, true));
  ASSERT_TRUE(document.CreateCollection(0x1700, CCreator::TileView));
  document.AddSchemaField(u"Name", CCreator::FileName, CCreator::Ascending, true);
  ASSERT_TRUE(document.Commit());
  // The commit has already written the collection, and the second field must still join the first
  // in the schema and in the order of sorting.
  document.AddSchemaField(u"Size", CCreator::Size, CCreator::Descending, false);
  const auto file = CreateEmbeddedFile(MakeStream("text"), {.fileName = u"a.txt"});
  file->SetCollectionField(u"Weight", MakeInteger(7));
  EXPECT_TRUE(document.SetInitialDocument(file));
  // The initial document can be set only once, even to the same file.
  EXPECT_FALSE(document.SetInitialDocument(file));
  document.Finish();
  // No page was drawn, yet the closed document has one. Its version has risen from 1.4 to 1.7.
  EXPECT_THAT(RunTool("pdfinfo " + document.path), ContainsRegex("Pages: +1\n.*PDF version: +1.7"));
  EXPECT_THAT(document.GetObjects(),
              AllOf(HasSubstr("/Size:{/N:u:Size,/O:1,/Subtype:/Size,/Type:/CollectionField,/V:false}"),
                    HasSubstr("/Sort:{/A:[true,false],/S:[/Name,/Size],"), HasSubstr("/View:/T"),
                    HasSubstr("/Weight:7"), HasSubstr("/D:u:a.txt")));
}

TEST(CreatedDocument, NewBookmarksJoinThoseOfTheFile) {
  CNewDocument document;
  document.DrawPage([](auto&) {});
  document.AddOutlineItem(document.GetOrCreateOutlineRoot(), "Old", MakeArray({document.GetPage(1), MakeName("Fit")}));
  document.Finish();
  const CStreamPtr file = new BSE::CFileStream(document.path.c_str(), BSE::CFileStream::ForUpdate);
  // The same object opens the file it has just closed. The root asked for next must then be the
  // one in the file, or Old would be lost.
  ASSERT_TRUE(document.Open(file, {}, true));
  document.AddOutlineItem(document.GetOrCreateOutlineRoot(), "New", nullptr);
  document.Finish();
  EXPECT_THAT(RunTool("mutool show " + document.path + " outline"), ContainsRegex("Old.*page=1.*New"));
}

void WatchTenThousandPages() {
  CNewDocument document;
  const auto addPages = [&](int count) {
    const std::clock_t start = std::clock();
    for (int page = 0; page < count; ++page)
      document.DrawPage([&](auto& writer) {
        // The font is asked for anew for each line, 150000 times in all, and must always be the
        // same one.
        for (int line = 1; line <= 15; ++line)
          ShowLine(writer, document.Installed(u"LiberationSans", "Identity-H"), line, u"Съешь же ещё этих булок, dear");
      });
    // This is processor time, so waiting for the disk or other programs hardly matters.
    return std::pair(std::clock() - start, GetHeapBytes());
  };
  const auto [firstTime, firstMemory] = addPages(2000);
  addPages(6000);
  const auto [lastTime, lastMemory] = addPages(2000);
  // The same number of pages may take only a little longer at the end than at the beginning. Work
  // that grows with the pages already written would show here.
  EXPECT_LT(lastTime, 3 * firstTime);
  // Between the two measurements lie 8000 pages, and each may leave 200 bytes behind.
  EXPECT_LT(lastMemory, firstMemory + 8000 * 200) << "more than the cross references";
  document.Finish();
  EXPECT_THAT(RunTool("pdffonts " + document.path), ContainsRegex("---\n[A-Z]{6}\\+LiberationSans[^\n]*\n$"));
}

// The counting of heap bytes needs the heap that RunOnVisibleHeap provides. The suite has its own
// name so that a filter can leave it out.
TEST(CreatedDocumentSlow, TenThousandPagesShareOneFont) { RunOnVisibleHeap(WatchTenThousandPages); }

TEST(CreatedDocument, AFontTakesTheCodesOfAPredefinedCMap) {
  CNewDocument document;
  document.DrawPage([&](auto& writer) {
    // This font is neither embedded nor cut down, so its codes must lead to the right glyphs
    // through the predefined CMap alone.
    EXPECT_TRUE(ShowLine(writer, document.Installed(u"DroidSansFallback", "90ms-RKSJ-H", false, false), 1, u"日本語"));
    EXPECT_TRUE(ShowLine(writer, document.Installed(u"DroidSansFallback", "Identity-H"), 2, u"日本語"));
  });
  document.Finish();
  EXPECT_THAT(document.GetObjects(), HasSubstr("/Encoding:/90ms-RKSJ-H"));
  const CPicture page = RenderPDF(document.folder.Read("new.pdf"));
  // The border at 370 runs between the lines at 375 and 350. They are a whole number of pixels
  // apart, so equal glyphs paint exactly the same number of pixels.
  const int byCMap = page.CountPainted(0, Side - 30, Side, Side);
  EXPECT_GT(byCMap, 200);
  EXPECT_EQ(byCMap, page.CountPainted(0, 0, Side, Side - 30));
}

}  // namespace
}  // namespace PDF
