// One tree of XMP values as it is stored: RDF/XML between two processing instructions, the header and the trailer.
#pragma once

#include "bse/stream/stream.h"
#include "meta/xmp/meta.h"

namespace XMP {

inline constexpr char16_t PacketId[] = u"W5M0MpCehiHzreSzNTczkc9d";

class CPacket : public BSE::CObject, public BSE::CBasicErrorContext {
public:
  // A packet with an empty root. Pool and parent may be null.
  CPacket(XML::CUriPool* uriPool, BSE::IErrorContext* parent)
      : CBasicErrorContext(parent), m_meta(new CMeta(nullptr, uriPool, this)) {}

  bool IsValid() const override { return m_meta; }
  CMeta* GetMeta() const { return m_meta; }
  CMeta* SetMeta(CMeta* meta);  // it reports to the packet from now on

  // What the header and trailer said besides begin, id and end. None of it is written.
  CTextRef GetHeaderAttribute(CTextRef name) const { return m_header.Lookup(name); }
  void SetHeaderAttribute(CTextRef name, CTextRef value) { m_header.SetAt(name, value); }
  void RemoveHeaderAttribute(CTextRef name) { m_header.RemoveKey(name); }
  CTextRef GetTrailerAttribute(CTextRef name) const { return m_trailer.Lookup(name); }
  void SetTrailerAttribute(CTextRef name, CTextRef value) { m_trailer.SetAt(name, value); }
  void RemoveTrailerAttribute(CTextRef name) { m_trailer.RemoveKey(name); }
  bool IsReadOnly() const { return m_isReadOnly; }
  void SetReadOnly(bool readOnly) { m_isReadOnly = readOnly; }

  // UTF-8 without padding, one rdf:Description for each namespace. False without a root and when the stream fails.
  [[nodiscard]] bool Write(BSE::IStream* stream) const;

private:
  BSE::CObjectPtr<CMeta> m_meta;
  BSE::CStringMap<BSE::WChar> m_header, m_trailer;
  bool m_isReadOnly = false;
};

}  // namespace XMP
