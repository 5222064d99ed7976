/*
 * Converts between bytes and 16- or 32-bit units in either byte order, pulling from a source on
 * demand. The decoding base collects bytes until at least one unit is whole and carries the odd
 * ones over to the next read; the encoding base does the reverse and keeps a unit that was handed
 * out in part. Small final classes add the byte swap, chosen at compile time, and the factories at
 * the end pick one by the requested order. The carried state must be dropped whenever the source
 * is moved, or bytes from two places would be joined.
 */
#include "bse/stream/unit_reader.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/text/cstring.h"

#include <bit>
#include <cstring>

namespace BSE {
namespace {

// Little-endian units are passed through unchanged below, which is right only on a machine of that
// order.
static_assert(std::endian::native == std::endian::little);

// Between the machine's order and another, in either direction.
template <TByteOrder Order, class T>
size_t Reorder(T* units, size_t count) {
  // The bytes 00 41 are loaded as 0x4100 and swapped to 0x0041. Swapping twice gives the original,
  // so one function serves both directions.
  if constexpr (Order == eBigEndian)
    for (T* unit = units; unit != units + count; ++unit)
      *unit = static_cast<T>(sizeof(T) == 2 ? __builtin_bswap16(*unit) : __builtin_bswap32(*unit));
  return count;
}

// Gathers whole units and leaves their bytes in the order in which they come.
template <class T>
class CByteOrderDecodeReader : public CBasicFilter<T, unsigned char> {
  static constexpr int64_t Size = sizeof(T);

public:
  using CBasicFilter<T, unsigned char>::CBasicFilter;

  // Counts whole units: 5 bytes are 2 units of 16 bits. An unknown length stays -1.
  int64_t GetLength() override { return Divide(this->Source().GetLength()); }
  bool IsSeekable() override { return this->Source().IsSeekable(); }
  // The carried bytes are dropped only once the source has really moved; after a failure they
  // still belong to its position.
  bool Rewind() override { return this->Source().Rewind() && Forget(); }
  bool Skip(int64_t count) override {
    if (count == 0) return true;  // the source stands up to three bytes further on, and may not be able to go back
    // -1 means to the end.
    if (count == -1) return SeekToEnd(&this->Source()) && Forget();
    // The source has already delivered the carried bytes, so they are taken off the distance. With
    // 2-byte units and one byte carried, skipping 3 units moves the source by 6 - 1 = 5 bytes. A
    // product that overflows fails before the source is touched.
    int64_t bytes;
    return !__builtin_mul_overflow(count, Size, &bytes) &&
           this->Source().Skip(bytes - static_cast<int64_t>(m_restSize)) && Forget();
  }
  // Rounding down leaves out the carried bytes: with one carried the source stands at 7, and the
  // next 2-byte unit is number 3.
  int64_t Tell() override { return Divide(this->Source().Tell()); }
  bool Seek(int64_t position) override {
    int64_t bytes;
    return !__builtin_mul_overflow(position, Size, &bytes) && this->Source().Seek(bytes < 0 ? -1 : bytes) && Forget();
  }
  size_t GetBufferSize() override { return this->Source().GetBufferSize() / Size; }

protected:
  // Returns at least one unit unless the source ends, and may return fewer than asked for. The
  // bytes are gathered directly in the caller's buffer, behind those carried over from the last
  // call.
  size_t ReadUnits(T* buffer, size_t count) {
    if (!buffer || count == 0) return 0;
    auto bytes = reinterpret_cast<unsigned char*>(buffer);
    size_t fill = m_restSize;
    memcpy(bytes, m_rest, fill);
    while (fill < sizeof(T)) {
      // The carried bytes take up room as well, so the request is smaller by them and cannot run
      // past the buffer.
      size_t read = this->Source().Read(bytes + fill, count * sizeof(T) - fill);
      if (read == 0) {
        // The source ended inside a unit; its bytes are dropped and nothing is delivered for them.
        if (fill > 0) ReportError(this->m_context, new CError(Code::UnexpectedEnd));
        m_restSize = 0;  // reported once
        return 0;
      }
      fill += read;
    }
    // With 2-byte units, one byte carried and 4 read, fill is 5: two units are returned and the
    // fifth byte is kept.
    size_t units = fill / sizeof(T);
    m_restSize = fill % sizeof(T);
    memcpy(m_rest, bytes + units * sizeof(T), m_restSize);
    return units;
  }

private:
  static int64_t Divide(int64_t bytes) { return bytes < 0 ? -1 : bytes / Size; }
  bool Forget() {
    m_restSize = 0;
    return true;
  }

  unsigned char m_rest[sizeof(T)];  // of a unit that is not complete yet
  size_t m_restSize = 0;
};

// Offers the bytes of units and may stop in the middle of one. It only goes forward, apart from
// Rewind.
template <class T>
class CByteOrderEncodeReader : public CBasicFilter<unsigned char, T> {
  static constexpr int64_t Size = sizeof(T);

public:
  using CBasicFilter<unsigned char, T>::CBasicFilter;

  int64_t GetLength() override { return Multiply(this->Source().GetLength()); }
  bool IsSeekable() override { return false; }
  bool Rewind() override {
    // Marks the kept unit as used up, so that none of its bytes appear before the new start.
    m_place = sizeof(T);
    return this->Source().Rewind();
  }
  bool Skip(int64_t) override { return false; }
  int64_t Tell() override {
    // The source counts a unit as soon as it is taken, so bytes not yet handed out are subtracted.
    // After three 2-byte units with one byte of the last delivered, this gives 6 - 1 = 5.
    const int64_t taken = Multiply(this->Source().Tell());
    return taken < 0 ? -1 : taken - static_cast<int64_t>(sizeof(T) - m_place);
  }
  bool Seek(int64_t) override { return false; }
  size_t GetBufferSize() override { return Size * this->Source().GetBufferSize(); }

  size_t Read(unsigned char* buffer, size_t count) override {
    if (!buffer) return 0;
    // The rest of a unit begun earlier goes first, to keep the bytes in sequence.
    size_t done = 0;
    while (done < count && m_place < sizeof(T)) buffer[done++] = m_unit[m_place++];
    size_t units = (count - done) / sizeof(T);
    // Whole units are read straight into the caller's memory, which must be aligned for T. The
    // answer may be short: of 5 bytes wanted as 2-byte units, at most 4 come now and the last is
    // left to the next call.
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
  virtual size_t ReadUnits(T* units, size_t count) = 0;  // from the source, in the order of bytes that is offered

  unsigned char m_unit[sizeof(T)];  // one that has been delivered in part, up to m_place
  size_t m_place = sizeof(T);
};

template <class T, TByteOrder Order>
class CByteOrderDecodeReaderImpl final : public CByteOrderDecodeReader<T> {
public:
  using CByteOrderDecodeReader<T>::CByteOrderDecodeReader;
  size_t Read(T* buffer, size_t count) override { return Reorder<Order>(buffer, this->ReadUnits(buffer, count)); }
};

template <class T, TByteOrder Order>
class CByteOrderEncodeReaderImpl final : public CByteOrderEncodeReader<T> {
public:
  using CByteOrderEncodeReader<T>::CByteOrderEncodeReader;

private:
  // The swap covers just the units that were really read, not the whole buffer.
  size_t ReadUnits(T* units, size_t count) override { return Reorder<Order>(units, this->Source().Read(units, count)); }
};

template <class T>
using CByteOrderDecodeReaderNative = CByteOrderDecodeReaderImpl<T, eLittleEndian>;
template <class T>
using CByteOrderEncodeReaderNative = CByteOrderEncodeReaderImpl<T, eLittleEndian>;

}  // namespace

template <class T>
CObjectPtr<IBasicStream<T>> CreateByteOrderDecodeReader(TByteOrder order, IStream* source, IErrorContext* context) {
  if (order == eLittleEndian) return new CByteOrderDecodeReaderNative<T>(source, context);
  if (order == eBigEndian) return new CByteOrderDecodeReaderImpl<T, eBigEndian>(source, context);
  return nullptr;
}

template <class T>
CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder order, IBasicStream<T>* source, IErrorContext* context) {
  if (order == eLittleEndian) return new CByteOrderEncodeReaderNative<T>(source, context);
  if (order == eBigEndian) return new CByteOrderEncodeReaderImpl<T, eBigEndian>(source, context);
  return nullptr;
}

// The templates are defined in this source file, so each unit type that callers use has to be
// instantiated here.
template CObjectPtr<IBasicStream<WChar>> CreateByteOrderDecodeReader(TByteOrder, IStream*, IErrorContext*);
template CObjectPtr<IBasicStream<wchar_t>> CreateByteOrderDecodeReader(TByteOrder, IStream*, IErrorContext*);
template CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder, IBasicStream<WChar>*, IErrorContext*);
template CObjectPtr<IStream> CreateByteOrderEncodeReader(TByteOrder, IBasicStream<wchar_t>*, IErrorContext*);

}  // namespace BSE
