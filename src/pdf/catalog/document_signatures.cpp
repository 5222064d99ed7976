// The signature fields of a document, and the bytes of their signatures.
#include <algorithm>

#include "bse/stream/embedded_stream.h"
#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "pdf/catalog/signature_settings.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/met_objects.h"

namespace PDF {

namespace {

// Keeps object numbers, not objects. The position in the list is the index that GetSignatureField
// takes.
struct SSignatureFields : IDocumentPart {
  // In the order of the tree. An object counts once, however often it is listed.
  void Collect(const CObjectPtr& fields) {
    CMetObjects met;
    // A stack of its own takes the place of recursion, so deep nesting of Kids can't exhaust the
    // call stack.
    for (std::vector<CObjectPtr> waiting = {fields}; !waiting.empty();) {
      const CObjectPtr node = std::move(waiting.back());
      waiting.pop_back();
      if (!met.IsNew(node)) {
        BSE::Trace("I", "PDF document", "Cyclic reference detected in form field hierarchy.");
      } else if (node->IsArray()) {
        // Pushed from last to first, because the last one pushed is taken first: of [A, B], A and
        // all its kids are handled before B.
        for (int i = node->GetSize(); i-- > 0;) waiting.push_back(node[i]);
      } else if (node->IsDictionary()) {
        if (EqualsName(node["FT"], "Sig")) numbers.push_back(node->IsIndirect() ? node->GetObjNumber() : 0);
        waiting.push_back(node["Kids"]);
      }
    }
  }

  std::vector<int> numbers;  // 0 for a field that is no object of its own
};

const std::vector<int>& GetSignatureNumbers(CDocument& document) {
  auto& part = document.GetPart<SSignatureFields>(EDocumentPart::SignatureFields);
  const CObjectPtr fields = document.GetCatalog()["AcroForm"]["Fields"];
  // An empty list counts as not collected yet, so a document without signature fields is walked
  // again on each call.
  if (part.numbers.empty() && fields->IsArray()) part.Collect(fields);
  return part.numbers;
}

}  // namespace

int CDocument::GetSignatureFieldCount() { return static_cast<int>(GetSignatureNumbers(*this).size()); }

CObjectPtr CDocument::GetSignatureField(int index) {
  const std::vector<int>& numbers = GetSignatureNumbers(*this);
  // The cast turns a negative index into a huge one, so one comparison guards both ends. A field
  // with number 0 is counted but gives null here.
  return size_t(index) < numbers.size() && numbers[index] ? m_file->GetObject(numbers[index]) : nullptr;
}

bool CDocument::ReadSignatureContents(const CSignatureSettings& signature, CFile* file,
                                      std::vector<unsigned char>& contents) {
  // Three numbers are enough: start and length of the first range, and the start of the second,
  // where the gap ends.
  if (!signature.hasValue || !file || !file->GetInputStream() || signature.byteRange.size() < 3) return false;
  if (signature.fieldNumber == 0 || !file->GetObject(signature.fieldNumber)["V"]["Contents"]) return false;
  // The gap between the signed ranges holds the digits, in angle brackets.
  const int64_t end = signature.byteRange[2];
  int64_t start;
  if (__builtin_add_overflow(signature.byteRange[0], signature.byteRange[1], &start)) return false;
  // The gap must lie within the file and have room for at least the two brackets.
  if (start < 0 || end <= start || end - start < 2 || end > file->GetInputStream()->GetLength()) return false;
  // Takes off the brackets and rounds down to whole pairs. A range of 0, 100, 110 has a gap of 10
  // bytes, which gives 8 digits and so 4 bytes of contents.
  std::vector<unsigned char> digits((end - start - 2) / 2 * 2);
  const auto gap = BSE::MakeObject<BSE::CEmbeddedStream>(file->GetInputStream(), start + 1, end - start - 1);
  // A closing bracket among the digits means that the string ends before the gap does, so the
  // range doesn't fit it.
  if (gap->ReadBlock(digits.data(), digits.size()) != digits.size() || std::ranges::count(digits, '>')) return false;
  // What is no hexadecimal digit counts as 0. The digits 4 and 1 make the byte 0x41.
  auto value = [&](size_t i) { return std::max(BSE::GetHexDigit(digits[i]), 0); };
  contents.clear();
  for (size_t i = 0; i < digits.size(); i += 2)
    contents.push_back(static_cast<unsigned char>(value(i) << 4 | value(i + 1)));
  if (std::ranges::count(contents, 0) == std::ssize(contents)) contents.clear();  // room that was never filled
  return true;
}

}  // namespace PDF
