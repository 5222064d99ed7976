/*
 * Moves the window through which bytes are read. A seek inside the window only shifts an index;
 * any other sets an empty window there, so that the next Peek or Get calls FillBuffer. That copies
 * a piece of the file, or shows all the bytes at once if they lie in memory.
 */
#include "linearizer/core/input.h"

#include <algorithm>

#include "linearizer/core/file.h"
#include "linearizer/core/stream.h"

void PDInput::Seek(int64_t position) {
  position = std::max<int64_t>(position, 0);
  if (position >= m_base && position - m_base <= std::ssize(m_window))
    m_position = position - m_base;
  else
    SetWindow({}, position, position);
}

void PDInput::RestoreMark() {
  if (m_mark >= 0) Seek(m_mark);
  ClearMark();
}

void PDInput::SetWindow(std::string_view window, int64_t base, int64_t position) {
  m_window = window;
  m_base = base;
  m_position = position - base;
}

bool PDInput::ShowAll(std::string_view bytes) {
  // A position of 120 in 100 bytes becomes 100, and the answer is then false.
  SetWindow(bytes, 0, std::min<int64_t>(Tell(), bytes.size()));
  return m_position < m_window.size();
}

PDFileInput::PDFileInput(PDFile& file) : PDFileInput(file, file.Tell()) {}

bool PDFileInput::FillBuffer() {
  if (const std::string_view memory = m_file.GetMemory(); !memory.empty()) return ShowAll(memory);
  const int64_t position = Tell();
  const size_t count = m_file.PeekAt(position).copy(m_buffer, sizeof m_buffer);
  SetWindow({m_buffer, count}, position, position);
  return count > 0;
}

int64_t PDFileInput::GetLength() const { return m_file.GetLength(); }

PDString PDFileInput::ReadAt(int64_t position, int64_t count) { return m_file.ReadAt(position, count); }

PDBufferInput::PDBufferInput(std::string_view bytes) : m_bytes(bytes) {}

PDBufferInput::PDBufferInput(std::unique_ptr<PDStream> stream)
    : m_owner(std::move(stream)), m_bytes(m_owner->GetText()) {}

PDBufferInput::~PDBufferInput() = default;

PDString PDBufferInput::ReadAt(int64_t position, int64_t count) {
  // substr throws if it starts beyond the end, hence the smaller value.
  return m_bytes.substr(std::min(position, GetLength()), count);
}
