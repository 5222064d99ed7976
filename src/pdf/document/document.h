// One open document: its file, pages, layers, and what is kept for it while it is open.
//
// The class is written in one source file for each of its duties. Functions that make something of a higher room
// (fonts, colour spaces, metadata, form fields) are defined in that room.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "bse/event.h"
#include "pdf/document/optional_content.h"
#include "pdf/document/page.h"
#include "pdf/file/conformance.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace DOC {
class CCMS;
}

namespace PDF {

class CBTree;
class CColorSpace;
class CDocument;
class CFile;
class CFont;
class CPage_new;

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
  bool Open(BSE::IStream* input, const CTextString& password, bool keepSource = false);
  virtual bool Close();
  bool PrepareSave();
  bool IsOpen() const { return m_catalog; }
  bool IsEncrypted() const;
  bool IsCollection() const { return m_isCollection; }
  void SetUnwrap(bool unwrap) { m_unwraps = unwrap; }

  CFile* GetFile() const { return m_file; }
  const CObjectPtr& GetCatalog() const { return m_catalog; }
  BSE::IErrorContext* GetErrorContext() const { return m_errorContext; }
  bool IsModified() const { return m_isModified; }
  void SetModified(bool modified = true) { m_isModified = modified; }

  // Pages, from 1. A number outside gives a page without a dictionary: it looks like an empty letter page.
  // So does a page that the file promises but does not hold; that is reported.
  int GetPageCount();
  CPage GetPage(int number);
  int GetPageNumber(const CPage& page);
  CPage_new* GetSemanticPage(const CObjectPtr& page);
  bool PageHasAnnotations(int number);
  bool PageHasPopupAnnotation(int number);
  bool HasColor(int number);         // whether the page's content uses colour; asks the interpreter of content streams
  void ForgetPage(CPage_new* page);  // lets go of the document's object for a page
  CPage CreatePage();
  CPage CreateCopiedPage(const CPage& source);
  bool AddPage(const CObjectPtr& page);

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
  void SetVersion(int code);
  void SetConformance(const CConformance& conformance);
  void RequireVersion(int code);
  void RequirePdfVersion(int major, int minor);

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
  // The same for the colour spaces that the file defines. They may be forgotten between pages, all at once.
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

  // The catalog's parts.
  bool IsDynamicXFA() const;
  CObjectPtr GetMetadataStream() const { return m_catalog["Metadata"]; }
  CObjectPtr CreateFormXObject(const BSE::CRect& box);

private:
  bool Authenticate(const CTextString& password);
  bool OpenWrapped(const CTextString& password, bool keepSource);
  bool OpenPayload(const CObjectPtr& embeddedFile, const CTextString& password, bool keepSource, bool required);
  void Complete(bool keepSource);
  void ReleaseContents();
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
  std::array<CObjectCache, CacheCount> m_caches;
  std::vector<BSE::CObjectPtr<BSE::IObject>> m_held, m_colorSpaces;
  std::array<CColorSpace*, 10> m_standardColorSpaces{};  // held above
  CFont* m_defaultFont = nullptr;
  std::unique_ptr<DOC::CCMS> m_colorManagement;
  CConformance m_version;
  bool m_isVersionLoaded = false;
  int m_resourceCounter = 0;
  bool m_isModified = false;
  bool m_isCollection = false;
  bool m_unwraps = true;
};

}  // namespace PDF
