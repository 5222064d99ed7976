/*
 * Checks how installed fonts are found, cached and replaced by substitutes, on real files in a
 * test folder. The fixture writes built-in fonts to disk as if they were installed and points the
 * environment at folders of its own, so neither the fonts nor the cache of the machine take part.
 * Some tests then ask a collection for faces, others go one level down to the folder and its cache
 * file. The tests after the fixture's need no files: they compare font characteristics, pick a
 * face for a script and measure the faces made from built-in fonts.
 */
#include <sys/resource.h>

#include "bse/filters/filter_test_tools.h"
#include "font/installed/built_in_fonts.h"
#include "font/installed/font_cache_file.h"
#include "font/installed/font_folder.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font_test_tools.h"
#include "font/program/font_program.h"
#include "test_files.h"
#include "test_memory.h"

namespace PDF {
namespace {

namespace fs = std::filesystem;
using Collection = CInstalledFontCollection;

// Gives a null face the text "none", so that a failed search shows up as a plain mismatch and not
// as a crash.
std::string GetName(const CInstalledFontPtr& font) {
  return font ? std::string(BSE::WideToUtf8(font->Name.GetView()).GetView()) : "none";
}

// A machine of its own: an empty home folder, an empty temporary folder, and a font folder with NotoSans in it.
class InstalledFonts : public testing::Test {
protected:
  // Creating "fonts/more" makes "fonts" as well. The upper case ending in "sans.TTF" is deliberate
  // work for the folder scan, which has to accept it.
  InstalledFonts() {
    for (const char* name : {"home", "temp", "fonts/more"}) fs::create_directories(m_folder.Path(name));
    Install("fonts/sans.TTF", {});
  }
  // Writes the program of the built-in font for these looks and returns the full path, which tests
  // compare with a face's Path.
  std::string Install(const std::string& name, const CFontCharacteristics& looks) {
    return m_folder.Write(name, ToString(GetBuiltInTextFont(looks)->Program));
  }
  // A new object for each call, so that no test sees an earlier state of the folder.
  CFontFolder List() { return CFontFolder(m_fonts.c_str()); }
  bool IsCached() { return CFontCacheFile(List()).Read().has_value(); }
  // Takes the first entry of the folder, so it needs a cache that was written before and is the
  // only one there. The result is relative to the test folder.
  std::string GetCacheName(const std::string& root = "home/.quill-mark") {
    const std::string folder = root + "/Caches/Installed Fonts/";
    return folder + fs::directory_iterator(m_folder.Path(folder))->path().filename().string();
  }

  // Must stay the first member: the ones below are initialized with paths in it.
  CTestFolder m_folder;
  const std::string m_fonts = m_folder.Path("fonts");
  CVariable m_home{"HOME", m_folder.Path("home")}, m_temp{"ZODARADOZ", m_folder.Path("temp")};
};

TEST_F(InstalledFonts, AreFoundByNameAndTheLaterFolderWins) {
  const std::string later = Install("fonts/more/again.ttf", {});
  m_folder.Write("fonts/broken.pfb", "%!PS-AdobeFont-1.0 {{{");
  // The header claims 0x7FFFFFFF fonts in a file of 12 bytes. The length is given because the text
  // contains zero bytes.
  m_folder.Write("fonts/huge.ttc", std::string("ttcf\0\1\0\0\x7F\xFF\xFF\xFF", 12));
  m_folder.Write("fonts/old.pfa", "%!PS-AdobeFont-1.0\n/FontName /Old-Face def");
  Collection collection({m_fonts});
  // Both files hold the same face; the one directly in the folder is found, not the one in "more",
  // until "more" is added on its own.
  EXPECT_EQ(collection.FindFont(u"notosans")->Path, m_folder.Path("fonts/sans.TTF"));
  EXPECT_FALSE(collection.FindFont(u"Noto Sans"));
  EXPECT_TRUE(collection.FindFont(u"Old-Face"));
  collection.AddFontDirectory(m_folder.Path("fonts/more").c_str());
  EXPECT_EQ(collection.FindFont(u"NotoSans")->Path, later);
}

// The face is added before anything is looked up, and it still has to win over the same name in
// the folder. Its Path is empty because it came from a stream.
TEST_F(InstalledFonts, OneAddedFromAStreamWinsOverTheFolders) {
  Collection collection({m_fonts});
  EXPECT_EQ(collection.AddFontFile(nullptr), -1);
  EXPECT_EQ(collection.AddFontFile(BSE::MakeStream("no font")), 0);
  EXPECT_EQ(collection.AddFontFile(BSE::MakeStream(ToString(GetBuiltInTextFont({})->Program))), 1);
  EXPECT_EQ(collection.FindFont(u"NotoSans")->Path, "");
}

TEST_F(InstalledFonts, LinksInACircleAreFollowedOnce) {
  // The link leads from fonts/more back to fonts, so a scan that did not notice the circle would
  // meet sans.TTF again and again.
  fs::create_directory_symlink("..", m_folder.Path("fonts/more/up"));
  EXPECT_EQ(List().GetFiles().size(), 1u);
}

// A load that fails must not count as done: the first search throws, and the second has to read
// the folders again.
TEST_F(InstalledFonts, AreFoundAfterAMomentWithoutFileDescriptors) {
  if (IsSanitized) GTEST_SKIP() << "the checks of types need descriptors themselves";
  Collection collection({m_fonts});
  rlimit usual;
  getrlimit(RLIMIT_NOFILE, &usual);
  // Only the soft limit drops to 0. The hard limit stays, since a process without privileges could
  // not raise it again.
  const rlimit none = {0, usual.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  EXPECT_THROW(collection.FindFont(u"NotoSans"), const BSE::CError*);
  setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_TRUE(collection.FindFont(u"NotoSans"));
}

TEST_F(InstalledFonts, CacheHoldsWhatWasReadUntilTheFilesChange) {
  EXPECT_FALSE(IsCached());
  const CInstalledFontPtr read = List().LoadFaces().at(0);
  EXPECT_THAT(GetCacheName(), testing::ContainsRegex("/[0-9A-F]{40}\\.dat$"));
  const CInstalledFontPtr cached = CFontCacheFile(List()).Read().value().at(0);
  EXPECT_EQ(std::tie(cached->Path, cached->Name, cached->Family, cached->Aliases, cached->CodePageRange1),
            std::tie(read->Path, read->Name, read->Family, read->Aliases, read->CodePageRange1));

  // A cache older than the font files does not count, even if its contents still fit.
  fs::last_write_time(m_folder.Path(GetCacheName()), fs::file_time_type::clock::now() - std::chrono::hours(1));
  EXPECT_FALSE(IsCached());
  const std::string second = Install("fonts/serif.ttf", {.IsSerif = true});
  EXPECT_EQ(List().LoadFaces().size(), 2u);
  EXPECT_TRUE(IsCached());
  // Removing a file leaves no newer font file behind, yet the cache must be refused, or it would
  // offer a face that is gone.
  fs::remove(second);
  EXPECT_FALSE(IsCached());
}

TEST_F(InstalledFonts, DamagedCacheIsWrittenAnew) {
  List().LoadFaces();
  const std::string name = GetCacheName(), whole = m_folder.Read(name);
  // Offsets in the cache file: Flags is at 29 + 4 + 64 = 97 and PathLength at 105. They have to
  // follow any change of the format, or the damage below hits other fields.
  constexpr size_t Count = 29, Flags = Count + 4 + 64, PathLength = Flags + 8;
  // First a file with everything after the count repeated at its end, then one of the right size
  // with only zeros. The loops add files cut off at every seventh byte, from empty on, and files
  // with four bytes of 0xFF in one field.
  std::vector<std::string> damaged = {whole + whole.substr(Count + 4), std::string(whole.size(), 0)};
  for (size_t size = 0; size < whole.size(); size += 7) damaged.push_back(whole.substr(0, size));
  for (size_t place : {size_t(0), Count, Flags, PathLength, PathLength + 8})
    damaged.push_back(std::string(whole).replace(place, 4, 4, '\xFF'));
  for (const std::string& bytes : damaged) {
    // The damaged file is newer than the fonts, so only its contents can give it away.
    m_folder.Write(name, bytes);
    EXPECT_EQ(List().LoadFaces().size(), 1u);
    // Holds only if the same fonts give the same bytes each time the cache is written.
    EXPECT_EQ(m_folder.Read(name), whole);
  }
}

TEST_F(InstalledFonts, CacheMovesToTheTemporaryFolderButNotToOneOpenToOthers) {
  // HOME now names a plain file, below which no folder can be made.
  const CVariable home("HOME", m_folder.Write("file", ""));
  EXPECT_EQ(List().LoadFaces().size(), 1u);
  EXPECT_TRUE(IsCached());
  EXPECT_EQ(fs::status(m_folder.Path("temp/quill-mark")).permissions(), fs::perms::owner_all);
  // With access for everyone the folder is no longer used for the cache, but the fonts still load.
  fs::permissions(m_folder.Path("temp/quill-mark"), fs::perms::all);
  EXPECT_FALSE(IsCached());
  EXPECT_EQ(List().LoadFaces().size(), 1u);
}

TEST_F(InstalledFonts, SubstituteIsChosenByNameThenByLooks) {
  const std::string latin = "/Subtype/Type1/Encoding/WinAnsiEncoding";
  const std::string hebrew =
      "<</Subtype/Type1/BaseFont/Times-Like/FirstChar 1/Widths[500]/Encoding<</Differences[1/alef]>>>>";
  // The flags are sums of ESubstitution: 13 is Substituted + NotBold + NotItalic (1 + 4 + 8). The
  // composite fonts get a face as it is, while simple Latin fonts in another style get one made
  // for them.
  const struct {
    std::string font;
    bool hasFonts;
    std::string expected;
    uint32_t flags;
    bool isMade;
  } cases[] = {
      {"<</BaseFont/ABCDEF+Noto#20Sans" + latin + ">>", true, "NotoSans", 0, false},
      {MakeType0Font("", "/BaseFont/NotoSans,BoldItalic"), true, "NotoSans", 13, false},
      {"<</BaseFont/NotoSans,Italic" + latin + ">>", true, "NotoSans-Italic", 1, true},
      {"<</Subtype/Type1/BaseFont/ZapfDingbats>>", false, "BuiltInD050000L", 0, false},
      {"<</Subtype/Type1/BaseFont/SymbolMT>>", false, "BuiltInSymbol", 0, false},
      {"<</Subtype/Type1/BaseFont/Times-Italic>>", false, "NotoSerif-Italic", 1, true},
      {hebrew, true, "NotoSans", 1, false},
      {hebrew, false, "NotoSerif", 1, true},
      {MakeType0Font("/Encoding/EUC-H", "/BaseFont/Mincho/FontDescriptor<</Flags 6>>"), false, "NotoSerif", 1, false}};
  for (const auto& c : cases) {
    CFontTestDocument document({c.font});
    // A folder that does not exist leaves only the built-in fonts to choose from.
    Collection collection({c.hasFonts ? m_fonts : m_folder.Path("nowhere")});
    std::vector<CInstalledFontPtr> made;
    // Has no value yet, so GetNearestFont must set it and not just add bits.
    uint32_t flags;
    EXPECT_EQ(GetName(collection.GetNearestFont(document.GetFont(), &made, flags)), c.expected) << c.font;
    EXPECT_EQ(flags, c.flags) << c.font;
    EXPECT_EQ(made.size(), c.isMade) << c.font;
  }
}

TEST(FontForAScript, IsUprightAndRegularIfThereIsOne) {
  CInstalledFontCollection collection(std::vector<std::string>{});
  CFontCharacteristics hebrew;
  hebrew.CodePageRange1 = CodePageHebrew;
  // The bold face comes first and is found while it is alone; the regular one then has to displace
  // it.
  for (const bool isBold : {true, false}) {
    const auto face = BSE::MakeObject<CInstalledFont>();
    face->CodePageRange1 = CodePageHebrew;
    face->IsBold = isBold;
    collection.AddFont(face);
    EXPECT_EQ(collection.FindFontForCodePages(hebrew), face);
  }
}

// Flags 34 is serif (2) and nonsymbolic (32), 98 adds italic (64), and 262176 is force bold
// (262144) and nonsymbolic. In the third case "Sans" in the name beats the serif flag, and
// FontWeight beats "Bold". Equal widths alone make the last one fixed pitch.
TEST(FontCharacteristics, ComeFromDescriptorNameAndWidths) {
  const struct {
    const char* entries;
    double weight;
    bool isSerif, isItalic, isFixedPitch;
  } cases[] = {{"/BaseFont/Foo-SemiboldOblique", 700, false, true, false},
               {"/BaseFont/Foo-Light/FontDescriptor<</Flags 34>>", 300, true, false, false},
               {"/BaseFont/FooSans-Bold/FontDescriptor<</Flags 98/FontWeight 850>>", 850, false, true, false},
               {"/BaseFont/Bookman/FontDescriptor<</Flags 262176>>", 700, true, false, false},
               {"/BaseFont/Foo/FirstChar 97/Widths[500 500 500]", 400, false, false, true}};
  for (const auto& c : cases) {
    CFontTestDocument document({std::string("<</Subtype/Type1/Encoding/WinAnsiEncoding") + c.entries + ">>"});
    CFontCharacteristics looks;
    looks.SetFromFont(document.GetFont());
    EXPECT_THAT(std::tie(looks.Weight, looks.IsSerif, looks.IsItalic, looks.IsFixedPitch),
                testing::FieldsAre(c.weight, c.isSerif, c.isItalic, c.isFixedPitch))
        << c.entries;
  }
}

// Each candidate differs from the request in one trait, ordered from the least to the most
// serious, and each must be farther away than the one before.
TEST(FontCharacteristics, ScriptCountsMoreThanDesignAndDesignMoreThanStyle) {
  const CFontCharacteristics requested = {.CodePageRange1 = CodePageLatin, .IsSerif = true};
  std::vector<CFontCharacteristics> ever(5, requested);
  ever[1].IsItalic = true;
  ever[2].Weight = 500;
  ever[3].IsSerif = false;
  ever[4].CodePageRange1 = CodePageThai;
  EXPECT_EQ(ever[0].GetDistance(requested), 0);
  for (int i = 1; i < 5; ++i) EXPECT_GT(ever[i].GetDistance(requested), ever[i - 1].GetDistance(requested));
}

// Otherwise nearly every font of a document would fall back to an installed face that has other widths.
TEST(BuiltInFonts, CoverTheLatinEncodingsAtTheWidthsOfTheDocument) {
  for (const char* name : {"Helvetica", "Helvetica-BoldOblique", "Times-Roman", "Times-Italic"}) {
    for (const char* encoding : {"StandardEncoding", "WinAnsiEncoding", "MacRomanEncoding", "PDFDocEncoding"}) {
      CFontTestDocument document({std::string("<</Subtype/Type1/BaseFont/") + name + "/Encoding/" + encoding + ">>"});
      CFontCharacteristics requested;
      requested.SetFromFont(document.GetFont());
      const CInstalledFontPtr made = MakeVariableSubstitute(*document.GetFont(), requested, true);
      // Stops here on null, because the face is used below.
      ASSERT_TRUE(made) << name << ' ' << encoding;
      const auto program = CFontProgram::Create(made->GetData(), nullptr, true);
      // One wide and one narrow letter, whose codes are the same in all four encodings.
      for (int code : {'W', 'i'}) EXPECT_NEAR(program->GetWidths()[code], document.GetFont()->GetWidth(code), 0.5);
    }
  }
}

}  // namespace
}  // namespace PDF
