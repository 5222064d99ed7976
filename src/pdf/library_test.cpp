/*
 * Checks the process-wide settings by their effect: a test sets a profile path or an engine name,
 * then looks at the bytes written or the engine created. The profile cases run from a good file to
 * an empty path.
 */
#include "pdf/library.h"

#include <gtest/gtest.h>

#include "bse/stream/memory_stream.h"
#include "doc/cms/lcms.h"
#include "doc/cms/lcms_profile.h"
#include "test_files.h"

namespace PDF {
namespace {

class LibrarySettings : public testing::Test {
protected:
  // The library outlives each test, so a setting left behind would reach the next one.
  ~LibrarySettings() override {
    m_library.SetRGBProfile(nullptr);
    m_library.SetCMYKProfile(nullptr);
    m_library.SetCMSEngine(nullptr);
  }

  // A refusal gives a text that equals none of the expected profiles, so the comparison fails.
  std::string Written(bool (CLibrary::*write)(BSE::IStream*)) {
    const auto stream = BSE::MakeObject<BSE::CBufferStream>();
    if (!(m_library.*write)(stream)) return "refused";
    return {stream->GetArray().begin(), stream->GetArray().end()};
  }

  CLibrary& m_library = CLibrary::GetInstance();
  CTestFolder m_folder;
};

TEST_F(LibrarySettings, AProfileThatIsNoGoodGivesWayToTheBuiltInOne) {
  using DOC::ClcmsProfile;
  const double white[3] = {0.9505, 1, 1.089}, matrix[9] = {.4, .2, 0, .4, .7, .1, .15, .1, .99}, gamma[3] = {1, 1, 1};
  const std::string own = ClcmsProfile::CreateCalRGB(white, matrix, gamma).GetBytes();
  const std::string rgb = ClcmsProfile::CreateSRGB().GetBytes(), cmyk = ClcmsProfile::CreateBuiltInCMYK().GetBytes();
  // The third file is a well-formed profile, but for CMYK, so it must not be taken for RGB.
  const struct {
    std::string path;
    const std::string& expected;
  } cases[] = {{m_folder.Write("own", own), own},
               {m_folder.Write("text", "no profile"), rgb},
               {m_folder.Write("inks", cmyk), rgb},
               {m_folder.Path("missing"), rgb},
               {"", rgb}};
  for (const auto& c : cases) {
    m_library.SetRGBProfile(c.path.c_str());
    EXPECT_TRUE(Written(&CLibrary::WriteRGBProfile) == c.expected) << c.path;
    EXPECT_TRUE(Written(&CLibrary::WriteCMYKProfile) == cmyk) << c.path;
  }
}

TEST_F(LibrarySettings, KeepsTheFirst1023BytesOfAName) {
  std::string path = m_folder.Write("inks", "1, 1, 1\n");
  // Slashes in front fill the path to exactly 1023 bytes and still lead to the same file; the
  // ending added below must be cut off.
  path.insert(0, 1023 - path.size(), '/');
  m_library.SetCMSEngine((path + "-and-more").c_str());
  EXPECT_FALSE(dynamic_cast<DOC::Clcms*>(m_library.CreateColorManagement(nullptr, true).get()));
}

}  // namespace
}  // namespace PDF
