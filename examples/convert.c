/*
 * Converts a document page by page into one image file:
 *
 *     convert in.pdf out.png [password]
 *
 * Formats that hold one page take the first one.
 */
#include <stdio.h>
#include <string.h>
#include <strings.h>

#include <vorlux.h>

/* The library's text for code 0 speaks of success, so an unmet request gets its own wording here.
   Call this before the next working function, which would forget the error. The returned 1 becomes
   the exit status. */
static int fail(VorluxHandle converter, const char* what) {
  unsigned code = VorluxGetErrorCode(converter);
  const char* message = code ? VorluxGetErrorMessageA(converter) : "Not possible with this image format.";
  fprintf(stderr, "%s: %s (0x%08X)\n", what, message ? message : "Failed.", code);
  return 1;
}

/* Compares from the last dot on and ignores case, so `wanted` needs its dot: "scan.v2.TIF" matches
   ".tif", and a name without a dot matches nothing. */
static int hasExtension(const char* name, const char* wanted) {
  const char* extension = strrchr(name, '.');
  return extension && strcasecmp(extension, wanted) == 0;
}

static int takesSeveralPages(const char* name) {
  return hasExtension(name, ".tif") || hasExtension(name, ".tiff") || hasExtension(name, ".jb2") ||
         hasExtension(name, ".pdf");
}

static int convert(VorluxHandle converter, const char* input, const char* output, const char* password) {
  int page, pages;

  if (!VorluxOpenA(converter, input, password)) return fail(converter, input);
  pages = VorluxGetPageCount(converter);
  /* A document that has lost all its pages still opens, so only the count gives it away. */
  if (pages == 0) return fail(converter, input);
  /* Otherwise page 2 would fail for a format such as PNG and turn a good first page into an error. */
  if (pages > 1 && !takesSeveralPages(output)) pages = 1;

  if (hasExtension(output, ".jb2")) /* black and white: crisp lines and text */
    VorluxSetOptions2(converter, VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES);
  if (!VorluxCreateImageA(converter, output)) return fail(converter, output);
  for (page = 1; page <= pages; ++page) {
    if (!VorluxRenderPage(converter, page)) return fail(converter, "page");
    printf("page %d: %d x %d pixels\n", page, VorluxGetBitmapWidth(converter), VorluxGetBitmapHeight(converter));
  }
  /* A full disk may show only here, so this result counts too. The early returns above leave
     closing to VorluxDestroyObject in main. */
  if (!VorluxCloseImage(converter)) return fail(converter, output);
  return 0;
}

int main(int count, char** arguments) {
  VorluxHandle converter;
  int result;

  if (count < 3) {
    fprintf(stderr, "usage: %s in.pdf out.png [password]\n", arguments[0]);
    return 2;
  }
  converter = VorluxCreateObject();
  result = convert(converter, arguments[1], arguments[2], count > 3 ? arguments[3] : NULL);
  VorluxDestroyObject(converter);
  return result;
}
