// Single values.
#include "pdf/write/generator.h"

#include <charconv>

#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/characters.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// The letter that stands for a byte behind a backslash, or 0.
constexpr char GetEscapeLetter(unsigned char byte) {
  // Both strings run in parallel: a line feed is found at index 2 and gives the letter n. A zero
  // byte is not among them and gives 0.
  constexpr std::string_view Bytes = "\b\t\n\f\r()\\", Letters = "btnfr()\\";
  const size_t found = Bytes.find(static_cast<char>(byte));
  return found == Bytes.npos ? 0 : Letters[found];
}

// What each byte costs in a literal string.
constexpr auto LiteralLengths = [] {
  std::array<unsigned char, 256> lengths;
  // The escape letter is asked for first, because parentheses and the backslash are printable too
  // and would otherwise count as 1, which makes WriteString copy them unescaped. So A costs 1, a
  // parenthesis 2 and a zero byte 4, for a backslash and three octal digits.
  for (int byte = 0; byte < 256; ++byte) lengths[byte] = GetEscapeLetter(byte) ? 2 : byte >= ' ' && byte <= '~' ? 1 : 4;
  return lengths;
}();

}  // namespace

CGenerator::CGenerator(CFile* file) : m_file(file), m_owner(file) {
  constexpr size_t BufferSize = 256 << 10;
  m_output = new BSE::CBufferedOutputStream(file->GetOutputStream(), BufferSize);
  m_output->Tell();  // settles where it begins
}

// Sets no m_file, which WriteStringObject needs once m_encrypted is set. With a null owner,
// WriteReference accepts objects of any file.
CGenerator::CGenerator(BSE::CBufferedOutputStream* output, bool bare, const CFile* owner)
    : m_output(output), m_owner(owner), m_isBare(bare) {}

CGenerator::~CGenerator() = default;

void CGenerator::WriteText(std::string_view text) {
  if (m_output) m_output->Write(reinterpret_cast<const unsigned char*>(text.data()), text.size());
}

// The methods that write values return nothing, so success is asked for here; without an output
// the answer is false.
bool CGenerator::Flush() { return m_output && m_output->Finish(); }

void CGenerator::WriteName(const char* name) {
  WriteByte('/');
  // A null or empty name leaves the slash alone, which is a valid empty name. Bytes that are not
  // plain become a number sign and two hex digits, as in #20 for a blank.
  for (; name && *name; ++name) {
    const unsigned char byte = *name;
    if (CName::IsPlain(byte)) {
      WriteByte(*name);
    } else {
      WriteByte('#');
      WriteHexDigits({&byte, 1});
    }
  }
}

void CGenerator::WriteInteger(int64_t value) {
  // The longest value, the smallest 64-bit integer, takes 20 characters. No terminator is written,
  // so the returned end pointer limits the text.
  char text[24];
  WriteText({text, std::to_chars(text, std::end(text), value).ptr});
}

void CGenerator::WriteReal(double value) {
  char text[80];
  WriteText(BSE::FormatReal(text, sizeof text, 0, -1, value));
}

void CGenerator::WriteHexDigits(const CString& bytes) {
  for (unsigned char byte : bytes.GetView()) {
    WriteByte(BSE::HexDigits[byte >> 4]);
    WriteByte(BSE::HexDigits[byte & 15]);
  }
}

// Takes the shorter form, with hex at two digits per byte. The bytes of a(b cost 4 as a literal
// against 6 and stay literal; 00 FF would cost 8 against 4 and becomes hex. A tie goes to hex, so
// an empty string is written as <>.
void CGenerator::WriteString(const CString& bytes) {
  int64_t literalLength = 0;
  for (unsigned char byte : bytes.GetView()) literalLength += LiteralLengths[byte];
  if (2 * int64_t(bytes.GetLength()) <= literalLength) {
    WriteByte('<');
    WriteHexDigits(bytes);
    return WriteByte('>');
  }
  WriteByte('(');
  for (unsigned char byte : bytes.GetView()) {
    if (LiteralLengths[byte] == 1) {
      WriteByte(static_cast<char>(byte));
      continue;
    }
    WriteByte('\\');
    // Bytes without a letter get three octal digits even if fewer would do: byte 1 before the
    // digit 5 gives \0015, whereas \15 would be read as a single byte.
    if (const char letter = GetEscapeLetter(byte))
      WriteByte(letter);
    else
      for (int shift : {6, 3, 0}) WriteByte(static_cast<char>('0' + (byte >> shift & 7)));
  }
  WriteByte(')');
}

void CGenerator::WriteStringObject(const CObjectPtr& string) {
  // Encryption comes before escaping, since a reader undoes the escapes first and decrypts the
  // resulting bytes.
  if (!m_encrypted) return WriteString(string->GetStringValue());
  CSecurityHandler* handler = m_file->GetSecurityHandler();
  handler->SetObject(m_encrypted);  // reading other objects changes it
  WriteString(handler->EncryptString(string->GetStringValue()));
}

void CGenerator::WriteReference(const CObjectPtr& object) {
  // The reference is written even if it is stray; the flag keeps the failure, as this method
  // returns nothing.
  if (m_owner && (object->GetFile() != m_owner || object->GetGenNumber() < 0)) {
    BSE::Trace("E", "PDF Generator", "Reference to object %d, which is not of this file.", object->GetObjNumber());
    m_hasStrayReference = true;
  }
  WriteInteger(object->GetObjNumber());
  WriteByte(' ');
  WriteInteger(object->GetGenNumber());
  WriteText(" R");
}

void CGenerator::WriteArray(const CObjectPtr& array) {
  WriteByte('[');
  for (int i = 0, size = array->GetSize(); i < size; ++i) {
    if (i > 0) WriteByte(' ');
    WriteObject(array[i]);
  }
  WriteByte(']');
}

// The separator follows the opening brackets and each entry. It may be empty, because the slash of
// the next key already ends the value before it.
void CGenerator::WriteEntries(const CObjectPtr& dictionary, std::string_view separator) {
  WriteText("<<");
  WriteText(separator);
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i)) {
    const char* key = dictionary->GetKey(i);
    const CObjectPtr value = dictionary->GetValue(i);
    WriteName(key);
    WriteByte(' ');
    // The Contents of a signature are exempt from encryption in PDF, so a finished one is written
    // as it is. A placeholder takes the other branch, which reserves its space.
    if (m_encrypted && value->GetType() == ObjString && !value->IsPlaceholder() &&
        key == std::string_view("Contents") && CSecurityHandler::IsSignature(dictionary))
      WriteString(value->GetStringValue());
    else
      WriteObject(value);
    WriteText(separator);
  }
  WriteText(">>");
}

void CGenerator::WriteDictionary(const CObjectPtr& dictionary) { WriteEntries(dictionary, "\n"); }

void CGenerator::WriteContentDictionary(const CObjectPtr& dictionary) { WriteEntries(dictionary, ""); }

void CGenerator::WriteObject(const CObjectPtr& object) {
  // The placeholder methods use the output directly, without the test that WriteText makes.
  if (!m_output) return;
  switch (object->GetType()) {
    case ObjNull:
      return WriteText("null");
    case ObjBoolean:
      return WriteText(object->GetBooleanValue() ? "true" : "false");
    case ObjInteger:
      return WriteInteger(object->GetIntegerValue());
    case ObjReal:
      return WriteReal(object->GetRealValue());
    case ObjName:
      return WriteName(object->GetName());
    case ObjString:
      // The cast relies on string placeholders being CContentsObject; for arrays the same answer
      // stands for CByteRangeObject.
      return object->IsPlaceholder() ? WritePlaceholder(static_cast<CContentsObject&>(*object))
                                     : WriteStringObject(object);
    case ObjArray:
      return object->IsPlaceholder() ? WritePlaceholder(static_cast<CByteRangeObject&>(*object)) : WriteArray(object);
    case ObjDictionary:
      return WriteDictionary(object);
    case ObjIndirect:
      return WriteReference(object);
    case ObjStream:
      return;
  }
}

void CGenerator::WriteContentObject(const CObjectPtr& object) {
  // Only the outer dictionary is written without line breaks; nested ones go through WriteObject
  // and get them.
  return object->GetType() == ObjDictionary ? WriteContentDictionary(object) : WriteObject(object);
}

// Signatures.

void CGenerator::WritePlaceholder(CContentsObject& contents) {
  // The position is that of the opening bracket, and m_size counts both brackets: a size of 10
  // gives four pairs of zeros between them.
  contents.m_position = m_output->Tell();
  WriteByte('<');
  for (int64_t i = 1; i < contents.m_size / 2; ++i) WriteText("00");
  WriteByte('>');
}

void CGenerator::WritePlaceholder(CByteRangeObject& range) {
  range.m_position = m_output->Tell();
  WriteArray(&range);
  // The width as written is kept, because UpdateByteRange may later fill exactly this space.
  range.m_size = m_output->Tell() - range.m_position;
}

// Replaces bytes in place and returns to the end, so that writing can go on there. Nothing is
// moved, so the callback must not write more than the space reserved at that position.
template <class Write>
bool CGenerator::Overwrite(int64_t position, Write write) {
  const int64_t end = m_output->Tell();
  if (position < 0 || !m_output->Seek(position)) return false;
  write();
  return m_output->Seek(end);
}

bool CGenerator::UpdateByteRange(CByteRangeObject& range) {
  const CContentsObject& contents = *range.GetContents();
  const int64_t behind = contents.m_position + contents.m_size;
  // Two ranges, before and behind the contents: with position 1000, size 202 and a length of 5000
  // the array is [0 1000 1202 3798]. The length must be final by now, as bytes appended later
  // would not be covered.
  const int64_t values[] = {0, contents.m_position, behind, m_output->GetLength() - behind};
  std::string text;
  for (int64_t value : values) text += (text.empty() ? '[' : ' ') + std::to_string(value);
  text += ']';
  if (std::ssize(text) > range.m_size) {
    BSE::Trace("E", "PDF Generator", "Failed to update byte range, because the placeholder was too small.");
    return false;
  }
  for (int i = 0; i < 4; ++i) range.SetAt(i, MakeInteger(values[i]));
  // Blanks fill the rest of the placeholder, so nothing of its old text remains: 18 characters in
  // a space of 30 get 12 blanks.
  text.resize(range.m_size, ' ');
  return contents.m_position >= 0 && Overwrite(range.m_position, [&] { WriteText(text); });
}

bool CGenerator::UpdateSignature(const CContentsObject& contents) {
  // A size of 10 has room for four bytes, so five are refused. A shorter signature leaves the
  // zeros behind it standing.
  if (contents.GetLength() >= contents.m_size / 2) {
    BSE::Trace("E", "PDF Generator", "Failed to update signature, because the placeholder is too small.");
    return false;
  }
  // Writing starts one byte further on to keep the opening bracket. The byte range belongs to the
  // signed bytes, so it has to be updated before the signature is computed.
  return contents.m_position >= 0 &&
         Overwrite(contents.m_position + 1, [&] { WriteHexDigits(contents.GetStringValue()); });
}

}  // namespace PDF
