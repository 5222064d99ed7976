/*
 * Writes Type 1 fonts and their metrics to streams in memory, reads them back and compares the
 * two. Glyphs are compared by what they draw, so the written file may differ from its source in
 * its bytes.
 */
#include <gmock/gmock.h>

#include "bse/stream/memory_stream.h"
#include "font/type1/cipher_filters.h"
#include "font/type1/pfb.h"
#include "font/type1/pfm.h"
#include "test_fonts.h"

namespace {

std::string GetWritten(BSE::CBufferStream& file) {
  return ToString({file.GetArray().GetData(), file.GetArray().GetSize()});
}

TEST(Type1Writer, BothFormsCanBeReadAgain) {
  for (const auto& [asPFB, lenIV] : {std::pair(false, 4), std::pair(true, -1)}) {
    const std::string source =
        MakeType1({{"A", "10 400 hsbw 20 vmoveto 100 hlineto 100 vlineto closepath endchar"}}, {.lenIV = lenIV});
    PFB::CPFB font, back;
    ASSERT_TRUE(font.Read(ToFontData(source), true));
    font.SetFontName("a) \\(b", "My Font");
    std::fill_n(font.Encoding, 12, "A");
    const auto file = BSE::MakeObject<BSE::CBufferStream>();
    ASSERT_TRUE(font.Write(file, asPFB));
    // The binary form adds 20 bytes to the three portions of the font: a segment header of 6 bytes
    // for each, and an end marker of 2.
    EXPECT_EQ(font.clearTextLength + font.encryptedLength + font.trailerLength + (asPFB ? 20 : 0), file->GetLength());

    ASSERT_TRUE(back.Read(file.Get(), true) && back.isWhole);
    // The family name is a string and keeps its parentheses and backslash; a PostScript name can't
    // contain a space, which therefore comes back as an underscore.
    EXPECT_STREQ(back.FamilyName, "a) \\(b");
    EXPECT_STREQ(back.FontName, "My_Font");
    EXPECT_STREQ(back.Encoding[11], "A_2");
    EXPECT_FALSE(PFB::NamesGlyph(back.Encoding['B']));
    EXPECT_EQ(DrawGlyph(GetWritten(*file), back.FindGlyph("A_2")), DrawGlyph(source, 1));
  }
}

TEST(Type1Writer, ATextThatWasNeverClosedDoesNoHarm) {
  const std::string source = MakeType1({{"A", "0 400 hsbw 9 hmoveto 9 hlineto 9 vlineto endchar"}},
                                       {.form = EType1Form::Binary, .entries = "/FullName (never closed def"});
  PFB::CPFB font, back;
  // The open parenthesis leaves the source readable but not whole, while the copy written from it
  // has to be whole.
  ASSERT_TRUE(font.Read(ToFontData(source), true) && !font.isWhole);
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  ASSERT_TRUE(font.Write(file, false));
  EXPECT_TRUE(back.Read(file.Get(), true) && back.isWhole);
  EXPECT_EQ(DrawGlyph(GetWritten(*file), 1), DrawGlyph(source, 1));
}

TEST(Type1Writer, TheFiltersUndoEachOther) {
  const std::string text(20000, 'x');
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  const auto encrypter = BSE::MakeObject<PFB::CPFBEncryptFilter>(file.Get(), PFB::CCipher::EexecKey, 4);
  ASSERT_TRUE(encrypter->WriteString(text.c_str()) && encrypter->Finish());
  const auto decrypter = BSE::MakeObject<PFB::CPFBDecryptFilter>(file.Get(), PFB::CCipher::EexecKey, 4);
  EXPECT_EQ(decrypter->GetLength(), 20000);
  for (int round = 0; round < 2; ++round) EXPECT_EQ(ToString(FONT::CFontData::Read(decrypter).GetBytes()), text);
}

TEST(Type1Writer, MetricsFile) {
  PFM::CPFM metrics, back;
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  ASSERT_TRUE(metrics.Write(file));
  const std::string bytes = GetWritten(*file);
  // With no names set, the widths start at 212; those of the codes 32 to 255 take 2 bytes each,
  // and 212 + 224 * 2 = 660.
  EXPECT_EQ(bytes.size(), 660u);
  EXPECT_EQ(uint8_t(bytes[139]), 211);
  EXPECT_EQ(uint8_t(bytes[123]), 212);
  EXPECT_EQ(bytes.substr(199, 10), "PostScript");

  metrics.faceName = "Arial";
  metrics.driverInfo = "ArialMT";
  metrics.widths[255] = 777;
  // The names add 5 and 7 characters to the 660 bytes, hence 672. The second file is the longer
  // one, so nothing of the first remains behind it.
  ASSERT_TRUE(file->Rewind() && metrics.Write(file) && back.Read(file));
  EXPECT_EQ(std::tie(back.dfSize, back.driverInfo, back.widths[255], back.etmSuperScript),
            std::tuple(672, "ArialMT", 777, 65036));
}

}  // namespace
