// The entries of a CMap one by one, whether it is a stream, one that is known by its name, or the identity.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "doc/extractor.h"
#include "font/cmap/cjk_tables.h"
#include "font/edit/code_map.h"
#include "font/ps/scanner.h"

namespace BSE {
class IErrorContext;
}

namespace DOC {

class CCidSystemInfo;
class ICmapEncoding;
class IToUnicode;

// Its bytes belong to the extractor and live until the next entry is asked for.
struct CCmapEntry {
  enum EKind { End = 0, CodeSpace = 1, CidRange = 2, NotdefRange = 3, UnicodeRange = 4 };

  EKind kind = End;
  CCodeBytes low = {}, high = {};
  uint32_t cid = 0;             // of the low code
  CCodeBytes destination = {};  // its text, as UTF-16BE
};

class CCmapExtractor : public BSE::CObject, public IExtractor<CCmapEntry> {
public:
  void Reset() override;  // throws: they are read once
};

// Ranges that make no sense are reported and passed over; a token that has no business where it stands is thrown.
class CCmapParser : public CCmapExtractor, private PS::CScanner {
public:
  // The context may be null.
  CCmapParser(BSE::IStream* stream, BSE::IErrorContext* context) : CScanner(stream), m_context(context) {}
  CCmapEntry GetNext() override;

private:
  struct SBlock;
  using CBuffer = std::vector<unsigned char>;

  void ReadHeaderToken();
  std::optional<CCmapEntry> ReadEntry();
  std::optional<CCmapEntry> ReadListElement();
  bool CheckRange();
  void Expect(PS::EToken wanted) const;
  void TakeString(CBuffer& buffer) const;
  bool IsWord(std::string_view word) const;
  void Complain(const char* message, BSE::IError* error) const;

  BSE::IErrorContext* m_context;
  const SBlock* m_block = nullptr;  // null between blocks
  bool m_hasEnded = false;
  bool m_isInList = false;  // of texts for a range
  uint64_t m_listed = 0;    // texts of that list so far
  CBuffer m_low, m_high, m_destination;
};

// Parents come before the CMaps that build on them; ranges of two bytes come row by row.
class CStandardCmapExtractor : public CCmapExtractor {
public:
  // An unknown name has no entries.
  explicit CStandardCmapExtractor(const char* name);
  CCmapEntry GetNext() override;

private:
  struct SList {
    CCmapEntry::EKind kind;
    size_t codeLength;
    PDF::CCodeRanges ranges;
  };

  std::vector<SList> m_lists;  // what is left, the next one last
  uint32_t m_nextRow = 0;      // first code that is left of the current range, 0 for all of it
  unsigned char m_low[2], m_high[2];
};

class CIdentityCmapExtractor : public CStandardCmapExtractor {
public:
  CIdentityCmapExtractor() : CStandardCmapExtractor("Identity-H") {}
};

// Call `visit` for the entries of a CMap, after those of the CMaps that it builds on. They throw what the parser
// throws, and when the ranges come to many times all the CIDs that there are.
using CEntryVisitor = std::function<void(const CCmapEntry& entry, const SCodeRun& codes)>;
void ForEachEntry(const ICmapEncoding& encoding, BSE::IErrorContext* context, const CEntryVisitor& visit);
void ForEachEntry(const IToUnicode& map, BSE::IErrorContext* context, const CEntryVisitor& visit);
void TraceInvalidEntry(const CCmapEntry& entry);

// The character collection that the CIDs of a CMap and a font belong to. Null, after a report, when the two contradict
// each other or it is unknown.
const PDF::SCharacterCollection* GetCmapCollection(const ICmapEncoding& encoding, const CCidSystemInfo& font,
                                                   BSE::IErrorContext* context);

}  // namespace DOC
