// The last filter of an image with its parameters.
#pragma once

#include "doc/image_compression.h"
#include "pdf/filters/filter_stage.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

// Numbered as the compressions of image files are.
enum class ECompressionType { Jpeg = 1, Flate, Lzw, Group3, Group3_2D, Group4, Jbig2, Jpeg2000, Unknown = 10 };
ECompressionType GetCompressionType(const char* filter, const PDF::CObjectPtr& parameters);

// Its object is the dictionary of parameters, or null when all have their defaults.
class CImageCompression : public CObjectAdapter, public virtual DOC::IImageCompression {
public:
  explicit CImageCompression(const PDF::CObjectPtr& parameters) : CObjectAdapter(parameters) {}

  virtual PDF::EFilter GetFilter() const = 0;
  // Inline images use the abbreviations.
  const char* GetFilterName(bool abbreviated) const { return PDF::GetNameOfFilter(GetFilter(), abbreviated); }
  bool IsAllowedInline() const { return GetFilter() != PDF::EFilter::JBIG2 && GetFilter() != PDF::EFilter::JPX; }
};

}  // namespace PDFDOC
