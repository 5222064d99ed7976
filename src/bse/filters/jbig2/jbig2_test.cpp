// The data of these tests is put together here, pixel by pixel and bit by bit, in the plainest way.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "bse/filters/ccitt_fax_filter.h"
#include "bse/filters/filter_test_tools.h"
#include "bse/filters/jbig2/arithmetic_coder.h"
#include "bse/filters/jbig2/bitmap.h"
#include "bse/filters/jbig2_filter.h"

namespace JBIG2 {
namespace {

using BSE::Bytes;
using BSE::FromHex;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr unsigned Failed = BSE::CJBIG2Error::Error;

// Rows with '#' for black.
using Picture = std::vector<std::string>;

// Everything outside the picture reads as white, so the contexts below may reach over any edge
// without checks of their own.
unsigned At(const Picture& picture, int x, int y) {
  return y >= 0 && y < std::ssize(picture) && x >= 0 && x < std::ssize(picture[y]) && picture[y][x] == '#';
}

// Plain areas of both colours, rows that repeat, and noise.
Picture MakePicture(int width, int height) {
  Picture picture;
  // Twice as many bytes as there are pixels; the index y * width + x stays below half of that.
  const Bytes noise = BSE::MakeSample(width * height * 2);
  for (int y = 0; y < height; ++y) {
    std::string row;
    for (int x = 0; x < width; ++x) {
      const bool isNoise = y % 16 > 11 || x > width - 6;
      // Noise fills rows 12 to 15 of every 16 and the last five columns; elsewhere the right half
      // is black below the upper third. A picture of width 1 is therefore noise throughout.
      row += (isNoise ? (noise[y * width + x] + x * x / 3 + y * x) & 4 : x > width / 2 && y > height / 3) ? '#' : '.';
    }
    // Rows 6, 13, 20 and so on repeat the one before, which gives row prediction something to
    // find. Row 0 is never one of them, so back() has a row to return.
    picture.push_back(y % 7 == 6 ? picture.back() : row);
  }
  return picture;
}

// With 0 for black.
Bytes Pack(const Picture& picture) {
  Bytes rows;
  for (const std::string& row : picture) {
    // Starts from all ones and flips a bit for each black pixel, so the spare bits at the end of a
    // row stay 1. The row "##.." becomes 0011 1111, or 3F.
    Bytes packed((row.size() + 7) / 8, '\xFF');
    for (size_t x = 0; x < row.size(); ++x) packed[x / 8] ^= static_cast<char>((row[x] == '#') << (7 - x % 8));
    rows += packed;
  }
  return rows;
}

// Digits, then zeros up to a whole byte.
Bytes FromBits(std::string bits) {
  std::erase(bits, ' ');
  // The size is unsigned, so its negative modulo 8 is the number of missing bits: 13 digits get 3
  // zeros, 16 get none.
  bits.append(-bits.size() % 8, '0');
  Bytes bytes;
  for (size_t i = 0; i < bits.size(); i += 8) bytes += static_cast<char>(std::stoi(bits.substr(i, 8), nullptr, 2));
  return bytes;
}

// Writes the highest byte first and keeps just the low bytes of each value, so -1 in four bytes
// becomes FFFFFFFF. Page relies on this for an unknown height.
Bytes Fields(int size, std::initializer_list<int64_t> values) {
  Bytes bytes;
  for (int64_t value : values)
    for (int i = size - 1; i >= 0; --i) bytes += static_cast<char>(value >> 8 * i);
  return bytes;
}

// The count of referred segments goes into the top three bits of its byte, so this short form
// suits the one or two that the tests need. Each is named by one byte, which is right as long as
// the segment's own number is at most 256. Without any, the header takes 4 + 1 + 1 + 1 + 4 = 11
// bytes.
Bytes Segment(int number, int type, const Bytes& data, const Bytes& referred = "", int page = 1) {
  return Fields(4, {number}) + Fields(1, {type, std::ssize(referred) << 5}) + referred + Fields(1, {page}) +
         Fields(4, {std::ssize(data)}) + data;
}

Bytes Page(int64_t width, int64_t height) {
  return Segment(100, 48, Fields(4, {width, height, 0, 0}) + FromHex("40 0000"));
}

Bytes Region(int64_t width, int64_t height, int x = 0, int y = 0, ECombination combination = ECombination::Or) {
  return Fields(4, {width, height, x, y}) + static_cast<char>(combination);
}

// The pixels of a context from its lowest bit up; the adaptive ones are numbered, in the row 1.
const std::vector<SOffset> Contexts[] = {
    {{-1, 0},
     {-2, 0},
     {-3, 0},
     {-4, 0},
     {0, 1},
     {2, -1},
     {1, -1},
     {0, -1},
     {-1, -1},
     {-2, -1},
     {1, 1},
     {2, 1},
     {1, -2},
     {0, -2},
     {-1, -2},
     {3, 1}},
    {{-1, 0},
     {-2, 0},
     {-3, 0},
     {0, 1},
     {2, -1},
     {1, -1},
     {0, -1},
     {-1, -1},
     {-2, -1},
     {2, -2},
     {1, -2},
     {0, -2},
     {-1, -2}},
    {{-1, 0}, {-2, 0}, {0, 1}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1}, {1, -2}, {0, -2}, {-1, -2}},
    {{-1, 0}, {-2, 0}, {-3, 0}, {-4, 0}, {0, 1}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1}, {-3, -1}},
};
// In the order in which Contexts numbers them, which is also the order in the data: template 0 has
// four, the others one each.
const std::vector<SOffset> Nominal[] = {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}, {{3, -1}}, {{2, -1}}, {{2, -1}}};

Bytes ToBytes(const std::vector<SOffset>& adaptive) {
  Bytes bytes;
  for (SOffset offset : adaptive) bytes += Fields(1, {offset.x, offset.y});
  return bytes;
}

// Writes arithmetic code bit by bit. All kinds share one coder, so the calls must come in exactly
// the order in which the decoder asks for the values. A kind is just a name for a set of
// statistics: a new name starts afresh, and a name used again goes on with what it has learnt, as
// several bitmaps of one dictionary must.
class CWriter {
public:
  void PutBit(const char* kind, unsigned context, unsigned bit) { m_coder.Encode(m_states[{kind, context}], bit); }

  // Up to 19 in size; "-0" ends a list.
  void PutNumber(const char* kind, int value, bool isEnd = false) {
    const int size = std::abs(value);
    // The context of each bit is the bits before it behind a leading 1. At most seven bits are
    // put, so this never reaches the size at which the decoder starts to drop old ones.
    unsigned history = 1;
    auto put = [&](unsigned bits, int count) {
      while (count--) PutBit(kind, std::exchange(history, history * 2 + (bits >> count & 1)), bits >> count & 1);
    };
    put(value < 0 || isEnd, 1);
    // Below 4, the three bits are a 0 that picks the first range and two bits of value. From 4 on,
    // 10 picks the second range and four bits hold the rest: 7 becomes 10 0011. Four bits reach to
    // 15, hence the limit of 19.
    size < 4 ? put(size, 3) : put(0b10'0000 + size - 4, 6);
  }
  void PutEnd(const char* kind) { PutNumber(kind, 0, true); }

  void PutBitmap(const Picture& picture, int number, const std::vector<SOffset>& adaptive, bool predicts = false) {
    // The bit in front of a row uses one fixed context per template, among the statistics of the
    // pixels. PutBitmap must therefore number its contexts just as the decoder does, or this bit
    // would share its state with the wrong pixels.
    constexpr unsigned RowContexts[] = {0x9B25, 0x0795, 0x00E5, 0x0195};
    bool repeats = false;
    for (int y = 0; y < std::ssize(picture); ++y) {
      const bool isSame = y > 0 && picture[y] == picture[y - 1];
      // Tells whether the sameness has changed, not whether the row is the same: rows A A A B give
      // 0 1 0 1. A row that repeats has no pixels in the code at all.
      if (predicts) PutBit("pixel", RowContexts[number], std::exchange(repeats, isSame) != isSame);
      for (int x = 0; x < std::ssize(picture[y]) && !repeats; ++x) {
        unsigned context = 0, bit = 0;
        for (SOffset offset : Contexts[number]) {
          // An entry in row 1 stands for no real place, since that pixel is not decoded yet; its x
          // is the index of an adaptive pixel.
          if (offset.y == 1) offset = adaptive[offset.x];
          context |= At(picture, x + offset.x, y + offset.y) << bit++;
        }
        PutBit("pixel", context, At(picture, x, y));
      }
    }
  }

  // With template 1; the reference begins at 0, 0.
  void PutRefinement(const Picture& picture, const Picture& reference) {
    // The four pixels already coded come first in the context, then six of the reference. The
    // decoder orders these bits differently, which does no harm: every neighbourhood still has a
    // state to itself, and no fixed context is used here.
    for (int y = 0; y < std::ssize(picture); ++y) {
      for (int x = 0; x < std::ssize(picture[y]); ++x) {
        unsigned context = 0;
        for (SOffset near : {SOffset{-1, -1}, {0, -1}, {1, -1}, {-1, 0}})
          context = context * 2 + At(picture, x + near.x, y + near.y);
        for (SOffset near : {SOffset{0, -1}, {-1, 0}, {0, 0}, {1, 0}, {0, 1}, {1, 1}})
          context = context * 2 + At(reference, x + near.x, y + near.y);
        PutBit("refined", context, At(picture, x, y));
      }
    }
  }

  Bytes Finish() {
    const std::vector<uint8_t> bytes = m_coder.Finish();
    return {bytes.begin(), bytes.end()};
  }

private:
  CArithmeticEncoder m_coder;
  std::map<std::pair<std::string, unsigned>, EState> m_states;
};

Bytes Generic(const Picture& picture, int number = 0, std::vector<SOffset> adaptive = {}, bool predicts = false) {
  if (adaptive.empty()) adaptive = Nominal[number];
  CWriter writer;
  writer.PutBitmap(picture, number, adaptive, predicts);
  // The flags have the template from bit 1 up and prediction in bit 3. Bit 0 stays clear, because
  // it would announce fax code.
  return Fields(1, {number << 1 | predicts << 3}) + ToBytes(adaptive) + writer.Finish();
}

struct SDecoded {
  Bytes rows;
  std::vector<unsigned> errors;
};

SDecoded Decode(const Bytes& data, std::shared_ptr<CSegmentList> globals = nullptr) {
  BSE::CCodeRecorder errors;
  BSE::SJBIG2Parameters parameters{std::move(globals)};
  const auto decoder = BSE::MakeObject<BSE::CJBIG2DecodeFilter>(BSE::MakeStream(data), &parameters, &errors);
  // Only the beginning of a page that damage has made huge.
  Bytes rows(1 << 16, 0);
  // Shrinks to what a single read has brought, so a page that ends early is seen as a shorter
  // string.
  rows.resize(decoder->ReadBlock(reinterpret_cast<unsigned char*>(rows.data()), rows.size()));
  return {rows, errors.codes};
}

// BoldT is as large as LetterT and differs in two pixels, so refining one into the other needs no
// change of size or place.
const Picture LetterL = {"#.", "#.", "##"}, LetterT = {"###", ".#.", ".#."}, BoldT = {"###", "###", ".#."};

Bytes MakeDictionary() {
  CWriter writer;
  // One class of height 3, in which widths are given as differences: 2 for the L, then 1 more for
  // the T. The L thus becomes symbol 0 and the T symbol 1.
  writer.PutNumber("height", 3);
  writer.PutNumber("width", 2);
  writer.PutBitmap(LetterL, 2, Nominal[2]);
  writer.PutNumber("width", 1);
  writer.PutBitmap(LetterT, 2, Nominal[2]);
  writer.PutEnd("width");
  // Runs of symbols that are in turn left out and exported: none left out, then both exported.
  writer.PutNumber("export", 0);
  writer.PutNumber("export", 2);
  return Segment(1, 0, FromHex("0800") + ToBytes(Nominal[2]) + Fields(4, {2, 2}) + writer.Finish(), "", 0);
}

// One strip with an L and a T that is made bold.
Bytes MakeText(int placing) {
  CWriter writer;
  // The strip begins at 0 and moves on by 2, so its line is row 2, or column 2 when the text runs
  // downward.
  writer.PutNumber("strip", 0);
  writer.PutNumber("strip", 2);
  writer.PutNumber("first", 0);
  writer.PutBit("symbol", 1, 0);
  writer.PutNumber("is refined", 0);
  // The step counts from the last pixel of the L in column 1, which puts the T in column 3 and
  // leaves one column free.
  writer.PutNumber("step", 2);
  writer.PutBit("symbol", 1, 1);
  writer.PutNumber("is refined", 1);
  for (const char* kind : {"wider", "higher", "x", "y"}) writer.PutNumber(kind, 0);
  writer.PutRefinement(BoldT, LetterT);
  writer.PutEnd("step");
  // From bit 4 up, placing holds two bits for the corner by which symbols are placed and one for
  // the direction: 7 is the top right corner with the text running downward.
  return Segment(2, 6, Region(7, 7) + Fields(2, {0x8002 | placing << 4}) + Fields(4, {2}) + writer.Finish(), "\x01");
}

// An L and a T, stored plainly and placed with the standard tables; the steps along the strip have a table of their
// own.
Bytes MakeHuffmanText() {
  // A bitmap size of 0 says that the letters are stored plainly, side by side in one bitmap five
  // pixels wide. Its first row is "#." and "###", so 10111 and three spare bits, B8. FromBits
  // fills up the byte before it, as the stored rows begin at a whole one.
  const Bytes dictionary = FromHex("0001") + Fields(4, {2, 2}) + FromBits("110  110 10 111111  0 0000") +
                           FromHex("B8 90 D0") + FromBits("0 0000  0 0010");
  // Gives 2 and 3 the code 0 with one more bit, and the end of the list the code 1.
  const Bytes table = FromHex("01") + Fields(4, {2, 4}) + FromBits("1 1  0 0 1");
  // Of the 35 lengths just the second is not 0, so a single 0 bit now means "length 1". Two of
  // them give both symbols a code of one bit: 0 for the L, 1 for the T.
  const Bytes symbolCodes = FromBits("0000 0001" + std::string(33 * 4, '0') + "0 0");
  // The strip begins at -1 and 100 moves it on by 2, to row 1, so the first row stays blank. The
  // step 0 1 means 3 in the table above, which puts the T in column 4.
  const Bytes text = FromHex("0011 000C") + Fields(4, {2}) + symbolCodes + FromBits("0  100  00 0000000  0  0 1  1  1");
  return Segment(1, 0, dictionary) + Segment(2, 53, table) + Segment(3, 6, Region(7, 4) + text, "\x01\x02");
}

Bytes MakeHalftone() {
  CWriter patterns, levels;
  // Four patterns of two by two pixels side by side. The adaptive pixel lies one pattern's width
  // to the left, as the format has it for such a bitmap.
  patterns.PutBitmap({"..#.#.##", "....#..#"}, 3, {{-2, 0}});
  // The high bits come first, and a low bit is stored as its difference from the high one: the
  // level 2 is 1 1 and the level 3 is 1 0.
  levels.PutBitmap({"..#", "##."}, 3, Nominal[3]);  // 0 1 2 over 3 2 1, in Gray code
  levels.PutBitmap({".##", ".##"}, 3, Nominal[3]);
  // Steps across the grid are in 1/256 of a pixel, so 2 * 256 sets the patterns side by side.
  const Bytes grid = Fields(4, {3, 2, 0, 0}) + Fields(2, {2 * 256, 0});
  return Segment(1, 16, FromHex("06 02 02") + Fields(4, {3}) + patterns.Finish()) +
         Segment(2, 22, Region(6, 4) + FromHex("06") + grid + levels.Finish(), "\x01");
}

Bytes MakeFax(const Picture& picture) {
  const BSE::SCCITTFaxParameters fax{-1, static_cast<int>(picture[0].size())};
  // The 1 is the flag for fax code; no adaptive pixels follow it.
  return "\x01" + BSE::Encode(Pack(picture), [&](BSE::IStream* target) {
           return new BSE::CCCITTFaxEncodeFilter(target, &fax, nullptr);
         });
}

struct SPageCase {
  const char* what;
  Bytes data;
  Picture picture;
};

std::vector<SPageCase> MakePages() {
  const Picture large = MakePicture(45, 30);
  const Bytes text = MakeDictionary() + Page(7, 7), black = Segment(1, 38, Region(4, 1) + Generic({"##.."}));
  auto over = [&](ECombination how) {
    // The second region covers columns 1 to 4, so column 0 shows that pixels outside it are left
    // alone, even by And and XNor.
    return Page(5, 1) + black + Segment(2, 38, Region(4, 1, 1, 0, how) + Generic({".#.#"}));
  };
  auto stripe = [](int y, const Picture& rows) {
    // The page of these stripes does not state its height. Each end of stripe names its last row,
    // here 2 and then 5, from which the six rows follow.
    return Segment(y, 38, Region(3, 3, 0, y) + Generic(rows)) + Segment(y + 1, 50, Fields(4, {y + 2}));
  };
  // The region claims 1000 rows, and the 3 behind its data corrects that. The length replaced
  // below stands behind number, flags, count and page, 4 + 1 + 1 + 1 = 7 bytes into the header.
  Bytes openEnded = Segment(1, 38, Region(3, 1000) + Generic(LetterT) + Fields(4, {3}));
  openEnded.replace(7, 4, FromHex("FFFFFFFF"));
  CWriter refinement;
  refinement.PutRefinement(BoldT, LetterT);
  // Used twice: without a referred segment it refines what the page already shows, otherwise the
  // intermediate region that it refers to.
  const Bytes refined = Region(3, 3, 0, 0, ECombination::Replace) + "\x01" + refinement.Finish();
  const Bytes plainT = Region(3, 3) + Generic(LetterT);
  const std::string blank(7, '.');
  return {
      {"fax code", Page(45, 30) + Segment(1, 38, Region(45, 30) + MakeFax(large)), large},
      {"or", over(ECombination::Or), {"###.#"}},
      {"and", over(ECombination::And), {"#...."}},
      {"xor", over(ECombination::Xor), {"###.#"}},
      {"xnor", over(ECombination::XNor), {"#..#."}},
      {"replace", over(ECombination::Replace), {"#.#.#"}},
      {"partly outside", Page(2, 2) + Segment(1, 38, Region(3, 3, -1, -1) + Generic(BoldT)), {"##", "#."}},
      {"stripes", Page(3, -1) + stripe(0, LetterT) + stripe(3, BoldT), {"###", ".#.", ".#.", "###", "###", ".#."}},
      {"unknown length", Page(3, 3) + openEnded, LetterT},
      {"refined page", Page(3, 3) + Segment(1, 38, plainT) + Segment(2, 42, refined), BoldT},
      {"refined region", Page(3, 3) + Segment(1, 36, plainT) + Segment(2, 42, refined, "\x01"), BoldT},
      {"text on its base line", text + MakeText(0), {"#..###.", "#..###.", "##..#..", blank, blank, blank, blank}},
      {"hanging text", text + MakeText(1), {blank, blank, "#..###.", "#..###.", "##..#..", blank, blank}},
      {"downward text", text + MakeText(7), {".#.....", ".#.....", ".##....", blank, "###....", "###....", ".#....."}},
      {"code tables", Page(7, 4) + MakeHuffmanText(), {blank, "#...###", "#....#.", "##...#."}},
      {"halftone", Page(6, 4) + MakeHalftone(), {"..#.#.", "....#.", "###.#.", ".##..."}},
  };
}

// The other tests would not notice if both directions changed alike.
TEST(JBIG2, ArithmeticCoderKeepsItsFormat) {
  const Bytes plain = FromHex("00020051 000000C0 0352872A AAAAAAAA 82C02000 FCD79EF6 BF7FED90 4F46A3BF");
  const Bytes coded = FromHex("84C73BFC E1A14304 02200000 410DBB86 F4317FFF 88FF3747 1ADB6ADF FFAC");
  CWriter writer;
  // Reads the fixed bytes and not what the writer makes, so that a change in either direction
  // shows by itself. All 256 bits go through one context.
  CArithmeticDecoder decoder({reinterpret_cast<const uint8_t*>(coded.data()), coded.size()});
  EState state{};
  for (size_t i = 0; i < plain.size() * 8; ++i) {
    const unsigned bit = plain[i / 8] >> (7 - i % 8) & 1;
    writer.PutBit("", 0, bit);
    ASSERT_EQ(decoder.Decode(state), bit) << i;
  }
  EXPECT_EQ(writer.Finish(), coded);
}

TEST(JBIG2, DecodesEveryTemplate) {
  // Less than a byte, exactly one, and 25 bytes with three pixels more.
  for (int width : {1, 8, 203}) {
    const Picture picture = MakePicture(width, 50);
    for (int variant = 0; variant < 16; ++variant) {
      const int number = variant % 4;
      std::vector<SOffset> adaptive = Nominal[number];
      // Templates 1 to 3 have a single adaptive pixel, so front and back are the same one there
      // and the second place wins.
      if (variant & 4) adaptive.front() = {-9, 0}, adaptive.back() = {17, -5};
      const Bytes region = Region(width, 50) + Generic(picture, number, adaptive, variant & 8);
      EXPECT_EQ(Decode(Page(width, 50) + Segment(1, 38, region)).rows, Pack(picture)) << width << " " << variant;
    }
  }
}

TEST(JBIG2, PutsPagesTogether) {
  for (const SPageCase& page : MakePages()) {
    const SDecoded decoded = Decode(page.data);
    EXPECT_EQ(decoded.rows, Pack(page.picture)) << page.what;
    EXPECT_THAT(decoded.errors, IsEmpty()) << page.what;
  }
}

TEST(JBIG2, GlobalSegmentsServeSeveralImages) {
  const auto globals = BSE::ReadJBIG2Globals(*BSE::MakeStream(MakeDictionary()), nullptr);
  // The second round shows that the first has left the shared dictionary as it was. Without it,
  // the text refers to a segment that is not there.
  for (int placing : {0, 1})
    EXPECT_EQ(Decode(Page(7, 7) + MakeText(placing), globals).rows,
              Decode(MakeDictionary() + Page(7, 7) + MakeText(placing)).rows);
  EXPECT_THAT(Decode(Page(7, 7) + MakeText(0)).errors, ElementsAre(Failed));
}

TEST(JBIG2, GivesTheRowsBeforeACutOnWhite) {
  const Picture picture = MakePicture(200, 64);
  const Bytes data = Page(200, 64) + Segment(1, 38, Region(200, 64) + Generic(picture));
  const SDecoded decoded = Decode(data.substr(0, data.size() * 2 / 3));
  ASSERT_EQ(decoded.rows.size(), 25 * 64);
  // Just the first 16 rows are compared, well before the cut, as the row in which the data runs
  // out depends on how well the noise is coded.
  EXPECT_EQ(decoded.rows.substr(0, 25 * 16), Pack(picture).substr(0, 25 * 16));
  EXPECT_EQ(decoded.rows.substr(25 * 63), Bytes(25, '\xFF'));
  EXPECT_THAT(decoded.errors, testing::Contains(Failed));
}

TEST(JBIG2, RefusesWorkOutOfProportion) {
  // With steps of 0 all 2^60 patterns fall on the same place, so the size of the region sets no
  // bound to the work.
  const Bytes endlessGrid = FromHex("00") + Fields(4, {1 << 30, 1 << 30, 0, 0}) + Fields(2, {0, 0});
  const std::pair<const char*, Bytes> cases[] = {
      {"no page", ""},
      {"page", Page(100000, 100000)},
      {"region", Page(8, 8) + Segment(1, 38, Region(1 << 20, 1 << 20) + Generic(LetterL))},
      {"symbols", Page(8, 8) + Segment(1, 0, FromHex("1802 02FF") + Fields(4, {1 << 30, 1 << 30}))},
      {"patterns", Page(8, 8) + Segment(1, 16, FromHex("00 FF FF FFFFFFFF"))},
      {"grid", Page(8, 8) + MakeHalftone() + Segment(3, 22, Region(8, 8) + endlessGrid, "\x01")},
  };
  // Exactly one error each: a few bytes that claim a huge size must be refused once, and not be
  // reported again by what follows.
  for (const auto& [what, data] : cases) EXPECT_THAT(Decode(data).errors, ElementsAre(Failed)) << what;
}

TEST(JBIG2, SlowSurvivesEveryDamagedByte) {
  for (const SPageCase& page : MakePages()) {
    for (size_t i = 0; i < page.data.size(); ++i) {
      Bytes damaged = page.data;
      // The flipped bit moves on with the position, so flags and lengths are hit in different
      // places. The results are not compared; the decoder just has to come back.
      damaged[i] ^= static_cast<char>(1 << i % 8);
      Decode(damaged);
    }
  }
}

TEST(JBIG2, EncoderTakesWholeRowsAndCodesThemAsThePlainWayDoes) {
  for (unsigned width : {1, 64, 203}) {
    const Picture picture = MakePicture(width, 50);
    BSE::SJBIG2Parameters parameters{nullptr, width, 50}, found;
    auto make = [&](BSE::IStream* target) { return new BSE::CJBIG2EncodeFilter(target, &parameters, nullptr); };
    const Bytes encoded = BSE::Encode(Pack(picture), make);
    // The plain writer with template 0 and no prediction must give the very same bytes, and
    // nothing may follow the region.
    EXPECT_THAT(encoded, testing::EndsWith(Region(width, 50) + Generic(picture)));
    EXPECT_THAT(encoded, testing::HasSubstr(Fields(4, {width, 50, 11811, 11811})));

    const auto decoder = BSE::MakeObject<BSE::CJBIG2DecodeFilter>(BSE::MakeStream(encoded), &found, nullptr);
    EXPECT_EQ(found.width, width);
    // 300 dots per inch are 11811.02 pixels per metre, stored as 11811, which reads back as
    // 299.9994.
    EXPECT_NEAR(found.resolutionX, 300, 0.001);
    for (int i = 0; i < 2; ++i, decoder->Rewind()) EXPECT_EQ(BSE::ReadAll(*decoder, 11), Pack(picture));

    const size_t rowSize = (width + 7) / 8;
    const BSE::CObjectPtr<BSE::IStream> encoder(make(BSE::MakeStream("")));
    // One byte is missing from the third row, so just two rows are taken. Finish then fails,
    // because 2 of the 50 rows have come.
    EXPECT_EQ(BSE::Write(*encoder, Bytes(3 * rowSize - 1, 0)), 2 * rowSize);
    EXPECT_FALSE(encoder->Finish());
  }
}

}  // namespace
}  // namespace JBIG2
