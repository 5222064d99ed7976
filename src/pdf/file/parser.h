// Builds objects from tokens, and reads the parts of a file that hold it together.
//
// The parse operations start at the scanner's current token and leave it at the first token behind what they read. Bad
// syntax never throws: it gives null, what was read so far, or a report. Reports carry the number of the object that is
// being read. Within numbered objects, words that mean nothing are passed over.
#pragma once

#include <memory>

#include "bse/error_context.h"
#include "pdf/file/conformance.h"
#include "pdf/file/scanner.h"
#include "pdf/object/object.h"

namespace PDF {

class CFile;
class CIndirectObject;
class CXRefTable;

class CParser : public BSE::CBasicErrorContext {
public:
  explicit CParser(CFile* file);                            // over the file's own input
  CParser(CFile* file, BSE::CBufferedInputStream* stream);  // over any data; the file may be null
  ~CParser() override;

  void OnReport(BSE::IError* error) override;  // adds "Object No."

  virtual CObjectPtr ParseObject();
  virtual CObjectPtr ParseArray();
  virtual CObjectPtr ParseDictionary();
  // The current integer is an object number, `generation` has been read.
  virtual CObjectPtr ParseReference(int64_t generation);
  // Whether an integer may begin a reference; if so, the rest of it is consumed.
  virtual bool IsReference(int64_t& generation);

  // Reads the object from its position in the file. Null when there is none with its number there.
  CIndirectObject* ParseIndirectObject(CIndirectObject* object);
  // The dictionary of whatever object comes next, without the data of a stream; null when there is none.
  CObjectPtr ParseNextDictionary();
  // Reads the value of an object of an object stream from `offset` of the parser's data.
  CIndirectObject* ParseObjectAt(CIndirectObject* object, int64_t offset);

  // Positions count from the file's header.
  bool SeekToOffset(int64_t offset);
  int64_t GetPosition() const;
  CScanner& GetScanner() { return *m_scanner; }
  CFile* GetFile() const { return m_file; }

  // The frame of a file. Offsets count from its header.
  bool ReadHeader(bool fdf = false);
  bool ReadStartXRef(int64_t& offset);
  CObjectPtr ReadTrailer(int64_t offset);
  CObjectPtr ParseTrailerDictionary();
  // The table of a hybrid file lists as free what its stream, read before, has placed: those entries stay.
  bool ReadXRefTable(int64_t offset, CXRefTable& table, bool hybrid, bool& severalSubsections);
  bool ReadXRefStream(const CObjectPtr& stream, CXRefTable& table);

  // Where a signature dictionary holds the two values that are filled in last.
  bool LocateSignatureRanges(const CObjectPtr& signature, const CObjectPtr& byteRange);

protected:
  void Warn(unsigned code);  // or an error; with the current object number

private:
  // What belongs to the object that is being read. Reading one may need another, so it is put aside for that time.
  struct SContext {
    int number = 0, generation = 0;
    bool isEncrypted = false;  // its strings are; not so in trailers and object streams
    int depth = 0;             // of arrays and dictionaries
    int values = 0;            // read within them
    int64_t bytes = 0;         // of memory that they take
    int64_t roomUpTo = 0;      // known to be there
  };
  class CContextScope;

  CObjectPtr ParseString();
  CObjectPtr FindReferenced(int number, int generation);
  bool SkipStrayToken();
  CObjectPtr SkipNested();
  void TakeRoom(size_t bytes);
  void CountWork(int64_t begin) const;
  void CheckName();

  bool PositionAtHeader(int64_t position);
  bool ReadObjectHeader(int64_t& number, int64_t& generation);
  bool TakeIdentity(CIndirectObject* object, int64_t number, int64_t generation);
  CObjectPtr ParseValue();
  CObjectPtr ReadStreamData(CIndirectObject* object, const CObjectPtr& dictionary);
  bool SeekStreamEnd(int64_t begin, int64_t length);
  void CheckObjectEnd(const CObjectPtr& value, bool isStream);

  void ReadRevisionEnd();
  bool ReadXRefSubsections(CXRefTable& table, bool hybrid, bool& severalSubsections);
  bool ReadXRefEntry(CXRefTable& table, int64_t number, bool hybrid);
  bool ReadXRefTokens(CXRefTable& table, bool hybrid);

  bool IsPdfA() const { return m_scanner->IsPdfA(); }
  void WarnPdfA(bool isRight, unsigned code) {
    if (IsPdfA() && !isRight) Warn(code);
  }

  CFile* m_file;
  CConformance m_conformance;
  std::unique_ptr<CScanner> m_scanner;
  SContext m_context;
};

}  // namespace PDF
