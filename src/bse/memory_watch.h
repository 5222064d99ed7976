// Finds out about memory that there was none of. Much that gets none costs only its own element, such as an image of a
// page, so whoever answers for the whole has to ask. File descriptors that there are none of count as memory.
#pragma once

#include <cstddef>

namespace BSE {

// Tells whether memory was refused to its thread while it lives.
class CMemoryWatch {
public:
  bool HasRunOut() const { return s_refusals != m_before; }

  // The heap notes what it refuses; this is for those who ask somebody else for memory. It also counts as a loss for
  // the thread's CWorkLimit.
  static void NoteRefusal();
  // The same after a system call that has failed, if it lacked memory or file descriptors; else nothing.
  static void NoteFailure(int number);

private:
  static constinit inline thread_local unsigned s_refusals = 0;

  const unsigned m_before = s_refusals;
};

// Whether so much is there right now. For libraries that do not survive it when there is none.
bool HasMemoryFor(size_t size);

}  // namespace BSE
