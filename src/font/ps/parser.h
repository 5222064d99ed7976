// Runs the PostScript text of a font program far enough to collect the data that it defines.
//
// Values become PDF objects: names, strings, numbers, booleans, arrays (also procedures) and dictionaries; null and
// marks are null pointers. Procedures are not run, control operators drop their operands. What is specific to a kind of
// program is left to ExecuteOperator.
#pragma once

#include <vector>

#include "bse/work_limit.h"
#include "font/ps/scanner.h"
#include "pdf/object/object.h"

namespace PS {

class CParser {
public:
  // The stream, or the bytes, outlive the parser.
  explicit CParser(BSE::IStream* stream) : m_scanner(stream) {}
  explicit CParser(FONT::CBytes program) : m_scanner(program) {}
  virtual ~CParser();  // empties the arrays and dictionaries into which the program has put others
  CParser(const CParser&) = delete;
  CParser& operator=(const CParser&) = delete;

  // Runs the program from its start. False when it uses a name that nobody knows.
  bool Parse();
  bool Seek(int64_t position) { return m_scanner.Seek(position); }

protected:
  // Called for executable names that are no operators (PS::ExecutableName) and for operators that are not implemented
  // here. Returns whether it was handled. May use the stacks and read from the scanner.
  virtual bool ExecuteOperator(int code, const char* name) = 0;
  // Empties the stacks. Called on every way out of Parse; a derived class may take its results before that.
  virtual void Clear();

  // The value that begins with the current token; the token behind it is current afterwards.
  PDF::CObjectPtr ReadObject();

  // Puts a value into a dictionary under a name, or into an array at an index that it has.
  void Put(const PDF::CObjectPtr& container, const PDF::CObjectPtr& key, const PDF::CObjectPtr& value);
  void Put(const PDF::CObjectPtr& dictionary, const char* key, const PDF::CObjectPtr& value);
  // Counts objects or elements about to be made. False when the program has had too many; it then ends.
  bool Spend(int count) { return (m_objectsLeft -= count) >= 0 && BSE::CWorkLimit::Spend(count * ObjectWork); }

  // A full stack ignores what is pushed, an empty one gives null.
  void Push(const PDF::CObjectPtr& object);
  PDF::CObjectPtr Pop();
  void PushDict(const PDF::CObjectPtr& dictionary);
  PDF::CObjectPtr PopDict();

  CScanner m_scanner;
  PDF::CObjectPtr m_pCurrentDict;  // where "def" puts things
  PDF::CObjectPtr m_fontDict;      // was current when /FontName came first
  PDF::CObjectPtr m_privateDict;   // was current when /BlueValues came first

private:
  static constexpr int MaxOperands = 50;
  static constexpr int MaxDicts = 20;
  static constexpr int MaxArray = 65536;
  static constexpr int MaxNesting = 100;
  static constexpr int MaxObjects = 1 << 20;
  static constexpr int64_t ObjectWork = 100;

  bool ParseProgram();
  bool ExecuteBuiltIn(int code);
  void CheckFontKeys();
  bool SkipSharedDict();
  void SkipObject();
  PDF::CObjectPtr ReadArray();
  PDF::CObjectPtr ReadProcedure();
  PDF::CObjectPtr ReadElements(int close);
  PDF::CObjectPtr ReadDictionary();
  void Define(const PDF::CObjectPtr& key, const PDF::CObjectPtr& value);
  bool ExecuteStackOperator(int code);
  bool ExecuteDictionaryOperator(int code);
  void ExecuteIndex();
  void ExecuteWhere();
  void ExecuteSystemDict();
  void ExecuteName();

  PDF::CObjectPtr m_operands[MaxOperands];
  PDF::CObjectPtr m_dicts[MaxDicts];
  // These may contain themselves, or be nested too deeply to be released by recursion.
  std::vector<PDF::CObjectPtr> m_containers;
  int64_t m_objectsLeft = MaxObjects;
  int m_operandCount = 0;
  int m_dictCount = 0;
  int m_nesting = 0;
  bool m_indexDone = false;
};

}  // namespace PS
