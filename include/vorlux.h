/*
 * Vorlux: turns the pages of PDF documents into image files.
 *
 * Everything happens through a converter, an opaque handle. The shortest program:
 *
 *     VorluxHandle converter = VorluxCreateObject();
 *     if (!VorluxConvertFileA(converter, "in.pdf", "out.tif", NULL)) {
 *         const char* reason = VorluxGetErrorCode(converter) ? VorluxGetErrorMessageA(converter) : NULL;
 *         fprintf(stderr, "%s\n", reason ? reason : "Not possible with this image format.");
 *     }
 *     VorluxDestroyObject(converter);
 *
 * To choose pages or settings: open a document, create an image, render pages into it, close both.
 *
 * Rules that hold for every function:
 *
 * - Truth values are ints, 1 and 0. Working functions return 0 on failure; VorluxGetErrorCode and
 *   VorluxGetErrorMessageA then say why. They begin by forgetting the last error; setters and getters leave it alone,
 *   but for VorluxSetPage and VorluxSetRenderingProperty.
 * - A NULL handle is harmless: the function does nothing and returns its failure value, 0 or NULL unless said
 *   otherwise.
 * - Names ending in A take and return narrow text, names ending in W UTF-16 text; both end in 0. Narrow file names are
 *   in the encoding of the process's locale (UTF-8 where the locale has only ASCII), narrow passwords are UTF-8.
 * - Text and data that a function returns belong to the handle. They stay valid until the function is called again on
 *   that handle, or the handle is destroyed.
 * - A converter may be used by one thread at a time. Different converters may work at the same time.
 */
#ifndef VORLUX_H
#define VORLUX_H

#include <stddef.h>
#include <stdint.h>

#if defined(__GNUC__)
#define VORLUX_API __attribute__((visibility("default")))
#else
#define VORLUX_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* A converter: an open document, an open output image and the settings. */
typedef struct VorluxObject* VorluxHandle;

/* A layer of the open document; see VorluxGetOcg. */
typedef struct VorluxOcgObject* VorluxOcgHandle;

/* One unit of UTF-16 text, in the machine's byte order. */
typedef unsigned short VorluxChar;

/* ---------------------------------------------------------------- library */

/*
 * Prepares the library and names its version. Optional: converters work without it. Calls are counted, and each should
 * be matched by one of VorluxUnInitialize.
 */
VORLUX_API void VorluxInitialize(void);
VORLUX_API void VorluxUnInitialize(void);

/* The version, such as "6.27.17.0"; empty before the first VorluxInitialize. Valid as long as the library is loaded. */
VORLUX_API const char* VorluxGetProductVersionA(void);
VORLUX_API const VorluxChar* VorluxGetProductVersionW(void);

/*
 * Colour profiles for device colours without a profile of their own: the path of an ICC file, which is read when a
 * document needs it. A file that cannot be opened, an empty path and NULL mean the built-in profile; with a file that
 * is no profile, colours are converted by simple formulas (engine "none"). At first the files
 * "sRGB Color Space Profile.icm" and "USWebCoatedSWOP.icc" are looked for in the folder PDF_ICC_PATH (environment), or
 * in the current one. For the whole process; documents that are open already keep what they have. Return 1 when stored.
 * Of a path, and of the engine's name below, the first 1023 bytes count.
 */
VORLUX_API int VorluxSetsRGBProfileA(const char* path);
VORLUX_API int VorluxSetsRGBProfileW(const VorluxChar* path);
VORLUX_API int VorluxSetCMYKProfileA(const char* path);
VORLUX_API int VorluxSetCMYKProfileW(const VorluxChar* path);

/*
 * The engine that converts colours: "lcms" works with ICC profiles, "none" with simple formulas; the path of a file
 * with Neugebauer lines selects a table. Empty or NULL: the library's choice. For the whole process, documents opened
 * from now on.
 */
VORLUX_API int VorluxSetCMSEngineA(const char* name);
VORLUX_API int VorluxSetCMSEngineW(const VorluxChar* name);

/* -------------------------------------------------------------- converters */

/* A new converter with standard settings, or NULL when there is no memory. Free it with VorluxDestroyObject. */
VORLUX_API VorluxHandle VorluxCreateObject(void);

/*
 * Closes what is open and frees the converter with all texts, images and layers that it has returned. To learn whether
 * an output file is complete, call VorluxCloseImage before.
 */
VORLUX_API void VorluxDestroyObject(VorluxHandle converter);

/*
 * Why the last working function failed: 0 for success and when there is nothing to tell, 1 to 32767 an errno value of
 * the system, else one of the library's own codes. 0x8030FFFF for a NULL handle.
 *
 * Requests that can't be met fail with the code 0: an unknown extension, a page number outside the document, a second
 * page for a format that holds one, a colour space that the format can't store.
 */
VORLUX_API unsigned int VorluxGetErrorCode(VorluxHandle converter);

/*
 * Describes the last error in English; NULL when its code has no text. That of the code 0 is "The operation was
 * completed successfully.", even where a request could not be met.
 */
VORLUX_API const char* VorluxGetErrorMessageA(VorluxHandle converter);
VORLUX_API const VorluxChar* VorluxGetErrorMessageW(VorluxHandle converter);

/* -------------------------------------------------------------- everything */

/*
 * Converts all pages of a document into one image file: opens `input`, creates `output`, renders each page and closes
 * both, as the functions below do one by one. Returns 1 when every page has been rendered and the file is complete on
 * disk. Stops at the first page that fails, which is the second for a format that holds one.
 *
 * A document or image that was open before is closed. `output` is empty afterwards when `input` could not be opened.
 */
VORLUX_API int VorluxConvertFileA(VorluxHandle converter, const char* input, const char* output, const char* password);
VORLUX_API int VorluxConvertFileW(VorluxHandle converter, const VorluxChar* input, const VorluxChar* output,
                                  const VorluxChar* password);

/* --------------------------------------------------------------- documents */

/*
 * Opens a PDF document, and closes the one before. `path` names a local file or, beginning with "http:", something to
 * fetch from a web server. NULL or an empty path mean standard input. `password` may be that of the owner or of a
 * reader, and NULL for documents without one. Damaged documents are repaired as far as possible; one that has lost all
 * its pages opens too, and the error code tells why. A document that asks for more than about two minutes of work just
 * to be opened fails with 0x80300033, and so do the questions about it below.
 *
 * The answer of a web server must tell its length or come in chunks. A server that falls silent blocks the call. A file
 * must keep its bytes while it is open: when it is cut short, pages that need what is gone fail with 0x80300060.
 *
 * An FDF file, given to any of the Open functions, opens the PDF document that it names and shows its annotations on
 * it. The name may be ANY PATH OR "http:" ADDRESS that the process can reach: whoever converts files from strangers
 * should refuse those that contain "%FDF-", or confine the process. The merged copy is not encrypted; it lies in the
 * temporary folder, without a name and with mode 0600, until the document is closed.
 */
VORLUX_API int VorluxOpenA(VorluxHandle converter, const char* path, const char* password);
VORLUX_API int VorluxOpenW(VorluxHandle converter, const VorluxChar* path, const VorluxChar* password);

/* Opens a document in memory. The bytes are copied. */
VORLUX_API int VorluxOpenMemA(VorluxHandle converter, const void* data, int64_t length, const char* password);
VORLUX_API int VorluxOpenMemW(VorluxHandle converter, const void* data, int64_t length, const VorluxChar* password);

/*
 * Functions of yours through which the library reads a document. Each gets `context` as its first argument and is
 * called on the thread that uses the converter. All but `read` may be NULL; without `seek` or a length the document is
 * read into memory first. Once a read has failed, no page of the document is rendered any more: to cancel, let `read`
 * fail. None of them may call a function of the converter that reads from them. Between two reads nothing cancels: set
 * a hard limit in time or memory for the process.
 *
 * A length that is too large does no harm: where the data ends is found out at the start. But what could be read then
 * must stay: an earlier end is a failed read (0x80300060).
 */
typedef struct VorluxStreamCallbacks {
  /* Length in bytes, -1 when unknown. */
  int64_t (*getLength)(void* context);
  /* Goes to a position, counted from the beginning. Returns 1 on success. */
  int (*seek)(void* context, int64_t position);
  /* The current position, -1 when unknown. */
  int64_t (*tell)(void* context);
  /* Reads at most `count` bytes. Returns how many were read: 0 at the end, (size_t)-1 on failure. */
  size_t (*read)(void* context, void* buffer, size_t count);
  /* Writes `count` bytes. Returns how many were written, (size_t)-1 on failure. Not needed for documents. */
  size_t (*write)(void* context, const void* buffer, size_t count);
  /* Called once, when the library no longer needs the stream: when the document is closed, or could not be opened. */
  void (*release)(void* context);
  void* context;
} VorluxStreamCallbacks;

/* Opens a document behind functions of yours. The table is copied; the stream must live until `release`. */
VORLUX_API int VorluxOpenStreamA(VorluxHandle converter, const VorluxStreamCallbacks* stream, const char* password);
VORLUX_API int VorluxOpenStreamW(VorluxHandle converter, const VorluxStreamCallbacks* stream,
                                 const VorluxChar* password);

/* Closes the document, but not the output image. 1 also when none was open. */
VORLUX_API int VorluxClose(VorluxHandle converter);

/* Number of pages, 0 without a document. */
VORLUX_API int VorluxGetPageCount(VorluxHandle converter);

/*
 * Computes how a page (from 1) would be rendered, without doing it. Then VorluxGetBitmapWidth, VorluxGetXDPI and the
 * other getters of results tell. 0 when there is no such page, or when it has no size (0x80410407).
 */
VORLUX_API int VorluxSetPage(VorluxHandle converter, int page);

/*
 * 1 when something on the page (from 1) is in colour: in its content, in the glyphs of its fonts, or in its visible
 * annotations unless VORLUX_OPTION_NO_ANNOTATIONS is set. Some gray pages get a 1 too: it is enough that a colour is
 * set, even if nothing is painted in it, or that the content has an image of more or fewer than 8 bits.
 *
 * Also 1, with the code 0x80300033, 0x80300060 or 0x80308001, when the page can't be looked through to its end; see
 * VorluxRenderPage.
 */
VORLUX_API int VorluxHasColor(VorluxHandle converter, int page);

/*
 * What the page rendered last uses and the library does not fully support, as bits: 0x10 more saved graphics states
 * than can be kept (about 100). The other bits up to 0x20 are reserved and never set, not even for overprinting.
 */
VORLUX_API unsigned int VorluxGetUnsupportedFeatures(VorluxHandle converter);

/* ------------------------------------------------------------------ images */

/*
 * Creates an image file, and closes the one before. The extension of `name` chooses the format: .bmp .dib .jpg .jpeg
 * .jb2 .jp2 .jpx .tif .tiff .png .gif .jif .eps .pbm .pgm .pnm .ppm .pdf. TIFF, JBIG2 and PDF files take several
 * pages, the others one; a PDF file shows each as a picture. The four names from .pbm on mean the same: 8-bit gray or
 * RGB, as the settings say. An existing file is replaced, unless it is the open document itself.
 */
VORLUX_API int VorluxCreateImageA(VorluxHandle converter, const char* name);
VORLUX_API int VorluxCreateImageW(VorluxHandle converter, const VorluxChar* name);

/* Creates an image in memory, to be fetched with VorluxGetImage. `name` only chooses the format: ".png" will do. */
VORLUX_API int VorluxCreateImageInMemoryA(VorluxHandle converter, const char* name);
VORLUX_API int VorluxCreateImageInMemoryW(VorluxHandle converter, const VorluxChar* name);

/*
 * Renders a page (from 1) of the open document and appends it to the open image. A page with damaged content is
 * rendered as far as it goes: the result is 1, and the error code tells of the damage.
 *
 * A page that asks for more than about two minutes of work (more for large files and bitmaps), or whose content is
 * nested more than 50 levels deep, is appended as far as it was painted, but the result is 0, with the code 0x80300033.
 * So is a page that lacks something because memory ran out, with the code 0x80308001.
 * A page without area, or of a size that no bitmap can have, fails with 0x80410407.
 */
VORLUX_API int VorluxRenderPage(VorluxHandle converter, int page);

/*
 * Finishes the image. 1 when the file is complete; 0 when none was open, when it has no page, or when something is
 * missing from it, because the disk is full for example.
 */
VORLUX_API int VorluxCloseImage(VorluxHandle converter);

/* An encoded image file in memory. */
typedef struct VorluxByteArray {
  unsigned char* data;
  size_t size;
  size_t capacity; /* for the library only */
} VorluxByteArray;

/*
 * Finishes an image in memory and returns it. It belongs to the converter. NULL when no image is open in memory (one in
 * a file then stays open), or when it could not be finished.
 */
VORLUX_API const VorluxByteArray* VorluxGetImage(VorluxHandle converter);

/* ---------------------------------------------------------------- settings */

/*
 * Settings hold for all pages rendered from now on. Where a getter is said to return a result, it tells what was used
 * for the page rendered (or set) last, and 0 before the first one.
 */

/*
 * Resolution in dots per inch; 0, even for one direction, leaves both to the library: 150, or what the other settings
 * give. The getters return results, which may exceed the request by a trifle because bitmaps have whole pixels, and
 * fall short of it where a side would have more than 32,768. VorluxGetDPI is the geometric mean of both.
 */
VORLUX_API void VorluxSetDPI(VorluxHandle converter, float dpi);
VORLUX_API float VorluxGetDPI(VorluxHandle converter);
VORLUX_API void VorluxSetXDPI(VorluxHandle converter, float dpi);
VORLUX_API float VorluxGetXDPI(VorluxHandle converter);
VORLUX_API void VorluxSetYDPI(VorluxHandle converter, float dpi);
VORLUX_API float VorluxGetYDPI(VorluxHandle converter);

/*
 * Size of the bitmap in pixels. With only one of both given (the other 0), the proportions of the page give the other;
 * with both, see VorluxSetPreserveAspectratio. The getters return results.
 */
VORLUX_API void VorluxSetBitmapDimensions(VorluxHandle converter, int width, int height);
VORLUX_API int VorluxGetBitmapWidth(VorluxHandle converter);
VORLUX_API int VorluxGetBitmapHeight(VorluxHandle converter);

/* Whether a bitmap given in both directions is cut down in one to the page's proportions. At first 1. */
VORLUX_API void VorluxSetPreserveAspectratio(VorluxHandle converter, int preserve);
VORLUX_API int VorluxGetPreserveAspectratio(VorluxHandle converter);

/*
 * Size of the paper in points (1/72 inch) onto which the page is put; 0 takes that of the page. With only one of both
 * given, the proportions of the page give the other. The getters return results.
 *
 * A page of other proportions is stretched to fill the paper, unless VorluxSetPreserveAspectratio (whatever its name
 * says) or VorluxSetFitPage was given 0.
 */
VORLUX_API void VorluxSetPageSize(VorluxHandle converter, float width, float height);
VORLUX_API float VorluxGetPageWidth(VorluxHandle converter);
VORLUX_API float VorluxGetPageHeight(VorluxHandle converter);

/*
 * Where on the page the paper begins, in points from the lower left corner, when a page size is given. The getters
 * return results.
 */
VORLUX_API void VorluxSetPageOffs(VorluxHandle converter, float x, float y);
VORLUX_API float VorluxGetPageXOffs(VorluxHandle converter);
VORLUX_API float VorluxGetPageYOffs(VorluxHandle converter);

/* Whether the page is scaled to the paper. At first 1. */
VORLUX_API void VorluxSetFitPage(VorluxHandle converter, int fit);
VORLUX_API int VorluxGetFitPage(VorluxHandle converter);

/* Whether the page is centred on the paper. At first 0. */
VORLUX_API void VorluxSetCenter(VorluxHandle converter, int center);
VORLUX_API int VorluxGetCenter(VorluxHandle converter);

enum { VORLUX_BOX_ART = 0, VORLUX_BOX_BLEED = 1, VORLUX_BOX_CROP = 2, VORLUX_BOX_MEDIA = 3, VORLUX_BOX_TRIM = 4 };

/* Which of the page's boxes is rendered: the crop box at first, and without a handle. */
VORLUX_API void VorluxSetPageBoxType(VorluxHandle converter, int box);
VORLUX_API int VorluxGetPageBoxType(VorluxHandle converter);

enum { VORLUX_ROTATE_NEVER = 0, VORLUX_ROTATE_AS_PAGE = 1, VORLUX_ROTATE_PORTRAIT = 2, VORLUX_ROTATE_LANDSCAPE = 3 };

/* Whether the rotation of pages is ignored or followed (at first), or every page is turned upright or on its side. */
VORLUX_API void VorluxSetRotateMode(VorluxHandle converter, int mode);
VORLUX_API int VorluxGetRotateMode(VorluxHandle converter);

/*
 * The page is painted so many times larger (at first 1) and averaged down again; fewer times when it would be too large
 * so. The image keeps its size and resolution, but VorluxGetBitmapWidth and VorluxGetBitmapHeight tell the larger size.
 * 4 keeps plans readable as thumbnails: a line is never thinner than a pixel, and these are smaller then.
 */
VORLUX_API void VorluxSetFilterRatio(VorluxHandle converter, int ratio);
VORLUX_API int VorluxGetFilterRatio(VorluxHandle converter);

enum {
  VORLUX_COLOR_GRAY = 0,
  VORLUX_COLOR_RGB = 2,
  VORLUX_COLOR_RGBA = 3, /* becomes RGB with the first page: the paper is never transparent */
  VORLUX_COLOR_CMYK = 4,
  VORLUX_COLOR_PALETTE = 7,
  VORLUX_COLOR_BLACK_INK = 9 /* gray in the black ink of CMYK */
};

/*
 * Colour space of the image, at first RGB; unknown values lead to RGB. Sets the bits per pixel that belong to it. Some
 * formats change both to what they can store, and the settings stay so: GIF to a palette, JBIG2 to black and white,
 * JPEG, EPS and PPM a palette to gray. BMP shows CMYK in RGB. VorluxRenderPage fails for CMYK in PNG and PPM, for black
 * ink in these, EPS and PDF, for a palette in PDF, and for gray of 3, 5, 6 or 7 bits in PNG and PDF. 11 without a
 * handle.
 */
VORLUX_API void VorluxSetColorSpace(VorluxHandle converter, int colorSpace);
VORLUX_API int VorluxGetColorSpace(VorluxHandle converter);

/*
 * Bits per pixel: 1 to 8 for gray and palettes, 24 (at first) for RGB, 32 for CMYK. 8 and less turn RGB into a palette.
 * Values that don't fit the colour space are ignored: set that first.
 */
VORLUX_API void VorluxSetBitsPerPixel(VorluxHandle converter, int bits);
VORLUX_API int VorluxGetBitsPerPixel(VorluxHandle converter);

enum {
  VORLUX_COMPRESSION_NONE = 0,
  VORLUX_COMPRESSION_JPEG = 1,
  VORLUX_COMPRESSION_FLATE = 2,
  VORLUX_COMPRESSION_LZW = 3,
  VORLUX_COMPRESSION_GROUP3 = 4,
  VORLUX_COMPRESSION_GROUP3_2D = 5,
  VORLUX_COMPRESSION_GROUP4 = 6,
  VORLUX_COMPRESSION_JBIG2 = 7,
  VORLUX_COMPRESSION_JPEG2000 = 8
};

/*
 * Compression of TIFF and PDF files, at first LZW. One that doesn't suit the format or the pixels gives way to another:
 * TIFF has neither JBIG2 nor JPEG 2000, and holds GROUP3 as "CCITT RLE" (2), GROUP3_2D as "CCITT Group 3" (3). The fax
 * compressions (the groups) set 1 bit per pixel, JPEG turns a palette into gray.
 */
VORLUX_API void VorluxSetCompression(VorluxHandle converter, int compression);
VORLUX_API int VorluxGetCompression(VorluxHandle converter);

/* Quality of JPEG and similar compressions, 1 to 100, at first 80. */
VORLUX_API void VorluxSetImageQuality(VorluxHandle converter, int quality);
VORLUX_API int VorluxGetImageQuality(VorluxHandle converter);

enum {
  VORLUX_DITHER_NONE = 0,
  VORLUX_DITHER_FLOYD_STEINBERG = 1,
  VORLUX_DITHER_HALFTONE = 2,
  VORLUX_DITHER_ORDERED = 3,
  VORLUX_DITHER_CLUSTERED_1 = 4,
  VORLUX_DITHER_CLUSTERED_2 = 5,
  VORLUX_DITHER_ATKINSON = 6
};

/*
 * How gray becomes black and white in images of 1 bit per pixel, at first by Floyd-Steinberg; without dithering by a
 * threshold. Palettes are dithered by any method but none.
 *
 * Lines and text have gray edges, and so come out dotted, or with gaps. For crisp ones, and smaller files, call
 * VorluxSetOptions2 with VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES (0x41).
 */
VORLUX_API void VorluxSetDithering(VorluxHandle converter, int method);
VORLUX_API int VorluxGetDithering(VorluxHandle converter);

/* From which gray on (0 to 255, at first 181) a pixel becomes white without dithering. -1 without a handle. */
VORLUX_API void VorluxSetBilevelThreshold(VorluxHandle converter, int threshold);
VORLUX_API int VorluxGetBilevelThreshold(VorluxHandle converter);

/* Order of the pixels within a byte in fax images: 1 from the highest bit on (at first), 2 from the lowest. */
VORLUX_API void VorluxSetFillOrder(VorluxHandle converter, int order);
VORLUX_API int VorluxGetFillOrder(VorluxHandle converter);

/* Size in pixels below which glyphs are not fitted to the pixel grid. At first 0. */
VORLUX_API void VorluxSetMinHintingSize(VorluxHandle converter, int size);
VORLUX_API int64_t VorluxGetMinHintingSize(VorluxHandle converter);

enum {
  VORLUX_OPTION_NO_ANTI_ALIASING = 0x1,
  VORLUX_OPTION_NO_INTERPOLATION = 0x2,  /* of images */
  VORLUX_OPTION_NO_MASK_SMOOTHING = 0x4, /* when glyphs of bitmap fonts are made smaller; nowhere else */
  VORLUX_OPTION_NO_HINTING = 0x8,        /* of glyphs */
  VORLUX_OPTION_PRINT = 0x10,          /* annotations as for printing; set before opening, layers not as for viewing */
  VORLUX_OPTION_NO_BLACK_POINT = 0x20, /* no black-point compensation */
  VORLUX_OPTION_FIT_LINES = 0x40,      /* to the pixel grid; no light gaps between areas that touch */
  VORLUX_OPTION_PLAIN_AVERAGES = 0x80, /* when glyphs of bitmap fonts are made smaller; nowhere else */
  VORLUX_OPTION_NO_ANNOTATIONS = 0x100,
  VORLUX_OPTION_FIT_POLYGONS = 0x200, /* to the pixel grid */
  VORLUX_OPTION_OPEN_NOTES = 0x400    /* are shown */
};

/* Switches of the renderer, as a sum of the bits above. At first 0. */
VORLUX_API void VorluxSetOptions2(VorluxHandle converter, int options);
VORLUX_API int64_t VorluxGetOptions2(VorluxHandle converter);

/*
 * An older set of the same switches: 0x80 anti-aliasing, 0x100 interpolation, 0x800 no hinting, 0x800000 no black-point
 * compensation, 0x10000000 as for printing, 0x40000000 no smoothing of masks. Each set changes the other, but that
 * 0x800 does not follow the newer one. At first 0x1C0.
 */
VORLUX_API void VorluxSetOptions(VorluxHandle converter, int options);
VORLUX_API int64_t VorluxGetOptions(VorluxHandle converter);

/*
 * Settings for fax machines of standard and of high resolution: pages upright, 1728 pixels wide, 204 x 98 or 204 x 196
 * dots per inch, 1 bit per pixel, VORLUX_COMPRESSION_GROUP3. Return 1. For crisp lines and text set
 * VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES too; see VorluxSetDithering.
 */
VORLUX_API int VorluxFaxSSetting(VorluxHandle converter);
VORLUX_API int VorluxFaxHSetting(VorluxHandle converter);

/*
 * Property 0x7FFFFFFF with "true" leaves out the stamps that are registered in a page, "false" shows them. Returns 0
 * for any other property or value. VorluxClearRenderingProperties goes back to "false".
 */
VORLUX_API int VorluxSetRenderingPropertyA(VorluxHandle converter, int property, const char* value);
VORLUX_API int VorluxSetRenderingPropertyW(VorluxHandle converter, int property, const VorluxChar* value);
VORLUX_API void VorluxClearRenderingProperties(VorluxHandle converter);

/* ------------------------------------------------------------------ layers */

/* Number of entries in the document's list of layers, labels between them included. */
VORLUX_API int VorluxGetOcgCount(VorluxHandle converter);

/*
 * Chooses an entry (from 0) and returns a handle to it, NULL outside the list. A converter has only one such handle: it
 * always means the entry chosen last, and none once the document is closed.
 */
VORLUX_API VorluxOcgHandle VorluxGetOcg(VorluxHandle converter, int index);

/* The entry's name, or NULL. */
VORLUX_API const char* VorluxOcgGetNameA(VorluxOcgHandle layer);
VORLUX_API const VorluxChar* VorluxOcgGetNameW(VorluxOcgHandle layer);

/* 1 when the entry is only a label. */
VORLUX_API int VorluxOcgGetLabel(VorluxOcgHandle layer);

/* Depth in the list, from 0; (unsigned)-1 for a layer that the document does not offer to its readers. */
VORLUX_API unsigned int VorluxOcgGetLevel(VorluxOcgHandle layer);

/* Whether the layer is shown on pages rendered from now on. The document itself does not change. */
VORLUX_API int VorluxOcgGetVisible(VorluxOcgHandle layer);
VORLUX_API void VorluxOcgSetVisible(VorluxOcgHandle layer, int visible);

#ifdef __cplusplus
}
#endif

#endif
