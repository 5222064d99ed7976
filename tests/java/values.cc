// The native side of ValuesTest.java. What can be read back goes to Java, comes back and goes there again.
#include <thread>

#include "api/java_values.h"

namespace {

// Java receives a value that was boxed, unboxed and boxed again, so an error in either direction
// shows there.
template <class T>
jobject BoxTwice(JNIEnv* env, T value) {
  return API::Box(env, API::Unbox<T>(env, API::Box(env, value)).value());
}

template <class T>
void SetAddress(T*& pointer, intptr_t address) {
  pointer = reinterpret_cast<T*>(address);
}

}  // namespace

extern "C" JNIEXPORT void Java_ValuesTest_fill(JNIEnv* env, jclass, jobjectArray values) {
  using namespace API;
  // JNI promises room for 16 local references, and the list below creates more before the first is
  // stored.
  env->EnsureLocalCapacity(64);
  VorluxStreamCallbacks table;
  intptr_t address = 0;
  // Gives the seven members the addresses 1 to 7 in this order, so that a mixed-up member shows.
  // They are just numbers and must not be called.
  [&](auto&... members) {
    (SetAddress(members, ++address), ...);
  }(table.getLength, table.seek, table.tell, table.read, table.write, table.release, table.context);
  auto held = new CJavaReferences(env, NewJavaPoint(env, {7, 8}));

  // The order of the list decides the index in the Java array.
  jsize index = 0;
  for (jobject value : {NewJavaRectangle(env, GetJavaRectangle(env, NewJavaRectangle(env, {1, 2, 3, 4})).value()),
                        NewJavaSize(env, GetJavaSize(env, NewJavaSize(env, {5, 6})).value()),
                        NewJavaPoint(env, GetJavaPoint(env, held->GetFirst()).value()), BoxTwice<jdouble>(env, 1.5),
                        BoxTwice<jint>(env, -70000), BoxTwice<jshort>(env, -300), BoxTwice<jboolean>(env, JNI_TRUE),
                        BoxTwice<jbyte>(env, -3), NewJavaEnumSet(env, "ValuesTest", "ValuesTest$Ink", 5),
                        GetJavaEnum(env, "ValuesTest$Ink", 1), WrapJavaHandle(env, "ValuesTest$Wrapped", 42),
                        WrapJavaCallbacks(env, "ValuesTest$Callbacks", table),
                        NewJavaCalendar(env, {124, 2, 29, 22, 59, 58, -1, 3, 30})})
    env->SetObjectArrayElement(values, index++, value);
  // A JNIEnv belongs to its thread, so the references must be released here without the one that
  // created them. The join completes this before returning to Java.
  std::thread([held] { delete held; }).join();
}
