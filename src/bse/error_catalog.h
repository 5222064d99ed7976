// The text of every error, warning and message code.
#pragma once

namespace BSE {

// The text that belongs to a code, or null. "%name%" stands for a property of the error.
const unsigned short* FindMessage(unsigned code);

}  // namespace BSE
