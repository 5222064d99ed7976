// A place in a document: a page and the way it is shown, or a name that stands for both.
#pragma once

#include "linearizer/pages/rect.h"

struct PDDest {
  // A kind is one of the fits, and PageAsNumber for a page of another file.
  enum : uint32_t { XYZ, Fit, FitH, FitV, FitR, FitB, FitBH, FitBV, NoFit, PageAsNumber = 256 };
  static constexpr float Null = -1e11f;  // a coordinate that keeps what the viewer shows

  PDDest() = default;
  PDDest(uint32_t kind, int64_t page, float value = 0);  // the value is the top or left of the fits that have only one
  PDDest(uint32_t kind, int64_t page, const PDRect& view);
  static PDDest AtPoint(uint32_t kind, int64_t page, int left, int top);

  uint32_t GetFit() const { return kind % PageAsNumber; }
  bool ReadFit(const PDValue* name);  // from the second element of an array on; false for no fit that is known
  PDString FitText() const;
  PDString ToText() const;
  void WriteArrayBody(PDFile& output) const;
  void WriteArray(PDFile& output) const;

  uint32_t kind = NoFit;
  float left = 0, right = 0, top = 0, bottom = 0, zoom = 0;
  int64_t page = 0;  // an index from 0
};

struct PDDestRef {
  enum Form : uint8_t { Explicit, Named };

  void WriteValue(PDFile& output) const;
  void WriteDestEntry(PDFile& output) const;
  PDString ToText() const { return form == Named ? name : dest.ToText(); }

  PDDest dest;
  PDString name;
  Form form = Explicit;
};

float ReadCoordinate(const PDValue& value);
PDString PageNumberText(int64_t page);  // "null" for 0
void WriteXYZInts(PDFile& output, int left, int top);
