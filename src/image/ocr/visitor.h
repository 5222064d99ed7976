// Walks a tree of recognised elements. Each Visit decides whether to go on to the children of its element.
#pragma once

namespace TIFF {

// Visit takes references, so declarations are enough here; code that reaches into an element needs
// its full definition.
class COcrArtifact;
class COcrBarcode;
class COcrCaption;
class COcrFooter;
class COcrFootnote;
class COcrHeader;
class COcrHeading;
class COcrIncut;
class COcrIncutGroup;
class COcrList;
class COcrListItem;
class COcrPageSection;
class COcrParagraph;
class COcrPicture;
class COcrTable;
class COcrTableCell;
class COcrTableRow;
class COcrText;
class COcrWord;

// There is one overload for each element type declared above, chosen by the static type of the
// argument, so an element has to be passed as its concrete class. All are pure: a type added here
// keeps concrete visitors from compiling until they handle it as well.
class IOcrVisitor {
public:
  virtual ~IOcrVisitor() = default;

  virtual void Visit(COcrHeader& element) = 0;
  virtual void Visit(COcrFooter& element) = 0;
  virtual void Visit(COcrPageSection& element) = 0;
  virtual void Visit(COcrArtifact& element) = 0;
  virtual void Visit(COcrIncutGroup& element) = 0;
  virtual void Visit(COcrIncut& element) = 0;
  virtual void Visit(COcrFootnote& element) = 0;
  virtual void Visit(COcrPicture& element) = 0;
  virtual void Visit(COcrBarcode& element) = 0;
  virtual void Visit(COcrTable& element) = 0;
  virtual void Visit(COcrTableRow& element) = 0;
  virtual void Visit(COcrTableCell& element) = 0;
  virtual void Visit(COcrCaption& element) = 0;
  virtual void Visit(COcrText& element) = 0;
  virtual void Visit(COcrList& element) = 0;
  virtual void Visit(COcrListItem& element) = 0;
  virtual void Visit(COcrHeading& element) = 0;
  virtual void Visit(COcrParagraph& element) = 0;
  virtual void Visit(COcrWord& element) = 0;
};

}  // namespace TIFF
