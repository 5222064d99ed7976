// The colour spaces of a PDF document, and the factory that makes one from any object that defines it.
//
// A document owns every space made for it. The results of Create are borrowed and stay valid until the page is done;
// whoever needs one longer, but no longer than the document is open, counts a reference. Equal definitions give the
// same space, so its profile and transforms are built once.
#pragma once

#include <string>

#include "bse/object.h"
#include "doc/color_space.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;

class CColorSpace : public virtual DOC::CColorSpace {
public:
  // The space for a name, an array or a bare ICC profile stream; null when the object defines none.
  static CColorSpace* Create(CDocument* document, const CObjectPtr& object);

  // The space for an array that has just been written: one of its own, which may be changed.
  static CColorSpace* CreateUnshared(CDocument* document, const CObjectPtr& array);

  // The document's own space for "DeviceGray" (or "G"), "DeviceRGB" ("RGB"), "DeviceCMYK" ("CMYK") and "Pattern"; null
  // for any other name.
  static CColorSpace* GetDeviceColorSpace(CDocument* document, const char* name);
  // The document's own device space of that number of components: 1, 3 or 4.
  static CColorSpace* GetDeviceColorSpace(CDocument* document, int components);

  // A text that is the same for equal definitions. False when the space can't be shared that way.
  static bool MakeKey(const CObjectPtr& object, std::string& key);

  ~CColorSpace() override;

  // The object that defines the space.
  const CObjectPtr& GetObject() const { return m_object; }
  CDocument* GetDocument() const { return m_document; }

  CColorSpace* GetAlternateColorSpace() const override { return nullptr; }
  CColorSpace* GetBaseColorSpace() const override { return nullptr; }
  void Finalize() override;

protected:
  CColorSpace(CDocument* document, CObjectPtr object);

  // A space that another one can stand on: any but a pattern space, and none that stands on too many others itself.
  CColorSpace* CreateAlternate(const CObjectPtr& object);

  CObjectPtr m_object;
  CDocument* m_document;

private:
  int m_height = 0;  // of the longest chain of spaces below
};

using CColorSpacePtr = BSE::CObjectPtr<CColorSpace>;

class CDeviceGrayColorSpace : public CColorSpace, public DOC::CDeviceGrayColorSpace {
public:
  explicit CDeviceGrayColorSpace(CDocument* document);
};

class CDeviceRGBColorSpace : public CColorSpace, public DOC::CDeviceRGBColorSpace {
public:
  explicit CDeviceRGBColorSpace(CDocument* document);
};

class CDeviceCMYKColorSpace : public CColorSpace, public DOC::CDeviceCMYKColorSpace {
public:
  explicit CDeviceCMYKColorSpace(CDocument* document);
};

}  // namespace PDF
