// Beside libFuzzer's own changes, such as leave the structure of a file standing: numbers become extreme, names and
// references are swapped, bytes in streams change in place, entries and lines come over from other inputs, and
// lengths and the cross-reference table are made true again.
#include <cstdio>
#include <cstring>
#include <map>
#include <random>
#include <string>

// Two entry points that libFuzzer calls, one with a single input and one with a pair, copy the
// bytes into a CMutator, edit its text by searching for PDF keywords rather than parsing, and
// leave through Finish. The choices made here come from a generator seeded by the caller, so a
// seed repeats them. Random positions lie before the last cross-reference table, and an edit may
// shift whatever follows it, which is why lengths and offsets are renewed last.
extern "C" size_t LLVMFuzzerMutate(char* data, size_t size, size_t most);

namespace {

// clang-format off
constexpr const char* OddValues[] = {
    "0", "-1", "1", "2", "3", "7", "16", "32", "255", "256", "-32768", "32767", "65535", "65536", "16777216",
    "2147483647", "-2147483648", "4294967295", "9223372036854775807", ".0001", "-.5",
    ".00000000000000000000000000000001", "340000000000000000000000000000000000000.0", "-99999999999999999999.0",
    "null", "[]", "()", "<<>>", "/", "true"};
// clang-format on
constexpr const char* Digits = "0123456789";

class CMutator {
public:
  CMutator(std::string text, unsigned seed) : m_text(std::move(text)), m_random(seed) {}

  // An end of 0 counts as 1, so an empty text gives 0 rather than a division by zero.
  size_t Below(size_t end) { return m_random() % std::max<size_t>(end, 1); }
  std::string& GetText() { return m_text; }

  void ChangeNumber() {
    size_t at = Anywhere();
    do at = m_text.find_first_of("0123456789.-", at + 1);
    while (at != m_text.npos && !strchr(" [\n", m_text[at - 1]));
    if (at == m_text.npos) return;
    const size_t end = std::min(m_text.find_first_not_of("0123456789.-", at), m_text.size());
    const std::string_view rest = std::string_view(m_text).substr(end);
    // In 12 0 obj neither number is touched, and in 5 0 R only the 5 is, and then for another
    // object number, so headers and references keep their form.
    if (rest.starts_with(" 0 obj") || rest.starts_with(" obj") || rest.starts_with(" R")) return;
    m_text.replace(at, end - at, rest.starts_with(" 0 R") ? AnyObjectNumber() : OddValues[Below(std::size(OddValues))]);
  }

  void SwapName() {
    // This view points into m_text and is dead once the text changes. If the second search finds
    // no name, the target is simply deleted.
    const std::string_view target = NameAfter(Anywhere());
    if (!target.empty())
      m_text.replace(target.data() - m_text.data(), target.size(), std::string(NameAfter(Anywhere())));
  }

  // Gives a dictionary a key from elsewhere, or a second value for one of its own.
  void AddEntry() {
    const size_t at = m_text.find(">>", Anywhere());
    const std::string value = Below(2) ? AnyObjectNumber() + " 0 R" : OddValues[Below(std::size(OddValues))];
    if (at != m_text.npos)
      m_text.insert(
          at, std::string(NameAfter(Below(2) ? Anywhere() : at - Below(std::min<size_t>(at, 200)))) + " " + value);
  }

  void ChangeBytes() {
    size_t at = Anywhere();
    const size_t stream = m_text.rfind("stream", at);
    // Adding 7 steps over the word and its newline. The window is 16 to 1024 bytes wide, which
    // favours early bytes.
    if (stream != m_text.npos && Below(2)) at = stream + 7 + Below(16 << Below(7));  // headers of fonts and images
    const char byte = Below(2) ? "\0\xFF\x7F\x80\1"[Below(5)] : static_cast<char>(m_random());
    for (size_t count = 1 << Below(3); count-- && at < m_text.size();) m_text[at++] = byte;
  }

  // From another input: an entry for one of the dictionaries, a few lines, or the body of an object.
  void TakeOver(CMutator& other) {
    const auto [before, after] = Below(2)   ? std::pair("<<", "")
                                 : Below(2) ? std::pair("\n", "")
                                            : std::pair(" obj", "endobj");
    const size_t found = m_text.find(before, Anywhere());
    if (found == m_text.npos) return;
    // An empty end mark is found at once, so nothing is removed and the new text is inserted. With
    // obj the old body goes, but the object keeps its number.
    const size_t at = found + strlen(before), end = std::min(m_text.find(after, at), m_text.size());
    m_text.replace(at, end - at,
                   *before == '<' ? other.AnyEntry() : other.AnyTextBetween(before, *after ? after : before));
  }

  size_t Finish(char* data, size_t most) {
    // Lengths come first, as a number that gains or loses digits moves the objects behind it. Each
    // step is left out one time in eight, so stale values are tried too.
    if (Below(8)) RenewLengths();
    if (Below(8)) RenewCrossReferences();
    return m_text.copy(data, most);
  }

private:
  void RenewLengths() {
    constexpr std::string_view Key = "/Length ";
    for (size_t at = 0; (at = m_text.find(Key, at)) != m_text.npos;) {
      at += Key.size();
      const size_t digits = m_text.find_first_not_of(Digits, at), word = m_text.find("stream\n", at);
      const size_t start = word + strlen("stream\n"), end = m_text.find("endstream", word);
      if (end == m_text.npos) return;
      // An endobj before the stream means that the key belongs to an object without one. A length
      // given as a reference is left alone.
      if (end < start || m_text.find("endobj", at) < word || m_text.compare(digits, 4, " 0 R") == 0) continue;
      const size_t length = strtoul(&m_text[at], nullptr, 10);
      // The newline before endstream may be counted or not: for abc and a newline, 3 and 4 both
      // stand, while 9 becomes 4.
      if (length != end - start && length + 1 != end - start)
        m_text.replace(at, digits - at, std::to_string(end - start));
    }
  }

  // Without this nearly every input would be read by way of the repair.
  void RenewCrossReferences() {
    const size_t table = m_text.rfind("\nxref"), trailer = m_text.find("trailer", table);
    const size_t last = m_text.find("startxref", trailer);
    // A missing table or trailer carries npos through the later searches, so this one test covers
    // all three.
    if (last == m_text.npos) return;
    std::string text = "\nxref\n0 1\n0000000000 65535 f \n";
    // Each object gets a section of its own, so gaps in the numbers do no harm: object 12 at
    // offset 345 gives 12 1, then 0000000345 00000 n. Only objects before the table are listed, as
    // their offsets survive its replacement.
    for (const auto& [number, place] : FindObjects(table)) {
      char entry[60];
      snprintf(entry, sizeof entry, "%lu 1\n%010zu 00000 n \n", number, place);
      text += entry;
    }
    text += m_text.substr(trailer, last - trailer) + "startxref\n" + std::to_string(table + 1) + "\n%%EOF\n";
    m_text.replace(table, m_text.npos, text);
  }

  size_t Anywhere() { return Below(std::min(m_text.rfind("\nxref"), m_text.size())); }
  std::string AnyObjectNumber() { return std::to_string(1 + Below(8 << Below(4))); }

  std::string_view NameAfter(size_t from) const {
    const size_t start = m_text.find('/', from);
    if (start == m_text.npos) return {};
    size_t end = start + 1;
    while (isalnum(static_cast<unsigned char>(m_text[end]))) ++end;
    return std::string_view(m_text).substr(start, end - start);
  }

  // A name with all up to the next but one, or with the array or dictionary that follows it.
  std::string AnyEntry() {
    const size_t start = std::min(m_text.find('/', Anywhere()), m_text.size());
    size_t end = start + NameAfter(start).size();
    for (int depth = 0, taken = 0; end < m_text.size(); ++end) {
      const char next = m_text[end];
      depth += (next == '[' || next == '<') - (next == ']' || next == '>');
      // In /Type /Page /Count 3 the slash of Page is passed because nothing was taken yet, and
      // that of Count ends the entry. Slashes inside brackets do not end it, and a negative depth
      // means that the surrounding dictionary closed.
      if (depth < 0 || (depth == 0 && next == '/' && taken > 0)) break;
      taken += next != ' ';
    }
    return m_text.substr(start, end - start) + " ";
  }

  std::string AnyTextBetween(std::string_view before, std::string_view after) {
    const size_t found = m_text.find(before, Anywhere());
    if (found == m_text.npos) return {};
    const size_t start = found + before.size();
    // Searching from up to 39 bytes further on lets the text run over several lines. Without an
    // end mark it reaches the end of the input.
    return m_text.substr(start, m_text.find(after, start + Below(40)) - start) + "\n";
  }

  std::map<unsigned long, size_t> FindObjects(size_t end) const {
    std::map<unsigned long, size_t> places;
    for (size_t at = 0; (at = m_text.find(" 0 obj", at + 1)) < end;) {
      const size_t start = m_text.find_last_not_of(Digits, at - 1) + 1;
      if (start < at) places[strtoul(&m_text[start], nullptr, 10)] = start;
    }
    return places;
  }

  std::string m_text;
  std::minstd_rand m_random;
};

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(char* data, size_t size, size_t most, unsigned seed) {
  CMutator mutator({data, size}, seed);
  std::string& text = mutator.GetText();
  constexpr void (CMutator::*changes[])() = {&CMutator::ChangeNumber, &CMutator::ChangeNumber, &CMutator::ChangeNumber,
                                             &CMutator::SwapName,     &CMutator::AddEntry,     &CMutator::ChangeBytes,
                                             &CMutator::ChangeBytes};
  const bool isText = text.starts_with("%PDF") || text.starts_with("%FDF") || text.starts_with("%!");
  // Text inputs of 64 bytes or more go to libFuzzer's own mutation one time in five, others of
  // that size four times in five, as the changes above need PDF syntax to find their place.
  if (size < 64 || mutator.Below(5) < (isText ? 1 : 4)) {
    text.assign(data, LLVMFuzzerMutate(data, size, most));
  } else {
    const auto change = changes[mutator.Below(std::size(changes))];
    for (size_t count = 1 + mutator.Below(4); count--;) (mutator.*change)();
  }
  return mutator.Finish(data, most);
}

extern "C" size_t LLVMFuzzerCustomCrossOver(const char* data, size_t size, const char* otherData, size_t otherSize,
                                            char* result, size_t most, unsigned seed) {
  CMutator mutator({data, size}, seed), other({otherData, otherSize}, ~seed);
  // The 0 tells libFuzzer that no input was made.
  if (!mutator.GetText().starts_with('%')) return 0;
  for (size_t count = 1 + mutator.Below(3); count--;) mutator.TakeOver(other);
  return mutator.Finish(result, most);
}
