// The caller's callback functions as a stream.
#pragma once

#include "bse/stream/stream.h"
#include "vorlux.h"

namespace BSE {

class CError;
class IErrorContext;

class CCAPIStreamAdapter : public CObject, public IStream {
public:
  // A property of CannotSeek: the position lies within the stream, so the fault is not that of who asked for it.
  static constexpr char WithinStream[] = "WithinStream";

  // Copies the table; a null one gives an invalid stream. Failures are reported to the context and are the thread's
  // last error. The caller's stream is released with the adapter and its duplicates.
  //
  // What can be read now must stay readable: from then on, an end before it is a failure.
  CCAPIStreamAdapter(const VorluxStreamCallbacks* callbacks, IErrorContext* context);
  ~CCAPIStreamAdapter() override;

  bool IsValid() const override { return m_callbacks.read || m_callbacks.write; }
  int64_t GetLength() override { return m_length; }
  bool IsSeekable() override { return m_callbacks.seek; }
  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override;
  int64_t Tell() override;
  bool Seek(int64_t position) override;
  size_t GetBufferSize() override { return 8192; }
  size_t Read(unsigned char* buffer, size_t count) override { return ReadBlock(buffer, count); }
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  IStream* Duplicate() override;

private:
  explicit CCAPIStreamAdapter(CCAPIStreamAdapter* owner);

  // While duplicates exist, each has a position of its own and moves the caller's stream there before it reads.
  bool IsShared() const { return m_owner || m_shareCount > 0; }
  bool MoveCallerStream(int64_t position);
  int64_t MeasureLength() const;
  bool HasDataAt(int64_t position) const;
  void Fail(const CError& error);

  VorluxStreamCallbacks m_callbacks = {};
  IErrorContext* m_context;
  int64_t m_length = -1;
  int64_t m_position = 0;  // of the caller's stream or, while it is shared, of this one
  int m_shareCount = 0;
  CObjectPtr<CCAPIStreamAdapter> m_owner;  // in a duplicate
};

}  // namespace BSE
