// Shadings made of triangles and patches (types 4 to 7).
//
// The mesh is drawn once, in device pixels, into a raster of the part that can be seen; painting only copies from it.
// Colours are interpolated between the corners, or, when the shading has a function, its input is.
#pragma once

#include "bse/geometry.h"
#include "bse/object.h"

namespace DOC {
class CColor;
class IColorSpace;
}  // namespace DOC

namespace EREI {
class CShadingStream;
}

namespace REN {
class ISpanGenerator;
class ISurface;
}  // namespace REN

namespace PDF {

// `area` is the part of shading space that may be painted. Null when there is nothing to see.
BSE::CObjectPtr<REN::ISpanGenerator> CreateMeshShadingGenerator(int type, const REN::ISurface& target,
                                                                DOC::IColorSpace* colorSpace, const BSE::CRect& area,
                                                                const BSE::CTransformMatrix& toDevice,
                                                                const DOC::CColor& background,
                                                                EREI::CShadingStream& stream, int verticesPerRow);

}  // namespace PDF
