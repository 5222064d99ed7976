// Turns objects into the syntax of PDF: single values, numbered objects with their data, and the cross references and
// trailer that end a file. Strings and streams are encrypted here, on their way out.
//
// The operations that answer nothing leave failures to the output, whose Finish tells of them. Between operations the
// output stands at its end.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "bse/stream/buffered_stream.h"
#include "bse/text/cstring.h"
#include "pdf/object/object.h"

namespace PDF {

class CByteRangeObject;
class CContentsObject;
class CSecurityHandler;
class CXRefTable;

class CGenerator {
public:
  explicit CGenerator(CFile* file);  // writes into the file's output stream, from where that stands
  // A generator without a file encrypts nothing. A bare one writes numbered objects as their values only, for object
  // streams. One with an owner fails on a numbered object that refers to one of any other file.
  explicit CGenerator(BSE::CBufferedOutputStream* output, bool bare = false, const CFile* owner = nullptr);
  virtual ~CGenerator();

  // Values, without white space around them.
  void WriteName(const char* name);
  void WriteInteger(int64_t value);
  void WriteReal(double value);
  void WriteString(const CString& bytes);  // literal or hexadecimal, whichever is shorter; never encrypted
  void WriteReference(const CObjectPtr& object);
  void WriteArray(const CObjectPtr& array);
  void WriteDictionary(const CObjectPtr& dictionary);
  void WriteObject(const CObjectPtr& object);
  // Values with an outermost dictionary on one line, as content streams have it.
  void WriteContentDictionary(const CObjectPtr& dictionary);
  void WriteContentObject(const CObjectPtr& object);

  // Bytes as they are, and a format as Sprintf takes it.
  void WriteText(std::string_view text);
  void Printf(const char* format, ...);
  bool HadStrayReference() { return std::exchange(m_hasStrayReference, false); }  // since it was last asked
  [[nodiscard]] bool Flush();  // false also when any write before has failed

  // Writes an object that was changed and is not locked; for others it is true at once. The object is clean afterwards,
  // and its data is read from the file. False also when the data is gone or a reference leads out of the file.
  [[nodiscard]] bool WriteIndirectObject(const CObjectPtr& object);
  // Writes an indirect stream in two steps, between which the caller writes the data into `target`. The length may be
  // -1, unknown.
  struct SOpenStream {
    CStreamPtr target;
    CObjectPtr object, length;
    int64_t position, begin;
  };
  std::optional<SOpenStream> BeginStream(const CObjectPtr& object, int64_t length);
  [[nodiscard]] bool EndStream(const SOpenStream& stream);

  // The frame of a file. Positions count from its header. `start` is where the update began, 0 for a whole file.
  void WriteHeader();
  void PrepareAppend();  // in place of the header, before an update
  int64_t GetPosition() const;
  [[nodiscard]] bool FlushUnwrittenObjects(CXRefTable& table);  // all that were changed and are not locked
  // A table can tell neither of object streams nor of positions beyond ten digits.
  static constexpr int64_t LargestTablePosition = 9999999999;
  static bool FitsXRefTable(int64_t position, const CXRefTable& table, int64_t start);
  void WriteXRefTable(int64_t position, const CXRefTable& table, int64_t start);
  // Makes the trailer the dictionary of a new object. Answers the length of its data, -1 on failure.
  [[nodiscard]] int64_t WriteXRefStream(int64_t position, CXRefTable& table, int64_t start, const CObjectPtr& trailer);
  // No dictionary follows a cross-reference stream; position 0 leaves "startxref" out.
  void WriteTrailer(const CObjectPtr& trailer, int64_t position);

  // Fill in a signature once the file is complete. False, with nothing written, when the room does not suffice.
  bool UpdateByteRange(CByteRangeObject& range);
  bool UpdateSignature(const CContentsObject& contents);

  // Like sprintf, for what PDF needs: reals are plain decimals (a width limits their digits), "%x" is in capitals, "%S"
  // takes UTF-16 and writes WinAnsiEncoding, and the format knows backslash escapes. Integers have 32 bits. Answers 0,
  // or -1 when the text had to be cut; it is always terminated.
  static int Sprintf(std::span<char> buffer, const char* format, ...);
  static std::string Format(const char* format, ...);
  // A format for UTF-16: "%s" takes UTF-16 and "%S" WinAnsiEncoding, and reals have neither width nor precision.
  static int SprintfW(std::span<BSE::WChar> buffer, const BSE::WChar* format, ...);
  // Numbers are written into the end of the buffer; the answer is where the text begins.
  static char* FormatDecimal(int64_t value, char* buffer, int size, bool zeroFill);
  static char* FormatHex(uint64_t value, char* buffer, int size, bool zeroFill);
  // The number that a text begins with. Blanks are passed over, and a "-" counts wherever it stands.
  static int64_t atol(const char* text);
  static double atof(const char* text);

protected:
  void WriteByte(char byte) {
    if (m_output) m_output->PutByte(static_cast<unsigned char>(byte));
  }

  BSE::CObjectPtr<BSE::CBufferedOutputStream> m_output;  // while it is null, values are dropped

private:
  class CStreamData;

  void WriteHexDigits(const CString& bytes);
  void WriteStringObject(const CObjectPtr& string);
  void WriteEntries(const CObjectPtr& dictionary, std::string_view separator);
  void WritePlaceholder(CContentsObject& contents);
  void WritePlaceholder(CByteRangeObject& range);

  bool WriteNumbered(const CObjectPtr& object, bool isEncrypted);
  int64_t BeginObject(const CObjectPtr& object);
  bool EndObject(const CObjectPtr& object, int64_t position);
  bool WriteStream(const CObjectPtr& object);
  std::optional<SOpenStream> OpenStream(const CObjectPtr& object, int64_t length);
  template <class Write>
  bool Overwrite(int64_t position, Write write);

  CFile* m_file = nullptr;
  const CFile* m_owner = nullptr;
  bool m_isBare = false;
  bool m_hasStrayReference = false;
  const CObject* m_encrypted = nullptr;  // the numbered object that is being written, if it is encrypted
};

}  // namespace PDF
