/*
 * Turns the different ways to describe an annotation into one data object, and writes that as an
 * object of the output. The public constructors all end in the one that takes the data, whose
 * class decides which entries are written. Before Write the annotation needs its object number,
 * and SetPage if it is to refer to its page.
 */
#include "linearizer/annotations/annot.h"

#include "linearizer/pages/pdf_input.h"

namespace {

// Callers fill either the rectangle or the point and leave the other at zero. The data picks the
// kind of destination from what is set.
std::unique_ptr<PDAnnotData> MakeLinkData(const PDRect& rect, const Border& border, int64_t page, bool isObject,
                                          const PDRect& fitRect, int left, int top) {
  auto data = std::make_unique<PDLinkData>(rect, border, page, isObject);
  data->fitRect = fitRect;
  data->left = left;
  data->top = top;
  return data;
}

std::unique_ptr<PDAnnotData> MakeTargetData(const PDRect& rect, const Border& border, const PDString& target) {
  // The prefix must match exactly, in lower case. Any other target counts as a file to launch.
  for (const char* scheme : {"http://", "https://", "file://"})
    if (target.starts_with(scheme)) return std::make_unique<PDWeblinkData>(rect, border, target);
  return std::make_unique<PDLaunchData>(rect, border, target);
}

}  // namespace

PDAnnot::PDAnnot(const PDRect& rect, const Border& border, std::shared_ptr<PDAction> action)
    : PDAnnot(std::make_unique<PDAnnotData>(PDAnnotData::Action, rect, border, std::move(action))) {}

PDAnnot::PDAnnot(const PDRect& rect, const Border& border, int64_t page, const PDRect& fitRect, bool isObject)
    : PDAnnot(MakeLinkData(rect, border, page, isObject, fitRect, 0, 0)) {}

PDAnnot::PDAnnot(const PDRect& rect, const Border& border, int64_t page, int left, int top, bool isObject)
    : PDAnnot(MakeLinkData(rect, border, page, isObject, {}, left, top)) {}

// The page belongs to the named file, so it is written as a number and not as a reference. The
// rectangle is the part to show.
PDAnnot::PDAnnot(const PDRect& rect, const Border& border, const PDString& file, int64_t page, const PDRect& fitRect)
    : PDAnnot(std::make_unique<PDGoToData>(rect, border, file, page,
                                           PDDest(PDDest::FitR | PDDest::PageAsNumber, page, fitRect))) {}

// Like the one above, but leads to a point on the page.
PDAnnot::PDAnnot(const PDRect& rect, const Border& border, const PDString& file, int64_t page, int left, int top)
    : PDAnnot(std::make_unique<PDGoToData>(rect, border, file, page,
                                           PDDest::AtPoint(PDDest::XYZ | PDDest::PageAsNumber, page, left, top))) {}

PDAnnot::PDAnnot(const PDRect& rect, const Border& border, const PDString& target)
    : PDAnnot(MakeTargetData(rect, border, target)) {}

PDAnnot::PDAnnot(const PDRect& rect, const PDString& title, const PDString& contents)
    : PDAnnot(std::make_unique<PDTextData>(rect, title, contents)) {}

bool PDAnnot::SetPage(PDPage& page) {
  // Right for a page that has no input or no output. A page copied from an input gets another
  // number in the output, which is worked out below.
  m_page = page.GetNumber();
  PDFInput* input = page.GetInput();
  if (PDFile* output = input ? page.GetOutput() : nullptr) {
    // The section tells MapObjectNumber which input the number comes from, since several inputs
    // may use the same numbers.
    const int section = input->UseOutput(*output);
    // Needs the page's number in the input, so it must run before the number is mapped.
    input->ForgetWritten(m_page);  // the annotation goes with the page's next copy
    m_page = output->MapObjectNumber(m_page, section);
  }
  return true;
}

void PDAnnot::Write(PDFile& output) {
  // Nothing may follow a failed start, or the entries would stand outside an object.
  if (!output.BeginObject(m_number)) return PDTrace::Printf("cannot write annotation\n");
  output.WriteLine({"<<"});
  output.WriteLine({"/Type /Annot"});
  // Zero is the default of "F" and can be left out.
  if (m_flags) output.WriteEntry("/F", m_flags);
  // Zero means that no page was set; no reference is written then.
  if (m_page) output.WriteReferenceEntry("/P", m_page);
  // The data adds its entries inside the brackets opened above and must not close them.
  m_data->WriteEntries(output);
  output.WriteLine({">>"});
  output.WriteEndObj();
}
