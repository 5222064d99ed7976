// Base of every stream that stands on another stream.
#pragma once

#include "bse/stream/stream.h"

namespace BSE {

class IErrorContext;

class CFilter : public CObject, public IStream {
public:
  bool IsValid() const override { return IsValidStream<unsigned char>(m_stream); }
  int64_t GetLength() override { return m_length; }
  bool IsSeekable() override { return IsValid() && m_stream->IsSeekable(); }
  bool Rewind() override;
  bool Skip(int64_t count) override;  // -1: to the end, when the length is known
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override;  // negative: from the end, when the length is known
  size_t GetBufferSize() override { return BSE::GetBufferSize(m_stream); }

  IStream* GetStream() const { return m_stream; }
  IErrorContext* GetErrorContext() const { return m_errorContext; }

protected:
  // Holds a reference to the stream, which may be null or invalid: then the filter is invalid. The context may be null
  // and must outlive the filter.
  CFilter(IStream* stream, IErrorContext* context);

  CObjectPtr<IStream> m_stream;
  int64_t m_position = 0;
  int64_t m_length;
  IErrorContext* m_errorContext;
};

}  // namespace BSE
