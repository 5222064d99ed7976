/*
 * Answers every question that a kind of object does not override with a harmless default: false,
 * 0, null or an empty string. A null CObjectPtr leads to one shared null object with the same
 * defaults, so callers can chain lookups through missing entries without testing each step. Asking
 * a real object of the wrong kind is traced, asking the null object is not. The free functions at
 * the end build on this to compare names and to follow references.
 */
#include "pdf/object/object.h"

#include <cstring>

#include "bse/stream/stream.h"
#include "bse/system/trace.h"
#include "pdf/object/string.h"

namespace PDF {

namespace {

// What a null pointer answers with. It is shared by all threads, so nobody may count references to it.
class CNullObject final : public CObject {
public:
  EObjectType GetType() const override { return ObjNull; }
};

void WrongKind(const CObject* object, const char* message) {
  // Missing entries are ordinary in PDF files, so the null object stays silent; the trace is for
  // mix-ups of kinds.
  if (object->GetType() != ObjNull) BSE::Trace("D", "PDF Object", "%s", message);
}

}  // namespace

CObject* CObjectPtr::GetNullObject() {
  // Created on first use, once even if several threads ask together.
  static CNullObject object;
  return &object;
}

CObject::~CObject() = default;

bool CObject::GetBooleanValue() const {
  WrongKind(this, "GetBooleanValue(): object must be boolean");
  return false;
}
int64_t CObject::GetIntegerValue() const {
  WrongKind(this, "GetIntegerValue(): object must be integer");
  return 0;
}
double CObject::GetRealValue() const {
  WrongKind(this, "GetRealValue(): object must be real");
  return 0;
}
unsigned CObject::GetLength() const {
  WrongKind(this, "GetLength(): object must be string");
  return 0;
}
const CString& CObject::GetStringValue() const {
  WrongKind(this, "GetStringValue(): object must be string");
  // Static, because the caller gets a reference that must outlive this call.
  static const CString empty;
  return empty;
}

CObjectPtr CObject::operator[](const char* key) const {
  WrongKind(this, "operator[]: object must be dictionary");
  return nullptr;
}
int CObject::GetIndex(const char* key) const {
  WrongKind(this, "GetIndex(): object must be dictionary");
  return -1;
}
// GetBegin and GetEnd both answer 0, so a loop from one to the other does not run at all for
// anything but a dictionary. An override of one needs the other two of GetBegin, GetNext and
// GetEnd to match.
int CObject::GetBegin() const {
  WrongKind(this, "GetBegin(): object must be dictionary");
  return 0;
}
int CObject::GetNext(int position) const {
  WrongKind(this, "GetNext(): object must be dictionary");
  return 0;
}
int CObject::GetEnd() const {
  WrongKind(this, "GetEnd(): object must be dictionary");
  return 0;
}
const char* CObject::GetKey(int position) const {
  WrongKind(this, "GetKey(): object must be dictionary");
  return nullptr;
}
CObjectPtr CObject::GetValue(int position) const {
  WrongKind(this, "GetValue(): object must be dictionary");
  return nullptr;
}
// -1 tells that nothing was added; `value` is not kept.
int CObject::AddEntry(const char* key, const CObjectPtr& value) {
  WrongKind(this, "AddEntry(): object must be dictionary");
  return -1;
}
void CObject::DeleteEntry(const char* key) { WrongKind(this, "DeleteEntry(): object must be dictionary"); }

// Size 0 lets loops over the elements end at once, as ArrayContainsName relies on.
int CObject::GetSize() const {
  WrongKind(this, "GetSize(): object must be array");
  return 0;
}
CObjectPtr CObject::operator[](int index) const {
  WrongKind(this, "operator[]: object must be array");
  return nullptr;
}
void CObject::SetAt(int index, const CObjectPtr& value) { WrongKind(this, "SetAt(): object must be array"); }
void CObject::Add(const CObjectPtr& value) { WrongKind(this, "Add(): object must be array"); }
void CObject::SetSize(int size) { WrongKind(this, "SetSize(): object must be array"); }
void CObject::Insert(int index) { WrongKind(this, "Insert(): object must be array"); }
void CObject::Delete(int index) { WrongKind(this, "Delete(): object must be array"); }

CStreamPtr CObject::GetStream() const {
  WrongKind(this, "GetStream(): object must be stream");
  return nullptr;
}
// A class that overrides only GetStream gets the same answer here. For the wrong kind the trace
// therefore names GetStream.
CStreamPtr CObject::GetDataStream() const { return GetStream(); }
CStreamPtr CObject::OnGetDecodedStream() const {
  WrongKind(this, "OnGetDecodedStream(): object must be indirect");
  return nullptr;
}
CStreamPtr CObject::OnGetEncodeFilter(const char* filter, const CObjectPtr& parameters) {
  WrongKind(this, "OnGetEncodeFilter(): object must be indirect");
  return nullptr;
}
bool CObject::Encode(BSE::IStream* source, const char* filter, const CObjectPtr& parameters) {
  WrongKind(this, "Encode(): object must be indirect");
  return false;
}
// Null without a trace, unlike its neighbours: having no encode filter is not treated as a mix-up
// of kinds.
CStreamPtr CObject::CreateEncodeFilter(BSE::IStream* target, const CObjectPtr& stream) const { return nullptr; }

// 0 stands for a direct object. Numbered ones in no table answer -1 instead, and AddObjectNumber
// leaves out just the 0.
int CObject::GetObjNumber() const {
  WrongKind(this, "GetObjNumber(): object must be indirect");
  return 0;
}
int CObject::GetGenNumber() const {
  WrongKind(this, "GetGenNumber(): object must be indirect");
  return 0;
}
CFile* CObject::GetFile() const {
  WrongKind(this, "GetFile(): object must be indirect");
  return nullptr;
}
int64_t CObject::Tell() const {
  WrongKind(this, "Tell(): object must be indirect");
  return 0;
}
void CObject::Seek(int64_t position) { WrongKind(this, "Seek(): object must be indirect"); }
CObjectPtr CObject::GetValueObject() const {
  WrongKind(this, "GetValueObject(): object must be indirect");
  return nullptr;
}
bool CObject::SetValueObject(const CObjectPtr& value) {
  WrongKind(this, "SetValueObject(): object must be indirect");
  return false;
}
CObjectPtr CObject::GetStreamObject() const {
  WrongKind(this, "GetStreamObject(): object must be indirect");
  return nullptr;
}
bool CObject::SetStreamObject(const CObjectPtr& stream) {
  WrongKind(this, "SetStreamObject(): object must be indirect");
  return false;
}
bool CObject::Equals(const CObject* other) const {
  WrongKind(this, "operator== not implemented.");
  return false;
}

BSE::CErrorHandler* CObject::GetErrorHandler() {
  WrongKind(this, "OnGetErrorHandler(): object must be indirect");
  return nullptr;
}
void CObject::Report(BSE::IError* error) {
  WrongKind(this, "OnReportError(): object must be indirect");
  // The caller gives the error away by reporting it. Nobody takes it here, so it has to be deleted
  // or it would leak.
  BSE::DeleteError(error);
}
void CObject::ReportMessage(unsigned code, va_list arguments) {
  WrongKind(this, "OnReport(): object must be indirect");
}
void CObject::OnReport(BSE::IError* error) { WrongKind(this, "OnAddContextInfo(): object must be indirect"); }

// Exact comparison, case included. A null object, a null text or an object without a name is no
// match, so two nulls are not equal either.
bool EqualsName(const CObject* object, const char* text) {
  if (BSE::IsNull(object) || !text) return false;
  const char* name = object->GetName();
  return name && strcmp(name, text) == 0;
}

// The index can be cast to an enumeration in the order of `texts`: with "A", "B", "C" the name "B"
// gives 1. With duplicates the first one wins. `otherwise` covers missing objects and other kinds
// as well as unknown names.
int FindName(const CObject* object, std::span<const char* const> texts, int otherwise) {
  for (size_t i = 0; i < texts.size(); ++i)
    if (EqualsName(object, texts[i])) return static_cast<int>(i);
  return otherwise;
}

bool ArrayContainsName(const CObject* array, const char* text) {
  if (BSE::IsNull(array)) return false;
  // The size is read once, before the elements, some of which may be references that get loaded by
  // the comparison. An object that is no array has size 0 and contains nothing.
  for (int i = 0, size = array->GetSize(); i < size; ++i)
    if (EqualsName((*array)[i], text)) return true;
  return false;
}

// Goes one step only: a reference to a reference gives the second reference. A direct object gives
// null, not itself; GetDirect is for callers that accept both.
CObjectPtr GetValueObject(const CObject* object) { return BSE::IsNull(object) ? nullptr : object->GetValueObject(); }

// Takes as many steps as needed: 7 referring to 9, and 9 holding the integer 42, gives the
// integer. A direct object comes back unchanged. A reference without a value ends in a null
// pointer, which answers as the null object and so stops the loop. That the loop ends depends on
// CIndirectObject cutting endless chains whenever a value is set or loaded; a value stored past
// that check could make it run forever.
CObjectPtr GetDirect(const CObjectPtr& object) {
  CObjectPtr direct = object;
  while (direct->IsIndirect()) direct = direct->GetValueObject();  // chains of references are finite
  return direct;
}

}  // namespace PDF
