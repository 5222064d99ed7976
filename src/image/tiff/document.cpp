/*
 * Keeps the offsets of a file's directories, finding them along the chain when reading and adding
 * to them when writing. Reading checks the header at once but follows the chain just as far as a
 * request needs, and remembers what it found. Writing starts with a header whose link is 0;
 * UpdateIFDOffset then fills in the latest link after each directory and moves on to the one
 * behind it.
 */
#include "image/tiff/document.h"

#include "bse/system/trace.h"
#include "image/tiff/image.h"

namespace TIFF {

namespace {

constexpr int Magic = 42;
constexpr int LinkSize = 4;

}  // namespace

CDocument::CDocument(BSE::IStream* stream, BSE::IErrorContext* errorContext, EMode mode)
    : m_errorContext(errorContext) {
  if (!BSE::IsValidStream(stream)) return;
  if (mode == ForWriting) {
    m_output = dynamic_cast<COutput*>(stream);
    if (!m_output) m_output = new COutput(stream);
    m_output->SetByteOrder(BSE::EByteOrder::LittleEndian);
    m_output->WriteString("II");
    m_output->WriteUInt16(Magic);
    m_link = m_output->Tell();
    m_output->WriteUInt32(0);
  } else if (stream->Rewind()) {
    m_input = new CInput(stream);
    const int64_t first = ReadSignature(*m_input) ? m_input->ReadUInt32() : 0;
    // A bad signature or a first offset outside the file drops the input, which makes the document
    // invalid.
    if (first > 0 && first < m_input->GetLength())
      m_nextPage = first;
    else
      m_input = nullptr;
  }
}

bool CDocument::ReadSignature(CInput& input) {
  const int order = input.GetByte();
  if ((order != 'I' && order != 'M') || input.GetByte() != order) return false;
  input.SetByteOrder(order == 'I' ? BSE::EByteOrder::LittleEndian : BSE::EByteOrder::BigEndian);
  return input.GetUInt16() == Magic;
}

bool CDocument::IsValid() const { return m_input || (m_output && m_output->IsValid()); }

void CDocument::FollowChain(size_t pages) {
  while (m_nextPage != 0 && m_pages.size() < pages) {
    // Cleared before the directory is looked at, so a failure ends the chain for good. A chain 8,
    // 200, 8 gives two pages.
    const int64_t offset = std::exchange(m_nextPage, 0);
    const std::optional<int64_t> next = CDictionary::ReadNextOffset(*m_input, offset);
    if (!next || !m_seen.insert(offset).second) return;
    m_pages.push_back(offset);
    m_nextPage = *next;
  }
}

unsigned CDocument::GetPageCount() {
  FollowChain(SIZE_MAX);
  return m_pages.size();
}

BSE::CObjectPtr<CPage> CDocument::GetPage(unsigned number) {
  // When writing, the next page stays 0, so this doesn't touch the missing input.
  FollowChain(number);
  if (!m_input || number < 1 || number > m_pages.size()) return nullptr;
  BSE::CObjectPtr<CPage> page = CreatePage();
  return page->Read(m_pages[number - 1]) ? page : nullptr;
}

BSE::CObjectPtr<CPage> CDocument::CreatePage() { return new CPage(this); }

bool CDocument::UpdateIFDOffset(int64_t offset) {
  if (!m_output) return false;
  if (offset > UINT32_MAX) {
    BSE::Trace("D", "CDocument::UpdateIFDOffset", "IFD offset exceeds 32 bit unsigned integer");
    return false;
  }
  // The output must stand right behind the new directory, whose last 4 bytes are its link: one
  // that ends at 150 has it at 146.
  const int64_t end = m_output->Tell();
  if (!m_output->Seek(m_link) || !m_output->WriteUInt32(offset) || !m_output->Flush() || !m_output->Seek(end))
    return false;
  m_link = end - LinkSize;
  m_pages.push_back(offset);
  return true;
}

}  // namespace TIFF
