/*
 * Opens, closes and identifies documents, and makes the plain dictionaries and streams on which
 * the creating operations build. Opening by path wraps the file in a stream and goes on to the
 * stream overload, which diverts the document's reports to a local handler so that a failure can
 * be thrown with its last code. The glyph resource dictionary is shared state, made and locked on
 * first use. Close has it written first, then drops the adapters and closes the base class last,
 * as writing needs the file.
 */
#include "pdfdoc/adapter/document.h"

#include <charconv>

#include "bse/error_handler.h"
#include "bse/file/file_stream.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/system/uuid.h"
#include "bse/work_limit.h"
#include "doc/encoding.h"
#include "doc/path.h"
#include "pdf/color/color_space.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdfdoc/adapter/image.h"

namespace PDFDOC {
namespace {

template <class... T>
bool IsAnyOf(DOC::IResource* resource) {
  return (dynamic_cast<T*>(resource) || ...);
}

// Inline images are refused, since they live inside one content stream. Compressions have to be
// tested before the last line, which would accept them all; JBIG2 is the one kind let through.
// Null gives false.
bool IsShareable(DOC::IResource* resource) {
  if (auto* image = dynamic_cast<CImageBase*>(resource)) return !image->IsInline();
  if (IsAnyOf<DOC::IImageCompression>(resource)) return IsAnyOf<DOC::IJbig2Compression>(resource);
  return resource && !IsAnyOf<DOC::IPath, DOC::ISimpleEncoding, DOC::ICmapEncoding, DOC::IToUnicode>(resource);
}

}  // namespace

CDocument::CDocument(CErrorContextPlug* plug) : SPlugHolder{plug}, CCreator(plug) {
  const std::string id = BSE::CreateUUID();
  m_id.assign(id.begin(), id.end());
}

CDocument::~CDocument() { ClearAdapters(); }

BSE::CObjectPtr<CDocument> CDocument::NewDocument() { return new CDocument(new CErrorContextPlug); }

BSE::CObjectPtr<CDocument> CDocument::OpenDocument(BSE::IStream* input, const PDF::CTextString& password) {
  const CPtr<CDocument> document = NewDocument();
  BSE::CAPIErrorHandler errors;
  // Declared after the handler, so it is destroyed first and the plug is never left diverted to a
  // dead handler.
  const CErrorContextPlug::CConnection connection(document->GetPlug(), &errors);
  if (!document->Open(input, password)) BSE::Throw(new PDF::CError(errors.GetLastCode()));
  document->m_versionCode = document->GetConformanceCode();
  return document;
}

BSE::CObjectPtr<CDocument> CDocument::OpenDocument(const char* fileName, const PDF::CTextString& password) {
  BSE::CAPIErrorHandler errors;
  const auto input = BSE::MakeObject<BSE::CFileStream>(fileName, BSE::CFileStream::ForReading, &errors);
  if (!input->IsValid()) BSE::Throw(new PDF::CError(errors.GetLastCode()));
  return OpenDocument(input, password);
}

bool CDocument::Close() {
  ReleaseSharedResources();
  m_glyphResources.Attach(nullptr);
  m_fontPrograms.clear();
  ClearAdapters();
  return CCreator::Close();
}

bool CDocument::GetResourceKey(DOC::IResource* resource, std::u16string& key) {
  if (!IsShareable(resource)) return false;
  // Two hexadecimal digits for each byte of the pointer after the prefix: 18 characters with
  // 64-bit pointers. There is no terminating zero, so the end that to_chars returns bounds the
  // key.
  char text[2 + 2 * sizeof resource] = {'0', 'x'};
  key.assign(text, std::to_chars(text + 2, std::end(text), reinterpret_cast<uintptr_t>(resource), 16).ptr);
  return true;
}

PDF::CColorSpace* CDocument::GetOwnColorSpace(DOC::IColorSpace* space) const {
  auto* own = dynamic_cast<PDF::CColorSpace*>(space);
  return own && own->GetDocument() == this ? own : nullptr;
}

PDF::CObjectPtr CDocument::GetObjectOf(DOC::IResource* resource) const {
  if (auto* adapter = dynamic_cast<CObjectAdapter*>(resource)) {
    const PDF::CObjectPtr& object = adapter->GetObject();
    // Only an indirect object is bound to a file by its number, so a direct one passes without the
    // test.
    return object->IsIndirect() && object->GetFile() != GetFile() ? nullptr : object;
  }
  const PDF::CColorSpace* space = GetOwnColorSpace(dynamic_cast<DOC::IColorSpace*>(resource));
  return space ? space->GetObject() : nullptr;
}

PDF::CObjectPtr CDocument::NewObject(PDF::CEntries entries) {
  return PDF::AddEntries(GetFile()->CreateObject(), entries);
}

// The data are taken at once: they may be read from a document that is closed before this one is written.
PDF::CObjectPtr CDocument::NewStream(PDF::CEntries entries, BSE::IStream* data) {
  const auto bytes = BSE::MakeObject<BSE::CMemoryStream>();
  constexpr int64_t Step = 16 << 20;  // decoded data can be endless
  // Another step follows only when the last one was filled and the work limit has room. 20 MiB
  // take two: after the first the length equals end at 16 MiB, after the second it is 20 against
  // 32 and the loop stops.
  for (int64_t end = 0; data && bytes->GetLength() == end && (end == 0 || BSE::CWorkLimit::HasRoomFor(end));
       end += Step)
    if (!bytes->CopyFrom(data, Step)) BSE::Trace("E", TraceComponent, "Stream data end with a fault.");
  bytes->Rewind();
  PDF::CObjectPtr stream = NewObject(entries);
  stream->Encode(bytes, "FlateDecode", nullptr);
  return stream;
}

PDF::CObjectPtr CDocument::NewContentStream(PDF::CEntries entries) {
  PDF::CObjectPtr stream = NewObject(entries);
  stream->Encode(new BSE::CMemoryStream(" ", 1), nullptr, nullptr);
  return stream;
}

// It is locked for as long as glyphs may add to it, so that it isn't written with the first font.
PDF::CResources& CDocument::GetGlyphResources() {
  if (!m_glyphResources) m_glyphResources.Attach(PDF::MakeNumbered(*GetFile(), PDF::MakeDictionary()));
  if (!m_glyphResources->IsLocked()) {
    m_glyphResources->Lock();
    m_glyphResources->SetDirty(true);
  }
  return m_glyphResources;
}

void CDocument::ReleaseSharedResources() {
  if (!m_glyphResources->IsLocked()) return;
  m_glyphResources->Unlock();
  m_glyphResources->Flush(true);
}

}  // namespace PDFDOC
