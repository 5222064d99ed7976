/*
 * Builds Java objects from native values and reads them back through JNI lookups by name and
 * signature. Construct, CallStatic, FindMethod and FindField do the lookups, and the exported
 * functions mostly supply class names, signatures and arguments. Unlike the stream callbacks,
 * these helpers leave an exception pending for the Java caller, so every chain of calls has to
 * stop at the first null result. Temporary references are held in CLocal, while the returned ones
 * pass to the caller.
 */
#include "api/java_values.h"

#include <cstdio>
#include <string>
#include <utility>

#include "api/java_environment.h"

namespace API {
namespace {

// A local reference that ends with its scope.
template <class T = jobject>
class CLocal {
public:
  // Takes over the reference, which may be null. The destructor may run with an exception pending,
  // as DeleteLocalRef is allowed then.
  CLocal(JNIEnv* env, T reference) : m_env(env), m_reference(reference) {}
  ~CLocal() {
    if (m_reference) m_env->DeleteLocalRef(m_reference);
  }
  CLocal(const CLocal&) = delete;
  CLocal& operator=(const CLocal&) = delete;

  T Get() const { return m_reference; }
  // Hands the reference to the caller and leaves null behind, so the destructor doesn't delete
  // what is being returned.
  T Release() { return std::exchange(m_reference, nullptr); }
  operator T() const { return m_reference; }

private:
  JNIEnv* m_env;
  T m_reference;
};

// Turns the name that FindClass takes into the form used inside signatures: "java/lang/Double"
// becomes "Ljava/lang/Double;".
std::string GetTypeSignature(const char* className) { return std::string("L") + className + ";"; }

// Each step runs only if the one before gave a result, as neither GetMethodID nor NewObject may be
// called after a failed lookup. The arguments go through C varargs unchecked, so their types have
// to match the signature.
template <class... Arguments>
jobject Construct(JNIEnv* env, const char* className, const char* signature, Arguments... arguments) {
  const CLocal<jclass> type(env, env->FindClass(className));
  const jmethodID constructor = type ? env->GetMethodID(type, "<init>", signature) : nullptr;
  return constructor ? env->NewObject(type, constructor, arguments...) : nullptr;
}

template <class... Arguments>
jobject CallStatic(JNIEnv* env, const char* className, const char* name, const std::string& signature,
                   Arguments... arguments) {
  const CLocal<jclass> type(env, env->FindClass(className));
  const jmethodID method = type ? env->GetStaticMethodID(type, name, signature.c_str()) : nullptr;
  const jobject result = method ? env->CallStaticObjectMethod(type, method, arguments...) : nullptr;
  // The value returned by a method that threw must not be used, so it is replaced by null while
  // the exception stays.
  return env->ExceptionCheck() ? nullptr : result;
}

// A null object gives null without an exception. The temporary class reference lives until the end
// of the full expression, so it covers the lookup.
jmethodID FindMethod(JNIEnv* env, jobject object, const char* name, const char* signature) {
  return object ? env->GetMethodID(CLocal<jclass>(env, env->GetObjectClass(object)), name, signature) : nullptr;
}

jfieldID FindField(JNIEnv* env, jobject object, const char* name, const char* signature) {
  return object ? env->GetFieldID(CLocal<jclass>(env, env->GetObjectClass(object)), name, signature) : nullptr;
}

template <class... Arguments>
bool CallSetter(JNIEnv* env, jobject object, const char* signature, Arguments... arguments) {
  const jmethodID method = FindMethod(env, object, "set", signature);
  if (method) env->CallVoidMethod(object, method, arguments...);
  // The exception check covers both a missing method and one that threw; the method test adds the
  // null object, which raises nothing.
  return !env->ExceptionCheck() && method;
}

// A record of the object's fields of these names, all of them doubles.
template <class Record, class... Names>
std::optional<Record> ReadDoubles(JNIEnv* env, jobject object, Names... names) {
  bool isComplete = true;
  const auto read = [&](const char* name) {
    // After the first missing field no further lookup is made, because its exception is still
    // pending.
    const jfieldID field = isComplete ? FindField(env, object, name, "D") : nullptr;
    isComplete = field;
    return field ? env->GetDoubleField(object, field) : 0;
  };
  // The braces fix the evaluation from left to right, so the names must come in the order of the
  // record's members. Parentheses would leave that order open.
  const Record record{read(names)...};
  return isComplete ? std::optional(record) : std::nullopt;
}

template <class T>
struct SBoxing {
  // The letter is the primitive type's code in signatures. It serves as the argument of valueOf
  // and as the result of the getter.
  const char *className, *letter, *getter;
  // The variant with an argument array has a fixed parameter list, so one pointer type per T fits
  // every entry.
  T (JNIEnv::*call)(jobject, jmethodID, const jvalue*);
};

// These overloads are chosen by the type of their unused argument, which ties each primitive type
// to its class, letter and getter at compile time.
constexpr SBoxing<jdouble> GetBoxing(jdouble) {
  return {"java/lang/Double", "D", "doubleValue", &JNIEnv::CallDoubleMethodA};
}
constexpr SBoxing<jint> GetBoxing(jint) { return {"java/lang/Integer", "I", "intValue", &JNIEnv::CallIntMethodA}; }
constexpr SBoxing<jshort> GetBoxing(jshort) {
  return {"java/lang/Short", "S", "shortValue", &JNIEnv::CallShortMethodA};
}
constexpr SBoxing<jboolean> GetBoxing(jboolean) {
  return {"java/lang/Boolean", "Z", "booleanValue", &JNIEnv::CallBooleanMethodA};
}
constexpr SBoxing<jbyte> GetBoxing(jbyte) { return {"java/lang/Byte", "B", "byteValue", &JNIEnv::CallByteMethodA}; }

jobject NewTimeZone(JNIEnv* env, const VorluxDate& date) {
  char name[20];
  // An offset of 5 hours 30 minutes with sign 1 gives "GMT+0530". A sign of 0 counts as minus, so
  // a zero offset becomes "GMT-0000". Even the longest 16-bit numbers need 17 bytes with the
  // terminator and fit.
  snprintf(name, sizeof name, "GMT%c%02d%02d", date.zoneSign < 1 ? '-' : '+', date.zoneHours, date.zoneMinutes);
  const CLocal<> text(env, env->NewStringUTF(name));
  if (!text) return nullptr;
  return CallStatic(env, "java/util/TimeZone", "getTimeZone", "(Ljava/lang/String;)Ljava/util/TimeZone;", text.Get());
}

}  // namespace

jobject NewJavaRectangle(JNIEnv* env, const BSE::CRect& rect) {
  return Construct(env, "com/quill_mark/Rectangle", "(DDDD)V", rect.x1, rect.y1, rect.x2, rect.y2);
}

jobject NewJavaSize(JNIEnv* env, const SSize& size) {
  return Construct(env, "com/quill_mark/Size", "(DD)V", size.width, size.height);
}

jobject NewJavaPoint(JNIEnv* env, const BSE::CPoint& point) {
  return Construct(env, "com/quill_mark/Point", "(DD)V", point.x, point.y);
}

// The names follow x1, y1, x2, y2, the order in which NewJavaRectangle passes them to the
// constructor.
std::optional<BSE::CRect> GetJavaRectangle(JNIEnv* env, jobject rectangle) {
  return ReadDoubles<BSE::CRect>(env, rectangle, "left", "bottom", "right", "top");
}

std::optional<SSize> GetJavaSize(JNIEnv* env, jobject size) { return ReadDoubles<SSize>(env, size, "width", "height"); }

std::optional<BSE::CPoint> GetJavaPoint(JNIEnv* env, jobject point) {
  return ReadDoubles<BSE::CPoint>(env, point, "x", "y");
}

template <class T>
jobject Box(JNIEnv* env, T value) {
  constexpr SBoxing<T> Boxing = GetBoxing(T());
  // For jint this makes "(I)Ljava/lang/Integer;".
  const std::string signature = std::string("(") + Boxing.letter + ")" + GetTypeSignature(Boxing.className);
  return CallStatic(env, Boxing.className, "valueOf", signature, value);
}

template <class T>
std::optional<T> Unbox(JNIEnv* env, jobject boxed) {
  constexpr SBoxing<T> Boxing = GetBoxing(T());
  // Looks the getter up in the object's own class, so an object without a method of that name and
  // result gives nothing and leaves the lookup's exception pending.
  const jmethodID method = FindMethod(env, boxed, Boxing.getter, (std::string("()") + Boxing.letter).c_str());
  if (!method) return std::nullopt;
  // The getters take no arguments, hence the null array.
  const T value = (env->*Boxing.call)(boxed, method, nullptr);
  return env->ExceptionCheck() ? std::nullopt : std::optional(value);
}

// The templates are defined in this file only, so each type that other files use has to be
// instantiated here. A new one also needs its GetBoxing.
template jobject Box(JNIEnv*, jdouble);
template std::optional<jdouble> Unbox(JNIEnv*, jobject);
template jobject Box(JNIEnv*, jint);
template std::optional<jint> Unbox(JNIEnv*, jobject);
template jobject Box(JNIEnv*, jshort);
template std::optional<jshort> Unbox(JNIEnv*, jobject);
template jobject Box(JNIEnv*, jboolean);
template std::optional<jboolean> Unbox(JNIEnv*, jobject);
template jobject Box(JNIEnv*, jbyte);
template std::optional<jbyte> Unbox(JNIEnv*, jobject);

jobject NewJavaEnumSet(JNIEnv* env, const char* helperClass, const char* enumClass, jint flags) {
  const CLocal<jclass> type(env, env->FindClass(enumClass));
  // Without the class its exception is pending, and CallStatic would begin with a FindClass that
  // isn't allowed then.
  if (!type) return nullptr;
  return CallStatic(env, helperClass, "getEnumSet", "(ILjava/lang/Class;)Ljava/util/EnumSet;", flags, type.Get());
}

jobject GetJavaEnum(JNIEnv* env, const char* enumClass, jint value) {
  return CallStatic(env, enumClass, "fromValue", "(I)" + GetTypeSignature(enumClass), value);
}

jobject WrapJavaHandle(JNIEnv* env, const char* wrapperClass, jlong handle) {
  return CallStatic(env, wrapperClass, "createDynamicObject", "(J)" + GetTypeSignature(wrapperClass), handle);
}

jobject WrapJavaCallbacks(JNIEnv* env, const char* wrapperClass, const VorluxStreamCallbacks& callbacks) {
  CLocal<> object(env, Construct(env, wrapperClass, "()V"));
  // Stores a pointer as a 64-bit number in a Java long field. If the construction failed, the
  // object is null and FindField answers null without touching JNI.
  const auto set = [&](const char* name, auto* pointer) {
    const jfieldID field = FindField(env, object, name, "J");
    if (field) env->SetLongField(object, field, reinterpret_cast<jlong>(pointer));
    return field != nullptr;
  };
  // The && chain stops at the first missing field, whose exception forbids further lookups. The
  // half-filled object is then deleted by its CLocal.
  const bool isComplete = set("handle", callbacks.context) && set("readHandle", callbacks.read) &&
                          set("getLengthHandle", callbacks.getLength) && set("seekHandle", callbacks.seek) &&
                          set("tellHandle", callbacks.tell) && set("writeHandle", callbacks.write) &&
                          set("releaseHandle", callbacks.release);
  return isComplete ? object.Release() : nullptr;
}

jobject NewJavaCalendar(JNIEnv* env, const VorluxDate& date) {
  constexpr jint Millisecond = 14;  // Calendar.MILLISECOND
  const CLocal<> zone(env, NewTimeZone(env, date));
  if (!zone) return nullptr;
  CLocal<> calendar(env, CallStatic(env, "java/util/Calendar", "getInstance",
                                    "(Ljava/util/TimeZone;)Ljava/util/Calendar;", zone.Get()));
  // Calendar counts months from 0 and takes the full year: year 124 and month 3 become 2024 and 2,
  // which is March. The milliseconds are set on their own, since getInstance starts from the
  // current time and the setter with six numbers leaves them alone.
  const bool isSet = CallSetter(env, calendar, "(IIIIII)V", date.year + 1900, date.month - 1, date.day, date.hour,
                                date.minute, date.second) &&
                     CallSetter(env, calendar, "(II)V", Millisecond, 0);
  return isSet ? calendar.Release() : nullptr;
}

// Global references stay valid after the native call returns and in other threads. A null second
// object simply gives a null reference.
CJavaReferences::CJavaReferences(JNIEnv* env, jobject first, jobject second)
    : m_first(env->NewGlobalRef(first)), m_second(env->NewGlobalRef(second)) {
  env->GetJavaVM(&m_vm);
}

CJavaReferences::~CJavaReferences() {
  // A JNIEnv belongs to one thread, so the destructor gets one through the VM instead of keeping
  // the constructor's.
  const CJavaEnvironment env(m_vm);
  for (jobject reference : {m_first, m_second})
    if (env && reference) env->DeleteGlobalRef(reference);
}

}  // namespace API
