#include <gmock/gmock.h>

#include "bse/text/date.h"
#include "meta/rdf/error_codes.h"
#include "meta/xmp/compare.h"
#include "meta/xmp/copier.h"
#include "meta/xmp/error_codes.h"
#include "meta/xmp/xmp_test_tools.h"

namespace XMP {
namespace {

using ::testing::ElementsAre;
using CCodes = std::vector<unsigned>;

std::string Written(const CPacket& packet) {
  BSE::CMemoryStream stream;
  EXPECT_TRUE(packet.Write(&stream));
  return XML::ContentOf(stream);
}

TEST(XmpPacket, ReadsEveryFormOfRdf) {
  const std::tuple<const char*, const char*, CCodes> cases[] = {
      {"<a:p a:f='1'/>", "{a:p={a:f=1}}", {}},
      {"<a:p><rdf:Description a:f='1'><a:g xml:lang='de'>2</a:g></rdf:Description></a:p>",
       "{a:p={a:f=1 a:g=2@de}}",
       {}},
      {"<a:p rdf:parseType='Resource'><a:q>2</a:q><rdf:value>1</rdf:value></a:p>", "{a:p=1{a:q=2}}", {}},
      {"<a:p rdf:resource='urn:x'/>", "{a:p=urn:x}", {}},
      {"<a:p rdf:resource='urn:x' a:q='1'/><a:r/>", "{a:p=urn:x{a:q=1} a:r=}", {}},
      {"<a:p><rdf:Seq><rdf:_3>c</rdf:_3></rdf:Seq></a:p>", "{a:p=seq(-,-,c)}", {}},
      {"<a:p><rdf:Bag><rdf:_0/><rdf:_2000000000/><rdf:li>a</rdf:li></rdf:Bag></a:p>",
       "{a:p=bag(a)}",
       {Code::NoArrayItem, Code::NoArrayItem}},
      {"<a:p>1</a:p><a:p>1</a:p><a:q>1</a:q><a:q>2</a:q>", "{a:p=1 a:q=2}", {Code::RepeatedProperty}},
      {"<a:p rdf:datatype='u:t'>1</a:p><a:q rdf:nodeID='n'/>",
       "{a:p=1}",
       {RDF::Code::NotImplemented, Code::TypedLiteral}},
      {"<a:p><rdf:Description rdf:about='u:n' a:f='1'/></a:p><a:q><rdf:Description "
       "rdf:about=''><a:g/></rdf:Description></a:q>",
       "{a:p={a:f=1} a:q={a:g=}}",
       {RDF::Code::NotImplemented}},
      {"<a:p rdf:parseType='Literal'>1 <b>2</b></a:p>", "{}", {RDF::Code::NotImplemented}},
      {"<a:p><a:T a:f='1'/></a:p>", "{a:p={a:f=1}}", {Code::WrongNodeType}},
      {"<a:p rdf:resource=''/>", "{a:p={}}", {Code::CircularReference}}};
  for (const auto& [properties, value, codes] : cases) {
    XML::CReportList reports;
    CPacketParser parser;
    const auto packet = parser.Parse(XML::StreamOver(WrapProperties(properties)), nullptr, &reports);
    EXPECT_EQ(Describe(packet->GetMeta()), value);
    EXPECT_EQ(reports.codes, codes) << properties;
    EXPECT_EQ(parser.HasFailed(), !codes.empty()) << properties;
  }
}

TEST(XmpNode, PositionsPassOverWhatWasRemoved) {
  const auto packet =
      ReadProperties("<a:o/><a:p rdf:parseType='Resource'><a:q>2</a:q><rdf:value>1</rdf:value></a:p><a:r/>");
  CMeta& root = *packet->GetMeta();
  const int removed = root.GetStartPosition();
  const CNodePtr plain = root.RemovePropertyByKey(root.GetKeyAt(removed));
  EXPECT_TRUE(!root.GetAt(removed) && !root.GetAt(root.GetEndPosition()) && root.FindPosition(plain) == -1);
  EXPECT_TRUE(plain->GetFirstQualifierPosition() == plain->GetEndQualifierPosition() && !plain->GetQualifierAt(0));

  const int position = root.GetStartPosition();
  const CNode* node = root.GetAt(position);
  EXPECT_TRUE(root.GetNameAt(position) == u"p" && root.FindPosition(node) == position);
  const int first = node->GetFirstQualifierPosition();
  EXPECT_TRUE(node->GetQualifierNameAt(first) == u"q" && GetValue(node->GetQualifierAt(first)) == u"2");
  EXPECT_EQ(node->GetQualifierNamespaceAt(first), root.GetNamespaceAt(position));
  EXPECT_EQ(node->GetNextQualifierPosition(first), node->GetEndQualifierPosition());
}

TEST(XmpPacket, IsWrittenInOneLayoutThatPassesAllChecks) {
  const auto packet = ReadProperties(
      "<dc:title><rdf:Alt><rdf:_2 xml:lang='x-default'>\u00E9&lt;</rdf:_2></rdf:Alt></dc:title>"
      "<a:p rdf:parseType='Resource'><rdf:value>1</rdf:value><pdf:q "
      "rdf:resource='u:x'/></a:p><dc:type><rdf:Bag/></dc:type>");
  const std::string text = Written(*packet);
  EXPECT_EQ(
      text,
      "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>\n"
      R"x(<x:xmpmeta xmlns:x="adobe:ns:meta/" x:xmptk="Oakhollow(TM) XMP Library 6.27.17.0 (https://www.quill-mark.example)">
  <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/" rdf:about="">
      <dc:title>
        <rdf:Alt>
          <rdf:li xml:lang="x-default">é&lt;</rdf:li>
        </rdf:Alt>
      </dc:title>
      <dc:type>
        <rdf:Bag/>
      </dc:type>
    </rdf:Description>
    <rdf:Description xmlns:a="u:a/" xmlns:pdf="http://ns.adobe.com/pdf/1.3/" rdf:about="">
      <a:p rdf:parseType="Resource">
        <rdf:value>1</rdf:value>
        <pdf:q rdf:resource="u:x"/>
      </a:p>
    </rdf:Description>
  </rdf:RDF>
</x:xmpmeta>
<?xpacket end='w'?>
)x");
  XML::CReportList reports;
  EXPECT_EQ(Written(*CPacketParser({.check = true}).Parse(XML::StreamOver(text), nullptr, &reports)), text);
  EXPECT_EQ(reports.codes, CCodes());
}

TEST(XmpPacket, KeepsTheQualifiersOfEveryKindOfValue) {
  for (const std::string value : {"<rdf:value rdf:resource='u:x'/>", "<rdf:value><rdf:Bag/></rdf:value>",
                                  "<rdf:value rdf:parseType='Resource'><a:f>1</a:f></rdf:value>"}) {
    const auto packet = ReadProperties("<a:p rdf:parseType='Resource'>" + value + "<a:q>2</a:q></a:p>");
    const std::string whole = Describe(packet->GetMeta());
    EXPECT_THAT(whole, ::testing::EndsWith("{a:q=2}}"));
    packet->SetMeta(CCopier().Copy(packet->GetMeta(), nullptr));
    const auto read = CPacketParser().Parse(XML::StreamOver(Written(*packet)), nullptr, nullptr);
    EXPECT_EQ(Describe(read->GetMeta()), whole);
  }
}

TEST(XmpPacket, ChecksItsWrapper) {
  const std::string id = " id='W5M0MpCehiHzreSzNTczkc9d'", body = WrapProperties("<a:p>1</a:p>");
  const auto wrap = [&](const std::string& header, const std::string& trailer) {
    return "<?xpacket " + header + "?>" + body + "<?xpacket " + trailer + "?>";
  };
  const std::pair<std::string, CCodes> cases[] = {
      {body, {Code::NoHeader, Code::NoTrailer}},
      {wrap("begin=''" + id + " bytes='1'", "end=\"r\""),
       {Code::DeprecatedAttributeContent, Code::DeprecatedAttribute}},
      {wrap("begin='\uFEFF' " + id, "end='x' end='w'"),
       {Code::WrongAttributeSpacing, Code::WrongAttributeContent, Code::RepeatedAttribute, Code::WrongAttributeOrder}},
      {wrap("begin ='\uFEFF'" + id, "end='w\""),
       {Code::MissingAttribute, Code::MissingAttribute, Code::MissingAttribute}}};
  for (const auto& [text, codes] : cases) {
    XML::CReportList reports;
    EXPECT_EQ(Describe(CPacketParser({.check = true}).Parse(XML::StreamOver(text), nullptr, &reports)->GetMeta()),
              "{a:p=1}");
    EXPECT_EQ(reports.codes, codes) << text.substr(0, 70);
  }
}

TEST(XmpPacket, ReadsWideEncodings) {
  for (auto [size, low] : {std::pair(2, 0), {2, 1}, {4, 0}, {4, 3}}) {
    std::string bytes;
    for (char c : "<?xml version='1.0' encoding='UTF-16'?>" + WrapProperties("<a:p>\xE9</a:p>"))
      bytes += std::string(size, 0).replace(low, 1, 1, c);
    const auto packet = CPacketParser().Parse(XML::StreamOver(bytes), nullptr, nullptr);
    EXPECT_EQ(Describe(packet ? packet->GetMeta() : nullptr), "{a:p=\u00E9}") << size << ' ' << low;
  }
}

TEST(XmpPacket, HostileOnesCostOnlyThemselves) {
  const auto chain = [](int length, int references) {
    std::string text;
    for (int i = 0; i < length; ++i) {
      text += "<rdf:Description rdf:about='r" + std::to_string(i) + "'>";
      for (int k = 0; k < references; ++k)
        text += "<a:p" + std::to_string(k) + " rdf:resource='r" + std::to_string(i + 1) + "'/>";
      text += "</rdf:Description>";
    }
    return WrapDescriptions(text);
  };
  for (const std::string& text : {chain(40, 2), chain(5000, 1), "<!DOCTYPE r>" + WrapProperties("<a:p/>"),
                                  WrapProperties(Repeated("<a:p><rdf:Seq><rdf:_60000/></rdf:Seq></a:p>", 100))}) {
    XML::CReportList reports;
    CPacketParser parser;
    const auto packet = parser.Parse(XML::StreamOver(text), nullptr, &reports);
    EXPECT_TRUE(parser.HasFailed() && (!packet || packet->GetMeta()->IsEmpty()));
    EXPECT_THAT(reports.codes, ::testing::Contains(Code::Unreadable));
  }
  const auto values =
      ReadProperties("<a:p rdf:parseType='Resource'>" + Repeated("<rdf:value rdf:parseType='Resource'>", 60) +
                     Repeated("</rdf:value>", 60) + "</a:p>");
  EXPECT_EQ(Describe(values->GetMeta()), "{a:p={}}");
}

TEST(XmpCompare, NamesThePlaceOfEachDifference) {
  const auto item = [](const char* kind, const char* qualifier, const char* more) {
    return "<dc:title><rdf:" + std::string(kind) + "><rdf:li rdf:parseType='Resource'><rdf:value>A</rdf:value><a:q>" +
           qualifier + "</a:q></rdf:li></rdf:" + kind + "></dc:title>" + more;
  };
  XML::CReportList reports;
  const auto first = ReadProperties(item("Seq", "1", "<a:i>1</a:i>"), &reports);
  const auto second =
      ReadProperties(item("Bag", "2", "<a:i>2</a:i><a:more/>"), &reports, first->GetMeta()->GetUriPool());
  CCompare compare;
  compare.AddIgnoredProperty(first->GetMeta()->GetUri(u"u:a/"), u"i");
  EXPECT_FALSE(compare.Compare(first->GetMeta(), second->GetMeta()));
  EXPECT_THAT(reports.codes, ElementsAre(Code::DifferentKinds, Code::DifferentTexts, Code::PropertyOnOneSide));
  EXPECT_THAT(reports.texts, ElementsAre("dc:title", "dc:title/*[0]/@a:q", ""));

  const auto copy = CCopier().Copy(second->GetMeta(), nullptr, BSE::MakeObject<XML::CUriPool>());
  EXPECT_NE(copy->GetUriPool(), second->GetMeta()->GetUriPool());
  EXPECT_TRUE(compare.Compare(copy, copy) && Describe(copy) == Describe(second->GetMeta()));
}

TEST(XmpMeta, KeepsNoTraceOfWhatItDoesNotHold) {
  const auto packet = ReadProperties("");
  CMeta* root = packet->GetMeta();
  const CNodePtr item = root->CreateLiteral(u"x");
  EXPECT_FALSE(item->SetQualifier(root->GetNamespace(Pdf), std::u16string(256, u'q'), root->CreateLiteral(u"y")));
  EXPECT_FALSE(item->HasQualifiers());

  const BSE::CObjectPtr<CArray> array = root->CreateBag();
  array->Append(item);
  array->SetSize(0);
  EXPECT_EQ(item->GetParentErrorContext(), root);
}

TEST(XmpMeta, StructuresAreCopiedComparedAndMovedToAnotherNamespace) {
  const auto packet = ReadProperties("<a:s rdf:parseType='Resource'><a:x>1</a:x><dc:y>2</dc:y></a:s>");
  CMeta* meta = packet->GetMeta();
  const auto copy = CCopier().Copy(meta, nullptr);
  EXPECT_TRUE(CCompare().Compare(meta, copy));
  CUri* a = meta->GetUri(u"u:a/");
  auto* structure = dynamic_cast<CStructure*>(copy->GetProperty(a, u"s"));
  structure->SetCommonNamespace(a);
  EXPECT_TRUE(structure->SetDefaultAltProperty(a, u"z", u"3"));
  EXPECT_EQ(Describe(copy), "{a:s={a:x=1 a:y=2 a:z=alt(3@x-default)}}");
  EXPECT_EQ(Describe(meta), "{a:s={a:x=1 dc:y=2}}");
  EXPECT_FALSE(CCompare().Compare(meta, copy));
}

TEST(XmpMeta, TracksHistoryAsFarAsTheModeSays) {
  BSE::CDate when;
  ASSERT_TRUE(when.Parse("2020-01-02", BSE::eDateFormatXMP));
  const auto update = [&](const char* properties, unsigned mode, bool keep) {
    const auto packet = ReadProperties(properties);
    packet->GetMeta()->UpdateMediaManagement(mode, keep, u"S", when, u"saved", nullptr);
    return Describe(packet->GetMeta());
  };
  EXPECT_EQ(update("", CMeta::KeepTracking, false), "{}");
  EXPECT_EQ(update("<xmpMM:History/>", CMeta::RemoveTracking, false), "{}");
  EXPECT_EQ(update("<xmpMM:History/>", CMeta::KeepTracking, true),
            "{xmpMM:History=seq({stEvt:action=saved stEvt:softwareAgent=S stEvt:when=2020-01-02})}");
  EXPECT_THAT(
      update("", CMeta::AlwaysTrack, false),
      ::testing::MatchesRegex(".xmpMM:InstanceID=urn:uuid:.{36} xmpMM:History=seq.*stEvt:instanceID=urn:uuid:.*"));
}

}  // namespace
}  // namespace XMP
