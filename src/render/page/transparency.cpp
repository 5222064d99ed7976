/*
 * Searches resources for blend modes or, if the scan asks for it, for other transparency too.
 * Finds starts a CWalk, which takes resources from a pending stack, tests their states, patterns,
 * XObjects and fonts, and puts the resources of the objects it meets on the stack in turn. Answers
 * for numbered objects go to m_answers, which all walks of one scan share, so a later walk stops
 * at what is known. A find ends the walk at once.
 */
#include "render/page/transparency.h"

#include <unordered_set>
#include <vector>

#include "bse/work_limit.h"
#include "pdf/catalog/transparency_detection.h"

namespace PDF {

namespace {

template <class Test>
bool AnyValue(const CObjectPtr& dictionary, Test&& test) {
  constexpr int EntryWork = 50;
  if (!dictionary->IsDictionary()) return false;
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd() && BSE::CWorkLimit::Spend(EntryWork);
       i = dictionary->GetNext(i))
    if (test(dictionary->GetValue(i))) return true;
  return false;
}

bool IsTranslucent(const CObjectPtr& alpha) { return alpha && alpha->GetRealValue() < 1; }

// An absent entry, an alpha of 1 and a soft mask named None count as opaque.
bool SetsTransparency(const CObjectPtr& state) {
  const CObjectPtr softMask = state["SMask"];
  return SetsBlendMode(state) || IsTranslucent(state["ca"]) || IsTranslucent(state["CA"]) ||
         (softMask && !EqualsName(softMask, "None"));
}

bool IsMaskedImage(const CObjectPtr& object) {
  return object["Mask"] || object["SMask"] || object["SMaskInData"]->GetIntegerValue() != 0;
}

}  // namespace

// Visits all that resources lead to, without recursion: chains may be long and may bite their own tails.
class CTransparencyScan::CWalk {
public:
  explicit CWalk(CTransparencyScan& scan)
      : m_answers(scan.m_answers), m_anyTransparency(scan.m_question == EQuestion::Transparency) {}

  bool Run(const CObjectPtr& root) {
    m_pending.push_back(root);
    while (!m_pending.empty()) {
      const CObjectPtr resources = m_pending.back();
      m_pending.pop_back();
      if (Visit(resources, &CWalk::TestResources)) return true;
    }
    // Only now is it known that nothing of what was seen leads to a find.
    for (int number : m_seen) m_answers.emplace(number, false);
    return false;
  }

private:
  // A direct object has no number to file an answer under, so it is tested whenever it is met.
  bool Visit(const CObjectPtr& object, bool (CWalk::*test)(const CObjectPtr&)) {
    if (!object->IsIndirect() || object->GetObjNumber() < 0) return object && (this->*test)(object);
    const int number = object->GetObjNumber();
    if (const auto known = m_answers.find(number); known != m_answers.end()) return known->second;
    // An object already seen gives false for now, which ends cycles: when form 7 has resources 8
    // that list form 7 again, 8 is put back on the stack once and then found seen.
    if (!m_seen.insert(number).second || !(this->*test)(object)) return false;
    return m_answers[number] = true;
  }

  bool TestResources(const CObjectPtr& resources) {
    return (m_anyTransparency && resources["Shading"]) || Visit(resources["ExtGState"], &CWalk::TestStates) ||
           Visit(resources["Pattern"], &CWalk::TestObjects) || Visit(resources["XObject"], &CWalk::TestObjects) ||
           Visit(resources["Font"], &CWalk::TestObjects);
  }

  bool TestStates(const CObjectPtr& states) {
    return AnyValue(states, m_anyTransparency ? SetsTransparency : SetsBlendMode);
  }

  bool TestObjects(const CObjectPtr& objects) {
    return AnyValue(objects, [this](const CObjectPtr& object) { return Visit(object, &CWalk::TestObject); });
  }

  // The object's own resources wait on the stack, so a find in them comes after this test has
  // returned and is not recorded for the object.
  bool TestObject(const CObjectPtr& object) {
    if (CObjectPtr resources = object["Resources"]) m_pending.push_back(std::move(resources));
    return m_anyTransparency && IsMaskedImage(object);
  }

  std::unordered_map<int, bool>& m_answers;
  const bool m_anyTransparency;
  std::unordered_set<int> m_seen;
  std::vector<CObjectPtr> m_pending;
};

bool CTransparencyScan::Finds(const CObjectPtr& resources) {
  const bool found = CWalk(*this).Run(resources);
  // After a find in postponed resources the root has no entry yet.
  if (resources->IsIndirect()) m_answers[resources->GetObjNumber()] = found;
  return found;
}

bool CTransparencyScan::FindsInAppearances(const CObjectPtr& annotations) {
  const auto findsInForm = [this](const CObjectPtr& form) { return Finds(form["Resources"]); };
  for (int i = 0, count = annotations->GetSize(); i < count && !BSE::CWorkLimit::IsUsedUp(); ++i) {
    const CObjectPtr normal = annotations[i]["AP"]["N"];
    // N is either one stream or a dictionary with a stream for each state.
    if (normal->IsStream() ? findsInForm(normal) : AnyValue(normal, findsInForm)) return true;
  }
  return false;
}

}  // namespace PDF
