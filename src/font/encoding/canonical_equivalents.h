// Characters that Unicode has twice.
#pragma once

namespace PDF {

// The single character that a character is canonically equivalent to (the angstrom sign gives the letter A with a
// ring), or 0 when there is none. A font that lacks a character often has its equivalent.
unsigned GetCanonicalEquivalent(unsigned codePoint);

}  // namespace PDF
