// Finds out from its resources, before content is painted, what kind of surface it needs.
#pragma once

#include <unordered_map>

#include "pdf/object/object.h"

namespace PDF {

class CTransparencyScan {
public:
  enum class EQuestion {
    BlendModes,    // it then matters what the content is painted on
    Transparency,  // blend modes, opacity, masks, shadings
  };

  explicit CTransparencyScan(EQuestion question) : m_question(question) {}

  // Looks into the forms, patterns and fonts of the resources, too, at any depth. What several resources share is
  // looked at once.
  bool Finds(const CObjectPtr& resources);
  // Looks into the normal appearances of an array of annotations, in all their states.
  bool FindsInAppearances(const CObjectPtr& annotations);

  void Clear() { m_answers.clear(); }
  // Between pages: forgets the answers once they are many.
  void Trim() {
    constexpr size_t MostKept = 4096;
    if (m_answers.size() > MostKept) Clear();
  }

private:
  class CWalk;

  EQuestion m_question;
  std::unordered_map<int, bool> m_answers;  // by object number
};

}  // namespace PDF
