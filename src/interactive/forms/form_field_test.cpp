/*
 * Tests form fields from the raw dictionary to the saved file. Most tests put a small PDF together
 * from strings, change fields through the classes, save, and read the result again as a new
 * document, so that both directions are checked. CreateFilledForm takes the other way and builds a
 * form with the classes alone. Expected values often hang on object numbers, which follow from the
 * order of the strings given to MakeFormFile.
 */
#include "interactive/annotations/annotation_test_tools.h"
#include "interactive/forms/choice_fields.h"
#include "interactive/forms/form_field_root.h"
#include "interactive/forms/radio_button_field.h"
#include "interactive/forms/text_fields.h"
#include "pdf/object/copier.h"
#include "pdf/object/values.h"
#include "pdf/write/write_test_tools.h"
#include "small_stack.h"

namespace PDF {
namespace {

using testing::HasSubstr;

// The objects have the numbers from 7 on, and all lie on the page; 6 is an appearance.
std::string MakeFormFile(const std::string& fields, std::vector<std::string> objects, const std::string& form = "") {
  // Put in front, the appearance takes number 6 and moves the caller's objects to 7 and up.
  objects.insert(objects.begin(), "<</BBox[0 0 9 9]/Length 0>>stream\n\nendstream");
  return MakeAnnotatedFile(objects, objects.size(), "", "/AcroForm<</Fields[" + fields + "]" + form + ">>");
}

// A button widget with two states, the given one and Off, which share object 6 as their
// appearance. The entries add what differs, such as "/AS/Off/Parent 8 0 R".
std::string Switch(const std::string& on, const std::string& entries = "") {
  return "<</Subtype/Widget/AP<</N<</" + on + " 6 0 R/Off 6 0 R>>>>" + entries + ">>";
}

// Null also for a field of another class, so a check of the pointer checks the kind too. The
// document must have a form, as the root is not tested.
template <class T = CFormField>
T* FindField(CDocument& document, const char16_t* name) {
  return dynamic_cast<T*>(document.GetFormFieldRoot(false)->FindField(name));
}

// A string cannot be built from a null pointer, so no text becomes an empty one.
std::u16string ToText(const BSE::WChar* text) { return text ? text : u""; }

TEST(FormFields, AreClassified) {
  // The second case has type and flags only in its parent and so needs inheritance. Two kids with
  // the same state "a" make a check box, "a" and "b" a radio button. A kid with a name makes a
  // sub-form in spite of "FT". The dictionary under test is object 6, so "/Parent 6 0 R" is its
  // own parent.
  const std::pair<const char*, CFormField::EKind> cases[] = {
      {"/FT/Tx", CFormField::GeneralText},
      {"/Parent<</FT/Tx/Ff 16777216>>", CFormField::CombText},
      {"/FT/Btn/Ff 65536", CFormField::PushButton},
      {"/FT/Btn/Kids[<</AP<</N<</a 1>>>>>><</AP<</N<</a 1>>>>>>]", CFormField::CheckBox},
      {"/FT/Btn/Kids[<</AP<</N<</a 1>>>>>><</AP<</N<</b 1>>>>>>]", CFormField::RadioButton},
      {"/FT/Ch/Ff 131072/Subtype/Widget", CFormField::ComboBox},
      {"/FT/Tx/Kids[<</T(a)>>]", CFormField::SubForm},
      {"/FT/Sig", CFormField::Unsupported},
      {"/Parent 6 0 R", CFormField::Unsupported},
      {"/Fields[]", CFormField::NoField}};
  for (const auto& [entries, kind] : cases)
    EXPECT_EQ(CFormField::ClassifyDictionary(CTestDocument(MakeFileWith({std::string("<<") + entries + ">>"}))[6]),
              kind)
        << entries;
}

TEST(FormFields, WhatDoesNotLoadStaysAtItsPlace) {
  // Objects 7 to 12 are the fields: a signature, a text with one faulty kid, a second "a", a field
  // without a widget, one that is its own kid, and a plain text. 13 is the widget of 8.
  const std::string file =
      MakeFormFile("7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R",
                   {"<</T(sig)/FT/Sig/Subtype/Widget>>", "<</T(a)/FT/Tx/Kids[<</Mark 1>>13 0 R]>>",
                    "<</T(a)/FT/Tx/Subtype/Widget>>", "<</T(bare)/FT/Tx>>", "<</T(ring)/Kids[11 0 R]>>",
                    "<</T(last)/FT/Tx/Subtype/Widget>>", "<</Subtype/Widget/Parent 8 0 R>>"});
  CWrittenDocument unchanged(file);
  ASSERT_TRUE(unchanged.HasFormFields());
  // Loading alone must not change a byte, even with fields that fail.
  EXPECT_EQ(unchanged.Save(), file);

  CWrittenDocument document(file);
  CFormFieldRoot* root = document.GetFormFieldRoot(false);
  // Only 8 and 12 load.
  ASSERT_EQ(root->GetChildren().size(), 2u);
  FindField<CTextField>(document, u"a.b")->SetValue(u"new");
  root->RemoveChild(FindField(document, u"last"));
  const auto added = BSE::MakeObject<CSubForm>(&document);
  // Each call has to fail for the whole to be false: "sig" belongs to a field that was set aside,
  // "a" to a child, and "x.y" contains the dot that separates names in a path.
  EXPECT_FALSE(root->AddChild(u"sig", added) || root->AddChild(u"a", added) || root->AddChild(u"x.y", added));
  CTestDocument saved(document.Save());
  const CObjectPtr fields = saved.GetCatalog()["AcroForm"]["Fields"];
  // Six fields less the removed 12 leave 7 to 11, in their old order and with the four that did
  // not load.
  ASSERT_EQ(fields->GetSize(), 5);
  for (int i = 0; i < 5; ++i) EXPECT_EQ(fields[i]->GetObjNumber(), 7 + i);
  // The faulty kid of 8 keeps its place before the widget, which has got an appearance.
  EXPECT_TRUE(fields[1]["Kids"][0]["Mark"] && fields[1]["Kids"][1]["AP"] && fields[1]["V"]->GetStringValue() == "new");
}

TEST(FormFields, DeepTreesEnd) {
  std::vector<std::string> objects;
  // Each object has the next one as its only kid: 7 leads to 8, and the last, 3006, to 3007, for
  // which none is given. No field is ever reached, and loading has to give up before the small
  // stack runs out.
  for (int i = 0; i < 3000; ++i) objects.push_back("<</T(a)/Kids[" + Reference(8 + i) + "]>>");
  RunOnSmallStack([&] { EXPECT_FALSE(CTestDocument(MakeFormFile("7 0 R", objects)).HasFormFields()); });
}

TEST(FormFields, ButtonsFollowTheirWidgets) {
  // The group contradicts itself: "V" says 2, but the widget that is on is 10 with state b.
  CWrittenDocument document(MakeFormFile(
      "7 0 R 8 0 R", {Switch("Ja", "/T(box)/FT/Btn/AS/Ja"), "<</T(group)/FT/Btn/Ff 49152/V/2/Kids[9 0 R 10 0 R]>>",
                      Switch("2", "/AS/Off/Parent 8 0 R"), Switch("b", "/AS/b/Parent 8 0 R")}));
  auto* box = FindField<CCheckBoxField>(document, u"box");
  auto* group = FindField<CRadioButtonField>(document, u"group");
  // Loading alone has mended "V": the box had none and takes Ja from its widget, and the group
  // gives up 2 for b.
  EXPECT_TRUE(box->IsChecked() && EqualsName(document[7]["V"], "Ja") && EqualsName(document[8]["V"], "b"));
  EXPECT_FALSE(group->SetSelected(nullptr));
  // With two buttons the search for a free name starts at 2, which is taken, and ends at 3.
  EXPECT_STREQ(group->AddRadioButton(u"third")->GetOnStateName(), "3");
  box->SetChecked(false);
  group->SetSelected(group->GetButtons()[0]);
  CTestDocument saved(document.Save());
  // The box was field and widget in one dictionary and must stay so, without "Kids".
  EXPECT_TRUE(EqualsName(saved[7]["V"], "Off") && EqualsName(saved[7]["AS"], "Off") && !saved[7]["Kids"]);
  EXPECT_TRUE(EqualsName(saved[8]["V"], "2") && EqualsName(saved[9]["AS"], "2") && EqualsName(saved[10]["AS"], "Off"));
  // There was no "Opt" before, so the texts of the two old buttons had to be added along with the
  // third.
  EXPECT_EQ(saved[8]["Opt"]->GetSize(), 3);
}

TEST(FormFields, TextsInheritAndKeepTheirDefaultAppearance) {
  CWrittenDocument document(MakeFormFile("7 0 R", {"<</T(top)/FT/Tx/Q 2/MaxLen 20000/Kids[8 0 R 9 0 R]>>",
                                                   "<</T(a)/Subtype/Widget/Parent 7 0 R/DA(/Helv  12 Tf 1 0 0 rg)>>",
                                                   "<</T(b)/Subtype/Widget/Parent 7 0 R/DA(/Helv  12 Tf)/V(hello)>>"}));
  document.RequirePdfVersion(1, 5);
  auto *a = FindField<CTextField>(document, u"top.a"), *b = FindField<CTextField>(document, u"top.b");
  EXPECT_TRUE(a->GetQuadding() == 2 && a->GetTextFontSize() == 12 && b->GetFontSize() == 12);
  // The text is within the inherited MaxLen of 20000, but twice its length, 32768, is not.
  const std::u16string longText(16384, u'\u0416');
  EXPECT_FALSE(a->SetValue((longText + longText).c_str()));
  EXPECT_TRUE(a->SetValue(longText.c_str()) && a->SetFontSize(9));
  // The parent says 2, so the 0 must be written into the field itself and not be left out as a
  // default.
  a->SetQuadding(0);
  b->SetMaxLen(3);
  CTestDocument saved(document.Save());
  EXPECT_TRUE(saved[8]["V"]->IsStream() && saved[8]["Q"]->IsInteger());
  EXPECT_EQ(ToText(FindField<CTextField>(saved, u"top.a")->GetValue()), longText);
  // The new size replaces 12, while font and colour stay.
  EXPECT_THAT(std::string(saved[8]["DA"]->GetStringValue().GetView()),
              testing::AllOf(HasSubstr("/Helv 9 Tf"), HasSubstr("1 0 0 rg")));
  // The two spaces show that an appearance string nobody changed is kept as it was. The new MaxLen
  // of 3 cuts "hello" to "hel".
  EXPECT_TRUE(saved[9]["DA"]->GetStringValue() == "/Helv  12 Tf" && saved[9]["V"]->GetStringValue() == "hel");
}

TEST(FormFields, ChoicesAreReadAndCopied) {
  const std::string common = "/FT/Ch/Subtype/Widget/Opt[[(a)(Alpha)](Beta)(Gamma)]";
  // In the list "none" matches no option. The combo box has its one value in an array, which is
  // accepted; a name as value is not, so "bad" does not load.
  CTestDocument source(MakeFormFile("7 0 R 8 0 R 9 0 R", {"<</T(list)/V[(Gamma)(none)(a)]" + common + ">>",
                                                          "<</T(combo)/Ff 131072/V[(Beta)]" + common + ">>",
                                                          "<</T(bad)/Ff 131072/V/Beta" + common + ">>"}));
  auto* list = FindField<CListBoxField>(source, u"list");
  // The file sets no such flag; it follows from the several values.
  EXPECT_TRUE(list->HasFlag(CFormField::MultiSelect) && !FindField(source, u"bad"));
  CWrittenDocument target;
  const auto listCopy = BSE::MakeObject<CListBoxField>(&target, *list);
  const auto comboCopy = BSE::MakeObject<CComboBoxField>(&target, *FindField<CComboBoxField>(source, u"combo"));
  // Found by the number of the copied object, although the copy was not added to a sub-form.
  EXPECT_EQ(target.GetFormFieldRoot(false)->FindCopyOf(list), listCopy.Get());
  EXPECT_EQ(comboCopy->GetObject()["V"]->GetStringValue(), "Beta");
  // "none" is dropped and the order of "V" kept, so "a" moves from place 2 to 1.
  EXPECT_EQ(listCopy->GetObject()["V"][1]->GetStringValue(), "a");
  listCopy->RemoveItem(listCopy->GetItems()[0]);
  const CObjectPtr indices = listCopy->Save()["I"];
  // The removed item was one of the two selected. Gamma remains, and its index falls from 2 to 1.
  EXPECT_TRUE(indices->GetSize() == 1 && indices[0]->GetIntegerValue() == 1);
}

// One field of each kind, filled.
std::string CreateFilledForm() {
  CWrittenDocument document;
  CPage page = document.CreatePage();
  const auto group = BSE::MakeObject<CSubForm>(&document);
  // The sub-form gives the fields their full names, such as "all.text".
  document.GetFormFieldRoot(true)->AddChild(u"all", group);
  double y = 760;
  // Goes down the page with gaps of 9: the first widget, 20 high, reaches from 731 to 751.
  const auto nextRect = [&](double width, double height) {
    return y -= height + 9, BSE::CRect(50, y, 50 + width, y + height);
  };
  // A width of 0 adds no widget, as the radio button field gets one for each button instead.
  const auto add = [&]<class T>(const char16_t* name, T* field, double width = 150, double height = 20) {
    group->AddChild(name, field);
    if (width > 0) page.AddAnnotation(field->CreateWidget(nextRect(width, height)));
    return field;
  };
  add(u"text", new CGeneralTextField(&document))->SetValue(u"Gr\u00FC\u00DFe");
  add(u"comb", new CCombTextField(&document, 5))->SetValue(u"12345");
  add(u"push", new CPushButtonField(&document));
  add(u"box", new CCheckBoxField(&document), 20)->SetChecked(true);
  CRadioButtonField* radio = add(u"radio", new CRadioButtonField(&document), 0);
  for (const char16_t* value : {u"one", u"two"})
    page.AddAnnotation(radio->AddRadioButton(value)->CreateWidget(nextRect(20, 20)));
  radio->SetSelected(radio->GetButtons()[1]);
  CListBoxField* list = add(u"list", new CListBoxField(&document), 150, 50);
  list->AddItem(u"Apple", nullptr);
  list->Select(list->AddItem(u"Pear", u"p"));
  CComboBoxField* combo = add(u"combo", new CComboBoxField(&document));
  combo->SetEditable(true);
  combo->SetEditText(u"Typed");
  // An empty string tells the caller that the page could not be added.
  return document.AddPage(page) ? document.Save() : "";
}

TEST(FormFields, NewButtonsCanBeSeenWhileTheyAreOff) {
  // Both versions are needed because the border of a new radio button depends on the major
  // version.
  for (const int version : {CConformance::Pdf16, CConformance::Pdf20}) {
    CWrittenDocument document({}, version);
    const auto box = BSE::MakeObject<CCheckBoxField>(&document);
    const auto group = BSE::MakeObject<CRadioButtonField>(&document);
    for (CAnnotation* widget :
         {box->CreateWidget({0, 0, 20, 20}), group->AddRadioButton(u"one")->CreateWidget({0, 0, 20, 20})}) {
      EXPECT_STREQ(widget->GetAppearanceState(), "Off");
      const std::string drawn = ReadAll(widget->GetAppearance(CAnnotation::Normal, "Off")->OnGetDecodedStream());
      // Asks for a rectangle that is filled and stroked, or a curve that is closed and stroked.
      // Without an outline an empty button could not be seen.
      EXPECT_THAT(drawn, testing::ContainsRegex("[0-9] re\nB|[0-9] c\ns"));
    }
  }
}

TEST(FormFields, EachKindIsCreatedFilledAndReadAgain) {
  const std::string file = CreateFilledForm();
  ASSERT_TRUE(IsSoundPDF(file));
  CTestDocument saved(file);
  ASSERT_EQ(FindField<CSubForm>(saved, u"all")->GetChildren().size(), 7u);
  EXPECT_EQ(ToText(FindField<CGeneralTextField>(saved, u"all.text")->GetValue()), u"Gr\u00FC\u00DFe");
  EXPECT_EQ(FindField<CCombTextField>(saved, u"all.comb")->GetMaxLen(), 5);
  EXPECT_TRUE(FindField<CPushButtonField>(saved, u"all.push") &&
              FindField<CCheckBoxField>(saved, u"all.box")->IsChecked());
  // The states are named "0" and "1", so "two" can only come from "Opt".
  EXPECT_EQ(ToText(FindField<CRadioButtonField>(saved, u"all.radio")->GetSelected()->GetExportValue()), u"two");
  EXPECT_EQ(ToText(FindField<CListBoxField>(saved, u"all.list")->GetSelection().at(0)->GetDisplayText()), u"Pear");
  EXPECT_EQ(ToText(FindField<CComboBoxField>(saved, u"all.combo")->GetEditText()), u"Typed");

  const CTestFolder folder;
  const std::string path = folder.Write("form.pdf", file);
  // Programs other than our own have to agree: qpdf on the field's value, pdftotext on what the
  // widgets draw. Both must be installed.
  EXPECT_THAT(RunTool("qpdf --json --json-key=acroform " + path),
              testing::AllOf(HasSubstr("all.comb"), HasSubstr("u:12345")));
  EXPECT_THAT(RunTool("pdftotext " + path + " -"), testing::AllOf(HasSubstr("Pear"), HasSubstr("Typed")));
}

TEST(FormFields, TextsAndButtonsAreCopiedWithTheirWidgets) {
  CTestDocument source(MakeFormFile(
      "7 0 R 8 0 R 9 0 R",
      {"<</T(text)/FT/Tx/V(hello)/MaxLen 7/Q 2/Kids[10 0 R]>>", "<</T(box)/FT/Btn/V/Ja/Kids[11 0 R]>>",
       "<</T(group)/FT/Btn/Ff 32768/V/b/Kids[12 0 R 13 0 R]>>", "<</Subtype/Widget/Parent 7 0 R/Rect[0 0 90 20]>>",
       Switch("Ja", "/AS/Ja/Parent 8 0 R"), Switch("a", "/AS/Off/Parent 9 0 R"), Switch("b", "/AS/b/Parent 9 0 R")}));
  CWrittenDocument target;
  CPage page = target.CreatePage();
  CObjectCopier copier(source.GetFile(), target.GetFile());
  // Copies the field first and then its widgets one by one, as the copied field starts without
  // them. It returns nothing because ASSERT_TRUE needs a void function.
  const auto copy = [&]<class T>(const char16_t* name) {
    T* original = FindField<T>(source, name);
    const auto field = BSE::MakeObject<T>(&target, *original);
    ASSERT_TRUE(target.GetFormFieldRoot(true)->AddChild(name, field));
    for (int i = 0; i < original->GetWidgetCount(); ++i) {
      const CObjectPtr dictionary = copier.Traverse(original->GetWidget(i)->GetObject());
      const auto annotation = CAnnotation::CreateForDocument(dictionary, &target);
      auto* widget = dynamic_cast<CWidgetAnnotation*>(annotation.Get());
      // A radio button field compares this text with the export values to find the widget's
      // button, so it must be set before AddWidget.
      widget->SetText(original->GetWidget(i)->GetText());
      page.AddAnnotation(widget);
      field->AddWidget(widget, page.GetSemanticPage());
      EXPECT_EQ(target.GetFormFieldRoot(false)->FindTerminalField(widget), field.Get());
    }
  };
  copy.operator()<CGeneralTextField>(u"text");
  copy.operator()<CCheckBoxField>(u"box");
  copy.operator()<CRadioButtonField>(u"group");
  ASSERT_TRUE(target.AddPage(page));

  CTestDocument saved(target.Save());
  const auto* text = FindField<CGeneralTextField>(saved, u"text");
  const auto* box = FindField<CCheckBoxField>(saved, u"box");
  const auto* group = FindField<CRadioButtonField>(saved, u"group");
  ASSERT_TRUE(text && box && group);
  EXPECT_TRUE(ToText(text->GetValue()) == u"hello" && text->GetMaxLen() == 7 && text->GetQuadding() == 2);
  EXPECT_TRUE(box->IsChecked() && box->GetOnStateName() == std::string("Ja"));
  EXPECT_EQ(group->GetButtons().size(), 2u);
  EXPECT_STREQ(group->GetSelected()->GetOnStateName(), "b");
  // One widget each for text and box, and two for the group.
  EXPECT_EQ(saved.GetPage(1).GetAnnotationCount(), 4);
}

}  // namespace
}  // namespace PDF
