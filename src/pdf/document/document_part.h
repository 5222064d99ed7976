// Something that a document keeps from its first use until it is closed, and that may have to be written into the
// catalog before it is saved.
#pragma once

#include "bse/object.h"

namespace PDF {

class CDocument;

// One of each to a document. They are saved in this order.
enum class EDocumentPart {
  XMPEnvironment,
  Metadata,
  EmbeddedFiles,     // the list of them
  EmbeddedFileTree,  // their names
  Outlines,
  DPartRoot,
  Forms,
  SignatureFields,
  Annotations,
  CreatedFonts,  // complete once all else has been drawn
  Count
};

class IDocumentPart : public virtual BSE::IObject {
public:
  // False fails the save. Objects that stay locked or unwritten are written all the same.
  virtual bool PrepareSave(CDocument& document) { return true; }
  // The last call, while the document's objects can still be read. Others may hold the part for longer.
  virtual void OnClose() {}
};

}  // namespace PDF
