// The characters of a byte stream in PDFDocEncoding: one for each byte, U+0000 for a code that has none.
#pragma once

#include "bse/stream/charset_reader.h"
#include "font/encoding/simple_encoding.h"

namespace PDF {

class CPdfDocDecodeReader : public BSE::CCharsetDecodeReader<unsigned char> {
public:
  using CCharsetDecodeReader::CCharsetDecodeReader;

  size_t Read(wchar_t* buffer, size_t count) override {
    const CPDFDocEncoding& encoding = GetPDFDocEncoding();
    size_t done = 0;
    for (; done < count && (GetPending() > 0 || Fill()); Consume(1)) buffer[done++] = encoding.GetUnicode(*GetPlace());
    return done;
  }
};

}  // namespace PDF
