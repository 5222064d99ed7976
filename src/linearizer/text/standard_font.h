// One of the 14 standard fonts: an encoding of its own over the widths of a shared record.
#pragma once

#include "linearizer/text/font_data.h"

class PDStandardFont : public PDFontData {
public:
  explicit PDStandardFont(const PDFontData& metrics);  // which must be one of the shared records

  // The record of that exact name, with or without "/"; null for none. It is shared by all threads.
  static const PDFontData* Find(const char* name);
  // The shared records are made on first use and end with the process, so these have nothing to do.
  static void InitializeStatics() {}
  static void ReleaseStatics() {}

  int GetWidth(int code) const override;
  void Decode(const PDString& codes, PDText& run, const PDTextSpacing* state = nullptr,
              const PDEncoding* encoding = nullptr) const override;
  void EncodeText(PDString& text) const override;

  bool IsTwoByte() const override { return false; }
  int64_t CharCount(const PDString& codes) const override { return m_metrics.CharCount(codes); }
  int CharAt(const PDString& codes, int64_t i) const override { return m_metrics.CharAt(codes, i); }

private:
  const PDFontData& m_metrics;
};
