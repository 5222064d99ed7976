// The native methods of the Java classes com.quillmark.vorluxapi.Vorlux and Ocg, each over the function of the same
// name.
#include "api/java_support.h"
#include "api/object.h"
#include "bse/version.h"

#include <cstdio>

using API::CJavaText;

// A method of a class: NATIVE(Vorlux, jint, getPageCount)(JNIEnv* env, jobject self).
#define NATIVE(CLASS, RESULT, NAME) extern "C" JNIEXPORT RESULT JNICALL Java_com_quillmark_vorluxapi_##CLASS##_##NAME

namespace {

// The Java object holds the native pointer as a number. Once destroyObject has stored 0 there,
// this gives null, which means no converter.
VorluxHandle GetConverter(JNIEnv* env, jobject self) {
  return reinterpret_cast<VorluxHandle>(API::GetJavaHandle(env, self));
}
VorluxOcgHandle GetLayer(JNIEnv* env, jobject self) {
  return reinterpret_cast<VorluxOcgHandle>(API::GetJavaHandle(env, self));
}

// ThrowNew only leaves the exception pending and native code runs on, so callers should return to
// Java soon after. If the class isn't found, the error that FindClass raised is pending instead.
void ThrowException(JNIEnv* env, const char* message) {
  jclass type = env->FindClass("java/lang/Exception");
  if (type) env->ThrowNew(type, message);
}

// -1 for a number that is missing.
std::pair<int, int> GetMajorAndMinor(const char* version) {
  // sscanf leaves alone what it can't read, so "5.2.1" gives (5, 2), "5" gives (5, -1) and a text
  // without numbers gives (-1, -1).
  std::pair numbers(-1, -1);
  sscanf(version, "%d.%d", &numbers.first, &numbers.second);
  return numbers;
}

jfieldID FindLayerField(JNIEnv* env, jobject self) {
  jclass type = env->GetObjectClass(self);
  // The field is declared as Object in Java, and the signature has to match that exactly. A class
  // without it makes GetFieldID raise an error, which is cleared below, and callers go on with a
  // null field.
  jfieldID field = env->GetFieldID(type, "_ocg", "Ljava/lang/Object;");
  env->DeleteLocalRef(type);
  return API::ClearException(env) ? nullptr : field;
}

// Calls the function with the converter and what the arguments become; the failure value without a converter.
template <class Result, class Work>
Result Call(JNIEnv* env, jobject self, Result failure, Work work) {
  // The converter is checked before the work starts, so no argument is converted in vain.
  // Converting can throw, and a C++ exception must not run through the frames of the VM, hence the
  // Shield.
  VorluxHandle converter = GetConverter(env, self);
  if (!converter) return failure;
  return BSE::Shield(failure, [&] { return static_cast<Result>(work(converter)); });
}

}  // namespace

// ------------------------------------------------------------------ library

NATIVE(Vorlux, void, initialize)(JNIEnv* env, jclass, jstring version) {
  // Done whether or not the versions match; a mismatch only raises the Java exception afterwards.
  VorluxInitialize();
  BSE::Shield([&] {
    const BSE::CString wanted = BSE::ToNarrow(API::ToText(CJavaText(env, version)));
    // Only the first two numbers have to agree: 5.2.1 goes with 5.2.7, but not with 5.3.1.
    if (GetMajorAndMinor(wanted) == GetMajorAndMinor(VORLUX_VERSION_TEXT)) return;
    std::string message = "The library version ";
    message.append(VORLUX_VERSION_TEXT).append(" doesn't match with the java interface version ");
    message.append(wanted.GetData()).append(".");
    ThrowException(env, message.c_str());
  });
}

NATIVE(Vorlux, jstring, getProductVersion)(JNIEnv* env, jclass) {
  return API::NewJavaString(env, VorluxGetProductVersionW());
}

// These settings take no converter, so the methods are static and receive a class instead of an
// object. The converted text lives until the function has returned.
#define PROCESS_SETTING(NAME, FUNCTION)                                                                         \
  NATIVE(Vorlux, jboolean, NAME)(JNIEnv * env, jclass, jstring text) {                                          \
    return BSE::Shield<jboolean>(false, [&] { return static_cast<jboolean>(FUNCTION(CJavaText(env, text))); }); \
  }
PROCESS_SETTING(setsRGBProfile, VorluxSetsRGBProfileW)
PROCESS_SETTING(setCMYKProfile, VorluxSetCMYKProfileW)
PROCESS_SETTING(setCMSEngine, VorluxSetCMSEngineW)

// --------------------------------------------------------------- converters

NATIVE(Vorlux, jboolean, createObject)(JNIEnv* env, jobject self) {
  VorluxHandle converter = VorluxCreateObject();
  // If the Java object can't take the handle, nothing would refer to the converter any more, so it
  // is destroyed at once. The same branch serves a converter that could not be created.
  if (!converter || !API::SetJavaHandle(env, self, reinterpret_cast<jlong>(converter))) {
    VorluxDestroyObject(converter);
    ThrowException(env, "The initialization fails.");
    return false;
  }
  // Drops a layer object left from an earlier converter, so that getOcg makes a new one for this
  // converter.
  if (jfieldID field = FindLayerField(env, self)) env->SetObjectField(self, field, nullptr);
  return true;
}

NATIVE(Vorlux, void, destroyObject)(JNIEnv* env, jobject self) {
  VorluxHandle converter = GetConverter(env, self);
  if (!converter) return;
  if (jfieldID field = FindLayerField(env, self)) {  // its handle lies within the converter
    jobject layer = env->GetObjectField(self, field);
    // Java code may still hold the layer object. With its handle at 0 its methods see a null layer
    // instead of memory that has been freed.
    if (layer) API::SetJavaHandle(env, layer, 0);
    env->DeleteLocalRef(layer);
  }
  // Cleared before the converter goes, so a second destroyObject finds null and returns early.
  API::SetJavaHandle(env, self, 0);
  VorluxDestroyObject(converter);
}

NATIVE(Vorlux, jint, getErrorCode)(JNIEnv* env, jobject self) {
  return static_cast<jint>(VorluxGetErrorCode(GetConverter(env, self)));
}

NATIVE(Vorlux, jstring, getErrorMessage)(JNIEnv* env, jobject self) {
  return API::NewJavaString(env, VorluxGetErrorMessageW(GetConverter(env, self)));
}

// ---------------------------------------------------- documents and images

NATIVE(Vorlux, jboolean, open)(JNIEnv* env, jobject self, jstring path, jstring password) {
  return Call<jboolean>(env, self, false, [&](VorluxHandle converter) {
    // Both texts are temporaries that last until VorluxOpenW has returned.
    return VorluxOpenW(converter, CJavaText(env, path), CJavaText(env, password));
  });
}

NATIVE(Vorlux, jboolean, openMem)(JNIEnv* env, jobject self, jbyteArray data, jstring password) {
  return Call<jboolean>(env, self, false, [&](VorluxHandle converter) {
    // Converted before the array is taken: if this throws, there are no array elements left to
    // release.
    CJavaText text(env, password);
    jbyte* bytes = data ? env->GetByteArrayElements(data, nullptr) : nullptr;
    // Without bytes the function is called all the same, with null. That closes the previous
    // document and reports the failure in the usual way, instead of leaving the old document open
    // behind a false result.
    if (API::ClearException(env) || !bytes) return VorluxOpenMemW(converter, nullptr, 0, text);
    int isOpen = VorluxOpenMemW(converter, bytes, env->GetArrayLength(data), text);
    // JNI_ABORT releases the elements without copying them back, since nothing here changes them.
    env->ReleaseByteArrayElements(data, bytes, JNI_ABORT);
    return isOpen;
  });
}

NATIVE(Vorlux, jboolean, openStream)(JNIEnv* env, jobject self, jobject stream, jstring password) {
  return Call<jboolean>(env, self, false, [&](VorluxHandle converter) {
    CJavaText text(env, password);
    VorluxStreamCallbacks callbacks;
    // When no callbacks can be made for the Java stream, null is passed on, so that the attempt
    // still goes through the usual opening and closes the previous document.
    return VorluxOpenStreamW(converter, API::CreateJavaStream(env, stream, callbacks) ? &callbacks : nullptr, text);
  });
}

NATIVE(Vorlux, jboolean, convertFile)(JNIEnv* env, jobject self, jstring input, jstring output, jstring password) {
  return Call<jboolean>(env, self, false, [&](VorluxHandle converter) {
    return VorluxConvertFileW(converter, CJavaText(env, input), CJavaText(env, output), CJavaText(env, password));
  });
}

NATIVE(Vorlux, jboolean, createImage)(JNIEnv* env, jobject self, jstring name) {
  return Call<jboolean>(env, self, false,
                        [&](VorluxHandle converter) { return VorluxCreateImageW(converter, CJavaText(env, name)); });
}

NATIVE(Vorlux, jboolean, createImageInMemory)(JNIEnv* env, jobject self, jstring name) {
  return Call<jboolean>(env, self, false, [&](VorluxHandle converter) {
    return VorluxCreateImageInMemoryW(converter, CJavaText(env, name));
  });
}

NATIVE(Vorlux, jbyteArray, getImage)(JNIEnv* env, jobject self) {
  // This call also closes the image. The array belongs to the converter and is overwritten by the
  // next image fetched, so Java gets a copy.
  const VorluxByteArray* image = VorluxGetImage(GetConverter(env, self));
  // Java arrays are measured with a 32-bit signed number, so 2147483647 bytes is the most that can
  // be returned; a larger image gives null rather than a wrapped size.
  if (!image || image->size > INT32_MAX) return nullptr;
  jbyteArray bytes = env->NewByteArray(static_cast<jsize>(image->size));
  // When the VM has no memory for the array, its error is cleared and Java sees null.
  if (API::ClearException(env) || !bytes) return nullptr;
  env->SetByteArrayRegion(bytes, 0, static_cast<jsize>(image->size), reinterpret_cast<const jbyte*>(image->data));
  return bytes;
}

// Here the handle is passed on even when it is null, and no argument needs a conversion that could
// throw, so these methods do without Call.
#define ACTION(NAME, FUNCTION)                                       \
  NATIVE(Vorlux, jboolean, NAME)(JNIEnv * env, jobject self) {       \
    return static_cast<jboolean>(FUNCTION(GetConverter(env, self))); \
  }
ACTION(close, VorluxClose)
ACTION(closeImage, VorluxCloseImage)
ACTION(faxSSetting, VorluxFaxSSetting)
ACTION(faxHSetting, VorluxFaxHSetting)

#define PAGE_ACTION(NAME, FUNCTION)                                        \
  NATIVE(Vorlux, jboolean, NAME)(JNIEnv * env, jobject self, jint page) {  \
    return static_cast<jboolean>(FUNCTION(GetConverter(env, self), page)); \
  }
PAGE_ACTION(hasColor, VorluxHasColor)
PAGE_ACTION(renderPage, VorluxRenderPage)
PAGE_ACTION(setPage, VorluxSetPage)

// ---------------------------------------------------------------- settings

#define GETTER(RESULT, NAME, FUNCTION)                             \
  NATIVE(Vorlux, RESULT, NAME)(JNIEnv * env, jobject self) {       \
    return static_cast<RESULT>(FUNCTION(GetConverter(env, self))); \
  }
GETTER(jint, getPageCount, VorluxGetPageCount)
GETTER(jint, getUnsupportedFeatures, VorluxGetUnsupportedFeatures)
GETTER(jint, getOcgCount, VorluxGetOcgCount)
GETTER(jfloat, getXDPI, VorluxGetXDPI)
GETTER(jfloat, getYDPI, VorluxGetYDPI)
GETTER(jfloat, getDPI, VorluxGetDPI)
GETTER(jfloat, getPageXOffs, VorluxGetPageXOffs)
GETTER(jfloat, getPageYOffs, VorluxGetPageYOffs)
GETTER(jfloat, getPageWidth, VorluxGetPageWidth)
GETTER(jfloat, getPageHeight, VorluxGetPageHeight)
GETTER(jint, getBitsPerPixel, VorluxGetBitsPerPixel)
GETTER(jint, getDithering, VorluxGetDithering)
GETTER(jint, getRotateMode, VorluxGetRotateMode)
GETTER(jint, getCompression, VorluxGetCompression)
GETTER(jint, getImageQuality, VorluxGetImageQuality)
GETTER(jint, getOptions, VorluxGetOptions)
GETTER(jint, getOptions2, VorluxGetOptions2)
GETTER(jint, getMinHintingSize, VorluxGetMinHintingSize)
GETTER(jint, getBitmapWidth, VorluxGetBitmapWidth)
GETTER(jint, getBitmapHeight, VorluxGetBitmapHeight)
GETTER(jint, getFillOrder, VorluxGetFillOrder)
GETTER(jint, getFilterRatio, VorluxGetFilterRatio)
GETTER(jint, getColorSpace, VorluxGetColorSpace)
GETTER(jint, getPageBoxType, VorluxGetPageBoxType)
GETTER(jboolean, getCenter, VorluxGetCenter)
GETTER(jboolean, getFitPage, VorluxGetFitPage)
GETTER(jboolean, getPreserveAspectratio, VorluxGetPreserveAspectratio)

NATIVE(Vorlux, jint, getBilevelThreshold)(JNIEnv* env, jobject self) {
  VorluxHandle converter = GetConverter(env, self);
  // Not made with GETTER, because without a converter the answer is given here and the function
  // isn't called.
  return converter ? VorluxGetBilevelThreshold(converter) : 0;
}

#define SETTER(TYPE, NAME, FUNCTION) \
  NATIVE(Vorlux, void, NAME)(JNIEnv * env, jobject self, TYPE value) { FUNCTION(GetConverter(env, self), value); }
SETTER(jfloat, setXDPI, VorluxSetXDPI)
SETTER(jfloat, setYDPI, VorluxSetYDPI)
SETTER(jfloat, setDPI, VorluxSetDPI)
SETTER(jint, setBitsPerPixel, VorluxSetBitsPerPixel)
SETTER(jint, setBilevelThreshold, VorluxSetBilevelThreshold)
SETTER(jint, setDithering, VorluxSetDithering)
SETTER(jint, setRotateMode, VorluxSetRotateMode)
SETTER(jint, setCompression, VorluxSetCompression)
SETTER(jint, setImageQuality, VorluxSetImageQuality)
SETTER(jint, setOptions, VorluxSetOptions)
SETTER(jint, setOptions2, VorluxSetOptions2)
SETTER(jint, setMinHintingSize, VorluxSetMinHintingSize)
SETTER(jint, setFillOrder, VorluxSetFillOrder)
SETTER(jint, setFilterRatio, VorluxSetFilterRatio)
SETTER(jint, setColorSpace, VorluxSetColorSpace)
SETTER(jint, setPageBoxType, VorluxSetPageBoxType)
SETTER(jboolean, setFitPage, VorluxSetFitPage)

NATIVE(Vorlux, void, setCenter)(JNIEnv* env, jobject self, jboolean center) {
  // Only JNI_TRUE, which is 1, switches this on; another non-zero value becomes 0. The setter for
  // setFitPage passes its value on unchanged.
  VorluxSetCenter(GetConverter(env, self), center == JNI_TRUE);
}

NATIVE(Vorlux, void, setPreserveAspectratio)(JNIEnv* env, jobject self, jboolean preserve) {
  VorluxSetPreserveAspectratio(GetConverter(env, self), preserve == JNI_TRUE);
}

NATIVE(Vorlux, void, setPageOffs)(JNIEnv* env, jobject self, jfloat x, jfloat y) {
  VorluxSetPageOffs(GetConverter(env, self), x, y);
}

NATIVE(Vorlux, void, setPageSize)(JNIEnv* env, jobject self, jfloat width, jfloat height) {
  VorluxSetPageSize(GetConverter(env, self), width, height);
}

NATIVE(Vorlux, void, setBitmapDimensions)(JNIEnv* env, jobject self, jint width, jint height) {
  VorluxSetBitmapDimensions(GetConverter(env, self), width, height);
}

NATIVE(Vorlux, jboolean, setRenderingProperty)(JNIEnv* env, jobject self, jint property, jstring value) {
  return Call<jboolean>(env, self, false, [&](VorluxHandle converter) {
    // Unlike the numeric setters this one goes through Call, as its text has to be converted and
    // success is reported.
    return VorluxSetRenderingPropertyW(converter, property, CJavaText(env, value));
  });
}

NATIVE(Vorlux, void, clearRenderingProperties)(JNIEnv* env, jobject self) {
  VorluxClearRenderingProperties(GetConverter(env, self));
}

// ------------------------------------------------------------------ layers

// A converter has one layer object, like its one layer handle.
NATIVE(Vorlux, jobject, getOcg)(JNIEnv* env, jobject self, jint index) {
  // An index out of range ends here with null, before the existing layer object is looked at, so
  // that object keeps describing its layer.
  jlong handle = reinterpret_cast<jlong>(VorluxGetOcg(GetConverter(env, self), index));
  if (!handle) return nullptr;
  jfieldID field = FindLayerField(env, self);
  // The object from an earlier call is reused. After getOcg(0) and getOcg(1), Java holds the same
  // object twice, and it describes layer 1.
  jobject layer = field ? env->GetObjectField(self, field) : nullptr;
  if (!layer) {
    jclass type = env->FindClass("com/quillmark/vorluxapi/Ocg");
    // Each step depends on the one before, because JNI calls such as these must not be made while
    // an exception is pending. One ClearException below then covers all three.
    jmethodID constructor = type ? env->GetMethodID(type, "<init>", "()V") : nullptr;
    layer = constructor ? env->NewObject(type, constructor) : nullptr;
    if (API::ClearException(env) || !layer) return nullptr;
    // Kept in the field so that later calls reuse it and destroyObject can find it to clear its
    // handle.
    if (field) env->SetObjectField(self, field, layer);
  }
  API::SetJavaHandle(env, layer, handle);
  return layer;
}

NATIVE(Ocg, jstring, getName)(JNIEnv* env, jobject self) {
  // Java gets a string of its own, which stays as it is when the layer handle moves on to another
  // index.
  return API::NewJavaString(env, VorluxOcgGetNameW(GetLayer(env, self)));
}
NATIVE(Ocg, jboolean, getLabel)(JNIEnv* env, jobject self) {
  return static_cast<jboolean>(VorluxOcgGetLabel(GetLayer(env, self)));
}
NATIVE(Ocg, jint, getLevel)(JNIEnv* env, jobject self) {
  return static_cast<jint>(VorluxOcgGetLevel(GetLayer(env, self)));
}
NATIVE(Ocg, jboolean, getVisible)(JNIEnv* env, jobject self) {
  // After the converter is destroyed the handle is 0, and the answer is false.
  return static_cast<jboolean>(VorluxOcgGetVisible(GetLayer(env, self)));
}
NATIVE(Ocg, void, setVisible)(JNIEnv* env, jobject self, jboolean visible) {
  // Any non-zero value makes the layer visible; with a null layer nothing happens.
  VorluxOcgSetVisible(GetLayer(env, self), visible);
}
