// A PDF file of the older object library, open either for reading objects or for writing them token by token. Failures
// are false, 0 or null, and leave a code in GetError. One thread at a time.
#pragma once

#include "linearizer/core/io.h"
#include "linearizer/core/numbering.h"
#include "linearizer/core/security.h"
#include "linearizer/core/tree_walk.h"
#include "linearizer/core/xref.h"

class PDInput;

// A value, or that of the object which it refers to, kept alive. Of no kind when that cannot be read.
class PDResolved {
public:
  PDResolved(const PDValue& value, PDObjPtr owner) : m_value(&value), m_owner(std::move(owner)) {}
  const PDValue& operator*() const { return *m_value; }
  const PDValue* operator->() const { return m_value; }

private:
  const PDValue* m_value;
  PDObjPtr m_owner;
};

class PDFile {
public:
  enum Mode { Closed, Reading, Writing };
  enum Option { ReadIntoMemory = 1, SkipStreamData = 2 };
  // Codes below these are the system's error numbers.
  enum Error {
    NoHeader = 1001,
    BadCrossReference,
    NoStartXref,
    InputUnreadable,
    OutOfRange,
    ObjectUnreadable,
    WrittenTwice,
    WrongState,
    BadArgument,
    BadPageTree,
    NoLength,
    UnsupportedVersion = 1020,
  };

  PDFile();
  PDFile(const PDFile&) = delete;
  PDFile& operator=(const PDFile&) = delete;
  virtual ~PDFile();  // writes nothing

  // Opening and closing. A wrong password does not stop an open: see IsEncrypting. Borrowed bytes and channels must
  // outlive the file, which closes a channel with itself.
  bool OpenFile(const char* name, int options = 0, const PDString& password = {});
  bool OpenFromMemory(const void* borrowed, int64_t length, const PDString& password = {});
  bool OpenFromMemory(PDString bytes, const PDString& password = {});
  bool OpenFrom(PDFIO& channel, int options = 0, const PDString& password = {});
  bool OpenForWriting(const char* name);
  void OpenForWritingToMemory();  // see GetMemory
  void OpenForWritingTo(PDFIO& channel);
  // Writes what is missing of an output. True when the close itself met no error; earlier ones stay in GetError.
  bool Close();

  Mode GetMode() const { return m_mode; }
  int GetError() const { return m_error; }
  void SetError(int code) { m_error = code; }
  bool Fail(int code);  // sets it and answers false
  void RecordIOError();
  int GetSerial() const { return m_serial; }  // another for each open in the process
  virtual int GetFileKind() const { return 1; }
  const PDString& GetFileName() const { return m_fileName; }
  const PDString& GetVersion() const { return m_version; }
  const PDString& GetID(int part) const { return m_id[part != 0]; }
  int64_t GetRootNumber() const { return m_root; }
  int64_t GetInfoNumber() const { return m_info; }
  int64_t GetEncryptNumber() const { return m_encrypt; }
  int64_t GetPagesNumber() const { return m_pagesRoot; }
  // Of an input a copy of its catalog; of an output the entries that its catalog will have besides its own.
  PDValue* GetCatalogValue() const { return m_catalog.get(); }

  // Bytes. The positions of an input count from its header.
  virtual bool Write(const char* bytes, int64_t count);
  int64_t Read(char* buffer, int64_t count);
  PDString ReadAt(int64_t position, int64_t count);  // fewer where the file ends
  std::string_view PeekAt(int64_t position);  // some bytes from there on, none at the end; valid until the next call
  int64_t Tell() const;
  bool Seek(int64_t position);
  bool AtEnd() const { return !m_io || m_io->AtEnd(); }
  int64_t GetLength() const { return m_length; }  // of an input
  // All bytes of a file in memory, else none. Those of an output stay after Close, until the next open.
  std::string_view GetMemory() const;
  // While it is on, writes only advance the position; then that goes back.
  void SetCountingOnly(bool isOn);
  bool IsCountingOnly() const { return m_isCountingOnly; }

  // Reading objects.
  virtual int64_t GetObjectCount() const { return m_objectCount; }
  bool HasObject(int64_t number) const { return m_xref.Has(number); }  // by the cross references
  bool SkipsStreamData() const { return m_skipsStreamData; }
  PDObjPtr ReadObjectValue(int64_t number);
  PDResolved Resolve(const PDValue& value);
  // An object of the class that this file uses. A value that is given counts as read from the file, and is decrypted.
  virtual PDObjPtr NewObject(PDObjKind kind, PDValuePtr value, int64_t number, int generation);
  bool SeekToObject(int64_t number);
  bool ReadFromObjectStream(int64_t number, PDObj& object);
  std::shared_ptr<const PDOSObj> GetObjectStream(int64_t number);  // that holds this object; null for none
  static PDString ReadLine(PDInput& input);
  static PDString ReadWord(PDInput& input);

  // Pages, by an index from 0. The page list fills as pages are counted, scanned or added.
  virtual int64_t GetPageCount();
  virtual int64_t GetPageObjectNumber(int64_t index);
  int64_t FindPageIndex(int64_t number);  // -1 for none
  bool ScanPageTree();
  void CountPage(int64_t number, int section = 0);
  int64_t GetPageCounter() const { return m_pageCounter; }
  // The numbers that the "Kids" of a node lists; 0 for what is no reference.
  std::vector<int64_t> GetKids(const PDValue& node);

  // The numbers of an output: see PDNumbering. An input maps each number to itself.
  int64_t NewObjectNumber() { return m_numbering.NewNumber(); }
  void ReleaseObjectNumber(int64_t number) { m_numbering.Release(number); }
  int64_t GetNextObjectNumber() const { return m_numbering.GetNext(); }
  int64_t MapObjectNumber(int64_t number, int section = 0);
  bool IsWritten(int64_t number, int section = 0) const;
  int NewSection() { return m_numbering.NewSection(); }
  void FreeSection(int section) { m_numbering.FreeSection(section); }
  void ClearMapEntry(int64_t number, int section) { m_numbering.Forget(number, section); }
  void ResetSection0(int64_t /*highest*/ = 0) { FreeSection(0); }

  // Writing tokens: a blank between two, or a new line before one that would reach column 76.
  bool WriteToken(const char* token);
  bool WriteString(std::string_view token);
  bool WriteLine(std::initializer_list<std::string_view> tokens);  // and a line end
  bool WriteEOL();
  bool WriteInteger(int64_t value);
  bool WriteLongInteger(int64_t value) { return WriteInteger(value); }
  bool WriteReal(float value) { return WriteString(PDString::FromReal(value)); }
  bool WriteReference(int64_t number, int section = 0);
  bool WriteEntry(std::string_view key, int64_t value);  // these two end their line
  bool WriteReferenceEntry(std::string_view key, int64_t number);
  bool WritePageRef(int64_t index);  // the index itself when there is no such page
  // Strings and stream data are encrypted where the file is.
  bool WriteStringValue(const char* text);
  bool WriteStringBytes(PDString bytes, bool hexadecimal = false);
  bool WriteStreamData(std::string_view bytes);

  // Writing values and objects.
  virtual bool WriteValue(const PDValue* value, int section = 0);
  bool WriteDict(const PDAttrDict* table, int section, bool brackets = true);
  bool WriteDictNoSection(const PDAttrDict* table, bool brackets = true) { return WriteDict(table, 0, brackets); }
  bool BeginObject(int64_t number, int section = 0);
  bool WriteEndObj();
  // All that follows the dictionary of a stream. `stored` is its "Length"; while counting, that serves for the data.
  bool EndStreamObject(std::string_view data, int64_t stored, bool encrypts);

  // The structure of an output. AddPage and AllocateParent answer what the page, or tree of pages, names as its parent.
  int64_t AddPage(int64_t number, int section = 0);
  int64_t AllocateParent(int64_t number, int64_t pageCount);
  void AddThread(int64_t number);
  int64_t CreateOutlines(bool useOutlines);

  // Security. An output takes its settings after it is opened and before its first object: permissions, level,
  // passwords, in this order. For an input the setters answer whether the password opens it.
  void SetPermissions(int32_t bits);
  void SetPermissionText(std::string_view text);  // letters of what is forbidden, or "H" and all bits in hexadecimal
  void SetPermission(PDPermission permission, bool isAllowed);
  bool HasPermission(PDPermission permission) const { return m_security.keys.p & static_cast<int>(permission); }
  int32_t& GetPermissions() { return m_security.keys.p; }
  void SetSecurityLevel(int code);  // the key's bits; or up to 4: RC4-40, 5: RC4-128, 6 and 7: AES-128, to 10: AES-256
  bool SetUserPassword(const PDString& password);
  bool SetOwnerPassword(const PDString& password);
  bool SetPassword(const PDString& password);  // either
  int Authenticate(const PDString& password);  // 0: neither, 1: the user's, 2: the owner's
  bool ReadEncryptDict();
  bool ComputeEncryptEntries();
  bool PrepareKeys();

  bool HasEncryptEntry() const { return m_encryptEntry != nullptr; }  // of an input
  bool IsEncrypting() const { return m_security.isEncrypting; }
  const PDSecurity& GetSecurity() const { return m_security; }
  virtual const unsigned char* GetEncryption() const;  // the file's key; null without one
  PDF::CCryptAlgorithm& GetCipher();
  bool EncryptsStream(const PDValue& dictionary) const;
  int64_t GetStoredLength(int64_t length);  // of stream data that goes through WriteStreamData

protected:
  // A page, or a node of the page tree, as its parent sees it.
  struct Kid {
    int64_t number, pageCount;
  };

  // Opening and closing.
  virtual std::unique_ptr<PDFIO> CreateIO() { return std::make_unique<PDF_STDIO>(); }
  virtual void OnTrailer(const PDValue& trailer) {}
  virtual void OnCatalog(const PDValue& catalog) {}
  virtual void BeginWrite();
  virtual void PrepareClose(Mode mode);
  virtual void OnClosed() {}

  // The descent of ScanPageTree. WalkKids guards it with m_descent.
  virtual bool CountPages(int64_t number);
  virtual void WalkKids(PDObj& pages);
  virtual void OnPage(PDObj& page) {}

  // What Close writes, in this order.
  virtual bool WriteEncryptDict();  // once
  virtual bool WriteEncryptEntries();
  virtual bool WriteContents();  // page tree, threads, catalog
  virtual bool WriteCatalogEntries();
  virtual bool WriteXrefAndTrailer();
  // Their parts. The two for nodes answer the pages below.
  bool WriteHeader(std::string_view version);
  std::string_view GetLeastVersion() const;  // that knows the output's encryption
  bool WriteEncryptObject();
  int64_t WriteLeafPagesNode(int64_t parent, int64_t number, int64_t first, int64_t count);
  int64_t WritePagesNode(int64_t parent, int64_t number, std::span<const Kid> kids);
  bool WriteXrefHeader(int64_t first, int64_t count);
  bool WriteXrefEntry(int64_t offset, std::string_view rest);
  bool WriteXrefEntries(int64_t count);  // from number 0 on
  bool WriteTrailerReferences();
  bool EndTrailer(int64_t startXref);

  PDString m_version, m_id[2];
  int64_t m_root = 0, m_info = 0, m_encrypt = 0, m_pagesRoot = 0, m_outlines = 0, m_threads = 0;
  int64_t m_dests = 0;       // the catalog's own number when they stand in it
  int64_t m_namesDests = 0;  // -1 when they stand in "Names"
  PDValuePtr m_catalog;
  PDValue* m_acroForm = nullptr;  // within the catalog
  PDObjPtr m_scratch;             // makes the objects of this file, when it is set
  int64_t m_objectCount = 0;
  PDArr<int64_t> m_pageList;
  int64_t m_pageCounter = 0;
  PDDescent m_descent;
  PDNumberTable<int64_t> m_offsets;  // of the objects written, by their printed numbers
  PDSecurity m_security;
  bool m_acceptsVersion2 = false;

private:
  friend class PDObj;

  void Reset(std::unique_ptr<PDFIO> io);
  bool Open(int options, const PDString& password);
  bool ReadHeader();
  int64_t FindStartXref();
  PDValuePtr ReadXref(int64_t offset);  // all sections; answers the trailer
  void TakeTrailer(const PDValue& trailer);
  bool ReadCatalog();
  void ReadCryptFilters(const PDValue& encrypt);
  bool TryPassword(const PDString& password, bool asOwner);
  int64_t WritePageTree();
  bool WriteThreads();
  bool WriteRaw(std::string_view bytes) { return Write(bytes.data(), bytes.size()); }

  Mode m_mode = Closed;
  int m_error = 0, m_serial = 0;
  PDString m_fileName;
  std::unique_ptr<PDFIO> m_ownedIO;
  PDFIO* m_io = nullptr;

  // Reading.
  int64_t m_headerOffset = 0, m_length = 0;
  std::vector<std::pair<int64_t, PDString>> m_blocks;  // for PeekAt, by their positions; the latest first
  PDXrefTable m_xref;
  std::vector<std::shared_ptr<const PDOSObj>> m_objectStreams;  // the latest first
  PDValuePtr m_encryptEntry;                                    // of the trailer
  int m_nestedReads = 0;
  bool m_skipsStreamData = false;

  // Writing.
  int64_t m_position = 0, m_column = -1;  // -1 before the header
  int64_t m_positionBeforeCounting = 0, m_columnBeforeCounting = 0;
  bool m_isCountingOnly = false;
  PDNumbering m_numbering;
  std::vector<Kid> m_leafRecords;
  std::vector<int64_t> m_leafNumbers, m_threadList;

  PDCryptor m_cryptor{this};  // for the object that is being written
  std::unique_ptr<PDF::CCryptAlgorithm> m_cipher;
};
