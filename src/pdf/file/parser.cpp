#include "pdf/file/parser.h"

#include "bse/convert.h"
#include "bse/error_handler.h"
#include "bse/stream/memory_stream.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/stream_object.h"

namespace PDF {

// Arrays and dictionaries directly within each other. Deeper ones are left out.
static constexpr int MaxDirectNesting = 500;

namespace {

bool IsUtf8(const char* text) { return BSE::Utf8ToUtf32(text, -1, nullptr, 0) != 0; }

template <class T>
class CRestore {
public:
  explicit CRestore(T& value) : m_value(value), m_old(value) {}
  ~CRestore() { m_value = m_old; }

private:
  T& m_value;
  T m_old;
};

}  // namespace

CParser::CParser(CFile* file) : CBasicErrorContext(file), m_pFile(file) {
  BSE::CObjectPtr<BSE::CBufferedInputStream> stream(new BSE::CBufferedInputStream(file->GetInputStream()));
  m_scanner = std::make_unique<CScanner>(stream, this, file->GetConformance().GetCode());
}

CParser::CParser(CFile* file, BSE::CBufferedInputStream* stream)
    : CBasicErrorContext(file),
      m_pFile(file),
      m_scanner(std::make_unique<CScanner>(stream, this, file ? file->GetConformance().GetCode() : 0)) {}

CParser::~CParser() = default;

void CParser::OnReport(BSE::IError* error) {
  auto* contextError = dynamic_cast<BSE::CContextError*>(error);
  if (contextError && m_nObjNumber != 0) contextError->SetProperty("Object No.", m_nObjNumber);
}

void CParser::Warn(unsigned code) { Report(new CError(code, m_nObjNumber)); }

bool CParser::SeekToOffset(int64_t offset) {
  int64_t position = 0;
  if (offset >= 0 && !__builtin_add_overflow(offset, m_pFile ? m_pFile->GetHeaderOffset() : 0, &position) &&
      m_scanner->Seek(position))
    return true;
  Warn(0x80410103);
  return false;
}

int64_t CParser::GetPosition() const { return m_scanner->GetPosition() - (m_pFile ? m_pFile->GetHeaderOffset() : 0); }

// Direct objects.

CObjectPtr CParser::ParseObject() {
  CObjectPtr object;
  switch (m_scanner->GetToken()) {
    case TokNull:
      break;
    case TokFalse:
    case TokTrue:
      object = new CBooleanObject(m_scanner->GetToken() == TokTrue);
      break;
    case TokInteger: {
      int64_t generation;
      if (m_pFile && IsReference(generation)) return ParseReference(generation);
      object = new CIntegerObject(m_scanner->GetInteger());
      break;
    }
    case TokReal:
      object = new CRealObject(m_scanner->GetReal());
      break;
    case TokString: {
      CString bytes(m_scanner->GetTextString());
      CSecurityHandler* handler = m_pFile ? m_pFile->GetSecurityHandler() : nullptr;
      if (handler && handler->IsAuthenticated()) bytes = handler->DecryptString(bytes);
      object = new CStringObject(std::move(bytes));
      break;
    }
    case TokName:
      object = new CNameObject(m_scanner->GetText());
      if (m_pFile && m_pFile->GetConformance().GetPart() >= 2 && !IsUtf8(m_scanner->GetText())) Warn(0x0041860E);
      break;
    case TokArrayBegin:
      return ParseArray();
    case TokDictBegin:
      return ParseDictionary();
    default:
      return nullptr;
  }
  m_scanner->NextToken();
  return object;
}

bool CParser::IsReference(int64_t& generation) { return m_scanner->TakeReference(generation); }

CObjectPtr CParser::ParseReference(int64_t generation) {
  int64_t number = m_scanner->GetInteger();
  m_scanner->NextToken();
  if (number < 1 || number > INT32_MAX || generation > INT32_MAX) return nullptr;
  int n = static_cast<int>(number), g = static_cast<int>(generation);
  CObjectPtr object = m_pFile->GetObject(n, g);
  if (object) return object;

  if (m_pFile->IsOpen()) {
    // A number that the file declares free stays null; one that it does not know may be there all the same.
    if (m_pFile->GetXRefTable().Lookup(n).type == CXRefTable::Free) return nullptr;
    CScanner::SState state;  // the search may read other objects
    CRestore<int> current(m_nObjNumber);
    m_scanner->SaveState(state);
    bool recovered = m_pFile->RecoverObject(n);
    m_scanner->RestoreState(state);
    if (recovered) {
      Report(new CError(0x00418309, n));
      return m_pFile->GetObject(n, g);
    }
  } else if (n < CXRefTable::MaxNumber) {
    return m_pFile->CreateObject(n, g);  // found when the cross references have been read, else it stays null
  }
  return nullptr;
}

// Consumes an array or a dictionary that lies too deep.
CObjectPtr CParser::SkipNested() {
  int depth = 0;
  do {
    EToken token = m_scanner->GetToken();
    if (token == TokArrayBegin || token == TokDictBegin) ++depth;
    if (token == TokArrayEnd || token == TokDictEnd) --depth;
    if (token == TokEndObj || token == TokStream) return nullptr;
  } while (m_scanner->NextToken() && depth > 0);
  return nullptr;
}

CObjectPtr CParser::ParseArray() {
  if (m_nDepth >= MaxDirectNesting) return SkipNested();
  CRestore<int> depth(m_nDepth);
  ++m_nDepth;
  CObjectPtr array(new CArrayObject);
  m_scanner->NextToken();
  for (;;) {
    switch (m_scanner->GetToken()) {
      case TokNull:
      case TokFalse:
      case TokTrue:
      case TokInteger:
      case TokReal:
      case TokString:
      case TokName:
      case TokArrayBegin:
      case TokDictBegin:
        array->Add(ParseObject());
        continue;
      case TokArrayEnd:
        if (m_pFile && array->GetSize() >= 8192 && m_pFile->GetConformance().IsSet() &&
            m_pFile->GetConformance().GetCode() < 0x1600)
          Warn(0x00418310);
        m_scanner->NextToken();
        return array;
      default:
        return array;
    }
  }
}

CObjectPtr CParser::ParseDictionary() {
  if (m_nDepth >= MaxDirectNesting) return SkipNested();
  CRestore<int> depth(m_nDepth);
  ++m_nDepth;
  CObjectPtr dictionary(new CDictionaryObject);
  if (m_scanner->GetToken() != TokDictBegin) return dictionary;
  m_scanner->NextToken();
  std::string key;
  while (m_scanner->GetToken() == TokName) {
    key = m_scanner->GetTextString();
    if (m_pFile && m_pFile->GetConformance().GetPart() >= 2 && !IsUtf8(key.c_str())) Warn(0x0041860E);
    m_scanner->NextToken();
    if (CObjectPtr value = ParseObject()) dictionary->AddEntry(key.c_str(), value);
  }
  if (m_pFile && dictionary->GetSize() >= 4096 && m_pFile->GetConformance().IsSet() &&
      m_pFile->GetConformance().GetCode() < 0x1600)
    Warn(0x00418313);
  if (m_scanner->GetToken() == TokDictEnd) m_scanner->NextToken();
  return dictionary;
}

// Numbered objects.

// PDF/A looks at the white space before the object number, so reading begins one byte earlier where there is some.
bool CParser::PositionAtHeader(CIndirectObject* object) {
  int64_t position = object->Tell();
  if (IsPdfA() && position >= 1 && SeekToOffset(position - 1)) {
    auto* stream = m_scanner->GetStream();
    int before = stream->GetByte(), at = stream->PeekByte();
    if (before >= 0 && CharClass[before] == CharSpace && at >= '0' && at <= '9') return SeekToOffset(position - 1);
    Warn(0x00418309);
  }
  return SeekToOffset(position);
}

bool CParser::ReadObjectHeader(CIndirectObject* object) {
  if (!PositionAtHeader(object)) return false;
  m_scanner->NextToken();
  if (m_scanner->GetToken() != TokInteger && IsPdfA() && SeekToOffset(object->Tell())) m_scanner->NextToken();
  if (m_scanner->GetToken() != TokInteger) {
    Warn(0x80410301);
    return false;
  }
  if (IsPdfA() && !m_scanner->WasLastEOL()) Warn(0x03418523);
  int64_t number = m_scanner->GetInteger();

  if (!m_scanner->NextToken() || m_scanner->GetToken() != TokInteger) {
    Warn(0x80410302);
    return false;
  }
  if (IsPdfA() && !m_scanner->HadSingleSpace()) Warn(0x03418521);
  int64_t generation = m_scanner->GetInteger();

  if (!m_scanner->NextToken() || m_scanner->GetToken() != TokObj) {
    Warn(0x80410304);
    return false;
  }
  if (IsPdfA() && !m_scanner->HadSingleSpace()) Warn(0x03418522);

  if (object->m_nGeneration < 0 && number == int(number)) {  // found by its place: it learns here which one it is
    object->m_nNumber = static_cast<int>(number);
    m_nObjNumber = object->m_nNumber;
  } else if (number != object->m_nNumber || generation != object->m_nGeneration) {
    auto* error = new CError(0x80410303, m_nObjNumber);
    error->SetProperty("n1", number);
    error->SetProperty("n2", object->m_nNumber);
    Report(error);
    return false;
  }
  if (IsPdfA()) {
    int next = m_scanner->GetStream()->PeekByte();
    if (next != '\r' && next != '\n') Warn(0x03418525);
  }
  return true;
}

CIndirectObject* CParser::ParseIndirectObject(CIndirectObject* object) {
  CRestore<int> number(m_nObjNumber), depth(m_nDepth);
  m_nObjNumber = object->m_nNumber;
  m_nDepth = 0;
  if (!ReadObjectHeader(object)) return nullptr;
  CSecurityHandler* handler = m_pFile->GetSecurityHandler();
  if (handler) handler->SetObject(object);

  m_scanner->NextToken();
  CObjectPtr value = ParseObject(), stream;
  if (!value) {
    BSE::CErrorHandler* errors = GetErrorHandler();
    if (errors && errors->GetThreshold() == 0) {
      auto* error = new CError(0x00410305, m_nObjNumber);
      error->SetProperty("obj", m_nObjNumber);
      Report(error);
    }
  }
  if (m_scanner->GetToken() == TokStream) stream = ReadStreamData(object, value);
  object->SetLoaded(value, stream);
  if (stream && m_scanner->GetToken() != TokEndStream) {
    Warn(0x80410307);
    return object;
  }
  if (stream) m_scanner->NextToken();

  if (m_scanner->GetToken() != TokEndObj) {
    Warn(0x80410308);
  } else if (IsPdfA()) {
    if (!m_scanner->WasLastEOL()) Warn(0x03418524);
    int next = m_scanner->GetStream()->PeekByte();
    if (next >= 0 && next != '\r' && next != '\n') Warn(0x03418526);
  }
  return object;
}

// The current token is "stream". Leaves the scanner at the token behind the data, which should be "endstream".
CObjectPtr CParser::ReadStreamData(CIndirectObject* object, const CObjectPtr& dictionary) {
  int64_t afterKeyword = m_scanner->GetPosition();
  CObjectPtr lengthObject = dictionary["Length"];
  int64_t length = !lengthObject               ? -1
                   : lengthObject->IsInteger() ? lengthObject->GetIntegerValue()
                                               : 0;  // may read another object
  m_scanner->Seek(afterKeyword);
  int64_t begin = m_scanner->SkipEOLAfterStream();
  if (IsPdfA() && !m_scanner->HadStreamEOL()) Warn(0x0341851F);

  int64_t size = m_pFile->GetInputStream()->GetLength();
  bool plausible = length >= 0 && (size < 0 || length <= size - begin);
  if (!plausible || !m_scanner->Seek(begin + length) || !m_scanner->TakeEndStream()) {
    Warn(0x80410306);
    m_scanner->Seek(begin);
    int64_t end = m_scanner->FindEndStream();
    if (end >= 0) {
      length = end - begin;
      dictionary->AddEntry("Length", new CIntegerObject(length));
    } else {
      if (!plausible) length = size < 0 ? 0 : std::max<int64_t>(0, size - begin);
      m_scanner->Seek(begin + length);
    }
    m_scanner->TakeEndStream();
  }
  if (IsPdfA() && m_scanner->GetToken() == TokEndStream) {
    if (!m_scanner->WasLastEOL()) Warn(0x03418520);
    CheckStreamDictionary(dictionary);
  }
  if (length < 1) return new CStreamObject(new BSE::CMemoryStream);
  return new CEmbeddedStreamObject(object, begin, length);
}

void CParser::CheckStreamDictionary(const CObjectPtr& dictionary) {
  if (dictionary["F"] || dictionary["FFilter"] || dictionary["FDecodeParms"]) Warn(0x03418616);
}

CIndirectObject* CParser::ParseObjectAt(CIndirectObject* object, int64_t offset) {
  CRestore<int> number(m_nObjNumber), depth(m_nDepth);
  m_nObjNumber = object->m_nNumber;
  m_nDepth = 0;
  CSecurityHandler::CSuspension plain(m_pFile ? m_pFile->GetSecurityHandler() : nullptr);
  CObjectPtr value;
  if (m_scanner->Seek(offset) && m_scanner->NextToken()) value = ParseObject();
  object->SetLoaded(value, nullptr);
  if (value) return object;

  BSE::CErrorHandler* errors = GetErrorHandler();
  if (errors && errors->GetThreshold() == 0) {
    auto* error = new CError(0x00410305, m_nObjNumber);
    error->SetProperty("obj", m_nObjNumber);
    Report(error);
  }
  return nullptr;
}

}  // namespace PDF
