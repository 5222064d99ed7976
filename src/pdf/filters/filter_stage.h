// What the makers of decoding and of encoding stages both read from a stream's dictionary.
#pragma once

#include <memory>

#include "bse/filters/ccitt_fax_filter.h"
#include "pdf/color/color_space.h"
#include "pdf/object/object.h"
#include "pdf/object/values.h"

namespace PDF {

enum class EFilter { Unknown, ASCIIHex, ASCII85, RunLength, LZW, Flate, CCITTFax, DCT, JBIG2, JPX, Crypt };

// By its full or its short name, which may be null.
EFilter FindFilter(const char* name);
// The short name where there is one and it is asked for, as inline images have it. Null for Unknown.
const char* GetNameOfFilter(EFilter filter, bool abbreviated);
// Whether a "Filter" entry, a name or an array of names, has this filter under either of its names.
bool HasFilter(const CObjectPtr& entry, EFilter filter);

// An entry of an image, which inline images may hold under a short key.
CObjectPtr GetImageEntry(const CObjectPtr& image, const char* key, const char* abbreviation);

// The part of PDF/A that the stream's file is held to, or 0.
int GetPdfAPart(const CObjectPtr& stream);

BSE::SCCITTFaxParameters GetFaxParameters(const CObjectPtr& parameters);

// The colour space that an image names, if it names a sound one, for as long as this lives.
class CImageColorSpace {
public:
  explicit CImageColorSpace(const CObjectPtr& image);
  ~CImageColorSpace();

  explicit operator bool() const { return m_space != nullptr; }
  CColorSpace* Get() const { return m_space; }
  CColorSpace* operator->() const { return m_space; }

private:
  std::unique_ptr<CDocument> m_standIn;  // owns the space of an image that belongs to no document
  CColorSpace* m_space = nullptr;
};

// What the dictionary of an image says about its samples.
struct SImageFormat {
  explicit SImageFormat(const CObjectPtr& image);

  int width, height, bitsPerComponent;
  CImageColorSpace space;
  int components;
};

}  // namespace PDF
