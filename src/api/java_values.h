// Values on their way to Java and back: geometry, boxed numbers, enumerations, dates, wrapped handles.
//
// Results are local references. They are null, with the Java exception pending, when a class or a member is missing.
// Classes are named as for FindClass: "java/lang/Double".
#pragma once

#include <jni.h>

#include <cstdint>
#include <optional>

#include "bse/geometry.h"
#include "vorlux.h"

// A date as the interface has it.
struct VorluxDate {
  int16_t year;  // minus 1900
  int16_t month, day, hour, minute, second;
  int16_t zoneSign;  // 1 east of Greenwich, -1 west
  int16_t zoneHours, zoneMinutes;
};

namespace API {

struct SSize {
  double width = 0, height = 0;
};

// The classes Rectangle, Size and Point of com.quill_mark. Null gives nothing.
jobject NewJavaRectangle(JNIEnv* env, const BSE::CRect& rect);
jobject NewJavaSize(JNIEnv* env, const SSize& size);
jobject NewJavaPoint(JNIEnv* env, const BSE::CPoint& point);
std::optional<BSE::CRect> GetJavaRectangle(JNIEnv* env, jobject rectangle);
std::optional<SSize> GetJavaSize(JNIEnv* env, jobject size);
std::optional<BSE::CPoint> GetJavaPoint(JNIEnv* env, jobject point);

// T is jdouble, jint, jshort, jboolean or jbyte. Null gives nothing.
template <class T>
jobject Box(JNIEnv* env, T value);
template <class T>
std::optional<T> Unbox(JNIEnv* env, jobject boxed);

// Through the static methods getEnumSet of a helper class, fromValue of an enumeration, and createDynamicObject of a
// class that wraps handles.
jobject NewJavaEnumSet(JNIEnv* env, const char* helperClass, const char* enumClass, jint flags);
jobject GetJavaEnum(JNIEnv* env, const char* enumClass, jint value);
jobject WrapJavaHandle(JNIEnv* env, const char* wrapperClass, jlong handle);

// A new object with the context and the addresses of the functions in its fields handle, readHandle, seekHandle ...
jobject WrapJavaCallbacks(JNIEnv* env, const char* wrapperClass, const VorluxStreamCallbacks& callbacks);

jobject NewJavaCalendar(JNIEnv* env, const VorluxDate& date);

// Keeps one or two Java objects alive beyond the call that brought them. May be destroyed in any thread.
class CJavaReferences {
public:
  CJavaReferences(JNIEnv* env, jobject first, jobject second = nullptr);
  ~CJavaReferences();
  CJavaReferences(const CJavaReferences&) = delete;
  CJavaReferences& operator=(const CJavaReferences&) = delete;

  JavaVM* GetVM() const { return m_vm; }
  jobject GetFirst() const { return m_first; }
  jobject GetSecond() const { return m_second; }

private:
  JavaVM* m_vm = nullptr;
  jobject m_first, m_second;
};

}  // namespace API
