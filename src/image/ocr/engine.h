// What a program that recognises text in images has to offer. The library brings none.
#pragma once

#include "image/ocr/elements.h"

namespace TIFF {

class CImage;

// Operations answer false when they fail, and GetLastError tells why.
class COCREngine {
public:
  virtual ~COCREngine() = default;

  virtual const char* GetName() const = 0;
  virtual bool SetParameters(const char* parameters) = 0;
  virtual bool SetLanguages(const char* languages) = 0;
  virtual bool CanRecognizeBarcodes() const { return false; }

  virtual bool SetImage(CImage* image) = 0;
  virtual bool Recognize() = 0;
  virtual void Cancel() = 0;

  // Of the image that was recognised last. Angles are clockwise, in degrees.
  virtual int GetRotation() const = 0;
  virtual double GetSkew() const = 0;
  virtual std::vector<std::unique_ptr<IOcrPageElement>> TakeElements() = 0;
  virtual void Reset() = 0;

  virtual const char* GetLastError() const = 0;
};

}  // namespace TIFF
