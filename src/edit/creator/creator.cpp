/*
 * Saves a document whose subset fonts and collection can be written only once their use is known.
 * Commit, Close and the destructor first run CompletePendingObjects, then leave the saving to
 * CDocument. The font and CMap methods hand their work to free functions of the same names.
 */
#include "edit/creator/creator.h"

#include "bse/shield.h"
#include "edit/creator/created_fonts.h"
#include "edit/creator/font_completion.h"
#include "pdf/color/color_space.h"
#include "pdf/file/file.h"

namespace PDF {

CCreator::CCreator(BSE::IErrorContext* context) : CDocument(context) {}

// The base class would save the document too, but with its collection unfinished.
CCreator::~CCreator() {
  BSE::Shield([this] { CompletePendingObjects(); });
}

CObjectPtr CCreator::CreateObject() { return GetFile()->CreateObject(); }

bool CCreator::CompletePendingObjects() {
  auto* fonts = FindPart<CCreatedFonts>(EDocumentPart::CreatedFonts);
  // Kept in a variable so that the collection is completed even when a font fails.
  const bool isCollectionComplete = CompleteCollection();
  return (!fonts || fonts->CompletePending()) && isCollectionComplete;
}

bool CCreator::Commit() {
  const bool isComplete = CompletePendingObjects();
  // The base comes first in the expression: it must save even after a failed completion.
  return CDocument::Commit() && isComplete;
}

bool CCreator::Close() {
  // These choices depend on the version and output intent of the document now closing.
  m_deviceColorSpaces = {};
  const bool isComplete = CompletePendingObjects();
  m_schemaFieldCount = 0;
  return CDocument::Close() && isComplete;
}

bool CCreator::CompleteCIDFont(CFont* font) { return font && PDF::CompleteCIDFont(*this, *font); }
bool CCreator::CompleteSimpleFont(CFont* font) { return font && PDF::CompleteSimpleFont(*this, *font); }

CObjectPtr CCreator::CreateToUnicodeCMap(const uint8_t* usage, int count, const BSE::WChar* unicodes, bool twoBytes,
                                         bool usedOnly, const BSE::WChar* name) {
  return PDF::CreateToUnicodeCMap(*this, usage, count, unicodes, twoBytes, usedOnly, name);
}

}  // namespace PDF
