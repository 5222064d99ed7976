// Copies a document, or some of its pages, into another: pages with what they inherit, the catalog, the metadata. The
// data of streams is carried over as it is stored, and every object is written as soon as it is complete.
#pragma once

#include <map>
#include <string>

#include "edit/copy/link_copier.h"
#include "meta/pdf/xmp_environment.h"
#include "pdf/document/document.h"

namespace PDF {

class CDocumentCopier : public CLinkCopier {
public:
  static constexpr int SourcePermissions = -2;  // for SCreateOptions: encrypt as the source is

  // A document that is not given is one of the copier's own. Reports go to the parent, or to the source's file.
  explicit CDocumentCopier(BSE::IErrorContext* parent) : CDocumentCopier(parent, nullptr, nullptr) {}
  CDocumentCopier(CDocument* source, CDocument* target);
  CDocumentCopier(const CDocumentCopier& other);  // takes its parent and its five flags, nothing else
  ~CDocumentCopier() override;

  CDocument* GetSourceDocument() const { return m_sourceDocument; }
  CDocument* GetTargetDocument() const { return m_targetDocument; }
  CFile* GetSourceFile() const { return m_sourceDocument->GetFile(); }
  CFile* GetTargetFile() const { return m_targetDocument->GetFile(); }

  bool GetLinearize() const { return m_flags.linearizes; }
  void SetLinearize(bool linearize) { m_flags.linearizes = linearize; }
  bool GetLinearizeWhenBeneficial() const { return m_flags.linearizesWhenBeneficial; }
  void SetLinearizeWhenBeneficial(bool linearize) { m_flags.linearizesWhenBeneficial = linearize; }
  void SetKeepFileIdentifier(bool keep) { m_flags.keepsIdentifier = keep; }
  void SetUseObjectStreams(bool use) { m_flags.usesObjectStreams = use; }
  // The copy of a page is then a form XObject that shows its content, and no page of the target.
  void SetPagesAsForms(bool asForms) { m_flags.pagesAsForms = asForms; }
  void SetRotation(int degrees) { m_rotation = degrees; }  // added to that of every page

  // Entries for the copy's document information. False, and null, for a key or value that is null or absent.
  bool SetInfo(XML::CTextRef key, XML::CTextRef value);
  XML::CTextRef GetInfo(XML::CTextRef key) const;
  // An XMP packet in the place of the source's. False for one that can't be read; the source's then holds.
  bool SetMetadata(BSE::IStream* packet);
  bool SetMetadata(const char* path);
  void ResetTargetMetadata() { m_targetDocument->ClearMetadata(); }
  // The schemas of a PDF/A target, with its extension schemas; from CopyMetadata until Close.
  XMP::CSchemaDescriptionPool* GetSchemaPool() const { return m_schemaPool; }

  bool OpenSource(BSE::IStream* input, const CTextString& password);  // closes the one before
  void Close();
  // Replaces SourcePermissions by the source's permissions (-1 when it has none), length of key and methods.
  void GetSourceEncryption(SCreateOptions& options) const;

  // Creates the target on the output, fills it and closes it. Of the options only those for encryption count.
  bool CopyDocument(BSE::IStream* output, SCreateOptions options = {});

  // The steps of that, for a target that has been created on an output. Pages count from 1; a `last` outside the
  // document stands for its last page. Links to pages that are not copied become null.
  virtual bool CopyMetadata();
  virtual bool CopyPages(int first, int last);
  virtual bool CopyPage(int number);
  virtual bool CopyCatalog();  // replaces the target's entries of the same keys

protected:
  void Prepare();  // takes the files from the documents
  // Gives the new page the entries of the source and those that it inherits, each through CopyPageEntry (null leaves it
  // out; "Rotate" is asked for even when it is absent). The page is written afterwards.
  virtual bool FillPage(int number, const CPage& source, CPage& page);
  virtual CObjectPtr CopyPageEntry(const char* key, const CObjectPtr& value);

private:
  struct SFlags {
    bool linearizes = false, linearizesWhenBeneficial = false;
    bool keepsIdentifier = false;
    bool usesObjectStreams = true;
    bool pagesAsForms = false;
  };

  CDocumentCopier(BSE::IErrorContext* parent, CDocument* source, CDocument* target);
  bool CreateTarget(BSE::IStream* output, SCreateOptions options);
  bool Refuse(BSE::IError* error) const;
  void ReservePages(int first, int last);
  CPage NewPage(const CObjectPtr& source);
  bool CopyPageAsForm(const CPage& source);
  CObjectPtr CopyBeads(const CObjectPtr& beads);
  CObjectPtr CopyThreads(const CObjectPtr& threads);
  CObjectPtr CopyCatalogEntry(const char* key, const CObjectPtr& value);
  CObjectPtr CopyInfo();
  BSE::CObjectPtr<XMP::CPacket> CopyPacket();

  BSE::IErrorContext* m_parent;
  CDocument m_ownSource, m_ownTarget;
  CDocument *m_sourceDocument, *m_targetDocument;
  SFlags m_flags;
  int m_rotation = 0;
  std::map<std::u16string, std::u16string> m_info;
  BSE::CObjectPtr<CXMPEnvironment> m_packetEnvironment;  // must outlive the packet
  BSE::CObjectPtr<XMP::CPacket> m_packet;
  XMP::CPoolPtr m_schemaPool;
};

// One class serves whichever way objects are copied.
template <class TObjectCopier>
using CDocumentCopierT = CDocumentCopier;

}  // namespace PDF
