// What the files that we write say about where they come from.
#pragma once

namespace PDF {

inline constexpr char ProductTitle[] = "Vorlux PDF to Image Converter";
inline constexpr char MakerName[] = "Quill Mark AG";
inline constexpr char MakerAddress[] = "https://www.quill-mark.example";

}  // namespace PDF
