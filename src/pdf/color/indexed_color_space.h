// A palette: one byte for each pixel chooses a colour of the space below.
#pragma once

#include <vector>

#include "pdf/color/color_space.h"

namespace PDF {

class CIndexedColorSpace : public CColorSpace, public virtual DOC::IIndexedColorSpace {
public:
  CIndexedColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::kIndexed; }
  const char* GetName() const override { return "Indexed"; }
  int GetNumberOfComponents() const override { return 1; }
  const char* GetComponentName(int index) const override { return index == 0 ? "Index" : nullptr; }
  // Indexes above the highest count as that one.
  int GetHighestIndex() const { return m_highest; }

  bool IsGray() const override;
  bool IsColor() const override;
  CColorSpace* GetBaseColorSpace() const override { return m_base; }
  void SetBaseColorSpace(CColorSpace* space);
  std::span<const unsigned char> GetLookupTable() const override { return m_table; }

  bool ToRGB(const double* color, double* rgb) override;
  bool ToCMYK(const double* color, double* cmyk) override;
  bool ToGray(const double* color, double* gray) override;
  bool CopySamples(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToRGB(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format) override;
  bool SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToGray(const unsigned char* source, unsigned char* target, int count) override;

private:
  // The entry's colour in the space below.
  DOC::CColor GetEntry(double index) const;
  bool HasOnlyGrayEntries() const;
  // Looks pixels up in the palette converted to the format, which is done once for each format.
  bool Convert(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format, int size);

  CColorSpace* m_base = nullptr;
  int m_highest = 0;
  std::vector<unsigned char> m_table;
  std::vector<unsigned char> m_converted[DOC::kFormatCount];
};

}  // namespace PDF
