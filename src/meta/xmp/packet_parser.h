// Reads an XMP packet in UTF-8, UTF-16 or UTF-32, with or without its wrapper.
#pragma once

#include <optional>

#include "bse/stream/charset_reader.h"
#include "meta/xml/document.h"
#include "meta/xmp/packet.h"

namespace XMP {

struct SReadOptions {
  BSE::TEncoding encoding = {};  // none: detected
  unsigned level = 1;            // see CRdfParser
  bool check = false;            // report everything, not only what costs data
  const CUri* baseUri = nullptr;
};

class CPacketParser {
public:
  explicit CPacketParser(const SReadOptions& options = {}) : m_options(options) {}

  // From the start of the stream. Null, after a report, when it holds no XML that can be read; a packet without
  // properties when that holds no XMP. Pool and context may be null.
  BSE::CObjectPtr<CPacket> Parse(BSE::IStream* stream, XML::CUriPool* uriPool, BSE::IErrorContext* context);
  bool HasFailed() const { return m_hasFailed; }        // something or all of it could not be read
  bool HasFoundMeta() const { return m_hasFoundMeta; }  // else the packet is an empty one

private:
  struct SAttribute {
    std::u16string name, value;
    size_t spaceBefore;
  };

  BSE::CObjectPtr<XML::CDocument> ParseXml(BSE::IStream* stream, BSE::IErrorContext* context);
  XML::CElement* ParseWrapper(XML::CDocument* document);
  static std::optional<SAttribute> ParseAttribute(std::u16string_view& text);
  template <class Take>
  void ForEachAttribute(XML::CNode* instruction, const char* part, Take take);
  void ParseHeader(XML::CNode* instruction);
  void ParseTrailer(XML::CNode* instruction);
  XML::CElement* FindRdfElement(XML::CElement* element);
  BSE::CObjectPtr<CMeta> ParseMeta(XML::CElement* element);
  template <class... Properties>
  void Check(bool isSound, BSE::IErrorContext* context, unsigned code, Properties... properties);

  const SReadOptions m_options;
  BSE::CObjectPtr<CPacket> m_packet;
  bool m_hasFailed = false, m_hasFoundMeta = false;
};

}  // namespace XMP
