/*
 * Copies short pieces of content from a prepared page into an empty document. Each case compares
 * the operators that come out, the result of Copy, and one resource that must have reached the
 * target.
 */
#include "pdf/content/write/content_copier.h"

#include "pdf/content/read/content_test_tools.h"
#include "pdf/document/document_test_tools.h"
#include "pdf/object/copier.h"
#include "pdf/object/make.h"

namespace PDF {
namespace {

TEST(ContentCopier, WritesOperatorsInOrderAndTakesTheirResourcesAlong) {
  const struct {
    const char *content, *written;
    const char *category, *name;  // of a resource that has to arrive
    // Only the last case fails: the unknown operator ends the content, so the second sh is
    // missing, yet the open q still gets its Q.
    bool isWhole = true;
  } cases[] = {
      {"Q q q 0 0 9 9 re W n Q 1 1 m 2 2 l", "q q 0 0 9 9 re W n Q 1 1 m 2 2 l n Q ", "ColorSpace", "DefaultGray"},
      {"/OC /L BDC /S sh EMC", "/OC /L BDC /S sh EMC ", "Properties", "L"},
      {"/C CS 1 SC 1 0 0 rg /X Do", "/C CS 1 SCN /DeviceRGB cs 1 0 0 rg /X Do ", "ColorSpace", "C"},
      {"BT /F 10 Tf 5 5 Td (a) Tj q Q (b) Tj ET", "BT /F 10 Tf 5 5 Td (a) Tj ET q Q BT 11 5 Td (b) Tj ET ", "Font",
       "F"},
      {"BT 5 -9 TD ET /Form Do", "BT ET 9 TL /Form Do ", "ColorSpace", "DefaultGray"},
      {"q /S sh nonsense /S sh", "q /S sh Q ", "Shading", "S", false},
  };
  for (const auto& test : cases) {
    // Names the content in a failure message, since all cases share the checks below.
    SCOPED_TRACE(test.content);
    STestPage source(
        "/Properties<</L 6 0 R>>/Shading<</S<<>>>>/ColorSpace<</DefaultGray/DeviceGray/C[/CalGray<<>>]>>"
        "/Font<</F<</Subtype/Type1/BaseFont/Courier>>>>/XObject<</Form 7 0 R>>",
        {Layer, MakeStream("", "/Subtype/Form")}, LayerOff);
    CDocument target;
    ASSERT_TRUE(target.Create(new BSE::CMemoryStream));
    CObjectCopier objects(source.document.GetFile(), target.GetFile());
    CParserContext context(&source.document, source.resources);
    CResources resources(MakeDictionary());
    const CStreamPtr output = new BSE::CMemoryStream;
    CContentCopier copier(&source.document, MakeInput(test.content), {}, 0, &target, &objects);
    EXPECT_EQ(copier.Copy(&context, &resources, output, false), test.isWhole);
    output->Rewind();
    // The generator ends each operator with a line break; as blanks, they let the expected text
    // stand on one line.
    EXPECT_EQ(Replaced(ReadAll(output), "\n", " "), test.written);
    // Cases whose operators name no resource to check look for DefaultGray, which is copied
    // without being named.
    EXPECT_TRUE(resources.Lookup(test.category, test.name));
  }
}

}  // namespace
}  // namespace PDF
