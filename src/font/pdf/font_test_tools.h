// A document around the objects that a test of fonts needs.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "bse/stream/memory_stream.h"
#include "font/base/font_data.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "sample_pdf.h"

namespace PDF {

class CFontTestDocument : public CDocument {
public:
  static constexpr int FirstNumber = 6;

  // The objects have the numbers from 6 on.
  explicit CFontTestDocument(const std::vector<std::string>& objects) {
    const std::string file = MakePages(1, "0 0 100 100", "", "", "", objects);
    EXPECT_TRUE(Open(BSE::MakeObject<BSE::CMemoryStream>(file.data(), file.size()), CTextString()));
  }

  CObjectPtr GetObject(int number = FirstNumber) { return GetFile()->GetObject(number); }
  CFont* GetFont(int number = FirstNumber) { return CFont::Create(this, GetObject(number)); }
};

inline std::string ToString(const FONT::CFontData& data) { return {data.GetBytes().begin(), data.GetBytes().end()}; }

// A Type 0 font with further entries of its own and of its descendant.
inline std::string MakeType0Font(const std::string& entries, const std::string& descendantEntries = "") {
  return "<</Subtype/Type0" + entries + "/DescendantFonts[<</Subtype/CIDFontType2" + descendantEntries + ">>]>>";
}

inline std::u16string GetText(const IToUnicode& map, uint32_t code) {
  BSE::WChar units[16];
  return {units, units + map.GetUnicode(code, units, std::size(units))};
}

}  // namespace PDF
