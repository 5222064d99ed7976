#include "render/page/transparency.h"

#include <algorithm>

#include "bse/limits.h"

namespace PDF {

namespace {

using ENeed = CTransparencyScan::ENeed;

// The greatest need among the values of a dictionary.
template <class Ask>
void AskAll(const CObjectPtr& dictionary, ENeed& need, Ask&& ask) {
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd() && need != CTransparencyScan::eBlending;
       i = dictionary->GetNext(i))
    need = std::max(need, ask(dictionary->GetValue(i)));
}

ENeed GetNeedOfState(const CObjectPtr& state) {
  CObjectPtr mode = state["BM"];
  if (mode->IsArray() && mode->GetSize() == 1) mode = mode[0];
  if (mode && !EqualsName(mode, "Normal") && !EqualsName(mode, "Compatible")) return CTransparencyScan::eBlending;
  for (const char* key : {"ca", "CA"}) {
    CObjectPtr alpha = state[key];
    if (alpha && alpha->GetRealValue() < 1) return CTransparencyScan::eTransparent;
  }
  CObjectPtr softMask = state["SMask"];
  return softMask && !EqualsName(softMask, "None") ? CTransparencyScan::eTransparent : CTransparencyScan::eOpaque;
}

}  // namespace

CTransparencyScan::ENeed CTransparencyScan::Scan(const CObjectPtr& object) {
  BSE::CNesting level(m_depth);
  CObjectPtr resources = object["Resources"];
  if (!level || !resources) return eOpaque;
  ENeed need = resources["Shading"] ? eTransparent : eOpaque;
  AskAll(resources["ExtGState"], need, GetNeedOfState);
  AskAll(resources["Pattern"], need, [this](const CObjectPtr& pattern) {
    return pattern["PaintType"]->GetIntegerValue() == 1 ? ScanObject(pattern) : eOpaque;
  });
  AskAll(resources["XObject"], need, [this](const CObjectPtr& object) { return ScanObject(object); });
  return need;
}

// Numbered objects are scanned once. One that is still being scanned further up answers no: the outcome is decided
// there.
CTransparencyScan::ENeed CTransparencyScan::ScanObject(const CObjectPtr& object) {
  const int number = object->GetObjNumber();
  if (number > 0) {
    auto [known, isNew] = m_answers.try_emplace(number, eOpaque);
    if (!isNew) return known->second;
  }
  ENeed need = eOpaque;
  if (object["BBox"]) {
    need = Scan(object);
  } else if (object["Mask"] || object["SMask"] || object["SMaskInData"]->GetIntegerValue() != 0) {
    need = eTransparent;
  }
  if (number > 0) m_answers[number] = need;
  return need;
}

}  // namespace PDF
