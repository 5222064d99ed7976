/*
 * Reads and writes the directories of TIFF files and the values of their entries. ReadEntry leaves
 * a single integer plainly in `value`; several that fit the field stay packed there, the first one
 * highest; otherwise `value` is the offset of the values. The getters follow that offset only when
 * called, and so move the input. The setters put such values out at once, so they must run before
 * Write places the directory behind them. Find and AddEntry need m_entries sorted by tag.
 */
#include "image/tiff/dictionary.h"

#include <algorithm>

#include "bse/error_context.h"
#include "bse/text/date.h"

namespace TIFF {

namespace {

using SEntry = CDictionary::SEntry;

constexpr unsigned InvalidEntryType = 0x8A0D0000;
constexpr int MostEntries = 500;
constexpr int EntrySize = 12;
constexpr int FieldSize = 4;  // of the value within an entry

int GetSize(EType type) {
  constexpr int Sizes[] = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  return type <= EType::Double ? Sizes[static_cast<int>(type)] : 1;
}

// ASCII and Undefined count too, which lets GetString take its characters from GetValues.
bool IsInteger(EType type) { return type >= EType::Byte && type <= EType::SLong && type != EType::Rational; }

// An SShort of 0xFFFF becomes 0xFFFFFFFF, which is -1 as an int.
uint32_t ExtendSign(EType type, uint32_t unit) {
  return type == EType::SByte ? int8_t(unit) : type == EType::SShort ? int16_t(unit) : unit;
}

// All ones behind the end of the data.
uint32_t ReadUnit(CInput& input, int size) {
  return size == 1 ? uint8_t(input.GetByte()) : size == 2 ? uint16_t(input.GetUInt16()) : input.ReadUInt32();
}

void WriteUnit(COutput& output, int size, uint32_t unit) {
  if (size == 1)
    output.PutByte(unit);
  else if (size == 2)
    output.WriteUInt16(unit);
  else
    output.WriteUInt32(unit);
}

// Where value number `index` stands among packed ones.
int GetShift(int size, size_t index) { return 8 * (FieldSize - size * (index + 1)); }

uint32_t GetMask(int size) { return UINT32_MAX >> 8 * (FieldSize - size); }

// The size of the pieces that the value field is read and written in.
int GetUnitSize(const SEntry& entry) {
  // An offset fills the whole field, and so does a single value that is no integer, such as a
  // Float.
  const bool isWhole = !entry.IsInline() || (entry.count <= 1 && !IsInteger(entry.type));
  return isWhole ? FieldSize : GetSize(entry.type);
}

void ReportType(const SEntry& entry) { BSE::ReportError(entry.errorContext, new BSE::CError(InvalidEntryType)); }

void ReadEntry(CInput& input, SEntry& entry) {
  entry.tag = static_cast<ETag>(input.GetUInt16());
  entry.type = static_cast<EType>(input.GetUInt16());
  entry.count = input.ReadUInt32();
  const int size = GetUnitSize(entry);
  // One 32-bit read would exchange two shorts in little-endian data; piece by piece, 5 and 7
  // become 0x00050007. All four bytes are used up in any case, so the next entry begins at the
  // right place.
  for (int i = 0; i < FieldSize / size; ++i) entry.value |= ReadUnit(input, size) << GetShift(size, i);
  if (entry.count > 1) return;
  // A single short moves down from the top: 0x00050000 becomes 5. For an offset the shift is 0.
  entry.value = ExtendSign(entry.type, entry.value >> GetShift(size, 0));
  if (GetSize(entry.type) <= FieldSize && !IsInteger(entry.type)) ReportType(entry);
}

void WriteEntry(COutput& output, const SEntry& entry) {
  output.WriteUInt16(static_cast<uint16_t>(entry.tag));
  output.WriteUInt16(static_cast<uint16_t>(entry.type));
  output.WriteUInt32(entry.count);
  const int size = GetUnitSize(entry);
  // A single value returns to the top of the field, where ReadEntry took it from.
  const uint32_t packed = entry.count == 1 ? entry.value << GetShift(size, 0) : entry.value;
  for (int i = 0; i < FieldSize / size; ++i) WriteUnit(output, size, packed >> GetShift(size, i));
}

// Goes to the values that stand outside the entry and tells how many of them to read.
size_t SeekValues(CInput& input, const SEntry& entry, size_t most) {
  // The count comes from the file, so the room behind the offset limits it before memory is
  // allocated: offset 900 of 1000 bytes leaves 12 rationals.
  const int64_t room = (input.GetLength() - entry.value) / GetSize(entry.type);
  return room > 0 && input.Seek(entry.value) ? std::min<size_t>({most, entry.count, size_t(room)}) : 0;
}

// 0 for what is no directory.
int ReadEntryCount(CInput& input, int64_t offset) {
  const int count = offset > 0 && offset < input.GetLength() && input.Seek(offset) ? input.GetUInt16() : 0;
  return count >= 1 && count <= MostEntries ? count : 0;
}

int64_t ReadLink(CInput& input) {
  const int64_t next = input.ReadUInt32();
  return next < input.GetLength() ? next : 0;
}

}  // namespace

// TIFF wants directories and values at even offsets.
int64_t AlignOutput(COutput& output) {
  if (output.Tell() % 2 != 0) output.PutByte(0);
  return output.Tell();
}

// With size 2, 1 2 3 4 5 becomes 2 1 4 3 5: an incomplete number at the end stays.
void SwapBytes(std::span<unsigned char> numbers, size_t size) {
  for (; size > 1 && numbers.size() >= size; numbers = numbers.subspan(size)) std::ranges::reverse(numbers.first(size));
}

int64_t SEntry::GetByteCount() const { return int64_t(count) * GetSize(type); }

std::vector<uint32_t> SEntry::GetValues(CInput& input, size_t most) const {
  // This precedes the check of the type, so a single Rational yields its offset here.
  if (count == 1 && most > 0) return {value};
  if (!IsInteger(type)) {
    if (!IsInline()) ReportType(*this);
    return {};
  }
  const int size = GetSize(type);
  std::vector<uint32_t> values(IsInline() ? std::min<size_t>(most, count) : SeekValues(input, *this, most));
  for (size_t i = 0; i < values.size(); ++i)
    values[i] = ExtendSign(type, IsInline() ? value >> GetShift(size, i) & GetMask(size) : ReadUnit(input, size));
  return values;
}

std::vector<uint32_t> SEntry::GetRationalPairs(CInput& input, size_t most) const {
  if (type != EType::Rational) {
    ReportType(*this);
    return {};
  }
  std::vector<uint32_t> pairs(2 * SeekValues(input, *this, most));
  for (uint32_t& number : pairs) number = input.ReadUInt32();
  return pairs;
}

std::vector<double> SEntry::GetRationals(CInput& input, size_t most) const {
  const std::vector<uint32_t> pairs = GetRationalPairs(input, most);
  std::vector<double> values;
  for (size_t i = 0; i < pairs.size(); i += 2) values.push_back(pairs[i + 1] ? double(pairs[i]) / pairs[i + 1] : 0);
  return values;
}

// A denominator of 0 still counts as success and is left to the caller to check.
bool SEntry::GetRational(CInput& input, uint32_t& numerator, uint32_t& denominator) const {
  if (type != EType::Rational || SeekValues(input, *this, 1) == 0) return false;
  numerator = input.ReadUInt32();
  denominator = input.ReadUInt32();
  return true;
}

double SEntry::GetRationalValue(CInput& input) const {
  uint32_t numerator, denominator;
  return GetRational(input, numerator, denominator) && denominator ? double(numerator) / denominator : 0;
}

std::optional<std::string> SEntry::GetString(CInput& input) const {
  if (type != EType::ASCII && type != EType::Undefined) {
    ReportType(*this);
    return std::nullopt;
  }
  const std::vector<uint32_t> bytes = GetValues(input);
  // Fewer bytes than the count mean that the data ends early.
  if (bytes.size() < count) return std::nullopt;
  return std::string(bytes.begin(), std::ranges::find(bytes, 0u));
}

bool SEntry::GetDate(CInput& input, BSE::CDate& date) const {
  const std::optional<std::string> text = GetString(input);
  return text && date.Parse(text->c_str(), BSE::eDateFormatTIFF);
}

bool SEntry::SetValues(COutput& output, std::span<const uint32_t> values) {
  if (!IsInteger(type)) return false;
  const int size = GetSize(type);
  count = values.size();
  // `count` must be set before this, as the size of all values decides where they go.
  value = count == 1 ? values[0] : IsInline() ? 0 : AlignOutput(output);
  if (!IsInline()) {
    for (uint32_t unit : values) WriteUnit(output, size, unit);
  } else if (count > 1) {
    // The mask removes extended signs: a second SShort of -1 would otherwise fill the first with
    // ones.
    for (size_t i = 0; i < count; ++i) value |= (values[i] & GetMask(size)) << GetShift(size, i);
  }
  return true;
}

void SEntry::SetRationals(COutput& output, std::span<const double> values) {
  constexpr double LeastNumerator = 1e6;  // for seven digits
  constexpr uint32_t LargestDenominator = 1'000'000'000;
  type = EType::Rational;
  count = values.size();
  value = AlignOutput(output);
  for (double number : values) {
    uint32_t denominator = 1;
    // 0.5 becomes 5000000 / 10000000. Tiny numbers stop at 1e9, since ten times that exceeds 32
    // bits; 0 and negative ones become 0 / 1.
    for (; number > 0 && number < LeastNumerator && denominator < LargestDenominator; denominator *= 10) number *= 10;
    output.WriteUInt32(number > 0 ? static_cast<uint32_t>(std::min<double>(number + 0.5, UINT32_MAX)) : 0);
    output.WriteUInt32(denominator);
  }
}

// Jumps over the entries without reading them. No value means no directory, 0 that none follows.
std::optional<int64_t> CDictionary::ReadNextOffset(CInput& input, int64_t offset) {
  const int count = ReadEntryCount(input, offset);
  if (count == 0) return std::nullopt;
  const int64_t link = input.Tell() + count * EntrySize;
  return link < input.GetLength() && input.Seek(link) ? ReadLink(input) : 0;
}

bool CDictionary::Read(CInput& input, int64_t offset) {
  const int count = ReadEntryCount(input, offset);
  // Up to here a failure leaves the old entries in place.
  if (count == 0) return false;
  m_offset = offset;
  m_entries.assign(count, {.tag = {}, .type = {}, .errorContext = m_errorContext});
  for (SEntry& entry : m_entries) ReadEntry(input, entry);
  // Stable, so that Find gets the first in the file of several entries with one tag.
  Sort();
  // Each entry took exactly 12 bytes, so the input now stands at the link.
  m_nextOffset = ReadLink(input);
  return true;
}

void CDictionary::Sort() { std::ranges::stable_sort(m_entries, {}, &SEntry::tag); }

bool CDictionary::Write(COutput& output) {
  m_offset = AlignOutput(output);
  output.WriteUInt16(m_entries.size());
  for (const SEntry& entry : m_entries) WriteEntry(output, entry);
  output.WriteUInt32(m_nextOffset);
  return output.Finish();
}

const SEntry* CDictionary::Find(ETag tag) const {
  const auto entry = std::ranges::lower_bound(m_entries, tag, {}, &SEntry::tag);
  return entry != m_entries.end() && entry->tag == tag ? &*entry : nullptr;
}

// An entry with the same tag is replaced and loses its values. Use the reference before adding
// another entry, since an insertion can move the others.
SEntry& CDictionary::AddEntry(ETag tag, EType type) {
  const SEntry entry{.tag = tag, .type = type, .errorContext = m_errorContext};
  const auto place = std::ranges::lower_bound(m_entries, tag, {}, &SEntry::tag);
  return place != m_entries.end() && place->tag == tag ? *place = entry : *m_entries.insert(place, entry);
}

}  // namespace TIFF
