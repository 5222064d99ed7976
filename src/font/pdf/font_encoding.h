// The one-byte encodings that depend on a font: the one that its program brings along, and one with differences from
// another. The functions of CEncoding that choose among all encodings are defined with them.
#pragma once

#include <array>
#include <string>

#include "font/encoding/simple_encoding.h"

namespace PDF {

// An encoding with names of its own, which need not be in the glyph list.
class CCustomEncoding : public CSimpleEncoding {
public:
  CCustomEncoding(const CCustomEncoding&) = delete;
  bool HasUnicode() const override;

protected:
  CCustomEncoding() = default;
  // Copies the name and looks up its Unicode value. Null is the empty name.
  void SetName(unsigned char code, const char* name);
  // Refers to the names of another encoding, which must outlive this one.
  void UseNamesOf(const CEncoding& other);

private:
  std::array<std::string, CodeCount> m_ownNames;
};

class CIntrinsicEncoding : public CCustomEncoding {
public:
  explicit CIntrinsicEncoding(const CFont& font);
  const char* GetName() const override { return "IntrinsicEncoding"; }
};

// A name or character that both a difference and the base have is encoded by the difference.
class CDifferenceEncoding : public CCustomEncoding {
public:
  // The encoding of an /Encoding dictionary; the font, which may be null, has the base when the dictionary names none.
  CDifferenceEncoding(const CObject& dictionary, const CFont* font);
  // An encoding without differences so far. A null name leaves all codes without a glyph.
  explicit CDifferenceEncoding(const char* baseName);

  void SetGlyphName(unsigned char code, const char* name);
  const char* GetName() const override { return "DifferenceEncoding"; }
  const CEncoding* GetBase() const { return m_base.get(); }  // may be null
  bool HasDifference(unsigned char code) const { return !m_secondChoice[code]; }

private:
  explicit CDifferenceEncoding(std::unique_ptr<CEncoding> base);
  void ReadDifferences(const CObject& differences);
  bool HasUnknownDifference() const;

  std::unique_ptr<CEncoding> m_base;
};

}  // namespace PDF
