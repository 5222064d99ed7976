/*
 * Reads and writes FDF files on top of the PDF file class. Open rebuilds the table of objects by a
 * search, then needs a root in the trailer. Create puts the header out at once; ExportAnnotations
 * then copies the markup annotations page by page, writes them and ends with the root that holds
 * them. CWriter adds the trailer. ExportAnnotations needs a successful Create first, as it refuses
 * to run without an output.
 */
#include "interactive/fdf/fdf_file.h"

#include "interactive/fdf/annot_copier.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/parser.h"
#include "pdf/object/make.h"
#include "pdf/write/file_writer.h"

namespace FDF {

namespace {

class CWriter final : public PDF::CFileWriter {
public:
  using CFileWriter::CFileWriter;

private:
  void WriteHeader(PDF::CGenerator&) override {}  // even a file without objects has one: it is out already
  bool WriteSection(PDF::CGenerator& generator) override {
    generator.WriteTrailer(PDF::MakeDictionary({{"Root", m_file.GetRoot()}}), 0);
    return !generator.HadStrayReference();
  }
};

// Pop-ups are not listed, since ExportAnnotations takes them along with the annotation that they
// belong to.
bool IsExported(const PDF::CObjectPtr& annotation) {
  constexpr const char* Subtypes[] = {"Text",     "Highlight", "FreeText", "Line",      "Square", "Circle", "Polygon",
                                      "PolyLine", "Underline", "Squiggly", "StrikeOut", "Stamp",  "Caret",  "Ink"};
  return PDF::FindName(annotation["Subtype"], Subtypes, -1) >= 0;
}

}  // namespace

std::unique_ptr<PDF::CFileWriter> CFile::CreateWriter() { return std::make_unique<CWriter>(*this); }

bool CFile::Open(BSE::IStream* stream, bool keepSource) {
  const auto fail = [this](unsigned code) {
    ReportCode(code);
    Close();
    return false;
  };
  Close();
  if (!SetInputStream(stream, keepSource)) return fail(PDF::Code::CannotOpen);
  m_parser = std::make_unique<PDF::CParser>(this);
  if (!m_parser->ReadHeader(true)) return fail(PDF::Code::NoHeader);
  if (!RecoverXRefTable(false) || !GetTrailer()["Root"]) return fail(PDF::Code::NoRoot);
  m_isOpen = true;
  BeginUpdate();
  return true;
}

bool CFile::Create(BSE::IStream* output, const PDF::CString&, bool, bool) {
  constexpr unsigned char Header[] = "%FDF-1.2\n%\342\343\317\323\n";
  Close();
  // The length leaves out the zero that ends the literal.
  if (BSE::IsValidStream(output) && output->WriteAll(Header, sizeof Header - 1))
    return PDF::CFile::Create(output) && UpgradeVersion(1, 2);
  ReportCode(PDF::Code::CannotCreate);
  return false;
}

bool CFile::ExportAnnotations(PDF::CFile* pdf) {
  if (!pdf || !pdf->GetInputStream() || !GetOutputStream()) return false;
  CAnnotCopier copier(pdf, this);
  PDF::CBTree pages(pdf, nullptr);
  const PDF::CObjectPtr exported = PDF::MakeArray();
  for (int index = 0; index < pages.GetPageCount(); ++index) {
    const PDF::CObjectPtr annotations = pages.GetPage(index + 1)["Annots"];
    // Where this page's share of the array begins. It is written once the whole page is copied,
    // when its parts have their Page entries.
    const int first = exported->GetSize();
    for (int i = 0; annotations->IsArray() && i < annotations->GetSize(); ++i) {
      if (!IsExported(annotations[i])) continue;
      const PDF::CObjectPtr copy = copier.CopyAnnotation(annotations[i]);
      // The pop-up goes in front of its annotation. Page counts from 0 and GetPage from 1, so what
      // is on GetPage(1) gets Page 0.
      for (const PDF::CObjectPtr& part : {copy["Popup"], copy})
        if (part->IsDictionary()) exported->Add(PDF::AddEntries(part, {{"Page", PDF::MakeInteger(index)}}));
    }
    for (int i = first; i < exported->GetSize(); ++i)
      if (!WriteObject(exported[i], true)) return false;
  }
  const auto& id = pdf->GetID();
  const PDF::CObjectPtr fdf =
      PDF::MakeDictionary({{"Annots", exported},
                           {"F", PDF::MakeTextString(pdf->GetFileName())},
                           {"ID", PDF::MakeArray({PDF::MakeString(id[0]), PDF::MakeString(id[1])})}});
  SetRoot(PDF::AddEntries(CreateObject(), {{"FDF", fdf}}));
  return WriteObject(GetRoot(), true);
}

}  // namespace FDF
