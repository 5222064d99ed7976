/*
 * Checks the PDF object model through small files built in memory: most tests write objects from
 * number 6 on as text, open them in a CTestDocument and compare what accessors answer. The first
 * tests cover single values such as dictionaries, texts, names and dates. The later ones run
 * traversers, copiers, digests and hashes over graphs, where rings and long chains show that work
 * ends and that each object is handled once.
 */
#include <map>
#include <set>

#include "bse/text/date.h"
#include "bse/work_limit.h"
#include "pdf/document/document_test_tools.h"
#include "pdf/object/copier.h"
#include "pdf/object/digest.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

using namespace std::string_literals;

// Objects from 6 on, each of which refers to the next one, and the last to the first.
std::string MakeRing(int length) {
  std::vector<std::string> objects;
  // The modulo closes the ring: with length 3 the objects 6, 7 and 8 refer to 7, 8 and 6.
  for (int i = 0; i < length; ++i) objects.push_back("<</Next" + Reference(6 + (i + 1) % length) + ">>");
  return MakeFileWith(objects);
}

// Joins the keys without a separator, in the order of the walk, so that one comparison checks both
// the keys and their order.
std::string ListKeys(const CObjectPtr& dictionary) {
  std::string keys;
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i))
    keys += dictionary->GetKey(i);
  return keys;
}

TEST(PdfObject, DictionariesKeepTheOrderOfTheirKeys) {
  CObjectPtr dictionary(new CDictionaryObject), one(new CIntegerObject(1));
  for (const char* key : {"b", "a", "c", "a"}) dictionary->AddEntry(key, one);
  // A null value adds no key that the walk shows. The second "a" above only replaced a value, so
  // "a" keeps its place before "c".
  dictionary->AddEntry("d", nullptr);
  EXPECT_EQ(ListKeys(dictionary), "bac");
  dictionary->DeleteEntry("a");
  // A deleted key that is added again goes to the end, unlike a replaced one. The size is 4
  // although three keys are listed, because it counts "d" too.
  dictionary->AddEntry("a", one);
  EXPECT_EQ(ListKeys(dictionary), "bca");
  EXPECT_EQ(dictionary->GetSize(), 4);

  for (int i = 0; i < 1000; ++i) dictionary->AddEntry(std::to_string(i).c_str(), new CIntegerObject(i));
  dictionary->DeleteEntry("500");
  // Starts at 1 because a missing key also answers 0, so the key "0" would prove nothing.
  for (int i = 1; i < 1000; ++i) EXPECT_EQ(dictionary[std::to_string(i).c_str()]->GetIntegerValue(), i == 500 ? 0 : i);
  EXPECT_EQ(dictionary["a"], one);
}

TEST(PdfObject, LookingThroughNamesThatCollideIsWork) {
  constexpr size_t Places = 1 << 11;  // as the index of so many names has, or more
  // Builds 300 keys and returns the work spent on finding and deleting them. With `collide`, only
  // names whose hash is a multiple of 2048 are taken, so they share one place in any index with a
  // power of two up to that many places.
  const auto lookUp = [](bool collide) {
    const CObjectPtr dictionary = new CDictionaryObject;
    for (int i = 0; dictionary->GetSize() < 300; ++i)
      if (const std::string key = std::to_string(i); !collide || std::hash<std::string_view>()(key) % Places == 0)
        dictionary->AddEntry(key.c_str(), dictionary);
    const BSE::CWorkLimit limit(0);
    // Taken after the filling, so only lookups and deletions count. The account runs down, hence
    // the earlier figure minus the later one. Deleting all entries also ends the references that
    // the dictionary holds to itself as its own value.
    const int64_t work = BSE::CWorkLimit::GetAccount().work;
    for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i))
      dictionary->GetIndex(dictionary->GetKey(i));
    while (dictionary->GetSize() > 0) dictionary->DeleteEntry(dictionary->GetKey(dictionary->GetBegin()));
    return work - BSE::CWorkLimit::GetAccount().work;
  };
  EXPECT_GT(lookUp(true), 10 * lookUp(false));
}

TEST(PdfObject, TextStringsChooseAndReadTheirEncoding) {
  // Each pair is checked in both directions. A bullet fits PDFDocEncoding as 0x80, while U+4E2D
  // needs UTF-16 with its mark FE FF. The last two texts would fit in single bytes, but those
  // would begin like a UTF-16 or UTF-8 mark and be misread, so they become UTF-16 as well.
  const std::pair<std::u16string, std::string> cases[] = {{u"Hello", "Hello"},
                                                          {u"\u2022", "\x80"},
                                                          {u"A\u4E2D", "\xFE\xFF\0AN-"s},
                                                          {u"\u00FE\u00FF", "\xFE\xFF\0\xFE\0\xFF"s},
                                                          {u"\u00EF\u00BB\u00BF", "\xFE\xFF\0\xEF\0\xBB\0\xBF"s}};
  for (const auto& [text, bytes] : cases) {
    EXPECT_EQ(CTextString(text.c_str()).GetView(), bytes);
    EXPECT_TRUE(CTextString(CString(bytes)) == text.c_str());
  }
  // The same text, "A" and a bullet, in UTF-8 and in little-endian UTF-16. The literals are split
  // after the mark because a following "A" would be read as another hex digit.
  CTextString text(
      CString("\xEF\xBB\xBF"
              "A\xE2\x80\xA2")),
      littleEndian(CString("\xFF\xFE"
                           "A\0\x22\x20"s));
  EXPECT_TRUE(text == littleEndian);
  EXPECT_EQ(littleEndian.ToPdfDocEncoding(), "A\x80");
  text = CString("A");
  // One character outside PDFDocEncoding turns the whole text into UTF-16: the "A" that was one
  // byte becomes 00 41.
  text.Append(u"\u4E2D");
  EXPECT_EQ(text.GetView(), "\xFE\xFF\0AN-"s);
}

TEST(PdfObject, NamesAreEscapedAndCutToTheBuffer) {
  char buffer[20];
  // Without a buffer the result is the same, so a caller can measure first.
  EXPECT_EQ(CName::Escape(buffer, sizeof buffer, "A B#\xE9"), CName::Escape(nullptr, 0, "A B#\xE9"));
  EXPECT_STREQ(buffer, "/A#20B#23#E9");
  // The result is one more than the four characters that are left in the buffer.
  EXPECT_EQ(CName::Escape(buffer, 6, "ABCDEFG"), 5);
  EXPECT_STREQ(buffer, "/ABC");
}

TEST(PdfObject, RectanglesMatricesAndDates) {
  CTestDocument document(MakeFileWith({"[[612 792 0] [null 0 0 2 10 20] [2 0 0 2 10] (D:20240315123045+01'00') 5]"}));
  CObjectPtr values = document[6];
  // The corners come in the wrong order and the fourth number is missing: (612, 792) and (0, 0)
  // are put in order, with 0 for what is absent.
  EXPECT_EQ(GetRect(values[0]), BSE::CRect(0, 0, 612, 792));
  // A null in the first place counts as the 1 of the identity. The next array has five numbers
  // instead of six and gives the identity as a whole.
  EXPECT_EQ(GetMatrix(values[1]), BSE::CMatrix(1, 0, 0, 2, 10, 20));
  EXPECT_EQ(GetMatrix(values[2]), BSE::CMatrix());
  EXPECT_EQ(FormatDate(GetDate(values[3])), values[3]->GetStringValue());
  EXPECT_FALSE(GetDate(values[4]).IsSet());
}

TEST(PdfObject, ALongChainIsReleasedWithoutRecursion) {
  constexpr int Length = 20000;
  CTestDocument document(MakeRing(Length));
  CObjectPtr first = document[6], last = first;
  // Loads the objects one after the other, so that each holds the next. Unloading the first then
  // lets go of a chain of 20000, too long for one nested call per object.
  for (int i = 1; i < Length; ++i) last = last["Next"];
  EXPECT_EQ(last["Next"], first);
  last = nullptr;
  first->Unload();
  EXPECT_EQ(first->GetRefCount(), 2);
}

TEST(ObjectTraverser, EndsInRingsAndLongChains) {
  struct CCounter : CObjectTraverser {
    CObjectPtr OnDictionary(const CObjectPtr& object) override {
      ++count;
      // The base method goes on into the entries; without this call the count would stop at 1.
      return CObjectTraverser::OnDictionary(object);
    }
    int count = 0;
  } ring, chain;
  // The temporary document lives until the end of the statement, and so through the whole walk.
  ring.Traverse(CTestDocument(MakeRing(3))[6]);
  EXPECT_EQ(ring.count, 3);
  chain.Traverse(CTestDocument(MakeRing(5000))[6]);
  EXPECT_LE(chain.count, MaxObjectNesting);
}

TEST(ObjectCopier, FillsACopyForAHookThatAsks) {
  struct CCopier : CObjectCopier {
    using CObjectCopier::CObjectCopier;
    CObjectPtr OnDictionaryEntry(const char* key, const CObjectPtr& value) override {
      if (std::string_view(key) != "Now") return Traverse(value);
      SetGroup(1);
      // The copy that Traverse returns may still lack its entries; FillNow brings them in before
      // the hook looks at "Later".
      const CObjectPtr copy = FillNow(Traverse(value));
      SetGroup(NoObjectStream);
      EXPECT_TRUE(copy["Later"]->IsLocked());
      return copy;
    }
  };
  CTestDocument source(MakeFileWith({"<</Now 7 0 R>>", "<</Later 8 0 R>>", "[9 0 R]", "[6 0 R]"})),
      target(MakeFileWith({}));
  const CObjectPtr copy = CCopier(source.GetFile(), target.GetFile()).Traverse(source[6]);
  const CObjectPtr last = copy["Now"]["Later"][0];
  // Object 9 refers back to 6, whose copy is still being made. The reference must lead to that
  // same copy.
  EXPECT_EQ(last[0], copy);
  EXPECT_EQ(last->GetObjectStreamGroup(), 1u);  // as was set where the way to it began
}

TEST(ObjectCopier, CopiesEachObjectOnce) {
  constexpr int Length = 20000;
  CTestDocument target(MakeFileWith({}));
  CObjectPtr copy;
  {
    CTestDocument source(MakeRing(Length));
    CObjectCopier copier(source.GetFile(), target.GetFile());
    copier.SetFlush(false);
    copy = copier.Traverse(source[6]);
    // A second copier between the same two files finds the copies of the first, so what was copied
    // is remembered outside the copier.
    EXPECT_EQ(CObjectCopier(source.GetFile(), target.GetFile()).Traverse(source[7]), copy["Next"]);
  }
  // The ring took one number for each of its 20000 objects, and the second copier took none.
  EXPECT_EQ(target.GetFile()->CreateObject()->GetObjNumber(), CXRefTable::MaxNumber + 1 + Length);
  CObjectPtr object = copy;
  // The source file is closed by now, so the copies have to stand on their own.
  for (int i = 0; i < Length; ++i) object = object["Next"];
  EXPECT_EQ(object, copy);
  EXPECT_EQ(copy->GetFile(), target.GetFile());
}

TEST(ObjectCopier, SharesDataAndLeavesOutWhatItIsTold) {
  struct CWithoutParent : CObjectCopier {
    using CObjectCopier::CObjectCopier;
    CObjectPtr OnDictionaryEntry(const char* key, const CObjectPtr& value) override {
      // Null leaves the entry out, and with it the page tree above the page. The suffix makes this
      // a comparison of texts, not of pointers.
      return key == "Parent"s ? nullptr : Traverse(value);
    }
  };
  CTestDocument source(MakePages(1, "0 0 9 9", "content")), target(MakeFileWith({}));
  CObjectPtr page = CWithoutParent(source.GetFile(), target.GetFile()).Traverse(source[5]);
  EXPECT_EQ(ListKeys(page), "TypeContents");
  EXPECT_EQ(ReadAll(page["Contents"]->OnGetDecodedStream()), "content");
}

uint32_t GetDigest(const std::string& file) {
  struct : CObjectDigestComputer {
    // A map leaves its elements where they are as it grows, so references handed out earlier stay
    // good.
    SDigestRecord& GetRecord(int number) override { return records[number]; }
    std::map<int, SDigestRecord> records;
  } computer;
  computer.Traverse(CTestDocument(file)[6]);
  return computer.records[6].digest;
}

TEST(ObjectDigest, DependsOnWhatObjectsSay) {
  const uint32_t digest = GetDigest(MakeFileWith({"<</A 1.5/B 7 0 R>>", MakeStream("data")}));
  // Another order of keys, other object numbers, 1.50 for 1.5 and an added Name entry do not
  // change the digest.
  EXPECT_EQ(digest, GetDigest(MakeFileWith({"<</Name/N/B 8 0 R/A 1.50>>", "0", MakeStream("data")})));
  EXPECT_NE(digest, GetDigest(MakeFileWith({"<</A 1.5/B 7 0 R>>", MakeStream("date")})));
  EXPECT_NE(digest, GetDigest(MakeFileWith({"<</A 1.25/B 7 0 R>>", MakeStream("data")})));
  EXPECT_NE(GetDigest(MakeRing(50000)), GetDigest(MakeRing(2)));
}

TEST(ObjectDigest, EqualObjectsAreSortedTogether) {
  CTestDocument document(MakeFileWith({"(a)", "(unknown)", "(b)", "(a)"}));
  // Objects 6 and 9 share digest 2, object 8 has 1, and 7 is given none and is expected last.
  CDigestRecordList list(*document.GetFile(), {{6, 6, 2}, {7}, {8, 8, 1}, {9, 9, 2}});
  list.Sort(SDigestRecord::CompareDigests);
  std::string order;
  for (int i = list.GetBegin(); i != list.GetCount(); i = list.GetNext(i))
    order += list.GetObject(i)->GetStringValue().GetView();
  EXPECT_EQ(order, "baaunknown");
}

TEST(ObjectHasher, TellsAllStructuresApart) {
  // Neighbours differ in one point: key, integer or real, nesting, where strings end, a leading
  // null, the number referred to.
  CTestDocument document(
      MakeFileWith({"[<</A 1>> <</B 1>> <</A 1.0>> [[1] 2] [[1 2]] [(a)(b)] [(astrb)] [null 1] [1] 1 0 R 2 0 R]",
                    "<</A 1/B null>>"}));
  CObjectPtr different = document[6];
  std::set<std::string> hashes;
  for (int i = 0; i < different->GetSize(); ++i) hashes.insert(CObjectHasher().GetHash(different[i]));
  EXPECT_EQ(int(hashes.size()), different->GetSize());
  // An entry with a null value counts as no entry. GetDirect takes the dictionary out of its
  // numbered object, as `different[0]` is a direct one.
  EXPECT_EQ(CObjectHasher().GetHash(GetDirect(document[7])), CObjectHasher().GetHash(different[0]));
}

}  // namespace
}  // namespace PDF
