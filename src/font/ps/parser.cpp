#include "font/ps/parser.h"

#include <algorithm>

#include "bse/limits.h"
#include "bse/system/trace.h"
#include "font/ps/operators.h"
#include "pdf/object/direct_object.h"

namespace PS {

namespace {

constexpr int False = Op("false"), True = Op("true"), Null = Op("null");

bool IsContainer(const PDF::CObjectPtr& object) { return object->IsArray() || object->IsDictionary(); }

}  // namespace

CParser::~CParser() {
  for (const PDF::CObjectPtr& container : m_containers) {
    if (container->IsArray())
      container->SetSize(0);
    else if (container->GetSize())
      for (int i = container->GetBegin(); i != container->GetEnd(); i = container->GetNext(i))
        container->DeleteEntry(container->GetKey(i));
  }
}

void CParser::Put(const PDF::CObjectPtr& container, const PDF::CObjectPtr& key, const PDF::CObjectPtr& value) {
  if (!container->IsArray()) return Put(container, key->GetName(), value);
  const int64_t index = key->GetIntegerValue();
  if (index < 0 || index >= container->GetSize()) return;
  container->SetAt(int(index), value);
  if (IsContainer(value)) m_containers.push_back(container);
}

void CParser::Put(const PDF::CObjectPtr& dictionary, const char* key, const PDF::CObjectPtr& value) {
  if (!key || !dictionary->IsDictionary()) return;
  dictionary->AddEntry(key, value);
  if (IsContainer(value)) m_containers.push_back(dictionary);
}

void CParser::Push(const PDF::CObjectPtr& object) {
  if (m_operandCount < MaxOperands) m_operands[m_operandCount++] = object;
}

PDF::CObjectPtr CParser::Pop() { return m_operandCount ? std::move(m_operands[--m_operandCount]) : PDF::CObjectPtr(); }

void CParser::PushDict(const PDF::CObjectPtr& dictionary) {
  if (m_dictCount < MaxDicts) m_dicts[m_dictCount++] = dictionary;
}

PDF::CObjectPtr CParser::PopDict() { return m_dictCount ? std::move(m_dicts[--m_dictCount]) : PDF::CObjectPtr(); }

void CParser::Clear() {
  m_pCurrentDict = nullptr;
  while (m_operandCount) Pop();
  while (m_dictCount) PopDict();
}

bool CParser::Parse() {
  const bool done = ParseProgram();
  Clear();
  return done;
}

bool CParser::ParseProgram() {
  m_indexDone = false;
  m_objectsLeft = MaxObjects;
  if (!m_scanner.Rewind() || !m_scanner.GetToken()) return true;
  while (Spend(1)) {
    const int kind = m_scanner.kind;
    if (kind == ExecutableName || (kind >= FirstOperator && kind != False && kind != True && kind != Null)) {
      if (kind == Op("closefile")) return true;
      if ((kind == ExecutableName || !ExecuteBuiltIn(kind)) && !ExecuteOperator(kind, m_scanner.name)) {
        BSE::Trace("E", "PS Parser", "Unimplemented PS operator %s", m_scanner.name);
        return kind != ExecutableName;
      }
      // An operator that ends with the input is not run either.
      if (!m_scanner.GetToken() || m_scanner.IsAtEnd()) return true;
      continue;
    }
    if (kind == LiteralName) CheckFontKeys();
    const PDF::CObjectPtr object = ReadObject();
    if (PDF::EqualsName(object.Get(), "shareddict")) {
      if (!SkipSharedDict()) return true;
    } else {
      Push(object);
    }
    // These procedures are most of the text of a small font, and what they do is known.
    if (m_scanner.kind == OpenArray && PDF::EqualsName(object.Get(), "OtherSubrs")) {
      SkipObject();
      Push(new PDF::CArrayObject);
    }
    if (m_scanner.IsAtEnd()) return true;
  }
  return false;
}

// Programs juggle the stacks in many ways. When the glyphs come, the font dictionary is brought to where the usual form
// has it, so that the final "put" stores the glyphs there.
void CParser::CheckFontKeys() {
  const std::string_view name = m_scanner.name;
  if (name == "FontName") {
    if (!m_fontDict) m_fontDict = m_pCurrentDict;
  } else if (name == "BlueValues") {
    if (!m_privateDict) m_privateDict = m_pCurrentDict;
  } else if (name == "CharStrings" && m_pCurrentDict.Get() == m_privateDict.Get()) {
    while (m_operandCount && m_operands[m_operandCount - 1].Get() != m_fontDict.Get()) Pop();
    Push(m_fontDict);
    m_pCurrentDict = m_fontDict;
    Put(m_fontDict, "Private", m_privateDict);
  }
}

// Fonts that share their subroutines look for them first; what they do then is skipped.
bool CParser::SkipSharedDict() {
  while (m_scanner.kind != Op("currentfile"))
    if (!m_scanner.GetToken()) return false;
  Push(m_pCurrentDict);
  m_pCurrentDict = PopDict();
  return true;
}

PDF::CObjectPtr CParser::ReadObject() {
  PDF::CObjectPtr object;
  switch (m_scanner.kind) {
    case Integer:
      object = new PDF::CIntegerObject(m_scanner.integer);
      break;
    case Real:
      object = new PDF::CRealObject(m_scanner.real);
      break;
    case String:
      object = new PDF::CStringObject(m_scanner.string, m_scanner.stringLength);
      break;
    case False:
    case True:
      object = new PDF::CBooleanObject(m_scanner.kind == True);
      break;
    case Null:
      break;
    case OpenArray:
      return ReadArray();
    case OpenProcedure:
      return ReadProcedure();
    case OpenDictionary:
      return ReadDictionary();
    case EndOfInput:
      return object;
    default:
      object = new PDF::CNameObject(m_scanner.name);
  }
  m_scanner.GetToken();
  return object;
}

void CParser::SkipObject() {
  const int kind = m_scanner.kind, close = kind == OpenArray ? CloseArray : CloseProcedure;
  m_scanner.GetToken();
  if (kind != OpenArray && kind != OpenProcedure) return;
  BSE::CNesting level(m_nesting, MaxNesting);
  if (!level) return;
  while (m_scanner.kind != close && m_scanner.kind != EndOfInput) SkipObject();
  m_scanner.GetToken();
}

PDF::CObjectPtr CParser::ReadArray() { return ReadElements(CloseArray); }
PDF::CObjectPtr CParser::ReadProcedure() { return ReadElements(CloseProcedure); }

PDF::CObjectPtr CParser::ReadElements(int close) {
  PDF::CObjectPtr array = new PDF::CArrayObject;
  m_scanner.GetToken();
  BSE::CNesting level(m_nesting, MaxNesting);
  if (!level) return array;  // the rest is read by the levels above
  while (m_scanner.kind != close && m_scanner.kind != EndOfInput && Spend(1)) array->Add(ReadObject());
  m_scanner.GetToken();
  return array;
}

PDF::CObjectPtr CParser::ReadDictionary() {
  PDF::CObjectPtr dictionary = new PDF::CDictionaryObject;
  m_scanner.GetToken();
  BSE::CNesting level(m_nesting, MaxNesting);
  if (!level) return dictionary;
  while (m_scanner.kind == LiteralName && Spend(1)) {
    const std::string key = m_scanner.name;
    m_scanner.GetToken();
    const PDF::CObjectPtr value = ReadObject();
    if (!value) return dictionary;
    dictionary->AddEntry(key.c_str(), value);
  }
  if (m_scanner.kind == CloseDictionary) m_scanner.GetToken();
  return dictionary;
}

bool CParser::ExecuteBuiltIn(int code) {
  switch (code) {
    case Op("array"): {
      const int count = int(std::clamp<int64_t>(Pop()->GetIntegerValue(), 0, MaxArray));
      const PDF::CObjectPtr array = new PDF::CArrayObject;
      if (Spend(count)) array->SetSize(count);
      Push(array);
      return true;
    }
    case Op("cvn"):
      ExecuteName();
      return true;
    case Op("for"):
      Pop();
      [[fallthrough]];
    case Op("ifelse"):
      Pop();
      [[fallthrough]];
    case Op("if"):
      Pop();
      Pop();
      return true;
    case Op("bind"):
    case Op("cvx"):
    case Op("exec"):
    case Op("executeonly"):
    case Op("noaccess"):
    case Op("readonly"):
    case Op("currentfile"):
      return true;
    default:
      return ExecuteStackOperator(code) || ExecuteDictionaryOperator(code);
  }
}

bool CParser::ExecuteStackOperator(int code) {
  switch (code) {
    case Op("dup"): {
      const PDF::CObjectPtr object = Pop();
      Push(object);
      Push(object);
      return true;
    }
    case Op("exch"): {
      const PDF::CObjectPtr first = Pop(), second = Pop();
      Push(first);
      Push(second);
      return true;
    }
    case Op("pop"):
      Pop();
      return true;
    case Op("mark"):
      Push({});
      return true;
    case Op("index"):
      ExecuteIndex();
      return true;
    default:
      return false;
  }
}

bool CParser::ExecuteDictionaryOperator(int code) {
  switch (code) {
    case Op("dict"):
      Pop();
      [[fallthrough]];
    case Op("userdict"):
      Push(new PDF::CDictionaryObject);
      return true;
    case Op("currentdict"):
      Push(m_pCurrentDict);
      return true;
    case Op("systemdict"):
      ExecuteSystemDict();
      return true;
    case Op("begin"):
      PushDict(m_pCurrentDict);
      m_pCurrentDict = Pop();
      return true;
    case Op("end"):
      m_pCurrentDict = PopDict();
      return true;
    case Op("def"): {
      const PDF::CObjectPtr value = Pop();
      Define(Pop(), value);
      return true;
    }
    case Op("put"): {
      const PDF::CObjectPtr value = Pop(), key = Pop();
      Put(Pop(), key, value);
      return true;
    }
    case Op("get"):
    case Op("known"): {
      const PDF::CObjectPtr key = Pop(), container = Pop();
      const char* name = container->IsDictionary() ? key->GetName() : nullptr;
      const PDF::CObjectPtr value = name ? container.Get(name) : PDF::CObjectPtr();
      Push(code == Op("get") ? value : PDF::CObjectPtr(new PDF::CBooleanObject(bool(value))));
      return true;
    }
    case Op("where"):
      ExecuteWhere();
      return true;
    default:
      return false;
  }
}

void CParser::Define(const PDF::CObjectPtr& key, const PDF::CObjectPtr& value) {
  const char* name = key->GetName();
  if (!name)
    BSE::Trace("E", "PS Parser", "edef: szKey == NULL");
  else if (!m_pCurrentDict)
    BSE::Trace("E", "PS Parser", "edef: m_pCurrentDict == NULL");
  else
    Put(m_pCurrentDict, name, value);
}

// "2 index" fetches the font dictionary for the glyphs, which CheckFontKeys has then put in place already: only the
// first one counts.
void CParser::ExecuteIndex() {
  const int64_t n = Pop()->GetIntegerValue();
  if (n == 2) {
    if (m_indexDone) return;
    m_indexDone = true;
  }
  Push(n >= 0 && n < m_operandCount ? m_operands[m_operandCount - 1 - n] : PDF::CObjectPtr());
}

void CParser::ExecuteWhere() {
  const PDF::CObjectPtr key = Pop();
  if (const char* name = key->GetName())
    for (int i = m_dictCount - 1; i >= 0; --i)
      if (m_dicts[i]->IsDictionary() && m_dicts[i]->GetIndex(name) >= 0) {
        Push(m_dicts[i]);
        Push(new PDF::CBooleanObject(true));
        return;
      }
  Push(new PDF::CBooleanObject(false));
}

void CParser::ExecuteName() {
  const PDF::CObjectPtr operand = Pop();
  PDF::CString bytes = operand->GetStringValue();
  if (bytes[0] == 0xFF && bytes[1] == 0xFE) {  // little-endian text is turned round
    for (int i = 0; i + 1 < bytes.GetLength(); i += 2) std::swap(bytes[i], bytes[i + 1]);
  }
  const std::string name(bytes.GetView().substr(0, CScanner::MaxNameLength));
  Push(new PDF::CNameObject(name.c_str()));
}

void CParser::ExecuteSystemDict() {
  while (m_scanner.GetToken())
    if (m_scanner.kind == Op("def") || m_scanner.kind == ExecutableName || m_scanner.name == std::string_view("|-"))
      break;
  const PDF::CObjectPtr value = Pop(), key = Pop();
  Put(m_pCurrentDict, key->GetName(), value);
}

}  // namespace PS
