// One open document: its file, pages, layers, and what is kept for it while it is open.
//
// The class is written in one source file for each of its duties. Functions that make something of a higher room
// (fonts, colour spaces, metadata, form fields) are defined in that room.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "bse/event.h"
#include "pdf/document/document_part.h"
#include "pdf/document/optional_content.h"
#include "pdf/document/page.h"
#include "pdf/file/conformance.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace DOC {
class CCMS;
class CColor;
}  // namespace DOC

namespace PDF {

class CBTree;
class CColorSpace;
class CDestination;
class CDocument;
class CDPartRoot;
class CEmbeddedFile;
class CFile;
class CFont;
class CFormFieldRoot;
class CMetadata;
class COutline;
class COutputNameTree;
class CPage_new;
class CXMPEnvironment;
struct CSignatureSettings;

// How a new document is written. It is encrypted when it has a password or permissions.
struct SCreateOptions {
  CTextString userPassword = {}, ownerPassword = {};
  int permissions = -1;  // the bits of "P"; -1 and -2 restrict nothing
  int keyBits = 128;     // of RC4
  // Both "V2" (or null), "AESV2" or "AESV3".
  const char *stringMethod = nullptr, *streamMethod = nullptr;
  // See CFile::Create.
  CString id = {};
  bool writeDirectly = false;
  bool useXRefStreams = false;
};

class CDocumentEventListener : public BSE::CEventListener<CDocumentEventListener> {
public:
  virtual void OnClose(CDocument* document) {}  // before anything is released
};

class CDocument : public BSE::CEventCaller<CDocumentEventListener> {
public:
  explicit CDocument(BSE::IErrorContext* context = nullptr);
  explicit CDocument(CFile* file);  // over a file that is open already and stays the caller's
  virtual ~CDocument();

  // Closes what was open. The password may be the user's or the owner's. keepSource: so that changes can be appended.
  // The initial document of a collection is opened in its place, unless SetUnwrap(false) was called.
  // An FDF file opens the PDF that it names, wherever that is, with its annotations merged in; that is only read.
  bool Open(BSE::IStream* input, const CTextString& password, bool keepSource = false);
  // Opens the input with the annotations of an FDF file (or null) merged into it.
  bool Open(BSE::IStream* input, BSE::IStream* fdf, const CTextString& password, bool keepSource = false);
  // Closes what was open and begins an empty document, of the version that was set before (else 1.4). PDF/A cannot be
  // encrypted.
  bool Create(BSE::IStream* output, const SCreateOptions& options = {});
  bool CreateCatalog();
  // Saves what was changed; later changes make an update. Reading mends objects too, so an opened document is saved
  // only when it is modified or objects have been written: whoever changes its objects calls SetModified.
  virtual bool Commit();
  virtual bool Close();  // saves as well, unless the file is only read
  bool PrepareSave();    // brings the parts into the catalog
  bool IsOpen() const { return m_catalog; }
  // The file that was opened, also while a document within it is read. The work for that is measured by its length.
  BSE::IStream* GetInput() const;
  int64_t GetInputLength() const;
  bool IsEncrypted() const;
  bool IsCollection() const { return m_isCollection; }
  void SetUnwrap(bool unwrap) { m_unwraps = unwrap; }
  void SetAcceptFDF(bool accept) { m_acceptsFDF = accept; }  // as input; at first it is

  CFile* GetFile() const { return m_file; }
  const CObjectPtr& GetCatalog() const { return m_catalog; }
  BSE::IErrorContext* GetErrorContext() const { return m_errorContext; }
  bool IsModified() const { return m_isModified; }
  void SetModified(bool modified = true) { m_isModified = modified; }

  // Pages, from 1. A number outside gives a page without a dictionary: it looks like an empty letter page.
  // A page that the file promises but does not hold looks like that too, and is reported.
  int GetPageCount();
  CPage GetPage(int number);
  int GetPageNumber(const CPage& page);
  CPage_new* GetSemanticPage(const CObjectPtr& page);  // made if need be; null for what is no page of the document
  bool PageHasAnnotations(int number);
  bool PageHasPopupAnnotation(int number);
  // Marks a rectangle of the turned page, with an appearance. The page holds the result; null when there is no such
  // page.
  CAnnotation* AddHighlightAnnotation(int number, const BSE::CRect& rect, const DOC::CColor& color, int flags,
                                      const CTextString& contents, const CTextString& title);
  bool HasColor(int number);         // whether the page's content uses colour; asks the interpreter of content streams
  void ForgetPage(CPage_new* page);  // lets go of the document's object for a page
  CPage CreatePage();
  CPage CreateCopiedPage(const CPage& source);
  // New pages belong to the document once they are added. That writes them out with all they refer to, except what is
  // locked.
  bool AddPage(const CObjectPtr& page);
  // Gives each "q" of its content a "Q" and the reverse. Tells whether the content changes the state outside of them.
  bool BalancePageContent(CPage& page, bool& changesState);
  CBTree* GetPageTree() const { return m_pageTree.get(); }

  // Layers.
  int GetOcgCount() const { return m_optionalContent.GetCount(); }
  COCG* GetOcg(int index) const { return m_optionalContent.Get(index); }
  bool IsContentVisible(const CObjectPtr& object) const { return m_optionalContent.IsVisible(object); }
  void ApplyOCGUsage(COptionalContent::EEvent event);

  // Wrappers (pages, annotations, fields) by the number of the object they stand for. Not owned.
  BSE::IObject* FindSemanticObject(int number) const;
  bool RegisterSemanticObject(int number, BSE::IObject* object);
  void UnregisterSemanticObject(int number);

  // The version the document has or must have.
  const CConformance& GetVersion();
  int GetConformanceCode() { return GetVersion().GetCode(); }
  bool IsPdf20();  // or later
  void SetVersion(int code);
  void SetConformance(const CConformance& conformance);
  void RequireVersion(int code);
  void RequirePdfVersion(int major, int minor);
  // Declares what a developer has added to a version. Neither the version nor the level ever goes down.
  void AddExtension(const char* prefix, int major, int minor, int level);

  // Things that other rooms make once and keep until the document is closed, each kind under keys of its own.
  enum ECache {
    CachedFonts,
    CachedFontDescriptors,
    CachedFontFiles,
    CachedColorSpaces,
    CachedEncodings,
    CachedImages,
    CachedOthers,
    CacheCount
  };
  template <class T>
  T* FindCached(ECache cache, std::string_view key) const {
    return dynamic_cast<T*>(FindCachedObject(cache, key));
  }
  void Cache(ECache cache, std::string_view key, BSE::IObject* object);
  void Hold(BSE::IObject* object);  // keeps an object alive until the document is closed
  // Keeps a colour space that the file defines. These may be forgotten between pages, all at once.
  void HoldColorSpace(BSE::IObject* space) { m_colorSpaces.emplace_back(space); }
  size_t GetColorSpaceCount() const { return m_colorSpaces.size(); }
  void ForgetColorSpaces();
  int NextResourceNumber() { return m_resourceCounter++; }

  // Colours. By their DOC::EColorFamily: the three device spaces, Lab and Pattern; null for any other kind.
  CColorSpace* GetStandardColorSpace(int kind);
  CColorSpace* GetInitialColorSpace() { return GetStandardColorSpace(0); }
  DOC::CCMS* GetColorManagement(bool detach = false);  // detach: the caller owns it from now on
  void SetColorManagement(std::unique_ptr<DOC::CCMS> engine);
  void RecreateColorManagement(const char* engine);

  // Fonts that the library itself writes with; each is made once.
  CFont* CreateStandardFont(const BSE::WChar* name, const char* encoding);
  CFont* CreateInstalledFont(const BSE::WChar* name, const char* encoding);
  CFont* GetDefaultFont();
  // Corrects the Unicode maps of the loaded fonts from an ini text: a section for each font, an entry for each code.
  bool UpdateToUnicode(BSE::IStream* configuration);

  // The parts, made by the rooms that know them.
  template <class T>
  T* FindPart(EDocumentPart kind) const {
    return dynamic_cast<T*>(m_parts[static_cast<size_t>(kind)].Get());
  }
  template <class T, class... Arguments>
  T& GetPart(EDocumentPart kind, Arguments&&... arguments) {  // made from the arguments on first use
    T* part = FindPart<T>(kind);
    if (!part) SetPart(kind, part = new T(std::forward<Arguments>(arguments)...));
    return *part;
  }
  void SetPart(EDocumentPart kind, IDocumentPart* part);  // null drops it
  CDPartRoot* GetDocumentParts();                         // null when there are none
  CFormFieldRoot* GetFormFieldRoot(bool create);          // null without a form, unless one is to be made
  bool HasFormFields();

  // Metadata.
  CXMPEnvironment* GetXMPMetadata();
  CMetadata* GetMetadata();
  bool SetMetadata(CMetadata* metadata);
  bool ClearMetadata();
  void SetUpdateMetadata(bool update) { m_updatesMetadata = update; }  // producer, dates and history, when it is saved

  // The device that the document was made for. Kinds of profiles are DOC::EProfileKind; only RGB and CMYK can be added,
  // and only in the versions that the part of PDF/A allows.
  enum EOutputIntentKind { GrayIntent = 0, RGBIntent = 2, CMYKIntent = 4, NoIntent = 11 };
  CObjectPtr CreateOutputIntent(BSE::IStream* profile);  // answers the profile's object, or null
  CObjectPtr CreateOutputIntent(const char* path);
  bool AddOutputIntent(const CObjectPtr& intent, uint32_t profileVersion, int profileKind);
  void ReadOutputIntentKind();
  EOutputIntentKind GetOutputIntentKind();  // read on first use

  // Attachments by their names, beginning with those that the file has. Saved when it was changed.
  COutputNameTree& GetEmbeddedFileTree();
  // Under its file name, after "<index>" unless that is 0. Its association is changed to what the version allows.
  bool AddEmbeddedFile(CEmbeddedFile* file, unsigned index = 0);
  // The key becomes the one that was free. With `list` the file joins the list below too.
  bool AddEmbeddedFileToList(CTextString& key, const CObjectPtr& spec, bool list);
  CObjectPtr FindEmbeddedFile(const CString& key);
  CObjectPtr ResolveFileReference(const CObjectPtr& reference);  // a string that is such a key
  // The profiles are EInvoiceProfiles; null takes the profile's relationship. The thread's last error tells why not.
  bool AddInvoice(unsigned allowedProfiles, CEmbeddedFile* file, const char* relationship);

  // The specifications of all files that it carries (CEmbeddedFileList), listed on first use.
  int GetEmbeddedFileCount();
  CObjectPtr GetEmbeddedFile(int index);
  void CollectEmbeddedFiles(const CObjectPtr& node);  // adds those of a name tree
  bool HasCollection() const { return m_catalog["Collection"]; }
  bool IsInitialDocument(const CObjectPtr& spec);

  // Bookmarks; an empty root when there are none.
  COutline* GetOutlines();
  // The array that a destination of any form stands for, or an empty one.
  CDestination GetNamedDestination(const CDestination& destination) const;
  CDestination GetNamedDestination(const char* name) const;

  // Signatures. The contents are the bytes as they stand in the file; empty when the room for them was never filled.
  int GetSignatureFieldCount();
  CObjectPtr GetSignatureField(int index);
  bool ReadSignatureContents(const CSignatureSettings& signature, CFile* file, std::vector<unsigned char>& contents);

  // Tags.
  CObjectPtr GetOrCreateStructTreeRoot();
  CObjectPtr GetParentTreeEntry(int key) const;
  void SetMarked(bool marked);

  // The catalog's entries.
  bool IsDynamicXFA() const;
  CObjectPtr GetMetadataStream() const { return m_catalog["Metadata"]; }
  CObjectPtr CreateFormXObject(const BSE::CRect& box);

private:
  bool Authenticate(const CTextString& password);
  bool OpenMerged(BSE::IStream* fdf, BSE::IStream* pdf, const CTextString& password);  // null: the PDF that it names
  bool OpenWrapped(const CTextString& password, bool keepSource);
  bool OpenPayload(const CObjectPtr& embeddedFile, const CTextString& password, bool keepSource, bool required);
  void Complete(bool keepSource);
  bool Encrypt(const SCreateOptions& options);
  bool SaveForClosing();
  void ReleaseContents();
  int ReadPdfAIdentification();  // the code that the metadata claims, or 0
  bool PrepareMetadata();        // Info and the catalog's "Metadata"
  bool AllowsOutputIntent(uint32_t profileVersion, int profileKind);
  void VersionChanged();
  void MakeSemanticPage(const CObjectPtr& page, int number);
  BSE::IObject* FindCachedObject(ECache cache, std::string_view key) const;

  using CObjectCache = std::unordered_map<std::string, BSE::CObjectPtr<BSE::IObject>>;

  BSE::IErrorContext* m_errorContext;
  std::unique_ptr<CFile> m_ownFile, m_payloadFile;
  CFile* m_file;  // the one that is read: the payload's while a wrapped document is open
  CStreamPtr m_payload;
  CObjectPtr m_catalog;
  std::unique_ptr<CBTree> m_pageTree;
  std::unordered_map<int, BSE::CObjectPtr<CPage_new>> m_pages;  // by object number
  CObjectPtr m_lastResources;  // pages often share theirs, which would else be read anew for each
  std::unordered_map<int, BSE::IObject*> m_semanticObjects;
  COptionalContent m_optionalContent;
  std::array<BSE::CObjectPtr<IDocumentPart>, static_cast<size_t>(EDocumentPart::Count)> m_parts;
  std::optional<EOutputIntentKind> m_outputIntentKind;
  std::array<CObjectCache, CacheCount> m_caches;
  std::vector<BSE::CObjectPtr<BSE::IObject>> m_held, m_colorSpaces;
  std::array<CColorSpace*, 10> m_standardColorSpaces{};  // held above
  CFont* m_defaultFont = nullptr;
  std::unique_ptr<DOC::CCMS> m_colorManagement;
  CConformance m_version;
  bool m_isVersionLoaded = false;
  int m_resourceCounter = 0;
  bool m_isModified = false;
  bool m_updatesMetadata = true;
  bool m_isCollection = false;
  bool m_unwraps = true;
  bool m_acceptsFDF = true;
};

}  // namespace PDF
