// The looks of a piece of rich text, and the few CSS properties that set them.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace PDF {

struct CRichTextStyle {
  enum EFamily { Sans, Serif, Monospaced, Symbols, Dingbats };
  enum EDecoration : uint32_t { Underline = 1, WordsOnly = 2, Double = 4, LineThrough = 8 };
  enum EVerticalAlign { OnBaseline, Lowered, Raised };

  EFamily family = Sans;
  double size = 12;
  bool bold = false, italic = false;
  uint32_t color = 0;  // 0x00BBGGRR
  uint32_t decoration = 0;
  EVerticalAlign verticalAlign = OnBaseline;  // only makes the text smaller
};

enum class ERichTextAlignment { Left, Right, Center, Justify };

// Gets a message and the text that it is about.
using FStyleReport = std::function<void(std::u16string_view message, std::u16string_view text)>;

// Applies a list of declarations. Names and keywords are known by their beginning; what is not understood is reported
// and passed over.
void ParseStyle(std::u16string_view declarations, CRichTextStyle& style, ERichTextAlignment& alignment,
                const FStyleReport& report);

}  // namespace PDF
