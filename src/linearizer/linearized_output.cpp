/*
 * Rewrites an analyzed input in linearized order, the first page's objects ahead of the others.
 * Linearize numbers the objects, then Measure runs the writing steps in counting mode to learn
 * each offset, and WriteFile repeats them with the offsets filled in. The layout and the extents
 * carry what was learned from one pass to the other. Both passes must therefore yield the same
 * number of bytes for each object; a difference ends in WrongState.
 */
#include "linearizer/linearized_output.h"

#include <algorithm>

void PDLOutput::TakeIdentifier(const PDFile& input) {
  // The identifier of an encrypted input is taken even when it is empty, because its keys are
  // derived from it.
  if (input.GetID(0).empty() && !input.IsEncrypting()) return;
  m_id[0] = input.GetID(0);
  m_id[1] = input.GetID(1);
}

bool PDLOutput::Linearize(PDLInput& input, bool keepsEncryption) {
  m_input = &input;
  if (!IsEncrypting()) TakeIdentifier(input);
  if (!IsEncrypting() && input.IsEncrypting() && keepsEncryption) m_security = input.GetSecurity();
  if (input.Analyze() != PDF::ELinearized::Done) return Fail(BadArgument);
  AssignObjectNumbers();
  return Measure() && WriteFile() && GetError() == 0;
}

// Order.

PDLOutput::Numbers PDLOutput::GetOwnObjects(int64_t page) const {
  if (page == 1) return m_input->GetFirstPageSection();
  Numbers numbers = m_input->GetPageList(page);
  // Shared objects are written once, behind the pages, so they must not appear here as well.
  std::erase_if(numbers, [&](int32_t number) { return m_input->IsShared(number); });
  return numbers;
}

// All that follows the pages.
PDLOutput::Numbers PDLOutput::GetDocumentObjects() const {
  Numbers numbers = m_input->GetSharedList();
  auto add = [&](std::initializer_list<PDLInput::Group> groups) {
    for (auto group : groups)
      if (group != PDLInput::Outlines || !m_input->ShowsOutlines())
        std::ranges::copy(m_input->GetGroupList(group), std::back_inserter(numbers));
  };
  add({PDLInput::PageTree, PDLInput::Outlines, PDLInput::Threads, PDLInput::Names});
  if (m_info) numbers.push_back(static_cast<int32_t>(m_info));
  add({PDLInput::Form, PDLInput::PageLabels, PDLInput::Rest, PDLInput::Structure});
  return numbers;
}

// The first page's section gets the highest numbers.
void PDLOutput::AssignObjectNumbers() {
  // Numbers are given in the order of these calls. If the later pages and the document objects
  // take 1 to 5, the parameter dictionary gets 6 and the root 7. The main table then covers 0 to 5
  // and the first page's table the rest, so the dictionary must come right between the two groups.
  auto map = [&](const Numbers& numbers) {
    for (int32_t number : numbers) MapObjectNumber(number);
  };
  // Must be set before GetDocumentObjects, which puts this number into its list.
  m_info = m_input->GetInfoNumber();
  for (int64_t page = 2; page <= m_input->GetPageCount(); ++page) map(GetOwnObjects(page));
  map(GetDocumentObjects());
  m_dictionaryNumber = NewObjectNumber();
  m_root = MapObjectNumber(m_input->GetRootNumber());
  map(GetOwnObjects(1));
  m_hintNumber = NewObjectNumber();
  if (IsEncrypting()) m_encrypt = NewObjectNumber();
}

// The two passes.

// Hints count as if their stream were not there, so the body is measured without it and then moved behind it.
bool PDLOutput::Measure() {
  SetCountingOnly(true);
  if (!WriteHead()) return false;
  m_layout.hintStart = Tell();
  if (!WriteBody()) return false;
  FillPageOffsetTable();
  FillSharedObjectTable();
  FillGenericTable(PDHintStream::Outlines, PDLInput::Outlines);

  const int64_t bodyEnd = Tell();
  // Written here just to learn its length, after the tables that need the measured body have been
  // filled.
  m_hints.Write(*this, m_hintNumber);
  m_layout.hintLength = Tell() - bodyEnd;
  for (int64_t number = 1; number < GetNextObjectNumber(); ++number) {
    Extent& extent = m_extents[number];
    // With a hint stream of 200 bytes at 1000, an object measured at 1500 to 1600 moves to 1700 to
    // 1800. What lies before the hint stream, such as the root, stays.
    if (extent.start >= m_layout.hintStart)
      extent = {extent.start + m_layout.hintLength, extent.end + m_layout.hintLength};
  }
  // Set after the loop, which would otherwise shift this extent as well.
  GetExtent(m_hintNumber) = {m_layout.hintStart, m_layout.hintStart + m_layout.hintLength};
  m_layout.firstPageEnd = GetExtent(GetOwnObjects(1).back()).end;
  // The counted position already includes the hint stream, though behind the body, so the main
  // table is counted at its final place.
  if (!WriteMainXref()) return false;
  m_layout.length = Tell();
  SetCountingOnly(false);
  constexpr int64_t LongestFile = 9'999'999'999;  // offsets have ten digits
  return m_layout.length <= LongestFile || Fail(EFBIG);
}

bool PDLOutput::WriteFile() {
  return WriteHead() && WriteHintStream() && WriteBody() && WriteMainXref() &&
         (Tell() == m_layout.length || Fail(WrongState));
}

// Notes where an object lies; or, in the second pass, makes sure that it lies there.
bool PDLOutput::WriteMeasured(int64_t number, const std::function<bool()>& write) {
  const int64_t start = Tell();
  if (!write()) return false;
  Extent& extent = GetExtent(number);
  if (IsCountingOnly()) extent = {start, Tell()};
  return (extent.start == start && extent.end == Tell()) || Fail(WrongState);
}

bool PDLOutput::PadTo(int64_t position) {
  // Past the position no blanks are written, so an overfull dictionary ends later than measured
  // and WriteMeasured fails in the second pass.
  const std::string blanks(std::max<int64_t>(position - Tell(), 0), ' ');
  return Write(blanks.data(), blanks.size()) && WriteEOL();
}

// The parameters and the first trailer get room for numbers that are not known in the first pass.
bool PDLOutput::WriteHead() {
  constexpr int DictionaryRoom = 159, TrailerRoom = 127;
  if (!WriteHeader(std::max<std::string_view>(m_input->GetVersion(), GetLeastVersion()))) return false;
  const int64_t dictionaryEnd = Tell() + DictionaryRoom;
  if (!WriteMeasured(m_dictionaryNumber, [&] { return WriteLinearizationDict() && PadTo(dictionaryEnd); }))
    return false;
  m_layout.firstXref = Tell();
  if (!WriteFirstPageXref()) return false;
  // The second pass pads to the position noted here, so longer numbers in the trailer use up
  // blanks instead of moving what follows.
  if (IsCountingOnly()) m_layout.firstXrefEnd = Tell() + TrailerRoom;
  return PadTo(m_layout.firstXrefEnd) &&
         (!m_encrypt || WriteMeasured(m_encrypt, [&] { return WriteEncryptObject(); })) &&
         CopyObject(m_input->GetRootNumber());
}

bool PDLOutput::WriteLinearizationDict() {
  return BeginObject(m_dictionaryNumber) && WriteLine({"<<"}) && WriteEntry("/Linearized", 1) &&
         WriteEntry("/L", m_layout.length) &&
         WriteLine(
             {"/H [", PDString::FromInteger(m_layout.hintStart), PDString::FromInteger(m_layout.hintLength), "]"}) &&
         WriteEntry("/O", GetPrinted(m_input->GetPageList(1)[0])) && WriteEntry("/E", m_layout.firstPageEnd) &&
         WriteEntry("/N", m_input->GetPageCount()) && WriteEntry("/T", m_layout.mainTableMark) && WriteLine({">>"}) &&
         WriteEndObj();
}

bool PDLOutput::WriteFirstPageXref() {
  const int64_t first = GetPrinted(m_dictionaryNumber), size = GetNextObjectNumber();
  if (!WriteXrefHeader(first, size - first)) return false;
  // Entries have a fixed width, so the table is as long in the first pass, when most offsets are
  // still unknown, as in the second.
  for (int64_t number = first; number < size; ++number)
    if (!WriteXrefEntry(m_extents[number].start, "00000 n")) return false;
  return WriteLine({"trailer"}) && WriteLine({"<<"}) && WriteEntry("/Size", size) &&
         WriteEntry("/Prev", m_layout.mainXref) && WriteTrailerReferences() && EndTrailer(0);
}

bool PDLOutput::WriteHintStream() {
  // Write answers the object's number and not its success, so the file's error has to be asked.
  return WriteMeasured(m_hintNumber, [&] { return m_hints.Write(*this, m_hintNumber) && GetError() == 0; });
}

bool PDLOutput::WriteBody() {
  auto copy = [&](const Numbers& numbers) {
    return std::ranges::all_of(numbers, [&](int n) { return CopyObject(n); });
  };
  // The body is written in both passes, and the second must not add to the lengths of the first.
  m_pageLengths.clear();
  for (int64_t page = 1; page <= m_input->GetPageCount(); ++page) {
    const int64_t start = Tell();
    if (!copy(GetOwnObjects(page))) return false;
    m_pageLengths.push_back(Tell() - start);
  }
  return copy(GetDocumentObjects());
}

bool PDLOutput::WriteMainXref() {
  const int64_t size = GetPrinted(m_dictionaryNumber);
  m_layout.mainXref = Tell();
  if (!WriteXrefHeader(0, size)) return false;
  // /T names the white space just before the first entry, hence one byte back.
  m_layout.mainTableMark = Tell() - 1;
  // The end of the file points to the first page's table, whose /Prev leads to this one.
  return WriteXrefEntries(size) && WriteLine({"trailer"}) && WriteLine({"<<"}) && WriteEntry("/Size", size) &&
         EndTrailer(m_layout.firstXref);
}

// Objects.

bool PDLOutput::CopyObject(int64_t number) {
  const PDObjPtr object = m_input->ReadObject(number);
  if (!object) return Fail(InputUnreadable);
  const PDLInput::Kind kind = m_input->GetKind(number);
  return WriteMeasured(number, [&] { return WriteObjectValue(*object, kind, m_input->GetPageNumber(number)); });
}

// Changes the object in memory just before it is written. Both passes read it afresh, so the
// changes must come out the same each time.
bool PDLOutput::WriteObjectValue(PDObj& object, PDLInput::Kind kind, int) {
  PDValue& value = *object.GetValue();
  if (kind == PDLInput::PagesNode) {
    value.GetDict()->RemoveIf([](int slot, PDValue&) { return !PDLInput::StaysInNode(slot); });
  } else if (kind == PDLInput::PageObject) {
    PDAttrDict& page = *value.GetDict();
    if (!page.Lookup("/Rotate")) page.Set("/Rotate", PDValue::NewInteger(0));
    if (!page.Lookup("/CropBox") && page.At(PDSlot::MediaBox)) page.Set("/CropBox", page.At(PDSlot::MediaBox)->Copy());
  }
  if (object.IsStream() && !value.At(PDSlot::Filter) && !value[PDSlot::Type].Is("/Metadata") && !Compress(object))
    return Fail(InputUnreadable);
  DropMissingReferences(value);
  return object.Write(*this);
}

// Where that makes the stream shorter. False when its data cannot be read.
bool PDLOutput::Compress(PDObj& object) {
  constexpr int64_t LargestKept = 1 << 20, MostKept = 48 << 20;
  PDString deflated;
  // Taking the result out of the map frees its memory as the second pass goes on.
  if (const auto kept = m_deflated.extract(object.GetNumber())) {
    deflated = std::move(kept.mapped());
  } else {
    if (!object.LoadStreamData()) return false;
    deflated = PDStream::Deflate(object.Value().GetData());
    if (deflated.size() >= object.Value().GetData().size()) deflated.clear();
    // Results of the first pass are kept for the second, each below 1 MiB and together at most 48
    // MiB; others are deflated again. An empty result is kept too and says that the stream gains
    // nothing.
    if (IsCountingOnly() && deflated.GetLength() < LargestKept && m_deflatedBytes + deflated.GetLength() <= MostKept) {
      m_deflatedBytes += deflated.GetLength();
      m_deflated.emplace(object.GetNumber(), deflated);
    }
  }
  if (deflated.empty()) return true;
  object.AssignStream(std::move(deflated), "/FlateDecode");
  object.GetValue()->GetDict()->Remove("/DecodeParms");  // they meant nothing, and would now
  return true;
}

// In a list of references a missing one can go; among other values it has a place to keep.
void PDLOutput::DropMissingReferences(PDValue& value) const {
  // Goes into the node first, so missing references at any depth are dealt with. A dictionary or
  // array emptied by this stays.
  auto isMissing = [&](PDValue& node) {
    DropMissingReferences(node);
    return node.IsReference() && m_input->IsMissing(node.GetReference());
  };
  if (value.IsDictionary()) value.GetDict()->RemoveIf([&](int, PDValue& entry) { return isMissing(entry); });
  if (!value.IsArray()) return;
  bool isList = true;
  value.RemoveElementsIf([&](PDValue& element) {
    // An element can go when it, those before it and the next one are references. With 9 missing,
    // [1 0 R 9 0 R] loses it, while in [9 0 R 5] it stays as a reference to 0, a number that no
    // object has.
    isList = isList && element.IsReference() && (!element.Next() || element.Next()->IsReference());
    if (!isMissing(element)) return false;
    element.InitNumber(0, PDKind::Reference);
    return isList;
  });
}
