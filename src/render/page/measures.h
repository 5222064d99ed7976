// Small questions about pages and paths.
#pragma once

namespace BSE {
class CPath;
}

namespace PDF {

// The VORLUX_BOX_... of "art", "bleed", "crop", "media" or "trim". For other names the type stays.
bool GetPageBoxTypeFromName(int& type, const char* name);

// The rounded distance from the leftmost vertex to the rightmost, which both outputs receive too. INT_MIN for an empty
// path, and one that is too wide.
int GetPathWidth(const BSE::CPath& path, int& first, int& second);

}  // namespace PDF
