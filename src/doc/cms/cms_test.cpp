/*
 * Checks colour conversion from the engine factory down to single pixels: the plain engine, the
 * lcms-based one, the device colour spaces that work without an engine, and the packing of colours
 * into integers. Tests of single colours go through Convert, which asks an engine for a transform,
 * runs one pixel through it and returns the bytes as ints. CompareWithExact instead runs a whole
 * row through two transforms of the same kind, with and without optimisation. Expected values are
 * either exact, where integer arithmetic decides them, or carry a tolerance for rounding, curves
 * and grids.
 */
#include "doc/cms/cms.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <random>
#include <vector>

#include "bse/big_endian.h"
#include "bse/stream/memory_stream.h"
#include "bse/work_limit.h"
#include "doc/cms/colorimetry.h"
#include "doc/cms/lcms.h"
#include "doc/color_space.h"

namespace DOC {
namespace {

using CBytes = std::vector<int>;

// Returns an empty vector when the engine refuses the transform, so callers that index the result
// rely on the pair of profiles and formats being supported. The bytes become ints so that a failed
// comparison prints numbers instead of characters.
CBytes Convert(CCMS& cms, const CColorProfile* from, const CColorProfile* to, ESampleFormat source,
               ESampleFormat target, std::vector<unsigned char> pixel) {
  auto transform = cms.CreateTransform(from, to, source, target, RelativeColorimetric, true, true);
  if (!transform) return {};
  // Eight bytes leave room for the widest result, an XYZ pixel of three 16-bit samples. BGRA and
  // CMYK take the last branch of the size below.
  unsigned char result[8] = {};
  transform->Transform(pixel.data(), result, 1);
  const int size = target == FormatGray                         ? 1
                   : target == FormatXYZ                        ? 6
                   : target == FormatRGB || target == FormatLab ? 3
                                                                : 4;
  return CBytes(result, result + size);
}

// These pairs must match to the byte. Red, for instance, has 255 as its largest channel, so K is
// 0, C is 0, and M and Y are 255. Black has no light left, and all four inks come out full. Grey
// 100 becomes 255 - 100 = 155 of black ink alone.
TEST(DefaultCMS, ConvertsPlainColorsExactly) {
  auto cms = CCMS::Create("none", nullptr, nullptr);
  // The BGRA rows also cover alpha: the 9 in the source has no influence on the inks, and a BGRA
  // target gets 255.
  const struct {
    ESampleFormat from, to;
    std::vector<unsigned char> pixel;
    CBytes expected;
  } cases[] = {
      {FormatRGB, FormatGray, {255, 255, 255}, {255}},
      {FormatRGB, FormatCMYK, {0, 0, 0}, {255, 255, 255, 255}},
      {FormatRGB, FormatCMYK, {255, 0, 0}, {0, 255, 255, 0}},
      {FormatBGRA, FormatCMYK, {0, 0, 255, 9}, {0, 255, 255, 0}},
      {FormatCMYK, FormatRGB, {0, 0, 0, 255}, {0, 0, 0}},
      {FormatCMYK, FormatRGB, {255, 0, 0, 0}, {0, 255, 255}},
      {FormatCMYK, FormatBGRA, {0, 0, 255, 0}, {0, 255, 255, 255}},
      {FormatGray, FormatCMYK, {100}, {0, 0, 0, 155}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Convert(*cms, cms->GetDefaultProfile(c.from), cms->GetDefaultProfile(c.to), c.from, c.to, c.pixel),
              c.expected);
  // A grey profile can't describe RGB pixels, so the mismatch has to give null instead of a
  // transform that misreads its input.
  EXPECT_EQ(cms->CreateTransform(cms->GetGrayProfile(), cms->GetRGBProfile(), FormatRGB, FormatRGB,
                                 RelativeColorimetric, true, true),
            nullptr);
}

// White under D65 has to be adapted to the white of the XYZ profile, whose Z is 0.8251. Without
// the adaptation X would be about 0.9505 and Z would be cut off at 1.
TEST(DefaultCMS, WhiteInXYZIsD50) {
  auto cms = CCMS::Create("none", nullptr, nullptr);
  unsigned char white[3] = {255, 255, 255};
  uint16_t xyz[3];
  auto transform = cms->CreateTransform(cms->GetRGBProfile(), cms->GetXYZProfile(), FormatRGB, FormatXYZ,
                                        RelativeColorimetric, true, true);
  // XYZ samples are written as 16-bit numbers in the byte order of the machine, so the array can
  // be read back without swapping.
  ASSERT_TRUE(transform->Transform(white, reinterpret_cast<unsigned char*>(xyz), 1));
  EXPECT_NEAR(xyz[0], 0.9642 * 65535, 5);
  EXPECT_NEAR(xyz[1], 65535, 5);
  EXPECT_NEAR(xyz[2], 0.8251 * 65535, 5);
}

TEST(CMSFactory, ChoosesTheEngineByNameOrFile) {
  // The case table below keeps a pointer into this string, so it has to live and stay unchanged
  // until the loop is over.
  const std::string path = std::filesystem::temp_directory_path() / "vorlux_inks_test.txt";
  FILE* file = std::fopen(path.c_str(), "w");
  // The second row is the colour of full cyan, which is the ink tested below: 0.5 and 0.25 of 255
  // are 127.5 and 63.75. The third row is no colour at all, and the file must still be accepted as
  // a table.
  std::fputs("1, 1, 1\n0.5, 0.25, 0\nx\n1, 0, 0\n", file);
  // Closing flushes the text to disk; the factory reads the file by its name and would otherwise
  // find it empty.
  std::fclose(file);
  const struct {
    const char* name;
    CBytes cyan;  // empty: the ICC engine
  } cases[] = {
      {"none", {0, 255, 255}}, {"NeuGebauer", {0, 174, 239}}, {path.c_str(), {127, 63, 0}}, {"MsICM", {}}, {"", {}}};
  for (const auto& c : cases) {
    auto cms = CCMS::Create(c.name, nullptr, nullptr);
    CBytes cyan = Convert(*cms, cms->GetCMYKProfile(), cms->GetRGBProfile(), FormatCMYK, FormatRGB, {255, 0, 0, 0});
    // An empty expectation stands for the lcms engine, so the cast must succeed just where no cyan
    // is given.
    EXPECT_EQ(dynamic_cast<Clcms*>(cms.get()) != nullptr, c.cyan.empty()) << c.name;
    if (c.cyan.empty()) continue;
    // One step of slack lets 127.5 come out as either 127 or 128.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(cyan[i], c.cyan[i], 1) << c.name;
  }
  std::filesystem::remove(path);
}

// What offset inks look like; the built-in profile must not make paper grey or text brown.
TEST(Lcms, BuiltInCMYKLooksLikeInkOnPaper) {
  // The profile path leads nowhere, and the engine must still be valid and fall back on its own
  // CMYK profile.
  Clcms cms(nullptr, "/no/such/profile");
  ASSERT_TRUE(cms.IsValid());
  const struct {
    std::vector<unsigned char> inks;
    // The colours of paper, of the single full inks and of all four together are the OffsetInks
    // rows times 255: K has 0.137255 * 255 = 35 in red. Paper has no tolerance, since any tint
    // would show over a whole page.
    int rgb[3], tolerance;
  } cases[] = {{{0, 0, 0, 0}, {255, 255, 255}, 0},   {{0, 0, 0, 255}, {35, 31, 32}, 12},
               {{255, 0, 0, 0}, {0, 174, 239}, 12},  {{0, 255, 0, 0}, {236, 0, 140}, 12},
               {{0, 0, 255, 0}, {255, 242, 0}, 12},  {{255, 255, 255, 255}, {0, 0, 0}, 6},
               {{0, 0, 0, 128}, {146, 146, 147}, 10}};
  for (const auto& c : cases) {
    CBytes rgb = Convert(cms, cms.GetCMYKProfile(), cms.GetRGBProfile(), FormatCMYK, FormatRGB, c.inks);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(rgb[i], c.rgb[i], c.tolerance) << testing::PrintToString(c.inks) << i;
  }
}

// Pages that blend in CMYK send all their colours both ways.
TEST(Lcms, ColorsComeBackFromTheBuiltInCMYKInTheirOwnHue) {
  Clcms cms(nullptr, nullptr);
  const struct {
    std::vector<unsigned char> rgb;
    // The colour expected after the round trip. Full red lies outside what the inks can print and
    // returns near the magenta and yellow overprint, while grey has to stay neutral within 4.
    int printed[3], tolerance;
  } cases[] = {{{128, 128, 128}, {128, 128, 128}, 4},
               {{210, 160, 130}, {210, 160, 130}, 8},
               {{255, 0, 0}, {237, 35, 36}, 16},
               {{0, 0, 255}, {40, 75, 160}, 25}};
  for (const auto& c : cases) {
    const CBytes inks = Convert(cms, cms.GetRGBProfile(), cms.GetCMYKProfile(), FormatRGB, FormatCMYK, c.rgb);
    // The inks are ints here, but they came from bytes, so narrowing them again loses nothing.
    const CBytes rgb =
        Convert(cms, cms.GetCMYKProfile(), cms.GetRGBProfile(), FormatCMYK, FormatRGB, {inks.begin(), inks.end()});
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(rgb[i], c.printed[i], c.tolerance) << testing::PrintToString(c.rgb) << i;
  }
}

// The mean and the largest difference between the fast transform and the exact one, over a row of random pixels.
std::pair<double, int> CompareWithExact(Clcms& cms, const CColorProfile* from, ESampleFormat source,
                                        ESampleFormat target) {
  constexpr int count = 2000;
  std::vector<unsigned char> row(count * GetPixelSize(source)), results[2];
  // The fixed seed gives the same pixels on every run, so the limits of the callers don't fail by
  // chance.
  std::ranges::generate(row, std::minstd_rand(1));
  // The flag doubles as the index: results[0] is exact and results[1] is optimised.
  for (bool optimise : {false, true}) {
    results[optimise].resize(count * GetPixelSize(target));
    cms.CreateTransform(from, cms.GetDefaultProfile(target), source, target, RelativeColorimetric, true, optimise)
        ->Transform(row.data(), results[optimise].data(), count);
  }
  int sum = 0, largest = 0;
  for (size_t i = 0; i < results[0].size(); ++i) {
    const int difference = std::abs(results[0][i] - results[1][i]);
    sum += difference;
    largest = std::max(largest, difference);
  }
  // The mean is taken over bytes, not pixels, and includes the alpha of a BGRA target.
  return {double(sum) / results[0].size(), largest};
}

TEST(Lcms, FastTransformsAgreeWithExactOnes) {
  Clcms cms(nullptr, nullptr);
  // The three gammas differ, so a fast path that mixed up the channels or shared one curve would
  // be noticed.
  const double white[3] = {0.9505, 1, 1.089}, gamma[3] = {1.8, 2.2, 1};
  // Three numbers for each primary, its X, Y and Z. The primaries add up to the white point:
  // 0.5767 + 0.1856 + 0.1882 = 0.9505.
  const double wide[9] = {0.5767, 0.2973, 0.0270, 0.1856, 0.6274, 0.0707, 0.1882, 0.0753, 0.9913};
  const auto rgb = cms.CreateCalRGBProfile(white, wide, gamma), gray = cms.CreateCalGrayProfile(white, 1.8),
             lab = cms.CreateLabProfile(white);
  const struct {
    const CColorProfile* from;
    ESampleFormat source, target;
    int largest;  // a grid can't follow the bend at the border of the gamut
  } cases[] = {{rgb.get(), FormatRGB, FormatRGB, 1},
               {rgb.get(), FormatBGRA, FormatRGB, 1},
               {rgb.get(), FormatRGB, FormatBGRA, 1},
               {cms.GetRGBProfile(), FormatRGB, FormatBGRA, 0},
               {lab.get(), FormatLab, FormatRGB, 1},
               {gray.get(), FormatGray, FormatBGRA, 1},
               {cms.GetRGBProfile(), FormatRGB, FormatGray, 2},
               {cms.GetRGBProfile(), FormatBGRA, FormatCMYK, 8},
               {cms.GetCMYKProfile(), FormatCMYK, FormatGray, 3},
               {cms.GetCMYKProfile(), FormatCMYK, FormatBGRA, 20}};
  for (const auto& c : cases) {
    const auto [mean, largest] = CompareWithExact(cms, c.from, c.source, c.target);
    // A small mean is demanded of all pairs alike; only the worst single byte has a limit of its
    // own, from 0 for sRGB to itself up to 20 for CMYK to BGRA.
    EXPECT_LT(mean, 0.5) << c.source << " to " << c.target;
    EXPECT_LE(largest, c.largest) << c.source << " to " << c.target;
  }
}

TEST(Lcms, ANeugebauerProfilePrintsItsTable) {
  Clcms cms(nullptr, nullptr);
  const auto profile = cms.CreateCMYKNeugebauerProfile(OffsetInks);
  // Full magenta and yellow with nothing else select a single row of the table, about 237, 28, 36
  // in bytes.
  const CBytes red = Convert(cms, profile.get(), cms.GetRGBProfile(), FormatCMYK, FormatRGB, {0, 255, 255, 0});
  // A refused transform gives an empty vector, so the size must stop the test before the elements
  // are read.
  ASSERT_EQ(red.size(), 3u);
  EXPECT_TRUE(red[0] > 220 && red[1] < 60 && red[2] < 60);
}

TEST(Lcms, BuiltProfilesAreTheSameOnEveryRunAndReadBack) {
  auto srgb = Clcms::CreateSRGBProfile();
  BSE::CObjectPtr<BSE::IStream> stream = new BSE::CMemoryStream;
  ASSERT_TRUE(srgb->SaveToStream(stream));
  unsigned char header[36];
  stream->Rewind();
  ASSERT_EQ(stream->Read(header, sizeof header), sizeof header);
  // Bytes 24 to 35 of an ICC header hold the creation time as six big-endian 16-bit numbers. It
  // has to be a constant, or two runs would write different profiles.
  const unsigned char date[12] = {0x07, 0xE5, 0, 7, 0, 7, 0, 14, 0, 13, 0, 15};
  EXPECT_TRUE(std::equal(date, date + 12, header + 24));
  // Byte 8 is the major version of the ICC format.
  EXPECT_EQ(header[8], 2);
  // Reading the header has moved the stream on, and it isn't rewound here, so the constructor must
  // not depend on the current position.
  ClcmsProfile read(stream);
  EXPECT_TRUE(read.IsEqual(srgb.get()));
  EXPECT_EQ(read.GetDescription(), "sRGB IEC61966-2.1");
  EXPECT_FALSE(read.IsEqual(Clcms::CreateGrayProfileImpl().get()));

  // Bad data, a missing file and a null handle must all end in an invalid profile that can still
  // be asked about it.
  BSE::CObjectPtr<BSE::IStream> garbage = new BSE::CMemoryStream("no profile", 10);
  EXPECT_FALSE(ClcmsProfile(garbage).IsValid());
  EXPECT_FALSE(ClcmsProfile::FromFile("no such file").IsValid());
  EXPECT_FALSE(ClcmsProfile::FromHandle(nullptr).IsValid());

  // Only the description is compared, so the numbers needn't make a sensible profile; the white
  // point simply serves again as the last argument.
  const ClcmsProfile calibrated = ClcmsProfile::CreateCalRGB(D65.data(), LinearSRGBToXYZ.data(), D65.data());
  EXPECT_EQ(ClcmsProfile(calibrated.GetBytes()).GetDescription(), calibrated.GetDescription());  // a long one
}

TEST(Lcms, ProfilesTakeRoomAndHaveFewElements) {
  std::string profile = ClcmsProfile::CreateSRGB().GetBytes();
  const BSE::CWorkLimit limit(0);
  const int64_t room = BSE::CWorkLimit::GetAccount().room;
  {
    const ClcmsProfile read(profile), copy = read;
    ASSERT_TRUE(read.IsValid());
    // Both objects are alive here, yet the room has shrunk by eight times the size of one profile:
    // copies share the charge. It is given back when the last of them goes.
    EXPECT_EQ(room - BSE::CWorkLimit::GetAccount().room, 8 * int64_t(profile.size()));
  }
  EXPECT_EQ(BSE::CWorkLimit::GetAccount().room, room);

  // The copyright becomes a pipeline.
  const size_t tag = BSE::GetUInt32(reinterpret_cast<const unsigned char*>(&profile[profile.find("cprt") + 4]));
  for (const int elements : {16, 17}) {
    std::string pipeline = "mpet";
    // After the signature come a reserved zero, the channel counts packed as 3 in and 3 out, and
    // the number of elements, which makes 16 bytes.
    for (const int number : {0, 3 << 16 | 3, elements}) BSE::AppendNumber(pipeline, number, 4);
    // The replacement is as long as what it overwrites, so the offsets stay right, and the second
    // round overwrites the first. Sixteen elements are accepted and seventeen refused.
    EXPECT_EQ(ClcmsProfile(profile.replace(tag, pipeline.size(), pipeline)).IsValid(), elements == 16);
  }
}

// CalRGB with the parameters of sRGB, and Lab white, come out as themselves in both engines.
TEST(CMS, CalibratedProfilesAgreeBetweenEngines) {
  // A plain power of 2.2 only comes close to the sRGB curve, and the gap is widest in the dark: in
  // the plain engine 200 becomes about 201, but 50 about 46. That is why the last channel has more
  // tolerance.
  const double white[3] = {0.9505, 1, 1.089}, gamma[3] = {2.2, 2.2, 2.2};
  const double matrix[9] = {0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505};
  for (const char* engine : {"none", "lcms"}) {
    auto cms = CCMS::Create(engine, nullptr, nullptr);
    auto rgb = cms->CreateCalRGBProfile(white, matrix, gamma);
    CBytes result = Convert(*cms, rgb.get(), cms->GetRGBProfile(), FormatRGB, FormatRGB, {200, 100, 50});
    EXPECT_NEAR(result[0], 200, 3) << engine;
    EXPECT_NEAR(result[1], 100, 3) << engine;
    EXPECT_NEAR(result[2], 50, 5) << engine;
    auto lab = cms->CreateLabProfile(white);
    // The bytes stand for L = 136 * 100 / 255 = 53.3, a = 178 - 128 = 50 and b = 0.
    result = Convert(*cms, lab.get(), cms->GetRGBProfile(), FormatLab, FormatRGB, {136, 178, 128});
    EXPECT_NEAR(result[0], 203, 3) << engine;
    EXPECT_NEAR(result[1], 90, 4) << engine;
    EXPECT_NEAR(result[2], 127, 4) << engine;
  }
}

TEST(DeviceColorSpaces, ConvertWithoutTheEngineWhereTheyCan) {
  // Both spaces are made with a null engine, so what succeeds below is plain arithmetic.
  BSE::CObjectPtr<CColorSpace> gray = new CDeviceGrayColorSpace(nullptr), rgb = new CDeviceRGBColorSpace(nullptr);
  double value = 0.25, cmyk[4], color[3] = {1.2, -0.1, 0.5}, clamped[3];
  EXPECT_TRUE(gray->ToCMYK(&value, cmyk));
  // Grey turns into black ink alone: 1 - 0.25.
  EXPECT_EQ(cmyk[3], 0.75);
  EXPECT_TRUE(rgb->ToRGB(color, clamped));
  EXPECT_EQ(clamped[0], 1.0);
  EXPECT_EQ(clamped[1], 0.0);
  EXPECT_FALSE(rgb->ToCMYK(color, cmyk));  // needs an engine
  unsigned char byte = 64, pixel[4];
  EXPECT_TRUE(gray->SamplesToRGB(&byte, pixel, 1, FormatBGRA));
  EXPECT_EQ(CBytes(pixel, pixel + 4), CBytes({64, 64, 64, 255}));
  // RGB components are numbered 0 to 2, and an index past them gives null instead of a name.
  EXPECT_EQ(rgb->GetComponentName(3), nullptr);
}

TEST(Color, PacksWithoutWrapping) {
  CColor color;
  // Red sits in the lowest byte of a packed RGB number.
  color.SetRGB(255);
  EXPECT_EQ(color, CColor({1, 0, 0}));
  // Components are clamped before they are packed, so 1.5 can't spill into the next byte, and 0.5
  // is truncated to 127, or 0x7F.
  EXPECT_EQ(CColor({1.5, -1, 0.5}).GetRGB(), 0x7F00FFu);
  // CMYK is packed the other way round, with C in the highest byte and K in the lowest.
  EXPECT_EQ(CColor({1, 0, 0, 0.5}).GetCMYK(), 0xFF00007Fu);
  // A count beyond the limit is cut to 32 rather than accepted.
  color.SetCount(1000);
  EXPECT_EQ(color.GetCount(), 32);
}

}  // namespace
}  // namespace DOC
