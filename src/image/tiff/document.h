// A TIFF file, opened for reading or created for writing. Its pages are the directories of the chain that starts in the
// header.
//
// Writing: CreatePage, describe the page, give it its data and Save it; then the next. The file is little-endian, and
// complete after each page that was saved.
#pragma once

#include <unordered_set>
#include <vector>

#include "image/tiff/dictionary.h"

namespace TIFF {

class CPage;

class CDocument : public BSE::CObject {
public:
  enum EMode { ForReading, ForWriting };

  // The stream must be seekable. The context may be null and must outlive the document and its pages.
  CDocument(BSE::IStream* stream, BSE::IErrorContext* errorContext, EMode mode);

  // Reads byte order and magic number from the input's position, and sets its byte order.
  static bool ReadSignature(CInput& input);

  bool IsValid() const override;

  // The chain ends before a directory that is damaged or was met before.
  virtual unsigned GetPageCount();
  // From 1; null when there is no such page or it can't be read. Pages keep their document alive.
  virtual BSE::CObjectPtr<CPage> GetPage(unsigned number);

  virtual BSE::CObjectPtr<CPage> CreatePage();
  // Links the directory that has just been written. False also when the file has outgrown its 32-bit offsets.
  bool UpdateIFDOffset(int64_t offset);

  CInput* GetInput() const { return m_input; }     // null when writing
  COutput* GetOutput() const { return m_output; }  // null when reading
  BSE::IErrorContext* GetErrorContext() const { return m_errorContext; }

private:
  void FollowChain(size_t pages);

  BSE::CObjectPtr<CInput> m_input;
  BSE::CObjectPtr<COutput> m_output;
  BSE::IErrorContext* m_errorContext;
  std::vector<int64_t> m_pages;  // offsets of the directories found or written so far
  std::unordered_set<int64_t> m_seen;
  int64_t m_nextPage = 0;  // reading: where the chain goes on, 0 at its end
  int64_t m_link = 0;      // writing: the field that is to point to the next directory
};

}  // namespace TIFF
