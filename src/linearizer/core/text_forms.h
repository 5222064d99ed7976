// Numbers as text. Each function writes backwards from the end of the caller's buffer, terminator included, and returns
// where the text begins; digits that don't fit are lost from the front.
#pragma once

#include <cstdint>

inline constexpr int PDNumberRoom = 32;  // enough for any number

// With `zeroPad` the text fills the buffer and has no sign.
const char* PDIntegerText(int64_t value, char* buffer, int size, bool zeroPad = false);
const char* PDHexText(uint64_t value, char* buffer, int size, bool zeroPad = false);
// Rounded to three decimals, without trailing zeros.
const char* PDRealText(char* buffer, int size, double value);
