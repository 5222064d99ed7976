// UUIDs as texts of 36 characters: capital hexadecimal digits in groups of 8, 4, 4, 4 and 12.
#pragma once

#include <string>
#include <string_view>

namespace BSE {

std::string CreateUUID();                                                           // random (version 4)
std::string CreateNameUUID(std::string_view namespaceUUID, std::string_view name);  // from SHA-1 (version 5)

// The usual form of one written in any layout; empty when the text doesn't have 32 digits.
std::string FormatUUID(std::string_view text);

}  // namespace BSE
