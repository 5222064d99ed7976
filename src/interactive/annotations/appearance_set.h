// The forms that show an annotation: those of the file's "AP", which are read only when asked for, and those set since.
// Each of the three kinds (0 normal, 1 rollover, 2 down) has one form for all states or one for each state.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CAppearanceSet {
public:
  void Read(const CObjectPtr& dictionary);  // forgets all that was set
  // A new "AP" with all forms, which the set then stands on; null when there are none.
  CObjectPtr Write();

  CObjectPtr Get(int kind, const char* state) const;
  void Set(int kind, const char* state, const CObjectPtr& form);
  bool HasState(const char* state) const;
  std::vector<const char*> GetStates() const;
  void ClearStates();

private:
  struct SSetForm {
    int kind;
    std::optional<std::string> state;
    CObjectPtr form;
  };

  CObjectPtr GetStored(int kind) const;  // a form, a dictionary of them, or null
  CObjectPtr GetStoredStates(int kind) const;

  CObjectPtr m_stored;
  std::vector<SSetForm> m_set;  // these go before the stored ones
  unsigned m_droppedKinds = 0;  // a bit for each kind whose stored forms no longer count
};

}  // namespace PDF
