// One PDF file: its cross references, its trailer, and the objects read from it.
//
// Opening reads the cross references only; objects come when they are asked for. A damaged file is searched from end to
// end, once. The class is written in one source file for each of its duties: file_open, file_repair, file_load,
// file_save, file_copies.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "bse/error_context.h"
#include "bse/event.h"
#include "pdf/file/conformance.h"
#include "pdf/file/copy_registry.h"
#include "pdf/file/cross_reference_table.h"
#include "pdf/object/file_link.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

class CDocument;
class CFile;
class CFileWriter;
class CIndirectObject;
class CObjectStream;
class CParser;
class CSecurityHandler;
struct SFoundObjects;

class CFileEventListener : public BSE::CEventListener<CFileEventListener> {
public:
  virtual void OnLoadObject(CFile* file, int number, int generation) {}
  virtual void OnXRefChanged(CFile* file) {}
};

class CFile : public BSE::CBasicErrorContext, public BSE::CEventCaller<CFileEventListener> {
public:
  explicit CFile(BSE::IErrorContext* parent = nullptr);
  ~CFile() override;

  // Opening. With keepSource the file reads from a duplicate of the stream, so that an update can be appended later.
  virtual bool Open(BSE::IStream* stream, bool keepSource = false);
  // A new file, from where the output stands. An empty `id` makes one up. Unless it is to be written directly, a file
  // for anything but a file on disk is put together in memory, and reaches the output when it is closed.
  virtual bool Create(BSE::IStream* output, const CString& id = {}, bool writeDirectly = false,
                      bool useXRefStreams = false);
  // Saves a file that can be written, and lets go of everything; objects that are still held become empty. When saving
  // fails, a file on disk is cut back to what it was after opening or the last WriteChanges.
  virtual bool Close();
  // True for a file that is not encrypted. Tries the password as the user's and as the owner's.
  bool Authenticate(const CTextString& password);
  bool IsOpen() const { return m_isOpen; }  // read from an input; not so a new file

  // Saving, for a file that was created or that keeps its source. After one failure everything fails.
  // Writes a changed object now; locked ones wait. See CObject::Flush.
  bool WriteObject(const CObjectPtr& object, bool withReferences);
  // Writes a dictionary now, and answers the stream that takes its data, as they are to be stored, straight into the
  // file. Nothing else can be written until EndStream. The length may be -1, unknown.
  CStreamPtr BeginStream(const CObjectPtr& object, int64_t length);
  [[nodiscard]] bool EndStream();
  // Writes all that was changed, the cross references and the trailer. What is changed later makes an update.
  [[nodiscard]] bool WriteChanges();
  bool IsModified() const;  // whether objects were written since
  // Reading mends objects too. After this, changes in memory are saved only along with objects that were written.
  void IgnoreUnwrittenChanges();
  // Encrypts a new file of which nothing has been written yet; false for any other.
  bool SetSecurityHandler(std::unique_ptr<CSecurityHandler> handler);
  // For the next Close. automatic: not where the file would grow much, and not from PDF 2.0 on.
  void SetLinearizationOptions(bool linearize, bool automatic = false) {
    m_linearizes = linearize;
    m_linearizesAutomatically = automatic;
  }
  bool IsLinearizing() const { return m_linearizes; }
  // Fill in the placeholders of a signature after WriteChanges. False when one is too small or has not been written.
  bool UpdateSignatureContents(const CObjectPtr& contents);
  bool UpdateByteRange(const CObjectPtr& range);

  // Asked for before opening when the file is to be checked against a version or PDF/A level; validate adds more
  // checks.
  void SetConformance(int code, bool validate);
  CConformance& GetConformance() { return m_conformance; }
  const CConformance& GetConformance() const { return m_conformance; }
  bool IsValidating() const { return m_isValidating; }

  // The version is the higher one of header and catalog.
  int GetMajorVersion() const { return m_major; }
  int GetMinorVersion() const { return m_minor; }
  std::pair<int, int> GetVersion() const { return {m_major, m_minor}; }
  bool UpgradeVersion(int major, int minor);

  const CObjectPtr& GetTrailer() const { return m_trailer; }  // the newest one that was read
  const CObjectPtr& GetRoot() const { return m_root; }
  const CObjectPtr& GetEncrypt() const { return m_encrypt; }
  const CObjectPtr& GetInfo() const { return m_info; }
  const CObjectPtr& GetLinearizationDictionary() const { return m_linearization; }
  void SetRoot(const CObjectPtr& root) { m_root = root; }
  void SetInfo(const CObjectPtr& info) { m_info = info; }
  CSecurityHandler* GetSecurityHandler() const { return m_securityHandler.get(); }

  // Objects. Null for a number that is free or missing.
  CObjectPtr GetObject(int number, int generation = 0);
  // Number 0 makes a new object; another one gives the object of that number, made if need be. In a file that is only
  // read, new objects get numbers above CXRefTable::MaxNumber, far beyond GetObjectCount.
  CObjectPtr CreateObject(int number = 0, int generation = 0, unsigned group = NoObjectStream);
  // "/Pages/Kids[0]/MediaBox" from the catalog or another object.
  CObjectPtr GetObjectByPath(const CObjectPtr& start, const char* path);
  int GetObjectCount() const { return m_table.GetSize(); }
  CXRefTable& GetXRefTable() { return m_table; }
  std::vector<CObjectStream*> LoadAllObjectStreams();  // by their numbers; the file owns them

  // Copying between files: each object of the source has one copy here. Either file may be closed first.
  bool RegisterSourceFile(CFile* source);
  bool RegisterTargetFile(CFile* target);
  void UnregisterSourceFile(CFile* source);
  void UnregisterTargetFile(CFile* target);
  int GetSourceIndex(const CFile* source) const;                                       // -1 when it is not registered
  void SetCopiedObjectNumber(const CFile* source, int sourceNumber, unsigned number);  // 0: it has no copy
  void SetCopiedObjectNumber(const CObjectPtr& source, unsigned number);
  CObjectPtr GetCopiedObject(const CFile* source, int sourceNumber);
  CObjectPtr GetOrCreateCopiedObject(const CFile* source, int sourceNumber, bool& created,
                                     unsigned group = NoObjectStream);
  // The copy of a numbered object, whose file it registers. For any other object, and for null, a new one.
  CObjectPtr GetOrCreateCopyOf(const CObjectPtr& source);

  const char* GetFileName() const;  // null when neither the file nor its stream has one
  void SetFileName(const char* name);
  void EnsureID();                        // replaces one that is too short, unless the key of the file hangs on it
  const std::array<CString, 2>& GetID();  // ensured
  const CString& GetStoredID() const { return m_id[0]; }
  uint64_t GetIDHash();

  // Earlier states of a file that was changed by appending; 0 is the oldest.
  int GetRevisionCount() const { return static_cast<int>(m_revisionEnds.size()); }
  int64_t GetRevisionEnd(int index) const;  // -1 outside the list
  void SetRevisionEnd(int index, int64_t end) { m_revisionEnds.at(index) = end; }
  CStreamPtr GetRevisionStream(int index) const;

  CDocument* GetDocument() const { return m_document; }
  void SetDocument(CDocument* document) { m_document = document; }
  BSE::IStream* GetInputStream() const { return m_input; }
  BSE::IStream* GetOutputStream() const { return m_source; }  // null for a file that is only read
  bool GetInputStreamProperty() const;                        // whether the input can be used
  bool KeepsSource() const { return m_source; }
  int64_t GetHeaderOffset() const { return m_headerOffset; }
  enum EXRefKind { XRefNone, XRefTable, XRefStream, XRefHybrid };
  EXRefKind GetXRefKind() const { return m_xrefKind; }
  bool HasXRefStream() const { return m_hasXRefStream; }  // as its newest section, or as asked for in Create
  bool HasBinaryComment() const { return m_hasBinaryComment; }
  bool HasSeveralSubsections() const { return m_hasSeveralSubsections; }  // in the table that was written first
  bool WasRepaired() const { return m_found != nullptr; }                 // whether it had to be searched
  CFileLink* GetLink() {  // made for the first object, since closing must not fail for want of memory
    if (!m_link) m_link = new CFileLink(this);
    return m_link;
  }

  void OnReport(BSE::IError* error) override;  // adds "File"
  bool TakesAllMessages();                     // the least of them are only made when somebody wants them

protected:
  // For files of another kind.
  bool SetInputStream(BSE::IStream* stream, bool duplicate);
  void ReportCode(unsigned code, int objectNumber = 0);
  bool RecoverXRefTable(bool keep);
  virtual bool IsUsableRoot(const CObjectPtr& root) const;
  virtual std::unique_ptr<CFileWriter> CreateWriter();
  void BeginUpdate();

  std::unique_ptr<CParser> m_parser;
  bool m_isOpen = false;

private:
  friend class CFileWriter;
  friend class CIndirectObject;
  friend class CParser;
  friend class CObjectStream;

  struct SSection;

  // file_open
  bool ReadCrossReferences();
  void ProbeLinearization();
  bool WalkSections(std::vector<SSection>& sections);
  bool IsPlausibleTrailer(const CObjectPtr& trailer) const;
  void NoteXRefKind(bool isStream, bool isHybrid);
  void TakeTrailer(const CObjectPtr& trailer);
  void TakeID(const CObjectPtr& trailer);
  void TakeIDs(const std::vector<SSection>& sections);
  bool ReadSections(const std::vector<SSection>& sections);
  void ValidateXRefStream(const SSection& section, std::span<const SSection> newer);
  bool CheckPassword(const CTextString& password);
  bool CanDecrypt() const;  // or needs not
  void UpdateVersion();

  // file_repair
  SFoundObjects& GetFoundObjects();
  void CompleteXRefTable();
  bool RecoverObject(int number);
  bool AdoptFoundObject(int number);
  void AdoptFoundObjects();
  CObjectPtr ReadFoundStream(int number, const char* type);
  void IndexObjectStreams();
  std::vector<CObjectPtr> ReadFoundTrailers();
  bool ChooseRoot(const std::vector<CObjectPtr>& named);
  CObjectPtr FindCatalog();

  // file_load
  bool LoadObject(CIndirectObject* object);
  bool ReadObject(CIndirectObject* object);
  CObjectStream* GetObjectStream(int number);
  void UseObjectStream(CObjectStream* stream);
  void ReleaseLater(CObjectPtr&& value);
  void XRefsChanged();

  // file_save
  bool IsNewFile() const;
  void StateVersionInCatalog();

  int GetNextNumber() const;

  CStreamPtr m_input, m_source;  // a file that can be written is read from a duplicate of its source
  std::unique_ptr<CFileWriter> m_writer;
  bool m_linearizes = false, m_linearizesAutomatically = false;
  BSE::CObjectPtr<CFileLink> m_link;
  CDocument* m_document = nullptr;

  CXRefTable m_table;
  std::unique_ptr<SFoundObjects> m_found;                     // null until the file has been searched
  enum EDamage { Sound, Damaged, Rebuilt } m_damage = Sound;  // of the cross references as a whole
  CObjectPtr m_trailer, m_root, m_encrypt, m_info, m_linearization;
  std::array<CString, 2> m_id;
  std::unique_ptr<CSecurityHandler> m_securityHandler;
  CConformance m_conformance;
  bool m_isValidating = false;

  int64_t m_headerOffset = 0;  // positions in the file count from here
  int64_t m_startXRef = 0;
  int m_major = 1, m_minor = 4;
  EXRefKind m_xrefKind = XRefNone;
  std::vector<int64_t> m_revisionEnds;
  bool m_hasBinaryComment = true;
  bool m_hasSeveralSubsections = false;
  bool m_hasXRefStream = false;
  bool m_isReadingSections = false;  // entries that are missing may still come
  unsigned m_xrefState = 1;          // changes with the cross references, so that failed objects are tried again

  // Object streams by number, the last ones used first; only those few keep their decoded data.
  std::unordered_map<int, std::unique_ptr<CObjectStream>> m_objectStreams;
  std::vector<CObjectStream*> m_recentStreams;

  // Values on their way out. Releasing one may release the next, so long chains are taken apart in a loop.
  std::vector<CObjectPtr> m_releases;
  bool m_isReleasing = false;
  int m_referenceDepth = 0;     // references to references that are being followed
  int m_loadDepth = 0;          // objects that are being read because others need them
  int64_t m_bytesInMemory = 0;  // of values that were read, and of object streams

  CCopyRegistry m_copies;
  std::string m_fileName;
};

// The document that a numbered object belongs to; null for a direct object and for a file without one.
CDocument* GetDocument(const CObjectPtr& object);
// The document of the file which a link leads to; null without a link, and once the file is closed.
CDocument* GetLinkedDocument(const CFileLink* link);

}  // namespace PDF
