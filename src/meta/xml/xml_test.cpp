/*
 * Tests the URI pool, the document tree with its wrappers, what the parser refuses, and the
 * namespace normalizer. Most cases parse a short literal with ParseXml, change or walk the tree,
 * and compare what Serialized writes. Where errors matter, a CReportList passed to the parser
 * collects them for the checks.
 */
#include <gmock/gmock.h>

#include "meta/xml/error_codes.h"
#include "meta/xml/traverser.h"
#include "meta/xml/xml_test_tools.h"
#include "test_files.h"

namespace XML {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

TEST(XmlUri, ResolvesReferences) {
  CUriPool pool;
  const CUri* base = pool.Intern(u"s://h/b/c/d;p?q#f");
  // The base path is "/b/c/d;p", so "../g" is merged to "/b/c/../g" and shortened to "/b/g".
  // "../../../g" climbs once more than there are segments, and the surplus step is dropped.
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"../g", u"s://h/b/g"},    {u"/./g", u"s://h/g"},       {u"g?y#z", u"s://h/b/c/g?y#z"},
      {u"", u"s://h/b/c/d;p?q"},  {u"..", u"s://h/b/"},        {u"../../../g", u"s://h/g"},
      {u"t:x/../y", u"t:x/../y"}, {u"?y", u"s://h/b/c/d;p?y"}, {u"//k/x/../y", u"s://k/x/../y"}};
  // Both sides come from one pool, so comparing addresses compares texts.
  for (auto [reference, result] : cases)
    EXPECT_EQ(pool.Resolve(base, pool.Intern(reference)), pool.Intern(result)) << ToXmlText(reference);
}

TEST(XmlDocument, WritesWhatXmlCanHold) {
  const auto document = BSE::MakeObject<CDocument>();
  CElement* root = document->CreateElementNS(document->InternUri(u"urn:a"), u"a", u"r");
  document->AppendChild(root);
  root->SetAttribute(u"a:k", u"\u00E9\"");
  // U+0001 turns into a space, the lone surrogate and U+FFFE into U+FFFD each. The child is
  // created as plain "c" but written as "a:c", in the namespace of its parent.
  root->CreateChildElement(u"c")->AppendChild(document->CreateTextNode(u"<\x01\xD800&\xFFFE"));
  EXPECT_EQ(Serialized(*document),
            "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<a:r xmlns:a=\"urn:a\" a:k=\"\u00E9&quot;\">\n"
            "  <a:c>&lt; \uFFFD&amp;\uFFFD</a:c>\n</a:r>\n");
}

TEST(XmlDocument, WrappersOutliveTheirNodes) {
  auto document = ParseXml("<r xmlns:p='u'><a p:k='v'><b/></a><c xmlns:q='w'><q:d/></c>x</r>");
  CElement* root = document->GetDocumentElement();
  const BSE::CObjectPtr<CNode> text = document->CreateTextNode(u"y"), inner = root->GetFirstChild()->GetFirstChild();
  // The new text merges with the "x" before it. The returned node holds "xy", and the wrapper of
  // "y" is left without a node.
  EXPECT_TRUE(root->AppendChild(text)->TextContentEquals(u"xy"));
  EXPECT_FALSE(text->IsValid());
  // Nobody holds the removed element, so its subtree goes, and the wrapper of <b/> turns invalid
  // although it is still held.
  root->RemoveChild(root->GetFirstChild());
  EXPECT_FALSE(inner->IsValid());

  CElement* declaring = root->GetFirstChildElement();
  // Taken out of <c>, which declares the prefix q and is itself replaced next. The name check
  // further down shows that the prefix survives both steps.
  const BSE::CObjectPtr<CNode> loose = declaring->RemoveChild(declaring->GetFirstChild());
  const BSE::CObjectPtr<CNode> replaced = root->ReplaceChild(document->CreateTextNode(u"z"), declaring);
  EXPECT_EQ(Serialized(*root), "<r xmlns:p=\"u\">zxy</r>");
  // A node can't become its own child; the answer is null and the tree stays as it was.
  EXPECT_EQ(root->AppendChild(root), nullptr);
  EXPECT_TRUE(loose->NodeNameEquals(u"q:d"));
  // Releasing the document invalidates even the wrappers of nodes that were outside its tree;
  // their text is then null.
  document = nullptr;
  EXPECT_FALSE(loose->IsValid() || replaced->IsValid() || loose->GetTextContent());
}

TEST(XmlDocument, ClonesAndFragmentsMoveIntoAnotherTree) {
  const auto source = ParseXml("<r xmlns:p='u'><p:a k='1'/></r>"), target = ParseXml("<t><z/></t>");
  CNode* element = source->GetDocumentElement()->GetFirstChild();
  // A node of another document is turned down; it has to be cloned for the target first.
  EXPECT_EQ(target->GetDocumentElement()->AppendChild(element), nullptr);
  const BSE::CObjectPtr<CNode> fragment = target->CreateDocumentFragment();
  fragment->AppendChild(element->CloneNode(target));
  fragment->AppendChild(target->CreateTextNode(u"x"));
  // Inserting the fragment puts its children before <z/> in their order. The clone brings a
  // declaration of p, which in the source stood on the parent.
  target->GetDocumentElement()->PrependChild(fragment);
  EXPECT_EQ(Serialized(*target->GetDocumentElement()), "<t><p:a xmlns:p=\"u\" k=\"1\"/>x<z/></t>");
}

TEST(XmlDocument, ErrorsLearnTheirPlace) {
  CReportList reports("XPath");
  const auto document = ParseXml("<r><a/><u/><a b='1'/>t</r>", &reports);
  CElement* second = document->GetDocumentElement()->GetLastChildElement();
  for (CNode* node : std::initializer_list<CNode*>{second->GetFirstAttribute(), second->GetPreviousSibling(),
                                                   second->GetNextSibling()})
    node->Report(new BSE::CError(Code::Error));
  // An index appears where siblings share a name, hence a[2] but plain u. The text node is
  // reported with its parent's path and a slash.
  EXPECT_THAT(reports.texts, ElementsAre("/r/a[2]/@b", "/r/u", "/r/"));
}

TEST(XmlDocument, RefusesWhatIsMalformedOrHostile) {
  std::string attributes;
  // The names differ because a repeated attribute would be an error of its own. The count is far
  // above MostAttributes, which is 2048.
  for (int i = 0; i < 100000; ++i) attributes += " a" + std::to_string(i) + "=''";
  // The language text has 1 MiB and is in force at 1000 children, which makes about 1 GiB if
  // counted at each. The last two cases expect declared entities to count as undefined, be they
  // internal or external.
  const std::pair<std::string, const char*> cases[] = {
      {"<r>", "Premature end"},
      {Repeated("<a>", 100000), "nested too deeply"},
      {"<r" + attributes + "/>", "Too many attributes"},
      {"<r xml:lang='" + std::string(1 << 20, 'x') + "'>" + Repeated("<a/>", 1000) + "</r>", "too large"},
      {"<!DOCTYPE r [<!ENTITY a 'aa'><!ENTITY b '&a;&a;'>]><r>&b;</r>", "'b' not defined"},
      {"<!DOCTYPE r [<!ENTITY f SYSTEM 'file:///etc/hostname'>]><r>&f;</r>", "'f' not defined"}};
  for (const auto& [text, message] : cases) {
    CReportList reports("message");
    // ParseXml gives a document object even after a failure, so the outcome is read from IsValid.
    EXPECT_FALSE(ParseXml(text, &reports)->IsValid());
    ASSERT_FALSE(reports.texts.empty()) << message;
    EXPECT_THAT(reports.texts[0], HasSubstr(message));
    EXPECT_EQ(reports.codes[0], Code::FatalError);
  }
}

TEST(XmlDocument, ReadsValues) {
  // The 7 stands right behind the two places that get numbers and shows that the rest of the array
  // is left alone.
  int numbers[5] = {0, 0, 7};
  EXPECT_EQ(ParseXml("<r> 1  -2 </r>")->GetDocumentElement()->GetTextAsIntArray(numbers), 3u);
  EXPECT_THAT(numbers, ElementsAre(1, -2, 7, 0, 0));
  EXPECT_TRUE(ParseXml("<r>Yes</r>")->GetDocumentElement()->GetTextAsBoolOr(false));
  unsigned hex = 0;
  EXPECT_TRUE(ParseXml("<r>0x1F</r>")->GetDocumentElement()->GetTextAsHex(hex) && hex == 31);
}

TEST(XmlTraverser, NormalizerKeepsWhatAttributesNeed) {
  // In the first case the outer prefix p can serve element and attribute, so q goes. In the second
  // the outer declaration is a default one: the element moves to it, but q:y still needs q.
  const std::pair<const char*, const char*> cases[] = {
      {"<p:r xmlns:p='u'>.<q:x xmlns:q='u' q:y=''/></p:r>", "<p:r xmlns:p=\"u\">.<p:x p:y=\"\"/></p:r>"},
      {"<r xmlns='u'>.<q:x xmlns:q='u' q:y=''/></r>", "<r xmlns=\"u\">.<x xmlns:q=\"u\" q:y=\"\"/></r>"}};
  for (auto [text, result] : cases) {
    const auto document = ParseXml(text);
    CNamespaceNormalizer().Traverse(document);
    EXPECT_EQ(Serialized(*document->GetDocumentElement()), result);
  }
}

TEST(XmlDocument, IncludesFilesOnlyWhenAskedTo) {
  const CTestFolder folder;
  const auto document = ParseXml("<r xmlns:i='http://www.w3.org/2001/XInclude'><i:include href='" +
                                 folder.Write("part.xml", "<part>text</part>") + "'/></r>");
  // Parsing alone leaves the include element in place; the file's content appears after
  // ProcessXIncludes.
  EXPECT_THAT(Serialized(*document), ::testing::Not(HasSubstr("<part")));
  ASSERT_TRUE(document->ProcessXIncludes());
  EXPECT_TRUE(document->GetDocumentElement()->GetFirstChildElement()->TextContentEquals(u"text"));
}

}  // namespace
}  // namespace XML
