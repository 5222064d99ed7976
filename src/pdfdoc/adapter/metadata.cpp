// The texts in the dictionary of a document's metadata stream, as entries. The packet in the stream is not touched.
#include "meta/pdf/metadata.h"
#include "bse/system/trace.h"
#include "doc/metadata_entry.h"
#include "pdfdoc/adapter/object_adapter.h"
#include "pdfdoc/adapter/page.h"
#include "pdfdoc/adapter/text.h"

namespace PDFDOC {
namespace {

// What describes the stream itself is no metadata.
bool IsStreamKey(std::string_view key) {
  // Both directions use this list: the extractor skips these keys and the generator refuses them,
  // so an added text cannot overwrite Length or Filter.
  constexpr std::string_view Keys[] = {"Type", "Subtype", "Length",  "Filter",      "DecodeParms",
                                       "F",    "DL",      "FFilter", "FDecodeParms"};
  return std::ranges::count(Keys, key);
}

class CMetadataExtractor : public BSE::CObject, public DOC::IExtractor<DOC::CMetadataEntry> {
public:
  explicit CMetadataExtractor(const PDF::CObjectPtr& stream) : m_stream(stream), m_position(stream->GetBegin()) {}

  void Reset() override { m_position = m_stream->GetBegin(); }
  DOC::CMetadataEntry GetNext() override {
    while (m_position != m_stream->GetEnd()) {
      // The position moves on before the entry is examined, so that returning from inside the loop
      // leaves it at the next one.
      const int position = std::exchange(m_position, m_stream->GetNext(m_position));
      const char* key = m_stream->GetKey(position);
      // Only strings are texts; names, numbers and other values are passed over.
      if (const PDF::CObjectPtr value = m_stream->GetValue(position); value->IsString() && !IsStreamKey(key))
        return {ToText(key), DOC::CMetadataEntry::Text, ToText(value->GetStringValue())};
    }
    // An empty entry marks the end.
    return {};
  }

private:
  PDF::CObjectPtr m_stream;
  int m_position;
};

class CMetadataGenerator : public BSE::CObject, public DOC::IGenerator<DOC::CMetadataEntry> {
public:
  explicit CMetadataGenerator(CDocument* document) : m_document(document) {}  // null takes nothing

  // Everything is checked before the dictionary is changed, and Refuse throws, so a refused entry
  // leaves no text behind. A reserved key and a null document both end as a missing stream.
  void Add(DOC::CMetadataEntry entry) override {
    const std::string key = ToUtf8(entry.key);
    if (entry.kind != DOC::CMetadataEntry::Text) Refuse("invalid metadata entry type");
    const PDF::CObjectPtr stream =
        m_document && !IsStreamKey(key) ? m_document->GetMetadata()->GetStream(true) : nullptr;
    if (!stream) Refuse("cannot add metadata");
    stream->AddEntry(key.c_str(), MakeTextString(entry.value));
    m_document->SetModified();
  }

private:
  [[noreturn]] static void Refuse(const char* reason) {
    BSE::Trace("E", TraceComponent, reason);
    BSE::Throw(BSE::UnknownError);
  }

  // Not owned: the document must outlive the generator.
  CDocument* m_document;
};

}  // namespace

BSE::CObjectPtr<DOC::IExtractor<DOC::CMetadataEntry>> CDocument::CreateMetadataExtractor(BSE::IErrorContext*) {
  return new CMetadataExtractor(GetMetadataStream());
}

BSE::CObjectPtr<DOC::IGenerator<DOC::CMetadataEntry>> CDocument::CreateMetadataGenerator() {
  return new CMetadataGenerator(this);
}

BSE::CObjectPtr<DOC::IExtractor<DOC::CMetadataEntry>> CPage::CreateMetadataExtractor(BSE::IErrorContext*) {
  return new CMetadataExtractor(nullptr);
}

BSE::CObjectPtr<DOC::IGenerator<DOC::CMetadataEntry>> CPage::CreateMetadataGenerator() {
  // With null for the document, each Add that gets as far as the stream is refused.
  return new CMetadataGenerator(nullptr);
}

}  // namespace PDFDOC
