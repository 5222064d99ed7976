/*
 * Turns tokens into objects by recursive descent: ParseObject handles a single value and calls
 * ParseArray and ParseDictionary, which call it again for what they hold. ParseIndirectObject adds
 * the header, the data of a stream and the check of the end; ParseObjectAt reads a bare value from
 * an object stream. Between these methods the scanner stands on the first token not yet used. The
 * number, encryption, depth and cost of the present object are kept in m_context. Damage is
 * reported and read past where possible.
 */
#include "pdf/file/parser.h"

#include "bse/limits.h"
#include "bse/text/convert.h"
#include "bse/work_limit.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/stream_object.h"

namespace PDF {

namespace {

// Exceeding these two only gives a warning; nothing is cut off at them.
constexpr int OldArrayLimit = 8191, OldDictionaryLimit = 4095;
constexpr int MostValues = 1 << 21;  // in one object; beyond them arrays lose their end
// Estimates that are charged against the limits of a task, not exact sizes.
constexpr int ValueWork = 50, ValueBytes = 64, PointerBytes = 16;

// Depends on the order of EToken, as does EndsObject: a token added within a range is taken for
// one of its kind.
bool BeginsValue(EToken token) { return (token >= TokNull && token <= TokArrayBegin) || token == TokDictBegin; }

// Tokens that belong to the file around an object: whatever is still open ends there.
bool EndsObject(EToken token) {
  return (token >= TokStream && token <= TokStartXRef && token != TokR) || token == TokEnd;
}

}  // namespace

// Gives an object a context of its own and brings back the outer one however the method is left.
// Reading one object can lead to reading another, which must not change the number or the counts
// of the first.
class CParser::CContextScope {
public:
  CContextScope(CParser& parser, const SContext& context)
      : m_parser(parser), m_outer(std::exchange(parser.m_context, context)) {}
  ~CContextScope() { m_parser.m_context = m_outer; }

private:
  CParser& m_parser;
  SContext m_outer;
};

CParser::CParser(CFile* file) : CParser(file, BSE::MakeObject<BSE::CBufferedInputStream>(file->GetInputStream())) {}

// Without a file there is no header offset, and integers are not tried as references.
CParser::CParser(CFile* file, BSE::CBufferedInputStream* stream)
    : CBasicErrorContext(file),
      m_file(file),
      m_conformance(file ? file->GetConformance() : CConformance()),
      m_scanner(std::make_unique<CScanner>(stream, this, m_conformance.GetCode())) {}

CParser::~CParser() = default;

void CParser::OnReport(BSE::IError* error) { AddObjectNumber(error, m_context.number); }

void CParser::Warn(unsigned code) { Report(new CError(code)); }

// Offsets in a PDF count from its header, positions of the scanner from the start of the input.
// With the header at 10, offset 100 is position 110. A negative offset or a sum that overflows is
// reported like a failed seek.
bool CParser::SeekToOffset(int64_t offset) {
  int64_t position = 0;
  if (offset >= 0 && !__builtin_add_overflow(offset, m_file ? m_file->GetHeaderOffset() : 0, &position) &&
      m_scanner->Seek(position))
    return true;
  Warn(Code::CannotSeek);
  return false;
}

int64_t CParser::GetPosition() const { return m_scanner->GetPosition() - (m_file ? m_file->GetHeaderOffset() : 0); }

// Direct objects.

CObjectPtr CParser::ParseObject() {
  // Only the outermost value starts the count again, so MostValues holds for an object with all
  // that is nested in it.
  m_context.values = m_context.depth == 0 ? 0 : m_context.values + 1;
  BSE::CWorkLimit::SpendOnStep(ValueWork);
  CObjectPtr object;
  switch (m_scanner->GetToken()) {
    case TokNull:
      break;
    case TokFalse:
    case TokTrue:
      object = new CBooleanObject(m_scanner->GetToken() == TokTrue);
      break;
    case TokInteger:
      // "6 0 R" begins like a plain integer, so the scanner has to look ahead.
      if (int64_t generation; m_file && IsReference(generation)) {
        TakeRoom(PointerBytes);
        return ParseReference(generation);
      }
      object = new CIntegerObject(m_scanner->GetInteger());
      break;
    case TokReal:
      object = new CRealObject(m_scanner->GetReal());
      break;
    case TokString:
      object = ParseString();
      break;
    case TokName:
      CheckName();
      object = new CNameObject(m_scanner->GetText());
      break;
    case TokArrayBegin:
      return ParseArray();
    case TokDictBegin:
      return ParseDictionary();
    default:
      // Nothing is consumed here, whereas a null is consumed and returns the same. Loops must ask
      // BeginsValue first or move on by themselves.
      return nullptr;
  }
  const bool isText = object && (object->IsString() || object->IsName());
  // Taken before the next token is read, because the length belongs to this one: a name of 10
  // bytes is charged 74.
  TakeRoom(!object ? PointerBytes : isText ? ValueBytes + m_scanner->GetLength() : ValueBytes);
  m_scanner->NextToken();
  return object;
}

// Room is asked for in large pieces, since most objects are small.
void CParser::TakeRoom(size_t bytes) {
  constexpr int64_t Piece = 1 << 16;
  m_context.bytes += static_cast<int64_t>(bytes);
  // Asking at 64 bytes requires 65600, and the next request comes only when the object has passed
  // that.
  if (m_context.bytes <= m_context.roomUpTo) return;
  m_context.roomUpTo = m_context.bytes + Piece;
  BSE::CWorkLimit::RequireRoomFor(m_context.roomUpTo + (m_file ? m_file->m_bytesInMemory : 0));
}

// For what has been passed over since `begin`: there may be any amount of white space between values.
void CParser::CountWork(int64_t begin) const {
  BSE::CWorkLimit::SpendOnStep(std::max<int64_t>(m_scanner->GetPosition() - begin, 0));
}

CObjectPtr CParser::ParseString() {
  CString bytes(m_scanner->GetTextString());
  if (!m_context.isEncrypted) return new CStringObject(std::move(bytes));
  CSecurityHandler* handler = m_file->GetSecurityHandler();
  // The handler is shared by the whole file and may have served another object since the last
  // string.
  handler->SetObject(m_context.number, m_context.generation);
  return new CStringObject(handler->DecryptString(bytes));
}

void CParser::CheckName() {
  if (m_conformance.GetPart() >= 2 && !BSE::Utf8ToUtf32(m_scanner->GetText(), -1, nullptr, 0)) Warn(Code::NameNotUtf8);
}

bool CParser::IsReference(int64_t& generation) { return m_scanner->TakeReference(generation); }

CObjectPtr CParser::ParseReference(int64_t generation) {
  // Must be fetched before the next token replaces it. A number out of range, as in "0 0 R", makes
  // a null.
  int64_t number = m_scanner->GetInteger();
  m_scanner->NextToken();
  if (number < 1 || number > CXRefTable::MaxNumber) return nullptr;
  return FindReferenced(static_cast<int>(number), static_cast<int>(generation));
}

CObjectPtr CParser::FindReferenced(int number, int generation) {
  if (CObjectPtr object = m_file->GetObject(number, generation)) return object;
  // While the file is still being opened the table may be incomplete, so the reference gets a
  // placeholder and no search is made.
  if (!m_file->IsOpen()) return m_file->GetXRefTable().GetPlaceholder(number);

  CScanner::SState state;  // the search may read other objects
  m_scanner->SaveState(state);
  bool recovered = m_file->RecoverObject(number);
  m_scanner->RestoreState(state);
  if (!recovered) return nullptr;
  Report(new CError(Code::WrongOffset, number));
  return m_file->GetObject(number, generation);
}

// Files hold names with spaces in them, "NaN" for a number and the like. That must not cost the entries behind it.
bool CParser::SkipStrayToken() {
  EToken token = m_scanner->GetToken();
  // Outside numbered objects a stray token ends the value. A ">>" is never stray, as it may close
  // a dictionary around an array that lacks its "]".
  if (m_context.number == 0 || token == TokDictEnd || EndsObject(token)) return false;
  // A value where a key should be, like the 2 in "/A 1 2", is read whole and dropped.
  if (BeginsValue(token))
    ParseObject();
  else
    m_scanner->NextToken();
  return true;
}

// Consumes a value with all that it holds.
CObjectPtr CParser::SkipNested() {
  // A loop, not a recursion, so nesting of any depth costs no stack. Both kinds of brackets are
  // counted alike, and a value without any is one token.
  int depth = 0;
  do {
    EToken token = m_scanner->GetToken();
    if (EndsObject(token)) break;
    if (token == TokArrayBegin || token == TokDictBegin) ++depth;
    if (token == TokArrayEnd || token == TokDictEnd) --depth;
  } while (m_scanner->NextToken() && depth > 0);
  return nullptr;
}

CObjectPtr CParser::ParseArray() {
  BSE::CNesting level(m_context.depth, MaxObjectNesting);
  if (!level) return SkipNested();
  CObjectPtr array(new CArrayObject);
  m_scanner->NextToken();
  while (m_scanner->GetToken() != TokArrayEnd) {
    // Values beyond the limit are still passed over, so that the text behind the array is read
    // correctly.
    if (m_context.values > MostValues && BeginsValue(m_scanner->GetToken()))
      SkipNested();
    else if (BeginsValue(m_scanner->GetToken()))
      array->Add(ParseObject());
    else if (SkipStrayToken())
      array->Add(nullptr);
    else
      return array;
  }
  if (m_conformance.HasOldLimits() && array->GetSize() > OldArrayLimit) Warn(Code::ArrayTooLong);
  m_scanner->NextToken();
  return array;
}

CObjectPtr CParser::ParseDictionary() {
  // Callers that expect a dictionary get an empty one here, not null.
  if (m_scanner->GetToken() != TokDictBegin) return new CDictionaryObject;
  BSE::CNesting level(m_context.depth, MaxObjectNesting);
  if (!level) return SkipNested();
  CObjectPtr dictionary(new CDictionaryObject);
  m_scanner->NextToken();
  CObjectPtr storedContents;  // whether they are a signature's may be told only by a later entry
  std::string key;
  do {
    while (m_scanner->GetToken() == TokName) {
      CheckName();
      key = m_scanner->GetTextString();
      TakeRoom(ValueBytes + key.size());
      m_scanner->NextToken();
      // ParseObject decrypts strings, but those of a signature are stored unencrypted. The bytes
      // are kept as they stand until the whole dictionary tells what it is.
      if (m_context.isEncrypted && key == "Contents" && m_scanner->GetToken() == TokString)
        storedContents = new CStringObject(CString(m_scanner->GetTextString()));
      // A null value makes no entry, so the key reads as absent.
      if (CObjectPtr value = ParseObject()) dictionary->AddEntry(key.c_str(), value);
    }
  } while (SkipStrayToken());
  if (storedContents && CSecurityHandler::IsSignature(dictionary)) dictionary->AddEntry("Contents", storedContents);
  if (m_conformance.HasOldLimits() && dictionary->GetSize() > OldDictionaryLimit) Warn(Code::DictionaryTooLong);
  if (m_scanner->GetToken() == TokDictEnd) m_scanner->NextToken();
  return dictionary;
}

// Numbered objects.

// PDF/A looks at the white space before the object number, so reading begins one byte earlier where there is some.
bool CParser::PositionAtHeader(int64_t position) {
  if (IsPdfA() && position >= 1 && SeekToOffset(position - 1)) {
    BSE::CBufferedInputStream* stream = m_scanner->GetStream();
    // The test has consumed the byte before the header, so the scanner must go back to it.
    if (IsWhiteSpace(stream->GetByte()) && IsDigit(stream->PeekByte())) return SeekToOffset(position - 1);
    Warn(Code::WrongOffset);
  }
  return SeekToOffset(position);
}

// Missing parts make this fail, wrong separators only give warnings for PDF/A. Each separator is
// checked directly after its token, since the scanner remembers just the last one.
bool CParser::ReadObjectHeader(int64_t& number, int64_t& generation) {
  auto fail = [this](unsigned code) {
    Warn(code);
    return false;
  };
  if (!m_scanner->NextToken() || m_scanner->GetToken() != TokInteger) return fail(Code::NoObjectNumber);
  number = m_scanner->GetInteger();
  WarnPdfA(m_scanner->WasLastEOL(), Code::SeparatorBeforeNumber);
  if (!m_scanner->TakeDigits(generation)) return fail(Code::NoGeneration);
  WarnPdfA(m_scanner->HadSingleSpace(), Code::SeparatorBeforeGeneration);
  if (!m_scanner->TakeKeyword(TokObj)) return fail(Code::NoObjKeyword);
  WarnPdfA(m_scanner->HadSingleSpace(), Code::SeparatorBeforeObj);
  WarnPdfA(IsLineEnd(m_scanner->GetStream()->PeekByte()), Code::SeparatorAfterObj);
  return true;
}

// An object that was found by its place learns from its header which one it is.
bool CParser::TakeIdentity(CIndirectObject* object, int64_t number, int64_t generation) {
  // A negative generation marks an object whose identity is not known yet.
  if (object->m_generation < 0) {
    m_context.number = object->m_number = static_cast<int>(number);
    return true;
  }
  if (number == object->m_number && std::min<int64_t>(generation, CXRefTable::MaxGeneration) == object->m_generation)
    return true;
  auto* error = new CError(Code::WrongIdentity);
  error->SetProperty("n1", number);
  error->SetProperty("n2", object->m_number);
  Report(error);
  return false;
}

CObjectPtr CParser::ParseValue() {
  m_scanner->NextToken();
  CObjectPtr value = ParseObject();
  if (!value && m_file->TakesAllMessages()) {
    auto* error = new CError(Code::EmptyObject);
    error->SetProperty("obj", m_context.number);
    Report(error);
  }
  return value;
}

CIndirectObject* CParser::ParseIndirectObject(CIndirectObject* object) {
  CSecurityHandler* handler = m_file->GetSecurityHandler();
  // Strings are decrypted only with a handler that is authenticated; otherwise they stay as
  // stored.
  CContextScope scope(*this, {object->m_number, object->m_generation, handler && handler->IsAuthenticated()});
  int64_t number, generation;
  if (!PositionAtHeader(object->Tell()) || !ReadObjectHeader(number, generation) ||
      !TakeIdentity(object, number, generation))
    return nullptr;

  CObjectPtr value = ParseValue(), stream;
  // Counted before the stream is read, so its data is not charged as parsing. CountWork wants a
  // position in the input, hence the header offset.
  CountWork(object->Tell() + m_file->GetHeaderOffset());
  if (m_scanner->GetToken() == TokStream) stream = ReadStreamData(object, value);
  CheckObjectEnd(value, stream);
  object->SetLoaded(value, stream, m_context.bytes);
  return object;
}

CObjectPtr CParser::ParseNextDictionary() {
  int64_t number, generation;
  if (!ReadObjectHeader(number, generation) || !m_scanner->NextToken()) return nullptr;
  return m_scanner->GetToken() == TokDictBegin ? ParseDictionary() : nullptr;
}

// Objects in an object stream have no header and no stream data. The offset is one in the decoded
// data, so SeekToOffset, which adds the header offset, must not be used. Null is returned for a
// null value as well as for a failure, and the object counts as loaded either way.
CIndirectObject* CParser::ParseObjectAt(CIndirectObject* object, int64_t offset) {
  CContextScope scope(*this, {object->m_number});
  CObjectPtr value = m_scanner->Seek(offset) ? ParseValue() : nullptr;
  CountWork(offset);
  object->SetLoaded(value, nullptr, m_context.bytes);
  return value ? object : nullptr;
}

// The current token is "stream". Leaves the scanner at the token behind the data, which should be "endstream".
CObjectPtr CParser::ReadStreamData(CIndirectObject* object, const CObjectPtr& dictionary) {
  // Kept because the lines below may read other objects and move the scanner.
  int64_t begin = m_scanner->SkipEOLAfterStream();
  WarnPdfA(m_scanner->HadStreamEOL(), Code::SeparatorAfterStream);
  const CSecurityHandler* handler = m_file->GetSecurityHandler();
  const bool isEncrypted = !handler || handler->EncryptsStream(dictionary);  // may read other objects
  CObjectPtr stated = dictionary["Length"];
  int64_t length = stated->IsInteger() ? stated->GetIntegerValue() : -1;  // may read another object
  int64_t size = m_file->GetInputStream()->GetLength(), rest = (size < 0 ? INT64_MAX : size) - begin;
  // A length that reaches beyond the input counts as none, which also keeps begin + length from
  // overflowing.
  if (length > rest) length = -1;

  if (length < 0 || !SeekStreamEnd(begin, length)) {
    Warn(Code::WrongLength);
    m_scanner->Seek(begin);
    if (int64_t end = m_scanner->FindEndStream(); end >= 0) {
      length = end - begin;
      // The dictionary is corrected to match the data: for a stated 5 and an "endstream" found
      // after 9 bytes it now says 9.
      dictionary->AddEntry("Length", new CIntegerObject(length));
    } else if (length < 0) {
      length = m_scanner->GetPosition() - begin;  // the file was cut off here
    }
    // The search moved the scanner, so the token behind the data has to be read again for
    // CheckObjectEnd.
    SeekStreamEnd(begin, length);
  }
  return CEmbeddedStreamObject::Create(object, begin, std::max<int64_t>(length, 0), isEncrypted);
}

// Whether data of that length ends where a stream can end.
bool CParser::SeekStreamEnd(int64_t begin, int64_t length) {
  // With "endstream" left out, "endobj" confirms the length too; CheckObjectEnd then reports the
  // missing keyword.
  return m_scanner->Seek(begin + length) && (m_scanner->TakeKeyword(TokEndStream) || m_scanner->TakeKeyword(TokEndObj));
}

// Only reports; the object is kept in any case. The first missing keyword ends the check, so that
// one fault does not give a row of messages.
void CParser::CheckObjectEnd(const CObjectPtr& value, bool isStream) {
  if (isStream) {
    if (m_scanner->GetToken() != TokEndStream) return Warn(Code::NoEndStream);
    WarnPdfA(m_scanner->WasLastEOL(), Code::SeparatorBeforeEndStream);
    if (IsPdfA() && (value["F"] || value["FFilter"] || value["FDecodeParms"])) Warn(Code::ExternalStream);
    m_scanner->NextToken();
  }
  if (m_scanner->GetToken() != TokEndObj) return Warn(Code::NoEndObj);
  WarnPdfA(m_scanner->WasLastEOL(), Code::SeparatorBeforeEndObj);
  if (IsPdfA() && !IsLineEnd(m_scanner->GetStream()->PeekByte())) Warn(Code::SeparatorAfterEndObj);
}

}  // namespace PDF
