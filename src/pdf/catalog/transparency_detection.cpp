/*
 * Looks for transparency in the resources of a page and in the appearances of its annotations. A
 * search takes resource dictionaries from a waiting list, tests their graphics states and images,
 * and adds the resources of the forms it meets, so deep nesting costs no stack. One memo of object
 * numbers goes through all the searches for a page. A search enters numbers before it has looked
 * at what lies below them, so it must take them out again when it finds something.
 */
#include "pdf/catalog/transparency_detection.h"

#include <algorithm>
#include <vector>

#include "pdf/document/page.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// A missing opacity falls back to 1 and so counts as opaque.
bool IsBelowOne(const CObjectPtr& opacity) { return GetReal(opacity, 1) < 1; }

bool IsTransparentState(const CObjectPtr& state) {
  return IsBelowOne(state["ca"]) || IsBelowOne(state["CA"]) || state["SMask"]->IsDictionary() || SetsBlendMode(state);
}

bool HasPartialSamples(const CObjectPtr& mask) {
  const int bits = GetInteger(mask["BitsPerComponent"]);
  // One-bit samples can only be fully clear or fully opaque, so they need no reading; 2, 4 or 16
  // bits count as partial unread.
  if (bits != 8) return bits != 1;
  const CStreamPtr samples = mask->OnGetDecodedStream();
  // A mask that can't be decoded counts as having no partial samples.
  if (!BSE::IsValidStream(samples.Get())) return false;
  unsigned char block[8192];
  while (const size_t count = samples->Read(block, sizeof block))
    if (std::any_of(block, block + count, [](unsigned char sample) { return sample != 0 && sample != 255; }))
      return true;
  return false;
}

// Takes all that it meets for opaque, and takes that back when it finds something that is not.
class CTransparencySearch {
public:
  explicit CTransparencySearch(CTransparencyMemo& memo) : m_memo(memo) {}

  void AddResources(const CObjectPtr& resources) {
    if (IsNew(resources)) m_waiting.push_back(resources);
  }
  void AddForm(const CObjectPtr& form) {
    if (form->IsStream() && IsNew(form)) AddResources(form["Resources"]);
  }

  bool Finds() {
    while (!m_waiting.empty()) {
      // Taken off the list before the search, because FindsInXObjects may add to m_waiting and so
      // move its elements.
      const CObjectPtr resources = std::move(m_waiting.back());
      m_waiting.pop_back();
      if (FindsInStates(resources["ExtGState"]) || FindsInXObjects(resources["XObject"])) {
        // Only what this search assumed is withdrawn; numbers that earlier searches left in the
        // memo stay.
        for (int number : m_assumed) m_memo.erase(number);
        return true;
      }
    }
    return false;
  }

private:
  // A direct dictionary has no number and is new each time. An indirect one is new only once,
  // which also ends the search when forms refer to each other in a circle.
  bool IsNew(const CObjectPtr& object) {
    if (!object->IsDictionary() || !object->IsIndirect()) return object->IsDictionary();
    if (!m_memo.insert(object->GetObjNumber()).second) return false;
    m_assumed.push_back(object->GetObjNumber());
    return true;
  }

  static bool FindsInStates(const CObjectPtr& states) {
    for (int i = states->GetBegin(); i != states->GetEnd(); i = states->GetNext(i))
      if (IsTransparentState(states->GetValue(i))) return true;
    return false;
  }

  bool FindsInXObjects(const CObjectPtr& objects) {
    if (!IsNew(objects)) return false;
    for (int i = objects->GetBegin(); i != objects->GetEnd(); i = objects->GetNext(i)) {
      const CObjectPtr object = objects->GetValue(i);
      if (EqualsName(object["Subtype"], "Form")) AddForm(object);
      if (EqualsName(object["Subtype"], "Image") && ImageHasSoftMask(m_memo, object)) return true;
    }
    return false;
  }

  CTransparencyMemo& m_memo;
  std::vector<CObjectPtr> m_waiting;
  std::vector<int> m_assumed;
};

CObjectPtr ChooseAppearance(const CObjectPtr& annotation) {
  const CObjectPtr normal = annotation["AP"]["N"];
  if (normal->IsStream()) return normal;
  // With several appearances, the state named by AS comes first; V serves when AS is no name or
  // names none of them.
  for (const char* key : {"AS", "V"}) {
    const CObjectPtr state = annotation[key];
    if (state->IsName() && normal[state->GetName()]) return normal[state->GetName()];
  }
  return nullptr;
}

bool AnnotationUsesTransparency(CTransparencyMemo& memo, const CObjectPtr& annotation) {
  if (const CObjectPtr appearance = ChooseAppearance(annotation)) return FormUsesTransparency(memo, appearance);
  const CObjectPtr subtype = annotation["Subtype"];
  // Without an appearance the subtype decides: these four count only if CA is below 1, a Highlight
  // always does, and the rest never do.
  for (const char* translucent : {"Text", "FreeText", "Underline", "StrikeOut"})
    if (EqualsName(subtype, translucent)) return IsBelowOne(annotation["CA"]);
  return EqualsName(subtype, "Highlight");
}

}  // namespace

bool SetsBlendMode(const CObjectPtr& state) {
  CObjectPtr mode = state["BM"];
  // An array of one name means that name. A longer array equals no name, so it counts as a blend
  // mode.
  if (mode->IsArray() && mode->GetSize() == 1) mode = mode[0];
  return mode && !EqualsName(mode, "Normal") && !EqualsName(mode, "Compatible");
}

bool ResourcesUseTransparency(CTransparencyMemo& memo, const CObjectPtr& resources) {
  CTransparencySearch search(memo);
  search.AddResources(resources);
  return search.Finds();
}

bool FormUsesTransparency(CTransparencyMemo& memo, const CObjectPtr& form) {
  CTransparencySearch search(memo);
  search.AddForm(form);
  return search.Finds();
}

bool ImageHasSoftMask(CTransparencyMemo& memo, const CObjectPtr& image) {
  if (HasFilter(image["Filter"], EFilter::JPX) && GetInteger(image["SMaskInData"]) != 0) return true;
  const CObjectPtr mask = image["SMask"];
  if (!mask->IsStream() || memo.contains(mask->GetObjNumber())) return false;
  if (HasPartialSamples(mask)) return true;
  // Entered only after the samples have been read, so this number needs no withdrawal. A mask with
  // partial samples returned above and stays out.
  if (mask->IsIndirect()) memo.insert(mask->GetObjNumber());
  return false;
}

bool CPage::UsesTransparency() const {
  CTransparencyMemo memo;
  if (ResourcesUseTransparency(memo, GetResources())) return true;
  const CObjectPtr annotations = Get("Annots");
  for (int i = 0; annotations->IsArray() && i < annotations->GetSize(); ++i)
    if (AnnotationUsesTransparency(memo, annotations[i])) return true;
  return false;
}

}  // namespace PDF
