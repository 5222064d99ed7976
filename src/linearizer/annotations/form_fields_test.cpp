#include "linearizer/pages/pages_test_tools.h"

namespace {

// One page. The objects are numbered from 4 on; those with "Rect" are its widgets.
std::string MakeOldForm(std::vector<std::string> objects) {
  std::string widgets;
  for (size_t i = 0; i < objects.size(); ++i) {
    const bool isWidget = objects[i].find("/Rect") != std::string::npos;
    if (isWidget) widgets += Reference(4 + i);
    objects[i] = (isWidget ? "<</Type/Annot/Subtype/Widget/P 3 0 R" : "<<") + objects[i] + ">>";
  }
  objects.insert(objects.begin(), {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[" + widgets + "]>>"});
  return MakePDF(objects);
}

// Such as "a(b(w w))", with the value and the options behind a name.
std::string DescribeFields(PDTestInput& file, const PDValue& list, int64_t parent) {
  std::string text;
  for (const PDValue& reference : list) {
    const PDValue& field = file[reference];
    EXPECT_EQ(field["/Parent"].GetReference(), parent);
    text += (text.empty() ? "" : " ") + (field.Lookup("/T") ? std::string(field["/T"].GetBytes()) : "w");
    if (field.Lookup("/T") && field.Lookup("/V")) text += "=" + field["/V"].GetBytes();
    text += TextOf(field["/Opt"]);
    if (field.Lookup("/Kids")) text += "(" + DescribeFields(file, field["/Kids"], reference.GetReference()) + ")";
  }
  return text;
}

TEST(PDFormFields, MergesFieldsOfOneName) {
  using Form = std::vector<std::string>;
  const Form single = {"/T(a)/FT/Tx/V(x)/Rect[0 0 9 9]"};
  const Form withKids = {"/T(a)/FT/Tx/Kids[5 0 R 6 0 R]", "/Parent 4 0 R/Rect[0 0 9 9]",
                         "/Parent 4 0 R/Rect[9 9 20 20]"};
  const Form nested = {"/T(a)/Kids[5 0 R]", "/T(b)/Parent 4 0 R/Kids[6 0 R]", "/T(c)/FT/Tx/Parent 5 0 R/Rect[0 0 9 9]"};
  const Form nestedKids = {"/T(a)/Kids[5 0 R]", "/T(b)/Parent 4 0 R/Kids[6 0 R]",
                           "/T(c)/FT/Tx/Parent 5 0 R/Kids[7 0 R]", "/Parent 6 0 R/Rect[0 0 9 9]"};
  const Form hidden = {"/T(a)/Kids[5 0 R 6 0 R]", "/T(b)/V(x)/Parent 4 0 R", "/T(c)/Parent 4 0 R/Rect[0 0 9 9]"};
  const Form repeated = {"/T(a)/Kids[6 0 R 5 0 R 7 0 R 8 0 R]", "/T(b)/V(x)/Parent 4 0 R/P 3 0 R",
                         "/T(b)/V(y)/Parent 4 0 R/P 3 0 R", "/T(b)/V(z)/Parent 4 0 R/P 3 0 R",
                         "/T(c)/Parent 4 0 R/Rect[0 0 9 9]"};
  const Form unlisted = {"/T(a)/Kids[5 0 R]", "/T(b)/Parent 4 0 R", "/Parent 5 0 R/Rect[0 0 9 9]"};
  const Form withoutKids = {"/T(a)/V(x)", "/Parent 4 0 R/Rect[0 0 9 9]", "/Parent 4 0 R/Rect[9 9 20 20]"};
  const Form radioWithoutKids = {"/T(r)/FT/Btn/Ff 32768/Opt[(p)(q)]", "/Parent 4 0 R/Rect[0 0 9 9]/AP<</N<</1 0>>>>",
                                 "/Parent 4 0 R/Rect[9 9 20 20]/AP<</N<</0 0>>>>"};
  const Form widgetAbove = {"/T(a)/FT/Tx/V(x)/Rect[0 0 9 9]/Kids[5 0 R]", "/Parent 4 0 R/Rect[9 9 20 20]"};
  auto radio = [](const std::string& options) {
    return Form{"/T(r)/FT/Btn/Ff 32768/Kids[6 0 R 5 0 R]/Opt[" + options + "]",
                "/Parent 4 0 R/Rect[0 0 9 9]/AP<</N<</Off 0/1 0>>>>", "/Parent 4 0 R/Rect[9 9 20 20]/AP<</N<</0 0>>>>"};
  };
  const std::pair<std::vector<Form>, const char*> cases[] = {
      {{single}, "a=x"},
      {{single, single}, "a=x(w w)"},
      {{single, single, single}, "a=x(w w w)"},
      {{single, withKids}, "a=x(w w w)"},
      {{withKids, single}, "a=x(w w w)"},
      {{withKids, withKids, withKids}, "a(w w w w w w)"},
      {{nested, nested}, "a(b(c(w w)))"},
      {{nested, nestedKids, nested}, "a(b(c(w w w)))"},
      {{radio("(p)(q)"), radio("(s)(t)")}, "r[(p) (q) (s) (t)](w w w w)"},
      {{{"/T(a)/V(y)/Kids[5 0 R]", "/Parent 4 0 R/V(z)/Rect[0 0 9 9]"}, single}, "a=y(w w)"},
      {{hidden, hidden}, "a(b=x b=x c(w w))"},
      {{repeated}, "a(b=y c)"},
      {{unlisted, unlisted}, "a(b(w w))"},
      {{radio("(0)(1)")}, "r(w w)"},
      {{withoutKids}, "a=x(w w)"},
      {{radioWithoutKids}, "r[(q) (p)](w w)"},
      {{widgetAbove, widgetAbove}, "a=x(w w(w))"},
      {{{"/T(a)/Kids[5 0 R 6 0 R]", "/Parent 4 0 R/Rect[0 0 9 9]", "/Parent 4 0 R/Rect[0 0 9 9.005]"}}, "a(w)"},
      {{{"/Kids[5 0 R]/V(y)", "/T(a)/Parent 4 0 R/Rect[0 0 9 9]"}}, "a=y"},
      {{{"/T(a)/Kids[5 0 R]", "/Parent 4 0 R/Kids[6 0 R]", "/Parent 5 0 R/Rect[0 0 9 9]"}}, "a(w(w))"},
  };
  PDTestOutput output;
  for (const auto& [forms, expected] : cases) {
    output.OpenForWritingToMemory();
    for (const Form& form : forms) ASSERT_TRUE(PDTestInput(MakeOldForm(form)).InsertPages(output, 1, 1));
    const std::string file = output.Save();
    PDTestInput result(file);
    EXPECT_EQ(DescribeFields(result, result[*result.GetAcroForm()]["/Fields"], 0), expected);
    EXPECT_EQ(file.find("/QM"), file.npos);
  }
}

TEST(PDFormFields, FailForNamesakesWhoseParentIsNoField) {
  PDTestOutput output;
  PDTestInput form(MakeOldForm({"/Kids[5 0 R]", "/Parent 4 0 R/Kids[6 0 R 7 0 R]", "/T(a)/Parent 5 0 R/Rect[0 0 9 9]",
                                "/T(a)/Parent 5 0 R/Rect[9 9 20 20]"}));
  ASSERT_TRUE(form.InsertPages(output, 1, 1));
  EXPECT_FALSE(output.Close());
  EXPECT_EQ(output.GetError(), PDFile::BadArgument);
}

TEST(PDFormFields, KeepsWidgetsThatBelongToNoField) {
  for (const char* parent : {"", "/Parent 4 0 R"}) {
    PDTestOutput output;
    ASSERT_TRUE(PDTestInput(MakeOldForm({"/Rect[0 0 9 9]" + std::string(parent)})).InsertPages(output, 1, 1));
    PDTestInput result(output.Save());
    EXPECT_TRUE(result[*result.GetPage(0)->Value()["/Annots"].FirstElement()]["/Subtype"].Is("/Widget"));
    EXPECT_FALSE(result.GetAcroForm());
  }
}

TEST(PDFormFields, TakeTheirResourcesAndScriptsAlong) {
  PDTestOutput output;
  PDTestInput form(MakeOldForm({"/T(a)/FT/Tx/Rect[0 0 9 9]"}));
  PDTestInput other(MakeFivePages(
      "/ViewerPreferences<</Rights 1>>/AcroForm 19 0 R",
      {"<</NeedAppearances true/DR<</Encoding<</E 20 0 R>>/Font<</A 6 0 R/B 99 0 R>>>>>>", "<</Type/Encoding>>"}));
  EXPECT_TRUE(other.NeedAppearances() && !form.NeedAppearances());
  EXPECT_TRUE(other.RemoveViewerRights() && !other.RemoveViewerRights());
  ASSERT_TRUE(form.InsertPages(output, 1, 1) && other.CopyFormResources(output));
  output.GetCalculationOrder().Append(output.FindField(0, "a", 0)->GetNumber());
  PDTestInput scripts(MakeFivePages("", {"<</Names[(b)1(a)2(b)3]>>"}));
  output.GetNamesEntries().Set("/JavaScript", scripts.GetObj(19)->Value().Copy());

  PDTestInput result(output.Save());
  const PDValue &written = result[*result.GetAcroForm()], &resources = written["/DR"];
  EXPECT_EQ(DescribeFields(result, written["/CO"], 0), "a");
  EXPECT_EQ(TextOf(result[resources["/Font"]["/A"]]["/BaseFont"]), "/Courier");
  EXPECT_FALSE(resources["/Font"].Lookup("/B"));
  EXPECT_EQ(TextOf(result[result[resources["/Encoding"]]["/E"]]["/Type"]), "/Encoding");
  EXPECT_EQ(TextOf(result[(*result.GetCatalogValue())["/Names"]]["/JavaScript"]["/Names"]), "[(a) 2 (b) 1]");
}

}  // namespace
