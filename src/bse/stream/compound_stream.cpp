/*
 * Makes one stream out of several, end to end or byte by byte in turn. The compound stream keeps a
 * flat list of entries with m_next just behind the current one; GoToNext moves along it, and
 * m_start turns the overall position into one within the current part. Read, Skip and Seek all
 * rest on these three values agreeing. The interleaver instead reads a run of samples from each
 * component and spreads them over the pixels.
 */
#include "bse/stream/compound_stream.h"

#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"

#include <algorithm>
#include <cstring>

namespace BSE {

CCompoundStream::CCompoundStream(const char* separator) {
  if (separator) m_separator = new CMemoryStream(separator, strlen(separator));
}

bool CCompoundStream::AddStream(IStream* stream, int index) {
  if (!IsValidStream(stream)) return false;
  // No current entry means that nothing was added yet. The first part has to come with index -1,
  // as index 0 is already beyond an empty list.
  bool isFirst = !m_current;
  bool isSeparated = m_separator && !isFirst;
  if (index == -1) {
    if (isSeparated) m_entries.push_back(m_separator);
    m_entries.push_back(stream);
  } else {
    // With separators the entries run part, separator, part, so part 2 stands at entry 4.
    size_t place = m_separator ? 2 * size_t(index) : size_t(index);
    if (index < 0 || place >= m_entries.size()) return false;
    auto entry = m_entries.insert(m_entries.begin() + place, stream);
    if (m_separator) m_entries.insert(entry + 1, m_separator);
    // With m_next at 1, inserting at 0 before a separated part makes it 3, so it still points
    // behind the entry being read.
    if (place < m_next) m_next += m_separator ? 2 : 1;  // the current part has moved up
  }
  // Once the length is -1 it stays so. Otherwise "ab" and "cd" with a separator of one byte give 2
  // + 1 + 2 = 5.
  if (m_length >= 0) {
    int64_t added = stream->GetLength();
    m_length = added < 0 ? -1 : m_length + added + (isSeparated ? m_separator->GetLength() : 0);
  }
  if (isFirst) Rewind();
  return true;
}

bool CCompoundStream::GoToNext() {
  if (m_next >= m_entries.size()) return false;
  m_current = m_entries[m_next++];
  // Holds only if the current part has been used up, so callers come here after its end.
  m_start = m_position;
  // The one separator object stands in many entries and would be at its end from the second use
  // on.
  m_current->Rewind();  // a part that cannot is read from where it stands
  return true;
}

bool CCompoundStream::Rewind() {
  m_next = 0;
  m_start = m_position = 0;
  if (m_entries.empty()) return true;
  // Later entries are rewound when GoToNext reaches them.
  m_current = m_entries[m_next++];
  return m_current->Rewind();
}

size_t CCompoundStream::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !m_current) return 0;
  size_t done = 0;
  while (done < count) {
    size_t read = m_current->Read(buffer + done, count - done);
    done += read;
    m_position += read;
    // A short read doesn't end a part, only a read of 0 does. Empty parts are passed over in the
    // same way.
    if (read == 0 && !GoToNext()) break;
  }
  return done;
}

bool CCompoundStream::Skip(int64_t count) {
  if (count == 0 || count == -1) return true;
  if (count < 0) return Seek(m_position + count);
  if (!m_current) return false;
  // Skipping 4 from the start of "ab", " ", "cd" takes 2, 1 and 1. If the parts run out first, the
  // position stays at the end and the answer is false.
  do {
    const int64_t done = SkipInPart(count);
    if (done < 0) return false;
    count -= done;
  } while (count > 0 && GoToNext());
  return count == 0;
}

// Where a part of unknown length ends shows only by reading it.
int64_t CCompoundStream::SkipInPart(int64_t count) {
  const int64_t length = m_current->GetLength();
  int64_t done = 0;
  if (length >= 0) {
    // In a part of 5 that begins at 10, a skip of 9 from position 12 gets 3; the caller takes the
    // other 6 to the next entry.
    done = std::clamp<int64_t>(length - (m_position - m_start), 0, count);
    if (done > 0 && !m_current->Skip(done)) return -1;
  } else {
    unsigned char scratch[4096];
    while (size_t read = m_current->Read(scratch, std::min<int64_t>(count - done, sizeof scratch))) done += read;
  }
  m_position += done;
  return done;
}

bool CCompoundStream::Seek(int64_t position) {
  if (m_entries.empty() || position < 0) return false;
  if (position == 0) return Rewind();
  if (position >= m_position) return Skip(position - m_position);
  // The starts of earlier parts aren't kept, so going back past the current one means counting
  // from the beginning.
  if (position < m_start) return Rewind() && Skip(position);
  m_position = position;
  // The target lies between m_start and the old position, so the current entry stays and only its
  // own place changes.
  if (m_current->IsSeekable()) return m_current->Seek(position - m_start);
  return m_current->Rewind() && m_current->Skip(position - m_start);
}

bool CInterleaverStream::AddStream(IStream* stream, int bits) {
  if (!IsValidStream(stream) || bits != 8) return false;
  int64_t length = stream->GetLength();
  m_length = m_length < 0 || length < 0 ? -1 : m_length + length;
  m_components.push_back(stream);
  return true;
}

bool CInterleaverStream::IsValid() const {
  // all_of is true for an empty list, hence the separate test.
  return !m_components.empty() &&
         std::all_of(m_components.begin(), m_components.end(), [](IStream* stream) { return stream->IsValid(); });
}

bool CInterleaverStream::Rewind() {
  m_position = 0;
  bool isDone = true;
  // Doesn't stop at a failure, so that the remaining components are rewound too and stay in step.
  for (auto& component : m_components) isDone &= component->Rewind();
  return isDone;
}

size_t CInterleaverStream::GetBufferSize() {
  // Rounded down to whole pixels: for 3 components, to a multiple of 24.
  return m_components.empty() ? 0 : AnyBufferSize - AnyBufferSize % (8 * m_components.size());
}

size_t CInterleaverStream::Read(unsigned char* buffer, size_t count) {
  size_t components = m_components.size();
  if (!buffer || components == 0) return 0;
  size_t pixels = count / components, longest = 0;
  m_samples.resize(pixels);
  // Cleared first, so that a component that ends early leaves zeros in its places.
  memset(buffer, 0, pixels * components);
  for (size_t i = 0; i < components; ++i) {
    size_t read = m_components[i]->ReadBlock(m_samples.data(), pixels);
    if (i > 0 && read != longest) Trace("E", "Interleaver stream", "Inconsistent sub-stream lengths.");
    longest = std::max(longest, read);
    // Sample 2 of component 1 out of 3 goes to byte 2 * 3 + 1 = 7.
    for (size_t k = 0; k < read; ++k) buffer[k * components + i] = m_samples[k];
  }
  m_position += longest * components;
  return longest * components;
}

}  // namespace BSE
