// Bilevel images of the AFP world: IOCA image segments, bare or within the structured fields of a MO:DCA file.
#pragma once

#include "bse/stream/stream.h"

namespace BSE {
class IErrorContext;
}

namespace PDF {

// A TIFF file in memory with a page for each image that is uncompressed or in Group 4 code. Null when the input is of
// another kind or has no such image. What is wrong with it is told on standard error.
BSE::CObjectPtr<BSE::IStream> ConvertMODCAToTIFF(BSE::IStream& input, BSE::IErrorContext* errorContext);

}  // namespace PDF
