/*
 * Checks how a document's info dictionary and its XMP packet are read, brought into step,
 * repaired, saved and compared. CDocumentWithXmp builds a small PDF around a given packet and
 * given info entries, and its two Describe methods flatten both sides into one line each. A test
 * changes the document through its CMetadata and then compares those lines, the raw bytes of the
 * stream or the reported codes. Expected strings therefore depend on the order of entries as well
 * as on their values.
 */
#include "meta/pdf/metadata_checks.h"
#include "meta/xmp/error_codes.h"
#include "meta/xmp/xmp_test_tools.h"
#include "pdf/document/document_test_tools.h"

namespace PDF {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

// The level goes in as it is given, so a test can also make a claim that no standard knows, such
// as part 1 with level U.
std::string Claim(const char* part, const char* level) {
  return "<pdfaid:part>" + std::string(part) + "</pdfaid:part><pdfaid:conformance>" + level + "</pdfaid:conformance>";
}

struct CDocumentWithXmp : CTestDocument {
  // The two added objects get the numbers 6 and 7: first the packet's stream, to which /Metadata
  // refers, then the info dictionary. Length counts the packet alone, not the line break before
  // endstream, so the packet reads back byte for byte.
  explicit CDocumentWithXmp(const std::string& packet, const std::string& info = "")
      : CTestDocument(MakeFileWith(
            {"<</Length " + std::to_string(packet.size()) + ">>stream\n" + packet + "\nendstream", "<<" + info + ">>"},
            "/Metadata 6 0 R")) {
    GetFile()->SetInfo((*this)[7]);
  }

  // GetMeta(false) builds nothing, so a document whose packet is absent or was dropped gives null,
  // which is described as "-". An empty but readable packet gives "{}".
  std::string DescribeXmp() {
    return XMP::Describe(GetMetadata()->GetMeta(false) ? GetMetadata()->GetMeta(false)->GetMeta() : nullptr);
  }
  // Key and value are joined by a blank and entries by nothing, as in "/Title A/Author B". A name
  // such as True is shown without its slash, and strings are decoded to UTF-8 first.
  std::string DescribeInfo() {
    const CObjectPtr info = GetMetadata()->GetInfo(false);
    std::string text;
    for (int i = info->GetBegin(); i != info->GetEnd(); i = info->GetNext(i)) {
      const CObjectPtr value = info->GetValue(i);
      text += '/' + std::string(info->GetKey(i)) + ' ' +
              (value->IsName() ? value->GetName() : CTextString(value->GetStringValue()).GetUtf8());
    }
    return text;
  }
};

// A claim counts only if part and level fit together: 2 with U gives 0x1702, but 1 with U, or 2
// with a small b, leaves the version of the file itself.
TEST(Metadata, TheVersionIsWhatThePacketClaims) {
  // Taken from a file without any packet, so the test does not depend on the version that
  // MakeFileWith writes.
  const int plain = CTestDocument(MakeFileWith({})).GetConformanceCode();
  std::string wide;
  // Puts a zero byte before each character, which turns ASCII into big-endian UTF-16. The braces
  // are needed because a string literal would end at the zero.
  for (char c : XMP::WrapProperties(Claim("2", "U"))) wide += {'\0', c};
  const std::pair<std::string, int> cases[] = {
      {XMP::WrapProperties(Claim("1", "B")), 0x1401},
      {wide, 0x1702},
      {XMP::WrapProperties(Claim("1", "U")), plain},
      {XMP::WrapProperties("<a:p><rdf:Seq a:q=''/></a:p>" + Claim("3", "A")), 0x1713},
      {XMP::WrapProperties(Claim("2", "b")), plain},
      {"<conformance", plain}};
  for (const auto& [packet, code] : cases) {
    CDocumentWithXmp document(packet);
    EXPECT_EQ(document.GetConformanceCode(), code);
    // Asked after the version has been read: looking for a claim must report nothing, even when
    // the packet is cut off after its first word.
    EXPECT_EQ(document.GetCodeBits(), 0u);
  }
}

// A usable XMP value wins over the info entry: title B replaces A. An unusable one is filled from
// the info: the date "x" becomes 2020, and an empty title becomes A. Where XMP has the wrong
// container, as with the bag of keywords, both sides stay as they were.
TEST(Metadata, InfoAndXmpComeInStep) {
  // Each row holds the version, the info entries and XMP properties before, then both after. In
  // the row with quoted keywords, commas, the closing quote and the double blank end an item but a
  // single blank does not, so dc:subject gets "a b", "c;d", "e" and "f", and the empty item
  // between two commas is dropped. At 0x2000 the author leaves the info and only the date stays.
  // At 0x1702 the packet decides: Subject, which it lacks, disappears, and Trapped moves to the
  // info.
  const std::tuple<int, const char*, const char*, const char*, const char*> cases[] = {
      {0x1700, "/Title(A\\001B)/CreationDate(D:20200102)", "", "/Title A B/CreationDate D:20200102",
       "{dc:title=alt(A B@x-default) xmp:CreateDate=2020-01-02}"},
      {0x1700, "/Title(A)/Author(A)/ModDate(D:2020)",
       "<dc:title>B</dc:title><dc:creator>C</dc:creator><xmp:ModifyDate>x</xmp:ModifyDate>",
       "/Title B/Author C/ModDate D:2020", "{dc:title=B dc:creator=C xmp:ModifyDate=2020}"},
      {0x1700, "/Title(A)/Author(A)/Keywords(K)",
       "<dc:title><rdf:Alt><rdf:li/></rdf:Alt></dc:title><dc:creator>\n</dc:creator><pdf:Keywords><rdf:Bag><rdf:li>L</"
       "rdf:li></"
       "rdf:Bag>"
       "</pdf:Keywords>",
       "/Title A/Author A/Keywords K", "{dc:title=alt(A@x-default) dc:creator=seq(A) pdf:Keywords=bag(L)}"},
      {0x1700, "", "<dc:title><rdf:Alt><rdf:li xml:lang='de'>D</rdf:li></rdf:Alt></dc:title>", "/Title D",
       "{dc:title=alt(D@x-default,D@de)}"},
      {0x1700, "/Keywords( a b,, \"c;d\" e  f )/Trapped/True", "", "/Keywords  a b,, \"c;d\" e  f /Trapped True",
       "{pdf:Keywords= a b,, \"c;d\" e  f  pdf:Trapped=True dc:subject=bag(a b,c;d,e,f)}"},
      {0x2000, "/Author(A)/ModDate(D:2020)", "", "/ModDate D:2020", "{dc:creator=seq(A) xmp:ModifyDate=2020}"},
      {0x1702, "/Subject(S)", "<pdf:Trapped>False</pdf:Trapped>", "/Trapped False", "{}"}};
  for (auto [version, info, properties, newInfo, newXmp] : cases) {
    CDocumentWithXmp document(XMP::WrapProperties(properties), info);
    // Must come before SyncInfo, since the version decides which entries may stay on which side.
    // None of these packets makes a claim that would set it.
    document.SetVersion(version);
    document.GetMetadata()->SyncInfo();
    EXPECT_EQ(document.DescribeInfo(), newInfo);
    EXPECT_EQ(document.DescribeXmp(), newXmp);
  }
}

// A packet that can be read is repaired in place; one that cannot is dropped as a whole, and its
// claim with it.
TEST(Metadata, StoreRepairsOrDropsThePacketOfPdfA) {
  CDocumentWithXmp sound(XMP::WrapProperties(Claim("2", "B") +
                                             "<pdfuaid:part>1</pdfuaid:part><a:p/><dc:creator><rdf:Seq>"
                                             "<rdf:li>A</rdf:li><rdf:li>B</rdf:li></rdf:Seq></dc:creator>"));
  EXPECT_FALSE(sound.GetMetadata()->Validate());
  sound.GetMetadata()->Store();
  EXPECT_TRUE(sound.GetMetadata()->Validate() && sound.GetMetadata()->IsChanged());
  // The two properties now stand side by side, so the unknown a:p between them is gone. Items of a
  // list are described with a comma and no blank, so "A, B" is a single item: both creators were
  // joined into one, which the info's Author then equals.
  EXPECT_THAT(sound.DescribeXmp(), HasSubstr("pdfuaid:part=1 dc:creator=seq(A, B)"));
  EXPECT_EQ(sound.DescribeInfo(), "/Author A, B");

  CDocumentWithXmp broken(
      XMP::WrapProperties(Claim("1", "B") + "<pdfaExtension:schemas pdfaSchema:namespaceURI='u:a/'/>"), "/Title(T)");
  broken.GetMetadata()->Store();
  // Exactly one report is expected, although Store both fails to read the packet and drops it.
  EXPECT_THAT(broken.codes, ElementsAre(XMP::Code::Unreadable));
  EXPECT_EQ(broken.DescribeXmp(), "-");
  // Asking with true builds a new packet from the info, which is why the title T comes back but
  // the PDF/A claim does not.
  broken.GetMetadata()->GetMeta(true);
  EXPECT_EQ(broken.DescribeXmp(), "{dc:title=alt(T@x-default)}");
}

TEST(Metadata, AnUnchangedPacketIsNotWrittenAnew) {
  const std::string packet = XMP::WrapProperties("<pdf:Title>Old</pdf:Title>");
  CDocumentWithXmp document(packet);
  CMetadata& metadata = *document.GetMetadata();
  BSE::WChar title[4];
  // The count includes the closing zero: "Old" needs 4, and a buffer of 3 gets nothing and returns
  // 0 instead of a shortened title.
  EXPECT_EQ(metadata.GetTitle(title, 3), 0u);
  EXPECT_TRUE(metadata.GetTitle(title, 4) == 4 && XML::CTextRef(title) == u"Old");
  // Reading the title has parsed the packet but not changed it, so the stream must still hold the
  // very bytes of the file.
  EXPECT_EQ(ReadAll(metadata.GetStream(true)->OnGetDecodedStream()), packet);
  // Trapped and ModDate take only values of their own kind. The entries compared below show that a
  // refused value leaves no trace.
  EXPECT_FALSE(metadata.SetInfoEntry(u"Trapped", u"Yes") || metadata.SetInfoEntry(u"ModDate", u"soon"));
  EXPECT_TRUE(metadata.SetInfoEntry(u"Title", u"New") && metadata.SetInfoEntry(u"Own", u"x"));
  EXPECT_EQ(document.DescribeInfo(), "/Title New/Own x");
  // The old title stood in pdf:Title. It must be gone and not merely be joined by a new property,
  // or a reader could find two titles.
  EXPECT_THAT(ReadAll(metadata.GetStream(false)->OnGetDecodedStream()),
              ::testing::AllOf(HasSubstr(">New<"), Not(HasSubstr("Old"))));
}

// One packet is broken XML, the other is sound XML without any XMP in it. Neither can be updated,
// so both must survive an update untouched.
TEST(Metadata, AnUnreadablePacketStaysUntilItIsReplaced) {
  for (const char* packet : {"<x:xmpmeta>Rights & duties", "<rights>All</rights>"})
    for (int version : {0x1700, 0x2000}) {
      CDocumentWithXmp document(packet);
      document.SetVersion(version);
      document.GetMetadata()->SetTitle(u"Title");
      ASSERT_TRUE(document.GetMetadata()->Install(true));
      EXPECT_EQ(ReadAll(document.GetCatalog()["Metadata"]->OnGetDecodedStream()), packet);
      // Holds at 0x2000 as well, where a title otherwise leaves the info: this packet cannot take
      // it, so the info is the only place left.
      EXPECT_THAT(document.DescribeInfo(), HasSubstr("/Title Title"));
      // Setting null is an explicit replacement, unlike the failed reading before it, so now the
      // catalog's entry has to go.
      document.GetMetadata()->SetPacket(nullptr);
      EXPECT_TRUE(document.GetMetadata()->Install(false) && !document.GetCatalog()["Metadata"]);
    }
}

TEST(Metadata, AnUpdateWithdrawsAClaimThatItCannotKeep) {
  CDocumentWithXmp document(XMP::WrapProperties("<pdfaid:part>4</pdfaid:part><pdfaid:rev>2020</pdfaid:rev>"));
  ASSERT_TRUE(document.GetMetadata()->Install(true));
  // Looks for the prefix and not just for the part, so a pdfaid:rev left behind would fail too.
  EXPECT_THAT(document.DescribeXmp(), Not(HasSubstr("pdfaid")));
}

TEST(Metadata, ASavedDocumentSaysWhatItIs) {
  for (int version : {0x1700, 0x2000, 0x1401, 0x1713}) {
    const CStreamPtr output = new BSE::CMemoryStream;
    CDocument created;
    created.SetVersion(version);
    ASSERT_TRUE(created.Create(output));
    // A control character and half a surrogate pair, neither of which XML can hold. The length 4
    // expected below, three units and the closing zero, shows that each is replaced by one unit
    // and not dropped.
    created.GetMetadata()->SetTitle(u"T\x01\xD800");
    ASSERT_TRUE(created.Commit());
    // Comes after Commit on purpose: the event can reach the file only if Close writes the
    // metadata once more.
    created.GetMetadata()->AddHistoryEvent(u"edited", nullptr);
    created.SetModified();
    ASSERT_TRUE(created.Close());

    CTestDocument saved(XML::ContentOf(*output));
    CMetadata& metadata = *saved.GetMetadata();
    const CObjectPtr info = metadata.GetInfo(false);
    BSE::CDate date;
    EXPECT_EQ(saved.GetConformanceCode(), version);
    // A null buffer asks only for the length, which is not 0 when the entry exists.
    EXPECT_TRUE(metadata.GetModDate(date) && metadata.GetProducer(nullptr, 0) && metadata.GetTitle(nullptr, 0) == 4);
    EXPECT_EQ(bool(info["Title"]), version != 0x2000);
    EXPECT_EQ(metadata.Validate(), version != 0x1700);
    if (!metadata.GetMeta(false)) continue;
    XMP::CMeta* root = metadata.GetMeta(false)->GetMeta();
    // Left uncompressed, so that a program that knows nothing of PDF can find the packet by
    // scanning the file.
    EXPECT_FALSE(saved.GetMetadataStream()["Filter"]);
    EXPECT_EQ(XMP::Describe(root).find("action=edited") != std::string::npos, version != 0x2000);
    // The modification date in the info and the metadata date in XMP must name the same time,
    // although the document was written twice.
    EXPECT_TRUE(CheckInfoEntry(&saved, info, "ModDate", root,
                               {root->GetNamespace(XMP::Basic), u"MetadataDate", EInfoKind::Date}));
  }
}

TEST(Metadata, ChecksReportWhatDiffers) {
  // Both name the same minute, but only the info gives seconds. That is equal for a plain
  // comparison of dates and different for a precise one.
  CDocumentWithXmp document(XMP::WrapProperties("<a:p>2020-01-02T03:04Z</a:p>"), "/D(D:20200102030400Z)");
  XMP::CMeta* root = document.GetMetadata()->GetMeta(false)->GetMeta();
  XML::CReportList reports("reqval");
  const auto check = [&](XML::CTextRef name, EInfoKind kind, bool precise) {
    return CheckInfoEntry(&reports, document[7], "D", root, {root->GetUri(u"u:a/"), name, kind, false, true, precise});
  };
  EXPECT_TRUE(check(u"p", EInfoKind::Date, false));
  // Each check must fail for the next to run at all, so one wrong success would also leave later
  // codes out of the list below.
  EXPECT_FALSE(check(u"p", EInfoKind::Date, true) || check(u"p", EInfoKind::Text, false) ||
               check(u"q", EInfoKind::Text, false));
  const XML::CTextRef levels[] = {u"A", u"B"};
  EXPECT_FALSE(CheckPdfaPart(&reports, nullptr, u"1") || CheckPdfaAmendment(&reports, u"1") ||
               CheckPdfaConformance(&reports, u"U", levels));
  // Seven checks give six codes in the order of the calls; the imprecise comparison of dates,
  // which succeeds, adds none.
  EXPECT_THAT(reports.codes, ElementsAre(XMP::Code::RequiredPrecisionOutOfStep, XMP::Code::RequiredOutOfStep,
                                         XMP::Code::MissingRequiredCounterpart, XMP::Code::MissingIdentification,
                                         XMP::Code::StrictlyWrongIdentification, XMP::Code::WrongIdentification));
  EXPECT_EQ(reports.texts.back(), "A or B");
}

}  // namespace
}  // namespace PDF
