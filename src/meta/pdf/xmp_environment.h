// What all XMP of one document shares: the pool of its names, the built-in schemas, and the way of its reports.
#pragma once

#include <array>

#include "meta/schema/built_in_schemas.h"
#include "meta/xmp/packet_parser.h"
#include "pdf/document/document_part.h"

namespace PDF {

// Notes whether anything worse than information has passed.
class CXMPErrorContext : public BSE::CBasicErrorContext {
public:
  using CBasicErrorContext::CBasicErrorContext;
  void Report(BSE::IError* error) override;

  // For PDF/A: deprecated attributes of a packet's header are reported as forbidden.
  void SetStrict(bool strict) { m_isStrict = strict; }
  bool IsOk() const { return m_isOk; }
  void SetOk() { m_isOk = true; }

private:
  bool m_isStrict = false;
  bool m_isOk = true;
};

// What the XMP of one document shares. Its packets report through it, and must not outlive it.
class CXMPEnvironment : public BSE::CObject, public IDocumentPart {
public:
  // Pool and context may be null.
  CXMPEnvironment(XML::CUriPool* uriPool, BSE::IErrorContext* parent)
      : m_uriPool(uriPool ? uriPool : new XML::CUriPool), m_errorContext(parent) {}

  XML::CUriPool* GetUriPool() const { return m_uriPool; }
  CXMPErrorContext* GetErrorContext() { return &m_errorContext; }

  BSE::CObjectPtr<XMP::CPacket> CreatePacket() { return new XMP::CPacket(m_uriPool, &m_errorContext); }
  // Null when the stream holds no XML that can be read.
  BSE::CObjectPtr<XMP::CPacket> ParsePacket(BSE::IStream* stream, const XMP::SReadOptions& options = {}) {
    return XMP::CPacketParser(options).Parse(stream, m_uriPool, &m_errorContext);
  }

  // By its XMP::ESchemaTable; built on first request. Null for any other number.
  XMP::CSchemaDescriptionPool* GetSchemaPool(unsigned table);
  // What a document of this part of PDF/A is held against; 0 for any other document.
  XMP::CSchemaDescriptionPool* GetSchemaPoolOfPart(int part);

  void OnClose() override { m_errorContext.SetParentContext(nullptr); }

private:
  BSE::CObjectPtr<XML::CUriPool> m_uriPool;
  std::array<XMP::CPoolPtr, XMP::SchemaTableCount> m_schemaPools;
  CXMPErrorContext m_errorContext;
};

}  // namespace PDF
