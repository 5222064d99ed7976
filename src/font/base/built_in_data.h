// Files of the folder data/ as part of the library. They are used in place: nothing is read, copied or relocated, and
// only the pages that are looked at take memory.
#pragma once

// Defines the bytes `name` and their end `name##End`, outside any function. `file` is a path within data/.
#define VORLUX_BUILT_IN_DATA(name, file)                         \
  asm(".pushsection .rodata." #name ", \"a\"\n.balign 8\n" #name \
      ":\n"                                                      \
      ".incbin \"" VORLUX_DATA_DIR "/" file "\"\n" #name         \
      "End:\n"                                                   \
      ".popsection");                                            \
  extern "C" [[gnu::visibility("hidden")]] const unsigned char name[], name##End[]
