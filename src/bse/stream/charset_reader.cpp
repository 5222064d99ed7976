/*
 * Converts text between byte encodings by chaining readers, with code points in wchar_t as the
 * common form. Decode and Encode hold the loops, while SUtf8 and SUtf16 supply what differs
 * between the encodings. For UTF-16 and UTF-32 a byte-order reader sits between the bytes and the
 * units. The factories at the end settle the encoding first, by detection if none is given, and
 * then build the chain; data moves only when the caller reads from its outermost reader.
 */
#include "bse/stream/charset_reader.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/system/trace.h"
#include "bse/text/convert.h"
#include "bse/text/surrogates.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace BSE {
namespace {

constexpr uint32_t ReplacementCharacter = 0xFFFD;

// How one encoding stores a character in units of its own.
struct SUtf8 {
  using Unit = unsigned char;
  static constexpr unsigned Error = Code::InvalidUtf8;

  // Units that a character beginning with this one has.
  static size_t GetLength(Unit first) {
    // 0xE2 gives 3, for example. Bytes that can't begin a character count as 1, so they reach the
    // decoder at once instead of waiting for units that don't belong to them.
    return first < 0xC2 || first > 0xF4 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
  }
  static const Unit* Decode(uint32_t& codePoint, const Unit* place, const Unit* end) {
    return reinterpret_cast<const Unit*>(
        DecodeUtf8Char(codePoint, reinterpret_cast<const char*>(place), reinterpret_cast<const char*>(end)));
  }
  static Unit* Encode(Unit* place, const Unit* end, uint32_t codePoint) {
    return reinterpret_cast<Unit*>(
        EncodeUtf8Char(reinterpret_cast<char*>(place), reinterpret_cast<const char*>(end), codePoint));
  }
};

struct SUtf16 {
  using Unit = WChar;
  static constexpr unsigned Error = Code::InvalidUtf16;

  // A low surrogate without its partner counts as 1 and is left to the decoder to judge.
  static size_t GetLength(Unit first) { return IsHighSurrogate(first) ? 2 : 1; }
  static const Unit* Decode(uint32_t& codePoint, const Unit* place, const Unit* end) {
    return DecodeUtf16Char(codePoint, place, end);
  }
  static Unit* Encode(Unit* place, const Unit* end, uint32_t codePoint) {
    return EncodeUtf16Char(place, end, codePoint);
  }
};

struct SMark {
  std::string_view bytes;
  TEncoding encoding;
};
// The order matters: the UTF-32 (LE) mark begins with the UTF-16 (LE) mark and has to be tried
// before it. The lengths are given because two of the marks contain zeros, which would end a plain
// string.
constexpr SMark Marks[] = {
    {{"\0\0\xFE\xFF", 4}, {eCharsetUtf32, eBigEndian}},       {{"\xFF\xFE\0\0", 4}, {eCharsetUtf32, eLittleEndian}},
    {{"\xFF\xFE", 2}, {eCharsetUtf16, eLittleEndian}},        {{"\xFE\xFF", 2}, {eCharsetUtf16, eBigEndian}},
    {{"\xEF\xBB\xBF", 3}, {eCharsetUtf8, eUnknownByteOrder}},
};

// Latin text in wide units shows in where its zero bytes lie.
TEncoding DetectByZeros(const std::string& probe) {
  // Zeros are counted by their offset modulo 4. "A" is 41 00 00 00 in UTF-32 (LE) and 41 00 in
  // UTF-16 (LE). 1024 bytes of such UTF-16 give 256 zeros each at offsets 1 and 3, and 512 is
  // above the 256 asked for. Below 16 bytes n / 16 is 0, so neither UTF-32 case can match.
  size_t zeros[4] = {}, n = probe.size();
  for (size_t i = 0; i < n; ++i) zeros[i % 4] += probe[i] == 0;
  if (zeros[0] < n / 16 && zeros[2] > n / 8 && zeros[3] > n / 8) return {eCharsetUtf32, eLittleEndian};
  if (zeros[0] > n / 8 && zeros[1] > n / 8 && zeros[3] < n / 16) return {eCharsetUtf32, eBigEndian};
  if (zeros[0] + zeros[2] < n / 8 && zeros[1] + zeros[3] > n / 4) return {eCharsetUtf16, eLittleEndian};
  if (zeros[0] + zeros[2] > n / 4 && zeros[1] + zeros[3] < n / 8) return {eCharsetUtf16, eBigEndian};
  return {};
}

// Valid UTF-8 with at least one character beyond ASCII. The last bytes may be a cut character.
bool IsUtf8(const std::string& text) {
  if (text.size() <= 3) return false;
  const char *place = text.data(), *end = place + text.size();
  bool hasLong = false;
  // Stops three bytes early, since a character of four bytes may have been cut after its third. Up
  // to that point one invalid character settles the matter.
  while (place < end - 3) {
    uint32_t codePoint;
    const char* next = DecodeUtf8Char(codePoint, place, end);
    if (codePoint == InvalidCodePoint) return false;
    hasLong |= next - place > 1;
    place = next;
  }
  return hasLong;
}

TEncoding Choose(IStream* source, TEncoding encoding, TEncoding fallback) {
  if (encoding.charset != eCharsetNone) return encoding;
  encoding = DetectEncoding(source);
  // Detection has moved the source, and the reader built on it must get the text from its start,
  // mark included.
  source->Rewind();
  return encoding.charset != eCharsetNone ? encoding : fallback;
}

}  // namespace

template <class T>
template <class Coder>
size_t CCharsetDecodeReader<T>::Decode(wchar_t* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  // Waits for one whole character. If a block ends after E2 82, two units are there but three are
  // needed; Fill keeps them and appends the next block.
  while (this->GetPending() == 0 || this->GetPending() < Coder::GetLength(*this->GetPlace())) {
    if (this->Fill()) continue;
    if (this->GetPending() > 0) {  // the text ends within a character
      ReportError(this->m_context, new CError(Coder::Error));
      // With the remainder gone, the next call finds nothing pending and returns 0 without a
      // second report.
      this->Consume(this->GetPending());
    }
    return 0;
  }
  size_t done = 0;
  // Both point into the pending units, which Fill moves, so the loop below must not call it. It
  // converts what is there and may return less than count; a cut character waits for the next
  // call.
  const T *place = this->GetPlace(), *end = place + this->GetPending();
  while (done < count && place < end && Coder::GetLength(*place) <= size_t(end - place)) {
    uint32_t codePoint;
    place = Coder::Decode(codePoint, place, end);
    if (codePoint == InvalidCodePoint) {
      ReportError(this->m_context, new CError(Coder::Error));
      codePoint = ReplacementCharacter;
    }
    buffer[done++] = static_cast<wchar_t>(codePoint);
  }
  this->Consume(place - this->GetPlace());
  return done;
}

template <class T>
template <class Coder>
size_t CCharsetEncodeReader<T>::Encode(T* buffer, size_t count) {
  if (!buffer) return 0;
  size_t done = 0;
  while (done < count) {
    // The rest of a character goes first. With room for two bytes, E2 82 AC is delivered as E2 82,
    // and the next call begins with AC.
    if (m_rest < m_restEnd) {
      buffer[done++] = m_character[m_rest++];
      continue;
    }
    // The source is asked for more only while nothing has been delivered, so a call returns short
    // rather than reading on, and 0 for a nonzero count means the end.
    if (this->GetPending() == 0 && (done > 0 || !this->Fill())) break;
    m_rest = 0;
    m_restEnd = Coder::Encode(m_character, std::end(m_character), *this->GetPlace()) - m_character;
    this->Consume(1);
  }
  return done;
}

size_t CUtf8DecodeReader::Read(wchar_t* buffer, size_t count) { return Decode<SUtf8>(buffer, count); }
size_t CUtf16DecodeReader::Read(wchar_t* buffer, size_t count) { return Decode<SUtf16>(buffer, count); }
size_t CUtf8EncodeReader::Read(unsigned char* buffer, size_t count) { return Encode<SUtf8>(buffer, count); }
size_t CUtf16EncodeReader::Read(WChar* buffer, size_t count) { return Encode<SUtf16>(buffer, count); }

const char* GetEncodingName(TEncoding encoding) {
  static constexpr const char* Names[][3] = {{"unkown", "unkown (LE)", "unkown (BE)"},
                                             {"UTF-8", "UTF-8", "UTF-8"},
                                             {"UTF-16", "UTF-16 (LE)", "UTF-16 (BE)"},
                                             {"UTF-32", "UTF-32 (LE)", "UTF-32 (BE)"}};
  // UTF-8 is 2, so subtracting 1 leads to rows 1 to 3; any other value takes row 0.
  int charset = encoding.charset >= eCharsetUtf8 && encoding.charset <= eCharsetUtf32 ? encoding.charset - 1 : 0;
  return Names[charset][encoding.byteOrder <= eBigEndian ? encoding.byteOrder : 0];
}

TEncoding DetectEncoding(IStream* stream, size_t probeSize) {
  if (!IsValidStream(stream)) return {};
  stream->Rewind();
  // At least four bytes, so that the longest mark fits.
  std::string probe(std::max<size_t>(probeSize, 4), 0);
  // Cut to what was read, or the unused zeros would count as zeros of the text.
  probe.resize(stream->ReadBlock(reinterpret_cast<unsigned char*>(probe.data()), probe.size()));
  for (const SMark& mark : Marks)
    if (probe.starts_with(mark.bytes)) return mark.encoding;
  TEncoding encoding = DetectByZeros(probe);
  if (encoding.charset != eCharsetNone) return encoding;
  for (auto i = std::count(probe.begin(), probe.end(), '\0'); i > 0; --i)
    Trace("D", "Charset filters", "Text input contains null characters.");
  std::erase(probe, '\0');
  return IsUtf8(probe) ? Utf8Encoding : TEncoding();
}

CObjectPtr<IBasicStream<wchar_t>> CreateDecodeReader(IStream* source, TEncoding encoding, TEncoding fallback,
                                                     IErrorContext* context) {
  if (!IsValidStream(source)) return nullptr;
  encoding = Choose(source, encoding, fallback);
  auto order = static_cast<TByteOrder>(encoding.byteOrder);
  switch (encoding.charset) {
    case eCharsetUtf8:
      return new CUtf8DecodeReader(source, context);
    case eCharsetUtf16:
      // Two steps: bytes become units in the right order, then surrogate pairs become code points.
      return new CUtf16DecodeReader(CreateByteOrderDecodeReader<WChar>(order, source, context), context);
    case eCharsetUtf32:
      // A UTF-32 unit is already a code point, so only the byte order needs care.
      return CreateByteOrderDecodeReader<wchar_t>(order, source, context);
    default:
      return nullptr;
  }
}

CObjectPtr<IStream> CreateEncodeReader(IBasicStream<wchar_t>* source, TEncoding encoding, IErrorContext* context) {
  if (!IsValidStream(source)) return nullptr;
  auto order = static_cast<TByteOrder>(encoding.byteOrder);
  switch (encoding.charset) {
    case eCharsetUtf8:
      return new CUtf8EncodeReader(source, context);
    case eCharsetUtf16: {
      // The reverse of decoding: surrogates are made first, then each unit is split into bytes.
      CObjectPtr<IBasicStream<WChar>> units = new CUtf16EncodeReader(source, context);
      return CreateByteOrderEncodeReader<WChar>(order, units, context);
    }
    case eCharsetUtf32:
      return CreateByteOrderEncodeReader<wchar_t>(order, source, context);
    default:
      return nullptr;
  }
}

CObjectPtr<IBasicStream<WChar>> CreateUtf16DecodeStream(IStream* source, TEncoding encoding, TEncoding fallback,
                                                        IErrorContext* context) {
  auto reader = CreateDecodeReader(source, encoding, fallback, context);
  if (!reader) return nullptr;
  return new CUtf16EncodeReader(reader, context);
}

CObjectPtr<IStream> CreateTextDecodeStream(IStream* source, TEncoding target, TEncoding encoding, TEncoding fallback,
                                           IErrorContext* context) {
  if (!IsValidStream(source) || target.charset == eCharsetNone) return nullptr;
  encoding = Choose(source, encoding, fallback);
  if (encoding.charset == eCharsetNone) return nullptr;
  // Choose rewinds only after detecting; with a given encoding the source may stand anywhere.
  source->Rewind();
  // Byte order is compared too, so UTF-16 (LE) to UTF-16 (BE) is still converted.
  if (encoding == target) return source;
  // The encoding is settled by now, so the empty fallback is never used.
  return CreateEncodeReader(CreateDecodeReader(source, encoding, {}, context), target, context);
}

}  // namespace BSE
