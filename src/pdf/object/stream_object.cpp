/*
 * Connects the dictionary of a stream with the object that holds its bytes: a range of the input
 * file, a stream in memory, or a source that is yet to be encoded. Reading finds the holder, opens
 * the stored bytes, decrypted where needed, and lets Decode put one filter after another on top.
 * Replacing data first clears the entries of the old encoding, then sets the new data object and
 * names its filter. OnGetEncodeFilter encodes while the caller writes; Encode leaves that to
 * CreateEncodeFilter, when the file is written.
 */
#include "pdf/object/stream_object.h"

#include <cstring>

#include "bse/limits.h"
#include "bse/stream/embedded_stream.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/filter_chain.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

// Inline images name their filter under short keys.
static const char* GetFilterKey(bool abbreviated) { return abbreviated ? "F" : "Filter"; }
static const char* GetParametersKey(bool abbreviated) { return abbreviated ? "DP" : "DecodeParms"; }

// The form of the filter's name decides the form of both keys. Without parameters an older entry
// would stay, so ForgetEncoding has to come first when data is replaced.
static void NameFilter(CObject& dictionary, const char* filter, const CObjectPtr& parameters) {
  const bool abbreviated = IsAbbreviatedFilterName(filter);
  dictionary.AddEntry(GetFilterKey(abbreviated), new CNameObject(filter));
  if (parameters) dictionary.AddEntry(GetParametersKey(abbreviated), parameters);
}

static void ReportWithName(BSE::IErrorContext* context, unsigned code, const char* property, const char* name) {
  auto* error = new CError(code);
  // GetName answers null for anything but a name, so a broken filter entry is reported with an
  // empty text.
  error->SetProperty(property, name ? name : "");
  BSE::ReportError(context, error);
}

static void ReportUnknownFilter(BSE::IErrorContext* context, const char* name) {
  ReportWithName(context, Code::UnknownFilter, "name", name);
}

// A range of the input file.

CEmbeddedStreamObject::CEmbeddedStreamObject(const CObject* streamObject, uint64_t offset, uint64_t length,
                                             bool isEncrypted)
    : m_link(streamObject->GetFile() ? streamObject->GetFile()->GetLink() : nullptr),
      m_objNumber(streamObject->GetObjNumber()),
      m_genNumber(streamObject->GetGenNumber()),
      m_offset(offset),
      m_length(length),
      m_isEncrypted(isEncrypted) {}

CObjectPtr CEmbeddedStreamObject::Create(const CObject* streamObject, uint64_t offset, uint64_t length,
                                         bool isEncrypted) {
  // Empty data needs neither the file nor decryption, so it can be opened even when the file is
  // gone.
  if (length == 0) return new CStreamObject(new BSE::CMemoryStream);
  return new CEmbeddedStreamObject(streamObject, offset, length, isEncrypted);
}

CEmbeddedStreamObject::~CEmbeddedStreamObject() = default;

CStreamPtr CEmbeddedStreamObject::GetStream() const {
  // The file is reached through its link, and there is no data once that leads to none.
  CFile* file = m_link ? m_link->m_file : nullptr;
  if (!file || !file->GetInputStream()) return nullptr;
  CStreamPtr window(new BSE::CEmbeddedStream(file->GetInputStream(), m_offset, m_length));
  CSecurityHandler* handler = m_isEncrypted ? file->GetSecurityHandler() : nullptr;
  // The key for an object's data can depend on its numbers, so those noted at creation are used.
  // Without an authenticated handler the bytes come as they are stored.
  return handler && handler->IsAuthenticated() ? handler->CreateDecryptFilter(window, m_objNumber, m_genNumber)
                                               : window;
}

// Data that is encoded when it is written.

CEncodedStreamObject::CEncodedStreamObject(BSE::IStream* source, const char* filter, const CObjectPtr& dictionary,
                                           const CObjectPtr& parameters)
    : m_source(source), m_isAbbreviated(IsAbbreviatedFilterName(filter)) {
  // The dictionary names the filter from now on, although the data is still plain until it is
  // written.
  NameFilter(*dictionary, filter, parameters);
}

CStreamPtr CEncodedStreamObject::OnGetDecodedStream() const {
  // This data has not been encoded, so it needs no filter, only a return to its start after
  // earlier reading.
  if (m_source) m_source->Rewind();
  return m_source;
}

CStreamPtr CEncodedStreamObject::CreateEncodeFilter(BSE::IStream* target, const CObjectPtr& stream) const {
  const char* filterKey = GetFilterKey(m_isAbbreviated);
  const char* parametersKey = GetParametersKey(m_isAbbreviated);
  // The dictionary decides, not the filter given at creation: if its entry has been deleted or is
  // no single name, the data is written without an encoder.
  CObjectPtr filter = stream[filterKey], parameters = stream[parametersKey];
  if (!filter->GetName()) return nullptr;
  CStreamPtr encoder = PDF::CreateEncodeFilter(target, filter->GetName(), stream, parameters);
  bool valid = BSE::IsValidStream(encoder.Get());
  if (!valid) {
    ReportUnknownFilter(stream->GetFile(), filter->GetName());
    // Without an encoder the data goes out plain. An entry left here would make readers decode
    // what was not encoded.
    stream->DeleteEntry(filterKey);
  }
  if (!valid || !parameters) stream->DeleteEntry(parametersKey);
  return valid ? encoder : nullptr;
}

// The data of numbered objects.

const CIndirectObject* CIndirectObject::GetHolder() const {
  // Follows values that are themselves references: if 6 holds "7 0 R" and 7 has the data, the
  // holder for 6 is 7. The walk may also end at an object without data, for which IsStream is
  // false.
  const CIndirectObject* holder = this;
  while (!holder->m_stream && holder->Value()->IsIndirect())
    holder = static_cast<const CIndirectObject*>(holder->Value());
  return holder;
}

bool CIndirectObject::IsStream() const { return GetHolder()->m_stream; }
CStreamPtr CIndirectObject::GetStream() const { return GetHolder()->m_stream->GetStream(); }
CStreamPtr CIndirectObject::GetDataStream() const { return GetHolder()->m_stream->GetDataStream(); }

CStreamPtr CIndirectObject::OnGetDecodedStream() const {
  const CIndirectObject* holder = GetHolder();
  CStreamPtr stored = holder->m_stream->GetStream();
  if (!stored) return holder->m_stream->OnGetDecodedStream();  // data that is yet to be encoded
  if (!stored->IsValid()) return nullptr;
  stored->Rewind();
  // Asks the holder, not this object, because the filter entries stand in the dictionary beside
  // the data.
  return holder->Decode(stored);
}

// The short keys are meant for inline images.
CObjectPtr CIndirectObject::GetFilterEntry(const char* key, const char* abbreviation) const {
  // The long key wins, and the short one is tried only when it is missing. Under PDF/A a short key
  // outside an inline image is reported but still used. A string under F is a file name, not a
  // filter, and brings no report.
  if (CObjectPtr entry = m_value[key]) return entry;
  CObjectPtr entry = m_value[abbreviation];
  CFile* file = GetFile();
  if (entry && file && file->GetConformance().IsPdfA() && m_generation != InlineImage && !entry->IsString())
    ReportWithName(const_cast<CIndirectObject*>(this), Code::Abbreviation, "name", abbreviation);
  return entry;
}

CStreamPtr CIndirectObject::Decode(CStreamPtr stream) const {
  CObjectPtr self(const_cast<CIndirectObject*>(this));
  CObjectPtr filter = GetFilterEntry("Filter", "F"), parameters = GetFilterEntry("DecodeParms", "DP");
  // A single name counts as one filter, and anything else that is no array as none, which returns
  // the stored bytes unchanged. More filters than the limit give no stream.
  int count = filter->IsArray() ? filter->GetSize() : filter->IsName();
  if (count > BSE::MaxNesting) return nullptr;
  // With a single filter, writers mix the forms with and without an array.
  for (int i = 0; i < count && stream; ++i) {
    // The first filter reads the stored bytes and each later one reads from the one before: for
    // [/ASCII85Decode /FlateDecode] the result inflates what the ASCII filter delivers. One that
    // fails ends the loop with null.
    CObjectPtr name = filter->IsArray() ? filter[i] : filter;
    // A lone filter may take a plain dictionary even if its name stands in an array. With several
    // filters it would be unclear whose it is, so none gets it.
    CObjectPtr own = parameters->IsArray() ? parameters[i] : count == 1 ? parameters : CObjectPtr();
    stream = OpenDecodedStream(self, name->GetName(), own, stream);
  }
  return stream;
}

// What the version or PDF/A level that a file is checked against says about a filter.
static void CheckFilterName(const CObjectPtr& object, const char* name, const CObjectPtr& parameters) {
  CFile* file = object->GetFile();
  // This only reports: the stream is already open and is returned whatever is found here.
  if (!file || !file->GetConformance().IsSet() || !name) return;
  const CConformance& target = file->GetConformance();
  // Inline images have no number of their own and are known by this special generation number.
  bool isInline = object->GetGenNumber() == CIndirectObject::InlineImage;
  auto is = [name](const char* other) { return strcmp(name, other) == 0; };
  auto report = [&](unsigned code, const char* property) { ReportWithName(object, code, property, name); };
  if (target.GetCode() < CConformance::Pdf15 && is("JPXDecode")) report(Code::ForbiddenKey, "key");
  if (target.IsPdfA()) {
    // A Crypt filter without a Name means Identity, which PDF/A allows, so only another name is
    // reported.
    CObjectPtr cryptName = parameters["Name"];
    if (is("LZWDecode") || is("LZW") || (is("Crypt") && cryptName && !EqualsName(cryptName, "Identity")))
      report(Code::ForbiddenKey, "key");
  }
  if (!isInline && IsAbbreviatedFilterName(name)) report(Code::Abbreviation, "name");
  if (isInline && (is("JBIG2Decode") || is("JPXDecode"))) report(Code::ForbiddenKey, "key");
}

CStreamPtr CIndirectObject::OpenDecodedStream(const CObjectPtr& streamObject, const char* filter,
                                              const CObjectPtr& parameters, BSE::IStream* source) {
  CStreamPtr stream = CreateDecodeFilterChain(source, filter, streamObject, parameters);
  if (!BSE::IsValidStream(stream.Get())) {
    // The operator turns a null pointer into the null object, so the report has a context in
    // either case.
    ReportUnknownFilter(streamObject.operator->(), filter);
    return nullptr;
  }
  CheckFilterName(streamObject, filter, parameters);
  return stream;
}

// New data makes the entries that described the old data wrong.
void CIndirectObject::ForgetEncoding() {
  // An object that is still only in the file is loaded first. Otherwise the new dictionary would
  // replace it and lose entries that remain right, such as the width of an image.
  if (!m_value && m_position >= 0) LoadIfNeeded();
  if (!m_value) m_value = new CDictionaryObject;
  for (const char* key : {"Filter", "DecodeParms", "F", "DP", "Length"}) m_value->DeleteEntry(key);
}

CStreamPtr CIndirectObject::OnGetEncodeFilter(const char* filter, const CObjectPtr& givenParameters) {
  ForgetEncoding();
  CStreamPtr memory(new BSE::CMemoryStream);
  // Set before the encoder is tried, so that the object has its new data even if the filter is
  // unknown. The caller then writes plain bytes, and the dictionary names no filter.
  SetStreamObject(new CStreamObject(memory));
  if (!filter) return memory;
  CObjectPtr parameters = givenParameters;
  CStreamPtr encoder = PDF::CreateEncodeFilter(memory, filter, this, parameters);
  if (!BSE::IsValidStream(encoder.Get())) {
    ReportUnknownFilter(this, filter);
    return memory;
  }
  // Comes only after the encoder has proved usable, so the entry agrees with how the bytes are
  // stored.
  NameFilter(*this, filter, parameters);
  return encoder;
}

bool CIndirectObject::Encode(BSE::IStream* source, const char* filter, const CObjectPtr& parameters) {
  ForgetEncoding();
  // A file without output brings a trace message only; the data is set all the same.
  if (filter && !(GetFile() && GetFile()->GetOutputStream()))
    BSE::Trace("E", "PDF Object", "Unable to create encode filter, file is not writable.");
  if (filter)
    SetStreamObject(new CEncodedStreamObject(source, filter, this, parameters));
  else
    SetStreamObject(new CStreamObject(source));
  return true;
}

}  // namespace PDF
