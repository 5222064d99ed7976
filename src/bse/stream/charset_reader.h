// Text that arrives as bytes in one of the Unicode encodings, read as code points, as UTF-16 units or in another
// encoding.
#pragma once

#include "bse/stream/unit_reader.h"
#include "bse/text/cstring.h"

#include <algorithm>
#include <vector>

namespace BSE {

enum TCharset : unsigned char { eCharsetNone = 0, eCharsetUtf8 = 2, eCharsetUtf16 = 3, eCharsetUtf32 = 4 };

struct TEncoding {
  unsigned char charset = eCharsetNone;
  unsigned char byteOrder = eUnknownByteOrder;  // of UTF-16 and UTF-32

  bool operator==(const TEncoding&) const = default;
};

inline constexpr TEncoding Utf8Encoding{eCharsetUtf8, eUnknownByteOrder};

// What all readers have in common: they offer S, take D from their source, and can only be read from front to back.
// They are made from a source and an error context, as CBasicFilter.
template <class S, class D>
class CCharsetReader : public CBasicFilter<S, D> {
public:
  using CBasicFilter<S, D>::CBasicFilter;

  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return false; }
  bool Rewind() override {
    if (!this->Source().Rewind()) return false;
    m_pending.clear();
    m_place = 0;
    return true;
  }
  bool Skip(int64_t) override { return false; }
  int64_t Tell() override { return -1; }
  bool Seek(int64_t) override { return false; }
  size_t GetBufferSize() override { return this->Source().GetBufferSize() / 2; }

protected:
  // Units of the source that wait to be converted.
  size_t GetPending() const { return m_pending.size() - m_place; }
  const D* GetPlace() const { return m_pending.data() + m_place; }
  void Consume(size_t count) { m_place += count; }

  // Adds the next units of the source to those that wait. False at the end.
  bool Fill() {
    m_pending.erase(m_pending.begin(), m_pending.begin() + m_place);
    m_place = 0;
    size_t waiting = m_pending.size(), chunk = std::max<size_t>(this->Source().GetBufferSize(), 1);
    m_pending.resize(waiting + chunk);
    size_t read = this->Source().Read(m_pending.data() + waiting, chunk);
    m_pending.resize(waiting + read);
    return read > 0;
  }

private:
  std::vector<D> m_pending;
  size_t m_place = 0;  // in it, of the next unit
};

// Code points from units of type T. A derived class supplies Read.
template <class T>
class CCharsetDecodeReader : public CCharsetReader<wchar_t, T> {
public:
  using CCharsetReader<wchar_t, T>::CCharsetReader;

protected:
  template <class Coder>
  size_t Decode(wchar_t* buffer, size_t count);
};

// Units of type T from code points. A character that does not fit the caller's buffer is delivered in parts.
template <class T>
class CCharsetEncodeReader : public CCharsetReader<T, wchar_t> {
public:
  using CCharsetReader<T, wchar_t>::CCharsetReader;

  bool Rewind() override {
    m_rest = m_restEnd = 0;
    return CCharsetReader<T, wchar_t>::Rewind();
  }

protected:
  template <class Coder>
  size_t Encode(T* buffer, size_t count);

private:
  T m_character[4 / sizeof(T)];  // the one being delivered, from m_rest to m_restEnd
  size_t m_rest = 0, m_restEnd = 0;
};

class CUtf8DecodeReader : public CCharsetDecodeReader<unsigned char> {
public:
  using CCharsetDecodeReader::CCharsetDecodeReader;
  size_t Read(wchar_t* buffer, size_t count) override;
};

class CUtf16DecodeReader : public CCharsetDecodeReader<WChar> {
public:
  using CCharsetDecodeReader::CCharsetDecodeReader;
  size_t Read(wchar_t* buffer, size_t count) override;
};

class CUtf8EncodeReader : public CCharsetEncodeReader<unsigned char> {
public:
  using CCharsetEncodeReader::CCharsetEncodeReader;
  size_t Read(unsigned char* buffer, size_t count) override;
};

class CUtf16EncodeReader : public CCharsetEncodeReader<WChar> {
public:
  using CCharsetEncodeReader::CCharsetEncodeReader;
  size_t Read(WChar* buffer, size_t count) override;
};

// "UTF-8", "UTF-16 (LE)" ...
const char* GetEncodingName(TEncoding encoding);

// By the byte-order mark, else by the zero bytes and the validity as UTF-8 of at most probeSize bytes from the start.
// None for plain ASCII. The stream then stands behind what was read.
TEncoding DetectEncoding(IStream* stream, size_t probeSize = 1024);

// The code points of a byte stream. Without an encoding it is detected, else the fallback holds. What isn't valid
// becomes U+FFFD and is reported; a byte-order mark is read as U+FEFF. Null for a null source and an unknown encoding.
CObjectPtr<IBasicStream<wchar_t>> CreateDecodeReader(IStream* source, TEncoding encoding, TEncoding fallback,
                                                     IErrorContext* context);

// The bytes of code points in an encoding.
CObjectPtr<IStream> CreateEncodeReader(IBasicStream<wchar_t>* source, TEncoding encoding, IErrorContext* context);

// A byte stream as UTF-16 units.
CObjectPtr<IBasicStream<WChar>> CreateUtf16DecodeStream(IStream* source, TEncoding encoding, TEncoding fallback,
                                                        IErrorContext* context);

// A byte stream in another encoding, from its start; the source itself when it has that encoding already.
CObjectPtr<IStream> CreateTextDecodeStream(IStream* source, TEncoding target, TEncoding encoding, TEncoding fallback,
                                           IErrorContext* context);

}  // namespace BSE
