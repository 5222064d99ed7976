// A font's descriptor and its embedded program.
//
// Fonts share them when they would make the same use of the program: the same descriptor or stream, the same encoding.
#pragma once

#include <memory>

#include "bse/geometry.h"
#include "font/base/font_flags.h"
#include "font/pdf/font_base.h"

namespace PDF {

class CFont;
class CFontProgram;

// The stream of a /FontFile, /FontFile2 or /FontFile3 entry.
class CFontFile : public CFontBase {
public:
  static CFontFile* Create(CDocument* document, const CFont* font, const PDF::CObjectPtr& stream);
  ~CFontFile() override;

  // Loaded by the first call; null when it can't be read.
  CFontProgram* GetProgram();
  // Gives the program up: the next call of GetProgram reads the stream again.
  std::unique_ptr<CFontProgram> DetachProgram();
  void SetFontProgram(std::unique_ptr<CFontProgram> program);
  // Cleans the program for its uses (CFontProgram::EUse) and makes it the data of the stream, with the entries that
  // describe it. False, with the stream as it was, for a program that is missing, salvaged or can't be written.
  // (font_embedding.cpp)
  bool Embed(uint32_t uses, const char* filter);
  bool IsChanged() const override;
  // Bytes of the program as it was read.
  size_t GetProgramSize() const { return m_size; }

private:
  CFontFile(CDocument* document, const PDF::CObjectPtr& stream);

  std::unique_ptr<CFontProgram> m_program;
  size_t m_size = 0;
  bool m_isLoaded = false, m_isGiven = false;
};

class CFontDescriptor : public CFontBase {
public:
  // Both Create functions answer the object that the document's cache has or makes. `font` may be null.
  static CFontDescriptor* Create(CDocument* document, const CFont* font, const PDF::CObjectPtr& descriptor);

  // 0 for missing entries.
  uint32_t GetFlags() const { return uint32_t(Get("Flags")->GetIntegerValue()); }
  double GetItalicAngle() const { return GetNumber("ItalicAngle"); }
  double GetFontWeight() const { return GetNumber("FontWeight"); }
  double GetAscent() const { return GetNumber("Ascent"); }
  double GetDescent() const { return GetNumber("Descent"); }
  double GetLeading() const { return GetNumber("Leading"); }
  double GetXHeight() const { return GetNumber("XHeight"); }
  double GetCapHeight() const { return GetNumber("CapHeight"); }
  double GetMaxWidth() const { return GetNumber("MaxWidth"); }
  double GetAvgWidth() const { return GetNumber("AvgWidth"); }
  double GetMissingWidth() const { return GetNumber("MissingWidth"); }
  double GetStemV() const { return GetNumber("StemV"); }
  double GetStemH() const { return GetNumber("StemH"); }
  BSE::CRect GetFontBBox() const;
  const CString& GetCharSet() const { return Get("CharSet")->GetStringValue(); }

  // Null when no program is embedded.
  CFontFile* GetFontFile(const CFont* font);
  void SetFontFile(CFontFile* file) {
    m_fontFile = file;
    m_isFileGiven = true;
  }
  bool IsChanged() const override { return m_isFileGiven || (m_fontFile && m_fontFile->IsChanged()); }
  // 1, 2 or 3 for /FontFile, /FontFile2 and /FontFile3, whichever is found first; 0 for none.
  int GetFontFileKind() const;
  static const char* GetFontFileKey(int kind);
  // The stream of that entry; null for none.
  static PDF::CObjectPtr GetFontFileStream(const PDF::CObjectPtr& descriptor);

private:
  CFontDescriptor(CDocument* document, const PDF::CObjectPtr& dictionary) : CFontBase(document, dictionary) {
    Attach();
  }
  double GetNumber(const char* key) const { return Get(key)->GetRealValue(); }

  BSE::CObjectPtr<CFontFile> m_fontFile;
  bool m_isFileGiven = false;
};

}  // namespace PDF
