// Copies annotations out of their document.
#pragma once

#include <unordered_set>

#include "edit/copy/link_copier.h"

namespace FDF {

// An annotation loses its page and, unless it is a stamp, its appearances; so do its pop-up, its parent and the one
// that it answers. Nothing is written until the caller does so.
class CAnnotCopier : public PDF::CLinkCopier {
public:
  CAnnotCopier(PDF::CFile* source, PDF::CFile* target) : CLinkCopier(source, target) { SetFlush(false); }
  PDF::CObjectPtr CopyAnnotation(const PDF::CObjectPtr& annotation);

protected:
  void OnFill(const PDF::CObjectPtr& source, const PDF::CObjectPtr& copy) override;
  PDF::CObjectPtr OnDictionaryEntry(const char* key, const PDF::CObjectPtr& value) override;

private:
  enum EPlace { Elsewhere, InAnnotation, InStamp };
  static EPlace GetPlaceIn(const PDF::CObjectPtr& annotation);

  EPlace m_place = Elsewhere;
  std::unordered_set<int> m_annotations;  // by their numbers in the source
};

}  // namespace FDF
