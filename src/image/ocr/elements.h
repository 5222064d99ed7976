// What optical character recognition finds on a page: a tree of layout and text in which each element owns its
// children. The interfaces say which kind of element may stand where.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "image/ocr/visitor.h"

namespace TIFF {

class IOcrElement {
public:
  virtual ~IOcrElement() = default;
  virtual void Accept(IOcrVisitor& visitor) = 0;
};

class IOcrPageElement : public virtual IOcrElement {};
class IOcrPageSectionElement : public virtual IOcrPageElement {};
class IOcrContentElement : public virtual IOcrPageSectionElement {};
class IOcrTableElement : public virtual IOcrElement {};
class IOcrTextElement : public virtual IOcrElement {};
class IOcrParagraphElement : public virtual IOcrTextElement {};

template <class T>
class COcrContainer : public virtual IOcrElement {
public:
  ~COcrContainer() override {
    for (std::unique_ptr<T>& child : children) child.reset();
  }

  std::vector<std::unique_ptr<T>> children;  // in reading order, in which they are destroyed too; some may be null
};

// Where an element stands in the image, in pixels, and how sure the engine is of it, in percent.
class COcrBlock {
public:
  int32_t left = 0, top = 0, right = 0, bottom = 0;
  int32_t confidence = 0;
};

class COcrTextFragment {
public:
  virtual ~COcrTextFragment() = default;

  std::u16string text;
};

// Text.

class COcrWord : public COcrBlock, public COcrContainer<COcrTextFragment>, public virtual IOcrParagraphElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrParagraph : public COcrBlock, public COcrContainer<IOcrParagraphElement>, public virtual IOcrTextElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrHeading : public COcrParagraph {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrListItem : public COcrContainer<IOcrTextElement>, public virtual IOcrElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrList : public COcrContainer<COcrListItem>, public virtual IOcrTextElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrText : public COcrContainer<IOcrTextElement>, public virtual IOcrContentElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

// Tables, pictures and barcodes.

class COcrCaption : public COcrContainer<IOcrContentElement>, public virtual IOcrTableElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrTableCell : public COcrContainer<IOcrContentElement>, public virtual IOcrElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrTableRow : public COcrContainer<COcrTableCell>, public virtual IOcrTableElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrTable : public COcrContainer<IOcrTableElement>, public virtual IOcrContentElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrPicture : public COcrBlock, public COcrContainer<COcrCaption>, public virtual IOcrContentElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrBarcode : public COcrBlock, public virtual IOcrContentElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }

  std::string value;
};

// The layout of a page.

class COcrIncut : public COcrContainer<IOcrContentElement>, public virtual IOcrPageSectionElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrIncutGroup : public COcrContainer<COcrIncut>, public virtual IOcrPageSectionElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrFootnote : public COcrContainer<IOcrContentElement>, public virtual IOcrPageSectionElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrPageSection : public COcrContainer<IOcrPageSectionElement>, public virtual IOcrPageElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrHeader : public COcrContainer<IOcrContentElement>, public virtual IOcrPageElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrFooter : public COcrContainer<IOcrContentElement>, public virtual IOcrPageElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

class COcrArtifact : public COcrContainer<IOcrContentElement>, public virtual IOcrPageElement {
public:
  void Accept(IOcrVisitor& visitor) override { visitor.Visit(*this); }
};

}  // namespace TIFF
