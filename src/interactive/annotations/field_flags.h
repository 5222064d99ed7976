// What a form field and the widgets that show it both go by.
#pragma once

namespace PDF {

// The bits of "Ff", as a base for the classes that use them. Some have another meaning for each type of field.
struct SFieldFlags {
  enum EFieldFlag : unsigned {
    ReadOnly = 1,
    Required = 2,
    Multiline = 1 << 12,
    Password = 1 << 13,
    NoToggleToOff = 1 << 14,
    Radio = 1 << 15,
    Pushbutton = 1 << 16,
    Combo = 1 << 17,
    Edit = 1 << 18,
    MultiSelect = 1 << 21,
    Comb = 1 << 24,
    RichText = 1 << 25,
    RadiosInUnison = 1 << 25
  };
};

// The state of a check box or radio button that is not on.
inline constexpr char OffState[] = "Off";

}  // namespace PDF
