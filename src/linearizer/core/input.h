// Sources of characters for the tokenizer. Each shows a window onto its bytes, which FillBuffer moves on.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "linearizer/core/string.h"

class PDFile;
class PDStream;

class PDInput {
public:
  static constexpr int End = -1;

  PDInput() = default;
  PDInput(const PDInput&) = delete;
  PDInput& operator=(const PDInput&) = delete;
  virtual ~PDInput() = default;

  // The next byte, or End.
  int Peek() { return AtEnd() ? End : static_cast<unsigned char>(m_window[m_position]); }
  int Get() { return AtEnd() ? End : static_cast<unsigned char>(m_window[m_position++]); }
  bool AtEnd() { return m_position >= m_window.size() && !FillBuffer(); }

  int64_t Tell() const { return m_base + static_cast<int64_t>(m_position); }
  void Seek(int64_t position);  // beyond the end is at the end

  // One place to come back to, from any distance.
  void SetMark() { m_mark = Tell(); }
  void RestoreMark();
  void ClearMark() { m_mark = -1; }

  // Called when the window is used up. True when it holds a byte again.
  virtual bool FillBuffer() = 0;
  virtual int64_t GetLength() const = 0;
  virtual PDString ReadAt(int64_t position, int64_t count) = 0;  // fewer bytes where the source ends
  virtual PDFile* GetFile() const { return nullptr; }

protected:
  void SetWindow(std::string_view window, int64_t base, int64_t position);
  // For a source whose window is all of it.
  bool ShowAll(std::string_view bytes);

private:
  std::string_view m_window;
  size_t m_position = 0;  // in the window
  int64_t m_base = 0;     // of the window in the source
  int64_t m_mark = -1;
};

// Begins where the file stands and keeps a position of its own, so that other objects may be read in between.
class PDFileInput final : public PDInput {
public:
  explicit PDFileInput(PDFile& file);
  PDFileInput(PDFile& file, int64_t position) : m_file(file) { Seek(position); }

  bool FillBuffer() override;
  int64_t GetLength() const override;
  PDString ReadAt(int64_t position, int64_t count) override;
  PDFile* GetFile() const override { return &m_file; }

private:
  PDFile& m_file;
  char m_buffer[1024];
};

class PDBufferInput : public PDInput {
public:
  explicit PDBufferInput(std::string_view bytes);  // they must outlive the input
  PDBufferInput(const char* bytes, int64_t length) : PDBufferInput(std::string_view(bytes, length)) {}
  explicit PDBufferInput(std::unique_ptr<PDStream> stream);
  ~PDBufferInput() override;

  bool FillBuffer() override { return ShowAll(m_bytes); }
  int64_t GetLength() const override { return std::ssize(m_bytes); }
  PDString ReadAt(int64_t position, int64_t count) override;

private:
  std::unique_ptr<PDStream> m_owner;
  std::string_view m_bytes;
};

using BufInput = PDBufferInput;  // over the text of a stream that is scanned again
