// What delivers the data of a stream. The dictionary that describes it belongs to the numbered object that holds both.
#pragma once

#include "bse/stream/stream.h"
#include "pdf/object/object.h"

namespace PDF {

class CFileLink;

// Data in memory or in any other byte stream, encoded as the dictionary says.
class CStreamObject final : public CObject {
public:
  explicit CStreamObject(BSE::IStream* stream) : m_stream(stream) {}
  EObjectType GetType() const override { return ObjStream; }
  bool IsStream() const override { return true; }
  CStreamPtr GetStream() const override { return m_stream; }

private:
  CStreamPtr m_stream;
};

// A range of the file, as it was read or written. Outlives the file harmlessly: it then has no data.
class CEmbeddedStreamObject final : public CObject {
public:
  CEmbeddedStreamObject(const CObject* streamObject, uint64_t offset, uint64_t length, bool isEncrypted);
  // A new object of this kind, or an empty stream for a length of 0, which the constructor does not take.
  static CObjectPtr Create(const CObject* streamObject, uint64_t offset, uint64_t length, bool isEncrypted);
  ~CEmbeddedStreamObject() override;
  EObjectType GetType() const override { return ObjStream; }
  bool IsStream() const override { return true; }
  CStreamPtr GetStream() const override;

private:
  BSE::CObjectPtr<CFileLink> m_link;
  int m_objNumber, m_genNumber;
  uint64_t m_offset, m_length;
  bool m_isEncrypted;
};

// Plain data that is encoded when the file is written. Puts the filter and its parameters into the dictionary.
class CEncodedStreamObject final : public CObject {
public:
  CEncodedStreamObject(BSE::IStream* source, const char* filter, const CObjectPtr& dictionary,
                       const CObjectPtr& parameters);
  EObjectType GetType() const override { return ObjStream; }
  bool IsStream() const override { return true; }
  CStreamPtr GetStream() const override { return nullptr; }
  CStreamPtr GetDataStream() const override { return m_source; }
  CStreamPtr OnGetDecodedStream() const override;
  CStreamPtr CreateEncodeFilter(BSE::IStream* target, const CObjectPtr& stream) const override;

private:
  CStreamPtr m_source;
  bool m_isAbbreviated;  // of an inline image
};

}  // namespace PDF
