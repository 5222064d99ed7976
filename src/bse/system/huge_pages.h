// Memory in huge pages. Fresh memory costs a fault for each page, and in a process that converts one document these
// faults take longer than the painting; one huge page stands for 512 of them.
#pragma once

#include <cstddef>
#include <cstdint>

namespace BSE {

inline constexpr size_t HugePage = 2 << 20;

inline size_t GetDistanceToHugePage(const void* address) { return -reinterpret_cast<uintptr_t>(address) % HugePage; }

// Asks for huge pages under the next megabytes that malloc hands out, which serves the libraries that we call too.
// Acts once, and only in a process that has one thread and has hardly used its heap; no option of malloc is set.
void PrepareYoungHeap();
// Whether that was done, and serves the calling thread.
bool IsHeapPrepared();

}  // namespace BSE
