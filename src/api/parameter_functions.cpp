// Settings of the renderer. Getters that tell results read what was used for the last page.
#include "api/object.h"
#include "image/codec/codec.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int FaxWidth = 1728;                                                    // pixels
// The fine mode doubles the lines: a page of 11 inches has 1078 at 98 for each inch and 2156 at
// 196.
constexpr double FaxResolution = 204, StandardFaxLines = 98, FineFaxLines = 196;  // for each inch
constexpr int HighBitFirst = 1, LowBitFirst = 2;                                  // fill orders

// Uses Guard and not Run, so a change of settings leaves an earlier error code readable. Guard
// needs a result to return, hence the constant 0, and without an object nothing is changed.
template <class Set>
void Change(VorluxObject* object, Set set) {
  API::Guard(object, 0, [&] {
    set(object->converter);
    return 0;
  });
}

// The cast lets a field differ in type from the exported result. `failure` comes back without an
// object or after an exception, which Guard also records as the last error.
template <class Result, class Get>
Result Ask(VorluxObject* object, Result failure, Get get) {
  return API::Guard(object, failure, [&] { return static_cast<Result>(get(object->converter)); });
}

int SetFax(VorluxObject* object, double verticalResolution) {
  return Ask(object, 0, [&](PDF::CVorlux& settings) {
    settings.m_rotateMode = VORLUX_ROTATE_PORTRAIT;
    // Goes through the setter, as VorluxSetCompression does, so that its rules apply here as well.
    settings.SetCompression(PDF::CCodec::Group3);
    settings.m_bitmapWidth = FaxWidth;
    settings.m_bitmapHeight = 0;
    settings.m_xDPI = FaxResolution;
    settings.m_yDPI = verticalResolution;
    return 1;
  });
}

}  // namespace

// A setting that is stored as it comes and returned as it is.
#define PLAIN_SETTING(NAME, FIELD, TYPE, RESULT)                                             \
  void VorluxSet##NAME(VorluxHandle converter, TYPE value) {                                 \
    Change(converter, [&](PDF::CVorlux& settings) { settings.FIELD = value; });              \
  }                                                                                          \
  RESULT VorluxGet##NAME(VorluxHandle converter) {                                           \
    return Ask(converter, RESULT(0), [](PDF::CVorlux& settings) { return settings.FIELD; }); \
  }

// One with rules of its own for setting.
#define RULED_SETTING(NAME, FIELD, RESULT, FAILURE)                                                \
  void VorluxSet##NAME(VorluxHandle converter, int value) {                                        \
    Change(converter, [&](PDF::CVorlux& settings) { settings.Set##NAME(value); });                 \
  }                                                                                                \
  RESULT VorluxGet##NAME(VorluxHandle converter) {                                                 \
    return Ask(converter, RESULT(FAILURE), [](PDF::CVorlux& settings) { return settings.FIELD; }); \
  }

// What was used for the last page.
#define RESULT_GETTER(NAME, FIELD, RESULT)                                                   \
  RESULT VorluxGet##NAME(VorluxHandle converter) {                                           \
    return Ask(converter, RESULT(0), [](PDF::CVorlux& settings) { return settings.FIELD; }); \
  }

// Each line makes exported functions: this one defines VorluxSetRotateMode and
// VorluxGetRotateMode. Their names and types have to agree with the declarations in the
// interface's header.
PLAIN_SETTING(RotateMode, m_rotateMode, int, int)
PLAIN_SETTING(Dithering, m_dithering, int, int)
PLAIN_SETTING(ImageQuality, m_imageQuality, int, int)
PLAIN_SETTING(FilterRatio, m_filterRatio, int, int)
PLAIN_SETTING(MinHintingSize, m_minHintingSize, int, int64_t)
PLAIN_SETTING(Center, m_center, int, int)
PLAIN_SETTING(FitPage, m_fitPage, int, int)
PLAIN_SETTING(PreserveAspectratio, m_preserveAspectRatio, int, int)

RULED_SETTING(Compression, m_compression, int, 0)
RULED_SETTING(ColorSpace, m_colorSpace, int, PDF::CCodec::UnknownColor)
RULED_SETTING(BitsPerPixel, m_bitsPerPixel, int, 0)
RULED_SETTING(Options, m_options, int64_t, 0)
RULED_SETTING(Options2, m_options2, int64_t, 0)

RESULT_GETTER(XDPI, m_usedXDPI, float)
RESULT_GETTER(YDPI, m_usedYDPI, float)
RESULT_GETTER(PageXOffs, m_usedXOffset, float)
RESULT_GETTER(PageYOffs, m_usedYOffset, float)
RESULT_GETTER(PageWidth, m_usedPageWidth, float)
RESULT_GETTER(PageHeight, m_usedPageHeight, float)
RESULT_GETTER(BitmapWidth, m_usedBitmapWidth, int)
RESULT_GETTER(BitmapHeight, m_usedBitmapHeight, int)

void VorluxSetXDPI(VorluxHandle converter, float dpi) {
  // Writes the requested resolution, whereas VorluxGetXDPI reads the one used for the last page. A
  // value set here is therefore not what the getter returns at once.
  Change(converter, [&](PDF::CVorlux& settings) { settings.m_xDPI = dpi; });
}

void VorluxSetYDPI(VorluxHandle converter, float dpi) {
  Change(converter, [&](PDF::CVorlux& settings) { settings.m_yDPI = dpi; });
}

void VorluxSetDPI(VorluxHandle converter, float dpi) {
  Change(converter, [&](PDF::CVorlux& settings) { settings.m_xDPI = settings.m_yDPI = dpi; });
}

// Gives the geometric mean of the two resolutions used. Equal ones come back as they are, while
// 204 by 98 gives about 141.4.
float VorluxGetDPI(VorluxHandle converter) {
  return Ask(converter, 0.f,
             [](PDF::CVorlux& settings) { return std::sqrt(settings.m_usedXDPI * settings.m_usedYDPI); });
}

// The getters for the offsets read the used values, not these two.
void VorluxSetPageOffs(VorluxHandle converter, float x, float y) {
  Change(converter, [&](PDF::CVorlux& settings) {
    settings.m_pageXOffset = x;
    settings.m_pageYOffset = y;
  });
}

void VorluxSetPageSize(VorluxHandle converter, float width, float height) {
  Change(converter, [&](PDF::CVorlux& settings) {
    settings.m_pageWidth = width;
    settings.m_pageHeight = height;
  });
}

// Shares both fields with the fax settings, so whichever call comes last decides.
void VorluxSetBitmapDimensions(VorluxHandle converter, int width, int height) {
  Change(converter, [&](PDF::CVorlux& settings) {
    settings.m_bitmapWidth = width;
    settings.m_bitmapHeight = height;
  });
}

void VorluxSetPageBoxType(VorluxHandle converter, int box) {
  Change(converter, [&](PDF::CVorlux& settings) { settings.m_pageBox = box; });
}

int VorluxGetPageBoxType(VorluxHandle converter) {
  // Without an object the answer is the crop box, not 0. The explicit int fixes the result type
  // whatever type the constant has.
  return Ask<int>(converter, VORLUX_BOX_CROP, [](PDF::CVorlux& settings) { return settings.m_pageBox; });
}

void VorluxSetBilevelThreshold(VorluxHandle converter, int threshold) {
  // Values outside the range move to its nearest end: 300 is stored as 255 and -5 as 0.
  Change(converter, [&](PDF::CVorlux& settings) { settings.m_bilevelThreshold = std::clamp(threshold, 0, 255); });
}

int VorluxGetBilevelThreshold(VorluxHandle converter) {
  // The failure value -1 lies outside the range that the setter stores, so 0 remains a real
  // threshold.
  return Ask(converter, -1, [](PDF::CVorlux& settings) { return settings.m_bilevelThreshold; });
}

void VorluxSetFillOrder(VorluxHandle converter, int order) {
  // Only 2 selects the low bit first; every other number, such as 0 or 7, means the high bit
  // first.
  Change(converter, [&](PDF::CVorlux& settings) { settings.m_fillOrder2 = order == LowBitFirst; });
}

int VorluxGetFillOrder(VorluxHandle converter) {
  // Translates the flag back to 1 or 2, which leaves 0 for a call without an object.
  return Ask(converter, 0, [](PDF::CVorlux& settings) { return settings.m_fillOrder2 ? LowBitFirst : HighBitFirst; });
}

int VorluxFaxSSetting(VorluxHandle converter) { return SetFax(converter, StandardFaxLines); }
int VorluxFaxHSetting(VorluxHandle converter) { return SetFax(converter, FineFaxLines); }

int VorluxSetRenderingPropertyW(VorluxHandle converter, int property, const VorluxChar* value) {
  // Run forgets the last error first, unlike the plain setters, so a code found afterwards belongs
  // to this call.
  return API::Run(converter, 0, [&] {
    BSE::CString text = value ? BSE::WideToUtf8(API::ToText(value)) : BSE::CString();
    // A null value is passed on as null and stays distinct from an empty text. The converted text
    // lives only until the work returns.
    return int(converter->converter.SetRenderingProperty(property, value ? text.GetData() : nullptr));
  });
}

int VorluxSetRenderingPropertyA(VorluxHandle converter, int property, const char* value) {
  return API::Run(converter, 0, [&] {
    BSE::CWString text = BSE::ToWide(value);
    // The wide function has a Run of its own, which clears the codes again and records its
    // failure. The outer one then finds that code set and leaves it as it is.
    return VorluxSetRenderingPropertyW(converter, property, value ? API::ToInterface(text.GetData()) : nullptr);
  });
}

void VorluxClearRenderingProperties(VorluxHandle converter) {
  // Goes through Change, so clearing the properties keeps the last error, while setting one resets
  // it.
  Change(converter, [](PDF::CVorlux& settings) { settings.ClearRenderingProperties(); });
}
