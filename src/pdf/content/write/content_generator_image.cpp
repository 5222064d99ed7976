// Images that stand in the content itself.
#include "bse/stream/memory_stream.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/object/make.h"
#include "pdf/object/stream_object.h"

namespace PDF {

namespace {

// A copy without references, which content streams don't have. Null for what leads to a stream or never ends.
CObjectPtr ResolveForContent(const CObjectPtr& object, int& budget) {
  // The budget is shared by the whole tree and counts objects, not depth: an array of four numbers
  // uses five. So a structure that leads back to itself ends as well.
  if (object->IsStream() || --budget < 0) return nullptr;
  const bool isArray = object->IsArray();
  if (!isArray && !object->IsDictionary()) return GetDirect(object);
  CObjectPtr copy = isArray ? MakeArray() : MakeDictionary();
  if (isArray) {
    for (int i = 0; i < object->GetSize(); ++i) copy->Add(ResolveForContent(object[i], budget));
  } else {
    for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
      AddEntries(copy, {{object->GetKey(i), ResolveForContent(object->GetValue(i), budget)}});
  }
  return copy;
}

// Only names, and palettes over them with a string for their table.
bool IsInlineColorSpace(const CObjectPtr& space) {
  // The third element, the highest index, isn't tested. An array of Indexed, DeviceRGB, 1 and a
  // string passes; ICCBased with its stream has two elements and fails.
  return space->IsName() || (space->GetSize() == 4 && space[1]->IsName() && space[3]->IsString());
}

// A negative length means unknown; the data are then copied into memory from their start, which
// gives the length. Null when that fails.
CStreamPtr WithKnownLength(BSE::IStream* data) {
  if (data->GetLength() >= 0) return data;
  const CStreamPtr copy = new BSE::CMemoryStream;
  return data->Rewind() && copy->CopyFrom(data, BSE::CopyAll) ? copy : nullptr;
}

}  // namespace

// An image with short keys has come from a content stream and can go into one again.
bool CanStandInline(const CObjectPtr& image) {
  const CObjectPtr filter = image["Filter"];
  return image["W"] ||
         !(image["Mask"] || image["SMask"] || HasFilter(filter, EFilter::JBIG2) || HasFilter(filter, EFilter::JPX));
}

bool CContentGeneratorEx::PaintInlineImage(const CObjectPtr& dictionary, BSE::IStream* source) {
  if (!dictionary->IsDictionary() || !BSE::IsValidStream(source)) return false;
  if (!CanStandInline(dictionary)) return PaintAsXObject(dictionary, source);
  // PDF 2.0 requires the length of the data among the entries of an inline image.
  const bool needsLength = m_version.GetCode() >= CConformance::Pdf20;
  const CStreamPtr data = needsLength ? WithKnownLength(source) : CStreamPtr(source);
  if (!data) return false;

  const CObjectPtr entries = MakeDictionary();
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i)) {
    const std::string_view key = dictionary->GetKey(i);
    // Length belongs to stream objects, and L is added below from the data themselves where the
    // version needs it.
    if (key == "L" || key == "Length") continue;
    CObjectPtr value = dictionary->GetValue(i);
    if ((key == "CS" || key == "ColorSpace") && !IsInlineColorSpace(value))
      value = MakeName(m_resources->AddColorSpace(m_document, value).c_str());
    entries->AddEntry(key.data(), value);
  }
  if (needsLength) entries->AddEntry("L", MakeInteger(data->GetLength()));
  // Comes after the checks that can fail, so an image refused by them leaves the open path and the
  // stream as they were.
  PrepareObject();
  WriteInlineImage(entries, data);
  return true;
}

void CContentGenerator::WriteInlineImage(const CObjectPtr& entries, BSE::IStream* data) {
  WriteLine("BI");
  for (int i = entries->GetBegin(); i != entries->GetEnd(); i = entries->GetNext(i)) {
    // Every entry starts with a full budget; one that resolves to null is left out together with
    // its key.
    int budget = MaxObjectNesting;
    const CObjectPtr direct = ResolveForContent(entries->GetValue(i), budget);
    if (!direct) continue;
    WriteName(entries->GetKey(i));
    WriteText(" ");
    WriteContentObject(direct);
    WriteText("\n");
  }
  WriteLine("ID");
  WriteData(data);
  // The line feed sets the operator off from the last byte of the data.
  WriteLine("\nEI");
}

bool CContentGeneratorEx::PaintAsXObject(const CObjectPtr& dictionary, BSE::IStream* data) {
  const CStreamPtr copy = new BSE::CMemoryStream;
  // The new object keeps its data beyond this call, hence the copy. Copying before CreateObject
  // keeps a failure from leaving an empty object in the file.
  if (!m_document || !data->Rewind() || !copy->CopyFrom(data, BSE::CopyAll)) return false;
  const CObjectPtr image = m_document->GetFile()->CreateObject();
  AddEntries(image, {{"Type", MakeName("XObject")}, {"Subtype", MakeName("Image")}});
  AddEntriesOf(image, dictionary);
  return image->SetStreamObject(new CStreamObject(copy)) && PaintXObject(image);
}

}  // namespace PDF
