/*
 * Writes a PDF file in revisions, either from the start or appended to an existing file. Objects
 * and streams pass through Write, which starts the output on first use, refuses work while a
 * stream is open and remembers a failure. WriteChanges completes a revision with the remaining
 * objects, object streams, cross references and trailer. Close does this a last time and then
 * delivers the result, linearized or copied, or cuts the file back to the last complete revision
 * if writing failed. Signatures are patched in place by a generator of their own.
 */
#include "pdf/write/file_writer.h"

#include <algorithm>

#include "bse/file/file_stream.h"
#include "bse/limits.h"
#include "bse/shield.h"
#include "bse/system/trace.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/object_search.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/make.h"

namespace PDF {

constexpr std::pair FirstWithObjectStreams(1, 5);

CFileWriter::CFileWriter(CFile& file) : m_file(file), m_isNewFile(!file.IsOpen()) {
  if (m_isNewFile) return;
  m_completeLength = file.GetInputStream()->GetLength();
  // A sound file is continued by a section that points back to its last one. A damaged one gets no
  // such link, and Write refuses all work if the search left streams unread.
  if (file.m_damage == CFile::Sound)
    m_previousSection = file.m_startXRef;
  else
    m_canUpdate = !file.m_found->hasUnreadStreams;
  // Numbers below "Size" may be referred to even though nothing has them.
  const int64_t stated = file.GetTrailer()["Size"]->GetIntegerValue();
  if (stated > 0 && stated <= CXRefTable::MaxNumber / 2) m_firstNewNumber = static_cast<int>(stated);
}

CFileWriter::~CFileWriter() = default;

// Every way into the output leads through here.
template <class Work>
bool CFileWriter::Write(Work work) {
  if (!m_canUpdate) m_hasFailed = true;
  // An open stream bars other output, which would end up in the middle of its data.
  if (m_hasFailed || m_openStream || !m_file.CanDecrypt()) return false;
  const BSE::CNesting level(m_depth);
  try {
    Start();
    // Work may call Write again; the outermost call, at depth 1, does the flushing.
    if (!work() || (m_depth == 1 && !m_generator->Flush())) m_hasFailed = true;
  } catch (...) {
    m_hasFailed = true;
    throw;
  }
  return !m_hasFailed;
}

void CFileWriter::Start() {
  if (m_generator) return;
  m_generator = std::make_unique<CGenerator>(&m_file);
  // Kept because the version can still rise after the header is out; FinishRevision compares the
  // two.
  m_headerVersion = m_file.GetVersion();
  if (m_isNewFile)
    WriteHeader(*m_generator);
  else
    m_generator->PrepareAppend();
}

void CFileWriter::WriteHeader(CGenerator& generator) { generator.WriteHeader(); }

void CFileWriter::PrepareReading() {
  // Between calls the output is flushed already; within one, buffered bytes must reach the file
  // before it is read.
  if (m_depth > 0 && m_generator && !m_generator->Flush()) m_hasFailed = true;
}

// Objects.

bool CFileWriter::WriteObject(const CObjectPtr& object, bool withReferences) {
  if (!object) return true;
  if (object->IsIndirect() && (!object->IsDirty() || object->IsLocked())) return true;
  if (object->IsIndirect() && (object->GetFile() != &m_file || object->GetGenNumber() < 0)) return false;
  return Write([&] {
    m_isModified = true;
    // A direct object has no place of its own in the file, so its tree is walked whatever the flag
    // says.
    return withReferences || !object->IsIndirect() ? WriteObjectTree(object) : WriteOne(object);
  });
}

CStreamPtr CFileWriter::BeginStream(const CObjectPtr& object, int64_t length) {
  if (object->GetFile() != &m_file) return nullptr;
  const bool isBegun = Write([&] {
    m_isModified = true;
    return (m_openStream = m_generator->BeginStream(object, length)).has_value();
  });
  return isBegun ? m_openStream->target : nullptr;
}

bool CFileWriter::EndStream() {
  // Emptied first, because Write refuses to work while a stream is open. Without a begun stream
  // the result is false.
  const auto stream = std::exchange(m_openStream, std::nullopt);
  return stream && Write([&] { return m_generator->EndStream(*stream); });
}

// What an object refers to comes before it. Chains of objects are too long for recursion.
bool CFileWriter::WriteObjectTree(const CObjectPtr& root) {
  struct SStep {
    CObjectPtr object;
    std::unique_ptr<CObjectLock> lock = nullptr;  // held while what it refers to is written
  };
  std::vector<SStep> steps;
  auto add = [&](const CObjectPtr& object) {
    const EObjectType type = object->GetType();
    // An object that has no value yet is waiting for one.
    if (type == ObjArray || type == ObjDictionary ||
        (object->IsDirty() && object->GetFile() == &m_file && object->GetGenNumber() >= 0 && object->GetValueObject()))
      steps.push_back({object});
  };
  for (steps.push_back({root}); !steps.empty();) {
    // A numbered object is met twice: first without a lock, when its value goes onto the stack
    // above it, then with the lock, when what it refers to has been dealt with and it is written
    // itself.
    auto [object, lock] = std::move(steps.back());
    steps.pop_back();
    const size_t firstAdded = steps.size();
    if (lock) {
      lock.reset();
      if (!WriteOne(object)) return false;
    } else if (object->GetType() == ObjArray) {
      for (int i = 0; i < object->GetSize(); ++i) add(object[i]);
    } else if (object->GetType() == ObjDictionary) {
      for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i)) add(object->GetValue(i));
    } else if (object->IsDirty() && !object->IsLocked()) {
      add(object->GetValueObject());
      // The lock cuts rings: a reference back to this object finds it locked and passes over it.
      steps.push_back({object, std::make_unique<CObjectLock>(object)});
    }
    // The last step is taken first, so the added ones are turned round: elements A and B come off
    // as A, B, and a value comes off before the object it belongs to.
    std::reverse(steps.begin() + firstAdded, steps.end());
  }
  return true;
}

bool CFileWriter::WriteOne(const CObjectPtr& object) {
  const unsigned group = object->GetObjectStreamGroup();
  if (group >= NoObjectStream || !m_file.HasXRefStream()) return m_generator->WriteIndirectObject(object);
  if (!FitsObjectStream(object)) {
    object->SetObjectStreamGroup(NoObjectStream);
    return m_generator->WriteIndirectObject(object);
  }
  CObjectStream* stream = GetAssembly(group);
  // A full stream is finished at once and its slot emptied, so the next object of the group starts
  // another.
  return stream && stream->AddObject(object) && (!stream->IsFull() || FinishAssembly(m_assemblies[group]));
}

bool CFileWriter::FitsObjectStream(const CObjectPtr& object) const {
  const CObjectPtr value = object->GetValueObject();
  // The places of a signature's values must be places in the file.
  return m_file.GetVersion() >= FirstWithObjectStreams && value && !value->IsIndirect() && !object->GetStreamObject() &&
         object->GetGenNumber() == 0 && !object->Equals(m_file.GetEncrypt()) &&
         !(value->IsDictionary() && value["ByteRange"]);
}

CObjectStream* CFileWriter::GetAssembly(unsigned group) {
  CObjectStream*& stream = m_assemblies[group];
  if (!stream) stream = m_file.GetObjectStream(m_file.CreateObject()->GetObjNumber());
  return stream;
}

bool CFileWriter::FinishAssembly(CObjectStream*& stream) {
  return !stream || std::exchange(stream, nullptr)->Flush(m_savedBytes);
}

// Revisions.

bool CFileWriter::WriteChanges() {
  // With nothing to write, no output is started and no empty revision is added.
  if (!m_isModified && (m_ignoresUnwritten || m_file.GetXRefTable().GetDirtyObjects().empty())) return !m_hasFailed;
  return Write([this] { return FinishRevision(); });
}

bool CFileWriter::FinishRevision() {
  // The header is out and cannot follow: with 1.4 there and 1.7 now, the catalog has to state the
  // version. This comes before the flush below, so that the changed catalog is still written.
  if (m_isNewFile && m_file.GetVersion() > m_headerVersion) m_file.StateVersionInCatalog();
  m_headerVersion = m_file.GetVersion();
  std::vector<CObjectPtr> locked;
  // The order matters: both steps may still add to open object streams, and these must be finished
  // before the cross references record where everything is.
  if (!m_generator->FlushUnwrittenObjects(m_file.GetXRefTable()) || !WriteLockedObjects(locked)) return false;
  for (CObjectStream*& stream : m_assemblies)
    if (!FinishAssembly(stream)) return false;
  BSE::Trace("I", "PDF File", "Saved bytes in object streams: %d", static_cast<int>(m_savedBytes));
  if (!WriteSection(*m_generator) || !m_generator->Flush()) return false;

  // Positions count from the header, lengths from the start of the file: with 20 bytes before the
  // header, position 10000 is length 10020.
  m_completeLength = m_generator->GetPosition() + m_file.GetHeaderOffset();
  m_file.m_revisionEnds.push_back(m_completeLength);
  m_isModified = false;
  for (const CObjectPtr& object : locked) object->SetDirty(true);  // whoever locked them is still at work on them
  return true;
}

// Others refer to them, so the file would not be whole without them.
bool CFileWriter::WriteLockedObjects(std::vector<CObjectPtr>& written) {
  written = m_file.GetXRefTable().GetDirtyObjects();
  // Object streams that are still being filled are left out here; FinishAssembly writes them
  // afterwards.
  std::erase_if(written, [this](const CObjectPtr& object) {
    return std::ranges::any_of(m_assemblies, [&](const CObjectStream* stream) {
      return stream && stream->GetObjNumber() == object->GetObjNumber();
    });
  });
  return std::ranges::all_of(written, [this](const CObjectPtr& object) {
    int locks = 0;
    // The locks are counted and put back: an object locked twice is unlocked twice, written, and
    // locked twice again.
    for (; object->IsLocked(); ++locks) object->Unlock();
    const bool isWritten = WriteOne(object);
    while (locks-- > 0) object->Lock();
    return isWritten;
  });
}

CObjectPtr CFileWriter::MakeTrailer() {
  // The key of an encrypted file hangs on its identifier, even on an empty one.
  if (m_file.m_id[0].IsEmpty()) m_file.EnsureID();
  const CObjectPtr& info = m_file.GetInfo();
  return MakeDictionary({{"Size", MakeInteger(m_file.GetObjectCount())},
                         {"Prev", m_previousSection ? MakeInteger(m_previousSection) : nullptr},
                         {"Root", m_file.GetRoot()},
                         {"Encrypt", m_file.GetEncrypt()},
                         {"Info", info->IsDictionary() ? info : nullptr},
                         {"ID", MakeArray({MakeString(m_file.m_id[0]), MakeString(m_file.m_id[1])})}});
}

bool CFileWriter::ChoosesXRefStream(int64_t position) const {
  // A file keeps to cross-reference streams once it has one. A table is used otherwise, unless a
  // file without any section yet may start with a stream or the entries do not fit a table.
  if (m_file.GetXRefKind() == CFile::XRefStream) return true;
  if (m_file.GetXRefKind() == CFile::XRefNone && m_file.HasXRefStream() &&
      m_file.GetVersion() >= FirstWithObjectStreams)
    return true;
  if (position > CGenerator::LargestTablePosition)
    BSE::Trace("E", "PDF File", "Forced to use cross-reference stream because of file size.");
  return !CGenerator::FitsXRefTable(position, m_file.GetXRefTable(), GetSectionStart());
}

int64_t CFileWriter::GetSectionStart() const {
  // Takes off the header offset that FinishRevision added, to get a position again. Without a
  // previous section the new one starts from 0 and covers the whole file.
  return m_previousSection ? m_completeLength - m_file.GetHeaderOffset() : 0;
}

bool CFileWriter::WriteSection(CGenerator& generator) {
  CXRefTable& table = m_file.GetXRefTable();
  const int64_t position = generator.GetPosition();
  const CObjectPtr trailer = MakeTrailer();
  if (ChoosesXRefStream(position)) {
    const int64_t length = generator.WriteXRefStream(position, table, GetSectionStart(), trailer);
    if (length < 0) return false;
    // The cross-reference stream was given the trailer's entries, so none are passed here.
    generator.WriteTrailer(nullptr, position);
    constexpr int64_t SavedPerEntry = 19;
    // For example, 100 entries, 2 object streams and a section of 500 bytes add 19 * 98 - 500 =
    // 1362.
    m_savedBytes += SavedPerEntry * (table.GetSize() - std::ssize(m_file.m_objectStreams)) - length;
    m_file.m_xrefKind = CFile::XRefStream;
  } else {
    generator.WriteXRefTable(position, table, GetSectionStart());
    generator.WriteTrailer(trailer, position);
    if (m_file.m_xrefKind == CFile::XRefNone) m_file.m_xrefKind = CFile::XRefTable;
  }
  m_previousSection = m_file.m_startXRef = position;
  return !generator.HadStrayReference();
}

// Signatures.

template <class Patch>
bool CFileWriter::Overwrite(Patch patch) {
  if (m_hasFailed) return false;
  CGenerator own(&m_file);  // no update is begun for this
  const bool isPatched = patch(own) && own.Flush();
  // The parser's window may still hold the bytes from before the patch.
  m_file.m_parser->GetScanner().GetStream()->DropWindow();
  return isPatched;
}

bool CFileWriter::UpdateSignatureContents(const CObjectPtr& object) {
  auto* contents = dynamic_cast<CContentsObject*>(GetDirect(object).Get());
  return contents && Overwrite([&](CGenerator& generator) { return generator.UpdateSignature(*contents); });
}

bool CFileWriter::UpdateByteRange(const CObjectPtr& object) {
  auto* range = dynamic_cast<CByteRangeObject*>(GetDirect(object).Get());
  return range && Overwrite([&](CGenerator& generator) { return generator.UpdateByteRange(*range); });
}

// Closing.

bool CFileWriter::Close(const SLinearizationOptions& linearization) {
  const auto write = [this] { return WriteChanges() && m_file.GetOutputStream()->Finish(); };
  if (BSE::ShieldAndReport(&m_file, false, write)) return Deliver(linearization);
  TakeBack();
  return false;
}

// Readers look for the cross references at the very end.
void CFileWriter::TakeBack() {
  // Either no output was begun, or there is no complete revision to go back to.
  if (!m_generator || m_completeLength <= 0) return;
  m_generator.reset();
  if (auto* file = dynamic_cast<BSE::CFileStream*>(m_file.GetOutputStream())) (void)file->Truncate(m_completeLength);
}

bool CFileWriter::Deliver(const SLinearizationOptions& linearization) {
  // A file to which nothing was written is not linearized, but is still copied to a destination.
  const ELinearized outcome =
      IsStarted() ? LinearizeSavedFile(m_file, linearization, m_destination.Get(), m_previousSection, m_savedBytes)
                  : ELinearized::Unsuitable;
  if (outcome == ELinearized::CannotCreate) return false;
  BSE::IStream* saved = m_file.GetOutputStream();
  auto copySaved = [&] { return saved->Rewind() && m_destination->CopyFrom(saved, BSE::CopyAll); };
  // Linearizing fills the destination itself; after other outcomes the saved file is copied into
  // it.
  if (m_destination && !((outcome == ELinearized::Done || copySaved()) && m_destination->Finish())) {
    m_file.ReportCode(Code::CannotCreate);
    return false;
  }
  // The remaining outcomes count as failures, even though a destination has its plain copy by
  // then.
  return outcome == ELinearized::Done || outcome == ELinearized::Unsuitable;
}

}  // namespace PDF
