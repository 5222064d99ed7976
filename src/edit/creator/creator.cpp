#include "edit/creator/creator.h"

#include "bse/shield.h"
#include "edit/creator/created_fonts.h"
#include "pdf/color/color_space.h"
#include "pdf/file/file.h"

namespace PDF {

CCreator::CCreator(BSE::IErrorContext* context) : CDocument(context), m_fonts(std::make_unique<CCreatedFonts>(*this)) {}

// The base class would save the document too, but with its fonts unfinished.
CCreator::~CCreator() {
  BSE::Shield([this] { CompletePendingObjects(); });
}

CObjectPtr CCreator::CreateObject() { return GetFile()->CreateObject(); }

bool CCreator::CompletePendingObjects() {
  const bool isComplete = CompleteCollection() && m_fonts->CompletePending();
  m_fonts->Forget();
  return isComplete;
}

bool CCreator::Commit() {
  const bool isComplete = CompletePendingObjects();
  return CDocument::Commit() && isComplete;
}

bool CCreator::Close() {
  m_deviceColorSpaces = {};
  const bool isComplete = CompletePendingObjects();
  m_schemaFieldCount = 0;
  return CDocument::Close() && isComplete;
}

}  // namespace PDF
