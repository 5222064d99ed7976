// The plain bytes of a stream: decoded from a stream object or built piece by piece, and written as a new object.
#pragma once

#include <optional>

#include "linearizer/core/obj.h"

class PDStream {
public:
  virtual ~PDStream() = default;

  PDString& GetText() { return m_text; }
  const PDString& GetText() const { return m_text; }
  void SetCompress(bool isOn) { m_compresses = isOn; }

  void AppendOp(std::string_view text);  // after a blank, unless white space is there
  void AppendBytes(const void* bytes, int64_t count) { m_text.append(static_cast<const char*>(bytes), count); }

  // Knows the two ASCII filters, LZW and Flate, with their predictors; false for another, for what is no stream, and
  // for filters upon filters that make gigabytes of little.
  // Damaged Flate data gives no text, other damaged data what lies before the damage. The file resolves references.
  bool Decode(const PDValue* stream, PDFile* file);
  bool Decode(PDObj& stream);

  // Ends in a line feed; empty on failure.
  PDString Deflate() const { return Deflate(m_text); }
  static PDString Deflate(std::string_view bytes);

  // Answers the object's number, a new one for 0. A failure is in the file's error.
  virtual int64_t Write(PDFile& file, int64_t number = 0);
  virtual int64_t WriteData(PDFile& file);  // the data alone; answers its length

  // In content. Names have their "/".
  void RenameFont(std::string_view from, std::string_view to);
  void RenameResources();

protected:
  virtual void WriteDictEntries(PDFile& file) {}
  virtual std::optional<PDString> MapResourceName(const PDString& name) { return std::nullopt; }

  PDString m_text;
  bool m_compresses = false;

private:
  bool ApplyFilter(const PDString& name, const PDValue& parameters, int64_t mostBytes);
};

// Content that shows text.
class PDPgStream : public PDStream {
public:
  // The width of one character, with which runs of blanks become moves; 0 for none.
  void SetAdvance(float advance) { m_advance = advance; }

  void BeginText();  // unless a text object is open
  void EndText();    // if one is
  void EndTextAppend(std::string_view operators);
  void ShowText(std::string_view text);
  void ShowTextLine(std::string_view text);
  PDString FormatText(std::string_view text) const;

  int64_t WriteData(PDFile& file) override;

private:
  PDString FormatColumns(std::string_view text) const;

  float m_advance = 0;
  bool m_isInText = false;
};
