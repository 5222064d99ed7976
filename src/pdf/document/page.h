// One page of a document: boxes, rotation, resources and content, with what it inherits from the page tree.
#pragma once

#include <functional>
#include <memory>

#include "bse/geometry.h"
#include "bse/stream/stream.h"
#include "bse/text/cstring.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CAnnotation;
class CDocument;
class CGraphics;
class CPage_new;

// The value of the key on a node or its nearest ancestor; null when there is none.
CObjectPtr GetInheritedAttribute(const CObjectPtr& node, const char* key);
// The first object that `find` gives for the node, its "Parent" and so on.
CObjectPtr FindInAncestors(CObjectPtr node, const std::function<CObjectPtr(const CObjectPtr&)>& find);

// A handle, copied like a value. Without a dictionary it answers as an empty page in letter format. Changing it makes
// its document modified.
class CPage : public CTypedObject {
public:
  CPage(const CObjectPtr& dictionary = nullptr) : CTypedObject(dictionary) {}
  void Attach(const CObjectPtr& dictionary);

  CObjectPtr GetInheritedAttribute(const char* key) const { return PDF::GetInheritedAttribute(*this, key); }

  static BSE::CRect GetDefaultMediaBox() { return {0, 0, 612, 792}; }
  // In the page's units, always true. Each counts as absent when it has no area. A crop box is cut to the media box;
  // the inner ones are as written.
  bool GetMediaBox(BSE::CRect& box) const;
  bool GetCropBox(BSE::CRect& box) const;
  bool GetBleedBox(BSE::CRect& box) const;
  bool GetTrimBox(BSE::CRect& box) const;
  bool GetArtBox(BSE::CRect& box) const;
  void SetMediaBox(const BSE::CRect& box);
  void SetCropBox(const BSE::CRect& box);  // widens the media box if need be
  void SetBleedBox(const BSE::CRect& box);
  void SetTrimBox(const BSE::CRect& box);
  void SetArtBox(const BSE::CRect& box);
  double GetUserUnit() const;  // the points in one unit; 1 when absent or out of range
  int GetRotate() const;       // degrees clockwise as written, 0 when absent
  int GetTurn() const;         // by which the page is shown turned, 0 to 270: none for anything but whole quarters
  void SetRotate(int angle);

  // Between page space and the view: the reference box (null: the crop box) turned by the page's rotation and `extra`,
  // with its lower left corner at 0 0. `inverse` goes from the view to the page. Returns the angle from 0 to 359; `out`
  // stays as it is for anything but quarter turns.
  int TransformRect(const BSE::CRect& in, BSE::CRect& out, bool inverse, const BSE::CRect* box = nullptr,
                    int extra = 0) const;
  int TransformPoint(const BSE::CPoint& in, BSE::CPoint& out, bool inverse, const BSE::CRect* box = nullptr,
                     int extra = 0) const;

  CObjectPtr GetResources() const { return GetInheritedAttribute("Resources"); }
  CObjectPtr GetOrCreateResources();  // to be changed: what holds them is marked
  bool SetResources(const CObjectPtr& resources);
  CObjectPtr GetGroup() const { return Get("Group"); }
  void SetGroup(const CObjectPtr& group);
  bool UsesTransparency() const;  // by its resources and annotations, without reading its content
  void SetThumb(const CObjectPtr& thumb);

  // All content streams as one, with a space between them; null when there is none.
  CStreamPtr GetContents() const;
  CObjectPtr GetContentsObject() const { return Get("Contents"); }
  bool AppendContents(BSE::IStream* data);
  bool PrependContents(BSE::IStream* data);
  // A builder whose content is appended to the page. Defined in pdf/content/write.
  std::unique_ptr<CGraphics> CreateGraphics(CDocument* document) const;

  CObjectPtr GetPieceInfoPrivate(const char* application) const;
  void SetPieceInfoPrivate(const char* application, const CObjectPtr& data);
  // The name of the colorant of a preseparated page, at most `size` characters and a terminator.
  bool GetSeparationColorant(BSE::WChar* buffer, int size) const;

  // The document's object for this page; null when there is none, as after Unload. The second makes it again.
  CPage_new* GetSemanticPage() const;
  CPage_new* GetOrCreateSemanticPage() const;
  int GetPageNumber() const;  // from 1; 0 when it is not known
  int GetAnnotationCount() const;
  CAnnotation* GetAnnotation(int index) const;  // it lives until the page is unloaded
  bool AddAnnotation(CAnnotation* annotation);
  bool RemoveAnnotation(CAnnotation* annotation);

  // Frees what the page keeps in memory. Call it when a page has been dealt with: documents may have many.
  void Unload();

private:
  void BeginChange();
  void SetEntry(const char* key, const CObjectPtr& value);

  mutable CStreamPtr m_contents;
};

// A page for the time of a scope: it is unloaded at its end.
class CScopedPage : public CPage {
public:
  CScopedPage(const CPage& page) : CPage(page) {}
  ~CScopedPage() override { Unload(); }
};

}  // namespace PDF
