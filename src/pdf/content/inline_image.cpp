/*
 * Takes the data of an inline image out of the content and hangs them on the image object as its
 * stream. ReadData expects the dictionary to be filled and the scanner to stand right behind "ID".
 * It settles the colour space, works out the expected size from it, reads through the filters or
 * plainly, and then looks for "EI". All of this shares the one scanner, so bytes read too far have
 * to go back to it before the next step.
 */
#include "pdf/content/inline_image.h"

#include <algorithm>
#include <vector>

#include "bse/stream/filter.h"
#include "bse/stream/memory_stream.h"
#include "bse/trace.h"
#include "image/image.h"
#include "pdf/content/operators.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/stream_object.h"

namespace PDF {
namespace {

// A computed size above this, or a negative one, counts as unknown. Without a known size it is
// also where decoding stops asking for more.
constexpr int64_t kMaxSize = int64_t(1) << 30;

// Fills up missing samples with zeros, but never makes much of nothing.
void Pad(std::vector<unsigned char>& samples, int64_t size) {
  // Up to 1 MiB is filled up in any case, more only if a quarter is there: of 8 MiB expected, 2
  // MiB read are padded, 1 MiB stays as it is.
  if (size <= 1 << 20 || samples.size() >= size_t(size) / 4) samples.resize(size);
}

bool IsSpace(int c) { return c == 0 || c == '\t' || c == '\n' || c == '\f' || c == '\r' || c == ' '; }

// The content from the current place on. Keeps what was read, so that what a filter did not need can go back.
class CDataAhead : public BSE::CObject, public BSE::IStream {
public:
  explicit CDataAhead(CContentScanner& scanner) : m_scanner(&scanner) {}

  bool IsValid() const override { return true; }
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return true; }
  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override { return Seek(m_position + count); }
  int64_t Tell() override { return m_position; }
  // Going forward reads the content up to the new position, going back finds the bytes still kept.
  // Beyond the end of the content it stops behind the last byte and answers false.
  bool Seek(int64_t position) override {
    if (position < 0) return false;
    Fill(position);
    m_position = std::min<int64_t>(position, m_bytes.size());
    return m_position == position;
  }
  size_t GetBufferSize() override { return 4096; }
  size_t Read(unsigned char* buffer, size_t count) override {
    // Reads at most 1 MiB ahead for one call, so that a huge count doesn't claim memory for it.
    // The caller may get less than it asked for before the end.
    Fill(m_position + std::min<size_t>(count, 1 << 20));
    size_t read = std::min<size_t>(count, m_bytes.size() - m_position);
    std::copy_n(m_bytes.data() + m_position, read, buffer);
    m_position += read;
    return read;
  }
  size_t Write(const unsigned char*, size_t) override { return 0; }

  // Leaves `used` bytes to the image and gives the rest back to the content; nothing can be read any more.
  std::vector<unsigned char> Finish(int64_t used) {
    size_t size = std::clamp<int64_t>(used, 0, m_bytes.size());
    // Has to come before the vector is cut, as the bytes given back are the ones cut off.
    m_scanner->Unread(m_bytes.data() + size, m_bytes.size() - size);
    // Filters may still hold this object; without the scanner, Fill does nothing, and they can't
    // take any more of the content.
    m_scanner = nullptr;
    m_bytes.resize(size);
    return std::move(m_bytes);
  }

private:
  void Fill(size_t size) {
    if (!m_scanner || size <= m_bytes.size()) return;
    size_t old = m_bytes.size();
    m_bytes.resize(size);
    m_bytes.resize(old + m_scanner->Read(m_bytes.data() + old, size - old));
  }

  CContentScanner* m_scanner;
  std::vector<unsigned char> m_bytes;
  int64_t m_position = 0;
};

// How many bytes of the data the filters have used, once all of them have come to their end.
int64_t GetUsed(BSE::IStream* decoded, const CDataAhead* data) {
  // Goes from the last filter down to the one that reads the data itself, as only that one can
  // tell how many source bytes it used. -1 when that is no decoder or the chain doesn't lead to
  // the data.
  for (BSE::IStream* stream = decoded; stream;) {
    auto filter = dynamic_cast<BSE::CFilter*>(stream);
    if (!filter) break;
    auto decoder = dynamic_cast<BSE::CDecodeFilter*>(filter);
    // The reader may have stopped at the expected size, short of the end of the encoded data; the
    // rest must be consumed for the count to be right.
    if (decoder) decoder->SkipToEnd();
    if (filter->GetStream() == data) return decoder ? decoder->GetSourceUsed() : -1;
    stream = filter->GetStream();
  }
  return -1;
}

}  // namespace

CInlineImageReader::CInlineImageReader(CContentScanner& scanner, CDocument* document, CResources& resources)
    : m_scanner(scanner),
      m_document(document),
      m_resources(resources),
      m_image(new CIndirectObject(-2, document ? document->GetFile() : nullptr, -1)) {
  m_image->SetValueObject(new CDictionaryObject);
}

bool CInlineImageReader::IsDataAhead(const COperand& token) { return token.kind == kOpID; }

// Leaves the colour space under "CS" alone, and puts the object from the resources in place of a
// name found there. Other names stay as they are.
void CInlineImageReader::ResolveColorSpace() {
  if (!m_image["CS"])
    if (CObjectPtr space = m_image["ColorSpace"]) {
      m_image->AddEntry("CS", space);
      m_image->DeleteEntry("ColorSpace");
    }
  if (const char* name = m_image["CS"]->GetName())
    if (CObjectPtr space = m_resources.Lookup("ColorSpace", name)) m_image->AddEntry("CS", space);
}

CInlineImageReader::EResult CInlineImageReader::ReadData(bool decoded) {
  // One byte at most: a second white space byte may already belong to the data.
  if (int c = m_scanner.PeekByte(); c == ' ' || c == '\n' || c == '\r') m_scanner.GetByte();
  // Kept because ResolveColorSpace overwrites the entry; an image that stays encoded gets it back
  // below.
  CObjectPtr named = m_image["CS"] ? m_image["CS"] : m_image["ColorSpace"];
  ResolveColorSpace();
  m_expected = CImage(m_image).GetDataSize();
  if (m_expected < 0 || m_expected > kMaxSize) m_expected = 0;
  if (m_image["F"] || m_image["Filter"]) {
    EResult result = ReadFiltered(decoded);
    if (result != kDone) return result;
  } else {
    ReadPlain();
  }
  if (!decoded && named) m_image->AddEntry("CS", named);
  return SkipEnd() ? kDone : kNoEnd;
}

CInlineImageReader::EResult CInlineImageReader::ReadFiltered(bool decoded) {
  BSE::CObjectPtr<CDataAhead> data = new CDataAhead(m_scanner);
  m_image->SetStreamObject(new CStreamObject(data));
  CStreamPtr stream = m_image->OnGetDecodedStream();
  if (!BSE::IsValidStream<unsigned char>(stream.Get())) {
    // Returns whatever the filters read while being set up, so the content goes on from the start
    // of the data.
    data->Finish(0);
    m_image->SetStreamObject(nullptr);
    BSE::Trace("I", "PDF Renderer", "Error decoding inline image");
    return kUndecodable;
  }
  const size_t limit = m_expected ? m_expected : kMaxSize;
  std::vector<unsigned char> samples;
  // The buffer doubles once it has been filled: with parts of 4096 it grows to 4096, 8192, 16384.
  for (size_t part = std::max<size_t>(stream->GetBufferSize(), 4096); samples.size() < limit;) {
    size_t old = samples.size(), size = std::max(part, old);
    samples.resize(old + size);
    size_t read = stream->Read(samples.data() + old, size);
    samples.resize(old + read);
    if (read == 0) break;
  }
  if (m_expected && samples.size() > limit) samples.resize(limit);
  m_actual = samples.size();
  // Must come before Finish, since running the decoders to their end may read more from the
  // scanner. Without a count, the place up to which the filters read has to do.
  int64_t used = GetUsed(stream, data);
  if (used < 0) used = data->Tell();
  std::vector<unsigned char> encoded = data->Finish(used);

  // A reference, so the padding done below shows in what is stored. The size in m_actual was taken
  // before it.
  const std::vector<unsigned char>& kept = decoded ? samples : encoded;
  if (decoded) {
    if (m_expected) Pad(samples, m_expected);
    for (const char* key : {"F", "Filter", "DP", "DecodeParms"}) m_image->DeleteEntry(key);
  }
  m_image->SetStreamObject(new CStreamObject(new BSE::CBufferStream(kept.data(), kept.size())));
  return kDone;
}

void CInlineImageReader::ReadPlain() {
  std::vector<unsigned char> samples;
  if (m_expected) {
    // In pieces, so that a size without data behind it costs nothing.
    for (size_t read = 1; read && samples.size() < size_t(m_expected);) {
      // For 200000 bytes the pieces are 65536, 65536 and 68928. A read that brings nothing ends
      // the loop.
      size_t old = samples.size(), part = std::min<size_t>(m_expected - old, std::max<size_t>(old, 65536));
      samples.resize(old + part);
      read = m_scanner.Read(samples.data() + old, part);
      samples.resize(old + read);
    }
    m_actual = samples.size();
    Pad(samples, m_expected);
  } else {
    // Up to "EI" between white space.
    for (int c; (c = m_scanner.GetByte()) >= 0;) {
      samples.push_back(static_cast<unsigned char>(c));
      size_t n = samples.size();
      // The end of the content counts as white space here, as -1 is raised to 0. From "ab EI Q"
      // the image gets "ab": "EI" goes back for SkipEnd to find, and the space before it is
      // dropped.
      if (n >= 3 && samples[n - 1] == 'I' && samples[n - 2] == 'E' && IsSpace(samples[n - 3]) &&
          IsSpace(std::max(m_scanner.PeekByte(), 0))) {
        m_scanner.Unread(samples.data() + n - 2, 2);
        samples.resize(n - 3);
        break;
      }
    }
    m_actual = samples.size();
  }
  m_image->SetStreamObject(new CStreamObject(new BSE::CBufferStream(samples.data(), samples.size())));
}

// "EI" should be the next word. Data that end early or late leave some bytes before it; those are passed over.
bool CInlineImageReader::SkipEnd() {
  // Keeps the trace to one message, however many bytes are passed over.
  bool clean = true;
  for (int before = ' ', c; (c = m_scanner.GetByte()) >= 0; before = c) {
    if (c == 'E' && IsSpace(before) && m_scanner.PeekByte() == 'I') {
      m_scanner.GetByte();
      if (int next = m_scanner.PeekByte(); next < 0 || !CContentScanner::IsRegular(next)) return true;
      // The "I" has been consumed too, so it is the byte before the next one. In "EIx" the search
      // goes on at "x".
      c = 'I';
    }
    if (clean && !IsSpace(c)) {
      BSE::Trace("E", "PDF Content Parser", "Error with inline image");
      clean = false;
    }
  }
  return false;
}

}  // namespace PDF
