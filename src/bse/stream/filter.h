// Bases of the streams that stand on another stream: decoders, encoders and plain forwarding.
//
// A concrete decoder supplies Read, sets m_endOfData when its data ends or is broken, and reports errors to
// m_errorContext instead of throwing. A concrete encoder supplies Write and OnFinish, and calls Finish in its
// destructor.
#pragma once

#include "bse/stream/buffered_stream.h"
#include "bse/stream/stream.h"

#include <memory>
#include <string>

namespace BSE {

class CDecodeFilter : public CFilter {
public:
  CDecodeFilter(IStream* source, IErrorContext* context);

  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return true; }  // goes back by decoding from the start again
  bool Rewind() override;
  bool Skip(int64_t count) override;
  bool Seek(int64_t position) override;
  size_t Write(const unsigned char* buffer, size_t count) final;

  // Reads the rest of the encoded data. True when its end was found in good order.
  virtual bool SkipToEnd() { return true; }

  // Bytes of the source that belong to the data decoded so far, whatever was read ahead; -1 when that isn't known.
  virtual int64_t GetSourceUsed() { return -1; }

  bool IsAtEnd() const { return m_endOfData; }

protected:
  // For decoders that make much of little: moves the position on by what has been decoded, and answers that count.
  size_t Deliver(size_t count);

  bool m_endOfData = false;
};

// A decoder that takes its input byte by byte from a buffer over the source.
class CBufferedDecodeFilter : public CDecodeFilter {
public:
  CBufferedDecodeFilter(IStream* source, IErrorContext* context);

  bool IsValid() const override { return m_input && m_input->IsValid(); }
  bool Rewind() override;
  size_t GetBufferSize() override { return m_input ? m_input->GetBufferSize() : 1; }
  bool SkipToEnd() override;
  int64_t GetSourceUsed() override { return m_input ? m_input->Tell() : 0; }

protected:
  CObjectPtr<CBufferedInputStream> m_input;  // null without a valid source
};

class CEncodeFilter : public CFilter {
public:
  CEncodeFilter(IStream* target, IErrorContext* context);

  int64_t GetLength() override { return m_position; }  // units accepted, not units written
  bool IsSeekable() override { return false; }
  size_t Read(unsigned char* buffer, size_t count) final;

  // Writes what is still missing of the encoded data into the target: the trailer and everything buffered. Only after
  // this has answered true is the output complete. Later calls repeat the answer. The target itself isn't finished.
  [[nodiscard]] bool Finish() final;

protected:
  // The work of Finish; an override writes its trailer and ends in the base version.
  virtual bool OnFinish() { return true; }

private:
  enum { Open, Finished, Failed } m_state = Open;
};

// An encoder that puts its output byte by byte into a buffer over the target.
class CBufferedEncodeFilter : public CEncodeFilter {
public:
  CBufferedEncodeFilter(IStream* target, IErrorContext* context);

  bool IsValid() const override { return m_output && m_output->IsValid(); }
  size_t GetBufferSize() override { return m_output ? m_output->GetBufferSize() : 1; }

protected:
  bool OnFinish() override { return m_output && m_output->Finish(); }

  CObjectPtr<CBufferedOutputStream> m_output;  // null without a valid target
};

// Passes everything on to its target, from a position of its own, so that several can share one target.
class CDelegateFilter : public CFilter {
public:
  // The name may be null: then that of the target holds.
  explicit CDelegateFilter(IStream* target, const char* name = nullptr);

  int64_t GetLength() override { return m_stream ? m_stream->GetLength() : 0; }
  bool Skip(int64_t count) override;
  bool Seek(int64_t position) override;
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  [[nodiscard]] bool Finish() override;
  bool IsFile() override { return m_stream && m_stream->IsFile(); }
  const char* GetName() override;
  IStream* Duplicate() override;

private:
  std::unique_ptr<std::string> m_name;
};

}  // namespace BSE
