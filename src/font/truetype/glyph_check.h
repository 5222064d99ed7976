// Check and repair of the tables loca and glyf.
#pragma once

namespace TTF {

class CTTF;

// Lays out glyphs that lie in disorder anew, so that each one is a block of its own. With checkGlyphs set it looks into
// them too: damaged ones are replaced or emptied, and the limits of maxp and the box of head are widened to hold the
// others. False when no glyph can be saved.
bool CheckGlyphLayout(CTTF& font, bool checkGlyphs);

}  // namespace TTF
