// The stages for JPEG 2000 data, which has a description of its own that must agree with the image's dictionary.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

// Reports what the file's conformance objects to. Enters the colour space and the depth of the data into a dictionary
// that lacks them; otherwise the samples are delivered as the dictionary describes them.
CStreamPtr CreateJPXDecoder(BSE::IStream* source, const CObjectPtr& image);

CStreamPtr CreateJPXEncoder(BSE::IStream* target, const CObjectPtr& image, const CObjectPtr& parameters);

}  // namespace PDF
