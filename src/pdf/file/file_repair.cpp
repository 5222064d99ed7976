// Finding objects without cross references, by reading the whole file.
#include <cstring>

#include "bse/trace.h"
#include "pdf/file/file.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

// What a search meets besides objects, in the order of the file.
struct CFile::SFindings {
  std::vector<int> xrefStreams, catalogs;
  bool trailer = false;
};

// keep: the cross references stay, and only what they have wrong is noted, for RecoverObject. Else they are made anew.
bool CFile::RecoverXRefTable(bool keep, bool needRoot) {
  BSE::Trace("E", "PDF File", "Recover XRef table.");
  m_bRepaired = true;
  CScanner& scanner = m_parser->GetScanner();
  CScanner::SState state;
  scanner.SaveState(state);
  if (!keep) {
    m_bOpened = false;
    m_trailer = m_root = m_encrypt = m_info = m_linearization = nullptr;
    m_recentStreams.clear();
    m_objectStreams.clear();
    m_table.Clear();
    m_nHeaderOffset = 0;
  }
  m_found.Clear();
  m_foundStreams.clear();

  SFindings findings;
  FindObjects(keep, needRoot, findings);
  if (!keep && !m_encrypt) IndexObjectStreams();
  if (needRoot && !HasUsableRoot()) FindRoot(findings);
  if (!keep && !m_encrypt) m_table.RemoveUnplaced();
  scanner.RestoreState(state);
  if (findings.trailer || !keep) XRefsChanged();

  if (needRoot && !HasUsableRoot()) {
    ReportCode(findings.trailer ? 0x8041010F : 0x8041010E);
    return false;
  }
  if (!keep) m_bOpened = true;
  return true;
}

// Streams hold anything, so they are jumped over. Outside of them a header is two numbers and "obj", whatever the rest
// looks like: an unfinished string must not hide what follows it.
void CFile::FindObjects(bool keep, bool needRoot, SFindings& findings) {
  CScanner& scanner = m_parser->GetScanner();
  BSE::CBufferedInputStream& in = *scanner.GetStream();
  struct SNumber {
    int64_t value, position;
  } numbers[2];
  int numberCount = 0, current = 0;  // numbers in a row; the object that the search is in
  int before = 0;                    // the last character that is neither white space nor part of a word
  std::vector<bool> checked;

  scanner.Rewind();
  for (int c; (c = in.GetByte()) >= 0;) {
    if (CharClass[c] == CharSpace) continue;
    if (CharClass[c] == CharDelimiter) {
      before = c;
      numberCount = 0;
      continue;
    }
    char word[17];
    int length = 0;
    int64_t position = in.Tell() - 1;
    for (; c >= 0 && CharClass[c] == CharRegular; c = in.GetByte())
      if (length < 16) word[length++] = static_cast<char>(c);
    if (c >= 0) --in.m_cursor;
    word[length] = 0;
    int delimiter = std::exchange(before, 0);

    const char* text = word;
    if (strncmp(text, "endobj", 6) == 0 && text[6]) {  // the next header without a space
      text += 6;
      position += 6;
      numberCount = 0;
    }
    if (*text >= '0' && *text <= '9') {
      char* end;
      int64_t value = strtoll(text, &end, 10);
      bool joined = strcmp(end, "obj") == 0 && numberCount == 1;  // "12 0obj"
      if (*end && !joined) {
        numberCount = 0;
        continue;
      }
      if (numberCount == 2) numbers[0] = numbers[1], numberCount = 1;
      numbers[numberCount++] = {value, position};
      if (!joined) continue;
      text = end;
    }

    if (strcmp(text, "obj") == 0) {
      if (numberCount == 2 && numbers[0].value <= 9999999 && numbers[0].value > 0) {
        current = static_cast<int>(numbers[0].value);
        RecordFoundObject(current, static_cast<int>(std::min<int64_t>(numbers[1].value, 65535)),
                          numbers[0].position - m_nHeaderOffset, keep, checked);
      }
    } else if (delimiter == '>' && strcmp(text, "stream") == 0) {
      int64_t begin = in.Tell();
      if (scanner.FindEndStream() < 0)
        scanner.Seek(begin);
      else
        in.Skip(9);
    } else if (needRoot && strcmp(text, "trailer") == 0) {
      int64_t begin = in.Tell();
      if (CObjectPtr trailer = m_parser->ParseTrailerDictionary()) {
        ReplaceTrailer(trailer);
        findings.trailer = true;
      }
      scanner.Seek(begin);
    } else if (delimiter == '/' && current > 0 && !keep) {
      if (strcmp(text, "ObjStm") == 0) m_foundStreams.push_back(current);
      if (strcmp(text, "XRef") == 0) findings.xrefStreams.push_back(current);
      if (strcmp(text, "Catalog") == 0) findings.catalogs.push_back(current);
    }
    numberCount = 0;
  }
}

void CFile::RecordFoundObject(int number, int generation, int64_t position, bool keep, std::vector<bool>& checked) {
  if (!keep) {
    m_table.SetEntry(number, generation, position);
    return;
  }
  // The table is right unless the entry leads nowhere. An object that was found right once stays so for all its
  // headers.
  CXRefTable::SEntry entry = m_table.Lookup(number);
  bool exists = entry.type == CXRefTable::InUse || entry.type == CXRefTable::Compressed;
  if (exists) {
    if (entry.type == CXRefTable::InUse && int64_t(entry.field1) == position) return;
    if (size_t(number) >= checked.size()) checked.resize(m_table.GetSize());
    CIndirectObject* object = m_table.FindObject(number);
    if (checked[number] || (object && object->IsDirty() && object->m_value)) return;
    if (IsEntryRight(number, entry)) {
      checked[number] = true;
      return;
    }
  }
  m_found.SetEntry(number, generation, position);
}

bool CFile::IsEntryRight(int number, const CXRefTable::SEntry& entry) {
  CScanner& scanner = m_parser->GetScanner();
  int64_t begin = scanner.GetPosition();
  bool right;
  if (entry.type == CXRefTable::Compressed) {
    CObjectStream* stream = GetObjectStream(static_cast<int>(entry.field1));
    right = stream && (m_encrypt || stream->HasObject(number, static_cast<int>(entry.field2)));
  } else {
    right = int64_t(entry.field1) >= 0 && scanner.Seek(m_nHeaderOffset + int64_t(entry.field1)) &&
            scanner.NextToken() && scanner.GetToken() == TokInteger && scanner.GetInteger() == number &&
            scanner.NextToken() && scanner.GetToken() == TokInteger && scanner.NextToken() &&
            scanner.GetToken() == TokObj;
  }
  scanner.Seek(begin);
  return right;
}

void CFile::ReplaceTrailer(const CObjectPtr& trailer) {
  m_trailer = trailer;
  if (CObjectPtr root = trailer["Root"]) m_root = root;
  if (CObjectPtr encrypt = trailer["Encrypt"]) m_encrypt = encrypt;
  if (CObjectPtr info = trailer["Info"]) m_info = info;
  CObjectPtr id = trailer["ID"];
  if (id->IsArray() && id->GetSize() == 2)
    for (int i = 0; i < 2; ++i) m_id[i] = id[i]->GetStringValue();
}

// Objects that are only in object streams. Those of an encrypted file can be read when the password is known.
void CFile::IndexObjectStreams() {
  for (int streamNumber : std::exchange(m_foundStreams, {})) {
    CXRefTable::SEntry place = m_table.Lookup(streamNumber);
    if (place.type != CXRefTable::InUse || !EqualsName(GetObject(streamNumber, place.field2)["Type"], "ObjStm"))
      continue;
    CObjectStream* stream = GetObjectStream(streamNumber);
    if (!stream) continue;
    std::vector<int> numbers = stream->GetObjNumbers();
    UseObjectStream(stream);
    for (size_t i = 0; i < numbers.size(); ++i) {
      CXRefTable::SEntry entry = m_table.Lookup(numbers[i]);
      bool newer = entry.type == CXRefTable::InUse && int64_t(entry.field1) >= 0 && entry.field1 > place.field1;
      if (numbers[i] > 0 && !newer) m_table.SetEntry(numbers[i], 0, 0, streamNumber, static_cast<unsigned>(i));
    }
  }
}

bool CFile::HasUsableRoot() const {
  if (!m_root->IsIndirect()) return false;
  int number = m_root->GetObjNumber();
  if (number < 1 || number >= m_table.GetSize()) return false;
  return m_encrypt || m_root["Pages"];
}

// Without a trailer: the dictionaries of cross-reference streams say the same, and else the last catalog will do.
void CFile::FindRoot(const SFindings& findings) {
  for (int number : findings.xrefStreams) {
    CObjectPtr stream = GetObject(number, static_cast<int>(m_table.Lookup(number).field2));
    if (EqualsName(stream["Type"], "XRef")) ReplaceTrailer(stream);
  }
  if (m_encrypt || HasUsableRoot()) return;
  IndexObjectStreams();
  std::vector<int> catalogs = findings.catalogs;
  for (int number = 1; catalogs.empty() && number < m_table.GetSize(); ++number)
    if (m_table.GetObjectStreamNumber(number) >= 0 && EqualsName(GetObject(number, 0)["Type"], "Catalog"))
      catalogs.push_back(number);
  for (size_t i = catalogs.size(); i-- > 0 && !HasUsableRoot();)
    m_root = GetObject(catalogs[i], static_cast<int>(m_table.Lookup(catalogs[i]).field2));
}

bool CFile::RecoverObject(int number) {
  if (!m_bRepaired) RecoverXRefTable(true, false);
  CXRefTable::SEntry entry = m_found.Lookup(number);
  if (entry.type != CXRefTable::InUse) return false;
  m_table.SetEntry(number, entry.field2, entry.field1);
  m_found.FreeObject(number);
  XRefsChanged();
  return true;
}

}  // namespace PDF
