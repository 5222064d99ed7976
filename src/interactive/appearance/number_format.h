// What a viewer would show for a number in a field whose format action calls AFNumber_Format. No script is run: the
// call is recognised by its text.
#pragma once

#include <string>
#include <string_view>

namespace PDF {

enum ENumberFormat { NotANumberFormat = -1, NumberInOwnColor, NumberInRed, NumberInBlack };

// `script` is the first line of the action's. The output means nothing when the call is not recognised.
ENumberFormat ApplyNumberFormat(std::u16string& output, std::u16string_view value, std::u16string_view script);

}  // namespace PDF
