// The forms in which image data are stored, so that they can move between documents without being decoded.
#pragma once

#include "bse/stream/stream.h"
#include "doc/resource.h"

namespace DOC {

class IImageCompression : public virtual IResource {};

class IJpegCompression : public virtual IImageCompression {
public:
  virtual int GetColorTransform() const = 0;  // 0 or 1
};

class IGenericDataCompression : public virtual IImageCompression {
public:
  enum EKind : int { Flate = 0, Lzw = 1 };

  virtual int GetKind() const = 0;
  virtual int GetPredictor() const = 0;  // 1 none, 2 TIFF, 10 to 15 PNG
  virtual int GetColors() const = 0;
  virtual int GetBitsPerComponent() const = 0;
  virtual int GetColumns() const = 0;
  virtual bool GetEarlyChange() const = 0;
};

class ICcittFaxCompression : public virtual IImageCompression {
public:
  enum EFlag : unsigned { EndOfLine = 1, EncodedByteAlign = 2, EndOfBlock = 4, BlackIs1 = 8 };

  virtual int GetK() const = 0;
  virtual unsigned GetFlags() const = 0;
  virtual int GetColumns() const = 0;
};

class IJbig2Compression : public virtual IImageCompression {
public:
  // The segments that several images share; null when there are none.
  virtual BSE::CObjectPtr<BSE::IStream> GetGlobalsStream() const = 0;
};

class IJpeg2000Compression : public virtual IImageCompression {};

}  // namespace DOC
