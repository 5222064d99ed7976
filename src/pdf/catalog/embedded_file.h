// A file that is carried inside a document: its data, and what the file specification says about it.
// CDocument::AddEmbeddedFile makes it an attachment; a file attachment annotation can hold one too.
#pragma once

#include <vector>

#include "bse/text/date.h"
#include "bse/text/string.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

// Changes reach the document with the next Serialize; an annotation that holds the specification directly is marked by
// the caller. Null stands for an empty text.
class CEmbeddedFile : public CSemanticObject {
public:
  static constexpr int NoAssociation = -1, DocumentAssociation = 0;  // else the number of a page

  CEmbeddedFile() { m_modDate.SetFromTime(); }

  using CSemanticObject::Load;
  // False for a file specification without a readable name. The document, if given, is searched for the associated
  // page.
  virtual bool Load(const CObjectPtr& spec, CDocument* document);
  PDF::CObject* Serialize(CDocument* document) override;
  // The stream object. It is made again only when the data or what describes it has changed.
  virtual PDF::CObject* SerializeStream(CDocument* document);

  // The decoded data. It must stay readable until the document is saved.
  const CStreamPtr& GetStream() const { return m_data; }
  void SetStream(BSE::IStream* data);

  const BSE::CWString& GetFileName() const { return m_fileName; }
  void SetFileName(const BSE::WChar* name) { Change(m_fileName, BSE::CWString(name)); }
  const BSE::CWString& GetDescription() const { return m_description; }
  void SetDescription(const BSE::WChar* description) { Change(m_description, BSE::CWString(description)); }
  int GetAssociatedPage() const { return m_associatedPage; }
  void SetAssociatedPage(int page) { Change(m_associatedPage, page); }
  const char* GetAFRelationship() const { return m_relationship.GetText(); }
  void SetAFRelationship(const char* relationship) { Change(m_relationship, CName(relationship)); }
  const char* GetSubtype() const { return m_subtype.GetText(); }  // the MIME type
  void SetSubtype(const char* subtype) { m_isDataChanged |= Change(m_subtype, CName(subtype)); }
  const BSE::CDate& GetCreationDate() const { return m_creationDate; }
  void SetCreationDate(const BSE::CDate& date) { SetDate(m_creationDate, date); }
  const BSE::CDate& GetModDate() const { return m_modDate; }
  void SetModDate(const BSE::CDate& date) { SetDate(m_modDate, date); }

  // Its value in a column of a collection. "Desc", "ModDate" and "CreationDate" are the attributes above.
  void SetCollectionField(const BSE::WChar* name, const CObjectPtr& value);

  // The keys under which it has been added to the attachments of a document.
  const std::vector<CString>& GetNames() const { return m_names; }
  void AddName(const CString& name);

private:
  template <class T>
  bool Change(T& attribute, const T& value) {
    if (attribute == value) return false;
    attribute = value;
    return m_needsUpdate = true;
  }
  void SetDate(BSE::CDate& attribute, const BSE::CDate& date);
  void LoadStream(const CObjectPtr& stream);
  CObjectPtr MakeParameters();

  CStreamPtr m_data;
  BSE::CWString m_fileName, m_description;
  BSE::CDate m_modDate, m_creationDate;
  int64_t m_size = -1;
  CString m_checkSum;
  int m_associatedPage = NoAssociation;
  CName m_relationship = "Unspecified", m_subtype = "application/octet-stream";
  CObjectPtr m_collectionItem;  // null while it is unchanged
  std::vector<CString> m_names;
  CObjectPtr m_streamObject;
  bool m_isDataChanged = true;
  bool m_isStreamLoaded = false;     // the stream object is the one that was found, which others may share
  bool m_keepsRelationship = false;  // one was found: the file may be associated with more than pages
};

// What a new embedded file is to be. All of it may be left out.
struct SEmbeddedFileAttributes {
  const BSE::WChar* fileName = nullptr;  // else the last part of the stream's name
  int associatedPage = CEmbeddedFile::NoAssociation;
  const BSE::WChar *relationship = nullptr, *subtype = nullptr, *description = nullptr;
  const BSE::CDate* modDate = nullptr;  // else that of the file, or now
};

// Null when the data can't be read. The path may be an address; it is opened for reading.
BSE::CObjectPtr<CEmbeddedFile> CreateEmbeddedFile(BSE::IStream* data, const SEmbeddedFileAttributes& attributes = {});
BSE::CObjectPtr<CEmbeddedFile> CreateEmbeddedFile(const char* path, const SEmbeddedFileAttributes& attributes = {});

}  // namespace PDF
