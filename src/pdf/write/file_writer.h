// Saves one file: a new one, or updates behind the bytes of one that was opened. Decides when objects are written,
// which of them go into object streams, and what form the cross references take; the generator writes the bytes.
//
// After one failure all else fails too, and closing takes back what was appended since the file was last complete.
#pragma once

#include <array>

#include "pdf/write/generator.h"
#include "pdf/write/linearization.h"

namespace PDF {

class CObjectStream;

class CFileWriter {
public:
  // Into the file's output stream. A file that is not open yet is a new one.
  explicit CFileWriter(CFile& file);
  virtual ~CFileWriter();

  // For a new file that is put together in memory: where it goes when it is closed.
  void SetDestination(BSE::IStream* destination) { m_destination = destination; }
  bool IsNewFile() const { return m_isNewFile; }
  bool IsStarted() const { return m_generator != nullptr; }  // the header is out, or the update has begun
  bool IsModified() const { return m_isModified; }           // objects were written that no section lists yet
  int GetFirstNewNumber() const { return m_firstNewNumber; }

  [[nodiscard]] bool WriteObject(const CObjectPtr& object, bool withReferences);
  CStreamPtr BeginStream(const CObjectPtr& object, int64_t length);
  [[nodiscard]] bool EndStream();
  [[nodiscard]] bool WriteChanges();
  // Changes in memory no longer are a reason to write, unless objects have been written already.
  void IgnoreUnwrittenChanges() { m_ignoresUnwritten = true; }
  bool UpdateSignatureContents(const CObjectPtr& contents);
  bool UpdateByteRange(const CObjectPtr& range);
  void PrepareReading();  // what has been written can be read back afterwards
  [[nodiscard]] bool Close(const SLinearizationOptions& linearization);

protected:
  // For files of another kind.
  virtual void WriteHeader(CGenerator& generator);
  virtual bool WriteSection(CGenerator& generator);  // cross references and trailer

  CFile& m_file;

private:
  template <class Work>
  bool Write(Work work);
  void Start();
  bool WriteObjectTree(const CObjectPtr& root);
  bool WriteOne(const CObjectPtr& object);
  bool FitsObjectStream(const CObjectPtr& object) const;
  CObjectStream* GetAssembly(unsigned group);
  bool FinishAssembly(CObjectStream*& stream);
  bool WriteLockedObjects(std::vector<CObjectPtr>& written);
  bool FinishRevision();
  CObjectPtr MakeTrailer();
  bool ChoosesXRefStream(int64_t position) const;
  int64_t GetSectionStart() const;
  template <class Patch>
  bool Overwrite(Patch patch);
  void TakeBack();
  bool Deliver(const SLinearizationOptions& linearization);

  std::unique_ptr<CGenerator> m_generator;
  std::optional<CGenerator::SOpenStream> m_openStream;
  CStreamPtr m_destination;
  std::array<CObjectStream*, NoObjectStream> m_assemblies{};  // by group; the file owns them
  const bool m_isNewFile;
  int m_firstNewNumber = 1;
  std::pair<int, int> m_headerVersion;
  int64_t m_completeLength = 0;   // of the output when it last was a whole file; 0 when it never was
  int64_t m_previousSection = 0;  // 0: the next section lists all objects
  bool m_canUpdate = true;        // false: that section would lose objects which only other readers find
  int64_t m_savedBytes = 0;       // by object streams and cross-reference streams
  int m_depth = 0;                // of calls to Write
  bool m_isModified = false, m_ignoresUnwritten = false, m_hasFailed = false;
};

}  // namespace PDF
