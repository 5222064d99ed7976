// From the header of a PDFile to its catalog, and its objects one by one.
#include <algorithm>
#include <unordered_set>

#include "bse/text/digits.h"
#include "linearizer/core/file.h"
#include "linearizer/core/parser.h"
#include "linearizer/core/text_forms.h"

namespace {

constexpr size_t LongestXrefLine = 4095;

bool IsPrintable(int c) { return c > ' ' && c < 128; }

bool IsVersionText(std::string_view text) {
  return text.size() == 3 && BSE::IsDigit(text[0]) && text[1] == '.' && BSE::IsDigit(text[2]);
}

// Enters one cross-reference section into the table of its file.
class PDSectionReader {
public:
  PDSectionReader(PDFile& file, PDXrefTable& table) : m_file(file), m_table(table) {}

  // Answers the section's trailer; null on failure.
  PDValuePtr Read(int64_t offset) {
    constexpr int Slack = 11;  // offsets are often a little off
    const PDString start = m_file.ReadAt(offset - 1, Slack + 3);
    if (const size_t keyword = start.find("xref"); keyword != start.npos) return ReadTable(offset - 1 + keyword + 4);
    if (PDValuePtr trailer = PDXSObj::MergePrevious(m_file, offset, m_table)) return trailer;
    if (PDValuePtr trailer = start[0] > ' ' ? nullptr : ReadTable(offset)) return trailer;
    PDTrace::Printf("expect 'xref'\n");
    PDTrace::Printf("found %s\n", start);
    return nullptr;
  }

private:
  PDValuePtr ReadTable(int64_t offset) {
    PDFileInput input(m_file, offset);
    for (PDString word; (word = PDFile::ReadWord(input)) != "trailer";) {
      if (word.starts_with('%'))
        PDFile::ReadLine(input);
      else if (!BSE::IsDigit(word[0]) || !ReadSubsection(input, word))
        return nullptr;
    }
    PDValuePtr trailer = PDParser(input).ReadValue();
    if (!trailer->IsDictionary()) return nullptr;
    // A hybrid file calls free in its table what its stream holds.
    const int64_t hidden = (*trailer)["/XRefStm"].GetInteger();
    if (hidden > 0 && !PDXSObj::MergePrevious(m_file, hidden, m_table)) return nullptr;
    for (int64_t number : m_free) m_table.Enter(number, {.place = PDXrefTable::Free});
    return trailer;
  }

  bool ReadSubsection(PDInput& input, const PDString& firstWord) {
    const PDString secondWord = PDFile::ReadWord(input);
    int64_t first = PDValue::ParseInteger(firstWord);
    const bool isStrayEntry = firstWord.size() == 10 && secondWord.size() == 5;
    if (isStrayEntry || first > PDHighestObjectNumber) {
      PDFile::ReadLine(input);
      return true;
    }
    for (int64_t i = 0, count = PDValue::ParseInteger(secondWord); i < count; ++i) {
      const int64_t offset = PDValue::ParseInteger(PDFile::ReadWord(input));
      PDString generation;
      while (BSE::IsDigit(input.Peek()) || input.Peek() == ' ' || input.Peek() == '\t') generation += input.Get();
      const int type = input.Get();
      // Some writers give the head of the free list, and so all that follow, a number too high.
      if (first == 1 && i == 0 && offset == 0 && PDValue::ParseInteger(generation) == 65535 && count > 1) first = 0;
      if (type != 'n' && type != 'f') return false;
      if (type == 'f')
        m_free.push_back(first + i);
      else if (offset > 0)
        m_table.Enter(first + i, {.location = offset, .place = PDXrefTable::InFile});
    }
    return true;
  }

  PDFile& m_file;
  PDXrefTable& m_table;
  std::vector<int64_t> m_free;
};

}  // namespace

PDString PDFile::ReadLine(PDInput& input) {
  PDString line;
  for (int c; (c = input.Peek()) > 0 && c < 128 && c != '\r' && c != '\n' && c != '<' && line.size() < LongestXrefLine;)
    line += static_cast<char>(input.Get());
  while (input.Peek() == '\r' || input.Peek() == '\n') input.Get();
  return line;
}

PDString PDFile::ReadWord(PDInput& input) {
  while (!input.AtEnd() && !IsPrintable(input.Peek())) input.Get();
  PDString word;
  while (IsPrintable(input.Peek()) && input.Peek() != '<' && word.size() < LongestXrefLine)
    word += static_cast<char>(input.Get());
  return word;
}

bool PDFile::Open(int options, const PDString& password) {
  m_skipsStreamData = options & SkipStreamData;
  if (char address[9]; m_fileName.empty())
    m_fileName = PDHexText(reinterpret_cast<uintptr_t>(this), address, sizeof address, true);
  if (!ReadHeader()) {
    Close();
    return false;
  }
  m_mode = Reading;
  const int64_t startXref = FindStartXref();
  if (startXref < 0) {
    PDTrace::Printf("error reading trailer (%s)\n", m_fileName);
    return Fail(BadCrossReference);
  }
  if (!startXref) {
    PDTrace::Printf("error scanning xref position (%s)\n", m_fileName);
    return Fail(NoStartXref);
  }
  const PDValuePtr trailer = ReadXref(startXref);
  if (!trailer) return Fail(BadCrossReference);
  TakeTrailer(*trailer);
  if (!m_objectCount || !m_root) {
    PDTrace::Printf("could not scan trailer information (%s)\n", m_fileName);
    return Fail(BadCrossReference);
  }
  SetPassword(password);
  return ReadCatalog();
}

bool PDFile::ReadHeader() {
  constexpr std::string_view Mark = "%PDF-";
  constexpr size_t FarthestHeader = 1000;
  m_length = m_io->Seek(0, SEEK_END) == 0 ? m_io->Tell() : -1;
  if (m_length < 0) return Fail(NoLength);
  const PDString start = ReadAt(0, FarthestHeader + Mark.size() + 3);
  const size_t offset = start.find(Mark);
  if (offset > FarthestHeader) return Fail(NoHeader);
  m_version = start.Mid(offset + Mark.size(), 3);
  m_headerOffset = offset;
  m_length -= m_headerOffset;
  return true;
}

// 0 when there is none, -1 when the file cannot be read.
int64_t PDFile::FindStartXref() {
  constexpr std::string_view Keyword = "startxref";
  constexpr int64_t Block = 2048, Overlap = 16;
  for (int64_t end = m_length; end > 0; end -= Block - Overlap) {
    const int64_t begin = std::max<int64_t>(end - Block, 0);
    const PDString block = ReadAt(begin, end - begin);
    if (block.GetLength() < end - begin) return -1;
    if (const size_t at = block.rfind(Keyword); at != block.npos) {
      PDFileInput input(*this, begin + at + Keyword.size());
      return std::max<int64_t>(PDValue::ParseInteger(ReadWord(input)), 0);
    }
  }
  return 0;
}

PDValuePtr PDFile::ReadXref(int64_t offset) {
  PDValuePtr newest;
  for (std::unordered_set<int64_t> seen; offset > 0 && seen.insert(offset).second;) {
    PDValuePtr trailer = PDSectionReader(*this, m_xref).Read(offset);
    if (!trailer) return nullptr;
    offset = Resolve((*trailer)["/Prev"])->GetInteger64();
    if (!newest) newest = std::move(trailer);
  }
  m_objectStreams.clear();
  return newest;
}

void PDFile::TakeTrailer(const PDValue& trailer) {
  m_objectCount = std::clamp(trailer["/Size"].GetInteger(), m_xref.GetSize(), PDHighestObjectNumber + 1);
  m_root = trailer["/Root"].GetReference();
  m_info = trailer["/Info"].GetReference();
  m_encrypt = trailer["/Encrypt"].GetReference();
  if (m_encrypt || trailer["/Encrypt"].IsDictionary()) m_encryptEntry = trailer["/Encrypt"].Copy();
  const PDResolved id = Resolve(trailer["/ID"]);
  for (int part = 0; part < 2; ++part) m_id[part] = PDValue::OrNone(id->GetElement(part)).GetBytes();
  OnTrailer(trailer);
}

bool PDFile::ReadCatalog() {
  PDObj object(this);
  if (!object.Read(*this, m_root) || !object.Value().IsDictionary()) {
    PDTrace::Printf("cannot read catalog (%s)\n", m_fileName);
    return Fail(ObjectUnreadable);
  }
  m_catalog = object.TakeValue();
  const PDValue& catalog = *m_catalog;
  const PDString stated = PDValue::DecodeName(Resolve(catalog["Version"])->GetText());
  if (IsVersionText(stated) && stated > m_version) m_version = stated;
  if (m_version[0] > '1' && !m_acceptsVersion2) return Fail(UnsupportedVersion);

  m_pagesRoot = catalog[PDSlot::Pages].GetReference();
  if (!m_pagesRoot) PDTrace::Printf("pages root not found\n");
  m_outlines = catalog[PDSlot::Outlines].GetReference();
  m_acroForm = catalog.Lookup("/AcroForm");
  m_threads = catalog["/Threads"].GetReference();
  m_dests = catalog["/Dests"].IsDictionary() ? m_root : catalog["/Dests"].GetReference();
  const PDResolved names = Resolve(catalog["/Names"]);
  m_namesDests = (*names)["/Dests"].IsDictionary() ? -1 : (*names)["/Dests"].GetReference();
  OnCatalog(catalog);
  return true;
}

PDObjPtr PDFile::NewObject(PDObjKind kind, PDValuePtr value, int64_t number, int generation) {
  PDObjPtr object = m_scratch ? m_scratch->Create(std::move(value)) : PDObj(this).Create(std::move(value));
  object->SetKind(kind);
  object->SetNumber(number, generation);
  if (object->GetValue() && object->GetFile()) object->DecryptContents();
  return object;
}

PDObjPtr PDFile::ReadObjectValue(int64_t number) {
  if (!HasObject(number)) return nullptr;
  PDObjPtr object = NewObject(PDObjKind::Other, nullptr, number, 0);
  if (object->Read(*this, number)) return object;
  m_error = ObjectUnreadable;
  return nullptr;
}

PDResolved PDFile::Resolve(const PDValue& value) {
  if (!value.IsReference()) return {value, nullptr};
  auto object = std::make_unique<PDObj>(this);
  if (!object->Read(*this, value.GetReference())) object->SetValue(nullptr);
  const PDValue& resolved = object->Value();
  return {resolved, std::move(object)};
}

bool PDFile::SeekToObject(int64_t number) { return m_xref.GetOffset(number) && Seek(m_xref.GetOffset(number)); }

// Writers deal their objects out among several streams, so more than the last one is kept.
std::shared_ptr<const PDOSObj> PDFile::GetObjectStream(int64_t number) {
  constexpr size_t MostKept = 32;
  const int64_t streamNumber = m_xref.GetStreamNumber(number);
  if (!m_xref.GetOffset(streamNumber)) return nullptr;
  auto found = std::ranges::find_if(m_objectStreams, [&](auto& kept) { return kept->GetNumber() == streamNumber; });
  if (found == m_objectStreams.end()) {
    auto stream = std::make_shared<PDOSObj>(this);
    if (!stream->Read(*this, streamNumber)) return nullptr;
    if (m_objectStreams.size() >= MostKept) m_objectStreams.pop_back();
    found = m_objectStreams.insert(m_objectStreams.end(), std::move(stream));
  }
  std::rotate(m_objectStreams.begin(), found, found + 1);
  return m_objectStreams.front();
}

bool PDFile::ReadFromObjectStream(int64_t number, PDObj& object) {
  const auto stream = GetObjectStream(number);
  return stream && stream->ExtractObject(stream->FindObject(number, m_xref.GetSubIndex(number)), object);
}
