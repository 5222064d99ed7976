// Readers that offer units of one size and take units of another from their source: bytes from UTF-16 units, code
// points from bytes and so on. They answer 0 only at the end; what doesn't fill a whole unit waits for more.
#pragma once

#include "bse/stream/stream.h"

#include <memory>

namespace BSE {

class IErrorContext;

enum TByteOrder : unsigned char { eUnknownByteOrder = 0, eLittleEndian = 1, eBigEndian = 2 };

// Base of the readers that offer S and read D. Source and context may be null; the context must outlive the reader.
template <class S, class D>
class CBasicFilter : public CObject, public IBasicStream<S> {
public:
  CBasicFilter(IBasicStream<D>* source, IErrorContext* context) : m_context(context), m_source(source) {}

  bool IsValid() const override { return IsValidStream<D>(m_source); }
  size_t Write(const S*, size_t) override { return 0; }

protected:
  IBasicStream<D>& Source() const { return OrNullStream<D>(m_source); }

  IErrorContext* m_context;

private:
  CObjectPtr<IBasicStream<D>> m_source;
};

// 16-bit units or code points from bytes, and back. T is WChar or wchar_t. Null for an unknown byte order.
template <class T>
CObjectPtr<IBasicStream<T>> CreateByteOrderDecodeReader(TByteOrder order, IStream* source, IErrorContext* context);
template <class T>
CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder order, IBasicStream<T>* source, IErrorContext* context);

}  // namespace BSE
