#include "api/stream_adapter.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"

#include <algorithm>

namespace BSE {

CCAPIStreamAdapter::CCAPIStreamAdapter(const VorluxStreamCallbacks* callbacks, IErrorContext* context)
    : m_context(context) {
  if (!callbacks) return;
  m_callbacks = *callbacks;
  m_length = MeasureLength();
  if (m_callbacks.seek) m_callbacks.seek(m_callbacks.context, 0);
}

CCAPIStreamAdapter::CCAPIStreamAdapter(CCAPIStreamAdapter* owner)
    : m_callbacks(owner->m_callbacks), m_context(owner->m_context), m_length(owner->m_length), m_owner(owner) {
  if (owner->m_shareCount++ == 0 && m_callbacks.tell) owner->m_position = m_callbacks.tell(m_callbacks.context);
}

CCAPIStreamAdapter::~CCAPIStreamAdapter() {
  if (m_owner) {
    if (--m_owner->m_shareCount == 0) m_owner->MoveCallerStream(m_owner->m_position);
  } else if (m_callbacks.release) {
    m_callbacks.release(m_callbacks.context);
  }
}

void CCAPIStreamAdapter::Fail(const CError& error) {
  if (m_context) ReportError(m_context, error.Clone());
  SetLastError(error.Clone());
}

bool CCAPIStreamAdapter::MoveCallerStream(int64_t position) {
  if (m_callbacks.seek && m_callbacks.seek(m_callbacks.context, position) == 1) {
    m_position = position;
    return true;
  }
  CError error(Code::CannotSeek);
  if (m_callbacks.seek && position >= 0 && position < m_length) error.SetProperty(WithinStream, true);
  Fail(error);
  return false;
}

// Some callers tell more than they have, the size of a buffer for example: then the place counts where the data ends.
// Only a read that finds nothing proves that: a seek fails beyond the end, but also on a disk that fails.
int64_t CCAPIStreamAdapter::MeasureLength() const {
  const int64_t told = m_callbacks.getLength ? m_callbacks.getLength(m_callbacks.context) : -1;
  if (told <= 0 || !m_callbacks.seek || !m_callbacks.read || HasDataAt(told - 1)) return told;
  int64_t begin = 0, end = told - 1;
  while (begin < end) {
    const int64_t middle = begin + (end - begin) / 2;
    if (HasDataAt(middle))
      begin = middle + 1;
    else
      end = middle;
  }
  return m_callbacks.seek(m_callbacks.context, end) == 1 && !HasDataAt(end) ? end : told;
}

// A read that fails is no end: it does so again when the data is needed.
bool CCAPIStreamAdapter::HasDataAt(int64_t position) const {
  unsigned char byte;
  return m_callbacks.seek(m_callbacks.context, position) == 1 && m_callbacks.read(m_callbacks.context, &byte, 1) != 0;
}

bool CCAPIStreamAdapter::Skip(int64_t count) {
  int64_t position = Tell(), target;
  if (position < 0 || __builtin_add_overflow(position, count, &target)) {
    Fail(CError(BSE::Code::CannotSeek));
    return false;
  }
  return Seek(target);
}

int64_t CCAPIStreamAdapter::Tell() {
  if (IsShared()) return m_position;
  return m_callbacks.tell ? m_callbacks.tell(m_callbacks.context) : -1;
}

bool CCAPIStreamAdapter::Seek(int64_t position) {
  if (!IsShared()) return MoveCallerStream(position);
  m_position = position;
  return true;
}

size_t CCAPIStreamAdapter::ReadRaw(unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  if (IsShared() && !MoveCallerStream(m_position)) return ReadError;
  size_t read = m_callbacks.read ? m_callbacks.read(m_callbacks.context, buffer, count) : ReadError;
  // Also when the caller claims more than there was room for, or has lost what was there at first.
  if (read > count || (read == 0 && IsSeekable() && m_position < m_length)) {
    Fail(CError(BSE::Code::CannotRead));
    return ReadError;
  }
  m_position += read;
  return read;
}

size_t CCAPIStreamAdapter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  if (IsShared() && !MoveCallerStream(m_position)) return 0;
  size_t written = m_callbacks.write ? m_callbacks.write(m_callbacks.context, buffer, count) : ReadError;
  if (written > count) {
    Fail(CError(BSE::Code::CannotWrite));
    return 0;
  }
  m_position += written;
  return written;
}

IStream* CCAPIStreamAdapter::Duplicate() {
  if (!IsValid() || !m_callbacks.seek) return nullptr;
  return new CCAPIStreamAdapter(m_owner ? m_owner.Get() : this);
}

}  // namespace BSE
