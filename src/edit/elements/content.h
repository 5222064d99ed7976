// Writes elements as operators again. They may come in any order and from any extraction of the document; of their
// states only the difference to the element before is written.
#pragma once

#include <vector>

#include "doc/content_stream.h"
#include "edit/elements/element.h"

namespace PDF::Edit {

class CContent final : public virtual BSE::CObject, public DOC::IGenerator<CElementPtr> {
public:
  explicit CContent(DOC::IContentStream* target) : m_target(target) {}  // may be null
  DOC::IContentStream* GetTarget() const { return m_target; }

  bool Begin(COperatorSink* output);       // false while it has one
  void Add(CElementPtr element) override;  // nothing without an output
  // Restores all that is open; with `detach` it lets go of the output. False without one.
  bool End(bool detach);
  void Abandon() override;

private:
  struct SWritten {
    CStatePtr state;
    unsigned revision;
    bool hasLevel;  // a "q" stands before it
  };

  bool IsInForce(const CElementState& state) const;
  void MoveTo(CElementState* state);
  void RestoreTo(size_t count);
  void Enter(CElementState* state);

  BSE::CObjectPtr<DOC::IContentStream> m_target;
  BSE::CObjectPtr<COperatorSink> m_output;
  std::vector<SWritten> m_written;  // the chain in force, by depth
  int m_levels = 0;
};

}  // namespace PDF::Edit
