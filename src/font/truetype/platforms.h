// The platforms, encodings and languages by which TrueType fonts tell their character maps and their names apart.
#pragma once

namespace TTF {

enum EPlatform { UnicodePlatform = 0, Macintosh = 1, Windows = 3 };

inline constexpr int MacintoshRoman = 0, WindowsSymbol = 0, WindowsUnicode = 1, WindowsFullUnicode = 10;
inline constexpr int UnicodeBasicPlane = 3;
inline constexpr int MacintoshEnglish = 0, WindowsEnglish = 1033;

}  // namespace TTF
