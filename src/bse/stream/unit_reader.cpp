#include "bse/stream/unit_reader.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/text/cstring.h"

#include <bit>
#include <cstring>

namespace BSE {
namespace {

static_assert(std::endian::native == std::endian::little);

template <class T>
T Swap(T unit) {
  if constexpr (sizeof(T) == 2)
    return static_cast<T>(__builtin_bswap16(unit));
  else
    return static_cast<T>(__builtin_bswap32(unit));
}

template <class T>
class CByteOrderDecodeReader : public CBasicFilter<T, unsigned char> {
  static constexpr int64_t Size = sizeof(T);

public:
  CByteOrderDecodeReader(TByteOrder order, IStream* source, IErrorContext* context)
      : CBasicFilter<T, unsigned char>(source, context), m_isSwapped(order == eBigEndian) {}

  int64_t GetLength() override { return Divide(this->Source().GetLength()); }
  bool IsSeekable() override { return this->Source().IsSeekable(); }
  bool Rewind() override { return this->Source().Rewind() && Forget(); }
  bool Skip(int64_t count) override {
    if (count == -1) return SeekToEnd(&this->Source()) && Forget();
    int64_t bytes;
    return !__builtin_mul_overflow(count, Size, &bytes) &&
           this->Source().Skip(bytes - static_cast<int64_t>(m_restSize)) && Forget();
  }
  int64_t Tell() override { return Divide(this->Source().Tell()); }
  bool Seek(int64_t position) override {
    int64_t bytes;
    return !__builtin_mul_overflow(position, Size, &bytes) && this->Source().Seek(bytes < 0 ? -1 : bytes) && Forget();
  }
  size_t GetBufferSize() override { return this->Source().GetBufferSize() / Size; }

  size_t Read(T* buffer, size_t count) override {
    if (!buffer || count == 0) return 0;
    auto bytes = reinterpret_cast<unsigned char*>(buffer);
    size_t fill = m_restSize;
    memcpy(bytes, m_rest, fill);
    while (fill < sizeof(T)) {
      size_t read = this->Source().Read(bytes + fill, count * sizeof(T) - fill);
      if (read == 0) {
        if (fill > 0) ReportError(this->m_context, new CError(Code::UnexpectedEnd));
        m_restSize = 0;  // reported once
        return 0;
      }
      fill += read;
    }
    size_t units = fill / sizeof(T);
    m_restSize = fill % sizeof(T);
    memcpy(m_rest, bytes + units * sizeof(T), m_restSize);
    if (m_isSwapped)
      for (size_t i = 0; i < units; ++i) buffer[i] = Swap(buffer[i]);
    return units;
  }

private:
  static int64_t Divide(int64_t bytes) { return bytes < 0 ? -1 : bytes / Size; }
  bool Forget() {
    m_restSize = 0;
    return true;
  }

  bool m_isSwapped;
  unsigned char m_rest[sizeof(T)];  // of a unit that is not complete yet
  size_t m_restSize = 0;
};

template <class T>
class CByteOrderEncodeReader : public CBasicFilter<unsigned char, T> {
  static constexpr int64_t Size = sizeof(T);

public:
  CByteOrderEncodeReader(TByteOrder order, IBasicStream<T>* source, IErrorContext* context)
      : CBasicFilter<unsigned char, T>(source, context), m_isSwapped(order == eBigEndian) {}

  int64_t GetLength() override { return Multiply(this->Source().GetLength()); }
  bool IsSeekable() override { return false; }
  bool Rewind() override {
    m_place = sizeof(T);
    return this->Source().Rewind();
  }
  bool Skip(int64_t) override { return false; }
  int64_t Tell() override { return Multiply(this->Source().Tell()); }
  bool Seek(int64_t) override { return false; }
  size_t GetBufferSize() override { return Size * this->Source().GetBufferSize(); }

  size_t Read(unsigned char* buffer, size_t count) override {
    if (!buffer) return 0;
    size_t done = 0;
    while (done < count && m_place < sizeof(T)) buffer[done++] = m_unit[m_place++];
    size_t units = (count - done) / sizeof(T);
    if (units > 0 && reinterpret_cast<uintptr_t>(buffer + done) % alignof(T) == 0)
      return done + ReadUnits(reinterpret_cast<T*>(buffer + done), units) * sizeof(T);
    while (done < count) {  // units that don't fit, or would not be aligned
      T unit;
      if (ReadUnits(&unit, 1) == 0) break;
      memcpy(m_unit, &unit, sizeof unit);
      for (m_place = 0; done < count && m_place < sizeof(T);) buffer[done++] = m_unit[m_place++];
    }
    return done;
  }

private:
  static int64_t Multiply(int64_t units) { return units < 0 ? -1 : units * Size; }
  size_t ReadUnits(T* units, size_t count) {
    size_t read = this->Source().Read(units, count);
    if (m_isSwapped)
      for (size_t i = 0; i < read; ++i) units[i] = Swap(units[i]);
    return read;
  }

  bool m_isSwapped;
  unsigned char m_unit[sizeof(T)];  // one that has been delivered in part, up to m_place
  size_t m_place = sizeof(T);
};

}  // namespace

template <class T>
CObjectPtr<IBasicStream<T>> CreateByteOrderDecodeReader(TByteOrder order, IStream* source, IErrorContext* context) {
  if (order != eLittleEndian && order != eBigEndian) return nullptr;
  return new CByteOrderDecodeReader<T>(order, source, context);
}

template <class T>
CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder order, IBasicStream<T>* source, IErrorContext* context) {
  if (order != eLittleEndian && order != eBigEndian) return nullptr;
  return new CByteOrderEncodeReader<T>(order, source, context);
}

template CObjectPtr<IBasicStream<WChar>> CreateByteOrderDecodeReader(TByteOrder, IStream*, IErrorContext*);
template CObjectPtr<IBasicStream<wchar_t>> CreateByteOrderDecodeReader(TByteOrder, IStream*, IErrorContext*);
template CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder, IBasicStream<WChar>*, IErrorContext*);
template CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder, IBasicStream<wchar_t>*, IErrorContext*);

}  // namespace BSE
