// A palette: one byte for each pixel chooses a colour of the space below.
#pragma once

#include <vector>

#include "pdf/color/color_space.h"
#include "pdf/color/sample_tables.h"

namespace PDF {

class CIndexedColorSpace : public CColorSpace, public virtual DOC::IIndexedColorSpace {
public:
  CIndexedColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::Indexed; }
  const char* GetName() const override { return "Indexed"; }
  int GetNumberOfComponents() const override { return 1; }
  const char* GetComponentName(int index) const override { return GetNameAt({"Index"}, index); }

  bool IsGray() const override;
  bool IsColor() const override;
  CColorSpace* GetBaseColorSpace() const override { return m_base; }
  // One with another number of components is refused.
  void SetBaseColorSpace(CColorSpace* space);
  std::span<const unsigned char> GetLookupTable() const override { return m_table; }

  bool ConvertColor(const double* color, double* result, DOC::ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                      DOC::ESampleFormat format) override;
  bool CopySamples(const unsigned char* source, unsigned char* target, int count) override;

private:
  void ReadTable(const CObjectPtr& lookup);
  bool HasOnlyGrayEntries() const;

  CColorSpacePtr m_base;
  int m_highest = 0;  // indexes above it count as that one
  std::vector<unsigned char> m_table;
  CSampleTables m_converted;
};

}  // namespace PDF
