// Calls into the operating system.
#pragma once

#include <cerrno>

namespace BSE {

// Repeats a system call while signals interrupt it.
template <class Call>
auto Uninterrupted(Call call) {
  auto result = call();
  while (result == -1 && errno == EINTR) result = call();
  return result;
}

}  // namespace BSE
