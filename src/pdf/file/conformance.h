// A PDF version or PDF/A level as one code: the version in the high byte (0x1700 is PDF 1.7), the PDF/A part and level
// in the low byte, 0 when nothing is asked for.
#pragma once

#include <tuple>
#include <utility>

#include "bse/text/string.h"

namespace PDF {

class CConformance {
public:
  static constexpr int Pdf14 = 0x1400, Pdf15 = 0x1500, Pdf16 = 0x1600, Pdf20 = 0x2000;
  enum ELevel { NoLevel, LevelB, LevelU, LevelA };  // of PDF/A

  CConformance(int code = 0) { Set(code); }
  void Set(int code);
  // A version or level that does not exist gives 0.
  void SetVersion(int major, int minor);
  void SetPdfA(int part, int level);

  int GetCode() const { return m_code; }
  bool IsSet() const { return m_code != 0; }
  bool IsPdfA() const { return m_part != 0; }
  bool HasOldLimits() const { return IsSet() && m_code < Pdf16; }  // on the sizes of strings, arrays, dictionaries
  int GetPart() const { return m_part; }
  int GetLevel() const { return m_level; }  // an ELevel
  // Major and minor; 0.0 for an unknown code.
  std::pair<int, int> GetPdfVersion() const;
  void GetPdfVersion(int& major, int& minor) const { std::tie(major, minor) = GetPdfVersion(); }

  // Never lowers the version; a PDF/A record that is raised becomes a plain version.
  void RaiseToVersion(int major, int minor);
  void Merge(const CConformance& other);
  // Whether a document of the other kind meets this one.
  bool IsCompatible(const CConformance& other) const;
  bool HasSameMajorVersion(const CConformance& other) const;

  const char* GetName() const;          // "PDF/A-2b"; null for an unknown code
  static int FromKey(const char* key);  // "pdfa-2b"; 0 when there is no such key
  static const char* GetKey(int code);  // "unk" for an unknown code
  // Names and keys as strings. An unknown code leaves the name as it is.
  void GetName(BSE::CString& name, bool append) const;
  void GetName(BSE::CWString& name, bool append) const;
  static int FromKey(const BSE::CWString& key);
  static void GetKey(int code, BSE::CWString& key);

private:
  int m_code = 0;
  int m_part = 0;
  int m_level = 0;
};

}  // namespace PDF
