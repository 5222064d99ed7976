/*
 * Reads an inline image from its first entry to behind EI and makes an image object of it. The
 * entries up to ID go into a dictionary, from which the expected data size follows. Filters then
 * run over the content ahead without using it up, to learn where the encoded data end; FindEnd
 * confirms the place or searches for EI. Only then are the data copied and the scanner moved on.
 * Read doesn't reset m_image or the counters, so a reader serves for one image.
 */
#include "pdf/content/read/inline_image.h"

#include <algorithm>

#include "bse/filters/encoded_data.h"
#include "bse/limits.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "image/pdf/image.h"
#include "pdf/content/read/operators.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/stream_object.h"

namespace PDF {
namespace {

constexpr int ImageWork = 1500, SearchWork = 4;  // the latter for each byte
constexpr int InlineGeneration = -2;
// Counted over all levels of nesting. Setting m_values to this also serves to give up.
constexpr int MaxValues = 20000;
constexpr size_t MaxData = 100 << 20;        // as they stand in the content
constexpr int64_t MaxKeptSamples = 1 << 26;  // larger images are decoded once more when they are painted
constexpr int64_t MaxSamples = 1 << 30;

// The content ahead of the scanner, as a stream for the filters. Uses nothing up.
class CDataAhead : public BSE::CObject, public BSE::IStream {
public:
  // The scanner must not move while this stream is in use, since positions count from its next
  // byte.
  explicit CDataAhead(CContentScanner& scanner) : m_scanner(scanner) {}

  bool IsValid() const override { return true; }
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return true; }
  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override { return Seek(m_position + count); }
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override {
    if (position < 0) return false;
    // Beyond the end the position stops at the last byte there is and the answer is false. So
    // m_position stays within what GetBytes can give, which the copy in Read needs.
    m_position = GetBytes(position).size();
    return m_position == size_t(position);
  }
  size_t GetBufferSize() override { return 1024; }
  size_t Read(unsigned char* buffer, size_t count) override {
    const size_t read =
        GetBytes(m_position + std::min(count, MaxData)).copy(reinterpret_cast<char*>(buffer), count, m_position);
    m_position += read;
    BSE::CWorkLimit::Spend(read);
    return read;
  }
  size_t Write(const unsigned char*, size_t) override { return 0; }

private:
  std::string_view GetBytes(size_t size) {
    size = std::min(size, MaxData);
    return m_scanner.LookAhead(size).substr(0, size);
  }

  CContentScanner& m_scanner;
  size_t m_position = 0;
};

// An empty array counts as no filter.
bool NamesFilter(const CObjectPtr& entry) { return entry->IsName() || entry->GetSize() > 0; }

// Tells operators and operands from more samples.
bool LooksLikeContent(std::string_view bytes) {
  // True for no bytes at all, so an EI at the very end of the content passes. A NUL is refused
  // here although the scanner takes it for white space.
  return std::ranges::all_of(bytes,
                             [](char c) { return (c >= ' ' && c <= '~') || (c && CContentScanner::IsSpace(c)); });
}

}  // namespace

CInlineImageReader::CInlineImageReader(CContentScanner& scanner, CDocument* document, const CResources* resources)
    : m_scanner(scanner),
      m_resources(resources),
      m_image(new CIndirectObject(InlineGeneration, document ? document->GetFile() : nullptr, -1)) {
  m_image->SetValueObject(new CDictionaryObject);
}

CInlineImageReader::EResult CInlineImageReader::Read(EForm form) {
  BSE::CWorkLimit::Spend(ImageWork);
  COperand token;
  if (!ReadEntries(m_image, token, 0) || token.kind != Op_ID) return Unreadable;
  // Has to come before GetDataSize, which needs the real space rather than a name from the
  // resources. For AsWritten the name is put back afterwards.
  const CObjectPtr writtenSpace = ResolveColorSpace();
  m_expected = CImage(m_image).GetDataSize();
  if (form == AsWritten && writtenSpace) m_image->AddEntry("CS", writtenSpace);
  const bool filtered = NamesFilter(m_image["F"]) || NamesFilter(m_image["Filter"]);
  // Only images to be painted, of known and moderate size, keep their decoded samples. For others
  // the filters still run, but just to find the end of the data.
  const bool decodes = filtered && form == ToPaint && m_expected > 0 && m_expected <= MaxKeptSamples;
  SkipSeparator(filtered);

  BSE::CByteArray data;
  std::optional<size_t> size;
  if (filtered && !(size = Decode(decodes ? &data : nullptr))) {
    const bool paints = form == ToPaint;
    BSE::Trace(paints ? "I" : "E", paints ? "PDF Renderer" : "PDF Content Parser", "Error decoding inline image");
    return Unreadable;
  }
  // Plain samples are as long as the dictionary says, if it says anything usable.
  if (!filtered && m_expected > 0 && size_t(m_expected) <= MaxData) size = m_expected;
  const std::optional<SEnd> end = FindEnd(size);
  // LookAhead(0) reads nothing new: FindEnd has already brought the bytes into the window. Without
  // an end the presumed size is taken, or nothing if there is none.
  const std::string_view written = m_scanner.LookAhead(0).substr(0, end ? end->data : size.value_or(0));
  if (!filtered) m_actual = written.size();
  // Decoded samples must not be decoded again, so the filter entries go. Otherwise the bytes are
  // kept as written.
  if (decodes)
    for (const char* key : {"F", "Filter", "DP", "DecodeParms"}) m_image->DeleteEntry(key);
  else
    data.Append(reinterpret_cast<const unsigned char*>(written.data()), written.size());
  // Only plain samples may be filled up; zeros behind encoded data would not be samples.
  SetData(std::move(data), decodes || (form == ToPaint && !filtered));
  // The 2 is for the letters of EI.
  m_scanner.Skip(end ? end->keyword + 2 : written.size());
  return end ? Done : NoEnd;
}

// Leaves the token behind the last entry. False when there are more values than any image has.
bool CInlineImageReader::ReadEntries(const CObjectPtr& dictionary, COperand& token, int depth) {
  while (m_values < MaxValues && m_scanner.Next(token) == TokName) {
    // The pointer outlives the next token, because the text lies in the arena and nothing releases
    // it here.
    const char* key = token.text;
    // A keyword in the place of a value ends the entries and drops the key. If it is ID, as in "/W
    // 10 /H ID", Read goes on with the data.
    if (m_scanner.Next(token) >= FirstFileKeyword) break;
    dictionary->AddEntry(key, ReadValue(token, depth));
  }
  return m_values < MaxValues;
}

CObjectPtr CInlineImageReader::ReadValue(const COperand& token, int depth) {
  // Too deep a nesting uses up the whole allowance, which ends the loops on every level and makes
  // Read fail.
  m_values = depth < BSE::MaxNesting ? m_values + 1 : MaxValues;
  COperand next;
  CObjectPtr container;
  switch (token.kind) {
    case TokFalse:
    case TokTrue:
      return new CBooleanObject(token.kind == TokTrue);
    case TokInteger:
      return new CIntegerObject(token.integer);
    case TokReal:
      return new CRealObject(token.real);
    case TokString:
      return new CStringObject(CString(token.GetText()));
    case TokName:
      return new CNameObject(token.text);
    case TokArrayBegin:
      container = new CArrayObject;
      // A keyword ends an array that was not closed, and is used up.
      while (m_values < MaxValues && m_scanner.Next(next) != TokArrayEnd && next.kind < FirstFileKeyword)
        container->Add(ReadValue(next, depth + 1));
      return container;
    case TokDictBegin:
      container = new CDictionaryObject;
      ReadEntries(container, next, depth + 1);
      return container;
    default:
      return nullptr;
  }
}

// Puts the space under "CS", and a resource in the place of its name. Answers the name then.
CObjectPtr CInlineImageReader::ResolveColorSpace() {
  if (const CObjectPtr space = m_image["ColorSpace"]) {
    // If both spellings are there, the short one wins.
    if (!m_image["CS"]) m_image->AddEntry("CS", space);
    m_image->DeleteEntry("ColorSpace");
  }
  // Holds on to the name, which the entry loses when the resource replaces it.
  CObjectPtr name = m_image["CS"];
  const CObjectPtr space = m_resources && name->IsName() ? m_resources->Lookup("ColorSpace", name->GetName()) : nullptr;
  if (!space) return nullptr;
  m_image->AddEntry("CS", space);
  return name;
}

// One white-space byte stands between ID and the data. Some writers make it CR LF: then the LF is no sample, unless the
// data would otherwise run into EI.
void CInlineImageReader::SkipSeparator(bool filtered) {
  const std::string_view next = m_scanner.LookAhead(2);
  // A NUL is white space to the scanner, but here it may well be the first sample.
  if (next.empty() || !CContentScanner::IsSpace(next[0]) || next[0] == 0) return;
  const bool twoBytes = next.starts_with("\r\n");
  m_scanner.Skip(1);
  // The offsets count from the LF now. With 3 bytes expected, LF "ab EI" has its E at offset 4, so
  // the LF is a sample; in LF "abc EI" it is at 5, so the LF is skipped. A negative size becomes
  // huge as size_t and is caught by the comparison with MaxData.
  if (twoBytes && (filtered || size_t(m_expected) > MaxData || !(IsEndAt(m_expected) || IsEndAt(m_expected + 1))))
    m_scanner.Skip(1);
}

// Answers how many bytes of the content the filters have used. The samples are kept if there is a place for them.
std::optional<size_t> CInlineImageReader::Decode(BSE::CByteArray* samples) {
  const CStreamPtr source = new CDataAhead(m_scanner);
  m_image->SetStreamObject(new CStreamObject(source));
  const CStreamPtr decoded = m_image->OnGetDecodedStream();
  std::optional<size_t> used;
  if (BSE::IsValidStream<unsigned char>(decoded.Get())) {
    // Reading stops at the expected size even if the filters could give more.
    const int64_t wanted = m_expected > 0 ? std::min(m_expected, MaxSamples) : MaxSamples;
    unsigned char block[16384];
    while (m_actual < wanted) {
      const size_t read = decoded->Read(block, std::min<size_t>(sizeof block, wanted - m_actual));
      if (read == 0) break;
      if (samples) samples->Append(block, read);
      m_actual += read;
    }
    const int64_t size = BSE::FinishEncodedData(decoded);
    // If the filters can't tell what they used, the position of the source has to do. It may lie
    // behind the true end when a filter reads ahead; FindEnd then falls back on its search.
    used = size >= 0 ? size : source->Tell();
  }
  // The stream depends on the scanner's position, which is about to change, so the image must not
  // keep it.
  m_image->SetStreamObject(nullptr);
  return used;
}

bool CInlineImageReader::IsEndAt(size_t offset) {
  const std::string_view bytes = m_scanner.LookAhead(offset + 3);
  // "EI" counts only as a whole word, so "EIx" is no end, while the end of the content behind it
  // is fine.
  return bytes.size() >= offset + 2 && bytes[offset] == 'E' && bytes[offset + 1] == 'I' &&
         (bytes.size() == offset + 2 || !CContentScanner::IsRegular(bytes[offset + 2]));
}

std::optional<CInlineImageReader::SEnd> CInlineImageReader::FindEnd(std::optional<size_t> size) {
  constexpr size_t Sample = 8;  // bytes behind a possible end that have to look like content
  auto isSpaceAt = [this](size_t offset) {
    const std::string_view bytes = m_scanner.LookAhead(offset + 1);
    return offset < bytes.size() && offset < MaxData && CContentScanner::IsSpace(bytes[offset]);
  };
  if (size) {
    // White space between the data and EI is passed over but not counted as data.
    size_t offset = *size;
    while (isSpaceAt(offset)) ++offset;
    if (IsEndAt(offset)) return SEnd{*size, offset};
    BSE::Trace("E", "PDF Content Parser", "Error with inline image");
  }
  // The data are longer or shorter than they should be.
  constexpr size_t Piece = 4096;
  // The search starts over at the first byte and asks for more proof, since samples may contain
  // "EI" by chance: white space before it, and text in the eight bytes from the E on. In "ab EI Q"
  // the blank at 2 gives 2 bytes of data and the keyword at 3.
  for (size_t offset = 0; offset < MaxData && offset < m_scanner.LookAhead(offset + 1).size(); ++offset) {
    if (isSpaceAt(offset) && IsEndAt(offset + 1) &&
        LooksLikeContent(m_scanner.LookAhead(offset + 1 + Sample).substr(offset + 1, Sample)))
      return SEnd{offset, offset + 1};
    // The work is paid for once in 4096 bytes; when the limit refuses, the image has no end.
    if (offset % Piece == Piece - 1 && !BSE::CWorkLimit::Spend(Piece * SearchWork)) break;
  }
  return std::nullopt;
}

// Missing samples are filled up with zeros, but much is never made of little.
void CInlineImageReader::SetData(BSE::CByteArray data, bool fillUp) {
  constexpr int64_t Small = 1 << 20;
  // Up to 1 MiB is filled up in any case, more only if at least a quarter is there: of 4000000
  // bytes, 1000000 are enough and 999999 stay as they are. Data that are too long are not cut.
  if (fillUp && m_actual < m_expected && (m_expected <= Small || m_actual >= m_expected / 4)) data.SetSize(m_expected);
  m_image->SetStreamObject(new CStreamObject(new BSE::CBufferStream(std::move(data))));
}

}  // namespace PDF
