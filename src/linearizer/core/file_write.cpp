// Writing a PDFile: tokens, values, objects, and what ends the file.
#include <algorithm>

#include "linearizer/core/file.h"
#include "linearizer/core/text_forms.h"

// The result may carry PDOutputBase on top. Whoever prints it or looks up its offset takes the
// remainder by PDOutputBase first.
int64_t PDFile::MapObjectNumber(int64_t number, int section) {
  if (m_mode == Writing) return m_numbering.Map(number, section);
  return m_mode == Reading ? number : number + PDOutputBase;
}

// Offset 0 can stand for "not written" because the header comes before the first object. A
// counting pass records no offsets, so it leaves this false.
bool PDFile::IsWritten(int64_t number, int section) const {
  return m_offsets.Get(m_numbering.Find(number, section) % PDOutputBase) != 0;
}

// Tokens.

bool PDFile::WriteToken(const char* token) { return token ? WriteString(token) : Fail(BadArgument); }

// m_column is negative before the header, 0 at the start of a line, and otherwise the length of
// the line so far. A token is not split: one longer than the limit gets a line to itself.
bool PDFile::WriteString(std::string_view token) {
  constexpr int64_t LineLimit = 76;
  if (m_column > 0) {
    // The increment counts the blank. At column 70 a token of 5 bytes makes 76 and fits; one of 6
    // makes 77 and goes to the next line.
    const bool fits = ++m_column + std::ssize(token) <= LineLimit;
    if (!(fits ? WriteRaw(" ") : WriteEOL())) return false;
  }
  m_column = std::max<int64_t>(m_column, 0) + token.size();
  return token.empty() || WriteRaw(token);
}

bool PDFile::WriteLine(std::initializer_list<std::string_view> tokens) {
  return std::ranges::all_of(tokens, [&](std::string_view token) { return WriteString(token); }) && WriteEOL();
}

bool PDFile::WriteEOL() {
  m_column = 0;
  return WriteRaw("\r\n");
}

bool PDFile::WriteInteger(int64_t value) {
  char buffer[PDNumberRoom];
  return WriteString(PDIntegerText(value, buffer, sizeof buffer));
}

bool PDFile::WriteReference(int64_t number, int section) {
  // Built as one token, so that a line break cannot fall inside the reference.
  return WriteString(PDString::FromInteger(MapObjectNumber(number, section) % PDOutputBase) + " 0 R");
}

bool PDFile::WriteEntry(std::string_view key, int64_t value) { return WriteLine({key, PDString::FromInteger(value)}); }

bool PDFile::WriteReferenceEntry(std::string_view key, int64_t number) {
  return WriteString(key) && WriteReference(number) && WriteEOL();
}

// An index outside the list is written as a plain number: with three pages, 0 to 2 become
// references and 3 stays 3.
bool PDFile::WritePageRef(int64_t index) {
  return index >= 0 && index < m_pageList.GetCount() ? WriteReference(PDOutputBase + m_pageList[index])
                                                     : WriteInteger(index);
}

bool PDFile::WriteStringValue(const char* text) { return text ? WriteStringBytes(text) : Fail(BadArgument); }

// AES gives other bytes each time, and only in hexadecimal form do they always take the same room.
bool PDFile::WriteStringBytes(PDString bytes, bool hexadecimal) {
  if (!IsEncrypting()) return WriteString(PDValue::EncodeString(bytes));
  // Encrypts the copy in place with the key that BeginObject computed, so strings must be written
  // after their own object has begun.
  if (!m_cryptor.EncryptString(bytes)) return Fail(ENOMEM);
  hexadecimal |= m_security.usesAES;
  return WriteString(PDValue::EncodeString(bytes, hexadecimal ? PDStringForm::Hexadecimal : PDStringForm::Literal));
}

bool PDFile::WriteStreamData(std::string_view bytes) {
  if (!IsEncrypting()) return bytes.empty() || WriteRaw(bytes);
  PDString encrypted;
  encrypted.reserve(GetStoredLength(bytes.size()));
  encrypted.append(bytes);
  return m_cryptor.EncryptString(encrypted) ? WriteRaw(encrypted) : Fail(ENOMEM);
}

// Values and objects.

bool PDFile::WriteValue(const PDValue* value, int section) {
  switch (PDValue::OrNone(value).GetKind()) {
    case PDKind::None:
      return WriteToken("null");
    case PDKind::Integer:
      return WriteInteger(value->GetInteger());
    case PDKind::Reference:
      return WriteReference(value->GetReference(), section);
    case PDKind::Array:
      if (!WriteToken("[")) return false;
      for (const PDValue& element : *value)
        if (!WriteValue(&element, section)) return false;
      return WriteToken("]");
    case PDKind::Dictionary:
      return WriteDict(value->GetDict(), section);
    case PDKind::String:
      // The text is decoded, encrypted and encoded anew; a string that was hexadecimal stays so.
      // Without encryption its text goes out unchanged.
      if (IsEncrypting()) return WriteStringBytes(value->GetBytes(), value->GetText().starts_with('<'));
      [[fallthrough]];
    default:
      // Writing nothing would leave a dictionary key without its value and shift the pairs after
      // it.
      return value->GetText().empty() ? WriteToken("null") : WriteString(value->GetText());
  }
}

// One that begins a line has a line for each entry.
bool PDFile::WriteDict(const PDAttrDict* table, int section, bool brackets) {
  if (!table) return Fail(BadArgument);
  // The column is looked at now, before "<<" moves it. A dictionary inside another follows its key
  // on the line, so it gets no line ends.
  auto endLine = [this, hasLines = m_column == 0] { return !hasLines || WriteEOL(); };
  if (brackets && !(WriteToken("<<") && endLine())) return false;
  auto writeValue = [&](int slot, const PDValue& value) {
    // The PDF standard exempts the contents of a signature from encryption, so their text goes out
    // as it stands.
    return PDIsSignatureContents(*table, slot, value) ? WriteString(value.GetText()) : WriteValue(&value, section);
  };
  for (const auto& [slot, value] : *table)
    if (!WriteString(table->KeyAt(slot)) || !writeValue(slot, *value) || !endLine()) return false;
  return !brackets || WriteToken(">>");
}

bool PDFile::WriteHeader(std::string_view version) {
  m_column = 0;
  // WriteRaw keeps the pieces together, where WriteString would put blanks between them. The four
  // bytes above 127 tell other programs that the file is binary.
  return WriteRaw("%PDF-") && WriteRaw(version) && WriteRaw("\r\n%\xE2\xE3\xCF\xD3\r\n");
}

bool PDFile::BeginObject(int64_t number, int section) {
  if (m_mode != Writing) return Fail(WrongState);
  // Only the first object finds a negative column. The header must be out before Tell gives that
  // object's offset. Versions are compared as text, so 1.7 wins over 1.4.
  if (m_column < 0 && !WriteHeader(std::max<std::string_view>("1.4", GetLeastVersion()))) return false;
  m_column = 0;
  const int64_t printed = MapObjectNumber(number, section) % PDOutputBase;
  // Number 0 is kept for the head of the free list.
  if (printed <= 0) return Fail(BadArgument);
  if (m_offsets.Get(printed)) return Fail(WrittenTwice);
  // A counting pass leaves no trace here, so the same number can be begun again when the bytes are
  // really written.
  if (!m_isCountingOnly) m_offsets[printed] = Tell();
  if (IsEncrypting()) m_cryptor.ComputeObjectKey(printed, 0);
  return WriteInteger(printed) && WriteLine({"0 obj"});
}

bool PDFile::WriteEndObj() { return (m_column <= 0 || WriteEOL()) && WriteLine({"endobj"}); }

// Follows the stream's dictionary. When only counting, the position moves on by the stored length,
// which must equal what would be written, or later offsets come out wrong.
bool PDFile::EndStreamObject(std::string_view data, int64_t stored, bool encrypts) {
  if (!WriteEOL() || !WriteLine({"stream"})) return false;
  if (m_isCountingOnly)
    m_position += stored;
  else if (!(encrypts ? WriteStreamData(data) : data.empty() || WriteRaw(data)))
    return false;
  return WriteEOL() && WriteLine({"endstream"}) && WriteEndObj();
}

// The catalog.

void PDFile::AddThread(int64_t number) {
  if (std::ranges::find(m_threadList, number) == m_threadList.end()) m_threadList.push_back(number);
}

int64_t PDFile::CreateOutlines(bool useOutlines) {
  if (m_outlines || m_mode != Writing) {
    PDTrace::Printf("CreateOutlines called more than once\n");
    m_error = WrongState;
    return 0;
  }
  m_outlines = NewObjectNumber();
  PDAttrDict& catalog = *m_catalog->GetDict();
  catalog.SetValue(PDSlot::Outlines, PDValue::NewReference(m_outlines));
  // A page mode that is already in the catalog stays.
  if (useOutlines && !catalog.Lookup("/PageMode")) catalog.Set("/PageMode", PDValue::NewText("/UseOutlines"));
  return m_outlines;
}

// Must run before the catalog is written, because it adds an entry there. Taking from the back
// turns the order round, 5 and 9 becoming [9 5], and empties the list.
bool PDFile::WriteThreads() {
  if (m_threadList.empty()) return true;
  m_threads = NewObjectNumber();
  m_catalog->GetDict()->Set("/Threads", PDValue::NewReference(m_threads));
  const PDValuePtr threads = PDValue::NewArray();
  for (; !m_threadList.empty(); m_threadList.pop_back()) threads->AppendEl(PDValue::NewReference(m_threadList.back()));
  return BeginObject(m_threads) && WriteValue(threads.get()) && WriteEndObj();
}

// The page tree and the threads come first because the catalog refers to both. The root number
// kept here goes into the trailer.
bool PDFile::WriteContents() {
  m_pagesRoot = WritePageTree();
  if (!WriteThreads()) return false;
  m_root = NewObjectNumber();
  return BeginObject(m_root) && WriteLine({"<<"}) && WriteLine({"/Type /Catalog"}) &&
         WriteReferenceEntry("/Pages", m_pagesRoot) && WriteCatalogEntries() && WriteLine({">>"}) && WriteEndObj();
}

bool PDFile::WriteCatalogEntries() {
  const PDAttrDict& catalog = *m_catalog->GetDict();
  for (const auto& [slot, value] : catalog) {
    if (value->Is("null") || (value->IsDictionary() && value->GetDict()->GetCount() == 0)) continue;
    if (!WriteString(catalog.KeyAt(slot)) || !WriteValue(value.get()) || !WriteEOL()) return false;
  }
  return true;
}

// Cross references.

bool PDFile::WriteXrefHeader(int64_t first, int64_t count) {
  return WriteLine({"xref"}) && WriteEntry(PDString::FromInteger(first), count);
}

// Ten digits, a blank, seven characters and the two-byte line end make the 20 bytes that the
// standard sets for an entry. For a free entry the offset is the number of the next free one.
bool PDFile::WriteXrefEntry(int64_t offset, std::string_view rest) {
  constexpr int64_t LargestOffset = 9'999'999'999;
  if (offset > LargestOffset) return Fail(EFBIG);
  char digits[11];
  return WriteLine({PDIntegerText(offset, digits, sizeof digits, true), rest});
}

// Each free entry names the next.
bool PDFile::WriteXrefEntries(int64_t count) {
  // At the top of the loop number is free. With 6 numbers and objects 1, 2 and 4 written, entry 0
  // names 3, entries 1 and 2 give offsets, 3 names 5, 4 gives its offset, and 5 names 0 to close
  // the chain.
  for (int64_t number = 0; number < count;) {
    int64_t nextFree = number + 1;
    while (nextFree < count && m_offsets.Get(nextFree)) ++nextFree;
    if (!WriteXrefEntry(nextFree < count ? nextFree : 0, number ? "00000 f" : "65535 f")) return false;
    while (++number < nextFree)
      if (!WriteXrefEntry(m_offsets.Get(number), "00000 n")) return false;
  }
  return true;
}

bool PDFile::WriteTrailerReferences() {
  return (!m_info || WriteReferenceEntry("/Info", m_info)) &&
         (!m_encrypt || WriteReferenceEntry("/Encrypt", m_encrypt)) && WriteReferenceEntry("/Root", m_root);
}

bool PDFile::EndTrailer(int64_t startXref) {
  auto hex = [](const PDString& part) { return PDValue::EncodeString(part, PDStringForm::Hexadecimal); };
  // An encrypted file needs an ID, so it is written then even when its parts are empty. It is
  // encoded directly and so stays unencrypted.
  const bool hasID = !m_id[0].empty() || m_encrypt;
  return (!hasID || WriteLine({"/ID [" + hex(m_id[0]) + hex(m_id[1]) + "]"})) && WriteLine({">>"}) &&
         WriteLine({"startxref"}) && WriteLine({PDString::FromInteger(startXref)}) && WriteLine({"%%EOF"});
}

bool PDFile::WriteXrefAndTrailer() {
  // Both are taken before anything is written: startXref must point at the word xref, and the size
  // is one more than the highest number given out.
  const int64_t startXref = Tell(), size = GetNextObjectNumber();
  return WriteXrefHeader(0, size) && WriteXrefEntries(size) && WriteLine({"trailer"}) && WriteLine({"<<"}) &&
         WriteEntry("/Size", size) && WriteTrailerReferences() && EndTrailer(startXref);
}
